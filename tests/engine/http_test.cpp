/*
 * Tests the HTTP client against servers that run in threads of the test itself. RunningServer
 * wraps a complete httplib server, while RawServer sends prepared bytes, which also allows broken
 * responses. Fetch and Post only start a request, and its callback runs during a later Update, so
 * each test has to call Update until its responses have arrived. A failure arrives in the same way
 * as a success, as a response with an error text.
 */
#include "engine/files/http.h"

#include <gmock/gmock.h>
#include <httplib.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include <cstdio>
#include <thread>

#include "engine/files/folders.h"
#include "engine/world/object.h"
#include "engine/world/routine.h"
#include "engine/world/world.h"

using testing::HasSubstr;

namespace {
// Runs a server on a free port until its destructor.
class RunningServer {
 public:
  // The port is bound before the thread starts, so Address is correct at once. The constructor
  // returns only when the server runs, because stop has no effect before that and the destructor
  // would then wait forever. The server is only referenced and must outlive this object.
  explicit RunningServer(httplib::Server& server) : server_(server), port_(server.bind_to_any_port("127.0.0.1")) {
    server_.set_keep_alive_max_count(1);  // otherwise the server would wait for idle connections at the end
    thread_ = std::thread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();
  }
  ~RunningServer() {
    // This makes listen_after_bind return. Without the join, the destructor of a thread that is
    // still joinable would end the program.
    server_.stop();
    thread_.join();
  }
  std::string Address(const std::string& host = "http://127.0.0.1") const {
    return host + ":" + std::to_string(port_) + "/";
  }

 private:
  httplib::Server& server_;
  int port_;
  std::thread thread_;
};

// A server without HTTP code: sends the same bytes to each connection, or nothing if there are none.
class RawServer {
 public:
  explicit RawServer(std::string bytes) : bytes_(std::move(bytes)), socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    // The port stays 0, so the system chooses a free one, which getsockname reads afterwards.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    // From here on the system completes connections by itself, even if accept is never called. So
    // a client can connect to the silent server and then waits for its response in vain.
    listen(socket_, 5);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    if (bytes_.empty()) return;  // this server never responds
    thread_ = std::thread([this] {
      // The thread serves one connection and ends, so a test can fetch only once from each
      // RawServer.
      const int client = accept(socket_, nullptr, nullptr);
      char request[4096];
      // Closing a socket with unread data can reset the connection, and the client might lose the
      // response. So the request is read first.
      recv(client, request, sizeof request, 0);
      // If the client has already hung up, MSG_NOSIGNAL turns the signal that would end the
      // program into an error.
      send(client, bytes_.data(), bytes_.size(), MSG_NOSIGNAL);
      close(client);
    });
  }
  ~RawServer() {
    // A server with bytes needs one connection before its end, otherwise accept and this join
    // never return. The silent server has no thread to join.
    if (thread_.joinable()) thread_.join();
    close(socket_);
  }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  std::string bytes_;
  int socket_, port_;
  std::thread thread_;
};

struct Requester : Component {
  std::string responseText;
  // The address is passed by value, so the coroutine has its own copy and doesn't depend on a
  // temporary string of the caller.
  Routine Request(std::string address) {
    Future<HttpResponse> response;
    Http::Get().Fetch(address, 5, response);
    responseText = (co_await response).text;
  }
};
COMPONENT(Requester)

class HttpTest : public testing::Test {
 protected:
  Http http;
  int responseCount = 0;

  // The callback keeps a reference, so the response must exist until the callback has run.
  Http::Callback StoreIn(HttpResponse& response) {
    return [this, &response](HttpResponse newResponse) { ++responseCount, response = std::move(newResponse); };
  }
  // The count is the total since the start of the test, so a caller that waits for one more
  // response passes responseCount + 1. The loop has no limit of its own and relies on the rule
  // that each request gets a response, even after a failure.
  void WaitForResponses(int count) {
    for (; responseCount < count; http.Update()) std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  HttpResponse Fetch(const std::string& address, float timeout = 5) {
    HttpResponse response;
    http.Fetch(address, timeout, StoreIn(response));
    WaitForResponses(responseCount + 1);
    return response;
  }
};
}  // namespace

TEST_F(HttpTest, SendsFormsAndFiles) {
  httplib::Server server;
  server.Post("/form", [](const httplib::Request& request, httplib::Response& response) {
    response.set_content(request.get_header_value("Content-Type") + "|" + request.get_param_value("a b") + "|" +
                             request.get_param_value("empty"),
                         "text/plain");
  });
  server.Post("/file",
              [](const httplib::Request&, httplib::Response& response, const httplib::ContentReader& readParts) {
                std::string text;
                // The first function gets the header of a part, the second its bytes, perhaps in
                // several pieces, so they are appended. A plain field has neither a file name nor
                // a type and therefore begins with "|name|||".
                readParts(
                    [&text](const auto& part) {
                      text += "|" + part.name + "|" + part.filename + "|" + part.content_type + "|";
                      return true;
                    },
                    [&text](const char* bytes, size_t size) {
                      text.append(bytes, size);
                      return true;
                    });
                response.set_content(text, "text/plain");
              });
  const RunningServer runningServer(server);

  // Three requests run at the same time, but their callbacks wait for the next update.
  const std::string specialCharacters("&=+%/ 가\0\r\n", 12);
  // The special characters are 12 bytes: six ASCII characters, three bytes for 가, then \0, \r and
  // \n. Their number is given explicitly, because the text would otherwise end at the \0.
  HttpResponse form, file, missing;
  http.Post(runningServer.Address() + "form", {{"a b", specialCharacters}, {"empty", ""}}, 5, StoreIn(form));
  http.Post(runningServer.Address() + "file", {{"name", specialCharacters}}, {"file", "a+b&.gz", specialCharacters}, 5,
            StoreIn(file));
  http.Post(runningServer.Address() + "none", {}, 5, StoreIn(missing));
  EXPECT_EQ(responseCount, 0);
  WaitForResponses(3);
  EXPECT_EQ(form.text, "application/x-www-form-urlencoded|" + specialCharacters + "|");
  EXPECT_EQ(file.text, "|name|||" + specialCharacters + "|file|a+b&.gz|application/octet-stream|" + specialCharacters);
  EXPECT_EQ(missing.status, 404);
  // Further updates must not call a callback again.
  for (int i = 0; i < 10; ++i) http.Update();
  EXPECT_EQ(responseCount, 3);
}

TEST_F(HttpTest, ARoutineCanWaitForAResponse) {
  const RawServer server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  World world;
  Requester& requester = world.Root().AddChild("requester").Add<Requester>();
  const RoutineHandle routine = requester.Start(requester.Request(server.Address()));
  // Update receives the response and PlayFrame lets the world go on. The routine has stored the
  // text when it no longer runs.
  for (; routine.IsRunning(); world.PlayFrame(0.01)) {
    Http::Get().Update();
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  EXPECT_EQ(requester.responseText, "hello");
}

TEST_F(HttpTest, EachFailureGivesAResponseWithItsReason) {
  httplib::Server server;
  server.Get("/broken", [](const httplib::Request&, httplib::Response& response) {
    response.status = 500;
    response.set_content("a page about it", "text/plain");
  });
  server.Get("/long", [](const httplib::Request&, httplib::Response& response) {
    // The provider never declares its end, so this response is endless. Only maxResponseBytes
    // stops it, after about 100 pieces of 1000 bytes.
    response.set_chunked_content_provider(
        "text/plain", [](size_t, httplib::DataSink& sink) { return sink.write(std::string(1000, 'x').data(), 1000); });
  });
  const RunningServer runningServer(server);
  // The third server promises 100 bytes but closes after the 4 bytes of "half". The last one
  // breaks off within a header.
  const RawServer silentServer(""), garbageServer("\x01\x02 rubbish\r\n\r\n"),
      incomplete("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf"), noHeaders("HTTP/1.1 200 OK\r\nContent-Le");
  http.maxResponseBytes = 100000;
  // Each row has the address, a part of the expected error and the status. The status is 0 if no
  // status line came, but stays 200 if the response failed after it.
  const std::vector<std::tuple<std::string, std::string, int>> cases = {
      {runningServer.Address() + "broken", "500", 500},
      {runningServer.Address() + "long", "too long", 200},
      {silentServer.Address(), "Timeout", 0},
      {garbageServer.Address(), "", 0},
      {incomplete.Address(), "partial", 200},
      {noHeaders.Address(), "", 200},
      {"http://127.0.0.1:1/", "connect", 0},
      {"file:///etc/hostname", "protocol", 0},
      {"rubbish address", "URL", 0},
      {"", "URL", 0}};
  for (const auto& [address, error, status] : cases) {
    // The short timeout matters for the silent server, which would otherwise hold up the test for
    // the usual 5 seconds.
    const HttpResponse response = Fetch(address, 0.1f);
    EXPECT_FALSE(response.IsGood()) << address;
    EXPECT_THAT(response.error, HasSubstr(error)) << address;
    EXPECT_EQ(response.status, status) << address;
    // The text is dropped even if a part of it arrived, such as "half" or the page of the status
    // 500. So no caller can take it for a result.
    EXPECT_EQ(response.text, "") << address;
  }
}

TEST_F(HttpTest, EachUpdateReadsOnlyAPartOfALongResponse) {
  const std::string text(size_t(6) << 20, 'x');
  const RawServer server("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(text.size()) + "\r\n\r\n" + text);
  HttpResponse response;
  http.Fetch(server.Address(), 60, StoreIn(response));
  size_t updates = 0;
  for (; responseCount < 1; ++updates) {
    // The pause lets data pile up, so an update without a limit would read far more than its
    // share.
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    http.Update();
  }
  EXPECT_TRUE(response.text == text) << response.error;
  // If the limit were 1 MiB, for example, the 6 MiB would need at least 6 updates.
  EXPECT_GE(updates, text.size() / http.maxBytesPerUpdate);
}

TEST_F(HttpTest, OpensNewConnectionsAfterASleep) {
  httplib::Server server;
  std::vector<int> ports;
  server.Get("/", [&](const httplib::Request& request, httplib::Response&) { ports.push_back(request.remote_port); });
  const RunningServer runningServer(server);
  // RunningServer has set this to 1, which would close each connection after its first response.
  // So the new value must come after its constructor.
  server.set_keep_alive_max_count(10);
  Http otherHttp;  // destroyed before the server, because the server waits for its connections to close
  const double sleepSeconds = otherHttp.getSleepSeconds();
  // The sleep time stays the same for the second request and grows by ten minutes before the
  // third, as if the computer had slept in between.
  for (const double newSleepSeconds : {sleepSeconds, sleepSeconds, sleepSeconds + 600}) {
    otherHttp.getSleepSeconds = [newSleepSeconds] { return newSleepSeconds; };
    bool hasResponse = false;
    otherHttp.Fetch(runningServer.Address(), 5, [&](const HttpResponse&) { hasResponse = true; });
    while (!hasResponse) otherHttp.Update();
  }
  // The port of the client identifies its connection: the same port means that the connection was
  // used again.
  EXPECT_EQ(ports[1], ports[0]);
  EXPECT_NE(ports[2], ports[1]);
}

TEST_F(HttpTest, OnlyServersOnThisComputerNeedNoValidCertificate) {
  // A certificate that no authority has signed.
  EVP_PKEY* key = EVP_RSA_gen(2048);
  X509* certificate = X509_new();
  // Valid from a minute ago until an hour from now, so the dates give no reason to reject it. Only
  // the signature does, because it was made with the certificate's own key.
  X509_gmtime_adj(X509_getm_notBefore(certificate), -60);
  X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
  X509_set_pubkey(certificate, key);
  X509_sign(certificate, key, EVP_sha256());
  const TemporaryFolders folders;
  const std::string path = GetDataPath("certificate-and-key.pem");
  FILE* file = std::fopen(path.c_str(), "w");
  PEM_write_X509(file, certificate);
  PEM_write_PrivateKey(file, key, nullptr, nullptr, 0, nullptr, nullptr);
  std::fclose(file);
  // Both paths are the same, because the file contains the certificate and the key. The server
  // reads it here, so both objects can be freed afterwards.
  httplib::SSLServer secure(path.c_str(), path.c_str());
  X509_free(certificate);
  EVP_PKEY_free(key);
  httplib::Server plain;
  // The handlers read this string at each request, so a test case only has to change it. It is
  // declared before the running servers, so their threads have ended when it is destroyed.
  std::string redirectTarget;
  for (httplib::Server* server : {&plain, static_cast<httplib::Server*>(&secure)}) {
    server->Get(
        "/", [](const httplib::Request&, httplib::Response& response) { response.set_content("hello", "text/plain"); });
    server->Get("/next",
                [&](const httplib::Request&, httplib::Response& response) { response.set_redirect(redirectTarget); });
    server->Post("/next",
                 [&](const httplib::Request&, httplib::Response& response) { response.set_redirect(redirectTarget); });
  }
  const RunningServer plainServer(plain), secureServer(secure);

  // This address also leads to this computer, but IsAddressOfThisComputer doesn't know it.
  const std::string otherHost = "https://0.0.0.0";
  EXPECT_EQ(Fetch(secureServer.Address("https://localhost")).text, "hello");
  EXPECT_THAT(Fetch(secureServer.Address(otherHost)).error, HasSubstr("certificate"));

  const std::string plainRedirect = plainServer.Address() + "next",
                    secureRedirect = secureServer.Address("https://127.0.0.1") + "next";
  // Each row has the first address, the target of its redirect and whether this works. A redirect
  // may lead from HTTP to HTTPS, but not back.
  const std::vector<std::tuple<std::string, std::string, bool>> cases = {
      {plainRedirect, "/", true},
      {plainRedirect, secureServer.Address("https://127.0.0.1"), true},
      {plainRedirect, secureServer.Address(otherHost), false},  // the certificate of the new address is checked, too
      {plainRedirect, plainRedirect, false},                    // an endless redirect
      {plainRedirect, "file:///etc/hostname", false},
      {secureRedirect, "/", true},
      {secureRedirect, plainServer.Address(), false}};
  for (const auto& [from, to, isGood] : cases) {
    redirectTarget = to;
    const HttpResponse response = Fetch(from);
    EXPECT_EQ(response.IsGood(), isGood) << from << " to " << to << ": " << response.error;
    EXPECT_EQ(response.text, isGood ? "hello" : "");
  }
  redirectTarget = "/";
  HttpResponse posted;
  // After this redirect the client continues with GET. "/" has no handler for POST, so "hello"
  // proves the change.
  http.Post(plainRedirect, {{"a", "b"}}, 5, StoreIn(posted));
  WaitForResponses(responseCount + 1);
  EXPECT_EQ(posted.text, "hello");

  // Nothing answers at this proxy. The first request succeeds because it ignores the proxy for
  // this computer, and the second fails because it uses it for a host that isn't recognized as
  // this computer.
  setenv("http_proxy", "http://127.0.0.1:1/", 1);
  EXPECT_EQ(Fetch(plainServer.Address()).text, "hello");
  EXPECT_FALSE(Fetch(plainServer.Address("http://0.0.0.0")).IsGood());
  unsetenv("http_proxy");
}

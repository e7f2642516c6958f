#include "engine/files/http.h"

#include <gmock/gmock.h>
#include <httplib.h>
#include <openssl/x509.h>

#include <thread>

#include "engine/world/object.h"
#include "engine/world/routine.h"
#include "engine/world/world.h"

using testing::HasSubstr;

namespace {
// Runs a server on a free port while it lives.
class Serving {
 public:
  explicit Serving(httplib::Server& server) : server_(server), port_(server.bind_to_any_port("127.0.0.1")) {
    server_.set_keep_alive_max_count(1);  // it would wait for idle connections at the end
    thread_ = std::thread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();
  }
  ~Serving() {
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

// Accepts connections as the system does, and sends each the same bytes.
class RawServer {
 public:
  explicit RawServer(std::string bytes) : bytes_(std::move(bytes)), socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    listen(socket_, 5);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    if (bytes_.empty()) return;  // silent
    thread_ = std::thread([this] {
      const int client = accept(socket_, nullptr, nullptr);
      char request[4096];
      recv(client, request, sizeof request, 0);
      send(client, bytes_.data(), bytes_.size(), MSG_NOSIGNAL);
      close(client);
    });
  }
  ~RawServer() {
    if (thread_.joinable()) thread_.join();
    close(socket_);
  }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  std::string bytes_;
  int socket_, port_;
  std::thread thread_;
};

struct Asker : Component {
  std::string heard;
  Routine Ask(std::string address) {
    Future<HttpResponse> answer;
    Http::Get().Fetch(address, 5, answer);
    heard = (co_await answer).text;
  }
};
COMPONENT(Asker)

class HttpTest : public testing::Test {
 protected:
  Http http;
  int answers = 0;

  Http::Callback Into(HttpResponse& answer) {
    return [this, &answer](HttpResponse come) { ++answers, answer = std::move(come); };
  }
  void Until(int count) {
    for (; answers < count; http.Update()) std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  HttpResponse Fetch(const std::string& address, float seconds = 5) {
    HttpResponse answer;
    http.Fetch(address, seconds, Into(answer));
    Until(answers + 1);
    return answer;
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
  server.Post("/file", [](const httplib::Request& request, httplib::Response& response) {
    const httplib::MultipartFormData file = request.get_file_value("file");
    response.set_content(
        request.get_file_value("name").content + "|" + file.filename + "|" + file.content_type + "|" + file.content,
        "text/plain");
  });
  const Serving serving(server);

  // Several at once; none is answered before the next update.
  const std::string odd("&=+%/ 가\0\r\n", 12);
  HttpResponse form, file, none;
  http.Post(serving.Address() + "form", {{"a b", odd}, {"empty", ""}}, 5, Into(form));
  http.Post(serving.Address() + "file", {{"name", odd}}, {"file", "a+b&.gz", odd}, 5, Into(file));
  http.Post(serving.Address() + "none", {}, 5, Into(none));
  EXPECT_EQ(answers, 0);
  Until(3);
  EXPECT_EQ(form.text, "application/x-www-form-urlencoded|" + odd + "|");
  EXPECT_EQ(file.text, odd + "|a+b&.gz|application/octet-stream|" + odd);
  EXPECT_EQ(none.status, 404);
  for (int i = 0; i < 10; ++i) http.Update();
  EXPECT_EQ(answers, 3);
}

TEST_F(HttpTest, RoutinesAwaitAnswers) {
  const RawServer server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  World world;
  Asker& asker = world.Root().AddChild("asker").Add<Asker>();
  const RoutineHandle asking = asker.Start(asker.Ask(server.Address()));
  for (; asking.IsRunning(); world.Frame(0.01)) {
    Http::Get().Update();
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  EXPECT_EQ(asker.heard, "hello");
}

TEST_F(HttpTest, FailuresAreAnsweredToo) {
  httplib::Server server;
  server.Get("/broken", [](const httplib::Request&, httplib::Response& response) {
    response.status = 500;
    response.set_content("a page about it", "text/plain");
  });
  server.Get("/long", [](const httplib::Request&, httplib::Response& response) {
    response.set_chunked_content_provider(
        "text/plain", [](size_t, httplib::DataSink& sink) { return sink.write(std::string(1000, 'x').data(), 1000); });
  });
  const Serving serving(server);
  const RawServer silent(""), garbage("\x01\x02 rubbish\r\n\r\n"),
      cut("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf"), none("HTTP/1.1 200 OK\r\nContent-Le");
  http.maxResponseBytes = 100000;
  const std::vector<std::tuple<std::string, std::string, int>> cases = {{serving.Address() + "broken", "500", 500},
                                                                        {serving.Address() + "long", "too long", 200},
                                                                        {silent.Address(), "Timeout", 0},
                                                                        {garbage.Address(), "", 0},
                                                                        {cut.Address(), "partial", 200},
                                                                        {none.Address(), "", 200},
                                                                        {"http://127.0.0.1:1/", "connect", 0},
                                                                        {"file:///etc/hostname", "protocol", 0},
                                                                        {"rubbish address", "URL", 0},
                                                                        {"", "URL", 0}};
  for (const auto& [address, error, status] : cases) {
    const HttpResponse answer = Fetch(address, 0.1f);
    EXPECT_FALSE(answer.IsGood()) << address;
    EXPECT_THAT(answer.error, HasSubstr(error)) << address;
    EXPECT_EQ(answer.status, status) << address;
    EXPECT_EQ(answer.text, "") << address;
  }
}

TEST_F(HttpTest, LongAnswersTakeManyUpdates) {
  const std::string text(size_t(6) << 20, 'x');
  const RawServer server("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(text.size()) + "\r\n\r\n" + text);
  HttpResponse answer;
  http.Fetch(server.Address(), 60, Into(answer));
  size_t updates = 0;
  for (; answers < 1; ++updates) {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    http.Update();
  }
  EXPECT_TRUE(answer.text == text) << answer.error;
  EXPECT_GE(updates, text.size() / http.mostAnUpdate);
}

TEST_F(HttpTest, OpensNewConnectionsAfterASleep) {
  httplib::Server server;
  std::vector<int> ports;
  server.Get("/", [&](const httplib::Request& request, httplib::Response&) { ports.push_back(request.remote_port); });
  const Serving serving(server);
  server.set_keep_alive_max_count(10);
  Http sleeper;  // ends before the server, which waits for its connections
  const double before = sleeper.slept();
  for (const double slept : {before, before, before + 600}) {
    sleeper.slept = [slept] { return slept; };
    bool isOver = false;
    sleeper.Fetch(serving.Address(), 5, [&](const HttpResponse&) { isOver = true; });
    while (!isOver) sleeper.Update();
  }
  EXPECT_EQ(ports[1], ports[0]);
  EXPECT_NE(ports[2], ports[1]);
}

TEST_F(HttpTest, ChecksWhomItTalksTo) {
  // A certificate that nobody vouches for.
  EVP_PKEY* key = EVP_RSA_gen(2048);
  X509* certificate = X509_new();
  X509_gmtime_adj(X509_getm_notBefore(certificate), -60);
  X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
  X509_set_pubkey(certificate, key);
  X509_sign(certificate, key, EVP_sha256());
  httplib::SSLServer safe(certificate, key);
  X509_free(certificate);
  EVP_PKEY_free(key);
  httplib::Server plain;
  std::string next;
  for (httplib::Server* server : {&plain, static_cast<httplib::Server*>(&safe)}) {
    server->Get(
        "/", [](const httplib::Request&, httplib::Response& response) { response.set_content("hello", "text/plain"); });
    server->Get("/next", [&](const httplib::Request&, httplib::Response& response) { response.set_redirect(next); });
    server->Post("/next", [&](const httplib::Request&, httplib::Response& response) { response.set_redirect(next); });
  }
  const Serving plainly(plain), safely(safe);

  // This address reaches the same computer, but its name does not say so.
  const std::string elsewhere = "https://0.0.0.0";
  EXPECT_EQ(Fetch(safely.Address("https://localhost")).text, "hello");
  EXPECT_THAT(Fetch(safely.Address(elsewhere)).error, HasSubstr("certificate"));

  const std::string plainNext = plainly.Address() + "next", safeNext = safely.Address("https://127.0.0.1") + "next";
  const std::vector<std::tuple<std::string, std::string, bool>> cases = {
      {plainNext, "/", true},
      {plainNext, safely.Address("https://127.0.0.1"), true},
      {plainNext, safely.Address(elsewhere), false},  // checked again where it leads
      {plainNext, plainNext, false},                  // in circles
      {plainNext, "file:///etc/hostname", false},
      {safeNext, "/", true},
      {safeNext, plainly.Address(), false}};
  for (const auto& [from, to, isGood] : cases) {
    next = to;
    const HttpResponse answer = Fetch(from);
    EXPECT_EQ(answer.IsGood(), isGood) << from << " to " << to << ": " << answer.error;
    EXPECT_EQ(answer.text, isGood ? "hello" : "");
  }
  next = "/";
  HttpResponse posted;
  http.Post(plainNext, {{"a", "b"}}, 5, Into(posted));
  Until(answers + 1);
  EXPECT_EQ(posted.text, "hello");

  setenv("http_proxy", "http://127.0.0.1:1/", 1);
  EXPECT_EQ(Fetch(plainly.Address()).text, "hello");
  EXPECT_FALSE(Fetch(plainly.Address("http://0.0.0.0")).IsGood());
  unsetenv("http_proxy");
}

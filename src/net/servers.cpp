/*
 * Sends requests to the servers and hands over their responses in a later frame. SendRequest()
 * looks up the endpoint and gives the request to a RequestQueue on the root of the World, which
 * stores it under a rising number and then passes it to Http, to `transport` or to the local
 * leaderboard server. What comes back goes to SetResponse(), which only stores it, and OnUpdate()
 * calls the callbacks. SendRequestAndWait() uses the same queue, but takes its response out
 * directly. The queue also notes since when a server has been silent, and GetTimeout() shortens
 * the waiting accordingly.
 */
#include "net/servers.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <map>
#include <thread>
#include <utility>

#include "engine/base/log.h"
#include "engine/world/world.h"
#include "foundation/runtime/game_settings.h"
#include "net/network.h"

namespace {
// The name is appended to the server's address, so it must be spelled exactly as the server
// expects it.
constexpr Endpoint endpoints[] = {
    {"initGameCheck", Server::Game, 15, "InitGameInfoWWW Error"},
    {"recvCompleteReward", Server::Game, 15, "RequestRewardRecvComplete2 Error"},
    {"recvCompleteRemove", Server::Game, 15, "RequestRemoveItemCompleteWWW Error"},
    {"getGameEnv", Server::Game, 15, "GetGameEnvWWW Error"},
    {"updateGameEnv", Server::Game, 15, "UpdateGameEnvWWW Error"},
    {"connectPlatformUser", Server::Game, 15, "RequestConnectPlatformUserWWW Error"},
    {"updatePlatformUserInfo", Server::Game, 15, "RequestUpdatePlatformUserIDWWW Error"},
    {"updatePlatformUserInfo2", Server::Game, 15, "RequestUpdatePlatformUserInfoWWW Error"},
    {"deletePlatformUserID", Server::Game, 15, "RequestDeletePlatformUserID Error"},
    {"recoverComplete", Server::Game, 15, "RequestRecoverComplete Error"},
    {"sendLog", Server::Game, 15, ""},
    {"saveUserData", Server::Save, 15, "SendUserDataSaveWWW Error"},
    {"loadUserData", Server::Save, 15, "GetUserSaveFileWWW Error"},
    {"updateuserinfo", Server::Rift, 10, "RequestUpdateUserInfo: "},
    {"riftGetRankState", Server::Rift, 10, "RequestRiftGetWeekState: "},
    {"riftCompleteRankReward", Server::Rift, 10, "RequestRiftCompleteRankReward: "},
    {"riftUpdateScore", Server::Rift, 10, "RequestRiftSendScore: "},
    {"riftGetMyRank", Server::Rift, 10, "RequestRiftGetMyRank: "},
    {"riftGetRankListPage", Server::Rift, 10, "RequestRiftGetRankListPage: "},
    {"riftGetRankListCount", Server::Rift, 10, "RequestRiftGetRankList: "},
    {"updateRankScore", Server::TowerLeaderboard, 10, "RequestRankSendScore: "},
    {"getMyRank", Server::TowerLeaderboard, 10, "RequestGetMyRank: "},
    {"getRankListPage", Server::TowerLeaderboard, 10, "RequestGetRankListPage: "},
    {"getRankListCount", Server::TowerLeaderboard, 10, "RequestGetRankListCount: "},
    {"insertRow", Server::Analytics, 15, ""},
};

// An unknown name is logged and gives nullptr. Send() accepts that and still answers the request,
// so the callback isn't lost.
const Endpoint* FindEndpoint(std::string_view name) {
  const auto* endpoint = std::ranges::find(endpoints, name, &Endpoint::name);
  if (endpoint != std::end(endpoints)) return endpoint;
  LogError("No server has an endpoint {}", name);
  return nullptr;
}

bool IsLeaderboardRequest(const Endpoint& endpoint) {
  return endpoint.server == Server::Rift || endpoint.server == Server::TowerLeaderboard;
}

// Leaderboards log a warning with their prefix. The Game server logs one only if the endpoint has
// a prefix, but leaves the prefix out. For Save and Analytics nothing is logged here.
void LogNoResponse(const Endpoint& endpoint, std::string_view error) {
  const bool logsErrors = !endpoint.errorPrefix.empty();
  if (IsLeaderboardRequest(endpoint))
    LogWarning("{}{}", endpoint.errorPrefix, error);
  else if (endpoint.server == Server::Game && logsErrors)
    LogWarning("Network Error {}", error);
}

struct ServerAddress {
  const Setting<const char*>& setting;
  const char* localAddress;
};
// The entries are looked up by Server, so they must stay in the order of SERVERS.
constexpr EnumArray<Server, ServerAddress> serverAddresses({{GameSettings::address, "http://127.0.0.1:9999/"},
                                                            {GameSettings::addressData, "http://127.0.0.1:9999/"},
                                                            {GameSettings::serverAddress, "http://127.0.0.1:9999/"},
                                                            {GameSettings::serverAddressRank, "http://127.0.0.1:9998/"},
                                                            {GameSettings::warehouseAddress,
                                                             "http://127.0.0.1:9999/"}});

// Returns the address of the server. Returns "" if the settings contain no address, or if the address isn't allowed
// because it doesn't begin with https.
std::string GetAddress(Server server) {
  const ServerAddress& serverAddress = serverAddresses[server];
  const Settings& settings = Settings::Get();
  if (settings.Value(GameSettings::testMode)) return serverAddress.localAddress;
  std::string address = settings.Value(serverAddress.setting);
  if (address.empty()) return "";
  if (!address.ends_with('/')) address += '/';
  const bool isSafe = address.starts_with("https://") || Http::IsAddressOfThisComputer(address);
  if (isSafe) return address;
  // Remembers only the last setting that was reported, so the same one isn't logged twice in a
  // row. After a report about another setting it is logged again.
  static std::string_view lastReportedSetting;
  const std::string_view settingName = serverAddress.setting.name;
  const bool wasJustReported = std::exchange(lastReportedSetting, settingName) == settingName;
  if (!wasJustReported)
    LogError("The setting \"{}\" is not used, because the address of another computer must begin with https",
             settingName);
  return "";
}

// Stores the requests that wait for a response. Calls the callback of a request when the response arrives.
class RequestQueue : public Component {
 public:
  static RequestQueue& GetOrAdd() {
    Object& root = World::Current().Root();
    RequestQueue* queue = root.Get<RequestQueue>();
    return queue ? *queue : root.Add<RequestQueue>();
  }

  void Send(const Endpoint* endpoint, Http::Form form, std::function<void(ServerResponse)> onResponse,
            std::optional<HttpFile> file) {
    const int number = ++lastNumber_;
    const Time& time = GetWorld().time;
    constexpr double never = std::numeric_limits<double>::infinity();
    // The entry must exist before anything can respond: a transport may call back at once, and
    // SetResponse() drops a response whose number it can't find. With a transport, a request sent
    // at second 100 that may take 15 seconds times out at 115.
    pendingRequests_[number] = {
        endpoint, std::move(onResponse), time.frameCount,
        endpoint && transport ? time.real + endpoint->seconds : never};  // Http has timeouts of its own
    const std::string address = endpoint ? GetAddress(endpoint->server) : "";
    // The empty response is only stored here, so the callback still runs from OnUpdate() in a
    // later frame. `false` means that no server was asked, and so no warning is logged.
    if (!endpoint || !Network::isConnected) return SetResponse(number, {}, false);
    if (address.empty()) {
      const bool isLocal = localLeaderboardServer && IsLeaderboardRequest(*endpoint);
      return SetResponse(number, {.text = isLocal ? localLeaderboardServer(endpoint->name, form) : ""}, false);
    }
    // try_emplace() keeps an earlier time, so the silence counts from the first request without a
    // response, not from the latest.
    noResponseSince_.try_emplace(endpoint->server, time.real);
    const auto onHttpResponse = [self = Handle(*this), number, server = endpoint->server](HttpResponse httpResponse) {
      if (!self) return;
      // Any HTTP status, even that of an error, shows that the server can be reached, and ends its
      // silence.
      if (httpResponse.IsGood() || httpResponse.status != 0) self->noResponseSince_.erase(server);
      self->SetResponse(number, std::move(httpResponse), true);
    };
    const std::string url = address + std::string(endpoint->name);
    if (transport)
      transport({*endpoint, url, std::move(form), std::move(file)}, onHttpResponse);
    else if (file)
      Http::Get().Post(url, form, *file, endpoint->seconds, onHttpResponse);
    else
      Http::Get().Post(url, form, endpoint->seconds, onHttpResponse);
  }

  // One deadline covers two waits: first for earlier requests to the same endpoint, so that the
  // new one doesn't overtake them, then for the response itself. If the first wait uses up the
  // time, the request is still sent, but not waited for. A transport isn't waited for either: if
  // it doesn't respond at once, the result is invalid.
  ServerResponse SendAndWait(const Endpoint* endpoint, Http::Form form, float seconds, std::optional<HttpFile> file) {
    using Clock = std::chrono::steady_clock;
    if (endpoint) seconds = ::GetTimeout(endpoint->server, seconds);
    const auto end = Clock::now() + std::chrono::duration<float>(seconds);
    const auto waitUntil = [&](const std::function<bool()>& isDone) {
      for (; !isDone() && !transport && Clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(5)))
        Http::Get().Update();
    };
    waitUntil([&] {
      return std::ranges::none_of(pendingRequests_, [&](const auto& entry) {
        return entry.second.endpoint == endpoint && !entry.second.response;
      });
    });
    Send(endpoint, std::move(form), {}, std::move(file));
    // Send() has just used the highest number, so its entry is the last in the map.
    const auto request = std::prev(pendingRequests_.end());
    waitUntil([&] { return request->second.response.has_value(); });
    ServerResponse response = std::move(request->second.response).value_or(ServerResponse());
    // OnUpdate() never sees this request, and if its response comes after the deadline,
    // SetResponse() finds no entry and drops it.
    pendingRequests_.erase(request);
    return response;
  }

  // Example: the first request without a response was sent at second 100. At 105 the silence is 5
  // seconds, more than a maxSilence of 4, so 15 seconds become 1. A value below 1 stays as it is.
  float GetTimeout(Server server, float seconds, float maxSilence) const {
    const auto noResponseSince = noResponseSince_.find(server);
    const bool hasNoResponse =
        noResponseSince != noResponseSince_.end() && GetWorld().time.real - noResponseSince->second > maxSilence;
    return hasNoResponse ? std::min(seconds, 1.f) : seconds;
  }

 private:
  struct PendingRequest {
    const Endpoint* endpoint = nullptr;
    std::function<void(ServerResponse)> onResponse;
    uint64_t frame = 0;    // the frame in which the request was sent
    double timeoutAt = 0;  // real seconds
    std::optional<ServerResponse> response;
  };

  void SetResponse(int number, HttpResponse httpResponse, bool isFromServer) {
    const auto found = pendingRequests_.find(number);
    if (found == pendingRequests_.end() || found->second.response) return;  // too late, or received twice
    const Endpoint* endpoint = found->second.endpoint;
    // `endpoint` can't be null here: without an endpoint nothing is sent, and timeoutAt is
    // infinite, so neither caller that passes `true` gets this far.
    if (isFromServer && !httpResponse.IsGood()) LogNoResponse(*endpoint, httpResponse.error);
    found->second.response = httpResponse.IsGood() && endpoint
                                 ? ServerResponse(std::move(httpResponse.text), endpoint->errorPrefix)
                                 : ServerResponse();
  }

  void OnUpdate(float) override {
    Http::Get().Update();
    const Time& time = GetWorld().time;
    std::vector<PendingRequest> ready;
    for (auto request = pendingRequests_.begin(); request != pendingRequests_.end();) {
      const int number = request->first;
      if (time.real >= request->second.timeoutAt)
        SetResponse(number, {.error = "No response has arrived in time"}, true);
      // A response that is there at once still waits for the next frame, so SendRequest() has
      // returned before the callback runs.
      const bool isReady = request->second.response && time.frameCount > request->second.frame;
      if (isReady) ready.push_back(std::move(request->second));
      request = isReady ? pendingRequests_.erase(request) : std::next(request);
    }
    // The callbacks run after the loop, because they may send new requests, and these change
    // pendingRequests_.
    for (PendingRequest& request : ready)
      if (request.onResponse) request.onResponse(std::move(*request.response));
  }

  std::map<int, PendingRequest> pendingRequests_;  // in the order in which they were sent
  int lastNumber_ = 0;
  std::map<Server, double> noResponseSince_;  // since when a server hasn't responded, in real seconds
};
COMPONENT(RequestQueue)
}  // namespace

std::span<const Endpoint> Endpoints() { return endpoints; }

bool HasServer(Server server) { return !GetAddress(server).empty(); }

float GetTimeout(Server server, float seconds, float maxSilence) {
  return World::Exists() ? RequestQueue::GetOrAdd().GetTimeout(server, seconds, maxSilence) : seconds;
}

void SendRequest(std::string_view endpointName, Http::Form form, std::function<void(ServerResponse)> onResponse,
                 std::optional<HttpFile> file) {
  // Without a World there is no queue: nothing is sent, and the callback isn't called.
  if (!World::Exists()) return;
  const Endpoint* endpoint = FindEndpoint(endpointName);
  RequestQueue::GetOrAdd().Send(endpoint, std::move(form), std::move(onResponse), std::move(file));
}

ServerResponse SendRequestAndWait(std::string_view endpointName, Http::Form form, float timeoutSeconds,
                                  std::optional<HttpFile> file) {
  if (!World::Exists()) return {};
  const Endpoint* endpoint = FindEndpoint(endpointName);
  return RequestQueue::GetOrAdd().SendAndWait(endpoint, std::move(form), timeoutSeconds, std::move(file));
}

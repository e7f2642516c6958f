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
constexpr Endpoint questions[] = {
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
    {"updateRankScore", Server::Board, 10, "RequestRankSendScore: "},
    {"getMyRank", Server::Board, 10, "RequestGetMyRank: "},
    {"getRankListPage", Server::Board, 10, "RequestGetRankListPage: "},
    {"getRankListCount", Server::Board, 10, "RequestGetRankListCount: "},
    {"insertRow", Server::Warehouse, 15, ""},
};

const Endpoint* Find(std::string_view name) {
  const auto* found = std::ranges::find(questions, name, &Endpoint::name);
  if (found != std::end(questions)) return found;
  LogError("No server knows the question {}", name);
  return nullptr;
}

bool IsLeaderboardRequest(const Endpoint& question) {
  return question.server == Server::Rift || question.server == Server::Board;
}

void LogNoResponse(const Endpoint& question, std::string_view error) {
  if (IsLeaderboardRequest(question))
    LogWarning("{}{}", question.errorPrefix, error);
  else if (question.server == Server::Game && !question.errorPrefix.empty())
    LogWarning("Network Error {}", error);
}

struct Place {
  const Setting<const char*>& setting;
  const char* onThisComputer;
};
constexpr PerMember<Server, Place> places({{GameSettings::address, "http://127.0.0.1:9999/"},
                                           {GameSettings::addressData, "http://127.0.0.1:9999/"},
                                           {GameSettings::serverAddress, "http://127.0.0.1:9999/"},
                                           {GameSettings::serverAddressRank, "http://127.0.0.1:9998/"},
                                           {GameSettings::warehouseAddress, "http://127.0.0.1:9999/"}});

// "" if there is none that may be used.
std::string AddressOf(Server server) {
  const Place& place = places[server];
  const Settings& settings = Settings::Get();
  if (settings.Value(GameSettings::testMode)) return place.onThisComputer;
  std::string address = settings.Value(place.setting);
  if (address.empty()) return "";
  if (!address.ends_with('/')) address += '/';
  if (address.starts_with("https://") || Http::IsThisComputer(address)) return address;
  static std::string_view reported;
  if (std::exchange(reported, place.setting.name) != place.setting.name)
    LogError("The setting \"{}\" is not used: an address elsewhere must begin with https", place.setting.name);
  return "";
}

// Keeps the open questions of a world, and hands out their answers.
class RequestQueue : public Component {
 public:
  static RequestQueue& OfWorld() {
    Object& root = World::Current().Root();
    RequestQueue* postman = root.Get<RequestQueue>();
    return postman ? *postman : root.Add<RequestQueue>();
  }

  void Send(const Endpoint* question, Http::Form form, std::function<void(ServerResponse)> answered,
            std::optional<HttpFile> file) {
    const int number = ++last_;
    const Time& time = GetWorld().time;
    constexpr double never = std::numeric_limits<double>::infinity();
    open_[number] = {question, std::move(answered), time.frames,
                     question && transport ? time.real + question->seconds : never};  // the web keeps its own time
    const std::string address = question ? AddressOf(question->server) : "";
    if (!question || !Network::isConnected) return Take(number, {}, false);
    if (address.empty())
      return Take(
          number,
          {.text = localLeaderboards && IsLeaderboardRequest(*question) ? localLeaderboards(question->name, form) : ""},
          false);
    noResponseSince_.try_emplace(question->server, time.real);
    const auto take = [self = Handle(*this), number, server = question->server](HttpResponse answer) {
      if (!self) return;
      if (answer.IsGood() || answer.status != 0) self->noResponseSince_.erase(server);
      self->Take(number, std::move(answer), true);
    };
    const std::string place = address + std::string(question->name);
    if (transport)
      transport({*question, place, std::move(form), std::move(file)}, take);
    else if (file)
      Http::Get().Post(place, form, *file, question->seconds, take);
    else
      Http::Get().Post(place, form, question->seconds, take);
  }

  ServerResponse SendAndWait(const Endpoint* question, Http::Form form, float seconds, std::optional<HttpFile> file) {
    using Clock = std::chrono::steady_clock;
    if (question) seconds = ::GetTimeout(question->server, seconds);
    const auto end = Clock::now() + std::chrono::duration<float>(seconds);
    const auto wait = [&](const std::function<bool()>& isOver) {
      for (; !isOver() && !transport && Clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(5)))
        Http::Get().Update();
    };
    wait([&] {
      return std::ranges::none_of(
          open_, [&](const auto& open) { return open.second.question == question && !open.second.reply; });
    });
    Send(question, std::move(form), {}, std::move(file));
    const auto own = std::prev(open_.end());
    wait([&] { return own->second.reply.has_value(); });
    ServerResponse reply = std::move(own->second.reply).value_or(ServerResponse());
    open_.erase(own);
    return reply;
  }

  float Patience(Server server, float seconds, float silence) const {
    const auto since = noResponseSince_.find(server);
    const bool isSilent = since != noResponseSince_.end() && GetWorld().time.real - since->second > silence;
    return isSilent ? std::min(seconds, 1.f) : seconds;
  }

 private:
  struct Open {
    const Endpoint* question = nullptr;
    std::function<void(ServerResponse)> answered;
    uint64_t frame = 0;  // in which it was asked
    double until = 0;    // real seconds
    std::optional<ServerResponse> reply;
  };

  void Take(int number, HttpResponse answer, bool isFromServer) {
    const auto found = open_.find(number);
    if (found == open_.end() || found->second.reply) return;  // too late, or said before
    const Endpoint* question = found->second.question;
    if (isFromServer && !answer.IsGood()) LogNoResponse(*question, answer.error);
    found->second.reply =
        answer.IsGood() && question ? ServerResponse(std::move(answer.text), question->errorPrefix) : ServerResponse();
  }

  void Frame(float) override {
    Http::Get().Update();
    const Time& time = GetWorld().time;
    std::vector<Open> ready;
    for (auto open = open_.begin(); open != open_.end();) {
      const int number = open->first;
      if (time.real >= open->second.until) Take(number, {.error = "Nobody has answered in time"}, true);
      const bool isReady = open->second.reply && time.frames > open->second.frame;
      if (isReady) ready.push_back(std::move(open->second));
      open = isReady ? open_.erase(open) : std::next(open);
    }
    for (Open& open : ready)
      if (open.answered) open.answered(std::move(*open.reply));
  }

  std::map<int, Open> open_;  // in the order in which they were asked
  int last_ = 0;
  std::map<Server, double> noResponseSince_;  // since when a server owes an answer, in real seconds
};
COMPONENT(RequestQueue)
}  // namespace

std::span<const Endpoint> Endpoints() { return questions; }

bool HasServer(Server server) { return !AddressOf(server).empty(); }

float GetTimeout(Server server, float seconds, float silence) {
  return World::Exists() ? RequestQueue::OfWorld().Patience(server, seconds, silence) : seconds;
}

void SendRequest(std::string_view name, Http::Form form, std::function<void(ServerResponse)> answered,
                 std::optional<HttpFile> file) {
  if (!World::Exists()) return;
  const Endpoint* question = Find(name);
  RequestQueue::OfWorld().Send(question, std::move(form), std::move(answered), std::move(file));
}

ServerResponse SendRequestAndWait(std::string_view name, Http::Form form, float seconds, std::optional<HttpFile> file) {
  if (!World::Exists()) return {};
  const Endpoint* question = Find(name);
  return RequestQueue::OfWorld().SendAndWait(question, std::move(form), seconds, std::move(file));
}

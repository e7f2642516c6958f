// Leaderboards: the rift's week with its points, and the tower's floors. Each callback is called exactly once, in a
// later frame. Only Outcome::Done changes anything.
//
//   Future<RankScore> result;
//   RankDataManager::Instance()->RequestRankSendScore(RankType::infinityTower, 1, result);
//   if ((co_await result).how == Outcome::Done) ...
//
// Without a server, the local leaderboards respond (local_leaderboards.h). A response never reduces the player's points
// or floors, even if it comes late or from a server that knows less. If the player starts to use a server later, the
// server gets the points of the running week that it lacks. The rewards of a finished week that was won without a
// server come by mail.
//
// A server adds all points that it receives, so no point may be sent twice, not even if a response was lost. Therefore
// the game first requests the server's total, and sends only the points that it lacks. This isn't enough if an earlier
// request is still on its way, or if another device sends points, too. So the header "Won" contains the points that
// were won in all. The server of tools/server uses it to count each point once; other servers ignore it. The result of
// a week is protected in the same way: the game saves which result it claims before it sends the claim.
//
// Some servers refuse the request for the total of a player without points. A server with a problem may refuse it, too.
// So the game sends points without knowing the total only if the player has no rank on this server yet.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/profile_records.h"
#include "net/local_leaderboards.h"
#include "net/servers.h"

#define RANK_TYPES(X) X(infinityTower, 0)
ENUM(RankType, int, RANK_TYPES)

// Times are in seconds of the game clock, in UTC.
struct RiftRankState {
  int weekNo = 0;
  int weekState = -1;  // 1: the week is running; 2: its ranks are being calculated; 3: the next week has not begun yet
  int endTime = 0;     // the end of this state
  // A past week whose result the player has to claim. 0 if there is none.
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  int GetRemainTime() const;
  // Whether the player can enter the rift. He must claim the last week's result first.
  bool IsOpen() const { return weekState == 1 && prevWeekNo < 1 && GetRemainTime() >= 1; }
};

// Notifications about the week on the main page.
#define RIFT_NOTICES(X) X(None, -1) X(ChangeRank, 1) X(TimeLeft, 2) X(Finish, 3) X(RankWait, 4) X(StartWait, 5)
ENUM(RiftNotification, int, RIFT_NOTICES)

struct RankScore {
  Outcome outcome = Outcome::NoResponse;
  int code = 0;  // the server's code; -1 if the rift's week is over
  int rank = 0;
  BigInteger score;      // the player's total on the leaderboard
  bool isFresh = false;  // whether it comes from the server now, not from the cache
};

// Entries of a leaderboard, the best first. Other players have chosen their names themselves.
struct RankList {
  Outcome outcome = Outcome::NoResponse;
  std::vector<UserRankInfo> entries;
  bool isFresh = false;  // whether it comes from the server now, not from the cache
};

class RankDataManager : public SceneSingleton<RankDataManager> {
 public:
  // ---- the rift's week ----
  // Sends the unsent points, then requests the present week and stores it in currentState. If no response comes, a
  // running week continues. If no week is known, the game tries again in a minute.
  void RequestRiftGetWeekState(int weekNo, std::function<void(Outcome how)> onResponse = {});
  // Claims the result of a past week. The caller grants its rewards if the outcome is Done, which happens only once for
  // each week. If the server received the claim but its response was lost, the rewards come by mail after the next
  // RequestRiftGetWeekState.
  void RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome how)> onResponse);
  bool IsClaiming() const { return isClaiming_; }  // whether a claim has no response yet

  // ---- scores ----
  void RequestRiftSendScore(int weekNo, const BigInteger& score, std::function<void(RankScore)> onResponse);
  // Sends the points of the last battles (UserRiftData::UnsentPoint). They stay in the save until a leaderboard has
  // confirmed them or their week is over, so a lost connection loses no points.
  void SendRiftPoints(std::function<void(RankScore)> onResponse);
  // Removes unsent points that can't count any more, and tells the player.
  void DiscardRiftPoints(const BigInteger& points);
  void RequestRiftGetMyRank(std::function<void(RankScore)> onResponse);
  // Requests the player's rank and stores it in his save. Sends unsent points first.
  void RefreshRiftRank(std::function<void()> onDone = [] {});
  // Sends the floors that the player has cleared. It first requests how many floors the leaderboard has, and sends only
  // the missing ones. So no floor counts twice if a response was lost, and lost floors are sent with the next one.
  void SendTowerFloors(std::function<void(RankScore)> onResponse);
  // Like SendTowerFloors, but only if the leaderboard hasn't confirmed the floors since the start.
  void SendMissingFloors();
  // `score` is the number of floors that the leaderboard doesn't have yet.
  void RequestRankSendScore(RankType rankBoard, const BigInteger& score, std::function<void(RankScore)> onResponse);
  void RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> onResponse);

  // ---- lists; the response to the same request is used again for a minute ----
  void RequestRiftGetRankListPage(int page, std::function<void(RankList)> onResponse);  // the first page is 0
  void RequestRiftGetRankListCount(int count, std::function<void(RankList)> onResponse);
  void RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> onResponse);
  void RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> onResponse);

  // Sends the player's profile for other players, at most once a minute. Later changes are sent after this minute, or
  // when the game closes.
  void RequestUpdateUserInfo();
  void OnQuitting() override;
  void LoadComplete() override;

  // ---- state ----
  RiftRankState currentState;
  Signal<> riftStateUpdateNotification;  // sent after each response or failed request for the week
  Signal<RiftNotification> riftNotification;

  // Sends a request to the servers or the local leaderboards. Tests replace this function, and may delay the response,
  // send it twice or never.
  using ResponseCallback = std::function<void(ServerResponse)>;
  std::function<void(const std::string& name, const Http::Form& form, ResponseCallback onResponse)> sendToServer =
      [](const std::string& name, const Http::Form& form, ResponseCallback onResponse) {
        ::SendRequest(name, form, std::move(onResponse));
      };
  float timeout = 10;  // real seconds until a request without a response has failed
  FIELDS(timeout)

 private:
  struct CachedResponse {
    double receivedAt = 0;  // real seconds
    ServerResponse response;
  };
  using RankResponseCallback = std::function<void(ServerResponse response, bool isFresh)>;
  // Sends a request, or uses the response to the same request again if it is less than `maxAge` seconds old. A request
  // with `maxAge` 0 may change the leaderboards, so it clears all cached responses.
  Routine GetResponse(std::string name, Http::Form form, float maxAge, RankResponseCallback onResponse);
  void SendRankRequest(const std::string& name, Http::Form form, RankResponseCallback onResponse, float maxAge = 0);
  void RequestScore(const std::string& name, Http::Form form, std::function<void(RankScore)> onResponse,
                    float maxAge = 0);
  void RequestList(const std::string& name, Http::Form form, std::function<void(RankList)> onResponse);
  void RequestWeek(int weekNo, std::function<void(Outcome)> onResponse);
  void SetWeek(const RiftRankState& week);
  void NotifyLastDay();  // shows a notification on the last day of a week, once
  Routine SendClaim(int weekNo, std::function<void(Outcome)> onResponse);
  void CheckTotalAndSendPoints();
  Routine SendUnsentPoints();
  void CallUnsentCallbacks(const RankScore& score);
  Routine UploadProfile();
  Routine WaitForSave();  // waits until the save is written to the disk, at most as long as for a response
  static std::vector<UserRankInfo> ReadEntries(ServerResponse& response, bool isTower);

  std::map<std::string, CachedResponse> responseCache_;          // by name and fields of the request
  std::vector<std::function<void(RankScore)>> unsentCallbacks_;  // of the calls that wait for CheckTotalAndSendPoints
  std::vector<std::function<void(RankScore)>> floorsCallbacks_;  // of the calls that wait for SendTowerFloors
  bool areFloorsConfirmed_ = false;  // whether the tower's leaderboard has all floors of the player
  int claimCount_ = 0;               // successful claims since the start
  bool isClaiming_ = false;
  RoutineHandle profileUpload_;                        // waits until a minute has passed since the last one
  double profileUploadedAt_ = -profileUploadInterval;  // real seconds
  static constexpr double profileUploadInterval = 60;  // real seconds
};

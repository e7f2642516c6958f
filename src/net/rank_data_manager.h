// Leaderboards: for the rift (the points of each week) and for the tower (the cleared floors). Each callback is called
// exactly once, in a later frame. The player's data changes only if the outcome is Outcome::Done.
//
//   Future<RankScore> result;
//   RankDataManager::Instance()->RequestRankSendScore(RankType::infinityTower, 1, result);
//   if ((co_await result).outcome == Outcome::Done) ...
//
// Without a server, the local leaderboards respond (local_leaderboards.h). A response never reduces the player's points
// or floors, even if it arrives late, or if the server knows fewer points. When the player starts to use a server
// later, the game sends the points that he has won in the running week. If a week without a server is already over, he
// gets its rewards by mail.
//
// A server adds all points that it receives. So the game must not send any point twice, even if a response was lost.
// Therefore it first requests the player's total on the server, and sends only the missing points. This isn't enough if
// an earlier request arrives late, or if another device sends points, too. So the header "Won" contains all points that
// the player has won in each battle. With this header, the server of tools/server counts each battle only once. Other
// servers ignore the header. The rewards of a week are protected, too: the game saves each claim before it sends the
// claim.
//
// Some servers refuse the request for the total if a player has no points. But a server with a problem may also refuse
// the request. So after a refusal, the game sends points only if the player has no rank on this server yet.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/profile_records.h"
#include "net/local_leaderboards.h"
#include "net/rift_week_state.h"
#include "net/servers.h"

#define RANK_TYPES(X) X(infinityTower, 0)
ENUM(RankType, int, RANK_TYPES)

// The present week of the rift. Times are in seconds of the game clock, in UTC.
struct RiftRankState {
  int weekNo = 0;
  int weekState = RiftWeekState::Unknown;
  int endTime = 0;  // the end of this state
  // The past week whose rewards the player can still claim, and his rank and score in that week. prevWeekNo is 0 if
  // there is no such week.
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  int GetRemainTime() const;  // returns the seconds until endTime, which isn't always the end of the week
  // Whether the player can enter the rift. He can't enter it before he has claimed the rewards of the previous week.
  bool IsOpen() const { return weekState == RiftWeekState::Running && prevWeekNo < 1 && GetRemainTime() >= 1; }
};

// Notifications about the current week of the rift. The main page shows them.
#define RIFT_NOTICES(X) X(None, -1) X(ChangeRank, 1) X(TimeLeft, 2) X(Finish, 3) X(RankWait, 4) X(StartWait, 5)
ENUM(RiftNotification, int, RIFT_NOTICES)

struct RankScore {
  Outcome outcome = Outcome::NoResponse;
  int code = 0;  // the server's code; -1 if the rift's week is over
  int rank = 0;
  BigInteger score;           // the player's total on the leaderboard
  bool isFromServer = false;  // whether this is a new response, not one from the cache
};

// Entries of a leaderboard, the best player first. The names may contain rude words, because players choose them.
struct RankList {
  Outcome outcome = Outcome::NoResponse;
  std::vector<UserRankInfo> entries;
  bool isFromServer = false;  // whether this is a new response, not one from the cache
};

class RankDataManager : public SceneSingleton<RankDataManager> {
 public:
  // ---- the rift's week ----
  // Sends the unsent points. Then requests the present week, and stores it in currentState. If no response comes, a
  // running week continues. If the game knows no running week, it sends the request again in a minute.
  void RequestRiftGetWeekState(int weekNo, std::function<void(Outcome how)> onResponse = {});
  // Claims the rewards of a past week. If the outcome is Done, the caller must grant the rewards. If the response is
  // lost, the player gets the rewards later by mail.
  void RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome how)> onResponse);
  bool IsClaimingRiftReward() const { return isClaiming_; }  // whether a claim has no response yet

  // ---- scores ----
  void RequestRiftSendScore(int weekNo, const BigInteger& score, std::function<void(RankScore)> onResponse);
  // Sends the rift points that the leaderboard hasn't confirmed yet. They stay in the save until it confirms them.
  void SendRiftPoints(std::function<void(RankScore)> onResponse);
  // Removes `points` from the unsent points in the save. Tells the player that these points are lost because the week
  // is over.
  void DiscardRiftPoints(const BigInteger& points);
  void RequestRiftGetMyRank(std::function<void(RankScore)> onResponse);
  // Calls SendRiftPoints if there are unsent points. Then requests the player's rank, and stores it in his save.
  void SendPointsAndRefreshRiftRank(std::function<void()> onDone = [] {});
  // Sends the cleared floors that the leaderboard doesn't have yet.
  void SendTowerFloors(std::function<void(RankScore)> onResponse);
  // Calls SendTowerFloors if the leaderboard hasn't confirmed all floors yet.
  void SendTowerFloorsIfNeeded();
  // Adds `score` to the player's total on the leaderboard.
  void RequestRankSendScore(RankType rankBoard, const BigInteger& score, std::function<void(RankScore)> onResponse);
  void RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> onResponse);

  // ---- pages of leaderboards, from page 0; each response is cached for a minute ----

  // Requests a page of the rift's leaderboard. If the page shows that the player's rank has changed, also saves the new
  // rank.
  void RequestRiftGetRankListPage(int page, std::function<void(RankList)> onResponse);
  // Requests the best `count` players, not the number of players.
  void RequestRiftGetRankListCount(int count, std::function<void(RankList)> onResponse);
  // Requests a page of the leaderboard. If the player is on it, also saves his rank and the floors that he has cleared.
  void RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> onResponse);
  // Requests the best `count` players. If the player is one of them, also saves his rank and his cleared floors.
  void RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> onResponse);

  // Uploads the player's public profile, at most once a minute. A second upload waits until the minute is over.
  void RequestUpdateUserInfo();
  void OnQuitting() override;
  void LoadComplete() override;

  // ---- state ----
  RiftRankState currentState;
  Signal<> riftStateUpdateNotification;  // sent after each response or failed request for the week
  Signal<RiftNotification> riftNotification;

  // Sends a request to a server, or to the local leaderboards. Tests replace this function, to delay, repeat or lose
  // responses.
  using ResponseCallback = std::function<void(ServerResponse)>;
  std::function<void(const std::string& name, const Http::Form& form, ResponseCallback onResponse)> sendToServer =
      [](const std::string& name, const Http::Form& form, ResponseCallback onResponse) {
        ::SendRequest(name, form, std::move(onResponse));
      };
  float timeout = 10;  // real seconds until a request without a response counts as failed
  FIELDS(timeout)

 private:
  struct CachedResponse {
    double receivedAt = 0;  // real seconds
    ServerResponse response;
  };
  struct RankResponse {
    ServerResponse response;
    bool isFromServer = false;  // whether this is a new response, not one from the cache
  };
  // Sends a request. If the last response to the same request is younger than `maxCacheSeconds` seconds, uses this
  // response instead. With a `maxCacheSeconds` of 0, also deletes all cached responses.
  ResultRoutine<RankResponse> SendRankRequest(std::string endpointName, Http::Form form, float maxCacheSeconds = 0);
  ResultRoutine<RankScore> RequestScore(std::string endpointName, Http::Form form, float maxCacheSeconds = 0);
  ResultRoutine<RankList> RequestRankList(std::string endpointName, Http::Form form);
  ResultRoutine<Outcome> RequestAndApplyRiftWeek(int weekNo);
  void ApplyRiftWeek(const RiftRankState& week);
  void NotifyLastDayOfRiftWeek();  // shows a notification on the last day of a week, once
  Routine SendRewardClaim(int weekNo, std::function<void(Outcome)> onResponse);
  ResultRoutine<RankScore> SendUnsentPoints();
  ResultRoutine<RankScore> SendUnsentFloors();
  Routine UploadProfileWhenAllowed();
  Routine SaveAndWait();  // waits until the save is written to the disk, at most as long as for a response
  static std::vector<UserRankInfo> ReadEntriesAndSaveTowerProgress(ServerResponse& response, bool isTower);

  std::map<std::string, CachedResponse> responseCache_;          // by name and fields of the request
  std::vector<std::function<void(RankScore)>> scoreCallbacks_;   // onResponse of all unfinished SendRiftPoints calls
  std::vector<std::function<void(RankScore)>> floorsCallbacks_;  // onResponse of all unfinished SendTowerFloors calls
  bool isTowerLeaderboardUpToDate_ = false;  // whether the tower's leaderboard has all floors of the player
  int rewardClaimCount_ = 0;                 // successful claims since the start
  bool isClaiming_ = false;
  RoutineHandle delayedProfileUpload_;                            // waits until the next upload is allowed
  double lastProfileUploadTime_ = -profileUploadIntervalSeconds;  // real seconds
  static constexpr double profileUploadIntervalSeconds = 60;      // real seconds
};

// The ranking boards (leaderboards): the rift's week with its points, and the tower's floors. Whoever asks is answered
// exactly once, in a later frame, and never with an exception: only Outcome::Done changes anything.
//
//   Answer<RankScore> answer;
//   RankDataManager::Instance()->RequestRankSendScore(RankType::infinityTower, 1, answer);
//   if ((co_await answer).how == Outcome::Done) ...
//
// Without a server the player's own boards answer (own_boards.h). An answer only ever adds to what he has: one that
// comes late, or from a board that knows less, takes no points and no floors away. A server that he joins later gets
// what it lacks of the running week; one that was won alone and has ended is paid by mail.
//
// A server adds all points that it is sent. So no point may be sent twice, also if an answer was lost: the server is
// first asked for its total, and is sent only what it lacks. That doesn't help with a question that is still on its
// way, nor with points of another device. So the header "Won" says how many points were won in all. Our own server
// counts by that, each point once, before it tells any total; others ignore it. For a week's result it is the same:
// what is asked for is saved before.
//
// Some boards refuse to tell the total of a player without points. A server in trouble may refuse, too, and would then
// count points twice. So first points are only sent without a total if the player has no rank from a server yet.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/profile_records.h"
#include "net/own_boards.h"
#include "net/servers.h"

#define RANK_TYPES(X) X(infinityTower, 0)
ENUM(RankType, int, RANK_TYPES)

// Times are on the game clock, UTC.
struct RiftRankState {
  int weekNo = 0;
  int weekState = -1;  // 1 the season runs, 2 its ranking is awaited, 3 the next season is awaited
  int endTime = 0;     // of this state
  // A week whose result waits to be claimed; 0: none.
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  int GetRemainTime() const;
  // Whether one may fight in the rift: not before the last week's result was taken.
  bool IsOpen() const { return weekState == 1 && prevWeekNo < 1 && GetRemainTime() >= 1; }
};

// News of the week that the main page tells.
#define RIFT_NOTICES(X) X(None, -1) X(ChangeRank, 1) X(TimeLeft, 2) X(Finish, 3) X(RankWait, 4) X(StartWait, 5)
ENUM(RiftNotice, int, RIFT_NOTICES)

struct RankScore {
  Outcome how = Outcome::NoResponse;
  int code = 0;  // as the board says it: -1 refuses a rift week that is over
  int rank = 0;
  BigInteger score;      // in all, as the board has it now
  bool isFresh = false;  // else it was heard some time ago
};

// Places on a board, the best first. Names in it are those that other players gave themselves.
struct RankList {
  Outcome how = Outcome::NoResponse;
  std::vector<UserRankInfo> entries;
  bool isFresh = false;  // else it was heard some time ago
};

class RankDataManager : public SceneSingleton<RankDataManager> {
 public:
  // ---- the rift's week ----
  // Sends the points that are still unsent, then asks which week runs. The answer is in currentState. If no board
  // answers, a week that is known to run goes on; if none is known, this is asked again in a minute.
  void RequestRiftGetWeekState(int weekNo, std::function<void(Outcome how)> answered = {});
  // Tells that the result of a past week is being taken; it is granted if that is done, which comes once for a week.
  // If a server has heard that and its answer is lost, the result comes by mail when the week is asked for again.
  void RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome how)> answered);
  bool IsClaiming() const { return isClaiming_; }  // nobody has answered that yet

  // ---- scores ----
  void RequestRiftSendScore(int weekNo, const BigInteger& score, std::function<void(RankScore)> answered);
  // What the last battles brought and no board has heard of (UserRiftData::UnsentPoint). It is kept until it was heard
  // or its week is over, so whoever leaves, or is cut off, loses nothing.
  void SendRiftPoints(std::function<void(RankScore)> answered);
  void LoseRiftPoints(const BigInteger& points);  // unsent ones that will never count, which the player hears
  void RequestRiftGetMyRank(std::function<void(RankScore)> answered);
  // Asks for it, and keeps it as the player's; what is unsent goes out first.
  void RefreshRiftRank(std::function<void()> done = [] {});
  // Brings the tower's board to the floors that the player has cleared: it is asked first and sent only what it lacks,
  // so a floor whose answer was lost counts once, and one that it never heard of comes with the next.
  void SendTowerFloors(std::function<void(RankScore)> answered);
  void SendMissedFloors();  // the same for a server that was silent, and after a start
  // `score`: floors that the board doesn't hold yet.
  void RequestRankSendScore(RankType rankBoard, const BigInteger& score, std::function<void(RankScore)> answered);
  void RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> answered);

  // ---- lists; who asks again within a minute hears the same ----
  void RequestRiftGetRankListPage(int page, std::function<void(RankList)> answered);  // 0 is the first
  void RequestRiftGetRankListCount(int count, std::function<void(RankList)> answered);
  void RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> answered);
  void RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> answered);

  // The player as others see him, at most once a minute: what changes meanwhile goes out with the next one, or when the
  // game is left.
  void RequestUpdateUserInfo();
  void OnQuitting() override;
  void LoadComplete() override;

  // ---- what is known ----
  RiftRankState currentState;
  Signal<> riftStateUpdateNotification;  // it has changed, or could not be asked for
  Signal<RiftNotice> riftNotification;

  // Who answers: the servers, or the player's own boards. He may take his time, answer twice or not at all.
  using ResponseCallback = std::function<void(ServerResponse)>;
  std::function<void(const std::string& question, const Http::Form& form, ResponseCallback answered)> server =
      [](const std::string& question, const Http::Form& form, ResponseCallback answered) {
        ::SendRequest(question, form, std::move(answered));
      };
  float patience = 10;  // real seconds, then nobody has answered
  FIELDS(patience)

 private:
  struct CachedResponse {
    double at = 0;  // real seconds
    ServerResponse reply;
  };
  using RankResponseCallback = std::function<void(ServerResponse reply, bool isNews)>;
  // An answer of this question that came within the `window`, in seconds, still holds. One without a window may change
  // what all others say.
  Routine Exchange(std::string question, Http::Form form, float window, RankResponseCallback heard);
  void SendRankRequest(const std::string& question, Http::Form form, RankResponseCallback heard, float window = 0);
  void RequestScore(const std::string& question, Http::Form form, std::function<void(RankScore)> answered,
                    float window = 0);
  void AskList(const std::string& question, Http::Form form, std::function<void(RankList)> answered);
  void AskWeek(int weekNo, std::function<void(Outcome)> answered);
  void SetWeek(const RiftRankState& week);
  void NotifyLastDay();  // once a week
  Routine Claim(int weekNo, std::function<void(Outcome)> answered);
  void SendUnsent();
  Routine PostUnsent();
  void EndUnsent(const RankScore& score);
  Routine Upload();
  Routine OnDisk();  // for as long as an answer may take
  static std::vector<UserRankInfo> ReadEntries(ServerResponse& reply, bool isTower);

  std::map<std::string, CachedResponse> known_;                  // by question and form
  std::vector<std::function<void(RankScore)>> unsentCallbacks_;  // who waits for the unsent points
  std::vector<std::function<void(RankScore)>> floorsCallbacks_;  // who waits for the tower's board
  bool areFloorsKnown_ = false;                                  // to that board
  int claims_ = 0;                                               // results that were taken
  bool isClaiming_ = false;
  RoutineHandle upload_;               // of the profile: it waits for its time
  double uploadedAt_ = -uploadWindow;  // real seconds
  static constexpr double uploadWindow = 60;
};

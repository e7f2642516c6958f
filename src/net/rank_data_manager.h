// The ranking boards: the rift's week with its points, and the tower's floors. Whoever asks is answered exactly once,
// in a later frame, and never with an exception: code 1 means that the board has heard and answered, any other code
// changes nothing.
//
//   Answer<RankScore> answer;
//   RankDataManager::Instance()->RequestRankSendScore(RankType::infinityTower, 1, answer);
//   if ((co_await answer).code == 1) ...
//
// No server is connected: the player is alone on the boards, and the weeks are those of the calendar.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/profile_records.h"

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
};

// News of the week that the main page tells.
#define RIFT_NOTICES(X) X(None, -1) X(ChangeRank, 1) X(TimeLeft, 2) X(Finish, 3) X(RankWait, 4) X(StartWait, 5)
ENUM(RiftNotice, int, RIFT_NOTICES)

struct RankScore {
  int code = 0;  // -1 for a rift week that is over
  int rank = 0;
  BigInteger score;  // in all, as the board has it now
};

class RankDataManager : public SceneSingleton<RankDataManager> {
 public:
  // ---- scores ----
  void RequestRiftSendScore(int weekNo, const BigInteger& score, std::function<void(RankScore)> answered);
  // What the last battles brought and no board has heard of (UserRiftData::UnsentPoint). It is kept until it was heard
  // or its week is over, so whoever leaves, or is cut off, loses nothing.
  void SendRiftPoints(std::function<void(RankScore)> answered);
  void RequestRankSendScore(RankType rankBoard, const BigInteger& score, std::function<void(RankScore)> answered);

  // ---- what is known ----
  RiftRankState currentState;
  Signal<> riftStateUpdateNotification;  // it has changed, or could not be asked for
  Signal<RiftNotice> riftNotice;

 private:
  Routine Reply(std::function<void(RankScore)> answered, RankScore score);
};

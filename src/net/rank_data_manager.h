// The ranking boards, of which the game knows the state of the rift's week. No server is connected: there is no week,
// and whoever shows one hides itself.
#pragma once

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"

// Times are on the game clock, UTC.
struct RiftRankState {
  int weekNo = 0;
  int weekState = -1;  // 1 the season runs, 2 its ranking is awaited, 3 the next season is awaited
  int endTime = 0;     // of this state
  int GetRemainTime() const;
};

// News of the week that the main page tells.
#define RIFT_NOTICES(X) X(None, -1) X(ChangeRank, 1) X(TimeLeft, 2) X(Finish, 3) X(RankWait, 4) X(StartWait, 5)
ENUM(RiftNotice, int, RIFT_NOTICES)

class RankDataManager : public SceneSingleton<RankDataManager> {
 public:
  RiftRankState currentState;
  Signal<> riftStateUpdateNotification;  // it has changed, or could not be asked for
  Signal<RiftNotice> riftNotice;
};

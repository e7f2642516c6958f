// Leaderboards for games without a server. They respond to the same requests as a server. They contain only the player,
// and his rank depends only on his score. All their data is in the player's save.
//
// The weeks of the rift begin on Monday at 00:00 UTC. Week 1 began on 5 January 2026. A week in which the player has
// won points can't begin again after its end. If he sets the clock back, the next week runs until its normal end. There
// is one exception: the clock may have been far ahead by mistake. Then the game returns to the week of the calendar on
// the next day, and moves the player's points to this week.
#pragma once

#include <string_view>

#include "engine/files/http.h"
#include "foundation/values/big_integer.h"
#include "net/rift_week_state.h"

struct LocalLeaderboards {
  static std::string HandleRequest(std::string_view endpoint, const Http::Form& form);

  // These functions return the minimum score for a rank. The best rank is 1.
  static BigInteger GetRiftPointsForRank(int rank);
  static int GetMinFloorsForRank(int rank);
};

// The present week of the rift, as servers send it. `endTime` is in seconds since 1970, on the server's clock.
struct RiftWeekRecord {
  int weekNo = 0, weekState = RiftWeekState::Unknown;
  double endTime = 0;
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  FIELDS(weekNo, weekState, endTime, prevWeekNo, prevWeekRank, prevWeekGrade, prevWeekScore)
};

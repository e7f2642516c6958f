// Leaderboards for games without a server. They respond to the same requests as a server. The player is the only one on
// them, and his rank depends only on his score. They store nothing themselves: everything is in the player's save.
//
// The weeks of the rift begin on Monday at 00:00 UTC. Week 1 began on 5 January 2026. If a week with points has ended,
// it can't begin again: when the clock is set back, the following week already runs, until its own end. There is one
// exception. If the clock was wrong and far ahead, the calendar's week is used again from the next day on, and the
// player's points are moved to it.
#pragma once

#include <string_view>

#include "engine/files/http.h"
#include "foundation/values/big_integer.h"

struct LocalLeaderboards {
  static std::string HandleRequest(std::string_view endpoint, const Http::Form& form);

  // The minimum score for this rank. The first rank is 1.
  static BigInteger GetRiftPointsForRank(int rank);
  static int GetFloorsForRank(int rank);
};

// The rift's week as a response contains it. `endTime` is in seconds since 1970, on the server's clock.
struct RiftWeekRecord {
  int weekNo = 0, weekState = -1;
  double endTime = 0;
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  FIELDS(weekNo, weekState, endTime, prevWeekNo, prevWeekRank, prevWeekGrade, prevWeekScore)
};

// The ranking boards of a game without a server, which answer as one would: the player is alone on them, and a place
// depends on the score alone. They remember nothing but what the player's data holds.
//
// The rift's weeks are those of the calendar, from Monday to Monday in UTC; the first began on 5 January 2026. A week
// that has ended with points never comes again, even if the clock is set back: then the next week runs already, until
// its own end. There is one exception: if the clock had been far ahead, the week is that of the calendar again from the
// next day on, and the points that were won count there.
#pragma once

#include <string_view>

#include "engine/files/http.h"
#include "foundation/values/big_integer.h"

struct LocalLeaderboards {
  static std::string HandleRequest(std::string_view question, const Http::Form& form);

  // The least that earns a place, from 1 on.
  static BigInteger RiftPointsFor(int place);
  static int FloorsFor(int place);
};

// The rift's week as it stands in an answer. The end is in seconds since 1970 on the server's clock.
struct RiftWeekRecord {
  int weekNo = 0, weekState = -1;
  double endTime = 0;
  int prevWeekNo = 0, prevWeekRank = 0, prevWeekGrade = 0;
  BigInteger prevWeekScore;
  FIELDS(weekNo, weekState, endTime, prevWeekNo, prevWeekRank, prevWeekGrade, prevWeekScore)
};

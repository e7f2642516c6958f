// The states of a week in the rift. Servers send these numbers, so tools/server uses them, too.
#pragma once

namespace RiftWeekState {
enum : int {
  Unknown = -1,  // the game hasn't requested the week yet, or the last request has failed
  Running = 1,
  Ranking = 2,  // players can't enter the rift any more, but their last points still count
  Pause = 3,    // the result is final, and the next week has not begun yet
};
}

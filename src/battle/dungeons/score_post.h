// The way of a battle's score to its board, before the player sees the result.
#pragma once

#include <functional>

#include "engine/world/routine.h"
#include "net/rank_data_manager.h"

enum class ScorePost {
  Answered,  // by the board: it is done, or the week is over
  GivenUp,   // it failed, and the player doesn't want to try again
  Unheard    // it failed, and nobody has said anything to that
};

// Covers the screen while it waits. After a failure the player is asked whether to send it again.
Routine PostScore(std::function<void(std::function<void(RankScore)>)> send,
                  std::function<void(ScorePost, RankScore)> done);

void SaveWinningTeam();  // the heroes and relics of a won battle: others see them in the profile

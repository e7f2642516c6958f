// Sends a battle's score to its leaderboard before the player sees the result.
#pragma once

#include <functional>

#include "engine/world/routine.h"
#include "net/rank_data_manager.h"

enum class ScoreResult {
  Sent,      // the leaderboard has responded: the score is stored, or the week is over
  GivenUp,   // sending has failed, and the player doesn't want to try again
  Dismissed  // sending has failed, and the question whether to try again was closed without a response
};

// Calls `send` and waits for its response, with a loading popup. After a failure, the player can choose to send the
// score again. In the end, calls `onDone`.
Routine SendScore(std::function<void(std::function<void(RankScore)>)> send,
                  std::function<void(ScoreResult, RankScore)> onDone);

void SaveWinningTeam();  // saves the heroes and relics of a won battle, which other players see in the profile

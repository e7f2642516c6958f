// Sends the score of a battle to the leaderboard before the result page opens.
#pragma once

#include <functional>

#include "engine/world/routine.h"
#include "net/rank_data_manager.h"

enum class ScoreResult {
  Sent,           // the leaderboard has stored the score, or has refused it because the week is over
  RetryDeclined,  // sending has failed, and the player doesn't want to try again
  Dismissed       // sending has failed, and the player has closed the popup without a decision
};

// Calls `sendRequest` and shows a loading popup until the leaderboard responds. If the request fails, the player can
// try again as often as he likes. At the end, calls `onDone`.
Routine SendScoreWithRetries(std::function<void(std::function<void(RankScore)>)> sendRequest,
                             std::function<void(ScoreResult, RankScore)> onDone);

// Saves the heroes and relics with which the player has won. Other players see them in his profile.
void SaveWinningTeam();

// What the player can claim. Each claim is recorded and granted in one step, so that nothing is given twice or lost,
// and then shown in a notice; `confirmed` comes when that closes, however it does. One that can't be made, or was made
// before, answers false and gives nothing.
#pragma once

#include <functional>

#include "foundation/event_type.h"
#include "foundation/types.h"

struct Claims {
  using Confirmed = std::function<void()>;

  // The present step of a line of achievements; `no` as in UserAchievementData.
  static bool Achievement(QuestType group, int no, UserEventType type, Confirmed confirmed = {});
  static bool CanClaimAchievement(QuestType group, int no, UserEventType type);
};

// The result of a week in the rift. The rewards belong to the player as soon as they are claimed. A screen only shows
// them, and if no screen can, they are sent by mail.
#pragma once

#include "playerdata/owned/resource_manager.h"

struct RiftResult {
  int weekNo = 0, level = 0, rank = 0;
  BigInteger score;
  RewardLists rewards;  // also contains frames and name effects that the rank has unlocked
  // Fly to their counters when the player has seen them: see UserResourceManager::OnRewardEffect.
  DelayedRewards delayedRewards;

  // Grants the rewards and starts the next week in one step, so that they are granted exactly once, even if the program
  // is killed.
  static RiftResult Claim(int weekNo, int rank, const BigInteger& score, int nextWeekNo, bool byMail = false);
};

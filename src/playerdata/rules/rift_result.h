// The player's result of a week in the rift, with his rewards.
#pragma once

#include "playerdata/owned/resource_manager.h"

struct RiftResult {
  int weekNo = 0, level = 0, rank = 0;
  BigInteger score;
  RewardLists rewards;  // also contains the frames and name effects that the player has unlocked with his rank
  // The caller must pass these rewards to UserResourceManager::OnRewardEffect after the result was shown.
  DelayedRewards delayedRewards;

  // Grants the rewards, and starts the next week. If `byMail` is true, sends the rewards by mail.
  static RiftResult Claim(int weekNo, int rank, const BigInteger& score, int nextWeekNo, bool byMail = false);
};

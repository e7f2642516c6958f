// The player's result for one week in the rift, and his rewards.
#pragma once

#include "playerdata/owned/resource_manager.h"

struct RiftResult {
  int weekNo = 0, level = 0, rank = 0;
  BigInteger score;
  RewardLists rewards;  // also contains the frames and name effects that the player has unlocked with his rank
  // The caller must pass these rewards to UserResourceManager::OnRewardEffect after it has shown the result.
  FlyingRewards flyingRewards;

  // Grants the rewards, or sends them by mail if `isSentByMail` is true. Then starts the next week.
  static RiftResult Claim(int weekNo, int rank, const BigInteger& score, int nextWeekNo, bool isSentByMail = false);
};

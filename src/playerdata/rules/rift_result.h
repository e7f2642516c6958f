// What a week in the rift has earned. It is the player's from the moment it is taken, and a screen only shows it; where
// none can, it comes by mail.
#pragma once

#include "playerdata/owned/resource_manager.h"

struct RiftResult {
  int weekNo = 0, level = 0, rank = 0;
  BigInteger score;
  RewardLists rewards;    // with frames and name effects that the rank has unlocked
  DelayedRewards shares;  // fly when the player has seen them: UserResourceManager::OnRewardEffect

  // Grants it and begins the next week, in one step: whatever happens to the program, it comes once.
  static RiftResult Claim(int weekNo, int rank, const BigInteger& score, int nextWeekNo, bool byMail = false);
};

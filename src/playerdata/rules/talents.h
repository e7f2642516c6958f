// The player's three talents. A milestone is reached when all talents have level 10, 20, 30 and so on.
#pragma once

#include "foundation/ids/types.h"
#include "playerdata/owned/resource_manager.h"

struct TalentUpgradeResult {
  bool isUpgraded = false;      // false if the player can't pay, or the talent has the highest level
  int milestone = 0;            // the number of the milestone that the player has reached with this upgrade; 0: none
  RewardLists rewards;          // the rewards of the milestone; UpgradeTalent has already granted them
  FlyingRewards flyingRewards;  // call UserResourceManager::OnRewardEffect with them after showing the rewards
  std::string eventName{};      // the name of the rewards in the logs
};

// Charges the player, and raises a talent by one level.
TalentUpgradeResult UpgradeTalent(TalentUpgradeType type);

int CountReachedTalentMilestones();  // returns how many milestones the player has reached
float GetTalentMilestoneProgress();  // returns the progress to the next milestone, from 0 to 1

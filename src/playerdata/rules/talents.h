// Upgrades of talents. When all three talents have gained ten more levels, the player reaches a milestone and gets its
// reward.
#pragma once

#include "foundation/ids/types.h"
#include "playerdata/owned/resource_manager.h"

struct TalentUpgradeResult {
  bool isUpgraded = false;        // whether the upgrade was paid and granted
  int milestone = 0;              // the milestone that the upgrade has reached, counted from 1, else 0
  RewardLists rewards;            // the rewards of the milestone, which are already granted
  DelayedRewards delayedRewards;  // fly to their counters when UserResourceManager::OnRewardEffect is called
  std::string eventName{};        // the name of the rewards in the logs
};

// If the player doesn't have enough, a popup offers him the missing currency.
TalentUpgradeResult UpgradeTalent(TalentUpgradeType type);

int GetReachedTalentMilestones();
float GetTalentMilestoneProgress();  // the progress to the next milestone, from 0 to 1

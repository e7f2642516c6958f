// The purchase of talents. All three rise by ten levels together; who completes a ten gets the reward of its milestone.
#pragma once

#include "foundation/ids/types.h"
#include "playerdata/owned/resource_manager.h"

struct TalentUpgradeResult {
  bool isRaised = false;    // paid and granted
  int milestone = 0;        // that it completed, from 1; else 0
  RewardLists rewards;      // of the milestone: granted, too
  DelayedRewards shares;    // on their way until UserResourceManager::OnRewardEffect lets them fly
  std::string eventName{};  // of the rewards
};

// What is missing for the price is offered in a small shop.
TalentUpgradeResult UpgradeTalent(TalentUpgradeType type);

int ReachedTalentMilestones();
float TalentMilestoneProgress();  // to the next one, from 0 to 1

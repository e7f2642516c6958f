/*
 * Checks and claims the reward for the current step of an achievement line. Both public functions
 * find the step's table row through CurrentStep, so they judge the same goal. A claim must first
 * be accepted by the player's achievement data; only then does the notice with the reward open.
 */
#include "playerdata/claims.h"

#include <fmt/format.h>

#include "playerdata/quest_data.h"
#include "playerdata/resource_manager.h"
#include "playerdata/user_data_manager.h"
#include "tables/progress.h"

namespace {
UserAchievementData& Achievements() { return UserDataManager::UserAchievementData; }

const TableAchievementData* CurrentStep(QuestType group, int no, UserEventType type) {
  return Table_Achievement::Instance()->GetTableAchievementData(group, no, type,
                                                                Achievements().GetAchievementStep(group, no, type));
}

std::string TagOf(QuestType group, int no, UserEventType type) {
  switch (group) {
    case QuestType::Chapter: return fmt::format("R_CptL_{}_{}", no, Name(type));
    case QuestType::Stage: return fmt::format("R_St_{}_{}", no, Name(type));
    // Other groups leave `no` out of the tag, whereas stage 3 gives "R_St_3_" and the name of the
    // type.
    default: return "R_Achieve_" + Name(type);
  }
}
}  // namespace

bool Claims::CanClaimAchievement(QuestType group, int no, UserEventType type) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  return row && Achievements().GetAchievementCount(group, no, type) >= row->Goal;
}

bool Claims::Achievement(QuestType group, int no, UserEventType type, Confirmed confirmed) {
  const TableAchievementData* row = CurrentStep(group, no, type);
  // On this path `confirmed` is never called, so the caller must act on the false.
  if (!row || !Achievements().ReceiveAchievementReward(group, no, type, row->Goal)) return false;
  UserResourceManager::SetRewardReceivedPopup(row->RewardDictionary, TagOf(group, no, type), std::move(confirmed),
                                              true);
  return true;
}

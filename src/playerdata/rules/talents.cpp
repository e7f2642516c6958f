/*
 * Raises talents for a price and grants the rewards of milestones. An upgrade checks the level
 * limit, pays, raises the level, and then compares the milestone counts from before and after. The
 * count isn't stored here: it follows from a level limit in UserDataManager, and the progress
 * builds on it too.
 */
#include "playerdata/rules/talents.h"

#include <fmt/format.h>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/talent.h"

namespace {
constexpr int levelsPerMilestone = 10;
constexpr auto talents = enumValues<TalentUpgradeType>;

bool Pay(const TableTalentData& row, TalentUpgradeType type) {
  return UserDataManager::UserResourceData.UseCurrency(row.CurrencyType, row.GetCurrencyValue(type), "U_Talent");
}
}  // namespace

TalentUpgradeResult UpgradeTalent(TalentUpgradeType type) {
  const int level = UserDataManager::GetTalentLv(type);
  const TableTalentData* row = Table_Talent::Instance()->GetTalentData(level);
  // The limit is checked before Pay, so a talent at its highest level costs nothing.
  if (!row || level >= UserDataManager::GetTalentMaxLv()) return {};
  const bool isPaid = Pay(*row, type);
  if (!isPaid) return {};

  TalentUpgradeResult result{.isUpgraded = true};
  // Must be counted before AddTalentLv, or the comparison below would find no difference.
  const int previousMilestoneCount = CountReachedTalentMilestones();
  UserDataManager::AddTalentLv(type, 1);
  const bool isMilestoneReached = CountReachedTalentMilestones() > previousMilestoneCount;
  if (isMilestoneReached) {
    result.milestone = previousMilestoneCount + 1;
    result.eventName = fmt::format("R_TalentLv_{}", result.milestone);
    if (const TableTalentRewardData* reward = Table_Talent::Instance()->GetTalentRewardData(result.milestone))
      for (const auto& [currency, amount] : reward->RewardDictionary) result.rewards[currency].push_back(amount);
    result.flyingRewards = UserResourceManager::OnReward(result.rewards, result.eventName);
  }
  const int newLevel = level + 1;
  constexpr float noValue = 0;
  GameCallbacks::Get().LogDesignEvent(
      fmt::format("TalentUpgrade:{}:{}:{:03}", UserDataManager::SelectedChapterNo(), Name(type), newLevel), noValue);
  return result;
}

// A level limit of 10 gives 0 milestones, 20 gives 1 and 35 gives 2, because the division drops
// the remainder.
int CountReachedTalentMilestones() { return UserDataManager::GetTalentMaxLv_OnlyTalent() / levelsPerMilestone - 1; }

float GetTalentMilestoneProgress() {
  const int reachedMilestoneCount = CountReachedTalentMilestones();
  const bool hasNextMilestone = Table_Talent::Instance()->GetTalentRewardData(reachedMilestoneCount + 1);
  if (!hasNextMilestone) return 1;
  const int levelSumPerMilestone = int(std::size(talents)) * levelsPerMilestone;
  int levelSum = 0;
  for (const TalentUpgradeType type : talents) levelSum += UserDataManager::GetTalentLv(type);
  // With three talents, a milestone takes 30 levels. After 1 milestone, a level sum of 45 gives
  // (45 - 30) / 30 = 0.5.
  return float(levelSum - reachedMilestoneCount * levelSumPerMilestone) / float(levelSumPerMilestone);
}

#include "playerdata/rules/talents.h"

#include <fmt/format.h>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/talent.h"

namespace {
constexpr int levelsPerMilestone = 10;
constexpr auto talents = members<TalentUpgradeType>;

bool Pay(const TableTalentData& row, TalentUpgradeType type) {
  return UserDataManager::UserResourceData.UseCurrency(row.CurrencyType, row.GetCurrencyValue(type), "U_Talent");
}
}  // namespace

TalentUpgradeResult UpgradeTalent(TalentUpgradeType type) {
  const int level = UserDataManager::GetTalentLv(type);
  const TableTalentData* row = Table_Talent::Instance()->GetTalentData(level);
  if (!row || level >= UserDataManager::GetTalentMaxLv() || !Pay(*row, type)) return {};

  // Milestones only depend on the levels of the talents, not on the player's level.
  TalentUpgradeResult result{.isUpgraded = true};
  const int previousMilestone = GetReachedTalentMilestones();
  UserDataManager::AddTalentLv(type, 1);
  if (GetReachedTalentMilestones() > previousMilestone) {
    result.milestone = previousMilestone + 1;
    result.eventName = fmt::format("R_TalentLv_{}", result.milestone);
    if (const TableTalentRewardData* reward = Table_Talent::Instance()->GetTalentRewardData(result.milestone))
      for (const auto& [currency, amount] : reward->RewardDictionary) result.rewards[currency].push_back(amount);
    result.delayedRewards = UserResourceManager::OnReward(result.rewards, result.eventName);
  }
  Hooks::Get().LogDesignEvent(
      fmt::format("TalentUpgrade:{}:{}:{:03}", UserDataManager::SelectedChapterNo(), Name(type), level + 1), 0);
  return result;
}

int GetReachedTalentMilestones() { return UserDataManager::GetTalentMaxLv_OnlyTalent() / levelsPerMilestone - 1; }

float GetTalentMilestoneProgress() {
  if (!Table_Talent::Instance()->GetTalentRewardData(GetReachedTalentMilestones() + 1))
    return 1;  // the player has reached the last milestone
  int levels = -int(std::size(talents)) * levelsPerMilestone * GetReachedTalentMilestones();
  for (const TalentUpgradeType type : talents) levels += UserDataManager::GetTalentLv(type);
  return float(levels) / float(std::size(talents) * levelsPerMilestone);
}

#include "playerdata/rules/talents.h"

#include <fmt/format.h>

#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/talent.h"

namespace {
constexpr int levelsOfMilestone = 10;
constexpr auto talents = members<TalentUpgradeType>;

bool Pay(const TableTalentData& row, TalentUpgradeType type) {
  return UserDataManager::UserResourceData.UseCurrency(row.CurrencyType, row.GetCurrencyValue(type), "U_Talent");
}
}  // namespace

TalentUpgradeResult UpgradeTalent(TalentUpgradeType type) {
  const int level = UserDataManager::GetTalentLv(type);
  const TableTalentData* row = Table_Talent::Instance()->GetTalentData(level);
  if (!row || level >= UserDataManager::GetTalentMaxLv() || !Pay(*row, type)) return {};

  // Only the talents themselves complete a milestone, wherever the account's level holds them.
  TalentUpgradeResult raise{.isRaised = true};
  const int before = ReachedTalentMilestones();
  UserDataManager::AddTalentLv(type, 1);
  if (ReachedTalentMilestones() > before) {
    raise.milestone = before + 1;
    raise.eventName = fmt::format("R_TalentLv_{}", raise.milestone);
    if (const TableTalentRewardData* reward = Table_Talent::Instance()->GetTalentRewardData(raise.milestone))
      for (const auto& [currency, amount] : reward->RewardDictionary) raise.rewards[currency].push_back(amount);
    raise.shares = UserResourceManager::OnReward(raise.rewards, raise.eventName);
  }
  Hooks::Get().LogDesignEvent(
      fmt::format("TalentUpgrade:{}:{}:{:03}", UserDataManager::SelectedChapterNo(), Name(type), level + 1), 0);
  return raise;
}

int ReachedTalentMilestones() { return UserDataManager::GetTalentMaxLv_OnlyTalent() / levelsOfMilestone - 1; }

float TalentMilestoneProgress() {
  if (!Table_Talent::Instance()->GetTalentRewardData(ReachedTalentMilestones() + 1))
    return 1;  // the last is behind him
  int levels = -int(std::size(talents)) * levelsOfMilestone * ReachedTalentMilestones();
  for (const TalentUpgradeType type : talents) levels += UserDataManager::GetTalentLv(type);
  return float(levels) / float(std::size(talents) * levelsOfMilestone);
}

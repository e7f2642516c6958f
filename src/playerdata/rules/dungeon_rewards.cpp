/*
 * Works out what a dungeon level gives and pays it out without a battle. GetRewards turns a table
 * row into amounts by currency, and Sweep charges the entry fee and hands those amounts to the
 * reward popup. Nothing is kept here: levels, relics, currencies and the current stone are read
 * from the player's data at each call.
 */
#include "playerdata/rules/dungeon_rewards.h"

#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"

// Counts down from the stored level to the first one that the table reports as open, and ends at 0
// if there is none.
int DungeonRewards::GetHighestOpenLevel(StageType dungeon) {
  int level = UserDataManager::GetDungeonLv(dungeon);  // last level + 1 if the player has cleared all levels
  while (level > 0 && !Table_Dungeon::Instance()->IsOpenDungen(dungeon, level)) --level;
  return level;
}

DungeonRewards::Amounts DungeonRewards::GetRewards(StageType dungeon, int level, CurrencyType stoneType) {
  Amounts rewards;
  const TableDungeonData* row = Table_Dungeon::Instance()->GetTableDungeonData(dungeon, level);
  if (!row) return rewards;
  for (const auto& [type, amount] : row->RewardCurrencyDictionary) {
    int rewardPercent = 100;
    const bool canHaveGoldBonus = dungeon == StageType::Dungeon_Gold && type == CurrencyType::Gold;
    // The relic ability is added as whole percent: an ability of 25 makes 125, so the amount is
    // multiplied by 1.25.
    if (canHaveGoldBonus)
      rewardPercent +=
          Function::RoundToInt(RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Gold_Extra_Dungeon_Gold));
    const CurrencyType grantedType = type == CurrencyType::HeroStone ? stoneType : type;
    // Adds instead of assigning, because a replaced HeroStone entry can end up under the same
    // currency as another entry of the row.
    rewards[grantedType] += Function::MoneyFormatter::ScaleToBigInteger(amount, float(rewardPercent) / 100);
  }
  return rewards;
}

bool DungeonRewards::Sweep(const BattleEntry& entry, std::function<void()> onConfirmed) {
  const StageType dungeon = entry.setup.stageType;
  const int level = entry.setup.stageNo;
  const CurrencyType featuredStone = UserDataManager::UserResourceData.CurrentStoneType;
  RewardLists rewards;
  for (const auto& [type, amount] : GetRewards(dungeon, level, featuredStone)) rewards[type].push_back(amount);
  // PayEntryFee must stay last: the earlier checks then refuse a level without rewards or an entry
  // that isn't a sweep before anything is charged.
  if (rewards.empty() || !entry.isSweep || !entry.PayEntryFee()) return false;
  QuestManager::SendUserEventAction(UserEventType::Sweep, 1);
  const std::string eventName = "D_Sw_" + Name(dungeon) + "_" + std::to_string(level);
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, std::move(onConfirmed), alsoGrant);
  return true;
}

bool DungeonRewards::PayToChangeFeaturedStone() {
  const LocalDungeonHeroStoneInfo& price = GameConfigManager::Instance()->HeroStoneInfo;
  UserResourceData& resources = UserDataManager::UserResourceData;
  // The stone changes only after the payment has succeeded.
  if (!resources.UseCurrency(price.currencyType, price.currenyValue, "cungeon_heroStone")) return false;
  resources.ChangeResetStoneType();
  UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd.Emit();  // tells the screens that the stone has changed
  return true;
}

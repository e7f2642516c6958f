#include "playerdata/rules/stage_rewards.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/battle_entry.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/monster.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

using enum CurrencyType;
using Function::MoneyFormatter::ScaleToBigInteger;

namespace {
struct IngredientDrop {
  CurrencyType type;
  int count;
};
// The ingredients that the monsters of a stage drop, each once, with their total number.
std::vector<IngredientDrop> GetIngredientDrops(int chapter, int stage) {
  std::vector<IngredientDrop> ingredientDrops;
  const auto* drops = Table_InGameStage::Instance()->GetStageDropInfoData(chapter, stage);
  const Table_Monster::Set* monsters = Table_Monster::Instance()->GetMonsterData(chapter, stage);
  if (!drops || !monsters) return ingredientDrops;
  std::vector<CurrencyType> checkedTypes{None};
  for (const auto& [no, monster] : *monsters)
    if (AddIfMissing(checkedTypes, monster->DropItemID01))
      if (const int count = drops->GetDropCount(monster->DropItemID01); count > 0)
        ingredientDrops.push_back({monster->DropItemID01, count});
  return ingredientDrops;
}

BigInteger GetGold(int chapter, int stage, bool hasWaves) {
  const auto* row = Table_EarningGold::Instance()->GetBattleEarningGoldData(chapter, stage);
  const BigInteger gold = row ? StageRewards::GetMinTreasureGold(row->RewardValue) : 0;
  return hasWaves ? gold * 3 : gold;
}

const InGameStageRiftStoneDropInfoData* FindRiftStoneDrops(int chapter, int stage) {
  const auto* stones = Table_InGameStage::Instance()->GetStageRiftStoneDropInfoData(chapter, stage);
  const bool canDrop =
      stones && Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1) && stones->GetRiftStoneLevel() > 0;
  return canDrop ? stones : nullptr;
}
}  // namespace

BigInteger StageRewards::GetMinTreasureGold(const BigInteger& battleGold) {
  return ScaleToBigInteger(battleGold, GameConfigManager::Instance()->GoldRatioRange.x);
}

BigInteger StageRewards::GetJarCrystals(const InGameStageInfoData& row) {
  const bool isFilling = UserDataManager::UserShopData.ActiveCrystalJarState == 1 &&
                         UserDataManager::Level() >= GameConfigManager::Instance()->CrystalJarOpenLevel;
  return isFilling ? row.CrystalJar : 0;
}

int StageRewards::GetClearProgress(int chapter, int stage) {
  const int level = Function::GetStageLevel(chapter, stage);
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  const auto isClaimed = [&](UserEventType type) {  // claiming a step has reset the count
    return achievements.GetAchievementStep(QuestType::Stage, level, type) >= 2;
  };
  const int bestCount = achievements.GetAchievementCount(QuestType::Stage, level, UserEventType::RemainHP100).ToInt();
  const int claimed = isClaimed(UserEventType::RemainHP100) ? 100 : isClaimed(UserEventType::RemainHP50) ? 50 : 0;
  return std::clamp(bestCount, claimed, 100);
}

std::vector<StageRewards::PreviewItem> StageRewards::GetPreview(int chapter, int stage) {
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
  if (!row) return {};
  std::vector<PreviewItem> previewItems;
  if (row->Exp > 0) previewItems.push_back({Exp, row->Exp, ""});
  for (const IngredientDrop& drop : GetIngredientDrops(chapter, stage))
    previewItems.push_back({drop.type, drop.count, ""});
  if (row->S_Min > 0)
    previewItems.push_back(
        {HeroStone_Unknown, row->S_Min, row->S_Min.ToString() + (row->S_Min != row->S_Max ? "+" : "")});

  const bool hasWaves = row->SpawnInfoIndex != 0;
  OrderedMap<CurrencyType, BigInteger> sums;
  if (hasWaves) {
    sums[row->Goblin_Type] += row->G_Min * 2;
    sums[row->LastBoss_Type] += row->LB_Min;
  }
  sums[row->MidBoss_Type] += row->MB_Min;
  sums[Gold] += GetGold(chapter, stage, hasWaves);
  for (const auto& [type, amount] : sums)
    if (type != None && amount > 0) previewItems.push_back({type, amount, ""});

  const bool bossHasStones =
      (row->MidBoss_RSMin > 0 && row->MidBoss_RSMax > 0) || (row->LastBoss_RSMin > 0 && row->LastBoss_RSMax > 0);
  if (bossHasStones && FindRiftStoneDrops(chapter, stage)) previewItems.push_back({RiftStone, 1, "?"});
  return previewItems;
}

RewardLists StageRewards::RollSweep(int chapter, int stage) {
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
  if (!row) return {};
  RewardLists rewards;
  const auto add = [&](CurrencyType type, const BigInteger& amount) {
    if (type == None || amount <= 0) return;
    std::vector<BigInteger>& entries = rewards[type];
    if (entries.empty()) entries.emplace_back();
    entries.front() += amount;
  };
  const UserResourceData& resources = UserDataManager::UserResourceData;

  add(Exp, row->Exp);
  add(CrystalJar, GetJarCrystals(*row));

  const float bonus = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Monster_Ingd) / 100 + 1;
  for (const auto& [ingredient, count] : GetIngredientDrops(chapter, stage)) {
    add(ingredient, int(float(count) * bonus));
    const TableFoodData* food = Table_Food::Instance()->GetFoodData_Ingredient(ingredient);
    if (food && resources.GetInGameRewardCurrency(food->FoodID) < 1 && resources.GetCurrency(food->FoodID) < 1 &&
        !rewards.Find(food->FoodID))
      add(food->FoodID, 1);  // the recipe of this dish
  }

  constexpr std::array stones{HeroStone_Normal, HeroStone_Electric, HeroStone_Grass, HeroStone_Fire, HeroStone_Water};
  for (int i = 0; i < row->S_Min.ToInt(); ++i) add(GetRandom().Pick(stones), 1);

  if (const auto* riftStones = FindRiftStoneDrops(chapter, stage)) {
    for (const bool isDropped : {row->DropMidBossRiftStone(), row->DropLastBossRiftStone()})
      if (const int level = isDropped ? riftStones->GetRiftStoneLevel() : 0; level > 0)
        rewards[RiftStone].push_back(level);
  }

  const bool hasWaves = row->SpawnInfoIndex != 0;
  if (hasWaves) {
    add(row->Goblin_Type, row->G_Min * 2);
    add(row->MidBoss_Type, row->MB_Min * 2);
    add(row->LastBoss_Type, row->LB_Min * 2);
  }
  add(Gold, GetGold(chapter, stage, hasWaves));
  return rewards;
}

bool StageRewards::Sweep(int chapter, int stage) {
  const BattleEntry entry{{.chapterNo = chapter, .stageNo = stage}, true};
  if (!entry.Pay()) return false;
  const RewardLists rewards = RollSweep(chapter, stage);
  QuestManager::SendUserEventAction(UserEventType::Sweep, 1);
  UserResourceManager::SetRewardReceivedPopup(
      rewards, "G_Sw_" + std::to_string(Function::GetStageLevel(chapter, stage)), {}, true);
  if (entry.currency != Free)  // the free sweep of the tutorial isn't logged
    Hooks::Get().SendStageLog(fmt::format("{}_{}", chapter, stage), Name(StageType::Normal), "sweep");
  return true;
}

/*
 * Works out what a stage gives, both as a preview and as the rewards of a sweep, which skips the
 * battle. Both paths read the same stage row and share the helpers for ingredients, gold and rift
 * stones, so a change to a helper affects both. The preview lists minimum amounts and draws
 * nothing, while RollSweepRewards makes the random draws without granting anything. Sweep joins
 * the steps: it takes the entry fee, rolls once, and then grants and shows that same roll.
 */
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
// Returns the ingredients that the monsters of a stage drop, and how many of each ingredient.
std::vector<IngredientDrop> GetIngredientDrops(int chapter, int stage) {
  std::vector<IngredientDrop> ingredientDrops;
  const auto* dropTable = Table_InGameStage::Instance()->GetStageDropInfoData(chapter, stage);
  const Table_Monster::Set* monsters = Table_Monster::Instance()->GetMonsterData(chapter, stage);
  if (!dropTable || !monsters) return ingredientDrops;
  // None is already in the list, so monsters without a drop are skipped like repeated ingredients.
  std::vector<CurrencyType> checkedIngredients{None};
  for (const auto& [no, monster] : *monsters) {
    const CurrencyType ingredient = monster->DropItemID01;
    // The drop table gives the count for the whole stage. An ingredient that several monsters drop
    // must be counted only once, or its amount would be multiplied.
    const bool isFirstDropOfType = AddIfMissing(checkedIngredients, ingredient);
    const int count = isFirstDropOfType ? dropTable->GetDropCount(ingredient) : 0;
    if (count > 0) ingredientDrops.push_back({ingredient, count});
  }
  return ingredientDrops;
}

// Returns the minimum total gold of all treasures in a stage.
BigInteger GetMinStageGold(int chapter, int stage, bool hasWaves) {
  const auto* row = Table_EarningGold::Instance()->GetBattleEarningGoldData(chapter, stage);
  const BigInteger goldPerTreasure = row ? StageRewards::GetMinTreasureGold(row->RewardValue) : 0;
  // A stage with waves has three treasures. With at least 80 gold in each, the minimum is 240, and
  // without waves it is 80.
  const int treasureCount = hasWaves ? 3 : 1;
  return goldPerTreasure * treasureCount;
}

// Returns the rift stones that the bosses of a stage can drop, or null if there are none.
const InGameStageRiftStoneDropInfoData* FindRiftStoneDropRow(int chapter, int stage) {
  const auto* row = Table_InGameStage::Instance()->GetStageRiftStoneDropInfoData(chapter, stage);
  const bool isRiftOpen = row && Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  return isRiftOpen && row->GetRiftStoneLevel() > 0 ? row : nullptr;
}
}  // namespace

BigInteger StageRewards::GetMinTreasureGold(const BigInteger& battleGold) {
  // Uses the lower end of the gold ratio range. For example, 1000 gold with a lower end of 0.8
  // gives 800.
  return ScaleToBigInteger(battleGold, GameConfigManager::Instance()->GoldRatioRange.x);
}

BigInteger StageRewards::GetCrystalsForJar(const InGameStageInfoData& stageRow) {
  const bool isFilling = UserDataManager::UserShopData.ActiveCrystalJarState == UserShopData::jarIsFilling;
  const bool isUnlocked = UserDataManager::Level() >= GameConfigManager::Instance()->CrystalJarOpenLevel;
  // The jar must be both filling and unlocked by the player's level. The result of 0 otherwise
  // lets callers add it without a check of their own.
  return isFilling && isUnlocked ? stageRow.CrystalJar : 0;
}

int StageRewards::GetBestWallHealthPercent(int chapter, int stage) {
  const int stageLevel = Function::GetStageLevel(chapter, stage);
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  const auto isRewardClaimed = [&](UserEventType type) {
    const int currentStep = achievements.GetAchievementStep(QuestType::Stage, stageLevel, type);
    // A step above 1 means that the player has already claimed the achievement's first reward.
    return currentStep > 1;
  };
  const int bestPercent =
      achievements.GetAchievementCount(QuestType::Stage, stageLevel, UserEventType::RemainHP100).ToInt();
  // `bestPercent` may be too low, because the game lowers it when the player claims an achievement. So the result is at
  // least the percentage of the highest claimed achievement.
  const int claimedPercent = isRewardClaimed(UserEventType::RemainHP100)  ? 100
                             : isRewardClaimed(UserEventType::RemainHP50) ? 50
                                                                          : 0;
  // For example, a stored value of 20 becomes 50 if the achievement for 50 percent was claimed,
  // and a stored value of 120 becomes 100.
  return std::clamp(bestPercent, claimedPercent, 100);
}

std::vector<StageRewards::PreviewItem> StageRewards::GetPreview(int chapter, int stage) {
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
  if (!row) return {};
  std::vector<PreviewItem> previewItems;
  if (row->Exp > 0) previewItems.push_back({Exp, row->Exp, ""});
  for (const IngredientDrop& drop : GetIngredientDrops(chapter, stage))
    previewItems.push_back({drop.type, drop.count, ""});
  // The text shows a plus sign only if the amount can vary: a range from 5 to 8 gives "5+", and a
  // range from 5 to 5 gives "5".
  if (row->S_Min > 0)
    previewItems.push_back(
        {HeroStone_Unknown, row->S_Min, row->S_Min.ToString() + (row->S_Min != row->S_Max ? "+" : "")});

  const bool hasWaves = row->SpawnInfoIndex != 0;
  // Goblins, bosses and treasures can give the same type. Adding the amounts up first makes one
  // preview item for each type instead of several.
  OrderedMap<CurrencyType, BigInteger> totalAmounts;
  if (hasWaves) {
    totalAmounts[row->Goblin_Type] += row->G_Min * 2;
    totalAmounts[row->LastBoss_Type] += row->LB_Min;
  }
  totalAmounts[row->MidBoss_Type] += row->MB_Min;
  totalAmounts[Gold] += GetMinStageGold(chapter, stage, hasWaves);
  // Rows without a reward add their amounts under None, so that entry is filtered out here
  // together with empty amounts.
  for (const auto& [type, amount] : totalAmounts)
    if (type != None && amount > 0) previewItems.push_back({type, amount, ""});

  // At least one boss needs both a positive minimum and a positive maximum. The stage must also
  // have a rift stone row and the rift must be open, or the stone isn't shown.
  const bool bossHasStones =
      (row->MidBoss_RSMin > 0 && row->MidBoss_RSMax > 0) || (row->LastBoss_RSMin > 0 && row->LastBoss_RSMax > 0);
  if (bossHasStones && FindRiftStoneDropRow(chapter, stage)) previewItems.push_back({RiftStone, 1, "?"});
  return previewItems;
}

RewardLists StageRewards::RollSweepRewards(int chapter, int stage) {
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
  if (!row) return {};
  RewardLists rewards;
  // Keeps a single total for each type in the first list entry, and creates that entry with zero
  // when needed. It ignores None and amounts that aren't positive, so the calls below need no
  // checks.
  const auto addReward = [&](CurrencyType type, const BigInteger& amount) {
    if (type == None || amount <= 0) return;
    std::vector<BigInteger>& amounts = rewards[type];
    if (amounts.empty()) amounts.emplace_back();
    amounts.front() += amount;
  };
  const UserResourceData& resources = UserDataManager::UserResourceData;

  addReward(Exp, row->Exp);
  addReward(CrystalJar, GetCrystalsForJar(*row));

  // The relic ability is a percentage: 20 becomes the factor 1.2. The conversion to int below
  // drops the fraction, so 7 ingredients become 8 and not 8.4.
  const float ingredientFactor = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Monster_Ingd) / 100 + 1;
  for (const auto& [ingredient, count] : GetIngredientDrops(chapter, stage)) {
    addReward(ingredient, int(float(count) * ingredientFactor));
    const TableFoodData* dish = Table_Food::Instance()->GetFoodData_Ingredient(ingredient);
    if (!dish) continue;
    // A dish is added only if the player doesn't have it yet. Looking into the rewards as well
    // prevents a second copy when two ingredients belong to the same dish.
    const bool hasRecipe = resources.GetInGameRewardCurrency(dish->FoodID) > 0 ||
                           resources.GetCurrency(dish->FoodID) > 0 || rewards.contains(dish->FoodID);
    if (!hasRecipe) addReward(dish->FoodID, 1);
  }

  constexpr std::array stones{HeroStone_Normal, HeroStone_Electric, HeroStone_Grass, HeroStone_Fire, HeroStone_Water};
  // Each stone is drawn on its own, so 5 stones can be spread over several elements. Equal stones
  // are added up.
  for (int i = 0; i < row->S_Min.ToInt(); ++i) addReward(GetRandom().Pick(stones), 1);

  if (const auto* riftStones = FindRiftStoneDropRow(chapter, stage)) {
    for (const bool isDropped : {row->DropMidBossRiftStone(), row->DropLastBossRiftStone()})
      if (const int level = isDropped ? riftStones->GetRiftStoneLevel() : 0; level > 0)
        rewards[RiftStone].push_back(level);
  }

  const bool hasWaves = row->SpawnInfoIndex != 0;
  if (hasWaves) {
    addReward(row->Goblin_Type, row->G_Min * 2);
    addReward(row->MidBoss_Type, row->MB_Min * 2);
    addReward(row->LastBoss_Type, row->LB_Min * 2);
  }
  addReward(Gold, GetMinStageGold(chapter, stage, hasWaves));
  return rewards;
}

bool StageRewards::Sweep(int chapter, int stage) {
  const BattleEntry entry{.setup = {.chapterNo = chapter, .stageNo = stage}, .isSweep = true};
  // The fee comes first, so a player who can't pay gets no roll, no quest progress and no rewards.
  if (!entry.PayEntryFee()) return false;
  // Rolled only once and kept, because another call would draw different stones than the ones
  // shown and granted.
  const RewardLists rewards = RollSweepRewards(chapter, stage);
  QuestManager::SendUserEventAction(UserEventType::Sweep, 1);
  const std::string eventName = "G_Sw_" + std::to_string(Function::GetStageLevel(chapter, stage));
  // The popup call also grants the rewards because of alsoGrant, so they must not be granted
  // separately.
  UserResourceManager::SetRewardReceivedPopup(rewards, eventName, {}, alsoGrant);
  const bool isTutorialSweep = entry.currency == Free;
  if (!isTutorialSweep)
    GameCallbacks::Get().SendStageLog(fmt::format("{}_{}", chapter, stage), Name(StageType::Normal), "sweep");
  return true;
}

/*
 * Plans at the start of a battle how many items its monsters drop, and then spreads them over the
 * kills. SetDropItem fills one budget for each ingredient and a shared one for hero stones.
 * DropItem draws from these budgets and puts the new objects into drops_. A collected object ends
 * in one of the Arrive functions, which take it out of drops_ before they grant it. This removal
 * prevents a second grant when GrantAllDrops has already granted an object that is still flying.
 */
#include "battle/board/drops.h"

#include <fmt/format.h>

#include <algorithm>

#include "battle/stage/camera.h"
#include "battle/stage/managers.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/restaurant.h"
#include "tables/stage.h"

COMPONENT(InGameDropItemController)

constexpr bool saveImmediately = true;  // for SaveData::Save

void InGameDropItemController::Initialize() {
  areIngredientsDoubled_ = false;
  SetDropItem();
}

void InGameDropItemController::Clear() {
  drops_.clear();  // InGameDropItemManager returns the objects to their pools
  dropBudgets_.clear();
}

void InGameDropItemController::SetGameState(InGameState newState) {
  if (newState == InGameState::GameEnd) GrantAllDrops();
}

// The loop relies on GrantAndRemoveFromDrops to shrink drops_. An object that stayed in the list
// would keep it running forever.
void InGameDropItemController::GrantAllDrops() {
  CollectIngredient();
  while (!drops_.empty()) drops_.back()->GrantAndRemoveFromDrops();
  UserDataManager::UserResourceData.Save(saveImmediately);
}

bool InGameDropItemController::DoubleIngredients() {
  // std::exchange sets the flag and returns its old value, so a second call leaves before it
  // grants anything.
  if (std::exchange(areIngredientsDoubled_, true)) return false;
  UserResourceData& resources = UserDataManager::UserResourceData;
  // Reads the totals of this moment: a total of 30 gets another 30, but ingredients that are
  // granted later are not doubled.
  for (const CurrencyType type : resources.InGameRewardListDictionary2.Keys())
    if (Function::IsIngredient(type) || Function::IsStone(type))
      AddCurrency(type, resources.GetInGameRewardCurrency(type));
  resources.Save(saveImmediately);
  return true;
}

// Counts the monsters first and computes the probabilities in a second loop, because these need
// the complete counts.
void InGameDropItemController::SetDropItem() {
  // This reference is still used after the loop has inserted other keys, so the map must keep its
  // elements in place when it grows.
  DropBudget& stoneBudget = dropBudgets_[CurrencyType::HeroStone_Unknown];
  stoneBudget.remainingItems = Stage().Info->GetStoneValue();
  for (const auto& [spawnSecond, spawnRows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().WaveSourceStage->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* spawnRow : spawnRows) {
      if (spawnRow->No <= 0) continue;
      const CurrencyType ingredient =
          Table_Monster::Instance()->GetMonsterDropItem(Stage().Spawner->GetGenerateMonsterType(spawnRow->No));
      if (ingredient == CurrencyType::None) continue;  // bosses and goblins drop other items (boss_drops.h)
      const int monsterCount = spawnRow->SpawnCount * spawnRow->SpawnRepeat;
      // Counts only monsters that have an ingredient, which matches DropItem: it returns before
      // the stone roll if a monster has none.
      stoneBudget.remainingMonsters += monsterCount;
      dropBudgets_[ingredient].remainingMonsters += monsterCount;
    }
  // A relic ability of 20 gives a factor of 1.2. The cast below drops the fraction, so 7 items
  // become 8.
  const float relicFactor = 1 + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Monster_Ingd) / 100;
  for (auto& [itemType, budget] : dropBudgets_) {
    if (&budget != &stoneBudget)
      budget.remainingItems = int(float(Stage().GetIngredientDropCount(itemType)) * relicFactor);
    // Stays fixed during the battle: 30 items for 40 monsters give 0.75. The check avoids a
    // division by zero if no monster drops stones.
    if (budget.remainingMonsters > 0)
      budget.dropProbability = float(budget.remainingItems.ToDouble()) / float(budget.remainingMonsters);
  }
}

// Returns how many items the next monster drops. The number is random, but all monsters together drop exactly the items
// of the budget.
int InGameDropItemController::DropBudget::RollNextDropCount() {
  // Uses the count before the decrement, so it includes the current monster. If more monsters die
  // than were planned, it stays at 1.
  const int monsterCount = std::max(remainingMonsters--, 1);
  // The caller subtracts the result from remainingItems, so the shares even out: 10 items for 4
  // monsters drop as 3, 3, 2 and 2.
  if (remainingItems > monsterCount) {
    const BigInteger itemsPerMonster = (remainingItems + monsterCount - 1) / monsterCount;  // rounded up
    return itemsPerMonster.ToInt();
  }
  // When as many items as monsters remain, each monster must drop one. With 2 items for 3
  // monsters, one failed roll leaves 2 for 2, and both of these drop.
  return remainingItems > 0 && (remainingItems == monsterCount || GetRandom().Float() <= dropProbability);
}

void InGameDropItemController::DropItem(MonsterController& monster) {
  const CurrencyType ingredient = Table_Monster::Instance()->GetMonsterDropItem(monster.MonsterType);
  if (ingredient == CurrencyType::None) return;
  if (DropBudget* budget = dropBudgets_.Find(ingredient)) {
    const bool isFirstIngredient = !UserDataManager::IsClearTutorial(TutorialType::Tutorial_FirstIngredient);
    // Until the tutorial is cleared, a roll of 0 is raised to 1. If the budget is already empty,
    // it falls to -1, which RollNextDropCount treats like 0.
    if (const int count = std::max(budget->RollNextDropCount(), int(isFirstIngredient)); count > 0) {
      budget->remainingItems -= count;
      GenerateIngredient(ingredient, count, monster.GetFeetPosition());
      if (isFirstIngredient) UserDataManager::AddClearTutorial(TutorialType::Tutorial_FirstIngredient);
      DropMissingRecipe(ingredient, monster.GetFeetPosition());
    }
  }
  DropBudget& stones = dropBudgets_[CurrencyType::HeroStone_Unknown];
  const int count = stones.RollNextDropCount();
  if (count == 0) return;
  using enum CurrencyType;
  static constexpr CurrencyType stoneTypes[] = {HeroStone_Normal, HeroStone_Electric, HeroStone_Grass, HeroStone_Fire,
                                                HeroStone_Water};
  stones.remainingItems -= count;
  // The negative absolute value folds one half of the circle onto the other, so the offset never
  // raises y.
  const Vec2 offset = GetRandom().GetPointInCircle(0.9f);
  // One stone type takes the whole count, so a single kill never mixes types.
  GenerateCurrency(stoneTypes[GetRandom().Int(0, int(std::size(stoneTypes)))], count,
                   monster.GetFeetPosition() + Vec2{offset.x, -std::abs(offset.y)});
}

// Drops the recipe that uses this ingredient. Does nothing if the player already has this recipe, or if a monster has
// already dropped it.
void InGameDropItemController::DropMissingRecipe(CurrencyType ingredient, Vec2 position) {
  const TableFoodData* food = Table_Food::Instance()->GetFoodData_Ingredient(ingredient);
  if (!food) return;
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const bool isAlreadyDropped = std::any_of(drops_.begin(), drops_.end(), [&](const InGameDropObject* drop) {
    const auto* recipe = dynamic_cast<const RecipeObject*>(drop);
    return recipe && recipe->RecipeID == food->FoodID;
  });
  // A recipe that was granted in this battle has left drops_ and counts among the battle's
  // rewards, so both amounts are checked.
  const bool isOwned = resources.GetInGameRewardCurrency(food->FoodID) >= 1 || resources.GetCurrency(food->FoodID) >= 1;
  if (!isAlreadyDropped && !isOwned) GenerateRecipe(food->FoodID, position);
}

// Like the two functions below, it skips a null result. CollectIngredient and GrantAllDrops use
// the pointers in drops_ without a check.
void InGameDropItemController::GenerateIngredient(CurrencyType ingredient, int count, Vec2 position) {
  if (auto* drop = InGameDropItemManager::Instance()->GenerateIngredient(position + Vec2{0, 0.3f}, ingredient, count))
    drops_.push_back(drop);
}
void InGameDropItemController::GenerateRecipe(CurrencyType recipe, Vec2 position) {
  if (auto* drop = InGameDropItemManager::Instance()->GenerateRecipe(position + Vec2{0, 0.2f}, recipe))
    drops_.push_back(drop);
}
void InGameDropItemController::GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 position) {
  if (auto* drop = InGameDropItemManager::Instance()->GenerateCurrency(position + Vec2{0, 0.3f}, type, value))
    drops_.push_back(drop);
}

// Skips objects that are already in state Get. Get must not change drops_ directly, because the
// loop is iterating over it.
void InGameDropItemController::CollectIngredient() {
  for (InGameDropObject* drop : drops_)
    if (drop->State != DropState::Get) drop->Get(Stage().Camera->GetCollectTargetPosition());
}

// ---- granting ----

bool InGameDropItemController::RemoveDrop(InGameDropObject& drop) { return std::erase(drops_, &drop) > 0; }

void InGameDropItemController::ArriveIngredient(IngredientObject& drop) {
  if (!RemoveDrop(drop)) return;
  // An ID that is not an ingredient adds no currency, but the quest event is still sent.
  if (Function::IsIngredient(drop.IngredientID)) AddCurrency(drop.IngredientID, drop.IngredientCount);
  QuestManager::SendUserEventAction(UserEventType::GetIngredient, drop.IngredientCount);
}
void InGameDropItemController::ArriveRecipe(RecipeObject& drop) {
  if (!RemoveDrop(drop)) return;
  UserDataManager::UserRestaurantData.OpenRestaurantFood(drop.RecipeID);
  AddCurrency(drop.RecipeID, 1);
  Analytics::LogDesignEvent(fmt::format("FoodUpgrade:{}:{}:01", Stage().Setup.chapterNo, Name(drop.RecipeID)));
  QuestManager::SendUserEventAction(UserEventType::GetRecipe, 1);
  Stage().Events.recipeCollected.Emit();
}
void InGameDropItemController::ArriveCurrency(CurrencyObject& drop) {
  if (RemoveDrop(drop)) AddCurrency(drop.CurrencyType, drop.Value);
}
void InGameDropItemController::AddCurrency(CurrencyType type, const BigInteger& value) {
  UserDataManager::UserResourceData.AddInGameRewardCurrency(type, value);
}

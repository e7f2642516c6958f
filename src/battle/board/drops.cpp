#include "battle/board/drops.h"

#include <fmt/format.h>

#include <algorithm>

#include "battle/stage/camera.h"
#include "battle/stage/managers.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/restaurant.h"
#include "tables/stage.h"

COMPONENT(InGameDropItemController)

void InGameDropItemController::Initialize() {
  isDoubled_ = false;
  SetDropItem();
}

void InGameDropItemController::Clear() {
  drops_.clear();  // the pools take them back
  budgets_.clear();
}

void InGameDropItemController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) GrantAllDrops();
}

void InGameDropItemController::GrantAllDrops() {
  CollectIngredient();
  while (!drops_.empty()) drops_.back()->GrantReward();
  UserDataManager::UserResourceData.Save(true);  // before anybody hears that it is over
}

bool InGameDropItemController::DoubleIngredients() {
  if (std::exchange(isDoubled_, true)) return false;
  UserResourceData& resources = UserDataManager::UserResourceData;
  for (const CurrencyType type : resources.InGameRewardListDictionary2.Keys())
    if (Function::IsIngredient(type) || Function::IsStone(type))
      AddCurrency(type, resources.GetInGameRewardCurrency(type));
  resources.Save(true);
  return true;
}

void InGameDropItemController::SetDropItem() {
  Budget& stones = budgets_[CurrencyType::HeroStone_Unknown];
  stones.left = Stage().Info->GetStoneValue();
  for (const auto& [second, rows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().Layout->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* row : rows) {
      if (row->No <= 0) continue;
      const CurrencyType ingredient =
          Table_Monster::Instance()->GetMonsterDropItem(Stage().Spawner->GetGenerateMonsterType(row->No));
      if (ingredient == CurrencyType::None) continue;  // bosses and goblins leave other things
      const int count = row->SpawnCount * row->SpawnRepeat;
      stones.carriers += count;
      budgets_[ingredient].carriers += count;
    }
  const float relic = 1 + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Monster_Ingd) / 100;
  for (auto& [kind, budget] : budgets_) {
    if (&budget != &stones) budget.left = int(float(Stage().IngredientCount(kind)) * relic);
    if (budget.carriers > 0) budget.ratio = float(budget.left.ToDouble()) / float(budget.carriers);
  }
}

// Sure, once no more carriers are left than there is to drop. Relics may add so much that one has to leave several.
int InGameDropItemController::Budget::Next() {
  const int carrying = std::max(carriers--, 1);
  if (left > carrying) return ((left + carrying - 1) / carrying).ToInt();
  return left > 0 && (left == carrying || GetRandom().Float() <= ratio);
}

void InGameDropItemController::DropItem(MonsterController& monster) {
  const CurrencyType ingredient = Table_Monster::Instance()->GetMonsterDropItem(monster.MonsterType);
  if (ingredient == CurrencyType::None) return;
  if (Budget* budget = budgets_.Find(ingredient)) {
    const bool isFirst = !UserDataManager::IsClearTutorial(TutorialType::Tutorial_FirstIngredient);
    if (const int pieces = std::max(budget->Next(), int(isFirst)); pieces > 0) {
      budget->left -= pieces;
      GenerateIngredient(ingredient, pieces, monster.Feet());
      if (isFirst) UserDataManager::AddClearTutorial(TutorialType::Tutorial_FirstIngredient);
      DropRecipe(ingredient, monster.Feet());
    }
  }
  Budget& stones = budgets_[CurrencyType::HeroStone_Unknown];
  const int pieces = stones.Next();
  if (pieces == 0) return;
  using enum CurrencyType;
  static constexpr CurrencyType kinds[] = {HeroStone_Normal, HeroStone_Electric, HeroStone_Grass, HeroStone_Fire,
                                           HeroStone_Water};
  stones.left -= pieces;
  const Vec2 aside = GetRandom().InCircle(0.9f);
  GenerateCurrency(kinds[GetRandom().Int(0, int(std::size(kinds)))], pieces,
                   monster.Feet() + Vec2{aside.x, -std::abs(aside.y)});
}

// Of a dish that the player has never had. One at a time lies on the field.
void InGameDropItemController::DropRecipe(CurrencyType ingredient, Vec2 pos) {
  const TableFoodData* food = Table_Food::Instance()->GetFoodData_Ingredient(ingredient);
  if (!food) return;
  const UserResourceData& owned = UserDataManager::UserResourceData;
  const bool isLying = std::any_of(drops_.begin(), drops_.end(), [&](const InGameDropObject* pickup) {
    const auto* recipe = dynamic_cast<const RecipeObject*>(pickup);
    return recipe && recipe->RecipeID == food->FoodID;
  });
  if (!isLying && owned.GetInGameRewardCurrency(food->FoodID) < 1 && owned.GetCurrency(food->FoodID) < 1)
    GenerateRecipe(food->FoodID, pos);
}

void InGameDropItemController::GenerateIngredient(CurrencyType ingredient, int count, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateIngredient(pos + Vec2{0, 0.3f}, ingredient, count))
    drops_.push_back(pickup);
}
void InGameDropItemController::GenerateRecipe(CurrencyType recipe, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateRecipe(pos + Vec2{0, 0.2f}, recipe))
    drops_.push_back(pickup);
}
void InGameDropItemController::GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateCurrency(pos + Vec2{0, 0.3f}, type, value))
    drops_.push_back(pickup);
}

void InGameDropItemController::CollectIngredient() {
  for (InGameDropObject* pickup : drops_)
    if (pickup->State != DropState::Get) pickup->Get(Stage().Camera->GetCollectTargetPosition());
}

// ---- the books ----

bool InGameDropItemController::Unlist(InGameDropObject& pickup) { return std::erase(drops_, &pickup) > 0; }

void InGameDropItemController::ArriveIngredient(IngredientObject& pickup) {
  if (!Unlist(pickup)) return;
  if (Function::IsIngredient(pickup.IngredientID)) AddCurrency(pickup.IngredientID, pickup.IngredientCount);
  QuestManager::SendUserEventAction(UserEventType::GetIngredient, pickup.IngredientCount);
}
void InGameDropItemController::ArriveRecipe(RecipeObject& pickup) {
  if (!Unlist(pickup)) return;
  UserDataManager::UserRestaurantData.OpenRestaurantFood(pickup.RecipeID);
  AddCurrency(pickup.RecipeID, 1);
  Analytics::LogDesignEvent(fmt::format("FoodUpgrade:{}:{}:01", Stage().Setup.chapterNo, Name(pickup.RecipeID)));
  QuestManager::SendUserEventAction(UserEventType::GetRecipe, 1);
  Stage().Events.recipeArrived.Emit();
}
void InGameDropItemController::ArriveCurrency(CurrencyObject& pickup) {
  if (Unlist(pickup)) AddCurrency(pickup.CurrencyType, pickup.Value);
}
void InGameDropItemController::AddCurrency(CurrencyType type, const BigInteger& value) {
  UserDataManager::UserResourceData.AddInGameRewardCurrency(type, value);
}

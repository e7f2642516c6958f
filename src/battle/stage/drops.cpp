/*
 * Spreads the drops planned for a stage over the monsters that can carry them, and books what
 * reaches the player. SetDropItem works out a budget for each kind, and DropItem draws on it when
 * given a monster. What is generated stays in lying_ until it arrives; CollectIngredient only
 * sends it on its way. The Arrive methods book a pickup if Unlist still finds it, so none is
 * booked twice.
 */
#include "battle/stage/drops.h"

#include <algorithm>

#include "battle/managers.h"
#include "battle/stage/camera.h"
#include "foundation/function.h"
#include "playerdata/quest_manager.h"
#include "playerdata/resource_data.h"
#include "playerdata/restaurant_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/stage.h"

COMPONENT(InGameDropItemController)

void InGameDropItemController::Initialize() { SetDropItem(); }

void InGameDropItemController::Clear() {
  // A pickup that arrives after this is not found by Unlist and is not booked.
  lying_.clear();
  budgets_.clear();
}

// At the end all that lies about is the player's at once; its pictures still fly.
void InGameDropItemController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) CollectIngredient();
}

void InGameDropItemController::SetDropItem() {
  const InGameStageDropInfoData* drops = Table_InGameStage::Instance()->GetStageDropInfoData(Stage().StageLevel());
  if (!drops) return;
  for (const auto& [second, rows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().Layout->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* row : rows) {
      const CurrencyType kind =
          Table_Monster::Instance()->GetMonsterDropItem(Stage().Spawner->GetGenerateMonsterType(row->No));
      if (kind == CurrencyType::None) continue;
      Budget& budget = budgets_[kind];
      // The stage's count for a kind is a total, so it is assigned, while the carriers of all rows
      // add up: rows of 5 x 2 and 10 x 1 make 20.
      budget.left = drops->GetDropCount(kind);
      budget.carriers += row->SpawnCount * row->SpawnRepeat;
    }
  // Only now are all carriers counted. 5 drops for 20 carriers give a chance of 0.25 each.
  for (auto& [kind, budget] : budgets_) budget.ratio = budget.left.ToFloat() / float(budget.carriers);
}

void InGameDropItemController::DropItem(MonsterController& monster) {
  const CurrencyType kind = Table_Monster::Instance()->GetMonsterDropItem(monster.MonsterType);
  Budget* budget = budgets_.Find(kind);
  if (!budget) return;
  // When as many drops are left as carriers, each of them must drop: with 3 and 3 chance no longer
  // decides. The comparison needs the number before this monster is taken off.
  const bool isSure = budget->left >= budget->carriers;
  --budget->carriers;
  if (budget->left <= 0 || (!isSure && !Chance().Chance(budget->ratio))) return;
  budget->left -= 1;
  GenerateIngredient(kind, 1, monster.Feet());
}

void InGameDropItemController::GenerateIngredient(CurrencyType ingredient, int count, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateIngredient(pos + Vec2{0, 0.3f}, ingredient, count))
    lying_.push_back(pickup);
}
void InGameDropItemController::GenerateRecipe(CurrencyType recipe, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateRecipe(pos + Vec2{0, 0.2f}, recipe))
    lying_.push_back(pickup);
}
void InGameDropItemController::GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 pos) {
  if (auto* pickup = InGameDropItemManager::Instance()->GenerateCurrency(pos + Vec2{0, 0.3f}, type, value))
    lying_.push_back(pickup);
}

void InGameDropItemController::CollectIngredient() {
  // Pickups that are already on their way stay in lying_, so they are skipped here.
  for (InGameDropObject* pickup : lying_)
    if (pickup->State != DropState::Get) pickup->Get(Stage().Camera->GetCollectTargetPosition());
}

// ---- the books ----

bool InGameDropItemController::Unlist(InGameDropObject& pickup) { return std::erase(lying_, &pickup) > 0; }

void InGameDropItemController::ArriveIngredient(IngredientObject& pickup) {
  if (!Unlist(pickup)) return;
  // Quest progress is sent even for an ID that IsIngredient refuses; only the currency is held
  // back.
  if (Function::IsIngredient(pickup.IngredientID)) AddCurrency(pickup.IngredientID, pickup.IngredientCount);
  QuestManager::SendUserEventAction(UserEventType::GetIngredient, pickup.IngredientCount);
}
void InGameDropItemController::ArriveRecipe(RecipeObject& pickup) {
  if (!Unlist(pickup)) return;
  UserDataManager::UserRestaurantData.OpenRestaurantFood(pickup.RecipeID);
  AddCurrency(pickup.RecipeID, 1);
  QuestManager::SendUserEventAction(UserEventType::GetRecipe, 1);
}
void InGameDropItemController::ArriveCurrency(CurrencyObject& pickup) {
  if (Unlist(pickup)) AddCurrency(pickup.CurrencyType, pickup.Value);
}
void InGameDropItemController::AddCurrency(CurrencyType type, const BigInteger& value) {
  UserDataManager::UserResourceData.AddInGameRewardCurrency(type, value);
}

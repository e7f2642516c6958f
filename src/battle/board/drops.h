// Decides what the monsters of a battle drop, and grants it to the player. Each kind of item has a budget for the whole
// stage, which is spread over the monsters that can drop it. If all of them die, the whole budget is dropped. Items
// that reach the counter, or are still on the field at the end, are granted to the player.
#pragma once

#include "battle/stage/in_game_stage.h"

class CurrencyObject;
class IngredientObject;
class InGameDropObject;
class MonsterController;
class RecipeObject;

class InGameDropItemController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  virtual void SetDropItem();                         // fills the budgets from the stage's tables
  virtual void DropItem(MonsterController& monster);  // called when the monster dies

  void GenerateIngredient(CurrencyType ingredient, int count, Vec2 position);
  void GenerateRecipe(CurrencyType recipe, Vec2 position);
  void GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 position);
  void CollectIngredient();
  void GrantAllDrops();  // grants all items on the field at once; their animations go on

  void ArriveIngredient(IngredientObject& pickup);
  void ArriveRecipe(RecipeObject& pickup);
  void ArriveCurrency(CurrencyObject& pickup);
  virtual void AddCurrency(CurrencyType type, const BigInteger& value);  // adds to the battle's rewards
  // Grants all ingredients and hero stones of the battle a second time, for an advert. Returns false if that was done
  // before.
  bool DoubleIngredients();

 private:
  struct Budget {
    BigInteger remaining;
    int remainingCarriers = 0;  // monsters that can still drop this item
    float dropProbability = 0;  // the average number of items for each carrier
    int RollNextDrop();
  };
  void DropRecipe(CurrencyType ingredient, Vec2 position);
  bool RemoveDrop(InGameDropObject& pickup);  // returns false if this object was granted before
  OrderedMap<CurrencyType, Budget> budgets_;
  std::vector<InGameDropObject*> drops_;
  bool isDoubled_ = false;
};

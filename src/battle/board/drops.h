// Decides which items the monsters of a battle drop, and grants the items to the player. Each kind of item has a
// budget: the number of items that all monsters of the stage drop together. The player gets a collected item when it
// reaches his portrait. At the end of the battle, he also gets all items that are still on the field.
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
  void SetGameState(InGameState newState) override;

  virtual void SetDropItem();                         // fills the budgets from the stage's tables
  virtual void DropItem(MonsterController& monster);  // called when the monster dies

  void GenerateIngredient(CurrencyType ingredient, int count, Vec2 position);
  void GenerateRecipe(CurrencyType recipe, Vec2 position);
  void GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 position);
  void CollectIngredient();  // lets all drops fly to the player's portrait, also recipes and currency
  void GrantAllDrops();      // grants all items on the field at once; their animations go on

  // These three functions grant an item to the player. They do nothing if he already got it.
  void ArriveIngredient(IngredientObject& drop);
  void ArriveRecipe(RecipeObject& drop);
  void ArriveCurrency(CurrencyObject& drop);
  virtual void AddCurrency(CurrencyType type, const BigInteger& value);  // adds to the battle's rewards
  // Grants all ingredients and hero stones of the battle a second time. Returns false if the player has already doubled
  // them.
  bool DoubleIngredients();

 private:
  struct DropBudget {
    BigInteger remainingItems;
    int remainingMonsters = 0;  // monsters that can still drop this item
    float dropProbability = 0;  // the average number of items for each monster
    int RollNextDropCount();
  };
  void DropMissingRecipe(CurrencyType ingredient, Vec2 position);
  bool RemoveDrop(InGameDropObject& drop);  // returns false if the player already got this item
  OrderedMap<CurrencyType, DropBudget> dropBudgets_;
  std::vector<InGameDropObject*> drops_;  // the items on the field, and those that fly to the player's portrait
  bool areIngredientsDoubled_ = false;
};

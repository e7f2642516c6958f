// What monsters leave behind (loot). A stage has a fixed amount of each kind, its budget, which is spread over the
// monsters that carry it: if all of them fall, all of it comes. What arrives, or still lies there at the end, is the
// player's at once.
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

  virtual void SetDropItem();  // the budgets
  virtual void DropItem(MonsterController& monster);

  void GenerateIngredient(CurrencyType ingredient, int count, Vec2 pos);
  void GenerateRecipe(CurrencyType recipe, Vec2 pos);
  void GenerateCurrency(CurrencyType type, const BigInteger& value, Vec2 pos);
  void CollectIngredient();
  void GrantAllDrops();  // what lies about or flies is the player's at once; the pictures fly on

  void ArriveIngredient(IngredientObject& pickup);
  void ArriveRecipe(RecipeObject& pickup);
  void ArriveCurrency(CurrencyObject& pickup);
  virtual void AddCurrency(CurrencyType type, const BigInteger& value);  // to what the battle brings home
  bool DoubleIngredients();  // grants all ingredients and hero stones of the battle once more; false: that was done

 private:
  struct Budget {
    BigInteger left;
    int carriers = 0;
    float ratio = 0;  // of those who carry it, as long as there are more
    int Next();       // that the next carrier leaves
  };
  void DropRecipe(CurrencyType ingredient, Vec2 pos);
  bool Unlist(InGameDropObject& pickup);  // false: it was booked before
  OrderedMap<CurrencyType, Budget> budgets_;
  std::vector<InGameDropObject*> drops_;
  bool isDoubled_ = false;
};

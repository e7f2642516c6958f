// What monsters leave behind (loot). A stage has a budget of each kind, spread over all who carry it: if all fall, all
// of it comes. What arrives, or still lies there at the end, is booked for the player at once.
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
  void BookAll();  // that lies about or flies: it is the player's at once, while the pictures fly on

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
  std::vector<InGameDropObject*> lying_;
  bool isDoubled_ = false;
};

// The managers of the battle scene. InGameManager loads the other managers, and starts and ends a battle. The other
// managers create the stage, the heroes, the monsters and the items.
#pragma once

#include <set>

#include "battle/actors/drop_objects.h"
#include "battle/actors/hero.h"
#include "battle/actors/monster.h"
#include "battle/skills/skill.h"

class InGameManager : public SceneSingleton<InGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void SetStage(const BattleSetup& setup) { setup_ = setup; }
  const BattleSetup& GetSetup() const { return setup_; }
  // Called when everything is loaded. Starts the battle if the tables have a row for the stage.
  void LoadProcessComplete();
  void Clear();  // ends the battle and destroys the stage

  Signal<> battleStarting;  // sent before the first event of the battle, so that the battle screen can subscribe

 private:
  BattleSetup setup_;
};

class InGameStageManager : public SceneSingleton<InGameStageManager> {
 public:
  // Creates the stage and starts the battle. Calls `onInitialized` before the first event of the battle.
  void LoadStage(const BattleSetup& setup, const std::function<void()>& onInitialized);
  void UnloadStage();

  // The name of the light template for each stage of a chapter. An empty name means daylight.
  std::vector<std::string> lightingTemplates;
  FIELDS(lightingTemplates)

 private:
  Handle<Object> stageObject_;
};

class InGameCharacterManager : public SceneSingleton<InGameCharacterManager> {
 public:
  void Initialize() override;
  CharacterController* Generate(CharacterType characterType, int step, Vec2 position);
  void Return(CharacterController& character) { pool_.Return(character); }
  void Clear() { pool_.Clear(); }

 private:
  PoolDictionary<CharacterType, CharacterController> pool_;
  std::set<CharacterType> loadedHeroTypes_;
};

class InGameMonsterManager : public SceneSingleton<InGameMonsterManager> {
 public:
  void Initialize() override;
  MonsterController* Generate(const MonsterParameters& parameters);
  void Return(MonsterController& monster) { pool_.Return(monster); }
  void Clear() { pool_.Clear(); }
  // Returns the monster's row in Table_Monster, with the changes for the present dungeon.
  MonsterData GetMonsterData(int no) const;

 private:
  PoolList<MonsterController> pool_;
};

struct ExpData {
  float Exp = 0;  // the smallest experience of an orb with this size
  ::ExpType ExpType = ::ExpType::Small;
  FIELDS(Exp, ExpType)
};

class InGameExpManager : public SceneSingleton<InGameExpManager> {
 public:
  void Initialize() override;
  ExprienceObject* Generate(Vec2 position, float exp);
  BoxObject* GenerateBox(const std::string& boxID, Vec2 position, bool showsClearEffectOnLanding);
  void Return(ExprienceObject& orb) { orbPool_.Return(orb); }
  void Return(BoxObject& box) { boxPool_.Return(box); }
  void Clear() { orbPool_.Clear(), boxPool_.Clear(); }

  std::vector<ExpData> orbSizesByExp{
      {0, ExpType::Small}, {3, ExpType::Medium}, {10, ExpType::Large}, {40, ExpType::ExtraLarge}};
  FIELDS(orbSizesByExp)

 private:
  PoolDictionary<ExpType, ExprienceObject> orbPool_;
  PoolDictionary<std::string, BoxObject> boxPool_;  // by the ID of the box
};

class InGameDropItemManager : public SceneSingleton<InGameDropItemManager> {
 public:
  void Initialize() override;
  IngredientObject* GenerateIngredient(Vec2 position, CurrencyType ingredient, int count);
  RecipeObject* GenerateRecipe(Vec2 position, CurrencyType recipe);
  CurrencyObject* GenerateCurrency(Vec2 position, CurrencyType type, const BigInteger& value);
  void Return(InGameDropObject& drop) {  // two of the pools do nothing, because the object isn't theirs
    ingredientPool_.Return(drop), recipePool_.Return(drop), currencyPool_.Return(drop);
  }
  void Clear() { ingredientPool_.Clear(), recipePool_.Clear(), currencyPool_.Clear(); }

 private:
  PoolList<IngredientObject> ingredientPool_;
  PoolList<RecipeObject> recipePool_;
  PoolList<CurrencyObject> currencyPool_;
};

// The managers of a battle's scene. InGameManager starts and ends a battle. InGameStageManager creates the stage, which
// then runs the battle (in_game_stage.h). The other managers have pools of heroes, monsters and drops, which exist as
// long as the scene.
#pragma once

#include <set>

#include "battle/actors/drop_objects.h"
#include "battle/actors/hero.h"
#include "battle/actors/monster.h"
#include "battle/skills/skill.h"

// Loads the scene's other managers, and starts and ends a battle.
class InGameManager : public SceneSingleton<InGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void SetStage(const BattleSetup& setup) { setup_ = setup; }
  const BattleSetup& GetSetup() const { return setup_; }
  // Starts the battle; if its stage has no data, InGameStage::IsInstance() is false afterwards.
  void LoadProcessComplete();
  void Clear();  // ends the battle and destroys its stage

  Signal<> battleStarting;  // sent before the battle's first event, so that the display can subscribe to the events

 private:
  BattleSetup setup_;
};

class InGameStageManager : public SceneSingleton<InGameStageManager> {
 public:
  // Creates the stage and starts the battle. `onInitialized` is called before the battle's first event.
  void LoadStage(const BattleSetup& setup, const std::function<void()>& onInitialized);
  void UnloadStage();

  // The lighting of a chapter's stages, in turn. Each entry names a template in templates/stages/places; an empty one
  // is daylight without a template.
  std::vector<std::string> lightTemplates;
  FIELDS(lightTemplates)

 private:
  Handle<Object> stage_;
};

class InGameCharacterManager : public SceneSingleton<InGameCharacterManager> {
 public:
  void Initialize() override;
  CharacterController* Generate(CharacterType characterType, int step, Vec2 position);
  void Return(CharacterController& character) { pool_.Return(character); }
  void Clear() { pool_.Clear(); }

 private:
  PoolDictionary<CharacterType, CharacterController> pool_;
  std::set<CharacterType> loadedTypes_;
};

class InGameMonsterManager : public SceneSingleton<InGameMonsterManager> {
 public:
  void Initialize() override;
  MonsterController* Generate(const MonsterParameters& parameters);
  void Return(MonsterController& monster) { pool_.Return(monster); }
  void Clear() { pool_.Clear(); }
  // Returns the monster's row in the table, with the changes that this battle makes to it.
  MonsterData GetMonsterData(int no) const;

 private:
  PoolList<MonsterController> pool_;
};

struct ExpData {
  float Exp = 0;  // the least experience for which an orb has this size
  ::ExpType ExpType = ::ExpType::Small;
  FIELDS(Exp, ExpType)
};

class InGameExpManager : public SceneSingleton<InGameExpManager> {
 public:
  void Initialize() override;
  ExprienceObject* Generate(Vec2 position, float exp);
  BoxObject* GenerateBox(const std::string& box, Vec2 position, bool clearsMonsters);
  void Return(ExprienceObject& orb) { orbs_.Return(orb); }
  void Return(BoxObject& box) { boxes_.Return(box); }
  void Clear() { orbs_.Clear(), boxes_.Clear(); }

  std::vector<ExpData> expDatas{
      {0, ExpType::Small}, {3, ExpType::Medium}, {10, ExpType::Large}, {40, ExpType::ExtraLarge}};
  FIELDS(expDatas)

 private:
  PoolDictionary<ExpType, ExprienceObject> orbs_;
  PoolDictionary<std::string, BoxObject> boxes_;  // by the box's id
};

class InGameDropItemManager : public SceneSingleton<InGameDropItemManager> {
 public:
  void Initialize() override;
  IngredientObject* GenerateIngredient(Vec2 position, CurrencyType ingredient, int count);
  RecipeObject* GenerateRecipe(Vec2 position, CurrencyType recipe);
  CurrencyObject* GenerateCurrency(Vec2 position, CurrencyType type, const BigInteger& value);
  void Return(InGameDropObject& drop) {  // only the pool that contains the object takes it back
    ingredients_.Return(drop), recipes_.Return(drop), currencies_.Return(drop);
  }
  void Clear() { ingredients_.Clear(), recipes_.Clear(), currencies_.Clear(); }

 private:
  PoolList<IngredientObject> ingredients_;
  PoolList<RecipeObject> recipes_;
  PoolList<CurrencyObject> currencies_;
};

// The managers of a battle's scene. InGameManager loads the others. InGameStageManager makes the stage, which then runs
// the battle (in_game_stage.h). The rest have pools of heroes, monsters and things, which live as long as the scene.
#pragma once

#include <set>

#include "battle/actors/hero.h"
#include "battle/actors/monster.h"
#include "battle/actors/pickups.h"
#include "battle/skills/skill.h"

// Leads a battle from its loading to its end.
class InGameManager : public SceneSingleton<InGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void SetStage(const BattleSetup& call) { setup_ = call; }
  const BattleSetup& Stage() const { return setup_; }
  void LoadProcessComplete();  // begins it; if there is no such stage, there is no InGameStage afterwards
  void Clear();                // the player leaves it

  Signal<> stageLoaded;  // the stage stands, and nothing has happened yet: its display appears

 private:
  BattleSetup setup_;
};

class InGameStageManager : public SceneSingleton<InGameStageManager> {
 public:
  // Makes the stage; `begins` is called before anything happens on it.
  void LoadStage(const BattleSetup& call, const std::function<void()>& begins);
  void UnloadStage();

  std::vector<std::string> lights;  // templates/stages/places/<light>: a chapter's stages have them in turn; "" is noon
  FIELDS(lights)

 private:
  Handle<Object> stage_;
};

class InGameCharacterManager : public SceneSingleton<InGameCharacterManager> {
 public:
  void Initialize() override;
  CharacterController* Generate(CharacterType characterType, int step, Vec2 place);
  void Return(CharacterController& character) { pool_.Return(character); }
  void Clear() { pool_.Clear(); }

 private:
  PoolDictionary<CharacterType, CharacterController> pool_;
  std::set<CharacterType> known_;  // whose template is loaded
};

class InGameMonsterManager : public SceneSingleton<InGameMonsterManager> {
 public:
  void Initialize() override;
  MonsterController* Generate(const MonsterParameters& parameters);
  void Return(MonsterController& monster) { pool_.Return(monster); }
  void Clear() { pool_.Clear(); }
  // Its row in the table, as strong as this battle makes it.
  MonsterData GetMonsterData(int no) const;

 private:
  PoolList<MonsterController> pool_;
};

struct ExpData {
  float Exp = 0;  // from so much on
  ::ExpType ExpType = ::ExpType::Small;
  FIELDS(Exp, ExpType)
};

class InGameExpManager : public SceneSingleton<InGameExpManager> {
 public:
  void Initialize() override;
  ExprienceObject* Generate(Vec2 position, float exp);
  BoxObject* GenerateBox(const std::string& box, Vec2 position, bool clears);
  void Return(ExprienceObject& orb) { orbs_.Return(orb); }
  void Return(BoxObject& box) { boxes_.Return(box); }
  void Clear() { orbs_.Clear(), boxes_.Clear(); }

  std::vector<ExpData> expDatas{
      {0, ExpType::Small}, {3, ExpType::Medium}, {10, ExpType::Large}, {40, ExpType::ExtraLarge}};
  FIELDS(expDatas)

 private:
  PoolDictionary<ExpType, ExprienceObject> orbs_;
  PoolDictionary<std::string, BoxObject> boxes_;  // by id
};

class InGameDropItemManager : public SceneSingleton<InGameDropItemManager> {
 public:
  void Initialize() override;
  IngredientObject* GenerateIngredient(Vec2 position, CurrencyType ingredient, int count);
  RecipeObject* GenerateRecipe(Vec2 position, CurrencyType recipe);
  CurrencyObject* GenerateCurrency(Vec2 position, CurrencyType type, const BigInteger& value);
  void Return(InGameDropObject& pickup) {  // only the pool that it comes from takes it
    ingredients_.Return(pickup), recipes_.Return(pickup), currencies_.Return(pickup);
  }
  void Clear() { ingredients_.Clear(), recipes_.Clear(), currencies_.Clear(); }

 private:
  PoolList<IngredientObject> ingredients_;
  PoolList<RecipeObject> recipes_;
  PoolList<CurrencyObject> currencies_;
};

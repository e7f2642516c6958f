#include "battle/stage/managers.h"

#include <fmt/format.h>

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/runtime/load_list.h"
#include "media/effect_manager.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

COMPONENT(InGameManager)
COMPONENT(InGameStageManager)
COMPONENT(InGameCharacterManager)
COMPONENT(InGameMonsterManager)
COMPONENT(InGameExpManager)
COMPONENT(InGameSkillManager)
COMPONENT(InGameDropItemManager)

// ---- the battle ----

Routine InGameManager::OnLoad(std::function<void(float)> progress) {
  return Function::ExecuteLoadList(
      {InGameCharacterManager::Instance(), InGameMonsterManager::Instance(), InGameExpManager::Instance(),
       InGameStageManager::Instance(), InGameSkillManager::Instance(), InGameDropItemManager::Instance()},
      std::move(progress));
}

void InGameManager::LoadProcessComplete() {
  const bool isNext = setup_.stageType == StageType::Normal && setup_.chapterNo == UserDataManager::Chapter() &&
                      setup_.stageNo == UserDataManager::StageNo() + 1;
  InGameStageManager::Instance()->LoadStage(setup_, [this] { stageLoaded.Emit(); });
  if (!InGameStage::IsInstance()) return;
  QuestManager::SendUserEventAction(UserEventType::GamePlay, 1);
  if (isNext) UserDataManager::SetLastStagePlayCount(UserDataManager::LastStagePlayCount() + 1);
}

// Units leave first: they say goodbye to the stage.
void InGameManager::Clear() {
  if (InGameStage::IsInstance()) InGameStage::Instance()->Abandon();
  InGameExpManager::Instance()->Clear();
  InGameSkillManager::Instance()->Clear();
  InGameMonsterManager::Instance()->Clear();
  InGameCharacterManager::Instance()->Clear();
  InGameDropItemManager::Instance()->Clear();
  InGameStageManager::Instance()->UnloadStage();
}

// ---- its stage ----

namespace {
// By which row of its chapter a battle is played. Floors share three, and the rift has one for all levels.
int RowOf(const BattleSetup& call) {
  if (call.stageType == StageType::Dungeon_Rift) return 1;
  if (call.stageType != StageType::Dungeon_InfinityTower) return call.stageNo;
  return Table_InGameStage::Instance()->GetInfinityTowerStageIndex(call.stageNo);
}

// A pack's bad row is skipped: the stage is then played like the nearest one of its chapter.
const InGameStageInfoData* FindNearest(int chapter, int stage) {
  const Table_InGameStage& table = *Table_InGameStage::Instance();
  const InGameStageInfoData* info = table.GetInGameStageInfoData(chapter, stage);
  for (int away = 1; !info && away < Function::StageCount(); ++away) {
    info = table.GetInGameStageInfoData(chapter, stage - away);
    if (!info) info = table.GetInGameStageInfoData(chapter, stage + away);
  }
  return info;
}
}  // namespace

void InGameStageManager::LoadStage(const BattleSetup& call, const std::function<void()>& begins) {
  UnloadStage();
  BattleSetup chosen = call;
  const bool isNormal = call.stageType == StageType::Normal;
  if (isNormal) {
    chosen.stageNo = std::clamp(call.stageNo, 1, Function::StageCount());
    UserDataManager::SetSelectedStageNo(chosen.stageNo);
  } else {
    chosen.chapterNo = int(call.stageType);
  }
  const InGameStageInfoData* info = FindNearest(chosen.chapterNo, RowOf(chosen));
  const Template* made = Template::Load(
      "templates/stages/" + (isNormal ? fmt::format("chapter{:03}", chosen.chapterNo) : Name(call.stageType)));
  if (!info || !made) return LogError("there is no battle {}-{}", chosen.chapterNo, chosen.stageNo);
  stage_ = made->Make(Owner());
  if (isNormal && !lights.empty())
    if (const std::string& light = lights[size_t(chosen.stageNo - 1) % lights.size()]; !light.empty())
      Make("templates/stages/places/" + light, *stage_);
  InGameStage::Instance()->Begin(chosen, info, info, begins);
}

void InGameStageManager::UnloadStage() {
  if (!stage_) return;
  if (InGameStage* stage = stage_->Get<InGameStage>()) stage->Clear();
  stage_->Destroy();
}

// ---- pools ----

void InGameCharacterManager::Initialize() { pool_.SetParent(Owner().AddChild("Heroes")); }

CharacterController* InGameCharacterManager::Generate(CharacterType characterType, int step, Vec2 place) {
  if (known_.insert(characterType).second)
    pool_.Add(characterType, Template::Load("templates/heroes/" + Name(characterType)));
  return pool_.Generate(characterType, characterType, step, place);
}

void InGameMonsterManager::Initialize() {
  pool_.SetParent(Owner().AddChild("Monsters"));
  pool_.Add(Template::Load("templates/monsters/monster"));
}

MonsterController* InGameMonsterManager::Generate(const MonsterParameters& parameters) {
  return pool_.Generate(parameters);
}

MonsterData InGameMonsterManager::GetMonsterData(int no) const {
  const InGameStage& stage = *InGameStage::Instance();
  const MonsterData* row = Table_Monster::Instance()->GetMonsterData(stage.Layout->Chapter, stage.Layout->StageNo, no);
  MonsterData data = row ? *row : MonsterData();
  data.No = no;
  stage.Strengthen(data);
  return data;
}

void InGameExpManager::Initialize() {
  Object& field = Owner().AddChild("Experience");
  orbs_.SetParent(field);
  boxes_.SetParent(field);
  for (const ExpData& size : expDatas)
    orbs_.Add(size.ExpType, Template::Load("templates/pickups/exp-" + Name(size.ExpType)));
  for (const HiddenBoxData& box : Table_Skill::Instance()->HiddenBox)
    boxes_.Add(box.ID, Template::Load("templates/pickups/" + box.ID));
}

ExprienceObject* InGameExpManager::Generate(Vec2 position, float exp) {
  ExpType size = ExpType::Small;
  for (size_t i = 1; i < expDatas.size() && expDatas[i].Exp <= exp; ++i) size = expDatas[i].ExpType;
  return orbs_.Generate(size, position, exp);
}

BoxObject* InGameExpManager::GenerateBox(const std::string& box, Vec2 position, bool clears) {
  return boxes_.Generate(box, position, box, clears);
}

void InGameDropItemManager::Initialize() {
  Object& field = Owner().AddChild("Drops");
  ingredients_.SetParent(field);
  recipes_.SetParent(field);
  currencies_.SetParent(field);
  ingredients_.Add(Template::Load("templates/pickups/ingredient"));
  recipes_.Add(Template::Load("templates/pickups/recipe"));
  currencies_.Add(Template::Load("templates/pickups/currency"));
}

IngredientObject* InGameDropItemManager::GenerateIngredient(Vec2 position, CurrencyType ingredient, int count) {
  return ingredients_.Generate(position, ingredient, count);
}
RecipeObject* InGameDropItemManager::GenerateRecipe(Vec2 position, CurrencyType recipe) {
  return recipes_.Generate(position, recipe);
}
CurrencyObject* InGameDropItemManager::GenerateCurrency(Vec2 position, CurrencyType type, const BigInteger& value) {
  return currencies_.Generate(position, type, value);
}

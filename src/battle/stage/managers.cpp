/*
 * Sets up a battle from a BattleSetup and supplies the objects that appear in it.
 * LoadProcessComplete passes the setup to LoadStage, which picks the table row and the template,
 * creates the stage object and hands control to InGameStage::Begin. The other managers register
 * templates in their pools, and later calls to Generate take heroes, monsters, orbs and drops from
 * these. GetMonsterData reads the running stage, so it needs a stage whose WaveSourceStage is set.
 */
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
  // Uses the stage number that was asked for, because LoadStage limits the number only in its own
  // copy. If the player has won stage 4 of his present chapter, only stage 5 of that chapter
  // counts here.
  const bool isFirstUnclearedStage = setup_.stageType == StageType::Normal &&
                                     setup_.chapterNo == UserDataManager::Chapter() &&
                                     setup_.stageNo == UserDataManager::StageNo() + 1;
  InGameStageManager::Instance()->LoadStage(setup_, [this] { battleStarting.Emit(); });
  // LoadStage creates no stage if the row or the template is missing. Such a start must not count
  // as a played game or as a try.
  if (!InGameStage::IsInstance()) return;
  QuestManager::SendUserEventAction(UserEventType::GamePlay, 1);
  if (isFirstUnclearedStage) UserDataManager::SetLastStagePlayCount(UserDataManager::LastStagePlayCount() + 1);
}

// Heroes and monsters use the stage when they return to their pools. So the stage must be destroyed last.
void InGameManager::Clear() {
  // The battle must end while its heroes, monsters and drops still exist, so this comes before the
  // pools are cleared. There is no instance if the stage couldn't be loaded.
  if (InGameStage::IsInstance()) InGameStage::Instance()->Abandon();
  InGameExpManager::Instance()->Clear();
  InGameSkillManager::Instance()->Clear();
  InGameMonsterManager::Instance()->Clear();
  InGameCharacterManager::Instance()->Clear();
  InGameDropItemManager::Instance()->Clear();
  InGameStageManager::Instance()->UnloadStage();
}

// ---- the stage ----

namespace {
// Returns the stage number of this battle in Table_InGameStage. In the tower, many floors have the same stage number.
int GetStageNoInTable(const BattleSetup& setup) {
  // The rift uses the row of stage 1 whatever stage number the setup has.
  if (setup.stageType == StageType::Dungeon_Rift) return 1;
  if (setup.stageType != StageType::Dungeon_InfinityTower) return setup.stageNo;
  return Table_InGameStage::Instance()->GetInfinityTowerStageIndex(setup.stageNo);
}

// Returns the row of this stage. If the row is missing, returns the row of the nearest stage in the chapter.
const InGameStageInfoData* FindNearestStageRow(int chapter, int stageNo) {
  const Table_InGameStage& table = *Table_InGameStage::Instance();
  const InGameStageInfoData* row = table.GetInGameStageInfoData(chapter, stageNo);
  // Looks one step further in both directions each time, the lower stage first. If stage 7 is
  // missing, it tries 6, 8, 5, 9 and so on. Two stages of a chapter are at most the stage count
  // minus 1 apart, so the loop reaches all of them. The result is null if no row was found.
  for (int distance = 1; !row && distance < Function::GetStageCount(); ++distance) {
    row = table.GetInGameStageInfoData(chapter, stageNo - distance);
    if (!row) row = table.GetInGameStageInfoData(chapter, stageNo + distance);
  }
  return row;
}
}  // namespace

void InGameStageManager::LoadStage(const BattleSetup& setup, const std::function<void()>& onInitialized) {
  // Only one stage may exist at a time, because the rest of the battle reaches it through
  // InGameStage::Instance().
  UnloadStage();
  BattleSetup adjustedSetup = setup;
  const bool isNormal = setup.stageType == StageType::Normal;
  if (isNormal) {
    // In a chapter with 10 stages, 0 becomes 1 and 12 becomes 10. The player's selection is set to
    // the corrected number too.
    adjustedSetup.stageNo = std::clamp(setup.stageNo, 1, Function::GetStageCount());
    UserDataManager::SetSelectedStageNo(adjustedSetup.stageNo);
  } else {
    // Dungeons have no chapters. The number of their stage type takes the place of the chapter in
    // the table.
    adjustedSetup.chapterNo = int(setup.stageType);
  }
  // Only the search for the row uses the converted number. In the tower, adjustedSetup.stageNo
  // remains the floor.
  const InGameStageInfoData* stageRow = FindNearestStageRow(adjustedSetup.chapterNo, GetStageNoInTable(adjustedSetup));
  const Template* stageTemplate = Template::Load(
      "templates/stages/" + (isNormal ? fmt::format("chapter{:03}", adjustedSetup.chapterNo) : Name(setup.stageType)));
  // Both are checked before anything is created, so a failed start leaves no half-built stage
  // behind.
  if (!stageRow || !stageTemplate)
    return LogError("there is no battle {}-{}", adjustedSetup.chapterNo, adjustedSetup.stageNo);
  stageObject_ = stageTemplate->CreateObject(Owner());
  // The templates repeat when a chapter has more stages than the list has entries. With 3
  // templates, stage 4 gets index 3 % 3 = 0, the same light as stage 1. The light is created under
  // the stage object.
  if (isNormal && !lightingTemplates.empty())
    if (const std::string& lightTemplate =
            lightingTemplates[size_t(adjustedSetup.stageNo - 1) % lightingTemplates.size()];
        !lightTemplate.empty())
      CreateObject("templates/stages/places/" + lightTemplate, *stageObject_);
  // Creating the object has made the instance available, so the stage template must contain an
  // InGameStage. The waves come from the same row as the stage here.
  InGameStage::Instance()->Begin(adjustedSetup, stageRow, stageRow, onInitialized);
}

// Does nothing if no stage is loaded, so LoadStage can call it each time. The stage's Clear must
// run before Destroy, while the controllers still exist.
void InGameStageManager::UnloadStage() {
  if (!stageObject_) return;
  if (InGameStage* stage = stageObject_->Get<InGameStage>()) stage->Clear();
  stageObject_->Destroy();
}

// ---- pools ----

void InGameCharacterManager::Initialize() { pool_.SetParent(Owner().AddChild("Heroes")); }

CharacterController* InGameCharacterManager::Generate(CharacterType characterType, int step, Vec2 position) {
  // The template of a hero type is loaded when the first hero of this type is needed. The
  // insertion succeeds only once for each type, and Clear doesn't empty the set, so a type is
  // never added to the pool twice.
  const bool isFirstOfType = loadedHeroTypes_.insert(characterType).second;
  const CharacterType poolKey = characterType;
  if (isFirstOfType) pool_.Add(poolKey, Template::Load("templates/heroes/" + Name(characterType)));
  return pool_.Generate(poolKey, characterType, step, position);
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
  const MonsterData* tableRow =
      Table_Monster::Instance()->GetMonsterData(stage.WaveSourceStage->Chapter, stage.WaveSourceStage->StageNo, no);
  // Works on a copy, because StrengthenMonster changes the values for this battle and the table
  // must keep its own. A monster without a row gets default values, but still its number.
  MonsterData monster = tableRow ? *tableRow : MonsterData();
  monster.No = no;
  stage.StrengthenMonster(monster);
  return monster;
}

void InGameExpManager::Initialize() {
  Object& orbParent = Owner().AddChild("Experience");
  orbPool_.SetParent(orbParent);
  boxPool_.SetParent(orbParent);
  // The sizes in orbSizesByExp decide which orbs can be generated. A size that is missing from the
  // list has no template in the pool.
  for (const ExpData& orbData : orbSizesByExp)
    orbPool_.Add(orbData.ExpType, Template::Load("templates/pickups/exp-" + Name(orbData.ExpType)));
  for (const HiddenBoxData& box : Table_Skill::Instance()->HiddenBox)
    boxPool_.Add(box.ID, Template::Load("templates/pickups/" + box.ID));
}

ExprienceObject* InGameExpManager::Generate(Vec2 position, float exp) {
  ExpType orbSize = ExpType::Small;
  // Takes the last size whose limit isn't above the experience, so the list must be sorted by
  // rising Exp. For 12, the limits 3 and 10 are reached but 40 isn't, which gives Large. Exactly 3
  // gives Medium. The orb still receives the full 12.
  for (size_t i = 1; i < orbSizesByExp.size() && orbSizesByExp[i].Exp <= exp; ++i) orbSize = orbSizesByExp[i].ExpType;
  return orbPool_.Generate(orbSize, position, exp);
}

BoxObject* InGameExpManager::GenerateBox(const std::string& boxID, Vec2 position, bool showsClearEffectOnLanding) {
  // The first boxID selects the pool, and the second goes to the box itself.
  return boxPool_.Generate(boxID, position, boxID, showsClearEffectOnLanding);
}

void InGameDropItemManager::Initialize() {
  Object& dropParent = Owner().AddChild("Drops");
  ingredientPool_.SetParent(dropParent);
  recipePool_.SetParent(dropParent);
  currencyPool_.SetParent(dropParent);
  ingredientPool_.Add(Template::Load("templates/pickups/ingredient"));
  recipePool_.Add(Template::Load("templates/pickups/recipe"));
  currencyPool_.Add(Template::Load("templates/pickups/currency"));
}

IngredientObject* InGameDropItemManager::GenerateIngredient(Vec2 position, CurrencyType ingredient, int count) {
  // All pieces are passed to one object, so a count of 5 creates one pickup and not five.
  return ingredientPool_.Generate(position, ingredient, count);
}
RecipeObject* InGameDropItemManager::GenerateRecipe(Vec2 position, CurrencyType recipe) {
  return recipePool_.Generate(position, recipe);
}
CurrencyObject* InGameDropItemManager::GenerateCurrency(Vec2 position, CurrencyType type, const BigInteger& value) {
  return currencyPool_.Generate(position, type, value);
}

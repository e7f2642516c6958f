/*
 * Draws the card of a stage from the stage tables and the player's progress. The picture collects
 * the monsters of all waves and divides them into one boss and a row of ordinary monsters. The
 * card adds the signs for locked and cleared stages and pauses the picture of a locked one.
 */
#include "ui/screens/stages/stage_card.h"

#include <algorithm>

#include "engine/view/clip.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "ui/kit/cards/chapter_skin.h"

COMPONENT(UIPopup_StageList_ListItem_StageInfo)
COMPONENT(UIPopup_StageList_ListItem)

// ---- the picture ----

namespace {
// Returns the monsters that appear in the waves of the stage.
std::vector<const MonsterData*> GetStageMonsters(int chapter, int stage) {
  std::vector<const MonsterData*> monsters;
  if (const InGameStageInfoData* stageRow = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage))
    for (const auto& [spawnSecond, wave] :
         Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(stageRow->SpawnIndex()))
      for (const InGameStageSpawnInfoData* spawn : wave)
        if (const MonsterData* monster = Table_Monster::Instance()->GetMonsterData(chapter, stage, spawn->No))
          AddIfMissing(monsters, monster);
  // The order no longer depends on the waves. It also decides which boss is shown: the one with
  // the highest No.
  std::ranges::sort(monsters, {}, &MonsterData::No);
  return monsters;
}
}  // namespace

void UIPopup_StageList_ListItem_StageInfo::Show(int chapter, int stage) {
  ApplyChapterSkins(Owner(), chapter);
  const auto showMonster = [](FigureImage& figure, MonsterType type) {
    // Hides the figure if there is no monster, so that a reused picture keeps nothing from the
    // stage shown before.
    figure.Owner().SetActive(type != MonsterType::None);
    if (type != MonsterType::None) figure.SetArt("figure/" + Name(type));
  };
  MonsterType boss = MonsterType::None;  // if the stage has several bosses, the last one of them
  std::vector<MonsterType> ordinaryMonsters;
  for (const MonsterData* monster : GetStageMonsters(chapter, stage)) {
    if (GetMonsterRole(monster->No) == MonsterRole::Boss) boss = monster->MonsterType;
    // Monsters with different numbers can share a type, so duplicates are removed again here.
    // Monsters with other roles aren't shown.
    if (GetMonsterRole(monster->No) == MonsterRole::Ordinary) AddIfMissing(ordinaryMonsters, monster->MonsterType);
  }
  showMonster(*tr_BossParent, boss);
  // With three figures and two types, the third figure is hidden. Types beyond the number of
  // figures are left out.
  for (size_t i = 0; i < img_Monsters.size(); ++i)
    showMonster(img_Monsters[i], i < ordinaryMonsters.size() ? ordinaryMonsters[i] : MonsterType::None);
}

void UIPopup_StageList_ListItem_StageInfo::SetAnimationsPaused(bool arePaused) {
  // Hidden clip players are included, so the result doesn't depend on which figures are visible at
  // the moment.
  for (ClipPlayer* clipPlayer : Owner().GetAllInTree<ClipPlayer>(includeHidden)) clipPlayer->SetEnabled(!arePaused);
}

// ---- the card ----

void UIPopup_StageList_ListItem::Show(int chapter, int stage) {
  const bool isOpen = UserDataManager::IsOpenStage(chapter, stage);
  stage_ = stage;
  StagePicture->Show(chapter, stage);
  StagePicture->SetAnimationsPaused(!isOpen);
  go_Lock->SetActive(!isOpen);
  const bool isCleared = isOpen && UserDataManager::IsClearStage(chapter, stage);
  constexpr int fullWallHealthPercent = 100;
  // A best wall health of 100 gives the perfect sign, 99 the normal one. Since a perfect stage
  // must also be cleared, the two signs never appear together.
  const bool isPerfect = isCleared && StageRewards::GetBestWallHealthPercent(chapter, stage) >= fullWallHealthPercent;
  go_NormalClear->SetActive(isCleared && !isPerfect);
  go_PerfectClear->SetActive(isPerfect);
}

void UIPopup_StageList_ListItem::ScaleByDistanceFromCenter(float cardWidths) {
  // The card in the center has scale 1, a card half a width away 0.9. From one width on, the scale
  // stays at 0.8.
  tr_Content->SetScale(1 - 0.2f * std::min(cardWidths, 1.f));
}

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
// Returns the monsters that appear in the stage's waves. The stage's own list has more, which only the tower and the
// rift use.
std::vector<const MonsterData*> GetMonstersOfWaves(int chapter, int stage) {
  std::vector<const MonsterData*> monsters;
  if (const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage))
    for (const auto& [second, wave] :
         Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(row->SpawnIndex()))
      for (const InGameStageSpawnInfoData* entry : wave)
        if (const MonsterData* monster = Table_Monster::Instance()->GetMonsterData(chapter, stage, entry->No))
          AddIfMissing(monsters, monster);
  std::ranges::sort(monsters, {}, &MonsterData::No);
  return monsters;
}
}  // namespace

void UIPopup_StageList_ListItem_StageInfo::Show(int chapter, int stage) {
  ApplyChapterSkins(Owner(), chapter);
  const auto showMonster = [](FigureImage& figure, MonsterType type) {
    figure.Owner().SetActive(type != MonsterType::None);
    if (type != MonsterType::None) figure.SetFigure("figure/" + Name(type));
  };
  MonsterType boss = MonsterType::None;  // the last boss, if there are several
  std::vector<MonsterType> ordinaryMonsters;
  for (const MonsterData* monster : GetMonstersOfWaves(chapter, stage)) {
    if (GetMonsterRole(monster->No) == MonsterRole::Boss) boss = monster->MonsterType;
    if (GetMonsterRole(monster->No) == MonsterRole::Ordinary) AddIfMissing(ordinaryMonsters, monster->MonsterType);
  }
  showMonster(*tr_BossParent, boss);
  for (size_t i = 0; i < img_Monsters.size(); ++i)
    showMonster(img_Monsters[i], i < ordinaryMonsters.size() ? ordinaryMonsters[i] : MonsterType::None);
}

void UIPopup_StageList_ListItem_StageInfo::SetFrozen(bool isFrozen) {
  for (ClipPlayer* player : Owner().GetAllInTree<ClipPlayer>(true)) player->SetEnabled(!isFrozen);
}

// ---- the card ----

void UIPopup_StageList_ListItem::Show(int chapter, int stage) {
  const bool isOpen = UserDataManager::IsOpenStage(chapter, stage);
  stage_ = stage;
  StagePicture->Show(chapter, stage);
  StagePicture->SetFrozen(!isOpen);
  go_Lock->SetActive(!isOpen);
  const bool isClear = isOpen && UserDataManager::IsClearStage(chapter, stage);
  const bool isPerfect = isClear && StageRewards::GetClearProgress(chapter, stage) >= 100;
  go_NormalClear->SetActive(isClear && !isPerfect);
  go_PerfectClear->SetActive(isPerfect);
}

void UIPopup_StageList_ListItem::SetDistance(float distance) {
  tr_Content->SetScale(1 - 0.2f * std::min(distance, 1.f));
}

/*
 * Draws the card of a stage: a picture of its chapter and monsters, and marks for locked, cleared
 * and perfectly cleared. UIPopup_StageList_ListItem::Show passes chapter and stage on to the
 * picture and freezes it while the stage is locked. SetDistance only scales the content.
 */
#include "ui/popups/stages/stage_card.h"

#include <algorithm>

#include "engine/view/clip.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/monster.h"
#include "ui/kit/cards/chapter_look.h"

COMPONENT(UIPopup_StageList_ListItem_StageInfo)
COMPONENT(UIPopup_StageList_ListItem)

// ---- the picture ----

void UIPopup_StageList_ListItem_StageInfo::Show(int chapter, int stage) {
  SetChapter(Owner(), chapter);
  const Table_Monster& table = *Table_Monster::Instance();
  const auto show = [](FigureImage& figure, MonsterType type) {
    figure.Owner().SetActive(type != MonsterType::None);
    if (type != MonsterType::None) figure.SetFigure("figure/" + Name(type));
  };
  const MonsterData* boss = table.GetMonsterData(chapter, stage, MonsterNumber::LastBoss);
  // A stage without a last boss shows its middle boss, and without either the figure is hidden.
  if (!boss) boss = table.GetMonsterData(chapter, stage, MonsterNumber::MidBoss);
  show(*tr_BossParent, boss ? boss->MonsterType : MonsterType::None);

  std::vector<MonsterType> others;
  if (const Table_Monster::Set* set = table.GetMonsterData(chapter, stage))
    for (const auto& [no, monster] : *set)
      if (RoleOf(no) == MonsterRole::Ordinary) AddNew(others, monster->MonsterType);
  // Walks over the pictures, not the monsters: spare pictures are hidden, and kinds beyond the
  // last picture are left out.
  for (size_t i = 0; i < img_Monsters.size(); ++i)
    show(img_Monsters[i], i < others.size() ? others[i] : MonsterType::None);
}

void UIPopup_StageList_ListItem_StageInfo::SetFrozen(bool isFrozen) {
  for (ClipPlayer* player : Owner().All<ClipPlayer>(true)) player->SetEnabled(!isFrozen);
}

// ---- the card ----

void UIPopup_StageList_ListItem::Show(int chapter, int stage) {
  const bool isOpen = UserDataManager::IsOpenStage(chapter, stage);
  stage_ = stage;
  Place->Show(chapter, stage);
  Place->SetFrozen(!isOpen);
  go_Lock->SetActive(!isOpen);
  const bool isClear = isOpen && UserDataManager::IsClearStage(chapter, stage);
  // Each state needs the one before it, so at most one mark shows. A cleared stage at 80 gets the
  // normal mark, one at 100 the perfect one, and a locked stage neither.
  const bool isPerfect = isClear && StageGains::ClearProgress(chapter, stage) >= 100;
  go_NormalClear->SetActive(isClear && !isPerfect);
  go_PerfectClear->SetActive(isPerfect);
}

void UIPopup_StageList_ListItem::SetDistance(float distance) {
  // The card shrinks as the distance grows to 1 and then stays at 0.8; at 0.5 the scale is 0.9.
  // The distance should not be negative, or the card would grow beyond its size.
  tr_Content->SetScale(1 - 0.2f * std::min(distance, 1.f));
}

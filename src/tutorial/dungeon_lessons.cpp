// What lies behind the old shelf: dungeons, the tower, and the rift.
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "tables/dungeon.h"
#include "tutorial/conditions.h"
#include "tutorial/lessons.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/infinity_tower.h"
#include "ui/screens/dungeons/spicy_rift.h"

using enum TutorialType;

namespace {
bool IsUnlocked(StageType dungeon) { return Table_Dungeon::Instance()->IsOpenDungen(dungeon, 1); }

// The one that is shown first.
StageType FirstDungeon() {
  // The order of the list decides. If gold is locked but stone and ingredient are open, the result
  // is Dungeon_Stone.
  for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone, StageType::Dungeon_Ingredient})
    if (IsUnlocked(dungeon)) return dungeon;
  return StageType::Normal;
}

// To the page, and through an entry into its popup: from then on it counts as taught. Without a button there, too.
template <class Popup>
Routine GoInto(TutorialRunner& lesson, StageType dungeon) {
  lesson.Log();
  // The wait for the page comes first, because the entry is looked up on that page afterwards.
  co_await lesson.HighlightUntil(MenuButton(MenuType::Dungeon), 1, IsOn<MenuType::Dungeon>);
  UIOutGame_MenuPage_Dungeon_Item* entry = UIOutGame_MenuPage_Dungeon::Instance()->GetDungeon_Item(dungeon);
  if (entry) entry->Refresh();
  co_await RealSeconds(0.5f);
  // The button is tested only after the refresh and the half second. If there is no entry or its
  // button is hidden, the second highlight is skipped, as it would wait for a popup that the
  // player can't open from here.
  if (entry && entry->Button().IsShown()) {
    lesson.Log();
    co_await lesson.HighlightUntil(&entry->Button(), 2, IsOpen<Popup>);
    lesson.Log();
  }
  lesson.SetDone();
}

Routine EnterDungeon(TutorialRunner& lesson) {
  co_await GoInto<UIPopup_Dungeon>(lesson, FirstDungeon());
  // Null if GoInto skipped the entry or the popup is already gone again. The lesson then ends
  // without its third step.
  UIPopup_Dungeon* popup = UIPopup_Dungeon::Instance();
  if (!popup) co_return;
  lesson.Log();
  co_await lesson.HighlightUntilTapped(popup->ButtonEnter(), 3);
}

// ---- the rift ----

bool HasStone() {
  const UIPopup_SpicyRift* popup = UIPopup_SpicyRift::Instance();
  // A missing popup also counts as fulfilled. Otherwise the wait in EnterRift would go on after
  // the player has closed the popup without choosing a stone.
  return !popup || popup->SelectedStone > 0;
}

Routine EnterRift(TutorialRunner& lesson) {
  co_await GoInto<UIPopup_SpicyRift>(lesson, StageType::Dungeon_Rift);
  UIPopup_SpicyRift* popup = UIPopup_SpicyRift::Instance();
  if (!popup) co_return;
  const std::vector<UIRiftStone*> stones = popup->Owner().All<UIRiftStone>();
  // Without a stone in the popup, its middle object is highlighted instead, so the front of an
  // empty list is never read.
  co_await lesson.HighlightUntil(stones.empty() ? &popup->MideObject() : &stones.front()->Owner(), 3, HasStone);
  lesson.Log();
  // HasStone is also true when the popup is gone, so the end of the wait doesn't prove that a
  // stone was chosen. The popup is checked and fetched again, because the pointer from before the
  // wait may be out of date.
  if (!UIPopup_SpicyRift::GetActive()) co_return;
  lesson.Log();
  co_await lesson.HighlightUntilTapped(UIPopup_SpicyRift::Instance()->ButtonEnter(), 4);
}

// ---- the tower ----

bool IsClimbing() {
  const UIPopup_InfinityTower* popup = UIPopup_InfinityTower::Instance();
  // As with the rift, a closed popup ends the wait, so the lesson can't hang on a button that is
  // gone.
  return !popup || popup->IsEntering();
}

Routine ClimbTower(TutorialRunner& lesson) {
  co_await GoInto<UIPopup_InfinityTower>(lesson, StageType::Dungeon_InfinityTower);
  UIPopup_InfinityTower* popup = UIPopup_InfinityTower::Instance();
  if (!popup) co_return;
  co_await lesson.HighlightUntil(&popup->Button_Enter_Currency(), 3, IsClimbing);
  lesson.Log();
}
}  // namespace

// ---- the moments ----

void CheckTutorial_OpenDungeon() {
  // Normal stands for "none unlocked" here. EnterDungeon asks for the first dungeon again when it
  // runs.
  if (!IsTutorialDone(Tutorial_Dungeon) && FirstDungeon() != StageType::Normal)
    StartTutorial(Tutorial_Dungeon, EnterDungeon);
}

// Only while a week runs, and with a stone.
void CheckTutorial_OpenRift() {
  // IsInstance must stay before the week check, which reads the manager's state through Instance.
  if (!IsTutorialDone(Tutorial_Rift) && IsUnlocked(StageType::Dungeon_Rift) && RankDataManager::IsInstance() &&
      RankDataManager::Instance()->currentState.weekState == 1 &&
      !UserDataManager::UserRiftData.RiftStoneDataDictionary.empty())
    StartTutorial(Tutorial_Rift, EnterRift);
}

void CheckTutorial_OpenInfinityTower() {
  if (!IsTutorialDone(Tutorial_InfinityTower) && IsUnlocked(StageType::Dungeon_InfinityTower))
    StartTutorial(Tutorial_InfinityTower, ClimbTower);
}

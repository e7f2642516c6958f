// The tutorials for dungeons, the tower and the rift.
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "tables/dungeon.h"
#include "tutorial/conditions.h"
#include "tutorial/tutorial_checks.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/infinity_tower.h"
#include "ui/screens/dungeons/spicy_rift.h"

using enum TutorialType;

namespace {
bool IsUnlocked(StageType dungeon) { return Table_Dungeon::Instance()->IsOpenDungen(dungeon, 1); }

// Returns the first unlocked dungeon, or Normal if all dungeons are locked.
StageType GetFirstUnlockedDungeon() {
  // Tried in this order, so an open gold dungeon wins over the other two. Normal isn't in the list
  // and can therefore serve as the result for "none".
  for (const StageType dungeon : {StageType::Dungeon_Gold, StageType::Dungeon_Stone, StageType::Dungeon_Ingredient})
    if (IsUnlocked(dungeon)) return dungeon;
  return StageType::Normal;
}

// Leads the player to the dungeon page, and then to the dungeon's popup.
template <class Popup>
Routine GuidePlayerToDungeonAndSaveAsDone(TutorialRunner& tutorial, StageType dungeon) {
  // Shared by the three tutorials below. It shows the guide texts 1 and 2, so the callers go on
  // with text 3.
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Dungeon), GuideText(1), IsOnPage<MenuType::Dungeon>);
  UIOutGame_MenuPage_Dungeon_Item* dungeonItem = UIOutGame_MenuPage_Dungeon::Instance()->GetDungeon_Item(dungeon);
  // The item is refreshed first and gets half a second before its button is tested, so the test
  // sees the refreshed state.
  if (dungeonItem) dungeonItem->Refresh();
  co_await RealSeconds(0.5f);
  // If the item is missing or its button is hidden, the popup can't be opened from here, and
  // waiting for it would block the tutorial. The step is skipped and the tutorial still counts as
  // done.
  if (dungeonItem && dungeonItem->Button().IsShown()) {
    tutorial.LogProgress();
    co_await tutorial.HighlightUntil(&dungeonItem->Button(), GuideText(2), IsOpen<Popup>);
    tutorial.LogProgress();
  }
  // Saved before the caller's last steps. A player who leaves the popup during text 3 or 4 isn't
  // led through the tutorial again, because the checks below test IsTutorialDone.
  tutorial.SaveAsDone();
}

Routine RunDungeonTutorial(TutorialRunner& tutorial) {
  co_await GuidePlayerToDungeonAndSaveAsDone<UIPopup_Dungeon>(tutorial, GetFirstUnlockedDungeon());
  UIPopup_Dungeon* popup = UIPopup_Dungeon::Instance();
  // The popup is missing if the helper skipped its second step, so there is no enter button to
  // highlight.
  if (!popup) co_return;
  tutorial.LogProgress();
  co_await tutorial.HighlightButtonAndWaitForTap(popup->ButtonEnter(), GuideText(3));
}

// ---- the rift ----

bool IsStoneSelected() {
  const UIPopup_SpicyRift* popup = UIPopup_SpicyRift::Instance();
  // True also without a popup, so that closing it ends the wait in RunRiftTutorial. While it is
  // open, a SelectedStone of 0 or less means that the player must still choose.
  return !popup || popup->SelectedStone > 0;
}

Routine RunRiftTutorial(TutorialRunner& tutorial) {
  co_await GuidePlayerToDungeonAndSaveAsDone<UIPopup_SpicyRift>(tutorial, StageType::Dungeon_Rift);
  UIPopup_SpicyRift* popup = UIPopup_SpicyRift::Instance();
  if (!popup) co_return;
  const std::vector<UIRiftStone*> stones = popup->Owner().GetAllInTree<UIRiftStone>();
  // The player may own stones while the popup shows none. The highlight then falls back to the
  // popup's middle object.
  Object* stoneOrCenter = stones.empty() ? &popup->MideObject() : &stones.front()->Owner();
  co_await tutorial.HighlightUntil(stoneOrCenter, GuideText(3), IsStoneSelected);
  tutorial.LogProgress();
  // The wait above ends either with a selected stone or with a closed popup. Only an active popup
  // leads to text 4, and it is fetched anew because `popup` may no longer be valid after the wait.
  if (!UIPopup_SpicyRift::GetActive()) co_return;
  tutorial.LogProgress();
  co_await tutorial.HighlightButtonAndWaitForTap(UIPopup_SpicyRift::Instance()->ButtonEnter(), GuideText(4));
}

// ---- the tower ----

bool IsEnteringTower() {
  const UIPopup_InfinityTower* popup = UIPopup_InfinityTower::Instance();
  // A closed popup counts as entering, too. Without this, the highlight would wait for an
  // animation that can no longer start.
  return !popup || popup->IsEntryAnimationPlaying();
}

Routine RunTowerTutorial(TutorialRunner& tutorial) {
  co_await GuidePlayerToDungeonAndSaveAsDone<UIPopup_InfinityTower>(tutorial, StageType::Dungeon_InfinityTower);
  UIPopup_InfinityTower* popup = UIPopup_InfinityTower::Instance();
  if (!popup) co_return;
  co_await tutorial.HighlightUntil(&popup->Button_Enter_Currency(), GuideText(3), IsEnteringTower);
  tutorial.LogProgress();
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_OpenDungeon() {
  // Without this check for Normal, the tutorial would lead the player to the dungeon page with no
  // dungeon to open.
  if (!IsTutorialDone(Tutorial_Dungeon) && GetFirstUnlockedDungeon() != StageType::Normal)
    StartTutorial(Tutorial_Dungeon, RunDungeonTutorial);
}

// To enter the rift, the player needs a rift stone, and a rift week must be running.
void CheckTutorial_OpenRift() {
  // The manager may not exist yet. IsInstance is tested first, and without a manager no week
  // counts as running.
  const bool isRiftWeek =
      RankDataManager::IsInstance() && RankDataManager::Instance()->currentState.weekState == RiftWeekState::Running;
  const bool hasRiftStone = !UserDataManager::UserRiftData.RiftStoneDataDictionary.empty();
  if (!IsTutorialDone(Tutorial_Rift) && IsUnlocked(StageType::Dungeon_Rift) && isRiftWeek && hasRiftStone)
    StartTutorial(Tutorial_Rift, RunRiftTutorial);
}

void CheckTutorial_OpenInfinityTower() {
  // Unlike the rift, the tower needs nothing but its unlock, so no week or item is tested.
  if (!IsTutorialDone(Tutorial_InfinityTower) && IsUnlocked(StageType::Dungeon_InfinityTower))
    StartTutorial(Tutorial_InfinityTower, RunTowerTutorial);
}

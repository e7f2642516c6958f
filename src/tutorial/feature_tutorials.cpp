// The tutorials for features that are locked when a new player starts.
#include "playerdata/owned/quest_data.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "tutorial/conditions.h"
#include "tutorial/tutorial_checks.h"
#include "ui/screens/goals/attendance.h"
#include "ui/screens/heroes/talent_page.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/shop.h"
#include "ui/screens/stages/chapter_select.h"
#include "ui/screens/stages/stage_select.h"

using enum TutorialType;

namespace {
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }

// Returns null when the main page lacks the button. Callers can pass that on to HighlightUntil,
// which treats a missing widget like one that has vanished and ends the tutorial after about a
// second.
Object* MainPageButton(MainPageButtonKind kind) {
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(kind);
  return button ? &button->Owner() : nullptr;
}

// ---- daily attendance ----

Routine RunAttendanceTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MainPageButton(MainPageButtonKind::Attendance), GuideText(1),
                                   IsOpen<UIPopup_Attendance>);
  // The tutorial counts as done once the popup is open, whether or not the player claims anything
  // there. If it stops earlier, it stays unsaved and can start again.
  tutorial.SaveAsDone();
}

// ---- talents ----

bool HasDamageTalent() { return UserDataManager::GetTalentLv(TalentUpgradeType::Damage) > 0; }

Routine RunTalentTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Talent), GuideText(1), IsOnPage<MenuType::Talent>);
  // The slots are looked up only now because the talent page has to be on first. If no slot is for
  // damage, the pointer stays null and the next highlight ends the tutorial.
  Object* upgradeButton = nullptr;
  const Object& talentPage = UIOutGame_MenuPage_Talent::Instance()->Owner();
  for (const UIItem_TalentUpgradeSlot* slot : talentPage.GetAllInTree<UIItem_TalentUpgradeSlot>(includeHidden))
    if (slot->TalentUpgradeType == TalentUpgradeType::Damage) upgradeButton = slot->Owner().Find("Upgrade");
  tutorial.LogProgress();
  // The condition asks for the saved talent level, not for a tap. A tap that doesn't raise the
  // level from 0 therefore keeps the highlight in place.
  co_await tutorial.HighlightUntil(upgradeButton, GuideText(2), HasDamageTalent);
  tutorial.LogProgress();
  tutorial.SaveAsDone();
  TutorialManager::Instance()->DelayNextTutorialCheck();
}

// ---- sweeping ----

// Returns the last stage that the player can sweep in the selected chapter, or 0.
int FindLastSweepableStage() {
  constexpr int fullHealthPercent = 100;
  // The search goes from the last stage down, so the first match is the highest one. With 100
  // percent on stages 1 to 3 and 60 percent on stage 4, it returns 3. Stage numbers begin at 1,
  // which leaves 0 free for "none".
  for (int stage = Function::GetStageCount(); stage > 0; --stage) {
    const int bestWallHealthPercent =
        StageRewards::GetBestWallHealthPercent(UserDataManager::SelectedChapterNo(), stage);
    if (bestWallHealthPercent >= fullHealthPercent) return stage;
  }
  return 0;
}

// Scrolls the list of stages back to the selected stage.
void ShowSelectedStageInPopup() {
  // As a cleanup this can run after the player has closed the popup, so it fetches the popup again
  // and accepts null.
  UIPopup_StageSelect* stagePopup = UIPopup_StageSelect::Instance();
  if (!stagePopup) return;
  stagePopup->RefreshEnergy();
  stagePopup->MoveToStage(UserDataManager::SelectedStageNo());
}

Routine RunSweepTutorial(TutorialRunner& tutorial) {
  // The popup can disappear while the tutorial waits, so it is kept in a handle that can be tested
  // afterwards.
  const Handle<UIPopup_StageSelect> stagePopup = UIPopup_StageSelect::Instance();
  // Registered before the list is scrolled, so that it also covers a tutorial that stops halfway.
  tutorial.AddCleanup(ShowSelectedStageInPopup);
  tutorial.LogProgress();
  stagePopup->RefreshEnergy();  // shows that the sweep of the tutorial is free
  stagePopup->MoveToStage(FindLastSweepableStage());
  co_await tutorial.ShowTextUntilTapped(GuideText(1));
  // Without the popup there is no sweep button to highlight. The tutorial leaves without being
  // saved, so it can be offered again.
  if (!stagePopup) co_return;
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(&stagePopup->SweepButton(), GuideText(2), IsOpen<UIPopup_RewardReceived>);
  tutorial.LogProgress();
  tutorial.SaveAsDone();
}

// ---- new chapters ----

bool IsChapterInfoOpen() {
  const UIPopup_ChapterSelect* chapters = UIPopup_ChapterSelect::Instance();
  // Also true when the list of chapters is gone. The tutorial waits for this condition, and a
  // player who closes the list would otherwise leave it waiting for an info popup that can't open.
  return !chapters || chapters->ActiveInfoPopup();
}

Routine RunChapterTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MainPageButton(MainPageButtonKind::Chapter), GuideText(1),
                                   IsOpen<UIPopup_ChapterSelect>);
  // Finding the list of chapters is what counts. The steps after this are extra help, and leaving
  // them early doesn't bring the tutorial back.
  tutorial.SaveAsDone();
  // The highlight has to go before the wait below: a highlighted widget that is out of sight for
  // more than a second ends the tutorial.
  tutorial.ClearHighlightAndSetOverlay(TutorialOverlay::None);
  co_await Until(IsClosed<UIPopup_ChapterSelect_New>);  // opens in front of the list of chapters
  constexpr int secondChapter = 2;
  const UIPopup_ChapterSelect* chapterPopup = UIPopup_ChapterSelect::Instance();
  UIPopup_ChapterSelect_Item* chapterItem = chapterPopup ? chapterPopup->GetChapterItem(secondChapter) : nullptr;
  if (!chapterItem) co_return;
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(&chapterItem->Owner(), GuideText(2), IsChapterInfoOpen);
  // Tells apart the two ways in which the last wait can end. Info() is needed only if the list is
  // still open.
  if (UIPopup_ChapterSelect::GetActive())
    co_await tutorial.HighlightButtonAndWaitForTap(UIPopup_ChapterSelect::Instance()->Info().Button_Enable(),
                                                   noGuideText);
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_OpenSpecialItem() {
  const bool areItemsUnlocked = UserDataManager::Level() >= Config().Item_OpenLevel;
  if (IsTutorialDone(Tutorial_SpecialItem) || !areItemsUnlocked) return;
  // This feature has no guided steps, so reaching the level is enough to save it as done. The shop
  // pages are refreshed after the save.
  UserDataManager::AddClearTutorial(Tutorial_SpecialItem);
  for (UIOutGame_Shop_Page* page : UIOutGame_MenuPage_Shop::Instance()->Owner().GetAllInTree<UIOutGame_Shop_Page>())
    page->Refresh();
}

void CheckTutorial_OpenAttendance() {
  const bool isAttendanceUnlocked = UserDataManager::Level() >= Config().Attendance_OpenLevel;
  if (IsTutorialDone(Tutorial_Attendance) || !IsOnPage<MenuType::Main>() || !isAttendanceUnlocked) return;
  const bool hasClaimedFirstDay = UserDataManager::UserAttendanceData.IsReceivedDay(1);
  // The guide is for players who haven't claimed day 1. For the others the tutorial is saved as
  // done without being shown, and the locks are refreshed at once.
  if (!hasClaimedFirstDay) return StartTutorial(Tutorial_Attendance, RunAttendanceTutorial);
  UserDataManager::AddClearTutorial(Tutorial_Attendance);
  RefreshUnlockedFeatures();
}

void CheckTutorial_Talent() {
  const bool areTalentsUnlocked = UserDataManager::Level() >= Config().Talent_OpenLevel;
  if (IsTutorialDone(Tutorial_Talent) || !areTalentsUnlocked) return;
  // A damage talent above level 0 shows that the player already knows the page, so the steps are
  // skipped.
  if (!HasDamageTalent()) return StartTutorial(Tutorial_Talent, RunTalentTutorial);
  UserDataManager::AddClearTutorial(Tutorial_Talent);
  RefreshUnlockedFeatures();
}

void CheckTutorial_StageSweep() {
  if (!IsTutorialDone(Tutorial_StageSweep) && IsOnPage<MenuType::Main>() && FindLastSweepableStage() > 0)
    StartTutorial(Tutorial_StageSweep, RunSweepTutorial);
}

void CheckTutorial_OpenChapter() {
  if (!IsOnPage<MenuType::Main>()) return;
  const bool isTutorialDone = IsTutorialDone(Tutorial_ChapterOpen);
  const bool isChapter2New = UserDataManager::IsNewOpenChapter(2);
  const bool isAnyChapterNew = UserDataManager::IsNewOpenChapter();
  const bool isChapter1Cleared = UserDataManager::IsClearStage(1, Function::GetStageCount());
  // The cases exclude each other, and their order decides. If chapter 2 is new, the second case
  // isn't reached even when the tutorial is done, so the popup isn't opened from here. Another new
  // chapter, such as 3, opens it directly.
  if (isChapter2New) {
    if (!isTutorialDone) StartTutorial(Tutorial_ChapterOpen, RunChapterTutorial);
  } else if (isAnyChapterNew) {
    UIPopup_ChapterSelect::Open();
  } else if (!isTutorialDone && isChapter1Cleared) {
    // Nothing is new and the last stage of chapter 1 is cleared, so the guide to chapter 2 has no
    // use any more.
    UserDataManager::AddClearTutorial(Tutorial_ChapterOpen);
    RefreshUnlockedFeatures();
  }
}

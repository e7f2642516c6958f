// What opens as the player gets on.
#include "playerdata/owned/quest_data.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "tutorial/conditions.h"
#include "tutorial/lessons.h"
#include "ui/screens/goals/attendance.h"
#include "ui/screens/heroes/talent.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/shop.h"
#include "ui/screens/stages/chapter_select.h"
#include "ui/screens/stages/stage_select.h"

using enum TutorialType;

namespace {
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }

// The result is null when the main page has no such button. HighlightUntil takes null as well: the
// lesson then ends itself after about a second instead of waiting for a tap that can't come.
Object* MainButton(MainButtonKind kind) {
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(kind);
  return button ? &button->Owner() : nullptr;
}

// ---- the daily gift ----

Routine Attendance(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MainButton(MainButtonKind::Attendance), 1, IsOpen<UIPopup_Attendance>);
  // Opening the popup is enough; the lesson doesn't wait until the gift is taken. If it ends
  // before this line, nothing is saved and the manager is asked to look again.
  lesson.SetDone();
}

// ---- talents ----

bool HasTalent() { return UserDataManager::GetTalentLv(TalentUpgradeType::Damage) > 0; }

Routine Talent(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MenuButton(MenuType::Talent), 1, IsOn<MenuType::Talent>);
  // The slots are searched after the wait, when the talent page is on. Without a damage slot this
  // stays null, and the next highlight runs out.
  Object* upgrade = nullptr;
  for (const UIItem_TalentUpgradeSlot* found :
       UIOutGame_MenuPage_Talent::Instance()->Owner().All<UIItem_TalentUpgradeSlot>(true))
    if (found->TalentUpgradeType == TalentUpgradeType::Damage) upgrade = found->Owner().Find("Upgrade");
  lesson.Log();
  co_await lesson.HighlightUntil(upgrade, 2, HasTalent);
  lesson.Log();
  lesson.SetDone();
  TutorialManager::Instance()->DelayNext();
}

// ---- sweeping ----

int SweepableStage() {  // the last one of the chapter, or 0
  // Counting down makes the first hit the highest stage. If stages 1 to 4 have 100 and stage 5 has
  // 80, the answer is 4. Stages start at 1, so 0 is free to mean none.
  for (int stage = Function::StageCount(); stage > 0; --stage)
    if (StageRewards::ClearProgress(UserDataManager::SelectedChapterNo(), stage) >= 100) return stage;
  return 0;
}

void ReturnToStage() {  // where he fights next
  // The popup may be closed by the time the lesson ends, so it is looked up anew.
  UIPopup_StageSelect* stages = UIPopup_StageSelect::Instance();
  if (!stages) return;
  stages->RefreshEnergy();
  stages->MoveToStage(UserDataManager::SelectedStageNo());
}

Routine Sweep(TutorialRunner& lesson) {
  const Handle<UIPopup_StageSelect> stages = UIPopup_StageSelect::Instance();
  // Handed over before the list moves, so that an early end puts it back, too.
  lesson.GiveBack(ReturnToStage);
  lesson.Log();
  stages->RefreshEnergy();  // this one is free
  stages->MoveToStage(SweepableStage());
  co_await lesson.ShowTextUntilTapped(1);
  // The popup can be closed while the text is up. Leaving here skips SetDone, so the lesson counts
  // as not yet given.
  if (!stages) co_return;
  lesson.Log();
  co_await lesson.HighlightUntil(&stages->SweepButton(), 2, IsOpen<UIPopup_RewardReceived>);
  lesson.Log();
  lesson.SetDone();
}

// ---- another branch ----

bool HasChapterInfo() {
  const UIPopup_ChapterSelect* chapters = UIPopup_ChapterSelect::Instance();
  // A closed list counts as yes; otherwise the wait would go on with nothing left to tap.
  return !chapters || chapters->ActiveInfoPopup();
}

Routine OpenBranch(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MainButton(MainButtonKind::Chapter), 1, IsOpen<UIPopup_ChapterSelect>);
  // Saved this early, the lesson doesn't come again if the player leaves during the steps below.
  lesson.SetDone();
  // With nothing highlighted, the wait for the next popup has no time limit.
  lesson.SetOverlay(TutorialVeil::None);
  co_await Until(IsClosed<UIPopup_ChapterSelect_New>);  // it leads there, too
  const UIPopup_ChapterSelect* chapters = UIPopup_ChapterSelect::Instance();
  UIPopup_ChapterSelect_Item* card = chapters ? chapters->GetChapterItem(2) : nullptr;
  if (!card) co_return;
  lesson.Log();
  co_await lesson.HighlightUntil(&card->Owner(), 2, HasChapterInfo);
  // The wait above ends with the info open or with the list closed, and only the first leaves a
  // button to point at.
  if (UIPopup_ChapterSelect::GetActive())
    co_await lesson.HighlightUntilTapped(UIPopup_ChapterSelect::Instance()->Info().Button_Enable(), 0);
}
}  // namespace

// ---- the moments ----

void CheckTutorial_OpenSpecialItem() {
  if (IsTutorialDone(Tutorial_SpecialItem) || UserDataManager::Level() < Config().Item_OpenLevel) return;
  // No steps are shown for this one. It is saved first and the shop pages are refreshed after
  // that.
  UserDataManager::AddClearTutorial(Tutorial_SpecialItem);
  for (UIOutGame_Shop_Page* page : UIOutGame_MenuPage_Shop::Instance()->Owner().All<UIOutGame_Shop_Page>())
    page->Refresh();
}

void CheckTutorial_OpenAttendance() {
  if (IsTutorialDone(Tutorial_Attendance) || !IsOn<MenuType::Main>() ||
      UserDataManager::Level() < Config().Attendance_OpenLevel)
    return;
  // Whoever has the gift of day 1 already needs no lesson, so it is just marked as done.
  if (!UserDataManager::UserAttendanceData.IsReceivedDay(1)) return StartTutorial(Tutorial_Attendance, Attendance);
  UserDataManager::AddClearTutorial(Tutorial_Attendance);
  RefreshWhatIsOpen();
}

void CheckTutorial_Talent() {
  if (IsTutorialDone(Tutorial_Talent) || UserDataManager::Level() < Config().Talent_OpenLevel) return;
  if (!HasTalent()) return StartTutorial(Tutorial_Talent, Talent);
  UserDataManager::AddClearTutorial(Tutorial_Talent);
  RefreshWhatIsOpen();
}

void CheckTutorial_StageSweep() {
  if (!IsTutorialDone(Tutorial_StageSweep) && IsOn<MenuType::Main>() && SweepableStage() > 0)
    StartTutorial(Tutorial_StageSweep, Sweep);
}

void CheckTutorial_OpenChapter() {
  if (!IsOn<MenuType::Main>()) return;
  // Chapter 2 has to be asked about before new chapters in general, or its lesson would give way
  // to the plain popup. Once the lesson is done, a new chapter 2 opens nothing from here.
  if (UserDataManager::IsNewOpenChapter(2)) {
    if (!IsTutorialDone(Tutorial_ChapterOpen)) StartTutorial(Tutorial_ChapterOpen, OpenBranch);
  } else if (UserDataManager::IsNewOpenChapter()) {
    UIPopup_ChapterSelect::Open();
  } else if (!IsTutorialDone(Tutorial_ChapterOpen) && UserDataManager::IsClearStage(1, Function::StageCount())) {
    UserDataManager::AddClearTutorial(Tutorial_ChapterOpen);
    RefreshWhatIsOpen();
  }
}

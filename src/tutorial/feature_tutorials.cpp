// The tutorials for features that the player unlocks later.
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

Object* MainButton(MainButtonKind kind) {
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(kind);
  return button ? &button->Owner() : nullptr;
}

// ---- daily attendance ----

Routine RunAttendanceTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MainButton(MainButtonKind::Attendance), 1, IsOpen<UIPopup_Attendance>);
  tutorial.SetDone();
}

// ---- talents ----

bool HasDamageTalent() { return UserDataManager::GetTalentLv(TalentUpgradeType::Damage) > 0; }

Routine RunTalentTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Talent), 1, IsOn<MenuType::Talent>);
  Object* upgrade = nullptr;
  for (const UIItem_TalentUpgradeSlot* slot :
       UIOutGame_MenuPage_Talent::Instance()->Owner().GetAllInTree<UIItem_TalentUpgradeSlot>(true))
    if (slot->TalentUpgradeType == TalentUpgradeType::Damage) upgrade = slot->Owner().Find("Upgrade");
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(upgrade, 2, HasDamageTalent);
  tutorial.LogStep();
  tutorial.SetDone();
  TutorialManager::Instance()->DelayNext();
}

// ---- sweeping ----

int FindSweepableStage() {  // the last stage of the chapter that can be swept, or 0
  for (int stage = Function::GetStageCount(); stage > 0; --stage)
    if (StageRewards::GetClearProgress(UserDataManager::SelectedChapterNo(), stage) >= 100) return stage;
  return 0;
}

void ShowSelectedStage() {  // the stage that the player fights next
  UIPopup_StageSelect* stages = UIPopup_StageSelect::Instance();
  if (!stages) return;
  stages->RefreshEnergy();
  stages->MoveToStage(UserDataManager::SelectedStageNo());
}

Routine RunSweepTutorial(TutorialRunner& tutorial) {
  const Handle<UIPopup_StageSelect> stages = UIPopup_StageSelect::Instance();
  tutorial.AddCleanup(ShowSelectedStage);
  tutorial.LogStep();
  stages->RefreshEnergy();  // this sweep is free
  stages->MoveToStage(FindSweepableStage());
  co_await tutorial.ShowTextUntilTapped(1);
  if (!stages) co_return;
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(&stages->SweepButton(), 2, IsOpen<UIPopup_RewardReceived>);
  tutorial.LogStep();
  tutorial.SetDone();
}

// ---- new restaurants ----

bool HasChapterInfo() {
  const UIPopup_ChapterSelect* chapters = UIPopup_ChapterSelect::Instance();
  return !chapters || chapters->ActiveInfoPopup();
}

Routine RunChapterTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MainButton(MainButtonKind::Chapter), 1, IsOpen<UIPopup_ChapterSelect>);
  tutorial.SetDone();
  tutorial.SetOverlay(TutorialOverlay::None);
  co_await Until(IsClosed<UIPopup_ChapterSelect_New>);  // this popup also leads to UIPopup_ChapterSelect
  const UIPopup_ChapterSelect* chapters = UIPopup_ChapterSelect::Instance();
  UIPopup_ChapterSelect_Item* card = chapters ? chapters->GetChapterItem(2) : nullptr;
  if (!card) co_return;
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(&card->Owner(), 2, HasChapterInfo);
  if (UIPopup_ChapterSelect::GetActive())
    co_await tutorial.HighlightUntilTapped(UIPopup_ChapterSelect::Instance()->Info().Button_Enable(), 0);
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_OpenSpecialItem() {
  if (IsTutorialDone(Tutorial_SpecialItem) || UserDataManager::Level() < Config().Item_OpenLevel) return;
  UserDataManager::AddClearTutorial(Tutorial_SpecialItem);
  for (UIOutGame_Shop_Page* page : UIOutGame_MenuPage_Shop::Instance()->Owner().GetAllInTree<UIOutGame_Shop_Page>())
    page->Refresh();
}

void CheckTutorial_OpenAttendance() {
  if (IsTutorialDone(Tutorial_Attendance) || !IsOn<MenuType::Main>() ||
      UserDataManager::Level() < Config().Attendance_OpenLevel)
    return;
  if (!UserDataManager::UserAttendanceData.IsReceivedDay(1))
    return StartTutorial(Tutorial_Attendance, RunAttendanceTutorial);
  UserDataManager::AddClearTutorial(Tutorial_Attendance);
  RefreshUnlockedFeatures();
}

void CheckTutorial_Talent() {
  if (IsTutorialDone(Tutorial_Talent) || UserDataManager::Level() < Config().Talent_OpenLevel) return;
  if (!HasDamageTalent()) return StartTutorial(Tutorial_Talent, RunTalentTutorial);
  UserDataManager::AddClearTutorial(Tutorial_Talent);
  RefreshUnlockedFeatures();
}

void CheckTutorial_StageSweep() {
  if (!IsTutorialDone(Tutorial_StageSweep) && IsOn<MenuType::Main>() && FindSweepableStage() > 0)
    StartTutorial(Tutorial_StageSweep, RunSweepTutorial);
}

void CheckTutorial_OpenChapter() {
  if (!IsOn<MenuType::Main>()) return;
  if (UserDataManager::IsNewOpenChapter(2)) {
    if (!IsTutorialDone(Tutorial_ChapterOpen)) StartTutorial(Tutorial_ChapterOpen, RunChapterTutorial);
  } else if (UserDataManager::IsNewOpenChapter()) {
    UIPopup_ChapterSelect::Open();
  } else if (!IsTutorialDone(Tutorial_ChapterOpen) && UserDataManager::IsClearStage(1, Function::GetStageCount())) {
    UserDataManager::AddClearTutorial(Tutorial_ChapterOpen);
    RefreshUnlockedFeatures();
  }
}

/*
 * Runs the bar and the pages of the main menu. UIOutGame collects the controllers below it once
 * and passes Initialize, OnEnter and OnExit on to them, and the navigator passes enter and exit on
 * to its pages and buttons. A tap on a button goes through UIOutGame::SetMenu to OnFocusMenu,
 * which stores the new page type and then tells all pages and buttons. Each of them compares that
 * type with its own menuType to decide whether it is shown or selected. Badges are worked out
 * again when the player enters, when a page is opened and when player data changes.
 */
#include "ui/screens/home/menu.h"

#include <algorithm>
#include <climits>

#include "engine/view/tween.h"
#include "engine/world/template.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/stage_number.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/error_shake.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/home/status.h"

COMPONENT(UIOutGame_MenuButton)
COMPONENT(UIOutGame_NavigatorController)
COMPONENT(UIOutGame)

// ---- pages ----

void IUIOutGame_MenuPage::SetPage(::MenuType focusedMenu) {
  // The page hides itself here if another page was opened, so the navigator must call SetPage on
  // all pages, not just on the new one.
  Owner().SetActive(focusedMenu == menuType);
  RefreshNoti();
}

void IUIOutGame_MenuPage::RefreshNoti() {
  // The button is null if the bar has none for this type, and then there is no badge to update.
  if (UIOutGame_MenuButton* button = UIOutGame_NavigatorController::Instance()->GetMenuButton(menuType))
    button->RefreshNoti();
}

// ---- buttons ----

void UIOutGame_MenuButton::OnEnter() {
  // The lock comes first because RefreshNoti reads it: a locked button shows no badge, whatever
  // the player could do on its page.
  RefreshLock();
  RefreshNoti();
  const auto refreshOn = [this](Signal<>& signal) {
    // The subscriptions last until OnExit clears them. Each OnEnter therefore needs an OnExit
    // before the next one, or a signal would refresh the badge more than once.
    activeSubscriptions_.push_back(signal.Listen([this] { RefreshNoti(); }));
  };
  // Each case listens to the data that HasMenuBadge reads for the same page. A new badge rule
  // needs its signal here, or the badge stays old until the page is opened or the player enters
  // again.
  switch (menuType) {
    case ::MenuType::Collection:
      refreshOn(PlayerDataChanged(PlayerTopic::Heroes));
      refreshOn(PlayerDataChanged(PlayerTopic::Deck));
      refreshOn(PlayerDataChanged(PlayerTopic::Relics));
      // The badge means that the player can pay for an upgrade of a hero.
      refreshOn(UserResourceManager::OnRefreshResource(CurrencyType::None));
      break;
    case ::MenuType::Dungeon:
      refreshOn(UserResourceManager::OnRefreshResource(CurrencyType::None));  // dungeon battles cost currencies
      if (RankDataManager::IsInstance()) refreshOn(RankDataManager::Instance()->riftStateUpdateNotification);
      break;
    // The shop falls through because its badge depends on tickets and other currencies too, as
    // that of the talents does.
    case ::MenuType::Shop: refreshOn(PlayerDataChanged(PlayerTopic::SpecialRecruit)); [[fallthrough]];
    case ::MenuType::Talent: refreshOn(UserResourceManager::OnRefreshResource(CurrencyType::None)); break;
    case ::MenuType::Main:
    case ::MenuType::Rift: break;
  }
}

void UIOutGame_MenuButton::OnFocus(bool skipAnimation) {
  // Process(1) puts the tween straight into its end state, so the start page appears with its
  // button already selected.
  for (Tween* tween : Owner().GetAllInTree<Tween>()) skipAnimation ? tween->Process(1) : tween->Play();
  go_Selected->SetActive(true);
}

void UIOutGame_MenuButton::OnRelease() {
  // Stop comes before Process(0), since a tween that is still playing would move the button away
  // from its start state again.
  for (Tween* tween : Owner().GetAllInTree<Tween>()) tween->Stop(), tween->Process(0);
  go_Selected->SetActive(false);
}

void UIOutGame_MenuButton::OnClick_Button() { UIOutGame::Instance()->SetMenu(menuType); }

void UIOutGame_MenuButton::OnClick_Lock() {
  PlayErrorShake(*go_LockSign);
  ShowToast(GetUnlockConditionText());
}

// Returns a text that says which stage or level unlocks the page.
std::string UIOutGame_MenuButton::GetUnlockConditionText() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  if (menuType == ::MenuType::Dungeon) {
    constexpr int firstLevel = 1;
    const auto getUnlockStage = [](StageType dungeon) {
      const TableDungeonData* dungeonData = Table_Dungeon::Instance()->GetTableDungeonData(dungeon, firstLevel);
      // A dungeon without data counts as INT_MAX, so it is chosen only if none of the four has
      // data. The text then falls through to the last return.
      return dungeonData ? Function::GetStageLevel(dungeonData->UnlockChapterNo, dungeonData->UnlockStageNo) : INT_MAX;
    };
    using enum StageType;
    // Picks the dungeon that unlocks at the earliest stage, because one open dungeon is enough to
    // use the page. If two share a stage, the one listed first wins.
    const StageType firstDungeon =
        std::ranges::min({Dungeon_Gold, Dungeon_Ingredient, Dungeon_Stone, Dungeon_InfinityTower}, {}, getUnlockStage);
    const TableDungeonData* dungeonData = Table_Dungeon::Instance()->GetTableDungeonData(firstDungeon, firstLevel);
    // Names the stage only while it is still ahead of the player. If the condition is already met,
    // only the tutorial is outstanding, and the last text is used.
    if (dungeonData && !Table_Dungeon::Instance()->IsOpenDungeonCondition(firstDungeon, firstLevel))
      return FormatText(Translate("Desc_Dungeon_Lock"), dungeonData->UnlockChapterNo, dungeonData->UnlockStageNo);
  } else {
    const int unlockLevel = menuType == ::MenuType::Talent ? config.Talent_OpenLevel : config.Shop_OpenLevel;
    // With an unlock level of 5, a player at level 4 reads that level 5 is needed, and a player at
    // level 5 gets the last text.
    if (UserDataManager::Level() < unlockLevel) return FormatText(Translate("Desc_Menu_Lock"), unlockLevel);
  }
  return Translate("Desc_Menu_Soon");  // a tutorial will unlock the page soon
}

void UIOutGame_MenuButton::RefreshNoti() { go_Noti->SetActive(!go_Lock->IsActive() && HasMenuBadge(menuType)); }

void UIOutGame_MenuButton::RefreshLock() {
  // A button is unlocked as soon as one of the tutorials about its page has started.
  static const std::vector<std::pair<::MenuType, TutorialType>> unlockingTutorials = {
      {::MenuType::Shop, TutorialType::Tutorial_RecruitHero},
      {::MenuType::Shop, TutorialType::Tutorial_RecruitHero_Special},
      {::MenuType::Collection, TutorialType::Tutorial_UpgradeHero},
      {::MenuType::Collection, TutorialType::Tutorial_HeroEquip},
      {::MenuType::Dungeon, TutorialType::Tutorial_Dungeon},
      {::MenuType::Dungeon, TutorialType::Tutorial_Rift},
      {::MenuType::Dungeon, TutorialType::Tutorial_InfinityTower},
      {::MenuType::Talent, TutorialType::Tutorial_Talent}};
  bool isUnlocked = menuType == ::MenuType::Main;
  // One match is enough and nothing sets the flag back, so the shop opens with either of its two
  // tutorials. A tutorial that is still running counts as well, because the player has to reach
  // the page during it. Call RefreshNoti after a change of the lock, since this method leaves the
  // badge alone.
  for (const auto& [page, tutorial] : unlockingTutorials) {
    const bool hasTutorialStarted =
        UserDataManager::IsClearTutorial(tutorial) || Session::Current().CurrentTutorial == tutorial;
    if (page == menuType && hasTutorialStarted) isUnlocked = true;
  }
  go_Lock->SetActive(!isUnlocked);
}

// ---- navigator ----

void UIOutGame_NavigatorController::Initialize() {
  UIController::Initialize();
  Object& pages = *Owner().Find("Pages");
  // These names must match both the layout files and the class names. Rift is left out because it
  // has no page.
  for (const char* page : {"Shop", "Collection", "Main", "Talent", "Dungeon"}) {
    const std::string name = std::string("UIOutGame_MenuPage_") + page;
    Object& pageObject = CreateObject("layouts/pages/" + name, pages);
    pageObject.SetName(name);
    if (IUIOutGame_MenuPage* menuPage = pageObject.Get<IUIOutGame_MenuPage>()) pages_.push_back(menuPage);
  }
  buttons_ = Owner().GetAllInTree<UIOutGame_MenuButton>(includeHidden);
  // Pages are initialized last, when all pages exist and buttons_ is filled, so a page can already
  // find its button through GetMenuButton.
  for (IUIOutGame_MenuPage* page : pages_) page->Initialize();
}

void UIOutGame_NavigatorController::OnEnter() {
  for (IUIOutGame_MenuPage* page : pages_) page->OnEnter();
  for (UIOutGame_MenuButton* button : buttons_) button->OnEnter();
  // Comes after the loops because it calls SetPage and OnFocus on pages and buttons that must have
  // entered already.
  ShowStartPage();
}

void UIOutGame_NavigatorController::OnExit() {
  for (IUIOutGame_MenuPage* page : pages_) page->OnExit();
  for (UIOutGame_MenuButton* button : buttons_) button->OnExit();
}

// Shows the main page. After a battle in a dungeon, shows the dungeon page and the popup of this dungeon instead.
void UIOutGame_NavigatorController::ShowStartPage() {
  const Session& session = Session::Current();
  constexpr bool skipAnimation = true;
  // A battle in Dungeon_Gold leads back to the dungeon page, while a battle in a Normal stage, or
  // any step other than InGame, leads to the main page.
  const bool comesFromDungeon = session.PrevGameStep == GameStep::InGame && session.LastStageType != StageType::Normal;
  if (!comesFromDungeon) return OnFocusMenu(MenuType::Main, skipAnimation);
  OnFocusMenu(MenuType::Dungeon, skipAnimation);
  OpenDungeonPopup(session.LastStageType, session.LastStageNo);
}

void UIOutGame_NavigatorController::OnFocusMenu(MenuType menuType, bool skipAnimation) {
  // Opening the current page again keeps the toast and the waiting popup, but still refreshes the
  // pages, the buttons and the status bar.
  const bool changesPage = menuType != currentMenuType_;
  if (changesPage) {
    UIPopup_GeneralNotify* toast = UIPopup_GeneralNotify::Instance();
    if (toast && toast->WasVisibleLongEnoughToRead()) toast->Close();
    popupOpeningRoutine_.Stop();  // OpenPopupUnlessTutorialStarts was called on the previous page
  }
  // Must be stored before SetStatus, which asks CurrentMenuType whether the shop is open.
  currentMenuType_ = menuType;
  UIOutGame_Status::Instance()->SetStatus();
  for (IUIOutGame_MenuPage* page : pages_) page->SetPage(menuType);
  for (UIOutGame_MenuButton* button : buttons_)
    button->menuType == menuType ? button->OnFocus(skipAnimation) : button->OnRelease();
  constexpr bool onStart = false;
  if (!Session::Current().IsLoading) GameCallbacks::Get().CheckOnEnterOutGamePage(onStart);
  SoundManager::Instance()->SetMuteSound();
}

void UIOutGame_NavigatorController::OpenPopupUnlessTutorialStarts(std::function<void()> openPopup) {
  // While one call is waiting, further calls are dropped together with their openPopup, so a
  // double tap can't open two popups.
  if (!popupOpeningRoutine_.IsRunning())
    popupOpeningRoutine_ = Start(WaitForTutorialsAndOpenPopup(std::move(openPopup)));
}

Routine UIOutGame_NavigatorController::WaitForTutorialsAndOpenPopup(std::function<void()> openPopup) {
  // Both values are taken before the next calls, which can let a tutorial or popup open. For
  // example, if no popup was open before and one is open after the wait, openPopup isn't called.
  const TutorialType previousTutorial = Session::Current().CurrentTutorial;
  const int previousPopupCount = OpenPopupCount();
  UserDataManager::UserResourceData.SyncDelayedCurrency();
  GameCallbacks::Get().SkipTutorialDelay();
  co_await EndOfFrame();  // the level-up popup may still open in this frame
  co_await Until([] { return !GameCallbacks::Get().MayTutorialStart(); });
  const bool hasTutorialStarted = Session::Current().CurrentTutorial != previousTutorial;
  const bool hasPopupOpened = OpenPopupCount() != previousPopupCount;
  if (!hasTutorialStarted && !hasPopupOpened) openPopup();
}

UIOutGame_MenuButton* UIOutGame_NavigatorController::GetMenuButton(MenuType menuType) const {
  for (UIOutGame_MenuButton* button : buttons_)
    if (button->menuType == menuType) return button;
  return nullptr;
}

// ---- the root ----

void UIOutGame::OnLoad() {
  UIRoot::OnLoad();
  // Hidden controllers are included because they need Initialize too, even if they are shown much
  // later.
  controllers_ = Owner().GetAllInTree<IUIController>(includeHidden);
  for (IUIController* controller : controllers_) controller->Initialize();
  Owner().SetActive(false);
  SoundManager::isMainPage = [] {
    // The instance is looked up on each call, so the answer is simply false while no menu exists.
    const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
    return menu && menu->CurrentMenuType() == MenuType::Main;
  };
}

void UIOutGame::OnEnter() {
  UIRoot::OnEnter();
  for (IUIController* controller : controllers_) controller->OnEnter();
}

void UIOutGame::OnExit() {
  UIRoot::OnExit();
  for (IUIController* controller : controllers_) controller->OnExit();
}

void UIOutGame::SetMenu(MenuType menuType) { UIOutGame_NavigatorController::Instance()->OnFocusMenu(menuType); }

void UIOutGame::SetActiveTouch(bool touch) {
  // Includes hidden canvases, so that one shown later follows the same setting.
  for (Canvas* canvas : Owner().GetAllInTree<Canvas>(includeHidden)) canvas->takesInput = touch;
}

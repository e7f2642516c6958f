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
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_changes.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/stage_number.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/refusal.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/home/status.h"

COMPONENT(UIOutGame_MenuButton)
COMPONENT(UIOutGame_NavigatorController)
COMPONENT(UIOutGame)

// ---- pages ----

void IUIOutGame_MenuPage::SetPage(::MenuType focused) {
  Owner().SetActive(focused == menuType);
  RefreshNoti();
}

void IUIOutGame_MenuPage::RefreshNoti() {
  if (UIOutGame_MenuButton* button = UIOutGame_NavigatorController::Instance()->GetMenuButton(menuType))
    button->RefreshNoti();
}

// ---- buttons ----

void UIOutGame_MenuButton::OnEnter() {
  RefreshLock();
  RefreshNoti();
  const auto hear = [this](Signal<>& signal) { heard_.push_back(signal.Listen([this] { RefreshNoti(); })); };
  switch (menuType) {
    case ::MenuType::Collection:
      hear(Changed(PlayerTopic::Heroes));
      hear(Changed(PlayerTopic::Deck));
      hear(Changed(PlayerTopic::Relics));
      hear(UserResourceManager::OnRefreshResource(CurrencyType::None));  // they pay for a hero's next level
      break;
    case ::MenuType::Dungeon:
      hear(UserResourceManager::OnRefreshResource(CurrencyType::None));  // tickets, and what else opens them
      if (RankDataManager::IsInstance()) hear(RankDataManager::Instance()->riftStateUpdateNotification);
      break;
    case ::MenuType::Shop: hear(Changed(PlayerTopic::SpecialRecruit)); [[fallthrough]];
    case ::MenuType::Talent: hear(UserResourceManager::OnRefreshResource(CurrencyType::None)); break;
    case ::MenuType::Main:
    case ::MenuType::Rift: break;
  }
}

void UIOutGame_MenuButton::OnFocus(bool direct) {
  for (Tween* tween : Owner().All<Tween>()) direct ? tween->Process(1) : tween->Play();
  go_Selected->SetActive(true);
}

void UIOutGame_MenuButton::OnRelease() {
  for (Tween* tween : Owner().All<Tween>()) tween->Stop(), tween->Process(0);
  go_Selected->SetActive(false);
}

void UIOutGame_MenuButton::OnClick_Button() { UIOutGame::Instance()->SetMenu(menuType); }

void UIOutGame_MenuButton::OnClick_Lock() {
  PlayErrorShake(*go_LockSign);
  ShowToast(OpensWhen());
}

// What the player has to reach; the rest comes by itself. Heroes come with the shop's first bell.
std::string UIOutGame_MenuButton::OpensWhen() const {
  const Table_Language& texts = *Table_Language::Instance();
  const GameConfigManager& config = *GameConfigManager::Instance();
  if (menuType == ::MenuType::Dungeon) {
    const auto stage = [](StageType dungeon) {
      const TableDungeonData* row = Table_Dungeon::Instance()->GetTableDungeonData(dungeon, 1);
      return row ? Function::GetStageLevel(row->UnlockChapterNo, row->UnlockStageNo) : INT_MAX;
    };
    using enum StageType;
    const StageType first =
        std::ranges::min({Dungeon_Gold, Dungeon_Ingredient, Dungeon_Stone, Dungeon_InfinityTower}, {}, stage);
    const TableDungeonData* row = Table_Dungeon::Instance()->GetTableDungeonData(first, 1);
    if (row && !Table_Dungeon::Instance()->IsOpenDungeonCondition(first, 1))
      return FormatText(texts.GetLanguage("Desc_Dungeon_Lock"), row->UnlockChapterNo, row->UnlockStageNo);
  } else {
    const int level = menuType == ::MenuType::Talent ? config.Talent_OpenLevel : config.Shop_OpenLevel;
    if (UserDataManager::Level() < level) return FormatText(texts.GetLanguage("Desc_Menu_Lock"), level);
  }
  return texts.GetLanguage("Desc_Menu_Soon");
}

void UIOutGame_MenuButton::RefreshNoti() { go_Noti->SetActive(!go_Lock->IsActive() && HasMenuBadge(menuType)); }

void UIOutGame_MenuButton::RefreshLock() {
  // A page opens with the first lesson about it.
  static const std::vector<std::pair<::MenuType, TutorialType>> lessons = {
      {::MenuType::Shop, TutorialType::Tutorial_RecruitHero},
      {::MenuType::Shop, TutorialType::Tutorial_RecruitHero_Special},
      {::MenuType::Collection, TutorialType::Tutorial_UpgradeHero},
      {::MenuType::Collection, TutorialType::Tutorial_HeroEquip},
      {::MenuType::Dungeon, TutorialType::Tutorial_Dungeon},
      {::MenuType::Dungeon, TutorialType::Tutorial_Rift},
      {::MenuType::Dungeon, TutorialType::Tutorial_InfinityTower},
      {::MenuType::Talent, TutorialType::Tutorial_Talent}};
  bool isOpen = menuType == ::MenuType::Main;
  for (const auto& [menu, lesson] : lessons)
    isOpen |=
        menu == menuType && (UserDataManager::IsClearTutorial(lesson) || Session::Current().CurrentTutorial == lesson);
  go_Lock->SetActive(!isOpen);
}

// ---- navigator ----

void UIOutGame_NavigatorController::Initialize() {
  UIController::Initialize();
  Object& pages = *Owner().Find("Pages");
  for (const char* page : {"Shop", "Collection", "Main", "Talent", "Dungeon"}) {
    const std::string name = std::string("UIOutGame_MenuPage_") + page;
    Object& made = Make("layouts/pages/" + name, pages);
    made.SetName(name);
    if (IUIOutGame_MenuPage* found = made.Get<IUIOutGame_MenuPage>()) pages_.push_back(found);
  }
  buttons_ = Owner().All<UIOutGame_MenuButton>(true);
  for (IUIOutGame_MenuPage* page : pages_) page->Initialize();
}

void UIOutGame_NavigatorController::OnEnter() {
  for (IUIOutGame_MenuPage* page : pages_) page->OnEnter();
  for (UIOutGame_MenuButton* button : buttons_) button->OnEnter();
  FocusFirst();
}

void UIOutGame_NavigatorController::OnExit() {
  for (IUIOutGame_MenuPage* page : pages_) page->OnExit();
  for (UIOutGame_MenuButton* button : buttons_) button->OnExit();
}

// Who comes back from a dungeon finds its popup open.
void UIOutGame_NavigatorController::FocusFirst() {
  const Session& session = Session::Current();
  const bool fromDungeon = session.PrevGameStep == GameStep::InGame && session.LastStageType != StageType::Normal;
  if (!fromDungeon) return OnFocusMenu(MenuType::Main, true);
  OnFocusMenu(MenuType::Dungeon, true);
  OpenDungeon(session.LastStageType, session.LastStageNo);
}

void UIOutGame_NavigatorController::OnFocusMenu(MenuType menuType, bool direct) {
  if (menuType != current_) {  // a notice would cover the new page, and so would the popup for which he waited
    UIPopup_GeneralNotify* notice = UIPopup_GeneralNotify::Instance();
    if (notice && notice->WasRead()) notice->Close();
    opening_.Stop();
  }
  current_ = menuType;
  UIOutGame_Status::Instance()->SetStatus();
  for (IUIOutGame_MenuPage* page : pages_) page->SetPage(menuType);
  for (UIOutGame_MenuButton* button : buttons_)
    button->menuType == menuType ? button->OnFocus(direct) : button->OnRelease();
  if (!Session::Current().IsLoading) Hooks::Get().CheckOnEnterOutGamePage(false);
  SoundManager::Instance()->SetMuteSound();
}

void UIOutGame_NavigatorController::OpenWayToBattle(std::function<void()> open) {
  if (!opening_.IsRunning()) opening_ = Start(OpenAfterTutorialCheck(std::move(open)));
}

Routine UIOutGame_NavigatorController::OpenAfterTutorialCheck(std::function<void()> open) {
  const TutorialType before = Session::Current().CurrentTutorial;
  const int popups = OpenPopupCount();
  UserDataManager::UserResourceData.SyncDelayedCurrency();
  Hooks::Get().SkipTutorialDelay();
  co_await EndOfFrame();  // a new level may open
  co_await Until([] { return !Hooks::Get().MayTeachSoon(); });
  if (Session::Current().CurrentTutorial == before && OpenPopupCount() == popups) open();
}

UIOutGame_MenuButton* UIOutGame_NavigatorController::GetMenuButton(MenuType menuType) const {
  for (UIOutGame_MenuButton* button : buttons_)
    if (button->menuType == menuType) return button;
  return nullptr;
}

// ---- the root ----

void UIOutGame::OnLoad() {
  UIRoot::OnLoad();
  controllers_ = Owner().All<IUIController>(true);
  for (IUIController* controller : controllers_) controller->Initialize();
  Owner().SetActive(false);
  SoundManager::isMainPage = [] {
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
  for (Canvas* canvas : Owner().All<Canvas>(true)) canvas->takesInput = touch;
}

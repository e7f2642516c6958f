// The tutorials for recruiting heroes and for the team.
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "tables/game_config_manager.h"
#include "tutorial/conditions.h"
#include "tutorial/tutorial_checks.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/collection_lists.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/shop/audition_popup.h"
#include "ui/screens/shop/recruit_result.h"
#include "ui/screens/shop/shop.h"
#include "ui/screens/shop/shop_recruits.h"
#include "ui/screens/stages/stage_select.h"

using enum TutorialType;

namespace {
// The hero who comes with the first silver bell.
constexpr CharacterType firstRecruit = CharacterType::ElectricalScientist;

UIOutGame_MenuPage_Shop& Shop() { return *UIOutGame_MenuPage_Shop::Instance(); }

template <class Part>
Part* FindShopSection(ShopContent content) {
  for (const UIOutGame_Shop_Content* section : Shop().Owner().GetAllInTree<UIOutGame_Shop_Content>(true))
    if (section->content == content) return section->Owner().Get<Part>();
  return nullptr;
}

// ---- the silver bell ----

void RefreshShopItems() {
  for (ShopItem* item : Shop().Owner().GetAllInTree<ShopItem>()) item->Refresh();
  if (const UIPopup_HeroRecruitResult* result = UIPopup_HeroRecruitResult::Instance())
    for (ShopItem* item : result->Owner().GetAllInTree<ShopItem>(true)) item->Refresh();
}

// Runs after the tutorial has ended. So the back key works, and an offer for the new hero may open.
Routine LogWhenPopupsClosed() {
  co_await Until([] { return OpenPopupCount() == 0; });
  Analytics::LogDesignEvent("Tutorial:Tutorial_RecruitHero:04");
}

Routine RunRecruitTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
  Shop().OnFocus(ShopContent::SilverBell);
  RefreshShopItems();
  tutorial.AddCleanup(RefreshShopItems);  // the next recruit isn't free any more
  co_await RealSeconds(0.5f);
  tutorial.LogStep();
  UIItem_Shop_Gotcha* bell = FindShopSection<UIItem_Shop_Gotcha>(ShopContent::SilverBell);
  co_await tutorial.HighlightUntil(bell ? bell->Owner().Find("buy") : nullptr, 2, IsOpen<UIPopup_HeroRecruitResult>);
  tutorial.LogStep();
  tutorial.SetDone();
  TutorialManager::Instance()->Start(LogWhenPopupsClosed());
}

// ---- the team ----

Routine RunEquipTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Collection), 1, IsOn<MenuType::Collection>);
  UIPageController& pages = UIOutGame_MenuPage_Collection::Instance()->PageController();
  UIOutGame_Collection_Page_Hero* heroes = pages.GetPage<UIOutGame_Collection_Page_Hero>();
  if (heroes) pages.SetPage(heroes->PageNo);
  co_await RealSeconds(0.05f);
  UIItem_Slot_Hero* card = heroes ? heroes->GetSlot(firstRecruit) : nullptr;
  if (!card || UserDataManager::UserHeroData.IsEquip(firstRecruit)) co_return tutorial.SetDone();
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(&card->Owner(), 2, IsOpen<UIPopup_HeroInfo>);
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(&UIPopup_HeroInfo::Instance()->EquipButton(), 3, IsOpen<UIPopup_HeroChange>);
  tutorial.LogStep();
  UIPopup_HeroChange::Instance()->CloseButton().SetEnabled(false);
  tutorial.PointAt(UIPopup_HeroChange::Instance()->Owner().Find("Places"), 4);
  co_await Until(IsClosed<UIPopup_HeroChange>);
  UIPopup_HeroInfo::CloseIfOpen();
  tutorial.LogStep();
  tutorial.SetDone();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Main), 5, IsOn<MenuType::Main>);
  UIOutGame_MainButton* start = UIOutGame_MenuPage_Main::Instance()->Button(MainButtonKind::GameStart);
  co_await tutorial.HighlightUntil(start ? &start->Owner() : nullptr, 0, IsOpen<UIPopup_StageSelect>);
  tutorial.LogStep();
  co_await tutorial.HighlightUntilTapped(UIPopup_StageSelect::Instance()->StartButton(), 6);
}

// ---- the audition ----

bool CanCloseAudition() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  return !popup || popup->CloseButton().IsActive();
}
bool IsNameShown() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  return popup && popup->NamePlate().IsActive();
}
bool IsNewHeroShown() {
  return UIPopup_NewHeroInfo_Normal::GetActive() || UIPopup_NewHeroInfo_Rare::GetActive() ||
         UIPopup_NewHeroInfo_Epic::GetActive() || UIPopup_NewHeroInfo_Legend::GetActive();
}

Routine RunSpecialRecruitTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
  UIItem_Shop_HeroRecruitList_Special* stage =
      FindShopSection<UIItem_Shop_HeroRecruitList_Special>(ShopContent::SpecialRecruit);
  if (stage) stage->Refresh(false);
  Shop().OnFocus(ShopContent::SpecialRecruit);
  co_await RealSeconds(0.5f);
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(stage ? &stage->RecruitButton() : nullptr, 2, IsOpen<UIPopup_HeroRecruit_Special>);
  tutorial.LogStep();
  co_await Until(CanCloseAudition);
  if (!UIPopup_HeroRecruit_Special::GetActive()) co_return;
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(&UIPopup_HeroRecruit_Special::Instance()->ButtonRecruit(), 3,
                                   [] { return !CanCloseAudition(); });
  tutorial.SetDone();
  tutorial.SetOverlay(TutorialOverlay::None);
  co_await Until([] { return IsNameShown() || CanCloseAudition(); });
  co_await RealSeconds(0.6f);  // a new hero is first introduced by a popup
  co_await Until([] { return !IsNewHeroShown(); });
  tutorial.LogStep();
  tutorial.ShowText(4);
  co_await Until([] { return !IsNameShown(); });
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_HeroRecruit() {
  if (!IsTutorialDone(Tutorial_RecruitHero) &&
      UserDataManager::Level() >= GameConfigManager::Instance()->Shop_OpenLevel)
    StartTutorial(Tutorial_RecruitHero, RunRecruitTutorial);
}

void CheckTutorial_HeroEquip() {
  if (!IsTutorialDone(Tutorial_HeroEquip) && IsTutorialDone(Tutorial_RecruitHero) &&
      !IsTutorialDone(Tutorial_UpgradeHero))
    StartTutorial(Tutorial_HeroEquip, RunEquipTutorial);
}

void CheckTutorial_HeroRecruit_Special() {
  if (!IsTutorialDone(Tutorial_RecruitHero_Special) &&
      UserDataManager::Level() >= GameConfigManager::Instance()->Shop_SpecialRecruit_OpenLevel)
    StartTutorial(Tutorial_RecruitHero_Special, RunSpecialRecruitTutorial);
}

// How heroes come, and how they join the team.
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "tables/game_config_manager.h"
#include "tutorial/conditions.h"
#include "tutorial/lessons.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/collection_lists.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/shop/audition.h"
#include "ui/screens/shop/recruit_result.h"
#include "ui/screens/shop/shop.h"
#include "ui/screens/shop/shop_recruits.h"
#include "ui/screens/stages/stage_select.h"

using enum TutorialType;

namespace {
constexpr CharacterType professor = CharacterType::ElectricalScientist;  // who comes when the first bell rings

UIOutGame_MenuPage_Shop& Shop() { return *UIOutGame_MenuPage_Shop::Instance(); }

// Takes the first section with this content. The result is null if there is none, or if that
// section has no such part, so callers check it before they use it.
template <class Part>
Part* Section(ShopContent content) {
  for (const UIOutGame_Shop_Content* section : Shop().Owner().All<UIOutGame_Shop_Content>(true))
    if (section->content == content) return section->Owner().Get<Part>();
  return nullptr;
}

// ---- the silver bell ----

void RefreshBells() {
  for (ShopItem* item : Shop().Owner().All<ShopItem>()) item->Refresh();
  // The result popup has shop items of its own, which the search through the shop page doesn't
  // reach.
  if (const UIPopup_HeroRecruitResult* result = UIPopup_HeroRecruitResult::Instance())
    for (ShopItem* item : result->Owner().All<ShopItem>(true)) item->Refresh();
}

// The lesson is over by then: the back key works, and who came may be offered help.
Routine LogWhenSeen() {
  co_await Until([] { return OpenPopupCount() == 0; });
  // The number is fixed because the lesson with its counter is gone by now. Recruit logs three
  // times, so 04 is the next step.
  Analytics::LogDesignEvent("Tutorial:Tutorial_RecruitHero:04");
}

Routine Recruit(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
  // The shop's page has to be on before it is told where to go, hence the wait above.
  Shop().OnFocus(ShopContent::SilverBell);
  RefreshBells();
  // The same refresh is needed twice: now, while the lesson is running, and again after the
  // session has dropped it.
  lesson.GiveBack(RefreshBells);  // the next one costs something
  co_await RealSeconds(0.5f);
  lesson.Log();
  UIItem_Shop_Gotcha* bell = Section<UIItem_Shop_Gotcha>(ShopContent::SilverBell);
  co_await lesson.HighlightUntil(bell ? bell->Owner().Find("buy") : nullptr, 2, IsOpen<UIPopup_HeroRecruitResult>);
  lesson.Log();
  // Saved only when the result is on the screen. This is also what lets the lesson about the team
  // begin, since its check asks for this one.
  lesson.SetDone();
  // Started on the manager, not on the lesson, because the lesson's object is destroyed as soon as
  // these steps are over.
  TutorialManager::Instance()->Start(LogWhenSeen());
}

// ---- the team ----

Routine Equip(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MenuButton(MenuType::Collection), 1, IsOn<MenuType::Collection>);
  UIPageController& pages = UIOutGame_MenuPage_Collection::Instance()->PageController();
  UIOutGame_Collection_Page_Hero* heroes = pages.GetPage<UIOutGame_Collection_Page_Hero>();
  // The collection has several pages, and the card can be lit only if the page of heroes is in
  // front. The short wait that follows comes before the card is looked up.
  if (heroes) pages.SetPage(heroes->PageNo);
  co_await RealSeconds(0.05f);
  UIItem_Slot_Hero* card = heroes ? heroes->GetSlot(professor) : nullptr;
  // Without a card there is nothing to show, and a hero who is in the team already needs no help.
  // Both cases are saved as done, so that the lesson doesn't start over and over.
  if (!card || UserDataManager::UserHeroData.IsEquip(professor)) co_return lesson.SetDone();
  lesson.Log();
  co_await lesson.HighlightUntil(&card->Owner(), 2, IsOpen<UIPopup_HeroInfo>);
  lesson.Log();
  co_await lesson.HighlightUntil(&UIPopup_HeroInfo::Instance()->EquipButton(), 3, IsOpen<UIPopup_HeroChange>);
  lesson.Log();
  // The wait below ends when this popup closes. With the close button off, the player can't use it
  // to skip the choice of a place.
  UIPopup_HeroChange::Instance()->CloseButton().SetEnabled(false);
  // Point puts up the hand without the dark veil or a focus, which leaves the whole group of
  // places in view.
  lesson.Point(UIPopup_HeroChange::Instance()->Owner().Find("Places"), 4);
  co_await Until(IsClosed<UIPopup_HeroChange>);
  UIPopup_HeroInfo::CloseIfOpen();
  lesson.Log();
  // The hero has been dealt with, so the lesson is saved here. The way to the first fight that
  // follows is a bonus and may be broken off.
  lesson.SetDone();
  co_await lesson.HighlightUntil(MenuButton(MenuType::Main), 5, IsOn<MenuType::Main>);
  UIOutGame_MainButton* start = UIOutGame_MenuPage_Main::Instance()->Button(MainButtonKind::GameStart);
  co_await lesson.HighlightUntil(start ? &start->Owner() : nullptr, 0, IsOpen<UIPopup_StageSelect>);
  lesson.Log();
  // The stage popup exists here because the wait above ends only once it is open.
  co_await lesson.HighlightUntilTapped(UIPopup_StageSelect::Instance()->StartButton(), 6);
}

// ---- the audition ----

bool CanCloseAudition() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  // True for a popup that is gone, so that waits for this end in that case, too. Whoever needs the
  // popup afterwards has to check for it.
  return !popup || popup->CloseButton().IsActive();
}
bool IsNameShown() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  // False for a popup that is gone, which lets the last wait of the audition end when the player
  // closes it.
  return popup && popup->NamePlate().IsActive();
}
bool IsAnybodyNew() {
  return UIPopup_NewHeroInfo_Normal::GetActive() || UIPopup_NewHeroInfo_Rare::GetActive() ||
         UIPopup_NewHeroInfo_Epic::GetActive() || UIPopup_NewHeroInfo_Legend::GetActive();
}

Routine Audition(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.HighlightUntil(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
  UIItem_Shop_HeroRecruitList_Special* stage =
      Section<UIItem_Shop_HeroRecruitList_Special>(ShopContent::SpecialRecruit);
  if (stage) stage->Refresh(false);
  Shop().OnFocus(ShopContent::SpecialRecruit);
  co_await RealSeconds(0.5f);
  lesson.Log();
  co_await lesson.HighlightUntil(stage ? &stage->RecruitButton() : nullptr, 2, IsOpen<UIPopup_HeroRecruit_Special>);
  lesson.Log();
  co_await Until(CanCloseAudition);
  // The close button may have appeared or the popup may have been closed; only in the first case
  // can the steps go on. Nothing is saved in the second.
  if (!UIPopup_HeroRecruit_Special::GetActive()) co_return;
  lesson.Log();
  // There is no direct sign that the audition has begun. The close button going away stands for
  // it, and a closed popup doesn't, since that counts as closable.
  co_await lesson.HighlightUntil(&UIPopup_HeroRecruit_Special::Instance()->ButtonRecruit(), 3,
                                 [] { return !CanCloseAudition(); });
  lesson.SetDone();
  lesson.SetOverlay(TutorialVeil::None);
  // The second condition keeps the lesson from waiting for a name when the audition is over or its
  // popup is closed.
  co_await Until([] { return IsNameShown() || CanCloseAudition(); });
  // Without this pause the next check could run before the introduction has opened, find nobody
  // and put the text up too early.
  co_await RealSeconds(0.6f);  // a new hero introduces himself
  co_await Until([] { return !IsAnybodyNew(); });
  lesson.Log();
  lesson.ShowText(4);
  co_await Until([] { return !IsNameShown(); });
}
}  // namespace

// ---- the moments ----

void CheckTutorial_HeroRecruit() {
  if (!IsTutorialDone(Tutorial_RecruitHero) &&
      UserDataManager::Level() >= GameConfigManager::Instance()->Shop_OpenLevel)
    StartTutorial(Tutorial_RecruitHero, Recruit);
}

void CheckTutorial_HeroEquip() {
  // The order of the hero lessons is kept here: this one comes after the recruiting and is dropped
  // once the upgrade lesson is done.
  if (!IsTutorialDone(Tutorial_HeroEquip) && IsTutorialDone(Tutorial_RecruitHero) &&
      !IsTutorialDone(Tutorial_UpgradeHero))
    StartTutorial(Tutorial_HeroEquip, Equip);
}

void CheckTutorial_HeroRecruit_Special() {
  if (!IsTutorialDone(Tutorial_RecruitHero_Special) &&
      UserDataManager::Level() >= GameConfigManager::Instance()->Shop_SpecialRecruit_OpenLevel)
    StartTutorial(Tutorial_RecruitHero_Special, Audition);
}

// The tutorials that explain how to recruit heroes and how to put them into the team.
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
// The hero whom the player gets in the recruit tutorial.
constexpr CharacterType firstRecruit = CharacterType::ElectricalScientist;

UIOutGame_MenuPage_Shop& Shop() { return *UIOutGame_MenuPage_Shop::Instance(); }

// Returns the shop's section for `content`, or null.
template <class SectionComponent>
SectionComponent* FindShopSection(ShopContent content) {
  // Stops at the first section whose content matches. Null means that no section matches or that
  // the matching one lacks the requested component, and the callers below handle both in the same
  // way.
  for (const UIOutGame_Shop_Content* section : Shop().Owner().GetAllInTree<UIOutGame_Shop_Content>(includeHidden))
    if (section->content == content) return section->Owner().Get<SectionComponent>();
  return nullptr;
}

// ---- the silver bell ----

void RefreshShopItems() {
  for (ShopItem* item : Shop().Owner().GetAllInTree<ShopItem>()) item->Refresh();
  // The popup with the result is searched separately because its shop items aren't part of the
  // shop page. It is skipped while it doesn't exist.
  if (const UIPopup_HeroRecruitResult* resultPopup = UIPopup_HeroRecruitResult::Instance())
    for (ShopItem* item : resultPopup->Owner().GetAllInTree<ShopItem>(includeHidden)) item->Refresh();
}

// Logs the last step of the recruit tutorial when the player has closed all popups.
Routine LogLastStepWhenPopupsClosed() {
  co_await Until([] { return OpenPopupCount() == 0; });
  // The step is written out by hand since the tutorial's own counter has ended with it. The three
  // steps logged in RunRecruitTutorial come first, which makes this the fourth.
  Analytics::LogDesignEvent("Tutorial:Tutorial_RecruitHero:04");
}

Routine RunRecruitTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), GuideText(1), IsOnPage<MenuType::Shop>);
  // Comes after the wait for the shop page, so that the page is on when it is asked to show the
  // silver bell.
  Shop().OnFocus(ShopContent::SilverBell);
  RefreshShopItems();
  // The items are refreshed once while the tutorial is active and once more when it ends. Without
  // the second time they would keep showing what holds only during the tutorial.
  tutorial.AddCleanup(RefreshShopItems);  // only the recruit of the tutorial is free
  co_await RealSeconds(0.5f);
  tutorial.LogProgress();
  const UIItem_Shop_Gotcha* bellSection = FindShopSection<UIItem_Shop_Gotcha>(ShopContent::SilverBell);
  // Either lookup can fail. HighlightUntil accepts the null and lets the tutorial end after about
  // a second, without saving it.
  Object* recruitButton = bellSection ? bellSection->Owner().Find("buy") : nullptr;
  co_await tutorial.HighlightUntil(recruitButton, GuideText(2), IsOpen<UIPopup_HeroRecruitResult>);
  tutorial.LogProgress();
  // Only an opened result counts as a finished tutorial. CheckTutorial_HeroEquip depends on this
  // entry, so the tutorial about the team can't start before it.
  tutorial.SaveAsDone();
  // The manager runs this routine because it has to outlive the tutorial, whose object is
  // destroyed when its steps end. The player can then close the popups at leisure.
  TutorialManager::Instance()->Start(LogLastStepWhenPopupsClosed());
}

// ---- the team ----

Routine RunEquipTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Collection), GuideText(1), IsOnPage<MenuType::Collection>);
  UIPageController& pages = UIOutGame_MenuPage_Collection::Instance()->PageController();
  UIOutGame_Collection_Page_Hero* heroes = pages.GetPage<UIOutGame_Collection_Page_Hero>();
  // The page with the heroes has to be selected before a card on it can be highlighted. If it
  // doesn't exist, the card stays null and the tutorial finishes below.
  if (heroes) pages.SetPage(heroes->PageNo);
  co_await RealSeconds(0.05f);
  UIItem_Slot_Hero* card = heroes ? heroes->GetSlot(firstRecruit) : nullptr;
  // There is nothing to teach if the hero has no card or is in the team already. Saving it as done
  // keeps the check from starting the same tutorial again.
  if (!card || UserDataManager::UserHeroData.IsEquip(firstRecruit)) co_return tutorial.SaveAsDone();
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(&card->Owner(), GuideText(2), IsOpen<UIPopup_HeroInfo>);
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(&UIPopup_HeroInfo::Instance()->EquipButton(), GuideText(3),
                                   IsOpen<UIPopup_HeroChange>);
  tutorial.LogProgress();
  // Closing the popup is the signal that the player has chosen a place. The close button would
  // give the same signal without a choice, so it is turned off.
  UIPopup_HeroChange::Instance()->CloseButton().SetEnabled(false);
  // Only the hand is shown here, without the dark overlay, because the target is the group of
  // places and not a single button.
  tutorial.PointHandAt(UIPopup_HeroChange::Instance()->Owner().Find("Places"), GuideText(4));
  co_await Until(IsClosed<UIPopup_HeroChange>);
  // The info popup is still open underneath and would be in front of the menu button that comes
  // next.
  UIPopup_HeroInfo::CloseIfOpen();
  tutorial.LogProgress();
  // The lesson about the team ends here. What follows leads the player on to a stage, and stopping
  // on the way doesn't undo the save.
  tutorial.SaveAsDone();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Main), GuideText(5), IsOnPage<MenuType::Main>);
  UIOutGame_MainButton* start = UIOutGame_MenuPage_Main::Instance()->Button(MainPageButtonKind::GameStart);
  // Once this wait is over the stage popup is open, and the last step relies on that when it asks
  // for the start button.
  co_await tutorial.HighlightUntil(start ? &start->Owner() : nullptr, noGuideText, IsOpen<UIPopup_StageSelect>);
  tutorial.LogProgress();
  co_await tutorial.HighlightButtonAndWaitForTap(UIPopup_StageSelect::Instance()->StartButton(), GuideText(6));
}

// ---- the audition ----

bool CanCloseAudition() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  // A missing popup counts as closable. This way a wait for the close button can't hang after the
  // popup has gone, but the caller has to find out which of the two happened.
  return !popup || popup->CloseButton().IsActive();
}
bool IsNameShown() {
  const UIPopup_HeroRecruit_Special* popup = UIPopup_HeroRecruit_Special::Instance();
  // A missing popup counts as showing no name, the opposite of the rule above. The final wait uses
  // the negation and so ends when the popup is closed.
  return popup && popup->NamePlate().IsActive();
}
bool IsNewHeroShown() {
  return UIPopup_NewHeroInfo_Normal::GetActive() || UIPopup_NewHeroInfo_Rare::GetActive() ||
         UIPopup_NewHeroInfo_Epic::GetActive() || UIPopup_NewHeroInfo_Legend::GetActive();
}

Routine RunSpecialRecruitTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(MenuButton(MenuType::Shop), GuideText(1), IsOnPage<MenuType::Shop>);
  UIItem_Shop_HeroRecruitList_Special* section =
      FindShopSection<UIItem_Shop_HeroRecruitList_Special>(ShopContent::SpecialRecruit);
  // The section is updated while the tutorial is active and before the shop moves to it.
  if (section) section->Refresh(false);
  Shop().OnFocus(ShopContent::SpecialRecruit);
  co_await RealSeconds(0.5f);
  tutorial.LogProgress();
  co_await tutorial.HighlightUntil(section ? &section->RecruitButton() : nullptr, GuideText(2),
                                   IsOpen<UIPopup_HeroRecruit_Special>);
  tutorial.LogProgress();
  co_await Until(CanCloseAudition);
  // Separates the two results of the wait. If the popup has been closed there is no recruit
  // button, and the tutorial leaves without being saved.
  if (!UIPopup_HeroRecruit_Special::GetActive()) co_return;
  tutorial.LogProgress();
  // The popup gives no direct signal that the recruit has started, so the tutorial watches the
  // close button disappear. Closing the popup doesn't fulfil this condition.
  co_await tutorial.HighlightUntil(&UIPopup_HeroRecruit_Special::Instance()->ButtonRecruit(), GuideText(3),
                                   [] { return !CanCloseAudition(); });
  // From here on the recruit is under way, so the tutorial is saved even if the player doesn't
  // stay for the last text.
  tutorial.SaveAsDone();
  tutorial.ClearHighlightAndSetOverlay(TutorialOverlay::None);
  // Normally the name appears first. The other condition covers a popup that becomes closable or
  // goes away without one.
  co_await Until([] { return IsNameShown() || CanCloseAudition(); });
  // Gives that popup time to open. Checked right away, IsNewHeroShown could still be false, and
  // the text would appear in the middle of the introduction.
  co_await RealSeconds(0.6f);  // a new hero is first introduced by a popup
  co_await Until([] { return !IsNewHeroShown(); });
  tutorial.LogProgress();
  tutorial.ShowText(GuideText(4));
  // The text stays as long as the name can be seen. After that the routine ends, and the end of
  // the tutorial closes the text.
  co_await Until([] { return !IsNameShown(); });
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_HeroRecruit() {
  const bool isShopUnlocked = UserDataManager::Level() >= GameConfigManager::Instance()->Shop_OpenLevel;
  if (isShopUnlocked && !IsTutorialDone(Tutorial_RecruitHero)) StartTutorial(Tutorial_RecruitHero, RunRecruitTutorial);
}

void CheckTutorial_HeroEquip() {
  const bool hasRecruitedHero = IsTutorialDone(Tutorial_RecruitHero);
  const bool isUpgradeTutorialDone = IsTutorialDone(Tutorial_UpgradeHero);
  // Limits the tutorial to the time between two others: the first recruit has to be done and the
  // upgrade tutorial must still be open.
  if (hasRecruitedHero && !isUpgradeTutorialDone && !IsTutorialDone(Tutorial_HeroEquip))
    StartTutorial(Tutorial_HeroEquip, RunEquipTutorial);
}

void CheckTutorial_HeroRecruit_Special() {
  const bool isSpecialRecruitUnlocked =
      UserDataManager::Level() >= GameConfigManager::Instance()->Shop_SpecialRecruit_OpenLevel;
  if (isSpecialRecruitUnlocked && !IsTutorialDone(Tutorial_RecruitHero_Special))
    StartTutorial(Tutorial_RecruitHero_Special, RunSpecialRecruitTutorial);
}

// The tutorials for the player's first visits to the restaurant, and the popup that asks him to rate the game.
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "media/effect_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/room_effects.h"
#include "tables/game_config_manager.h"
#include "tutorial/conditions.h"
#include "tutorial/tutorial_checks.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/profile/review.h"
#include "ui/screens/restaurant/facility_popup.h"

using enum TutorialType;

namespace {
// ---- welcome ----

Routine RunWelcomeTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  co_await tutorial.ShowTextUntilTapped(GuideText(1));
  tutorial.LogProgress();
  // Saved after the tap but before the restaurant opens, so code that runs during the opening
  // already finds this tutorial done.
  tutorial.SaveAsDone();
  constexpr bool newOpen = true;
  OutGameStage::Instance()->OpenRestaurant(newOpen);
}

// ---- fire pits and tables ----

FacilityObject* FindUpgradableFacility(FacilityType type) {
  // Takes the first match in the order of the list: of two upgradable tables, the earlier one. If
  // there is none, the result is null, and the checks below don't start their tutorial.
  for (FacilityObject* facility : OutGameStage::Instance()->Facility.FacilityObjects())
    if (facility->facilityType == type && facility->HasUpgrade()) return facility;
  return nullptr;
}

// Leads the player to a facility of this type, and waits until he has built or upgraded it.
Routine GuidePlayerToUpgradeFacility(TutorialRunner& tutorial, FacilityType type) {
  const Handle<FacilityObject> facility = FindUpgradableFacility(type);
  tutorial.LogProgress();
  const bool isTable = type == FacilityType::Table;
  const Vec2 worldOffset{0, isTable ? 0.3f : 0.45f};
  const Vec2 highlightSize = isTable ? Vec2{400, 190} : Vec2{150, 140};  // the area of a table includes its seats
  co_await tutorial.HighlightWorldObjectUntilTapped(facility->Owner(), worldOffset, highlightSize, GuideText(1));
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Open(facility);
  // End stops the tutorial as a whole. After a plain co_return, the routine that awaits this one
  // would go on and save the tutorial as done without an upgrade.
  if (!kitchen) co_return tutorial.End();
  tutorial.LogProgress();
  tutorial.Highlight(&kitchen->UpgradeButton(), GuideText(2));
  // Read before the wait, so that there is something to compare with: at level 0, the wait lasts
  // until level 1. The lambda below refers to these local variables, which stay valid because they
  // live in the frame of the suspended coroutine.
  const int previousLevel = facility->Lv;
  const auto isUpgraded = [&facility, &previousLevel] { return !facility || facility->Lv > previousLevel; };
  co_await Until(isUpgraded);
  tutorial.LogProgress();
}

Routine RunFirePitTutorial(TutorialRunner& tutorial) {
  co_await GuidePlayerToUpgradeFacility(tutorial, FacilityType::FirePit);
  tutorial.SaveAsDone();
}

Routine RunTableTutorial(TutorialRunner& tutorial) {
  co_await GuidePlayerToUpgradeFacility(tutorial, FacilityType::Table);
  // The popup has to go first, or it would stand in front of the guests.
  ClosePopup("UIPopup_Kitchen");
  // The overlay is transparent, so that the player can watch the first guests.
  Object* noHighlightedWidget = nullptr;
  co_await tutorial.ShowTextUntilTapped(GuideText(3), noHighlightedWidget, TutorialOverlay::Clear);
  tutorial.LogProgress();
  // Nothing is saved until here. If the tutorial ends during the text, it can start again,
  // provided that a table still has an upgrade.
  tutorial.SaveAsDone();
  constexpr bool newOpen = true;
  OutGameStage::Instance()->OpenRestaurant(newOpen);
}

// ---- tips ----

Effect_Money_Tip* FindMoneyTip() {
  // dynamic_cast turns an effect of another class into null and passes a null effect on, so
  // callers need a single test.
  return dynamic_cast<Effect_Money_Tip*>(EffectManager::GetUseEffect(EffectType::Resource_Money_Tip));
}

Routine RunMoneyTipTutorial(TutorialRunner& tutorial) {
  const Handle<Effect_Money_Tip> tip = FindMoneyTip();
  tutorial.LogProgress();
  constexpr Vec2 worldOffset{0, 0.66f}, highlightSize{130, 130};
  co_await tutorial.HighlightWorldObjectUntilTapped(tip->Owner(), worldOffset, highlightSize, GuideText(1));
  // The tip can disappear during the wait for the tap. The Handle is then null, and there is
  // nothing to collect.
  if (tip) tip->GetMoney();  // also saves that this tutorial is done
  tutorial.LogProgress();
  TutorialManager::Instance()->DelayNextTutorialCheck();
}

// ---- ingredients ----

// Returns whether the player has no ingredients at all.
bool HasRunOutOfIngredients() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const auto& allCurrencies = NamesOf(CurrencyType()).Entries();
  // The three amounts are added per type: 0 + 0 + 3 gives 3, so one such ingredient makes the
  // result false. A currency that isn't an ingredient has no influence, no matter how large its
  // amount is.
  return std::ranges::none_of(allCurrencies, [&](const EnumNames::Entry& entry) {
    const auto type = CurrencyType(entry.value);
    const BigInteger amount =
        resources.GetCurrency(type) + resources.GetDelayedCurrency(type) + resources.GetInGameRewardCurrency(type);
    return Function::IsIngredient(type) && amount > 0;
  });
}

Routine RunIngredientTutorial(TutorialRunner& tutorial) {
  // Saved first, so the explanation doesn't come again even if the tutorial ends before the tap.
  tutorial.SaveAsDone();
  tutorial.LogProgress();
  Object& ingredientList = UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner();
  co_await tutorial.ShowTextUntilTapped(GuideText(1), &ingredientList);
  tutorial.LogProgress();
}

// ---- speed-up ----

Routine RunSpeedUpTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(MainPageButtonKind::SpeedUp);
  const auto isSpeedUpActive = [] { return UserDataManager::UserRestaurantData.IsRestaurantSpeedUp(); };
  // Waits for the state and not for the tap, so the tutorial also goes on if the speed-up becomes
  // active in another way.
  co_await tutorial.HighlightUntil(button ? &button->Owner() : nullptr, GuideText(1), isSpeedUpActive);
  tutorial.SaveAsDone();
  tutorial.LogProgress();
  TutorialManager::Instance()->DelayNextTutorialCheck();
}

// ---- rating ----

Routine RequestRating(TutorialRunner& tutorial) {
  tutorial.ClearHighlightAndSetOverlay(TutorialOverlay::None);
  UIPopup_RateReview::Open();
  // Saved before the player answers, so closing the popup without a rating counts as well. The
  // wait below keeps the tutorial running, and CanShowOffer refuses offers during that time.
  tutorial.SaveAsDone();
  co_await Until(IsClosed<UIPopup_RateReview>);
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_RestaurantWelcome() {
  if (!IsTutorialDone(Tutorial_Restaurant_Welcome) && IsOnPage<MenuType::Main>())
    StartTutorial(Tutorial_Restaurant_Welcome, RunWelcomeTutorial);
}

void CheckTutorial_Facility_FirePit() {
  // The search comes last, so the facilities are only looked through while the tutorial is still
  // due and the main page is open.
  if (!IsTutorialDone(Tutorial_FacilityOpen_FirePit) && IsOnPage<MenuType::Main>() &&
      FindUpgradableFacility(FacilityType::FirePit))
    StartTutorial(Tutorial_FacilityOpen_FirePit, RunFirePitTutorial);
}

void CheckTutorial_Facility_Table() {
  if (!IsTutorialDone(Tutorial_FacilityOpen_Table) && IsOnPage<MenuType::Main>() &&
      FindUpgradableFacility(FacilityType::Table))
    StartTutorial(Tutorial_FacilityOpen_Table, RunTableTutorial);
}

void CheckTutorial_Tip() {
  if (!IsTutorialDone(Tutorial_GetTip) && IsOnPage<MenuType::Main>() && FindMoneyTip())
    StartTutorial(Tutorial_GetTip, RunMoneyTipTutorial);
}

// This tutorial only starts after the player has built a table, because guests can't eat without a table.
void CheckTutorial_IngredientRunOut() {
  if (!IsTutorialDone(Tutorial_IngredientRunout) && IsTutorialDone(Tutorial_FacilityOpen_Table) &&
      IsOnPage<MenuType::Main>() && HasRunOutOfIngredients())
    StartTutorial(Tutorial_IngredientRunout, RunIngredientTutorial);
}

void CheckTutorial_OutGameSpeedUp() {
  // False only right after the start of the game, when PrevGameStep is None. Every other previous
  // step counts, not just GameStep::InGame as in CheckTutorial_Review.
  const bool comesFromBattle = Session::Current().PrevGameStep != GameStep::None;
  if (comesFromBattle && IsTutorialDone(Tutorial_GetTip) && !IsTutorialDone(Tutorial_SpeedUp_OutGame) &&
      IsOnPage<MenuType::Main>())
    StartTutorial(Tutorial_SpeedUp_OutGame, RunSpeedUpTutorial);
}

void CheckTutorial_Review() {
  const Session& session = Session::Current();
  const bool hasWonBattle = session.PrevGameStep == GameStep::InGame && session.IsLastClearStage;
  // The chapter isn't compared: if ReviewClearStage is 5, stage 5 of any chapter fits.
  const bool isReviewStage = session.LastStageNo == GameConfigManager::Instance()->ReviewClearStage;
  if (hasWonBattle && isReviewStage && !IsTutorialDone(Review)) StartTutorial(Review, RequestRating);
}

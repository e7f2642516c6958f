// The tutorials for the first visits to the restaurant, and the request for a rating.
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
  tutorial.LogStep();
  co_await tutorial.ShowTextUntilTapped(1);
  tutorial.LogStep();
  tutorial.SetDone();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- fire pits and tables ----

FacilityObject* FindBuildableFacility(FacilityType type) {
  for (FacilityObject* facility : OutGameStage::Instance()->Facility.FacilityObjects())
    if (facility->facilityType == type && facility->HasUpgrade()) return facility;
  return nullptr;
}

Routine BuildFacility(TutorialRunner& tutorial, FacilityType type) {
  const Handle<FacilityObject> facility = FindBuildableFacility(type);
  tutorial.LogStep();
  const bool isTable = type == FacilityType::Table;  // a table is highlighted with its seats
  co_await tutorial.HighlightObjectUntilTapped(facility->Owner(), {0, isTable ? 0.3f : 0.45f},
                                               isTable ? Vec2{400, 190} : Vec2{150, 140}, 1);
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Open(facility);
  if (!kitchen) co_return tutorial.End();
  tutorial.LogStep();
  tutorial.Highlight(&kitchen->UpgradeButton(), 2);
  const int level = facility->Lv;
  co_await Until([&facility, &level] { return !facility || facility->Lv > level; });
  tutorial.LogStep();
}

Routine RunFirePitTutorial(TutorialRunner& tutorial) {
  co_await BuildFacility(tutorial, FacilityType::FirePit);
  tutorial.SetDone();
}

Routine RunTableTutorial(TutorialRunner& tutorial) {
  co_await BuildFacility(tutorial, FacilityType::Table);
  ClosePopup("UIPopup_Kitchen");
  co_await tutorial.ShowTextUntilTapped(3, nullptr, TutorialOverlay::Clear);  // meanwhile the first guests come in
  tutorial.LogStep();
  tutorial.SetDone();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- tips ----

Effect_Money_Tip* FindTip() {
  return dynamic_cast<Effect_Money_Tip*>(EffectManager::GetUseEffect(EffectType::Resource_Money_Tip));
}

Routine RunTipTutorial(TutorialRunner& tutorial) {
  const Handle<Effect_Money_Tip> tip = FindTip();
  tutorial.LogStep();
  co_await tutorial.HighlightObjectUntilTapped(tip->Owner(), {0, 0.66f}, {130, 130}, 1);
  if (tip) tip->GetMoney();  // this also sets the tutorial done
  tutorial.LogStep();
  TutorialManager::Instance()->DelayNext();
}

// ---- the pantry ----

// Checks the ingredients of all chapters, because guests of a new restaurant also eat the ingredients of the others.
bool HasNoIngredients() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  return std::ranges::none_of(NamesOf(CurrencyType()).Entries(), [&](const EnumNames::Entry& entry) {
    const auto type = CurrencyType(entry.value);
    return Function::IsIngredient(type) &&
           resources.GetCurrency(type) + resources.GetDelayedCurrency(type) + resources.GetInGameRewardCurrency(type) >
               0;
  });
}

Routine RunIngredientTutorial(TutorialRunner& tutorial) {
  tutorial.SetDone();
  tutorial.LogStep();
  co_await tutorial.ShowTextUntilTapped(1, &UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner());
  tutorial.LogStep();
}

// ---- speed-up ----

Routine RunSpeedUpTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(MainButtonKind::SpeedUp);
  co_await tutorial.HighlightUntil(button ? &button->Owner() : nullptr, 1,
                                   [] { return UserDataManager::UserRestaurantData.IsRestaurantSpeedUp(); });
  tutorial.SetDone();
  tutorial.LogStep();
  TutorialManager::Instance()->DelayNext();  // so that the player can watch the speed-up
}

// ---- rating ----

Routine RequestRating(TutorialRunner& tutorial) {
  tutorial.SetOverlay(TutorialOverlay::None);
  UIPopup_RateReview::Open();
  tutorial.SetDone();
  co_await Until(IsClosed<UIPopup_RateReview>);
}
}  // namespace

// ---- starting the tutorials ----

void CheckTutorial_RestaurantWelcome() {
  if (!IsTutorialDone(Tutorial_Restaurant_Welcome) && IsOn<MenuType::Main>())
    StartTutorial(Tutorial_Restaurant_Welcome, RunWelcomeTutorial);
}

void CheckTutorial_Facility_FirePit() {
  if (!IsTutorialDone(Tutorial_FacilityOpen_FirePit) && IsOn<MenuType::Main>() &&
      FindBuildableFacility(FacilityType::FirePit))
    StartTutorial(Tutorial_FacilityOpen_FirePit, RunFirePitTutorial);
}

void CheckTutorial_Facility_Table() {
  if (!IsTutorialDone(Tutorial_FacilityOpen_Table) && IsOn<MenuType::Main>() &&
      FindBuildableFacility(FacilityType::Table))
    StartTutorial(Tutorial_FacilityOpen_Table, RunTableTutorial);
}

void CheckTutorial_Tip() {
  if (!IsTutorialDone(Tutorial_GetTip) && IsOn<MenuType::Main>() && FindTip())
    StartTutorial(Tutorial_GetTip, RunTipTutorial);
}

// Only starts when there is a table. Before that, no guest could have eaten the ingredients.
void CheckTutorial_IngredientRunOut() {
  if (!IsTutorialDone(Tutorial_IngredientRunout) && IsTutorialDone(Tutorial_FacilityOpen_Table) &&
      IsOn<MenuType::Main>() && HasNoIngredients())
    StartTutorial(Tutorial_IngredientRunout, RunIngredientTutorial);
}

// Only starts when the player has returned from a battle.
void CheckTutorial_OutGameSpeedUp() {
  if (!IsTutorialDone(Tutorial_SpeedUp_OutGame) && IsTutorialDone(Tutorial_GetTip) && IsOn<MenuType::Main>() &&
      Session::Current().PrevGameStep != GameStep::None)
    StartTutorial(Tutorial_SpeedUp_OutGame, RunSpeedUpTutorial);
}

void CheckTutorial_Review() {
  const Session& session = Session::Current();
  if (!IsTutorialDone(Review) && session.PrevGameStep == GameStep::InGame && session.IsLastClearStage &&
      session.LastStageNo == GameConfigManager::Instance()->ReviewClearStage)
    StartTutorial(Review, RequestRating);
}

// What the first visits to the restaurant teach, and the question for a rating.
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "media/effect_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/room_effects.h"
#include "tables/game_config_manager.h"
#include "tutorial/conditions.h"
#include "tutorial/lessons.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/profile/review.h"
#include "ui/screens/restaurant/kitchen.h"

using enum TutorialType;

namespace {
// ---- welcome ----

Routine Welcome(TutorialRunner& lesson) {
  lesson.Log();
  co_await lesson.ShowTextUntilTapped(1);
  lesson.Log();
  // Marked only after the tap. If the lesson ends before that, it stays untaught, and
  // CheckTutorial_RestaurantWelcome can begin it again.
  lesson.SetDone();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- fire pits and tables ----

FacilityObject* Buildable(FacilityType type) {
  for (FacilityObject* facility : OutGameStage::Instance()->Facility.FacilityObjects())
    if (facility->facilityType == type && facility->HasUpgrade()) return facility;
  return nullptr;
}

// The part that both building lessons share. It marks nothing itself: the caller does that
// afterwards, because the table lesson still has a text to show first.
Routine Build(TutorialRunner& lesson, FacilityType type) {
  // Searched for again here, since the check that begins the lesson keeps only the yes or no of
  // its own search. The Handle can turn null during the waits below.
  const Handle<FacilityObject> facility = Buildable(type);
  lesson.Log();
  const bool isTable = type == FacilityType::Table;  // which is lit with its seats
  co_await lesson.Show(facility->Owner(), {0, isTable ? 0.3f : 0.45f}, isTable ? Vec2{400, 190} : Vec2{150, 140}, 1);
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Open(facility);
  // After a plain return, BuildFirePit or BuildTable would go on and mark a lesson in which
  // nothing was built. So the lesson itself ends here.
  if (!kitchen) co_return lesson.End();
  lesson.Log();
  lesson.Highlight(&kitchen->UpgradeButton(), 2);
  // The level is taken before the wait, and a higher one ends it: from 0, reaching 1 is enough. A
  // facility that is gone ends it too, as there is no level left to read.
  const int level = facility->Lv;
  co_await Until([&facility, &level] { return !facility || facility->Lv > level; });
  lesson.Log();
}

Routine BuildFirePit(TutorialRunner& lesson) {
  co_await Build(lesson, FacilityType::FirePit);
  lesson.SetDone();
}

Routine BuildTable(TutorialRunner& lesson) {
  co_await Build(lesson, FacilityType::Table);
  ClosePopup("UIPopup_Kitchen");
  co_await lesson.ShowTextUntilTapped(3, nullptr, TutorialVeil::Clear);  // the first guests come in
  lesson.Log();
  lesson.SetDone();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- tips ----

Effect_Money_Tip* FindTip() {
  // The cast gives null for a null effect as well as for one of another class, so one test covers
  // both.
  return dynamic_cast<Effect_Money_Tip*>(EffectManager::GetUseEffect(EffectType::Resource_Money_Tip));
}

Routine CollectTip(TutorialRunner& lesson) {
  const Handle<Effect_Money_Tip> tip = FindTip();
  lesson.Log();
  co_await lesson.Show(tip->Owner(), {0, 0.66f}, {130, 130}, 1);
  if (tip) tip->GetMoney();  // which marks the lesson
  lesson.Log();
  TutorialManager::Instance()->DelayNext();
}

// ---- the pantry ----

// Guests of a new branch eat what the others left.
bool IsPantryEmpty() {
  const UserResourceData& owned = UserDataManager::UserResourceData;
  // Three amounts are added for each ingredient: 0 owned, 0 delayed and 3 from a battle make 3, so
  // the pantry isn't empty. Other currencies don't count, however much of them there is.
  return std::ranges::none_of(NamesOf(CurrencyType()).Entries(), [&](const EnumNames::Entry& entry) {
    const auto type = CurrencyType(entry.value);
    return Function::IsIngredient(type) &&
           owned.GetCurrency(type) + owned.GetDelayedCurrency(type) + owned.GetInGameRewardCurrency(type) > 0;
  });
}

// Marked before the text, unlike the lessons above, so it isn't repeated even if it ends before
// the tap.
Routine ExplainPantry(TutorialRunner& lesson) {
  lesson.SetDone();
  lesson.Log();
  co_await lesson.ShowTextUntilTapped(1, &UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner());
  lesson.Log();
}

// ---- speed-up ----

Routine SpeedUp(TutorialRunner& lesson) {
  lesson.Log();
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(MainButtonKind::SpeedUp);
  // What counts is that the speed-up is on, not the tap on the button. The lambda captures
  // nothing, because HighlightUntil takes a plain function pointer.
  co_await lesson.HighlightUntil(button ? &button->Owner() : nullptr, 1,
                                 [] { return UserDataManager::UserRestaurantData.IsRestaurantSpeedUp(); });
  lesson.SetDone();
  lesson.Log();
  TutorialManager::Instance()->DelayNext();  // everybody runs
}

// ---- rating ----

Routine AskForRating(TutorialRunner& lesson) {
  lesson.SetOverlay(TutorialVeil::None);
  UIPopup_RateReview::Open();
  lesson.SetDone();
  // The mark is set by now, so closing the popup without a rating doesn't bring the question back.
  // The wait keeps the lesson running, which holds back offers until the popup is closed.
  co_await Until(IsClosed<UIPopup_RateReview>);
}
}  // namespace

// ---- the moments ----

void CheckTutorial_RestaurantWelcome() {
  if (!IsTutorialDone(Tutorial_Restaurant_Welcome) && IsOn<MenuType::Main>())
    StartTutorial(Tutorial_Restaurant_Welcome, Welcome);
}

void CheckTutorial_Facility_FirePit() {
  if (!IsTutorialDone(Tutorial_FacilityOpen_FirePit) && IsOn<MenuType::Main>() && Buildable(FacilityType::FirePit))
    StartTutorial(Tutorial_FacilityOpen_FirePit, BuildFirePit);
}

void CheckTutorial_Facility_Table() {
  if (!IsTutorialDone(Tutorial_FacilityOpen_Table) && IsOn<MenuType::Main>() && Buildable(FacilityType::Table))
    StartTutorial(Tutorial_FacilityOpen_Table, BuildTable);
}

void CheckTutorial_Tip() {
  if (!IsTutorialDone(Tutorial_GetTip) && IsOn<MenuType::Main>() && FindTip())
    StartTutorial(Tutorial_GetTip, CollectTip);
}

// Not before there is a table at which somebody could have eaten it all.
void CheckTutorial_IngredientRunOut() {
  if (!IsTutorialDone(Tutorial_IngredientRunout) && IsTutorialDone(Tutorial_FacilityOpen_Table) &&
      IsOn<MenuType::Main>() && IsPantryEmpty())
    StartTutorial(Tutorial_IngredientRunout, ExplainPantry);
}

// Once he comes back from a battle.
void CheckTutorial_OutGameSpeedUp() {
  if (!IsTutorialDone(Tutorial_SpeedUp_OutGame) && IsTutorialDone(Tutorial_GetTip) && IsOn<MenuType::Main>() &&
      Session::Current().PrevGameStep != GameStep::None)
    StartTutorial(Tutorial_SpeedUp_OutGame, SpeedUp);
}

void CheckTutorial_Review() {
  const Session& session = Session::Current();
  // Only the number of the stage is compared, not the chapter: with ReviewClearStage at 5, a won
  // stage 5 fits in whichever chapter it lies.
  if (!IsTutorialDone(Review) && session.PrevGameStep == GameStep::InGame && session.IsLastClearStage &&
      session.LastStageNo == GameConfigManager::Instance()->ReviewClearStage)
    StartTutorial(Review, AskForRating);
}

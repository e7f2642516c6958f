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

Routine Welcome(Lesson& lesson) {
  lesson.Log();
  co_await lesson.Tell(1);
  lesson.Log();
  lesson.Mark();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- fire pits and tables ----

FacilityObject* Buildable(FacilityType type) {
  for (FacilityObject* facility : OutGameStage::Instance()->Facility.FacilityObjects())
    if (facility->facilityType == type && facility->HasUpgrade()) return facility;
  return nullptr;
}

Routine Build(Lesson& lesson, FacilityType type) {
  const Handle<FacilityObject> facility = Buildable(type);
  lesson.Log();
  const bool isTable = type == FacilityType::Table;  // which is lit with its seats
  co_await lesson.Show(facility->Owner(), {0, isTable ? 0.3f : 0.45f}, isTable ? Vec2{400, 190} : Vec2{150, 140}, 1);
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Open(facility);
  if (!kitchen) co_return lesson.End();
  lesson.Log();
  lesson.Light(&kitchen->UpgradeButton(), 2);
  const int level = facility->Lv;
  co_await Until([&facility, &level] { return !facility || facility->Lv > level; });
  lesson.Log();
}

Routine BuildFirePit(Lesson& lesson) {
  co_await Build(lesson, FacilityType::FirePit);
  lesson.Mark();
}

Routine BuildTable(Lesson& lesson) {
  co_await Build(lesson, FacilityType::Table);
  ClosePopup("UIPopup_Kitchen");
  co_await lesson.Tell(3, nullptr, TutorialVeil::Clear);  // the first guests come in
  lesson.Log();
  lesson.Mark();
  OutGameStage::Instance()->OpenRestaurant(true);
}

// ---- tips ----

Effect_Money_Tip* LyingTip() {
  return dynamic_cast<Effect_Money_Tip*>(EffectManager::GetUseEffect(EffectType::Resource_Money_Tip));
}

Routine CollectTip(Lesson& lesson) {
  const Handle<Effect_Money_Tip> tip = LyingTip();
  lesson.Log();
  co_await lesson.Show(tip->Owner(), {0, 0.66f}, {130, 130}, 1);
  if (tip) tip->GetMoney();  // which marks the lesson
  lesson.Log();
  TutorialManager::Instance()->Breathe();
}

// ---- the pantry ----

// Guests of a new branch eat what the others left.
bool IsPantryEmpty() {
  const UserResourceData& owned = UserDataManager::UserResourceData;
  return std::ranges::none_of(NamesOf(CurrencyType()).Entries(), [&](const EnumNames::Entry& entry) {
    const auto type = CurrencyType(entry.value);
    return Function::IsIngredient(type) &&
           owned.GetCurrency(type) + owned.GetDelayedCurrency(type) + owned.GetInGameRewardCurrency(type) > 0;
  });
}

Routine ExplainPantry(Lesson& lesson) {
  lesson.Mark();
  lesson.Log();
  co_await lesson.Tell(1, &UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner());
  lesson.Log();
}

// ---- speed-up ----

Routine SpeedUp(Lesson& lesson) {
  lesson.Log();
  UIOutGame_MainButton* button = UIOutGame_MenuPage_Main::Instance()->Button(MainButtonKind::SpeedUp);
  co_await lesson.Lead(button ? &button->Owner() : nullptr, 1,
                       [] { return UserDataManager::UserRestaurantData.IsRestaurantSpeedUp(); });
  lesson.Mark();
  lesson.Log();
  TutorialManager::Instance()->Breathe();  // everybody runs
}

// ---- rating ----

Routine AskForRating(Lesson& lesson) {
  lesson.Veil(TutorialVeil::None);
  UIPopup_RateReview::Open();
  lesson.Mark();
  co_await Until(IsClosed<UIPopup_RateReview>);
}
}  // namespace

// ---- the moments ----

void CheckTutorial_RestaurantWelcome() {
  if (!IsTaught(Tutorial_Restaurant_Welcome) && IsOn<MenuType::Main>()) Teach(Tutorial_Restaurant_Welcome, Welcome);
}

void CheckTutorial_Facility_FirePit() {
  if (!IsTaught(Tutorial_FacilityOpen_FirePit) && IsOn<MenuType::Main>() && Buildable(FacilityType::FirePit))
    Teach(Tutorial_FacilityOpen_FirePit, BuildFirePit);
}

void CheckTutorial_Facility_Table() {
  if (!IsTaught(Tutorial_FacilityOpen_Table) && IsOn<MenuType::Main>() && Buildable(FacilityType::Table))
    Teach(Tutorial_FacilityOpen_Table, BuildTable);
}

void CheckTutorial_Tip() {
  if (!IsTaught(Tutorial_GetTip) && IsOn<MenuType::Main>() && LyingTip()) Teach(Tutorial_GetTip, CollectTip);
}

// Not before there is a table at which somebody could have eaten it all.
void CheckTutorial_IngredientRunOut() {
  if (!IsTaught(Tutorial_IngredientRunout) && IsTaught(Tutorial_FacilityOpen_Table) && IsOn<MenuType::Main>() &&
      IsPantryEmpty())
    Teach(Tutorial_IngredientRunout, ExplainPantry);
}

// Once he comes back from a battle.
void CheckTutorial_OutGameSpeedUp() {
  if (!IsTaught(Tutorial_SpeedUp_OutGame) && IsTaught(Tutorial_GetTip) && IsOn<MenuType::Main>() &&
      Session::Current().PrevGameStep != GameStep::None)
    Teach(Tutorial_SpeedUp_OutGame, SpeedUp);
}

void CheckTutorial_Review() {
  const Session& session = Session::Current();
  if (!IsTaught(Review) && session.PrevGameStep == GameStep::InGame && session.IsLastClearStage &&
      session.LastStageNo == GameConfigManager::Instance()->ReviewClearStage)
    Teach(Review, AskForRating);
}

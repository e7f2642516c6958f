#include "tutorial/tutorial_manager.h"

#include <span>

#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/saving/hooks.h"
#include "restaurant/out_game_manager.h"
#include "tutorial/lesson.h"
#include "tutorial/lessons.h"
#include "tutorial/offers.h"
#include "ui/screens/home/menu.h"

COMPONENT(TutorialManager)

namespace {
using Check = void (*)();

// When the player comes into the restaurant, and after a new level.
constexpr Check fullList[] = {
    CheckTutorial_Review,           CheckTutorial_RestaurantWelcome,
    CheckTutorial_Facility_FirePit, CheckTutorial_Facility_Table,
    CheckTutorial_IngredientRunOut, CheckTutorial_HeroRecruit,
    CheckTutorial_HeroEquip,        CheckTutorial_OpenAttendance,
    CheckTutorial_Talent,           CheckTutorial_HeroRecruit_Special,
    CheckTutorial_OpenChapter,      CheckTutorial_OpenDungeon,
    CheckTutorial_OpenRift,         CheckTutorial_OpenInfinityTower,
    CheckTutorial_OpenSpecialItem,  CheckTutorial_Tip,
    CheckTutorial_OutGameSpeedUp,   CheckPackage_Queued,
};

// After them, each once a visit: a new level brings no offer again.
constexpr Check offerList[] = {
    CheckPackage_Starter,
    CheckPackage_Growth,
    CheckPackage_RemoveAds,
    CheckPackage_HeroGrowth,
    CheckPackage_DungeonPackage_Stone,
    CheckPackage_DungeonPackage_Ingredient,
    CheckPackage_DungeonPackage_Gold,
};

// When another page is shown, a tip was left, or a rift stone came.
constexpr Check shortList[] = {
    CheckTutorial_OpenAttendance,    CheckTutorial_Talent, CheckTutorial_OpenDungeon,    CheckTutorial_OpenRift,
    CheckTutorial_OpenInfinityTower, CheckTutorial_Tip,    CheckTutorial_OutGameSpeedUp, CheckTutorial_IngredientRunOut,
};

// All the time in a battle, while nothing is open or asked there: a lesson would cover it, and both would wait.
constexpr Check battleList[] = {
    CheckTutorial_TouchToGetExp,
    CheckTutorial_Evolution,
    CheckTutorial_RecipeGet,
    CheckTutorial_AutoCollect,
};

bool IsInRestaurant() {
  return Session::Current().IsInDiner() && OutGameManager::IsInstance() && !OutGameManager::Instance()->OpenSequence();
}

bool IsOnMainPage() {
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  return menu && menu->CurrentMenuType() == MenuType::Main;
}
}  // namespace

TutorialType TutorialManager::CurrentType() { return Session::Current().CurrentTutorial; }
bool TutorialManager::IsBusy() { return CurrentType() != TutorialType::None || OpenPopupCount() > 0; }

void TutorialManager::Initialize() {
  Hooks::Get().CheckOnEnterOutGamePage = [](bool onStart) {
    if (IsInstance()) Instance()->CheckOnEnterOutGamePage(onStart);
  };
  Hooks::Get().CheckTutorial_StageSweep = [] {
    if (IsInstance()) ::CheckTutorial_StageSweep();
  };
  Hooks::Get().CheckPackage_HeroRecruit_Bell = [] {
    if (IsInstance()) ::CheckPackage_HeroRecruit_Bell();
  };
  Hooks::Get().CheckPackage_HeroGrowth_NewHero = [](CharacterType hero) {
    if (IsInstance()) ::CheckPackage_HeroGrowth_NewHero(hero);
  };
  Hooks::Get().CheckPackage_DungeonPackage_Ticket = [](StageType dungeon) {
    return IsInstance() && ::CheckPackage_DungeonPackage_Ticket(dungeon);
  };
  Listen(StonesMissing(), CheckPackage_Stone);
  Hooks::Get().MayTeachSoon = [] {
    return IsInstance() && !IsBusy() &&
           (!IsInRestaurant() || !Instance()->areTutorialsChecked_ || !UserDataManager::CanInterrupt());
  };
  Hooks::Get().SkipTutorialDelay = [] {
    if (IsInstance()) Instance()->delayedUntil_ = 0;
  };
}

// ---- the lists ----

void TutorialManager::CheckOnEnterOutGamePage(bool onStart) {
  onStart |= isFullListDue_ && IsOnMainPage();
  if (!sequence_.IsRunning())
    sequence_ = Start(SequenceOnEnterOutGamePage(onStart));
  else if (onStart)
    restartSequence_ = true, areTutorialsChecked_ = false;
}

Routine TutorialManager::SequenceOnEnterOutGamePage(bool onStart) {
  do {
    restartSequence_ = false;
    co_await Until(IsInRestaurant);
    const std::span<const Check> checks = onStart ? std::span<const Check>(fullList) : shortList;
    size_t next = 0;
    if (onStart) isFullListDue_ = false;
    const auto isThrough = [&] {
      return restartSequence_ || (next == checks.size() && (!onStart || nextOffer_ == std::size(offerList)));
    };
    const auto isOfferNext = [&] { return next == checks.size() || checks[next] == CheckPackage_Queued; };
    areTutorialsChecked_ = false;
    while (!isThrough()) {
      co_await Until([this] { return UserDataManager::CanInterrupt() && GetWorld().time.real >= delayedUntil_; });
      co_await EndOfFrame();
      // Offers begin a frame after the tutorials. In between, the popup opens that the player has tapped.
      while (!isThrough() && !IsBusy() && areTutorialsChecked_ == isOfferNext()) {
        isFullListDue_ |= onStart && !IsOnMainPage();
        next < checks.size() ? checks[next++]() : offerList[nextOffer_++]();
        hasBroughtNews_ |= IsBusy() && !IsPopupOpen("UIPopup_PackageRecommend");
      }
      // Who was asked for stars has seen enough after his victory: the diner is his, and the rest comes later.
      if (CurrentType() == TutorialType::Review) next = checks.size(), nextOffer_ = std::size(offerList);
      areTutorialsChecked_ = isOfferNext();
    }
    onStart = true;
  } while (restartSequence_);
}

// ---- lessons ----

void TutorialManager::StartTutorial(TutorialType type, Routine (*steps)(TutorialRunner& lesson)) {
  if (CurrentType() != TutorialType::None) return;
  lesson_ = Owner().AddChild("Lesson").Add<TutorialRunner>([type](TutorialRunner& lesson) { lesson.type = type; });
  lesson_->Begin(steps);
}

void TutorialManager::DelayNext() { delayedUntil_ = GetWorld().time.real + 1.5; }

void TutorialManager::ClearTutorial() {
  if (lesson_) lesson_->End();
}

void TutorialManager::Clear() {
  sequence_.Stop();
  nextOffer_ = 0;
  hasBroughtNews_ = false;
  QueueOpenOffer();
  ClearTutorial();
}

// ---- battles ----

void TutorialManager::OnBattleStarted(InGameStage& stage) {
  // Until merges were taught, they wait for their lesson.
  stage.Events.areMergesPaused = [&stage] {
    return stage.IsNormal() && !UserDataManager::IsClearTutorial(TutorialType::Tutorial_Evolution);
  };
  battle_[0] = stage.Events.recipeArrived.Listen(CheckTutorial_FirstStage_Direct);
  battle_[1] = stage.Events.ended.Listen([this](bool, float) { Clear(); });
}

void TutorialManager::LateFrame(float) {
  const Session& session = Session::Current();
  if (session.GameStep != GameStep::InGame || session.IsLoading || !InGameStage::IsInstance() ||
      InGameStage::Instance()->IsOver)
    return;
  if (CurrentType() == TutorialType::None) CheckTutorial_FocusLevelUp();  // about the cards that are open
  for (const Check check : battleList)
    if (CurrentType() == TutorialType::None && InGameStage::Instance()->EnableUserAct()) check();
}

/*
 * Runs lists of checks in a fixed order, so that one tutorial or offer starts at a time.
 * Initialize connects the manager to callbacks that the rest of the game can call. In the
 * restaurant, CheckOnEnterOutGamePage starts a routine that walks through a list and waits while
 * something is open; in a battle, OnLateUpdate polls a shorter list. StartTutorial creates a
 * TutorialRunner, which writes the session's CurrentTutorial, and CurrentType and IsBusy read it
 * back. Clear stops the routine before it ends the tutorial, and rewinds the list of offers.
 */
#include "tutorial/tutorial_manager.h"

#include <span>

#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/saving/game_callbacks.h"
#include "restaurant/out_game_manager.h"
#include "tutorial/offers.h"
#include "tutorial/tutorial_checks.h"
#include "tutorial/tutorial_runner.h"
#include "ui/screens/home/menu.h"

COMPONENT(TutorialManager)

namespace {
using Check = void (*)();

// The checks that run when the player enters the restaurant, and after a level-up.
constexpr Check allChecks[] = {
    CheckTutorial_Review,           CheckTutorial_RestaurantWelcome,
    CheckTutorial_Facility_FirePit, CheckTutorial_Facility_Table,
    CheckTutorial_IngredientRunOut, CheckTutorial_HeroRecruit,
    CheckTutorial_HeroEquip,        CheckTutorial_OpenAttendance,
    CheckTutorial_Talent,           CheckTutorial_HeroRecruit_Special,
    CheckTutorial_OpenChapter,      CheckTutorial_OpenDungeon,
    CheckTutorial_OpenRift,         CheckTutorial_OpenInfinityTower,
    CheckTutorial_OpenSpecialItem,  CheckTutorial_Tip,
    CheckTutorial_OutGameSpeedUp,   TryShowPostponedPackageOffer,
};

// The checks that run after allChecks, but only once per visit to the restaurant.
constexpr Check packageOfferChecks[] = {
    CheckPackage_Starter,
    CheckPackage_Growth,
    CheckPackage_RemoveAds,
    CheckPackage_HeroGrowth,
    CheckPackage_DungeonPackage_Stone,
    CheckPackage_DungeonPackage_Ingredient,
    CheckPackage_DungeonPackage_Gold,
};

// The checks that run when the player opens another page, or runs out of ingredients, for example.
constexpr Check pageChecks[] = {
    CheckTutorial_OpenAttendance,    CheckTutorial_Talent, CheckTutorial_OpenDungeon,    CheckTutorial_OpenRift,
    CheckTutorial_OpenInfinityTower, CheckTutorial_Tip,    CheckTutorial_OutGameSpeedUp, CheckTutorial_IngredientRunOut,
};

// The checks that run in each frame of a battle, unless the player has to choose something in a popup.
constexpr Check battleChecks[] = {
    CheckTutorial_TouchToGetExp,
    CheckTutorial_Evolution,
    CheckTutorial_RecipeGet,
    CheckTutorial_AutoCollect,
};

bool IsRestaurantReady() {
  return Session::Current().IsInRestaurant() && OutGameManager::IsInstance() &&
         !OutGameManager::Instance()->OpenSequence();
}

bool IsOnMainPage() {
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  return menu && menu->CurrentMenuType() == MenuType::Main;
}
}  // namespace

TutorialType TutorialManager::CurrentType() { return Session::Current().CurrentTutorial; }
bool TutorialManager::IsBusy() { return CurrentType() != TutorialType::None || OpenPopupCount() > 0; }

// The callbacks aren't removed here when the manager goes away, so each of them tests IsInstance
// at the time of the call and does nothing, or returns false, without a manager.
void TutorialManager::Initialize() {
  GameCallbacks::Get().CheckOnEnterOutGamePage = [](bool onStart) {
    if (IsInstance()) Instance()->CheckOnEnterOutGamePage(onStart);
  };
  GameCallbacks::Get().CheckTutorial_StageSweep = [] {
    if (IsInstance()) ::CheckTutorial_StageSweep();
  };
  GameCallbacks::Get().CheckPackage_HeroRecruit_Bell = [] {
    if (IsInstance()) ::CheckPackage_HeroRecruit_Bell();
  };
  GameCallbacks::Get().CheckPackage_HeroGrowth_NewHero = [](CharacterType hero) {
    if (IsInstance()) ::CheckPackage_HeroGrowth_NewHero(hero);
  };
  GameCallbacks::Get().TryOfferDungeonTickets = [](StageType dungeon) {
    return IsInstance() && ::TryOfferDungeonTickets(dungeon);
  };
  Listen(StonesMissing(), CheckPackage_Stone);
  GameCallbacks::Get().MayTutorialStart = [] {
    if (!IsInstance() || IsBusy()) return false;
    // In the restaurant, an idle manager answers true until the pass has reached its offers and
    // automatic popups are allowed. Where IsRestaurantReady is false, it answers true whenever
    // nothing is running or open.
    const bool areAllTutorialsChecked =
        IsRestaurantReady() && Instance()->areTutorialChecksDone_ && UserDataManager::CanOpenAutomaticPopup();
    return !areAllTutorialsChecked;
  };
  GameCallbacks::Get().SkipTutorialDelay = [] {
    if (IsInstance()) Instance()->nextCheckTime_ = 0;
  };
}

// ---- the lists ----

void TutorialManager::CheckOnEnterOutGamePage(bool onStart) {
  const bool mustRunAllChecks = onStart || (mustRunAllChecksOnMainPage_ && IsOnMainPage());
  if (!tutorialAndOfferChecks_.IsRunning()) {
    tutorialAndOfferChecks_ = Start(SequenceOnEnterOutGamePage(mustRunAllChecks));
  } else if (mustRunAllChecks) {
    // The running routine sees this flag after its current wait and starts over, so two routines
    // never walk through the lists side by side. areTutorialChecksDone_ is cleared right away,
    // because MayTutorialStart would otherwise still rely on the abandoned pass.
    mustRestartWithAllChecks_ = true;
    areTutorialChecksDone_ = false;
  }
}

Routine TutorialManager::SequenceOnEnterOutGamePage(bool onStart) {
  do {
    mustRestartWithAllChecks_ = false;
    co_await Until(IsRestaurantReady);
    const std::span<const Check> checks = onStart ? std::span<const Check>(allChecks) : pageChecks;
    size_t nextCheckIndex = 0;
    // Must be cleared before the checks run, because the loop below sets it again if the player is
    // away from the main page.
    if (onStart) mustRunAllChecksOnMainPage_ = false;
    // A pass over pageChecks ends after its last check, but a full pass must also use up
    // packageOfferChecks. A requested restart ends either kind of pass early.
    const auto isFinished = [&] {
      return mustRestartWithAllChecks_ || (nextCheckIndex == checks.size() &&
                                           (!onStart || nextPackageOfferCheckIndex_ == std::size(packageOfferChecks)));
    };
    // In allChecks, the indices 0 to 16 are tutorials and index 17 is the postponed offer. The
    // inner loop therefore stops at 17, areTutorialChecksDone_ becomes true, and the next round
    // calls index 17 and then the package offers.
    const auto isOfferNext = [&] {
      return nextCheckIndex == checks.size() || checks[nextCheckIndex] == TryShowPostponedPackageOffer;
    };
    areTutorialChecksDone_ = false;
    while (!isFinished()) {
      // This also waits between two checks if the first one has opened something. If the manager
      // is still busy afterwards, the inner loop is skipped and the outer loop waits again.
      co_await Until(
          [this] { return UserDataManager::CanOpenAutomaticPopup() && GetWorld().time.real >= nextCheckTime_; });
      co_await EndOfFrame();
      // Checks the offers one frame later than the tutorials. Otherwise, an offer could open before a popup that the
      // player has just requested.
      while (!isFinished() && !IsBusy() && areTutorialChecksDone_ == isOfferNext()) {
        // Tested before each call, because the player can change pages during the waits. A single
        // check away from the main page is enough to request another full pass.
        mustRunAllChecksOnMainPage_ |= onStart && !IsOnMainPage();
        nextCheckIndex < checks.size() ? checks[nextCheckIndex++]()
                                       : packageOfferChecks[nextPackageOfferCheckIndex_++]();
        // The loop condition required an idle manager, so if it is busy now, this check has opened
        // something. The popup of a package offer doesn't count as a new feature.
        hasShownNewFeature_ |= IsBusy() && !IsPopupOpen("UIPopup_PackageRecommend");
      }
      // After the popup that asks for a rating, skips all other tutorials and offers.
      if (CurrentType() == TutorialType::Review)
        nextCheckIndex = checks.size(), nextPackageOfferCheckIndex_ = std::size(packageOfferChecks);
      areTutorialChecksDone_ = isOfferNext();
    }
    // A restart is requested only for allChecks, even if the pass that was interrupted used
    // pageChecks.
    onStart = true;
  } while (mustRestartWithAllChecks_);
}

// ---- tutorials ----

void TutorialManager::StartTutorial(TutorialType type, Routine (*runSteps)(TutorialRunner& tutorial)) {
  if (CurrentType() != TutorialType::None) return;
  // Begin copies the type to the session, so the runner must have its type before Begin is called.
  const auto setType = [type](TutorialRunner& runner) { runner.type = type; };
  runningTutorial_ = Owner().AddChild("Tutorial").Add<TutorialRunner>(setType);
  runningTutorial_->Begin(runSteps);
}

// At 10.0 real seconds, this moves the next restaurant check to 11.5. The checks in OnLateUpdate
// don't look at this time.
void TutorialManager::DelayNextTutorialCheck() {
  constexpr double delaySeconds = 1.5;
  nextCheckTime_ = GetWorld().time.real + delaySeconds;
}

void TutorialManager::ClearTutorial() {
  if (runningTutorial_) runningTutorial_->End();
}

// The routine is stopped first, so that it can't call another check once the tutorial has ended.
// If the tutorial wasn't saved as done, End requests a full pass, and that request stays set for
// the next visit.
void TutorialManager::Clear() {
  tutorialAndOfferChecks_.Stop();
  nextPackageOfferCheckIndex_ = 0;
  hasShownNewFeature_ = false;
  PostponeShownPackageOffer();
  ClearTutorial();
}

// ---- battles ----

void TutorialManager::OnBattleStarted(InGameStage& stage) {
  // Heroes don't merge before the player has seen the tutorial about merges.
  stage.Events.areMergesPaused = [&stage] {
    // Looked up again at each call, so merges are allowed as soon as the tutorial is saved,
    // without a new battle.
    const bool isMergeTutorialDone = UserDataManager::IsClearTutorial(TutorialType::Tutorial_Evolution);
    return stage.IsNormal() && !isMergeTutorialDone;
  };
  battleSubscriptions_[0] = stage.Events.recipeCollected.Listen(CheckTutorial_FirstStage_Direct);
  battleSubscriptions_[1] = stage.Events.battleEnded.Listen([this](bool, float) { Clear(); });
}

void TutorialManager::OnLateUpdate(float) {
  const Session& session = Session::Current();
  const bool isBattleRunning = session.GameStep == GameStep::InGame && !session.IsLoading &&
                               InGameStage::IsInstance() && !InGameStage::Instance()->IsOver;
  if (!isBattleRunning) return;
  const auto isTutorialRunning = [] { return CurrentType() != TutorialType::None; };
  // Unlike the tutorials in battleChecks, this tutorial can start while the player chooses a card.
  if (!isTutorialRunning()) CheckTutorial_FocusLevelUp();
  // The order of battleChecks is their priority. Both conditions are tested again before each
  // check, because the previous one may have started a tutorial in this same frame.
  for (const Check check : battleChecks)
    if (!isTutorialRunning() && InGameStage::Instance()->EnableUserAct()) check();
}

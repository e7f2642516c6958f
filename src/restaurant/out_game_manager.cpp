/*
 * Puts the restaurant of the selected chapter on screen and runs the popups that greet the player
 * there. LoadProcessComplete replaces the old room, starts its stage, announces it through
 * roomLoaded and then launches the popup routine, which spans many frames. Clear ends both, so the
 * room handle, the routine handle and the popup flag have to be reset together.
 */
#include "restaurant/out_game_manager.h"

#include <fmt/format.h>

#include "engine/world/template.h"
#include "foundation/runtime/load_list.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/saving/game_callbacks.h"
#include "restaurant/out_game_stage.h"
#include "shop/packages.h"
#include "tables/dungeon.h"

COMPONENT(OutGameManager)

Routine OutGameManager::OnLoad(std::function<void(float)> progress) {
  return Function::ExecuteLoadList({this}, std::move(progress));
}

void OutGameManager::LoadProcessComplete() {
  RemoveRoom();
  const int chapter = UserDataManager::SelectedChapterNo(), nextStage = Chapters::GetNextStage(chapter);
  const bool isSelectedStageCleared = UserDataManager::IsClearStage(chapter, UserDataManager::SelectedStageNo());
  const bool isNextStageNew = !UserDataManager::IsClearStage(chapter, nextStage);
  // Moves the selection on only when the selected stage is cleared and its successor isn't. A
  // player who replays a stage whose successor is already cleared keeps his selection.
  if (isSelectedStageCleared && isNextStageNew) UserDataManager::SetSelectedStageNo(nextStage);
  room_ = CreateObject(fmt::format("templates/restaurants/diner{}", chapter), Owner());
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Begin(chapter);
  // Emitted after Begin, so that listeners find a stage whose controllers are already set up.
  roomLoaded.Emit();
  // Two popup routines at once would both write isShowingEntryPopups_, so the earlier one ends
  // first.
  entryPopupsRoutine_.Stop();
  entryPopupsRoutine_ = Start(ShowEntryPopups());
  RequestRiftWeek();
}

// Sends scores that the leaderboard hasn't received yet. Also asks the server for the current rift week if necessary.
void OutGameManager::RequestRiftWeek() const {
  if (!RankDataManager::IsInstance()) return;
  RankDataManager& rankManager = *RankDataManager::Instance();
  const bool isRiftUnlocked = UserDataManager::GetDungeonLv(StageType::Dungeon_Rift) > 1 ||
                              Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  const bool isGameStart = !Session::Current().HasLoadedScene;  // since the start, or since another save was loaded
  const bool isWeekKnown = rankManager.currentState.weekNo > 0 && rankManager.currentState.GetRemainTime() >= 0;
  if (!isGameStart) rankManager.SendTowerFloorsIfNeeded();
  const bool hasUnsentPoints = UserDataManager::UserRiftData.UnsentPoint > 0;
  const int lastPlayedWeek = UserDataManager::UserRiftData.WeekNo;
  // A restart or unsent points force a request even if the week is known. Otherwise the state
  // already held is good enough, and listeners are notified at once.
  const bool mustRequestWeek = isRiftUnlocked && (!isWeekKnown || isGameStart || hasUnsentPoints);
  if (mustRequestWeek)
    rankManager.RequestRiftGetWeekState(lastPlayedWeek, [lastPlayedWeek](Outcome outcome) {
      // Before the player's first battle in the rift, the server needs his name.
      const bool hasNeverPlayedRift = lastPlayedWeek == 0;
      if (outcome == Outcome::Done && hasNeverPlayedRift) GameCallbacks::Get().RequestUpdateUserInfo();
    });
  else
    rankManager.riftStateUpdateNotification.Emit();
}

Routine OutGameManager::ShowEntryPopups() {
  const auto canContinue = [] { return UserDataManager::CanOpenAutomaticPopup(); };
  isShowingEntryPopups_ = true;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  constexpr int hasSpareCards = 2, areCardsConverted = 1;
  if (heroes.ConvertHero == hasSpareCards) {
    OpenPopup("UIPopup_Announce");
    co_await Until(canContinue);
    // Changed only after the popup has closed. If the routine is stopped during the wait, the
    // value stays 2 and the announcement opens again next time.
    heroes.ConvertHero = areCardsConverted;
    heroes.Save(false);
  }
  const bool comesFromBattle = Session::Current().PrevGameStep == GameStep::InGame;
  if (comesFromBattle) UserDataManager::UserResourceData.OnRewardInGameCurrency();
  const RoutineHandle purchases = InAppManager::PurchaseEndProcess();
  co_await UntilEnded(purchases);
  UserDataManager::CheckLevelUp();
  co_await Until(canContinue);
  if (UserDataManager::UserRestaurantData.IsNewFoodPopup()) {
    OpenPopup("UIPopup_NewFood");
    co_await Until(canContinue);
  }
  // Reset before the callback below, so code that it runs sees OpenSequence() as false.
  isShowingEntryPopups_ = false;
  constexpr bool onStart = true;
  GameCallbacks::Get().CheckOnEnterOutGamePage(onStart);
}

void OutGameManager::RemoveRoom() {
  if (!room_) return;
  // The stage must let go of its controllers and tap listener while its object still exists.
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Clear();
  room_->Destroy();
}

void OutGameManager::Clear() {
  // A routine stopped during a wait never reaches its own reset of this flag.
  isShowingEntryPopups_ = false;
  RemoveRoom();
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  entryPopupsRoutine_.Stop();
}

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
#include "playerdata/saving/hooks.h"
#include "restaurant/out_game_stage.h"
#include "shop/packages.h"
#include "tables/dungeon.h"

COMPONENT(OutGameManager)

Routine OutGameManager::OnLoad(std::function<void(float)> progress) {
  return Function::ExecuteLoadList({this}, std::move(progress));
}

void OutGameManager::LoadProcessComplete() {
  Unload();
  const int chapter = UserDataManager::SelectedChapterNo(), nextStage = Chapters::GetNextStage(chapter);
  // If the player has repeated a stage, the next new stage is selected.
  if (UserDataManager::IsClearStage(chapter, UserDataManager::SelectedStageNo()) &&
      !UserDataManager::IsClearStage(chapter, nextStage))
    UserDataManager::SetSelectedStageNo(nextStage);
  room_ = CreateObject(fmt::format("templates/restaurants/diner{}", chapter), Owner());
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Begin(chapter);
  stageLoaded.Emit();
  entryPopups_.Stop();
  entryPopups_ = Start(ShowEntryPopups());
  RequestRiftWeek();
}

// Requests the rift's season if the player has unlocked the rift and the season is unknown or over. Also resends scores
// that no leaderboard has received. Doesn't wait for the responses.
void OutGameManager::RequestRiftWeek() const {
  if (!RankDataManager::IsInstance()) return;
  RankDataManager& rankManager = *RankDataManager::Instance();
  const bool isRiftUnlocked = UserDataManager::GetDungeonLv(StageType::Dungeon_Rift) > 1 ||
                              Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  const bool mayBeOtherSave = !Session::Current().HasLoadedScene;  // at the start and after a reload
  const bool isSeasonKnown = rankManager.currentState.weekNo > 0 && rankManager.currentState.GetRemainTime() >= 0;
  if (!mayBeOtherSave) rankManager.SendMissingFloors();
  const int weekNo = UserDataManager::UserRiftData.WeekNo;
  if (isRiftUnlocked && (!isSeasonKnown || mayBeOtherSave || UserDataManager::UserRiftData.UnsentPoint > 0))
    rankManager.RequestRiftGetWeekState(weekNo, [weekNo](Outcome outcome) {
      // Registers a new player, so that other players can see his name.
      if (outcome == Outcome::Done && weekNo == 0) Hooks::Get().RequestUpdateUserInfo();
    });
  else
    rankManager.riftStateUpdateNotification.Emit();
}

Routine OutGameManager::ShowEntryPopups() {
  const auto canInterrupt = [] { return UserDataManager::CanInterrupt(); };
  isShowingEntryPopups_ = true;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  if (heroes.ConvertHero == 2) {
    OpenPopup("UIPopup_Announce");
    co_await Until(canInterrupt);
    heroes.ConvertHero = 1;
    heroes.Save(false);
  }
  if (Session::Current().PrevGameStep == GameStep::InGame) UserDataManager::UserResourceData.OnRewardInGameCurrency();
  const RoutineHandle purchases = InAppManager::PurchaseEndProcess();
  co_await UntilEnded(purchases);
  UserDataManager::CheckLevelUp();
  co_await Until(canInterrupt);
  if (UserDataManager::UserRestaurantData.IsNewFoodPopup()) {
    OpenPopup("UIPopup_NewFood");
    co_await Until(canInterrupt);
  }
  isShowingEntryPopups_ = false;
  Hooks::Get().CheckOnEnterOutGamePage(true);
}

void OutGameManager::Unload() {
  if (!room_) return;
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Clear();
  room_->Destroy();
}

void OutGameManager::Clear() {
  isShowingEntryPopups_ = false;
  Unload();
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  entryPopups_.Stop();
}

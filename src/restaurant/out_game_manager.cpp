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
  const int chapter = UserDataManager::SelectedChapterNo(), next = Chapters::NextStage(chapter);
  // Who fought an old stage once more is led on to the new one.
  if (UserDataManager::IsClearStage(chapter, UserDataManager::SelectedStageNo()) &&
      !UserDataManager::IsClearStage(chapter, next))
    UserDataManager::SetSelectedStageNo(next);
  room_ = Make(fmt::format("templates/restaurants/diner{}", chapter), Owner());
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Begin(chapter);
  stageLoaded.Emit();
  opening_.Stop();
  opening_ = Start(Open());
  RequestRiftWeek();
}

// The rift's season, for those who have come that far, when it isn't known or has ended meanwhile; and what no board
// has taken goes out again. Nothing waits for the answers.
void OutGameManager::RequestRiftWeek() const {
  if (!RankDataManager::IsInstance()) return;
  RankDataManager& ranks = *RankDataManager::Instance();
  const bool isReached = UserDataManager::GetDungeonLv(StageType::Dungeon_Rift) > 1 ||
                         Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  const bool isOtherSave = !Session::Current().IsInitialize;  // it may be
  const bool isKnown = ranks.currentState.weekNo > 0 && ranks.currentState.GetRemainTime() >= 0;
  if (!isOtherSave) ranks.SendMissedFloors();
  const int weekNo = UserDataManager::UserRiftData.WeekNo;
  if (isReached && (!isKnown || isOtherSave || UserDataManager::UserRiftData.UnsentPoint > 0))
    ranks.RequestRiftGetWeekState(weekNo, [weekNo](Outcome how) {
      if (how == Outcome::Done && weekNo == 0) Hooks::Get().RequestUpdateUserInfo();  // now others can meet him
    });
  else
    ranks.riftStateUpdateNotification.Emit();
}

Routine OutGameManager::Open() {
  const auto canInterrupt = [] { return UserDataManager::CanInterrupt(); };
  openSequence_ = true;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  if (heroes.ConvertHero == 2) {
    OpenPopup("UIPopup_Announce");
    co_await Until(canInterrupt);
    heroes.ConvertHero = 1;
    heroes.Save(false);
  }
  if (Session::Current().PrevGameStep == GameStep::InGame) UserDataManager::UserResourceData.OnRewardInGameCurrency();
  const RoutineHandle purchases = InAppManager::PurchaseEndProcess();
  co_await EndOf(purchases);
  UserDataManager::CheckLevelUp();
  co_await Until(canInterrupt);
  if (UserDataManager::UserRestaurantData.IsNewFoodPopup()) {
    OpenPopup("UIPopup_NewFood");
    co_await Until(canInterrupt);
  }
  openSequence_ = false;
  Hooks::Get().CheckOnEnterOutGamePage(true);
}

void OutGameManager::Unload() {
  if (!room_) return;
  if (OutGameStage* stage = room_->Get<OutGameStage>()) stage->Clear();
  room_->Destroy();
}

void OutGameManager::Clear() {
  openSequence_ = false;
  Unload();
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  opening_.Stop();
}

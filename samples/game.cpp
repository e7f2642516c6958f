// The game itself, for somebody who has never played it.
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"

SAMPLE(Game) {
  // The game brings its own.
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();
  GameManager::OnGameStart(world);
}

SAMPLE(GameLater) { BuildSampleGame(world); }

// He comes home from a chapter's last stage: the branches open by themselves.
SAMPLE(GameNewBranch) {
  BuildSampleGame(world);
  UserDataManager::AddNewOpenChapter(3);
  Travel::Get().ToRestaurant();
  for (int i = 0; i < 200 && Session::Current().IsLoading; ++i) world.Step(0.1);
}

// The ranking of the rift is awaited.
SAMPLE(GameLaterRift) {
  BuildSampleGame(world);
  UserDataManager::SetLevel(8);  // brings more to the buttons around it
  RankDataManager& ranks = *RankDataManager::Instance();
  ranks.currentState = {
      .weekNo = 1, .weekState = 2, .endTime = TimeManager::GetCurrentTime(true) + 3 * TimeManager::Hour};
  ranks.riftStateUpdateNotification.Emit();
  ranks.riftNotification.Emit(RiftNotice::Finish);
}

// The complete game: for a new player, and for a player who has reached the third chapter.
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"

SAMPLE(Game) {
  // The game creates its own LocalizeManager.
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();
  GameManager::OnGameStart(world);
}

SAMPLE(GameLater) { BuildSampleGame(world); }

// The player returns from the last stage of a chapter, and the popup of chapters opens by itself.
SAMPLE(GameNewBranch) {
  BuildSampleGame(world);
  UserDataManager::AddNewOpenChapter(3);
  SceneChanger::Get().ChangeToRestaurant();
  for (int i = 0; i < 200 && Session::Current().IsLoading; ++i) world.PlayFor(0.1);
}

// The rift's week is over, and its ranking isn't ready yet.
SAMPLE(GameLaterRift) {
  BuildSampleGame(world);
  UserDataManager::SetLevel(8);  // at this level, more buttons are visible around the rift's button
  RankDataManager& ranks = *RankDataManager::Instance();
  ranks.currentState = {.weekNo = 1,
                        .weekState = RiftWeekState::Ranking,
                        .endTime = TimeManager::GetCurrentTime(true) + 3 * TimeManager::Hour};
  ranks.riftStateUpdateNotification.Emit();
  ranks.riftNotification.Emit(RiftNotification::Finish);
}

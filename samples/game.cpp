// The game itself, for somebody who has never played it.
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "samples/sample.h"

SAMPLE(Game) {
  // The game brings its own.
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();
  GameManager::OnGameStart(world);
}

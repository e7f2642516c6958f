/*
 * Chooses the generator on each call, so a change of World takes effect immediately.
 */
#include "foundation/values/game_random.h"

#include "engine/world/world.h"

Random& GetRandom() {
  static Random randomWithoutWorld;
  return World::Exists() ? World::Current().random : randomWithoutWorld;
}

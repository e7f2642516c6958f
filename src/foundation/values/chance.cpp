/*
 * Chooses between the world's generator and a static one.
 */
#include "foundation/values/chance.h"

#include "engine/world/world.h"

Random& GetRandom() {
  static Random random;
  return World::Exists() ? World::Current().random : random;
}

#include "foundation/runtime/session.h"

#include "engine/world/world.h"

Session& Session::Current() {
  static Session session;
  static int owner = 0;
  const int world = World::Exists() ? World::Current().Root().Id() : 0;
  if (owner != world) {
    owner = world;
    session = Session();
  }
  return session;
}

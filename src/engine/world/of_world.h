// A value that every world has for itself: who asks in a new world finds a fresh one.
//
//   ++OfWorld<Steps>().count;
#pragma once

#include <utility>

#include "engine/world/world.h"

template <class T>
T& PerWorld() {
  static T value;
  static int owner = 0;
  const int world = World::Exists() ? World::Current().Root().Id() : 0;
  if (std::exchange(owner, world) != world) value = T();
  return value;
}

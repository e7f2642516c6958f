// PerWorld returns a value of type T that exists once for each World. A new World starts with a new value.
//
//   ++PerWorld<Steps>().count;
#pragma once

#include <utility>

#include "engine/world/world.h"

template <class T>
T& PerWorld() {
  static T value;
  static int worldOfValue = 0;
  const int currentWorld = World::Exists() ? World::Current().Root().Id() : 0;
  if (std::exchange(worldOfValue, currentWorld) != currentWorld) value = T();
  return value;
}

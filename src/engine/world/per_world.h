// GetOrCreateForWorld returns a value of type T that exists once for each World. A new World starts with a new value.
//
//   ++GetOrCreateForWorld<Steps>().count;
#pragma once

#include "engine/world/world.h"

template <class T>
T& GetOrCreateForWorld() {
  static T value;
  static int worldIdOfValue = 0;
  const int currentWorldId = World::Exists() ? World::Current().Root().Id() : 0;
  const bool isNewWorld = worldIdOfValue != currentWorldId;
  if (isNewWorld) {
    worldIdOfValue = currentWorldId;
    value = T();
  }
  return value;
}

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files/assets.h"
#include "engine/world/world.h"
#include "foundation/runtime/time_manager.h"

// Time passes only when a test lets its world go on.
static WallClock OfWorld() {
  const auto now = [] { return 1800000000 + (World::Exists() ? World::Current().time.real : 0); };
  return {now, [] { return 0.0; }, now};
}

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  setenv("LC_ALL", "C", 1);                        // the game speaks the computer's language, and tests expect English
  std::filesystem::current_path(AssetPath(".."));  // tests name the project's files from there
  WallClock::ofNewGames = OfWorld;
  return RUN_ALL_TESTS();
}

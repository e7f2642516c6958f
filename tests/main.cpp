#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files/assets.h"
#include "engine/files/store.h"
#include "engine/world/world.h"
#include "foundation/runtime/time_manager.h"

// Time passes only when a test lets its world go on.
static WallClock OfWorld() {
  const auto now = [] { return 1800000000 + (World::Exists() ? World::Current().time.real : 0); };
  return {now, [] { return 0.0; }, now};
}

// Whatever the last test has left behind.
struct Beginning : testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    setenv("LC_ALL", "C", 1);  // the game speaks the computer's language, and tests expect English
    Store::Get().Clear();      // without a file it keeps what was saved
  }
};

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  std::filesystem::current_path(AssetPath(".."));  // tests name the project's files from there
  WallClock::ofNewGames = OfWorld;
  testing::UnitTest::GetInstance()->listeners().Append(new Beginning);
  return RUN_ALL_TESTS();
}

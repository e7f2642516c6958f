#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files/assets.h"
#include "engine/files/key_value_store.h"
#include "engine/world/world.h"
#include "foundation/runtime/time_manager.h"

// Replaces the function of the C library, so that tests don't wait for the disk.
extern "C" int fsync(int) { return 0; }

// The time of tests depends only on the World, so it passes only when a test runs frames.
static WallClock MakeTestClock() {
  const auto now = [] { return 1800000000 + (World::Exists() ? World::Current().time.real : 0); };
  return {now, [] { return 0.0; }, now};
}

// Resets what the previous test may have changed.
struct ResetBeforeEachTest : testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    setenv("LC_ALL", "C", 1);      // the game starts in the system's language, and the tests expect English
    KeyValueStore::Get().Clear();  // the KeyValueStore has no file in tests, but keeps its entries in memory
  }
};

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  std::filesystem::current_path(AssetPath(".."));  // tests use paths relative to the project's folder
  WallClock::makeClock = MakeTestClock;
  testing::UnitTest::GetInstance()->listeners().Append(new ResetBeforeEachTest);
  return RUN_ALL_TESTS();
}

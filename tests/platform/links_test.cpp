#include "platform/links.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/files/folders.h"

// Whoever is told that nothing can open a page shows its address instead.
TEST(Links, OpenOnlyWhereSomethingOpensThem) {
  const TemporaryFolders folders;
  const std::string before = std::getenv("PATH"), opener = DataFolder("xdg-open"), opened = DataFolder("opened");
  ASSERT_EQ(WriteFile(opener, "#!/bin/sh\necho \"$1\" > " + opened + ".new && mv " + opened + ".new " + opened), "");
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0);
  const std::string path = "/nowhere:" + DataFolder();
  setenv("PATH", path.c_str(), 1);
  EXPECT_FALSE(OpenLink("https://a.example/?b&c"));  // it isn't a program yet
  std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
  setenv("PATH", (path + ":" + before).c_str(), 1);
  EXPECT_TRUE(OpenLink("https://a.example/?b&c"));
  setenv("PATH", before.c_str(), 1);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  for (int tries = 0; tries < 500 && !std::filesystem::exists(opened); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_EQ(ReadFile(opened), "https://a.example/?b&c\n");
}

/*
 * Checks that OpenLink finds its program through PATH and passes the address on unchanged, with a
 * shell script named xdg-open that writes its argument to a file.
 */
#include "platform/links.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/files/folders.h"

// If no program can open a link, the game shows its address instead.
TEST(Links, AreOpenedOnlyIfTheProgramExists) {
  const TemporaryFolders folders;
  const std::string originalPath = std::getenv("PATH"), opener = GetDataPath("xdg-open"),
                    openedLinkFile = GetDataPath("opened");
  // The script renames the finished file, so the wait below can't end with a file that is still
  // empty.
  ASSERT_EQ(WriteFile(opener, "#!/bin/sh\necho \"$1\" > " + openedLinkFile + ".new && mv " + openedLinkFile + ".new " +
                                  openedLinkFile),
            "");
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0);
  const std::string path = "/nowhere:" + GetDataPath();
  setenv("PATH", path.c_str(), 1);
  EXPECT_FALSE(OpenLink("https://a.example/?b&c"));  // the file isn't executable yet
  std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
  // The script itself needs the original folders to find mv.
  setenv("PATH", (path + ":" + originalPath).c_str(), 1);
  EXPECT_TRUE(OpenLink("https://a.example/?b&c"));
  setenv("PATH", originalPath.c_str(), 1);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  // The script runs in the background, and gets up to 500 × 20 ms = 10 seconds.
  for (int tries = 0; tries < 500 && !std::filesystem::exists(openedLinkFile); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_EQ(ReadFile(openedLinkFile), "https://a.example/?b&c\n");
}

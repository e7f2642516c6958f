#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files/assets.h"

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  setenv("LC_ALL", "C", 1);                        // the game speaks the computer's language, and tests expect English
  std::filesystem::current_path(AssetPath(".."));  // tests name the project's files from there
  return RUN_ALL_TESTS();
}

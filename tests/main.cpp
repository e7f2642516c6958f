#include <gtest/gtest.h>

#include <filesystem>

#include "engine/files/assets.h"

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  std::filesystem::current_path(AssetPath(".."));  // tests name the project's files from there
  return RUN_ALL_TESTS();
}

#include <gtest/gtest.h>

#include <filesystem>

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  // Assets are read from the project's folder, wherever the program was started.
  std::filesystem::current_path(SOURCE_FOLDER);
  return RUN_ALL_TESTS();
}

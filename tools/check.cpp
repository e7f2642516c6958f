// Checks all files in assets/ without running the game. `check` prints each error with file and line, and returns 1 if
// there are any.
#include "tools/check/check.h"

#include <cstdio>
#include <string_view>

int main(int count, char** arguments) {
  if (count > 1) {
    std::puts("check    checks all files in assets/, and prints each error with its file and line");
    return std::string_view(arguments[1]) != "--help";
  }
  const std::vector<std::string> errors = CheckAssets();
  for (const std::string& error : errors) std::printf("%s\n", error.c_str());
  std::printf("%zu error%s\n", errors.size(), errors.size() == 1 ? "" : "s");
  return errors.empty() ? 0 : 1;
}

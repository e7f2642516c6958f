// Opens everything below assets/ without playing: `check` lists all faults with file and line, and ends with 1 if there
// are any.
#include "tools/check/check.h"

#include <cstdio>
#include <string_view>

int main(int count, char** arguments) {
  if (count > 1) {
    std::puts("check    opens everything below assets/, and lists each fault with its file and line");
    return std::string_view(arguments[1]) != "--help";
  }
  const std::vector<std::string> faults = CheckAssets();
  for (const std::string& fault : faults) std::printf("%s\n", fault.c_str());
  std::printf("%zu fault%s\n", faults.size(), faults.size() == 1 ? "" : "s");
  return faults.empty() ? 0 : 1;
}

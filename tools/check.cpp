// Opens everything below assets/ without playing: `check` lists all faults with file and line, and ends with 1 if there
// are any.
#include "tools/check/check.h"

#include <cstdio>

int main() {
  const std::vector<std::string> faults = CheckAssets();
  for (const std::string& fault : faults) std::printf("%s\n", fault.c_str());
  std::printf("%zu fault%s\n", faults.size(), faults.size() == 1 ? "" : "s");
  return faults.empty() ? 0 : 1;
}

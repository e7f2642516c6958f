// Checks the order of the modules, which are the folders of src/. A module may include only itself and earlier modules.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace {

std::vector<std::string> GetModules() {
  std::vector<std::string> modules;
  std::istringstream list(MODULES);
  for (std::string module; std::getline(list, module, ',');) modules.push_back(module);
  return modules;
}

// Returns the index of the file's module, or -1 if it belongs to none.
int FindModuleIndex(const std::vector<std::string>& modules, const std::string& file) {
  for (size_t i = 0; i < modules.size(); ++i)
    if (file.starts_with(modules[i] + "/")) return int(i);
  return -1;
}

TEST(Modules, IncludeNoLaterModules) {
  const std::vector<std::string> modules = GetModules();
  const std::regex includePattern(R"re(^#include "([^"]+)")re");
  std::vector<std::string> errors;
  int fileCount = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator("src")) {
    if (!entry.is_regular_file() || entry.path().parent_path() == "src") continue;  // main.cpp may include all modules
    const std::string file = entry.path().lexically_relative("src").generic_string();
    const int module = FindModuleIndex(modules, file);
    if (module < 0) errors.push_back(file + " belongs to no module");
    std::ifstream text(entry.path());
    std::smatch match;
    for (std::string line; std::getline(text, line);)
      if (std::regex_search(line, match, includePattern) && FindModuleIndex(modules, match[1].str()) > module)
        errors.push_back(file + " includes " + match[1].str());
    ++fileCount;
  }
  EXPECT_GT(fileCount, 100);
  EXPECT_THAT(errors, testing::IsEmpty());
}

}  // namespace

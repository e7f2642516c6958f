// The folders of the source in their order: each uses only itself and those before it.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace {

std::vector<std::string> Modules() {
  std::vector<std::string> rooms;
  // HOUSE is a text defined by the build, with the folders separated by commas. Their order is the
  // rule that is tested.
  std::istringstream list(HOUSE);
  for (std::string room; std::getline(list, room, ',');) rooms.push_back(room);
  return rooms;
}

// Its place among the rooms, or -1.
int ModuleOf(const std::vector<std::string>& house, const std::string& file) {
  // The slash makes the whole folder name count, so a folder does not match another that only
  // begins with its name.
  for (size_t i = 0; i < house.size(); ++i)
    if (file.starts_with(house[i] + "/")) return int(i);
  return -1;
}

TEST(House, NobodyIncludesALaterRoom) {
  const std::vector<std::string> house = Modules();
  // The delimiter `re` is needed because the pattern itself contains a bracket followed by a
  // quote, which would end a plain raw string.
  const std::regex include(R"re(^#include "([^"]+)")re");
  std::vector<std::string> wrong;
  int files = 0;
  // The path is relative, so the test has to run in the directory that contains src.
  for (const auto& entry : std::filesystem::recursive_directory_iterator("src")) {
    if (!entry.is_regular_file() || entry.path().parent_path() == "src") continue;  // main.cpp knows everyone
    const std::string file = entry.path().lexically_relative("src").generic_string();
    const int room = ModuleOf(house, file);
    if (room < 0) wrong.push_back(file + " stands in no room");
    std::ifstream text(entry.path());
    std::smatch found;
    // An included file outside the folders has the place -1, which is never greater than `room`,
    // so such headers are not reported. `found` points into `line` and must be read before the
    // next line replaces it.
    for (std::string line; std::getline(text, line);)
      if (std::regex_search(line, found, include) && ModuleOf(house, found[1]) > room)
        wrong.push_back(file + " includes " + found[1].str());
    ++files;
  }
  // Without this check a search that finds hardly any files would pass, as it would also find no
  // wrong include.
  EXPECT_GT(files, 100);
  EXPECT_THAT(wrong, testing::IsEmpty());
}

}  // namespace

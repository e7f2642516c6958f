// What ./play does before the game starts, tried with a very small game.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdio>
#include <filesystem>

#include "engine/files/folders.h"

namespace files = std::filesystem;

// Building the real one takes minutes, and a change that isn't built is worse.
TEST(PrepareTest, BuildsWhatHasChangedAndNothingElse) {
  const TemporaryFolders folders;
  const std::string tools = CacheFolder("tools"), games = CacheFolder("games"), game = games + "/Tom's & Ann's";
  files::create_directories(tools);
  for (const char* folder : {"src", "players", "samples", "tests", "tools", "benchmarks"})
    files::create_directories(game + "/" + folder);
  for (const char* program : {"play", "tools/prepare"}) files::copy(program, game + "/" + program);
  WriteFile(game + "/CMakeLists.txt",
            "cmake_minimum_required(VERSION 3.25)\nproject(game LANGUAGES CXX)\nadd_executable(hearth src/main.cpp)\n");
  WriteFile(game + "/src/main.cpp", "#include <cstdio>\n#include \"word.h\"\nint main() { std::puts(WORD); }\n");
  // All is installed, and who compiles is heard.
  WriteFile(tools + "/dpkg-query", "#!/bin/sh\nprintf '%s=installed ' \"$@\"\n");
  WriteFile(tools + "/cmake", "#!/bin/sh\necho building >&3\nPATH=${PATH#*:} exec cmake \"$@\"\n");
  for (const char* program : {"/dpkg-query", "/cmake"}) files::permissions(tools + program, files::perms::owner_all);

  constexpr struct {
    const char *change, *says;
    bool isBuilt;
  } starts[] = {{"echo '#define WORD \"new\"' > src/word.h", "new", true},
                {"", "new", false},
                {"mv \"$PWD\" ../moved; cd ../moved", "new", false},
                {"cp -r . ../copied; rm -r ../moved; cd ../copied", "new", false},
                {"echo '#define WORD \"changed\"' > src/word.h", "changed", true},
                {"echo '#define WORD \"older\"' > src/word.h; touch -d '-2 days' src/word.h", "older", true},
                {"find . -exec touch -d '+9 hours' {} +", "older", false},
                {"echo '#define WORD \"now\"' > src/word.h", "now", true},
                {"echo '#define WORD wrong' > src/word.h", "wrong", true},
                {"", "wrong", true}};
  for (const auto& [change, says, isBuilt] : starts) {
    const std::string command =
        "exec 3>&1; cd '" + games + "'/*; " + change + "\nPATH='" + tools + "':$PATH ./play 2>&1";
    FILE* output = popen(command.c_str(), "r");
    std::string said;
    for (int letter; (letter = std::fgetc(output)) != EOF;) said += char(letter);
    EXPECT_EQ(WEXITSTATUS(pclose(output)) != 0, std::string_view(says) == "wrong") << change;
    EXPECT_THAT(said, testing::HasSubstr(says)) << change;
    EXPECT_EQ(said.find("building") != said.npos, isBuilt) << change << said;
  }
}

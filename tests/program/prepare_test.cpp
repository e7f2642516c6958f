// Tests the script ./play, which builds the game if necessary, with a very small game.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdio>
#include <filesystem>

#include "engine/files/folders.h"

namespace files = std::filesystem;

// The script must not build without a change, because this takes minutes. And it must never start an outdated build.
TEST(PrepareTest, BuildsTheGameOnlyAfterAChange) {
  const TemporaryFolders folders;
  const std::string fakeTools = GetCachePath("tools"), gamesFolder = GetCachePath("games"),
                    gameFolder = gamesFolder + "/Tom's & Ann's";
  files::create_directories(fakeTools);
  for (const char* folder : {"src", "players", "samples", "tests", "tools", "benchmarks"})
    files::create_directories(gameFolder + "/" + folder);
  for (const char* program : {"play", "tools/prepare"}) files::copy(program, gameFolder + "/" + program);
  WriteFile(gameFolder + "/CMakeLists.txt",
            "cmake_minimum_required(VERSION 3.25)\nproject(game LANGUAGES CXX)\nadd_executable(hearth src/main.cpp)\n");
  WriteFile(gameFolder + "/src/main.cpp", "#include <cstdio>\n#include \"word.h\"\nint main() { std::puts(WORD); }\n");
  // This system has all programs except those that install packages, and each call of cmake is printed.
  const std::string systemTools = GetCachePath("system");
  files::create_directories(systemTools);
  for (const char* folder : {"/usr/local/bin", "/usr/bin"})
    for (const auto& program : files::directory_iterator(folder))
      if (const std::string name = program.path().filename(); name != "apt-get" && name != "dpkg-query")
        if (const std::string link = systemTools + "/" + name; !files::is_symlink(link))
          files::create_symlink(program.path(), link);
  WriteFile(fakeTools + "/cmake", "#!/bin/sh\necho building >&3\nPATH=${PATH#*:} exec cmake \"$@\"\n");
  files::permissions(fakeTools + "/cmake", files::perms::owner_all);

  // Like the name of a missing library, this error is only in a status message.
  constexpr const char* addConfigurationError =
      "rm build/build.ninja; printf 'message(STATUS wrong)\\nmessage(FATAL_ERROR)' >> CMakeLists.txt";
  constexpr struct {
    const char *change, *expectedOutput;
    bool isBuildExpected;
  } starts[] = {{"echo '#define WORD \"new\"' > src/word.h", "new", true},
                {"", "new", false},
                {"mv \"$PWD\" ../moved; cd ../moved", "new", false},
                {"cp -r . ../copied; rm -r ../moved; cd ../copied", "new", false},
                {"echo '#define WORD \"changed\"' > src/word.h", "changed", true},
                {"echo '#define WORD \"older\"' > src/word.h; touch -d '-2 days' src/word.h", "older", true},
                {"find . -exec touch -d '+9 hours' {} +", "older", false},
                {"echo '#define WORD \"now\"' > src/word.h", "now", true},
                {"echo '#define WORD wrong' > src/word.h", "wrong", true},
                {"", "wrong", true},
                {addConfigurationError, "wrong", true}};
  for (const auto& [change, expectedOutput, isBuildExpected] : starts) {
    const std::string command = "exec 3>&1; cd '" + gamesFolder + "'/*; " + change + "\nPATH='" + fakeTools + ":" +
                                systemTools + "' ./play 2>&1";
    FILE* output = popen(command.c_str(), "r");
    std::string printedText;
    for (int letter; (letter = std::fgetc(output)) != EOF;) printedText += char(letter);
    EXPECT_EQ(WEXITSTATUS(pclose(output)) != 0, std::string_view(expectedOutput) == "wrong") << change;
    EXPECT_THAT(printedText, testing::HasSubstr(expectedOutput)) << change;
    EXPECT_EQ(printedText.find("building") != printedText.npos, isBuildExpected) << change << printedText;
  }
}

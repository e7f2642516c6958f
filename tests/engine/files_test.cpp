/*
 * Checks the folder helpers and the settings file against real files. A TemporaryFolders object
 * supplies the folders of a test while it exists, so it has to be created before the first call of
 * GetDataPath or GetCachePath. The tests change a file behind the back of the code and then
 * compare what the file contains with what the code returns. LoggedErrors collects the messages in
 * their order, so tests can also prove that a message doesn't come twice.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <thread>
#include <vector>

#include "engine/files/folders.h"
#include "engine/files/settings.h"
#include "logged_errors.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// Keeps only the nine permission bits, because st_mode also contains the file type. If stat fails,
// info stays zero, and the result 0 differs from each mode that the tests expect.
int GetPermissions(const std::string& path) {
  struct stat info {};
  stat(path.c_str(), &info);
  return info.st_mode & 0777;
}
}  // namespace

TEST(Folders, FollowTheSystemsRulesAndAreReadableOnlyByTheirOwner) {
  std::string home;
  {
    // The block ends the life of these folders early, so that their removal can be checked below.
    const TemporaryFolders folders;
    home = std::filesystem::path(GetDataPath()).parent_path();
    EXPECT_EQ(GetPermissions(GetDataPath()), 0700);
    EXPECT_EQ(GetCachePath("packs"), GetCachePath() + "/packs");
    EXPECT_EQ(ReplaceFile(GetDataPath("file"), "text"), "");
    EXPECT_EQ(GetPermissions(GetDataPath("file")), 0600);
    EXPECT_EQ(ReadFile(GetDataPath("file")), "text");

    std::string error;
    // Without an error text the file simply doesn't exist, which is normal at a first start. A
    // folder exists but can't be read as a file, so it does give a text.
    EXPECT_FALSE(ReadFile(GetDataPath("none"), &error));
    EXPECT_EQ(error, "");
    EXPECT_FALSE(ReadFile(GetDataPath(), &error));
    EXPECT_NE(error, "");
  }
  EXPECT_FALSE(std::filesystem::exists(home));

  // Copied before the first setenv, because that call may invalidate the pointer that getenv
  // returned.
  const std::string previousHome = std::getenv("HOME") ? std::getenv("HOME") : "";
  setenv("HOME", home.c_str(), 1);
  setenv("XDG_DATA_HOME", (home + "/own").c_str(), 1);
  // The XDG rules demand absolute paths. A relative one is ignored, and the folder below HOME is
  // used instead.
  setenv("XDG_CACHE_HOME", "relative", 1);
  EXPECT_EQ(GetDataPath(), home + "/own/hearth-and-horde");
  EXPECT_EQ(GetCachePath(), home + "/.cache/hearth-and-horde");
  EXPECT_EQ(GetPermissions(GetCachePath()), 0700);
  for (const char* name : {"XDG_DATA_HOME", "XDG_CACHE_HOME"}) unsetenv(name);
  setenv("HOME", previousHome.c_str(), 1);
  std::filesystem::remove_all(home);
}

// GetCachePath is called for each picture.
TEST(Folders, ReportOnlyOnceThatTheCacheFolderIsMissing) {
  const TemporaryFolders folders;
  const LoggedErrors reports;
  const std::string cache = GetCachePath();
  // A file now has the name of the folder, so the folder can't be created again. The path is
  // returned nevertheless.
  std::filesystem::remove(cache);
  WriteFile(cache, "");
  for (int i = 0; i < 3; ++i) EXPECT_EQ(GetCachePath("pictures"), cache + "/pictures");
  EXPECT_THAT(reports, ElementsAre(cache + ": File exists"));
}

TEST(Folders, AFileStaysCompleteWhenSeveralThreadsReplaceIt) {
  const TemporaryFolders folders;
  std::vector<std::thread> writers;
  // Each thread writes a text of one repeated letter, so a file with two letters or a wrong length
  // reveals that two replacements were mixed.
  for (const char character : {'a', 'b', 'c', 'd'})
    writers.emplace_back([text = std::string(100'000, character), path = GetDataPath("file")] {
      for (int i = 0; i < 20; ++i) EXPECT_EQ(ReplaceFile(path, text), "");
    });
  for (std::thread& writer : writers) writer.join();
  const std::string text = ReadFile(GetDataPath("file")).value_or("");
  EXPECT_TRUE(text.size() == 100'000 && text.find_first_not_of(text[0]) == std::string::npos);
  // A temporary file that a replacement left behind would show up here.
  for (const auto& file : std::filesystem::directory_iterator(GetDataPath())) EXPECT_EQ(file.path().filename(), "file");
}

class SettingsTest : public testing::Test {
 protected:
  // Members are initialized in this order: the folders must exist before path asks for them.
  const TemporaryFolders folders;
  const std::string path = GetDataPath("settings.json");
  LoggedErrors reports;
  Settings settings;
};

TEST_F(SettingsTest, AddKeepsTheLinesThatPeopleWrote) {
  settings.Open(path);
  EXPECT_TRUE(settings.IsValid());
  EXPECT_TRUE(settings.AddMissingSetting("key", "a \"secret\""));
  EXPECT_EQ(GetPermissions(path), 0600);
  EXPECT_EQ(settings.GetValue<std::string>("key"), "a \"secret\"");

  // The comments contain braces, too. The new line must follow the brace that opens the object,
  // not the one in "{names}".
  WriteFile(path, "// {names}\n{\n  \"server\": \"here\",  // {mine}\n  \"count\": 3\n}\n");
  settings.Open(path);
  EXPECT_FALSE(settings.Has("key"));
  EXPECT_TRUE(settings.AddMissingSetting("key", "secret"));
  EXPECT_FALSE(settings.AddMissingSetting("server", "there"));
  EXPECT_EQ(ReadFile(path),
            "// {names}\n{\n  \"key\":\"secret\",\n  \"server\": \"here\",  // {mine}\n  \"count\": 3\n}\n");
  settings.Open(path);
  EXPECT_EQ(settings.GetValue<std::string>("key"), "secret");
  EXPECT_EQ(settings.GetValue<int>("count"), 3);

  // AddMissingSetting looks at the file again. It finds the new "account", keeps it and takes over
  // its value "mine" instead of "made up".
  WriteFile(path, "{\n  \"server\": \"there\",\n  \"account\": \"mine\"\n}\n");  // edited while the game is running
  EXPECT_TRUE(settings.AddMissingSetting("name", "new"));
  EXPECT_TRUE(settings.AddMissingSetting("account", "made up"));
  EXPECT_EQ(settings.GetValue<std::string>("account"), "mine");
  EXPECT_EQ(settings.GetValue<std::string>("server"), "here");  // the edited value is used only after the next start
  EXPECT_EQ(ReadFile(path), "{\n  \"name\":\"new\",\n  \"server\": \"there\",\n  \"account\": \"mine\"\n}\n");
  // A file that ends in the middle of a name can't be extended, so it must stay as it is, byte for
  // byte.
  WriteFile(path, "{\n  \"serv");
  EXPECT_FALSE(settings.AddMissingSetting("more", "new"));
  EXPECT_EQ(ReadFile(path), "{\n  \"serv");
  EXPECT_EQ(settings.GetValue<int>("none", 4), 4);
}

TEST_F(SettingsTest, ErrorMessagesDontContainSecretValues) {
  WriteFile(path, "{\n  \"key\": \"secret,\n  \"server\": \"here\",\n  \"pin\": 4711\n}\n");
  settings.Open(path);
  EXPECT_FALSE(settings.IsValid());
  EXPECT_EQ(settings.GetValue<std::string>("server"), "here");
  for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(settings.GetValue<std::string>("pin", "none"), "none");
  EXPECT_FALSE(settings.AddMissingSetting("key", "another"));
  // One report each for the broken line, the wrong type and the refused addition. The second
  // request for "pin" adds none.
  EXPECT_THAT(reports, ElementsAre(HasSubstr(path + ":2: "), HasSubstr(path + ":4: \"pin\""), HasSubstr("damaged")));
  for (const std::string& report : reports) EXPECT_THAT(report, Not(testing::ContainsRegex("secret|4711|another")));
}

/*
 * Checks that saved entries survive whatever happens to the program or its files: damage, missing
 * permissions, a full disk and a sudden end. A store holds its entries in memory, and FlushAndWait
 * reports whether they have reached the disk. Beside the current file lies the version before it,
 * with the suffix ".previous", from which a store recovers if the current one is damaged. Most
 * tests prepare these two files with WriteTwice, spoil something and look at what a newly opened
 * store returns.
 */
#include "engine/files/key_value_store.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "engine/files/folders.h"
#include "logged_errors.h"

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
class StoreTest : public testing::Test {
 protected:
  TemporaryFolders folders;
  std::string path = GetDataPath("store");
  LoggedErrors reports;

  // Saves two versions that differ in every entry, one after the other.
  void WriteTwice() {
    // The store is local, so it no longer uses the folder when a test opens its own.
    KeyValueStore store;
    store.Open(path);
    for (const std::string& version : {"old"s, "new"s}) {
      store.SetText("name", version);
      store.SetText(version, "only here");
      store.SetInt("count", version == "old" ? 1 : 2);
      ASSERT_TRUE(store.FlushAndWait());
      // Removed only after the flush, so the first file still contains "old" and the second
      // contains "new" but not "old". A mixture of both would be noticed.
      store.Remove(version);
    }
  }
};
}  // namespace

TEST_F(StoreTest, AFlushSavesAllEntries) {
  // A backslash before an "n" stands beside a real line break, so both must be distinguishable in
  // the file. The suffix s keeps the \0 and everything after it.
  const std::string specialCharacters = "a\\n\tb\n\\\0 가\r\\"s;
  KeyValueStore store;
  EXPECT_TRUE(store.Open(path));
  store.SetText(specialCharacters, specialCharacters);
  store.SetText("", "");
  store.SetInt("least", INT64_MIN);
  store.SetInt("gone", 1);
  store.Remove("gone");
  EXPECT_TRUE(store.FlushAndWait());
  // Not flushed, so opening the file again discards this entry and GetInt returns its default of
  // 7.
  store.SetInt("late", 1);

  EXPECT_TRUE(store.Open(path));
  EXPECT_EQ(store.GetText(specialCharacters), specialCharacters);
  EXPECT_TRUE(store.Has(""));
  EXPECT_EQ(store.GetInt("least"), INT64_MIN);
  EXPECT_FALSE(store.Has("gone"));
  EXPECT_EQ(store.GetInt("late", 7), 7);
  // An entry of another type counts like a missing one and gives the default.
  EXPECT_EQ(store.GetText("least", "no text"), "no text");

  store.Clear();
  EXPECT_TRUE(store.FlushAndWait());
  store.Open(path);
  EXPECT_FALSE(store.Has(specialCharacters));
  EXPECT_THAT(reports, ElementsAre());
}

TEST_F(StoreTest, ADamagedFileNeverGivesWrongValues) {
  WriteTwice();
  const std::string current = ReadFile(path).value(), previous = ReadFile(path + ".previous").value();
  std::vector<std::string> damagedTexts;
  for (size_t i = 0; i < current.size(); ++i) {
    // The file as it would be if writing had stopped before byte i. For i = 0 it is empty.
    damagedTexts.push_back(current.substr(0, i));
    // Flips the lowest bit, then the bit that separates small from capital letters, and finally
    // turns the byte into a line break. For 'a' the last value is 0x61 ^ 0x0a = 0x6b, and 0x61 ^
    // 0x6b gives 0x0a. It is 0 if the byte already is a line break, and then nothing would change.
    for (const char flip : {0x01, 0x20, int(current[i] ^ '\n')}) {
      if (!flip) continue;
      damagedTexts.push_back(current);
      damagedTexts.back()[i] ^= flip;
    }
  }
  for (const std::string& text : damagedTexts) {
    ASSERT_EQ(WriteFile(path, text), "");
    KeyValueStore store;
    store.Open(path);
    const std::string name = store.GetText("name");
    const int64_t count = store.GetInt("count");
    // Either version is acceptable, but not a value that was never saved.
    ASSERT_TRUE((name == "old" || name == "new") && (count == 1 || count == 2)) << text;
    // A missing entry gives the same text as an intact one, so this fails only for a changed text.
    for (const char* version : {"old", "new"}) ASSERT_EQ(store.GetText(version, "only here"), "only here");
  }
}

TEST_F(StoreTest, DamagedFilesAreRenamedAndNeverOverwritten) {
  WriteTwice();
  WriteFile(path, "rubbish");
  KeyValueStore store;
  store.Open(path);
  // The current file is unusable, so the values come from the previous version.
  EXPECT_EQ(store.GetText("name"), "old");
  EXPECT_THAT(reports, Contains(HasSubstr(path + ": damaged")));
  EXPECT_TRUE(store.FlushAndWait());
  EXPECT_EQ(ReadFile(path + ".kept"), "rubbish");

  // Now both versions are damaged, and the store begins without entries.
  WriteFile(path, "rubbish 2");
  WriteFile(path + ".previous", "rubbish 3");
  store.Open(path);
  EXPECT_FALSE(store.Has("name"));
  // Several flushes replace both the current and the previous file, so the damaged ones survive
  // only if they were renamed before.
  for (int i = 0; i < 3; ++i) {
    store.SetInt("count", i);
    EXPECT_TRUE(store.FlushAndWait());
  }
  // The name ".kept" is already taken by the first damaged file, so a number is added.
  EXPECT_EQ(ReadFile(path + ".kept-2"), "rubbish 2");
  EXPECT_EQ(ReadFile(path + ".previous.kept"), "rubbish 3");
  store.Open(path);
  EXPECT_EQ(store.GetInt("count"), 2);
}

// The player's folder contains files that belong to the administrator, who has copied a backup there.
TEST_F(StoreTest, NothingIsWrittenIfAFileCantBeRead) {
  WriteTwice();
  WriteFile(path + ".key", "key");
  constexpr uid_t player = 65534;
  // An administrator can read every file, so the test must switch to another user.
  const bool isAdministrator = geteuid() == 0;
  const std::string home = GetDataPath();
  // Gives the data folder and the two folders above it to the player, who must be able to work in
  // them. The group -1 stays unchanged.
  std::filesystem::path folder = home;
  for (int i = 0; isAdministrator && i < 3; ++i, folder = folder.parent_path())
    ASSERT_EQ(chown(folder.c_str(), player, gid_t(-1)), 0);
  // Only one of the three files is unreadable in each round, and each of them alone must prevent
  // writing.
  for (const std::string suffix : {"", ".key", ".previous"}) {
    const std::string file = path + suffix;
    if (isAdministrator) {
      // Also returns the file of the last round to the player.
      for (const std::string other : {"", ".key", ".previous"})
        ASSERT_EQ(chown((path + other).c_str(), other == suffix ? 0 : player, gid_t(-1)), 0);
      // Changes only the effective user, so the process can become administrator again below.
      ASSERT_EQ(seteuid(player), 0);
    } else {
      chmod(file.c_str(), 0);
    }
    KeyValueStore store;
    EXPECT_FALSE(store.Open(path));
    EXPECT_TRUE(store.IsAccessDenied()) << suffix;
    store.SetInt("count", 9);
    EXPECT_FALSE(store.FlushAndWait());
    store.Close();
    ASSERT_EQ(isAdministrator ? seteuid(0) : 0, 0);
    chmod(file.c_str(), S_IRUSR | S_IWUSR);
  }
  KeyValueStore store;
  EXPECT_TRUE(store.Open(path));  // the permissions are correct again
  EXPECT_EQ(store.GetText("name"), "new");
  // An unreadable file isn't a damaged one, so it must not have been renamed.
  EXPECT_FALSE(std::filesystem::exists(path + ".kept"));
}

TEST_F(StoreTest, AFailedFlushIsRepeatedByTheNextOne) {
  WriteTwice();
  KeyValueStore store;
  store.Open(path);
  store.SetText("large", std::string(10000, 'x'));

  // The disk accepts only a part of the file.
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // Without the ignored signal, writing beyond the limit would end the program instead of failing.
  // 4096 bytes are too few for the 10000 of "large". Only the soft limit is lowered, because it
  // can be raised again.
  const rlimit small{4096, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  // The results are checked only after the limit is restored, because it would also apply to the
  // output of the test if that goes to a file.
  const bool isWritten = store.FlushAndWait(), isWrittenAgain = store.FlushAndWait();
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_FALSE(isWritten || isWrittenAgain);
  EXPECT_TRUE(store.HasFlushFailed());
  // Two flushes failed, but the same problem is reported once.
  EXPECT_THAT(reports, ElementsAre(HasSubstr(path + ": can't be written")));
  EXPECT_EQ(store.GetText("large").size(), 10000u);

  KeyValueStore other;
  EXPECT_FALSE(other.Open(path));  // the first store still uses the folder
  // A second store can read the last complete version, although it may not write.
  EXPECT_EQ(other.GetText("name"), "new");
  other.SetInt("count", 5);
  EXPECT_FALSE(other.FlushAndWait());

  EXPECT_TRUE(store.FlushAndWait());  // writes the entries of the failed flush, although none has changed since
  store.Open(path);
  EXPECT_EQ(store.GetText("large").size(), 10000u);

  // The folder can't be created until the file with the same name is removed.
  const std::string blocked = GetDataPath("blocked");
  WriteFile(blocked, "");
  store.Open(blocked + "/store");
  store.SetInt("count", 3);
  EXPECT_FALSE(store.FlushAndWait());
  std::filesystem::remove(blocked);
  EXPECT_TRUE(store.FlushAndWait());
  store.Open(blocked + "/store");
  EXPECT_EQ(store.GetInt("count"), 3);
}

// A child process saves one version after another. It reports each version that is on the disk, until it is killed.
TEST_F(StoreTest, AKilledProgramLosesNoFinishedFlush) {
  const std::string padding(3000, 'x');
  int64_t savedVersion = 0;
  for (int round = 0; round < 40; ++round) {
    int confirmations[2];
    ASSERT_EQ(pipe(confirmations), 0);
    const pid_t child = fork();
    if (child == 0) {
      KeyValueStore store;
      store.Open(path);
      for (int64_t version = savedVersion + 1;; ++version) {
        // All 20 entries contain the version, so a file with parts of two versions can't pass the
        // comparison below.
        for (int i = 0; i < 20; ++i) store.SetText("entry " + std::to_string(i), std::to_string(version) + padding);
        store.SetInt("version", version);
        // A version is confirmed only after its flush, so each number in the pipe must be on the
        // disk. _exit skips the destructors, which would otherwise delete the folders of the
        // parent process.
        if (!store.FlushAndWait() || write(confirmations[1], &version, sizeof version) < 0) _exit(1);
      }
    }
    // The pipe ends only when each writing end is closed. If the parent kept this one, its last
    // read loop would never finish.
    close(confirmations[1]);
    int64_t confirmedVersion = 0;
    // Waits for one to three confirmations, depending on the round.
    for (int i = 0; i <= round % 3; ++i)
      ASSERT_EQ(read(confirmations[0], &confirmedVersion, sizeof confirmedVersion), ssize_t(sizeof confirmedVersion));
    // Spreads the moment of the kill over a flush: 7919 microseconds in round 1, 15838 % 12000 =
    // 3838 in round 2.
    usleep(round * 7919 % 12000);
    kill(child, SIGKILL);
    // The child must be gone before the parent opens the store, because only one store can write
    // in the folder.
    waitpid(child, nullptr, 0);
    // Reads what the child confirmed before its end. The last number is the newest.
    while (read(confirmations[0], &confirmedVersion, sizeof confirmedVersion) > 0) {
    }
    close(confirmations[0]);

    KeyValueStore store;
    ASSERT_TRUE(store.Open(path));
    savedVersion = store.GetInt("version");
    // The saved version may be newer, if the child was killed between the flush and its
    // confirmation.
    ASSERT_GE(savedVersion, confirmedVersion);
    for (int i = 0; i < 20; ++i)
      ASSERT_EQ(store.GetText("entry " + std::to_string(i)), std::to_string(savedVersion) + padding);
  }
  EXPECT_THAT(reports, ElementsAre());
}

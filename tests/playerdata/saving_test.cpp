/*
 * Checks that the player's progress survives restarts, kills, damaged files, lost keys, full disks
 * and other builds of the game. Many tests follow the same scheme: they start a game, change its
 * data, let it write, damage or replace something while it is stopped, and start it again to see
 * what is loaded. SetState and GetState mark the data with one number, which shows both the age of
 * a save and whether its parts belong together. Templates compare the members of saved structs
 * with their fields, and an example save guards names and types.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/files/settings.h"
#include "playerdata/game.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/player_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/rich_player.h"
#include "tables/language.h"

using testing::Contains;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Manager = UserDataManager;

namespace {
class SavingTest : public testing::Test {
 protected:
  // Writes the same number into four parts. GetState reads it, and notices if the parts don't match.
  static void SetState(int state) {
    Manager::SetName(std::to_string(state));
    Manager::SetLastOfflineTime(state);
    Manager::UserStatData.playDay = state;
    Manager::UserStatData.Save(false);
    // The whole map is replaced, so it only has the key of the newest state. If this part is older
    // than the others, their number isn't found in it.
    Manager::UserOptionData.TypeNotiDictionary = {{AttributeType(state), true}};
    Manager::UserOptionData.Save(false);
  }
  static int GetState() {  // -1 if the parts don't match
    const int state = Manager::UserStatData.playDay;
    // A playDay of 0 stands for a new player, whose offline time is 100 days on the clock of the
    // tests. With another time, the parts come from different states.
    if (state == 0) return Manager::LastOfflineTime() == 100 * TimeManager::Day ? 0 : -1;
    const bool areAllEqual = Manager::Name() == std::to_string(state) && Manager::LastOfflineTime() == state &&
                             Manager::UserOptionData.GetAttributeNoti(AttributeType(state));
    return areAllEqual ? state : -1;
  }
  static void SaveNow() {
    // Three steps lead to the disk: Save(true) requests the writing, the frame hands the changed
    // parts to the store, and FlushAndWait waits until the store has dealt with its file.
    Manager::UserStatData.Save(true);
    World::Current().PlayFrame(0.01);
    KeyValueStore::Get().FlushAndWait();
  }
  // Overwrites the file in place, because emptying it first would wait for the disk.
  static void Overwrite(const std::string& path, const std::string& bytes) {
    // Opening with in and out doesn't create a missing file, so this does. The last line cuts off
    // what remains of a longer old file.
    if (!std::filesystem::exists(path)) std::ofstream(path).close();
    std::fstream(path, std::ios::in | std::ios::out | std::ios::binary) << bytes;
    std::filesystem::resize_file(path, bytes.size());
  }
  // Returns the state that the game loads after the store's file was replaced by `damagedFile`.
  int StateAfter(const std::string& damagedFile) {
    KeyValueStore& store = KeyValueStore::Get();
    // The store is closed while its file is replaced. Afterwards only the manager loads its data
    // again, without a restart of the game, as this runs once or twice for each byte of a file.
    store.Close();
    Overwrite(path, damagedFile);
    store.Open(path);
    Manager::Instance()->Load();
    return GetState();
  }

  GameFixture game;
  const std::string path = GetDataPath("store");
};

// The number of values with which a T can be initialised: one for each member, and one for the base class.
struct AnyValue {
  // Pretends to convert to any type. It needs no body, because it is only used in a requires
  // expression, which isn't evaluated.
  template <class T>
  operator T() const;
};
// Adds one value after the other until T can't be initialised any more. For a struct with two
// members, T{a} and T{a, b} compile but T{a, b, c} doesn't, so the result is 2. T must be an
// aggregate.
template <class T, class... Values>
constexpr size_t CountMembers() {
  if constexpr (requires { T{Values()..., AnyValue()}; })
    return CountMembers<T, Values..., AnyValue>();
  else
    return sizeof...(Values);
}

// Checks T and all records in its members.
template <class T>
void ExpectAllMembersInFields() {
  // A type with its own codec, or a string, counts as one value, so its members aren't checked.
  // This test comes first, so that such a type isn't treated as a list or a record.
  if constexpr (fields::HasCodec<T> || std::is_same_v<T, std::string>) {
    return;
  } else if constexpr (fields::IsMap<T>) {
    ExpectAllMembersInFields<typename T::mapped_type>();
  } else if constexpr (fields::IsList<T>) {
    ExpectAllMembersInFields<typename T::value_type>();
  } else if constexpr (fields::HasFields<T>) {
    // The base class counts as 1 here, because CountMembers counts it as one value as well. A
    // struct with three fields and SaveData as its base gives 4 on both sides.
    size_t fieldCount = std::is_base_of_v<SaveData, T>;
    T().ForEachField([&]<class Field>(std::string_view, Field&) {
      ++fieldCount;
      ExpectAllMembersInFields<Field>();
    });
    EXPECT_EQ(fieldCount, CountMembers<T>()) << TypeName<T>() << " has members that its FIELDS lack";
  }
}

template <class Part>
std::string ReadAndWrite(const std::string& json) {
  Part part;
  const auto file = DataFile::Parse(json, "save", DataSource::Save);
  return Read(part, *file->Root(), DataSource::Save) ? ToJson(part) : "unreadable";
}

// Reports each field that the records in `node` lack.
void ReportNewFieldsOfRecords(const DataType& type, const DataNode& node) {
  if (type.kind == DataType::Kind::List || type.kind == DataType::Kind::Map)
    for (const DataNode& element : node) ReportNewFieldsOfRecords(type.element(), element);
  // Records inside a part have a stricter rule than the part itself: a build keeps the unknown
  // fields of a part, but would lose those of a record.
  for (const DataType::Field& field : type.fields) {
    if (const DataNode* child = node.Find(field.name))
      ReportNewFieldsOfRecords(field.type(), *child);
    else
      node.ReportError("\"" + std::string(field.name) +
                       "\" is new in this record, and older builds of the game would lose it: put this data into a new "
                       "map of the part, with the same keys");
  }
}

// Reports each entry of the save that the game can't load, with its line.
template <class Part>
void ReadStrictly(const DataNode& saved) {
  Part part;
  Read(part, saved, DataSource::Asset);
  // Assets allow more forms than saves. So this also reads each field like a save, to notice a changed type.
  part.ForEachField([&]<class Field>(std::string_view name, Field& field) {
    const DataNode* node = saved.Find(name);
    if (!node)
      return saved.ReportError("\"" + std::string(name) + "\" is new: add it to this file, so that its name is tested");
    if (!Read(field, *node, DataSource::Save)) node->ReportError("\"" + std::string(name) + "\" can't be loaded");
    ReportNewFieldsOfRecords(DataTypeOf<Field>(), *node);
  });
}

// Keeps the types and names of all parts in one place. RestoresASnapshot compares `names` with the
// order of GetAllData, so the order of AllParts matters.
template <class... Parts>
struct PartList {
  static constexpr std::string_view names[] = {TypeName<Parts>()...};
  static void ExpectAllInFields() { (ExpectAllMembersInFields<Parts>(), ...); }
  static void ReadStrictly(const DataNode& saved) {
    // Calls ReadStrictly for the type whose name is the key, and stops at the first match. The
    // comma turns the void call into true. The leading :: is needed, because the member function
    // hides the template of the same name.
    const bool isKnownPart = ((saved.key == TypeName<Parts>() && (::ReadStrictly<Parts>(saved), true)) || ...);
    if (!isKnownPart) saved.ReportError("unknown part \"" + std::string(saved.key) + "\"");
  }
};
using AllParts =
    PartList<UserOptionData, UserData, UserShopData, UserTutorialData, UserResourceData, UserTimeData, UserHeroData,
             UserTalentData, UserRelicData, UserRestaurantData, UserDailyQuestData, UserAchievementData,
             UserAttendanceData, UserMailData, UserStatData, UserRiftData, UserInfinityData, UserProfileData>;
}  // namespace

// Members that FIELDS doesn't contain are lost at the next start.
TEST(SavedParts, ListAllMembersInFields) { AllParts::ExpectAllInFields(); }

// Saves contain the names of fields. If a field is renamed, every player loses its value.
TEST_F(SavingTest, LoadsAllFieldsOfExistingSaves) {
  const auto file = DataFile::Load("tests/playerdata/player.json");
  // Without children the loop below would check nothing and the test would pass.
  ASSERT_TRUE(file && file->Root() && file->Root()->CountChildren() > 0);
  for (const DataNode& part : *file->Root()) AllParts::ReadStrictly(part);
  std::string errors;
  for (const std::string& report : game.reports) errors += report + "\n";
  EXPECT_TRUE(errors.empty())
      << errors
      << "If the game can't load an entry of existing saves, leave its line in player.json unchanged, and restore the "
         "old name and type of the field, struct or value. If it must change, add a new std::optional field to the "
         "part, which AfterLoad fills from the old one while it is empty. AfterLoad runs at each start.";
}

// Players and servers have texts in exactly this form.
TEST_F(SavingTest, WritesTheSameTextAsItReads) {
  const std::string user =
      R"({"IsCheater":null,"InstallVersion":"1.2","InstallTime":"2026-01-02 03:04:05 UTC","Review":true,)"
      R"("AdsRemove":false,"AutoCollect":true,"BattleSpeedStep":2,"FreeChangeName":false,"Name":"가\"b",)"
      R"("ProfileImageID":"Hero_10001","ProfileFrameID":"Frame_Default","ProfileNameID":"Name_Default","Exp":10.5,)"
      R"("Level":{"Value":7},"SelectedChapterNo":{"Value":2},"SelectedStageNo":{"Value":3},"LastStagePlayCount":4,)"
      R"("NewOpenChapter":[2,2],"DungeonLvDictionary":{"Dungeon_Rift":{"Value":9}},"DungeonAdsCountDictionary":{},)"
      R"("ClearStageDictionary":{"2":[1,2],"1":[]}})";
  EXPECT_EQ(ReadAndWrite<UserData>(user), user);
  // The amount of Gold needs more than 64 bits, and the key 777 must come back as a number. The
  // values of each currency agree with each other: -2 XOR 1 is -1.
  const std::string resources =
      R"({"CurrentStoneType":31,"CurrencyDictionary":{"Gold":{"EncryptedValue":1234567890123456789012345678901,)"
      R"("EncryptionKey":9,"FakeValue":1234567890123456789012345678908,"Value":1234567890123456789012345678908},"777":{"EncryptedValue":-2,)"
      R"("EncryptionKey":1,"FakeValue":-1,"Value":-1}},"DelayedCurrencyDictionary":{"Gem":{"-12":3}},)"
      R"("InGameRewardListDictionary":{"Gem":[1,2]},"DelayedCurrencyDictionary2":{},)"
      R"("InGameRewardListDictionary2":{}})";
  EXPECT_EQ(ReadAndWrite<UserResourceData>(resources), resources);
}

// Reads saves with missing and unknown fields, and with names and numbers that this build's tables don't contain.
TEST_F(SavingTest, LoadsSavesOfOtherBuilds) {
  game.Start();
  game.Stop();
  // Field names are found without regard to upper and lower case: the 70 Gold in
  // `currencydictionary` arrive in CurrencyDictionary.
  game.WriteSavedPart("UserResourceData",
                      R"({"currencydictionary":{"Gold":{"Value":70},"Moonstone":{"Value":1},"Gem":null},
      "InGameRewardListDictionary2":null,"CurrentStoneType":999,"NewPool":{"Gold":[1,{"a":2}]}})");
  game.WriteSavedPart("UserOptionData", R"({"BGM":false})");
  game.WriteSavedPart("UserHeroData", R"({"HeroCardLevelDictionary":{"10099":{"Value":5}},"NewHeroCardList":[10099],
      "HeroDeckDictionary":{"1":{"1":10099}}})");
  game.WriteSavedPart("UserRelicData", R"({"UserRelicInfoDictionary":{"5":{"Key":5,"RealID":77,"Tier":9,"Lv":3}},
      "RelicDeckDictionary":{"1":{"1":5,"2":6}},"RelicLevelDictionary":{"88":{"Value":2}}})");
  game.WriteSavedPart("UserDailyQuestData",
                      R"({"Active":true,"Day":{"Value":99},"IDList":[88],"QuestClearList":[88]})");
  game.WriteSavedPart("UserTimeData",
                      R"({"CurrentDay":98,"HeroStoneChangeTime":-2147483648,"ShopRefillTime":{"Gone":5}})");
  game.Start();
  game.world->Root().Add<QuestManager>().Load();
  game.world->Root().Add<RelicManager>().Load();
  game.LoadComplete();
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 3);
  game.world->PlayFor(20);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Gold), 70);
  EXPECT_FALSE(Manager::UserOptionData.BGM);
  EXPECT_TRUE(Manager::UserOptionData.SFX);
  // The save says day 98, so a new day begins on this data, with its unknown quest 88.
  EXPECT_EQ(Manager::CurrentDay(), 99);
  EXPECT_EQ(Manager::UserRelicData.UserRelicInfoDictionary[5].Lv, 3);
  EXPECT_THAT(game.reports, IsEmpty());
}

// The player has used a newer build of the game on another computer, then this build, and the newer one again. Data
// that this build doesn't know must still be there.
TEST_F(SavingTest, KeepsDataOfNewerBuilds) {
  game.Start();
  game.Stop();
  game.WriteSavedPart("UserHeroData", R"({"HeroCardLevelDictionary":{"Knight":{"Value":2},"Moonmaid":{"Value":5}},
      "HeroDeckDictionary":{"1":{"1":10099}}})");
  game.WriteSavedPart("UserData",
                      R"({"Level":{"Value":7},"DungeonLvDictionary":{"Dungeon_Moon":{"Value":3}},"MoonName":"a\"b"})");
  game.WriteSavedPart("UserResourceData", R"({"CurrencyDictionary":{"Moonstone":{"Value":12345678901234567890}},
      "DelayedCurrencyDictionary2":{"Moonstone":{"4":{"Value":1}}}})");
  game.WriteSavedPart("UserTimeData", R"({"CurrentDay":99,"ShopRefillTime":{"Gone":5}})");
  Settings::Get().Open(GetDataPath("settings"));
  Settings::Get().AddMissingSetting("saveServerKey", "0123456789abcdef0123456789ABCDEF");
  // The second round also sends the data through a snapshot, which must keep the unknown entries
  // too.
  for (const bool withSnapshot : {false, true}) {
    game.Start();
    game.LoadComplete();
    // These changes make the game write the parts anew. Without them the old text could simply
    // stay in the store, and the checks below would prove little.
    Manager::UserHeroData.SetDeckName("A");
    Manager::SetBattleSpeedStep(2);
    Manager::UserResourceData.AddCurrency(CurrencyType::Gold, 1);
    EXPECT_TRUE(!withSnapshot || Manager::Instance()->SetAllData(Manager::GetAllData()));
    game.world->PlayFor(20);
    game.Stop();
    for (const auto& [part, expectedText] : {std::pair("UserHeroData", R"("Moonmaid":{"Value":5}})"),
                                             {"UserHeroData", R"("1":{"1":10099,)"},
                                             {"UserData", R"("Dungeon_Moon":{"Value":3}})"},
                                             {"UserData", R"("MoonName":"a\"b"})"},
                                             {"UserResourceData", R"("Moonstone":{"Value":12345678901234567890}})"},
                                             {"UserResourceData", R"("Moonstone":{"4":{"Value":1}}})"}})
      EXPECT_THAT(game.ReadSavedPart(part), HasSubstr(expectedText)) << withSnapshot;
    EXPECT_THAT(game.ReadSavedPart("UserTimeData"), Not(HasSubstr("Gone")));  // this build has removed the entry
  }
  Settings::Get().Open("");
}

// A name with invalid UTF-8 doesn't make the save unreadable.
TEST_F(SavingTest, LoadsNamesWithInvalidUtf8) {
  game.Start();
  game.Stop();
  // After the byte E0, UTF-8 allows only bytes from A0 to BF, so the 81 is invalid there.
  GameFixture::WriteSavedPart("UserData", "{\"Name\":\"A\xe0\x81\x81\",\"Level\":{\"Value\":7}}");
  for (int start = 0; start < 2; ++start) {
    game.Start();
    EXPECT_EQ(Manager::Level(), 7);
    EXPECT_TRUE(Manager::Name().starts_with("A"));
    SaveNow();
    game.Stop();
  }
}

TEST_F(SavingTest, WritesAfterEachSaveInterval) {
  game.Start();
  const auto isSaved = [](const char* part) { return KeyValueStore::Get().Has(part); };
  Manager::UserOptionData.SetSFX(false);
  Manager::SetName("A");
  game.world->PlayFor(20);
  EXPECT_FALSE(isSaved("UserData"));  // the game is still loading
  // A direct save also writes while the game is loading, and it takes the other changed parts
  // along.
  Manager::UserStatData.Save(true);
  game.world->PlayFrame(0.01);
  for (const char* part : {"UserStatData", "UserData", "UserOptionData"}) EXPECT_TRUE(isSaved(part)) << part;

  game.LoadComplete();
  game.world->PlayFor(16);
  EXPECT_TRUE(isSaved("UserData.bac"));
  KeyValueStore::Get().Clear();
  Manager::SetName("B");
  Manager::UserOptionData.SetSFX(true);
  game.world->PlayFor(0.2);
  // A new name is written almost at once, but an option waits for the save interval, which ends
  // within the next 10 seconds.
  EXPECT_TRUE(isSaved("UserData"));
  EXPECT_FALSE(isSaved("UserOptionData"));
  game.world->PlayFor(10);
  EXPECT_TRUE(isSaved("UserOptionData"));
  EXPECT_FALSE(isSaved("UserTalentData"));  // was never changed

  // The player may choose and pay in popups while the battle and its time are stopped.
  for (const bool isChangedWhileStopped : {false, true}) {
    Manager::SetName("Before");
    game.world->time.scale = 0;
    game.world->PlayFor(0.1);
    // The world's time scale is 0 here, so this only works if the save interval doesn't depend on
    // it.
    if (isChangedWhileStopped) Manager::SetName("Meanwhile"), game.world->PlayFor(11);
    game.Kill();
    game.Start();
    game.LoadComplete();
    EXPECT_EQ(Manager::Name(), isChangedWhileStopped ? "Meanwhile" : "Before");
  }

  Manager::SetName("C");
  // No frame follows before the kill, so the pause itself must write the data, with the current
  // time as the offline time.
  game.world->NotifyPaused(true);
  game.Kill();
  game.Start();
  EXPECT_EQ(Manager::Name(), "C");
  EXPECT_EQ(Manager::LastOfflineTime(), int(game.now + game.zone));

  // Data that isn't loaded yet doesn't overwrite the save.
  game.world = nullptr;
  // This manager hasn't loaded anything and has only default values. On the disk they would
  // replace the player's progress, so even Save(true) must not write them.
  game.world = std::make_unique<World>();
  game.world->Root().Add<Manager>();
  Manager::SetName("D");
  Manager::UserStatData.Save(true);
  game.world->PlayFor(1);
  game.Stop();
  game.Start();
  EXPECT_EQ(Manager::Name(), "C");
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(SavingTest, LosesNothingWhenKilled) {
  int lastState = 0;
  for (int round = 0; round < 200; ++round) {
    int statePipe[2];
    ASSERT_EQ(pipe(statePipe), 0);
    const pid_t child = fork();
    if (child == 0) {
      game.Start();
      game.LoadComplete();
      Random random(uint64_t(round) + 1);
      for (int state = lastState + 1;; ++state) {
        SetState(state);
        // Three of ten states are saved directly, and three of ten of those wait for the disk. So
        // about 9 of 100 states are reported to the parent.
        const bool isDirect = random.Chance(0.3f);
        if (isDirect) Manager::UserStatData.Save(true);
        game.world->PlayFrame(random.Float(0, 0.1f));
        if (!isDirect || random.Chance(0.7f)) continue;  // the game continues while the disk is writing
        // The number is sent only after the flush. _exit ends the child without running the
        // destructors and the test runner that it has copied from the parent.
        if (!KeyValueStore::Get().FlushAndWait() || write(statePipe[1], &state, sizeof state) < 0) _exit(1);
      }
    }
    // The parent must close its copy of the writing end, or the last read below would wait forever
    // after the child's death.
    close(statePipe[1]);
    int savedState = 0;
    // Waits until a first state is on the disk, so the kill can't come before there is something
    // to load.
    ASSERT_EQ(read(statePipe[0], &savedState, sizeof savedState), ssize_t(sizeof savedState));
    // Kills after 0 to 7999 microseconds, in a mixed but repeatable order: round 1 waits 7919 and
    // round 2 waits 7838.
    usleep(round * 7919 % 8000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // Empties the pipe, so that savedState ends as the last reported number. At the end of the
    // pipe, read returns 0 and leaves the variable alone.
    while (read(statePipe[0], &savedState, sizeof savedState) > 0) {
    }
    close(statePipe[0]);

    game.Start();
    lastState = GetState();
    // A newer state than the reported one is fine, since a write can finish before its report. An
    // older one, or the -1 of mixed parts, is a loss.
    ASSERT_GE(lastState, savedState);
    game.Kill();
  }
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(SavingTest, LoadsThePreviousStateIfTheFileIsDamaged) {
  game.Start();
  for (const int state : {1, 2}) SetState(state), SaveNow();
  const std::string smallFile = ReadFile(path).value();
  for (size_t i = 0; i < smallFile.size(); ++i) {
    std::string damaged = smallFile;
    // Flips one of the lower seven bits, and which one changes from byte to byte. So the file
    // always differs from the original.
    damaged[i] ^= char(1 << i % 7);
    ASSERT_EQ(StateAfter(damaged), 1) << i;
    // Only the line break at the end is missing.
    ASSERT_EQ(StateAfter(smallFile.substr(0, i)), i + 1 < smallFile.size() ? 1 : 2) << i;
  }

  ASSERT_EQ(StateAfter(smallFile), 2);
  MakeRichPlayer();
  SaveEveryPart();
  for (const int state : {3, 4}) SetState(state), SaveNow();
  const std::string fullFile = ReadFile(path).value();
  Random random(5);
  // The file is now too large to try each byte, so this takes random ones. One of five rounds cuts
  // the file off instead.
  for (int i = 0; i < 500; ++i) {
    std::string damaged = fullFile;
    const int at = random.Int(0, int(fullFile.size()));
    damaged[size_t(at)] ^= char(random.Int(1, 256));
    ASSERT_EQ(StateAfter(i % 5 ? damaged : fullFile.substr(0, size_t(at))), 3) << at;
    ASSERT_EQ(Manager::UserRelicData.UserRelicInfoDictionary.size(), 500u);
  }
}

TEST_F(SavingTest, KeepsUnreadableSaves) {
  game.Start();
  SetState(1);
  SaveNow();
  game.Stop();

  // One of the two key files is enough, and restores the other.
  const std::string key = path + ".key", copy = path + ".key.copy", line = ReadFile(key).value();
  for (const std::string& damagedKey : {key, copy}) {
    Overwrite(damagedKey, line.substr(1));
    game.Start();
    EXPECT_EQ(GetState(), 1);
    game.Kill();
    EXPECT_EQ(ReadFile(damagedKey), line);
  }
  EXPECT_THAT(game.reports, IsEmpty());

  // If a key file exists but can't be read, the saves must not be overwritten.
  const auto replaceByFolder = [](const std::string& file) { std::filesystem::remove(file), MakeFolder(file); };
  replaceByFolder(key), replaceByFolder(copy);
  game.Start();
  game.LoadComplete();
  SetState(2);
  game.world->PlayFor(20);
  game.Stop();
  EXPECT_THAT(game.reports, Contains(HasSubstr("Nothing can be saved")));
  for (const std::string& file : {key, copy}) std::filesystem::remove(file), Overwrite(file, line);
  game.Start();
  EXPECT_EQ(GetState(), 1);
  game.Kill();

  // Without a key, a new player starts, and the old saves are kept as unreadable entries.
  const std::string saved = game.ReadSavedPart("UserData");
  for (const std::string& file : {key, copy}) std::filesystem::remove(file);
  game.reports.clear();
  game.Start();
  EXPECT_THAT(game.reports, Contains(HasSubstr("the key of the saves is lost")));
  SetState(2);
  SaveNow();
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 2);
  game.Kill();
  Overwrite(key, line);
  EXPECT_EQ(game.ReadSavedPart("UserData.kept"), saved);

  // When the key has returned, the old saves are loaded, and those of the new player are kept.
  game.Start();
  EXPECT_EQ(GetState(), 1);
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 1);
  EXPECT_TRUE(KeyValueStore::Get().Has("UserData.kept"));
}

TEST_F(SavingTest, TellsThePlayerOnceThatSavesAreLost) {
  game.FillTable<Table_Language>(R"({"UI": [{"Key": "Desc_SaveLost", "ENG": "lost"}]})");
  std::vector<std::string> toasts;
  Popups::Get().open = [&](std::string_view, const std::any& arguments) {
    toasts.push_back(std::get<0>(std::any_cast<PopupArguments<UIPopup_GeneralNotify>>(arguments)));
  };
  const auto damage = [&](std::initializer_list<const char*> endings) {
    for (const char* ending : endings) Overwrite(path + ending, "damaged");
  };
  const struct {
    std::initializer_list<const char*> damaged;
    size_t toasts;
  } cases[] = {{{}, 0}, {{""}, 0}, {{".key"}, 0}, {{"", ".previous"}, 1}, {{".key", ".key.copy"}, 1}};
  for (const auto& c : cases) {
    game.Start();
    for (const int state : {1, 2}) SetState(state), SaveNow();
    game.Kill();
    toasts.clear();
    damage(c.damaged);
    for (int start = 0; start < 2; ++start) {  // the player is only told once
      game.Start();
      game.LoadComplete();
      game.world->PlayFor(1);
      SaveNow();
      game.Kill();
    }
    EXPECT_EQ(toasts.size(), c.toasts) << testing::PrintToString(
        std::vector<std::string>(c.damaged.begin(), c.damaged.end()));
  }
}

TEST_F(SavingTest, LoadsTheBackupOfADamagedPart) {
  game.Start();
  game.LoadComplete();
  Manager::SetName("A");
  game.world->PlayFor(16);
  game.Stop();
  // The texts fail at different stages of reading: the decoding, the kind of the whole value, and
  // the type of one field.
  for (const char* broken : {"no base 64", "[1]", R"({"Level":"high"})"}) {
    game.WriteSavedPart("UserData", broken);
    game.reports.clear();
    game.Start();
    EXPECT_EQ(Manager::Name(), "A") << broken;
    EXPECT_THAT(game.reports, ElementsAre(HasSubstr("\"UserData\" can't be read")));
    SaveNow();
    game.Stop();
  }
  // Each unreadable text is kept under a name of its own, so the second one ends in -2.
  EXPECT_EQ(game.ReadSavedPart("UserData.kept-2"), "[1]");
  for (const char* entry : {"UserData", "UserData.bac"}) game.WriteSavedPart(entry, "{");
  game.Start();
  EXPECT_THAT(Manager::Name(), Not("A"));
  EXPECT_EQ(Manager::Level(), 1);
}

TEST_F(SavingTest, SavesAgainAfterTheDiskWasFull) {
  game.FillTable<Table_Language>(
      R"({"UI": [{"Key": "Desc_SaveFail", "ENG": "full"}, {"Key": "Desc_SaveAgain", "ENG": "again"},
                 {"Key": "Desc_SaveDenied", "ENG": "{0}"}]})");
  std::vector<std::string> toasts;
  Popups::Get().open = [&](std::string_view, const std::any& arguments) {
    toasts.push_back(std::get<0>(std::any_cast<PopupArguments<UIPopup_GeneralNotify>>(arguments)));
  };
  // A write beyond the limit raises this signal, which would end the process. When it is ignored,
  // the write fails with an error instead, much like on a full disk.
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const auto setMaxFileSize = [&](rlim_t bytes) {
    const rlimit newLimit{bytes, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &newLimit);
  };
  setMaxFileSize(10);  // not even the key can be written
  game.Start();
  game.LoadComplete();
  SetState(1);
  game.world->PlayFor(3);
  EXPECT_FALSE(KeyValueStore::Get().Has("UserData"));
  // 1000 bytes are enough for the key, but not for the saves.
  setMaxFileSize(1000);
  SetState(2);
  game.world->PlayFor(3);
  SaveNow();
  setMaxFileSize(limit.rlim_cur);
  EXPECT_TRUE(KeyValueStore::Get().HasFlushFailed());
  game.world->PlayFor(3);
  SetState(3);
  game.world->PlayFor(11);
  KeyValueStore::Get().FlushAndWait();
  game.world->PlayFor(3);
  EXPECT_THAT(toasts, ElementsAre("full", "again", "full", "again"));  // the key could be written before the saves
  // Another error than a full disk.
  MakeFolder(path + ".new");
  // The store writes to the name with .new first, so the folder there makes the writing fail.
  SetState(4), SaveNow();
  game.world->PlayFor(1);
  EXPECT_EQ(toasts.back(), GetDataPath() + ": Is a directory");
  std::filesystem::remove(path + ".new");
  SetState(3), SaveNow();
  game.Kill();
  game.Start();
  EXPECT_EQ(GetState(), 3);
}

// The folder can't be created at the first start, for example in a read-only home folder.
TEST_F(SavingTest, TellsOnceWhyTheFolderIsMissing) {
  game.FillTable<Table_Language>(
      R"({"UI": [{"Key": "Desc_SaveDenied", "ENG": "{0}"}, {"Key": "Desc_SaveAgain", "ENG": "again"},
                 {"Key": "Desc_SaveLost", "ENG": "lost"}]})");
  std::vector<std::string> toasts;
  Popups::Get().open = [&](std::string_view, const std::any& arguments) {
    toasts.push_back(std::get<0>(std::any_cast<PopupArguments<UIPopup_GeneralNotify>>(arguments)));
  };
  const std::string folder = GetDataPath();
  std::filesystem::remove(folder);
  // The link has no target, so there is no folder to write into, but its name is taken, and
  // creating the folder fails.
  std::filesystem::create_symlink("missing", folder);  // also fails for the root user
  game.Start();
  game.LoadComplete();
  for (int state = 1; state <= 3; ++state) SetState(state), SaveNow(), game.world->PlayFor(11);
  EXPECT_THAT(game.reports, ElementsAre(path + ": can't be written: File exists"));
  EXPECT_THAT(toasts, ElementsAre(folder + ": File exists"));

  std::filesystem::remove(folder);
  // State 3 isn't set again: it has only been in memory since the failed saves and must still
  // reach the disk.
  for (int i = 0; i < 2; ++i) SaveNow(), game.world->PlayFor(11);
  EXPECT_EQ(toasts.back(), "again");
  game.Kill();
  game.Start();
  EXPECT_EQ(GetState(), 3);
}

TEST_F(SavingTest, RestoresASnapshot) {
  Settings::Get().Open(GetDataPath("settings"));
  game.Start();
  EXPECT_THAT(Manager::GetAllData(), IsEmpty());  // the server's key isn't set
  Settings::Get().AddMissingSetting("saveServerKey", "0123456789abcdef0123456789ABCDEF");
  SetState(1);
  std::vector<UserDataServerInfo> items = Manager::GetAllData();
  std::vector<std::string_view> types;
  for (const UserDataServerInfo& item : items) types.push_back(item.type);
  EXPECT_THAT(types, ElementsAreArray(AllParts::names));
  SetState(2);
  SaveNow();

  auto broken = items;
  // Only the last part is broken, but the whole snapshot must be rejected, or the data would be a
  // mix of two states.
  broken.back().data = *AES256Cipher::AES_encrypt("{}", game.GetSaveKey());  // encrypted with another key
  Manager& manager = *Manager::Instance();
  EXPECT_FALSE(manager.SetAllData(broken));
  EXPECT_FALSE(manager.SetAllData({{"std::string", items[0].data}}));
  EXPECT_FALSE(manager.SetAllData({}));
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 2);

  items.push_back({"UserMoonData", "?"});  // a part of a newer build
  EXPECT_TRUE(Manager::Instance()->SetAllData(items));
  game.LoadComplete();
  // A restored snapshot waits for the reload. Changes made until then must not overwrite it, even
  // if saving is switched on again.
  Manager::Instance()->SetEnableSave(true);  // for example because the deletion of the player has failed
  SetState(2);                               // until the reload, other code can still change the data
  game.world->PlayFor(20);
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 1);

  // A snapshot of an older build has fewer parts. The other parts must not keep the data of this computer.
  EXPECT_TRUE(Manager::Instance()->SetAllData({items[1]}));
  game.Stop();
  game.Start();
  // items[1] is UserData, which holds the name. The snapshot has no statistics, so playDay goes
  // back to 0.
  EXPECT_EQ(Manager::Name(), "1");
  EXPECT_EQ(Manager::UserStatData.playDay, 0);
  Settings::Get().Open("");
}

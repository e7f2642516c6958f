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
  // Four parts that always tell the same number, if they belong together.
  static void SetState(int state) {
    Manager::SetName(std::to_string(state));
    Manager::SetLastOfflineTime(state);
    Manager::UserStatData.playDay = state;
    Manager::UserStatData.Save(false);
    Manager::UserOptionData.TypeNotiDictionary = {{AttributeType(state), true}};
    Manager::UserOptionData.Save(false);
  }
  static int GetState() {  // -1 for a mixture
    const int state = Manager::UserStatData.playDay;
    if (state == 0) return Manager::LastOfflineTime() == 100 * TimeManager::Day ? 0 : -1;
    const bool isWhole = Manager::Name() == std::to_string(state) && Manager::LastOfflineTime() == state &&
                         Manager::UserOptionData.GetAttributeNoti(AttributeType(state));
    return isWhole ? state : -1;
  }
  static void SaveNow() {
    Manager::UserStatData.Save(true);
    World::Current().Frame(0.01);
    Store::Get().FlushAndWait();
  }
  // In place, since a file that is emptied first waits for the disk.
  static void Overwrite(const std::string& path, const std::string& bytes) {
    if (!std::filesystem::exists(path)) std::ofstream(path).close();
    std::fstream(path, std::ios::in | std::ios::out | std::ios::binary) << bytes;
    std::filesystem::resize_file(path, bytes.size());
  }
  // What the game finds after the store's file was damaged in a certain way.
  int StateAfter(const std::string& damagedFile) {
    Store& store = Store::Get();
    store.Close();
    Overwrite(path, damagedFile);
    store.Open(path);
    Manager::Instance()->Load();
    return GetState();
  }

  Game game;
  const std::string path = DataFolder("store");
};

// How many values can stand between the braces that make a T: one for each member, and for the base.
struct Anything {
  template <class T>
  operator T() const;
};
template <class T, class... Values>
constexpr size_t CountMembers() {
  if constexpr (requires { T{Values()..., Anything()}; })
    return CountMembers<T, Values..., Anything>();
  else
    return sizeof...(Values);
}

// Also looks into the records that T's members hold.
template <class T>
void ExpectWholeRecord() {
  if constexpr (fields::HasCodec<T> || std::is_same_v<T, std::string>) {
    return;
  } else if constexpr (fields::IsMap<T>) {
    ExpectWholeRecord<typename T::mapped_type>();
  } else if constexpr (fields::IsList<T>) {
    ExpectWholeRecord<typename T::value_type>();
  } else if constexpr (fields::HasFields<T>) {
    size_t listed = std::is_base_of_v<SaveData, T>;
    T().EachField([&]<class Field>(std::string_view, Field&) {
      ++listed;
      ExpectWholeRecord<Field>();
    });
    EXPECT_EQ(listed, CountMembers<T>()) << TypeName<T>() << " has members that its FIELDS lack";
  }
}

template <class Part>
std::string ReadAndWrite(const std::string& json) {
  Part part;
  const auto file = DataFile::Parse(json, "save", DataStyle::Save);
  return Read(part, *file->Root(), DataStyle::Save) ? WriteText(part) : "unreadable";
}

// Reports, by its line, whatever the game would leave behind when it loads this.
template <class Part>
void ReadStrictly(const DataNode& saved) {
  Part part;
  Read(part, saved, DataStyle::Asset);
  // Assets may be written more freely than saves, so that a changed type can escape them.
  part.EachField([&](std::string_view name, auto& field) {
    const DataNode* node = saved.Find(name);
    if (!node)
      return saved.ReportError("\"" + std::string(name) + "\" is new: give it a line here, or nothing guards its name");
    if (!Read(field, *node, DataStyle::Save)) node->ReportError("\"" + std::string(name) + "\" can't be loaded");
  });
}

template <class... Parts>
struct PartList {
  static constexpr std::string_view names[] = {TypeName<Parts>()...};
  static void ExpectWhole() { (ExpectWholeRecord<Parts>(), ...); }
  static void ReadStrictly(const DataNode& saved) {
    const bool isKnown = ((saved.key == TypeName<Parts>() && (::ReadStrictly<Parts>(saved), true)) || ...);
    if (!isKnown) saved.ReportError("unknown part \"" + std::string(saved.key) + "\"");
  }
};
using AllParts =
    PartList<UserOptionData, UserData, UserShopData, UserTutorialData, UserResourceData, UserTimeData, UserHeroData,
             UserTalentData, UserRelicData, UserRestaurantData, UserDailyQuestData, UserAchievementData,
             UserAttendanceData, UserMailData, UserStatData, UserRiftData, UserInfinityData, UserProfileData>;
}  // namespace

// Or else it is lost at the next start.
TEST(SavedParts, ListEveryMemberInFields) { AllParts::ExpectWhole(); }

// Names are how saves find their way back: what is renamed begins anew for every player.
TEST_F(SavingTest, TakesUpAllThatPlayersHave) {
  const auto file = DataFile::Load("tests/playerdata/player.json");
  ASSERT_TRUE(file && file->Root() && file->Root()->Count() > 0);
  for (const DataNode& part : *file->Root()) AllParts::ReadStrictly(part);
  std::string lost;
  for (const std::string& report : game.reports) lost += report + "\n";
  EXPECT_TRUE(lost.empty())
      << lost
      << "What players' saves hold already, the game would drop. Leave that line of player.json as it is, and "
         "give the field, struct or value its old name and type back. What has to change becomes "
         "a new field, a std::optional that AfterLoad fills from the old one while it is empty: it runs at each start.";
}

// These texts are what players have on their disks and on servers.
TEST_F(SavingTest, KeepsTheStoredForm) {
  const std::string user =
      R"({"IsCheater":null,"InstallVersion":"1.2","InstallTime":"2026-01-02 03:04:05 UTC","Review":true,)"
      R"("AdsRemove":false,"AutoCollect":true,"BattleSpeedStep":2,"FreeChangeName":false,"Name":"가\"b",)"
      R"("ProfileImageID":"Hero_10001","ProfileFrameID":"Frame_Default","ProfileNameID":"Name_Default","Exp":10.5,)"
      R"("Level":{"Value":7},"SelectedChapterNo":{"Value":2},"SelectedStageNo":{"Value":3},"LastStagePlayCount":4,)"
      R"("NewOpenChapter":[2,2],"DungeonLvDictionary":{"Dungeon_Rift":{"Value":9}},"DungeonAdsCountDictionary":{},)"
      R"("ClearStageDictionary":{"2":[1,2],"1":[]}})";
  EXPECT_EQ(ReadAndWrite<UserData>(user), user);
  const std::string resources =
      R"({"CurrentStoneType":31,"CurrencyDictionary":{"Gold":{"EncryptedValue":1234567890123456789012345678901,)"
      R"("EncryptionKey":9,"FakeValue":1234567890123456789012345678908,"Value":1234567890123456789012345678908},"777":{"EncryptedValue":-2,)"
      R"("EncryptionKey":1,"FakeValue":-1,"Value":-1}},"DelayedCurrencyDictionary":{"Gem":{"-12":3}},)"
      R"("InGameRewardListDictionary":{"Gem":[1,2]},"DelayedCurrencyDictionary2":{},)"
      R"("InGameRewardListDictionary2":{}})";
  EXPECT_EQ(ReadAndWrite<UserResourceData>(resources), resources);
}

// Fields that are missing or new, names and numbers that this build's tables don't hold.
TEST_F(SavingTest, ReadsWhatOtherBuildsSaved) {
  game.Start();
  game.Stop();
  game.Plant("UserResourceData", R"({"currencydictionary":{"Gold":{"Value":70},"Moonstone":{"Value":1},"Gem":null},
      "InGameRewardListDictionary2":null,"CurrentStoneType":999,"NewPool":{"Gold":[1,{"a":2}]}})");
  game.Plant("UserOptionData", R"({"BGM":false})");
  game.Plant("UserHeroData", R"({"HeroCardLevelDictionary":{"10099":{"Value":5}},"NewHeroCardList":[10099],
      "HeroDeckDictionary":{"1":{"1":10099}}})");
  game.Plant("UserRelicData", R"({"UserRelicInfoDictionary":{"5":{"Key":5,"RealID":77,"Tier":9,"Lv":3}},
      "RelicDeckDictionary":{"1":{"1":5,"2":6}},"RelicLevelDictionary":{"88":{"Value":2}}})");
  game.Plant("UserDailyQuestData", R"({"Active":true,"Day":{"Value":99},"IDList":[88],"QuestClearList":[88]})");
  game.Plant("UserTimeData", R"({"CurrentDay":98,"HeroStoneChangeTime":-2147483648,"ShopRefillTime":{"Gone":5}})");
  game.Start();
  game.world->Root().Add<QuestManager>().Load();
  game.world->Root().Add<RelicManager>().Load();
  game.LoadComplete();
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 3);
  game.world->Step(20);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Gold), 70);
  EXPECT_FALSE(Manager::UserOptionData.BGM);
  EXPECT_TRUE(Manager::UserOptionData.SFX);
  EXPECT_EQ(Manager::CurrentDay(), 99);
  EXPECT_EQ(Manager::UserRelicData.UserRelicInfoDictionary[5].Lv, 3);
  EXPECT_THAT(game.reports, IsEmpty());
}

// On another computer, where the game has been updated already. Here he plays on, and what this build can't name is
// still there when he returns.
TEST_F(SavingTest, KeepsWhatANewerBuildAdded) {
  game.Start();
  game.Stop();
  game.Plant("UserHeroData", R"({"HeroCardLevelDictionary":{"Knight":{"Value":2},"Moonmaid":{"Value":5}},
      "HeroDeckDictionary":{"1":{"1":10099}}})");
  game.Plant("UserData",
             R"({"Level":{"Value":7},"DungeonLvDictionary":{"Dungeon_Moon":{"Value":3}},"MoonName":"a\"b"})");
  game.Plant("UserResourceData", R"({"CurrencyDictionary":{"Moonstone":{"Value":12345678901234567890}},
      "DelayedCurrencyDictionary2":{"Moonstone":{"4":{"Value":1}}}})");
  game.Plant("UserTimeData", R"({"CurrentDay":99,"ShopRefillTime":{"Gone":5}})");
  Settings::Get().Open(DataFolder("settings"));
  Settings::Get().Add("saveServerKey", "0123456789abcdef0123456789ABCDEF");
  for (const bool isByServer : {false, true}) {
    game.Start();
    game.LoadComplete();
    Manager::UserHeroData.SetDeckName("A");
    Manager::SetBattleSpeedStep(2);
    Manager::UserResourceData.AddCurrency(CurrencyType::Gold, 1);
    EXPECT_TRUE(!isByServer || Manager::Instance()->SetAllData(Manager::GetAllData()));
    game.world->Step(20);
    game.Stop();
    for (const auto& [part, kept] : {std::pair("UserHeroData", R"("Moonmaid":{"Value":5}})"),
                                     {"UserHeroData", R"("1":{"1":10099,)"},
                                     {"UserData", R"("Dungeon_Moon":{"Value":3}})"},
                                     {"UserData", R"("MoonName":"a\"b"})"},
                                     {"UserResourceData", R"("Moonstone":{"Value":12345678901234567890}})"},
                                     {"UserResourceData", R"("Moonstone":{"4":{"Value":1}}})"}})
      EXPECT_THAT(game.Saved(part), HasSubstr(kept)) << isByServer;
    EXPECT_THAT(game.Saved("UserTimeData"), Not(HasSubstr("Gone")));  // which this build has taken away
  }
  Settings::Get().Open("");
}

// A name with a broken letter costs nobody his level.
TEST_F(SavingTest, ReadsPastBrokenLetters) {
  game.Start();
  game.Stop();
  Game::Plant("UserData", "{\"Name\":\"A\xe0\x81\x81\",\"Level\":{\"Value\":7}}");
  for (int start = 0; start < 2; ++start) {
    game.Start();
    EXPECT_EQ(Manager::Level(), 7);
    EXPECT_TRUE(Manager::Name().starts_with("A"));
    SaveNow();
    game.Stop();
  }
}

TEST_F(SavingTest, WritesOnItsClocks) {
  game.Start();
  const auto isSaved = [](const char* part) { return Store::Get().Has(part); };
  Manager::UserOptionData.SetSFX(false);
  Manager::SetName("A");
  game.world->Step(20);
  EXPECT_FALSE(isSaved("UserData"));  // the game still loads
  Manager::UserStatData.Save(true);
  game.world->Frame(0.01);
  for (const char* part : {"UserStatData", "UserData", "UserOptionData"}) EXPECT_TRUE(isSaved(part)) << part;

  game.LoadComplete();
  game.world->Step(16);
  EXPECT_TRUE(isSaved("UserData.bac"));
  Store::Get().Clear();
  Manager::SetName("B");
  Manager::UserOptionData.SetSFX(true);
  game.world->Step(0.2);
  EXPECT_TRUE(isSaved("UserData"));
  EXPECT_FALSE(isSaved("UserOptionData"));
  game.world->Step(10);
  EXPECT_TRUE(isSaved("UserOptionData"));
  EXPECT_FALSE(isSaved("UserTalentData"));  // never changed

  // A battle waits for as long as the player ponders, and its popups pay, too.
  for (const bool isMeanwhile : {false, true}) {
    Manager::SetName("Before");
    game.world->time.scale = 0;
    game.world->Step(0.1);
    if (isMeanwhile) Manager::SetName("Meanwhile"), game.world->Step(11);
    game.Kill();
    game.Start();
    game.LoadComplete();
    EXPECT_EQ(Manager::Name(), isMeanwhile ? "Meanwhile" : "Before");
  }

  Manager::SetName("C");
  game.world->Pause(true);
  game.Kill();
  game.Start();
  EXPECT_EQ(Manager::Name(), "C");
  EXPECT_EQ(Manager::LastOfflineTime(), int(game.now + game.zone));

  // What is not loaded yet can't take the place of what was saved.
  game.world = nullptr;
  game.world = std::make_unique<World>();
  game.world->Root().Add<Manager>();
  Manager::SetName("D");
  Manager::UserStatData.Save(true);
  game.world->Step(1);
  game.Stop();
  game.Start();
  EXPECT_EQ(Manager::Name(), "C");
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(SavingTest, SurvivesBeingKilled) {
  int reached = 0;
  for (int round = 0; round < 200; ++round) {
    int news[2];
    ASSERT_EQ(pipe(news), 0);
    const pid_t child = fork();
    if (child == 0) {
      game.Start();
      game.LoadComplete();
      Random random(uint64_t(round) + 1);
      for (int state = reached + 1;; ++state) {
        SetState(state);
        const bool isDirect = random.Chance(0.3f);
        if (isDirect) Manager::UserStatData.Save(true);
        game.world->Frame(random.Float(0, 0.1f));
        if (!isDirect || random.Chance(0.7f)) continue;  // the game plays on while the disk works
        if (!Store::Get().FlushAndWait() || write(news[1], &state, sizeof state) < 0) _exit(1);
      }
    }
    close(news[1]);
    int done = 0;
    ASSERT_EQ(read(news[0], &done, sizeof done), ssize_t(sizeof done));
    usleep(round * 7919 % 8000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    while (read(news[0], &done, sizeof done) > 0) {
    }
    close(news[0]);

    game.Start();
    reached = GetState();
    ASSERT_GE(reached, done);
    game.Kill();
  }
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(SavingTest, AnswersDamageWithTheStateBefore) {
  game.Start();
  for (const int state : {1, 2}) SetState(state), SaveNow();
  const std::string small = ReadFile(path).value();
  for (size_t i = 0; i < small.size(); ++i) {
    std::string damaged = small;
    damaged[i] ^= char(1 << i % 7);
    ASSERT_EQ(StateAfter(damaged), 1) << i;
    ASSERT_EQ(StateAfter(small.substr(0, i)), i + 1 < small.size() ? 1 : 2) << i;  // the last is a line break
  }

  ASSERT_EQ(StateAfter(small), 2);
  MakeRichPlayer();
  SaveEveryPart();
  for (const int state : {3, 4}) SetState(state), SaveNow();
  const std::string full = ReadFile(path).value();
  Random random(5);
  for (int i = 0; i < 500; ++i) {
    std::string damaged = full;
    const int at = random.Int(0, int(full.size()));
    damaged[size_t(at)] ^= char(random.Int(1, 256));
    ASSERT_EQ(StateAfter(i % 5 ? damaged : full.substr(0, size_t(at))), 3) << at;
    ASSERT_EQ(Manager::UserRelicData.UserRelicInfoDictionary.size(), 500u);
  }
}

TEST_F(SavingTest, KeepsSavesThatItCannotRead) {
  game.Start();
  SetState(1);
  SaveNow();
  game.Stop();

  // One copy of the key is enough, and brings back the other.
  const std::string key = path + ".key", copy = path + ".key.copy", line = ReadFile(key).value();
  for (const std::string& lost : {key, copy}) {
    Overwrite(lost, line.substr(1));
    game.Start();
    EXPECT_EQ(GetState(), 1);
    game.Kill();
    EXPECT_EQ(ReadFile(lost), line);
  }
  EXPECT_THAT(game.reports, IsEmpty());

  // A key that is there but can't be read: nothing may take the place of the saves.
  const auto block = [](const std::string& file) { std::filesystem::remove(file), MakeFolder(file); };
  block(key), block(copy);
  game.Start();
  game.LoadComplete();
  SetState(2);
  game.world->Step(20);
  game.Stop();
  EXPECT_THAT(game.reports, Contains(HasSubstr("Nothing can be saved")));
  for (const std::string& file : {key, copy}) std::filesystem::remove(file), Overwrite(file, line);
  game.Start();
  EXPECT_EQ(GetState(), 1);
  game.Kill();

  // Without any key a new player begins, and the old saves stay beside the new ones.
  const std::string saved = game.Saved("UserData");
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
  EXPECT_EQ(game.Saved("UserData.kept"), saved);

  // The key has returned, and with it the old saves; now those of the new player are kept.
  game.Start();
  EXPECT_EQ(GetState(), 1);
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 1);
  EXPECT_TRUE(Store::Get().Has("UserData.kept"));
}

TEST_F(SavingTest, TellsThePlayerThatSavesAreLost) {
  game.Fill<Table_Language>(R"({"UI": [{"Key": "Desc_SaveLost", "ENG": "lost"}]})");
  std::vector<std::string> notices;
  Popups::Get().open = [&](std::string_view, const PopupArguments& arguments) {
    notices.push_back(std::any_cast<std::string>(arguments.at(0)));
  };
  const auto damage = [&](std::initializer_list<const char*> endings) {
    for (const char* ending : endings) Overwrite(path + ending, "damaged");
  };
  const struct {
    std::initializer_list<const char*> damaged;
    size_t notices;
  } cases[] = {{{}, 0}, {{""}, 0}, {{".key"}, 0}, {{"", ".previous"}, 1}, {{".key", ".key.copy"}, 1}};
  for (const auto& c : cases) {
    game.Start();
    for (const int state : {1, 2}) SetState(state), SaveNow();
    game.Kill();
    notices.clear();
    damage(c.damaged);
    for (int start = 0; start < 2; ++start) {  // told once
      game.Start();
      game.LoadComplete();
      game.world->Step(1);
      SaveNow();
      game.Kill();
    }
    EXPECT_EQ(notices.size(), c.notices) << testing::PrintToString(
        std::vector<std::string>(c.damaged.begin(), c.damaged.end()));
  }
}

TEST_F(SavingTest, FallsBackToTheCopyOfAPart) {
  game.Start();
  game.LoadComplete();
  Manager::SetName("A");
  game.world->Step(16);
  game.Stop();
  for (const char* broken : {"no base 64", "[1]", R"({"Level":"high"})"}) {
    game.Plant("UserData", broken);
    game.reports.clear();
    game.Start();
    EXPECT_EQ(Manager::Name(), "A") << broken;
    EXPECT_THAT(game.reports, ElementsAre(HasSubstr("\"UserData\" can't be read")));
    SaveNow();
    game.Stop();
  }
  EXPECT_EQ(game.Saved("UserData.kept-2"), "[1]");
  for (const char* entry : {"UserData", "UserData.bac"}) game.Plant(entry, "{");
  game.Start();
  EXPECT_THAT(Manager::Name(), Not("A"));
  EXPECT_EQ(Manager::Level(), 1);
}

TEST_F(SavingTest, GoesOnWithAFullDisk) {
  game.Fill<Table_Language>(
      R"({"UI": [{"Key": "Desc_SaveFail", "ENG": "full"}, {"Key": "Desc_SaveAgain", "ENG": "again"},
                 {"Key": "Desc_SaveDenied", "ENG": "{0}"}]})");
  std::vector<std::string> notices;
  Popups::Get().open = [&](std::string_view, const PopupArguments& arguments) {
    notices.push_back(std::any_cast<std::string>(arguments.at(0)));
  };
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const auto allow = [&](rlim_t bytes) {
    const rlimit small{bytes, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  };
  allow(10);  // not even the key
  game.Start();
  game.LoadComplete();
  SetState(1);
  game.world->Step(3);
  EXPECT_FALSE(Store::Get().Has("UserData"));
  allow(1000);
  SetState(2);
  game.world->Step(3);
  SaveNow();
  allow(limit.rlim_cur);
  EXPECT_TRUE(Store::Get().FlushFailed());
  game.world->Step(3);
  SetState(3);
  game.world->Step(11);
  Store::Get().FlushAndWait();
  game.world->Step(3);
  EXPECT_THAT(notices, ElementsAre("full", "again", "full", "again"));  // the key found room before the saves did
  // Something else is wrong.
  MakeFolder(path + ".new");
  SetState(4), SaveNow();
  game.world->Step(1);
  EXPECT_EQ(notices.back(), DataFolder() + ": Is a directory");
  std::filesystem::remove(path + ".new");
  SetState(3), SaveNow();
  game.Kill();
  game.Start();
  EXPECT_EQ(GetState(), 3);
}

// A first start whose folder can't be made, as in a home folder that is read-only.
TEST_F(SavingTest, TellsOnceWhyThereIsNoFolder) {
  game.Fill<Table_Language>(
      R"({"UI": [{"Key": "Desc_SaveDenied", "ENG": "{0}"}, {"Key": "Desc_SaveAgain", "ENG": "again"},
                 {"Key": "Desc_SaveLost", "ENG": "lost"}]})");
  std::vector<std::string> notices;
  Popups::Get().open = [&](std::string_view, const PopupArguments& arguments) {
    notices.push_back(std::any_cast<std::string>(arguments.at(0)));
  };
  const std::string folder = DataFolder();
  std::filesystem::remove(folder);
  std::filesystem::create_symlink("missing", folder);  // also stops an administrator
  game.Start();
  game.LoadComplete();
  for (int state = 1; state <= 3; ++state) SetState(state), SaveNow(), game.world->Step(11);
  EXPECT_THAT(game.reports, ElementsAre(path + ": can't be written: File exists"));
  EXPECT_THAT(notices, ElementsAre(folder + ": File exists"));

  std::filesystem::remove(folder);
  for (int i = 0; i < 2; ++i) SaveNow(), game.world->Step(11);
  EXPECT_EQ(notices.back(), "again");
  game.Kill();
  game.Start();
  EXPECT_EQ(GetState(), 3);
}

TEST_F(SavingTest, RestoresFromTheServer) {
  Settings::Get().Open(DataFolder("settings"));
  game.Start();
  EXPECT_THAT(Manager::GetAllData(), IsEmpty());  // without the server's key
  Settings::Get().Add("saveServerKey", "0123456789abcdef0123456789ABCDEF");
  SetState(1);
  std::vector<UserDataServerInfo> items = Manager::GetAllData();
  std::vector<std::string_view> types;
  for (const UserDataServerInfo& item : items) types.push_back(item.type);
  EXPECT_THAT(types, ElementsAreArray(AllParts::names));
  SetState(2);
  SaveNow();

  auto broken = items;
  broken.back().data = *AES256Cipher::AES_encrypt("{}", game.Key());  // of another key
  Manager& manager = *Manager::Instance();
  EXPECT_FALSE(manager.SetAllData(broken));
  EXPECT_FALSE(manager.SetAllData({{"std::string", items[0].data}}));
  EXPECT_FALSE(manager.SetAllData({}));
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 2);

  items.push_back({"UserMoonData", "?"});  // a newer build's
  EXPECT_TRUE(Manager::Instance()->SetAllData(items));
  game.LoadComplete();
  SetState(2);  // by what still runs until the reload
  game.world->Step(20);
  game.Stop();
  game.Start();
  EXPECT_EQ(GetState(), 1);

  // An older build had fewer parts. Nothing of the diner here takes their place.
  EXPECT_TRUE(Manager::Instance()->SetAllData({items[1]}));
  game.Stop();
  game.Start();
  EXPECT_EQ(Manager::Name(), "1");
  EXPECT_EQ(Manager::UserStatData.playDay, 0);
  Settings::Get().Open("");
}

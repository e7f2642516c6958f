// Saves that travel between two devices of one player, by way of the real server.
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <map>
#include <ranges>
#include <set>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/account.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "tests/net/servers_in_memory.h"
#include "tests/playerdata/game.h"
#include "tools/server/door.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;

namespace {
// The start and end of the game as far as saves are concerned. What was played has a number, which is the player's name
// from then on, so that one sees what a save holds.
struct Devices : testing::Test {
  using Played = std::set<std::string>;
  enum Answer { Keep, Take, Never, Guest };

  Devices() {
    Popups::Get().open = [this](std::string_view name, PopupArguments arguments) {
      if (name == "UIPopup_GeneralNotify" || name == "UIPopup_NormalLoading") return;
      popup = name;
      asked.push_back(popup);
      const auto* choice = std::any_cast<SaveChoice>(&arguments[0]);
      mayClose = choice && choice->mayClose;
      if (choice && choice->mine) isOtherNewer = choice->mine->GetTimestamp() < choice->other.GetTimestamp();
      const Answer answer = answers(popup);
      if (answer == Never) {
        popup.clear();
      } else if (!choice) {
        std::any_cast<std::function<void(int)>>(arguments[1])(answer == Guest ? 4 : 0);
      } else {
        const Played mine = history[Player::Name()], other = history[choice->other.name];
        GiveUpGifts(answer == Take ? Crystals() : choice->other.crystal,
                    answer == Take ? choice->other.crystal : Crystals());
        GiveUp(answer == Take ? mine : other, answer == Take ? other : mine);
        choice->chosen(answer == Take);
      }
    };
    servers.server.newPlayersAMinute = 1'000'000;
    Popups::Get().close = [this](std::string_view name) { popup = popup == name ? "" : popup; };
    Popups::Get().isOpen = [this](std::string_view name) { return popup == name; };
  }
  ~Devices() override { game.world = nullptr; }  // before the servers

  void GiveUp(const Played& lost, const Played& kept) {
    for (const std::string& number : lost)
      if (!kept.contains(number)) givenUp.insert(number);
  }

  // Each gift is a digit of the crystals, which shows how often it came.
  static BigInteger Crystals() { return Player::UserResourceData.GetRealCurrency(CurrencyType::Crystal); }
  static int TimesOf(int gift, const BigInteger& crystals) { return crystals.ToInt() >> 2 * gift & 3; }
  void SendGift() {
    servers.server.database.Query("INSERT INTO mails (items, gift, until) VALUES (?, 1, 4000000000)",
                                  fmt::format("1 {} {}", int(CurrencyType::Crystal), 1 << 2 * gifts++));
  }
  void GiveUpGifts(const BigInteger& lost, const BigInteger& kept) {
    for (int gift = 0; gift < gifts; ++gift)
      if (TimesOf(gift, lost) > TimesOf(gift, kept)) givenUpGifts.insert(gift);
  }
  void Rest(int frames) {  // the disk keeps up
    for (; frames > 0; --frames) game.world->Step(0.1), Store::Get().FlushAndWait();
  }

  // ---- one device after the other ----
  void Use(int number) {
    const std::string root = std::filesystem::path(DataFolder()).parent_path(), here = DataFolder();
    std::filesystem::rename(here, root + "/device" + std::to_string(device));
    const std::string next = root + "/device" + std::to_string(device = number);
    if (std::filesystem::exists(next)) std::filesystem::rename(next, here);
  }

  template <class T = SaveConflictResult, class Question>
  T Wait(const Question& question) {
    ::Future<T> answer;
    question(answer);
    for (int i = 0; i < 1000 && !answer.HasValue(); ++i) {
      if (!transport) std::this_thread::sleep_for(std::chrono::milliseconds(2));
      game.world->Step(0.1);
    }
    EXPECT_TRUE(answer.HasValue());
    return answer.HasValue() ? answer.Get() : T();
  }
  static PlatformLoginManager& Account() { return *PlatformLoginManager::Instance(); }
  static UserDataSaveCloud& Cloud() { return *UserDataSaveCloud::Instance(); }

  void Start() {
    game.Start();
    Object& managers = game.world->Root().AddChild("Managers");
    managers.Add<NorvaneService>(), managers.Add<NorvaneServiceInfo>(), managers.Add<GooglePlayGame>();
    managers.Add<PlatformLoginManager>(), managers.Add<UserDataSaveCloud>();
    Wait<bool>([](auto answer) { GooglePlayGame::Instance()->Login(answer); });
    Wait<bool>([](auto answer) {
      NorvaneService::Instance()->RequestInitGameInfo(
          false, [answer](const auto* info) { answer(info != nullptr); }, 0);
    });
    Arrive();
  }
  void Arrive() {
    Session::Current().IsLoading = true;
    if (Player::Name().starts_with("Chef")) Play();  // he is new, and gets a number
    while (Wait([](auto answer) { Account().CheckPlatformLogin(answer); }) == SaveConflictResult::OtherSave ||
           Wait([](auto answer) { Account().CheckDevice(answer); }) == SaveConflictResult::OtherSave) {
      Wait<Outcome>([](auto answer) { Account().UpdateDevice(answer); });
      Player::Instance()->Load();
    }
    Session::Current().IsLoading = false;
    game.LoadComplete();
    Store::Get().SetInt("First", 1);
    NorvaneServiceInfo::Instance()->DeliverServerRewards();
    Cloud().CheckSaveInterval(false, false);
  }
  void Play() {
    Played played = history[Player::Name()];
    const std::string number = std::to_string(++last);
    played.insert(number);
    history[number] = std::move(played);
    Player::SetName(number);
    Player::SetLastTouchTime(TimeManager::GetCurrentTime(true));
    Player::Instance()->SaveAll();
    Store::Get().Flush();
  }
  void Leave() { game.Stop(); }
  void Visit(int number) { Use(number), Start(); }
  // Another line in the settings of the device that is used now.
  void Change(const std::string& from, const std::string& to) {
    std::string text = settings;
    WriteFile(DataFolder("settings.json"), text.replace(text.find(from), from.size(), to));
    Settings::Get().Open(DataFolder("settings.json"));
  }

  // What the server has for its players, by their keys.
  std::map<std::string, std::string> Saves() {
    std::map<std::string, std::string> saves;
    for (const auto& row : servers.server.database.Run("SELECT key, save FROM players WHERE length(save) > 0")) {
      const std::string text = Ungzip(row[1]).value_or("");
      saves[row[0]] = text.substr(9, text.find('"', 9) - 9);
    }
    return saves;
  }
  std::string Offered() {  // to whoever signs in by the account
    const auto owner = servers.server.database.Run("SELECT player FROM accounts");
    return owner.empty() ? "" : Saves()[owner[0][0]];
  }

  struct QuickFolders {  // the game waits for its disk often, and other programs use that, too
    QuickFolders() { ::access("/dev/shm", W_OK) == 0 && setenv("TMPDIR", "/dev/shm", 0); }
  } quickFolders;
  Game game;
  ServersInMemory servers;
  const std::string settings = ReadFile(DataFolder("settings.json")).value_or("");
  // For whoever changes the rules.
  const int orders = std::atoi(std::getenv("ORDERS") ? std::getenv("ORDERS") : "60");
  int device = 0, last = 0;
  std::string popup;
  bool mayClose = false, isOtherNewer = false;  // the last choice
  std::vector<std::string> asked;
  std::function<Answer(const std::string& popup)> answers = [](const std::string&) { return Take; };
  std::map<std::string, Played> history;  // what a save holds, by its name
  Played givenUp;
  std::set<int> givenUpGifts;
  int gifts = 0;
};

TEST_F(Devices, AnAccountLeadsToTheSameDiner) {
  Start();
  Play();
  const std::string player = NorvaneService::GetUserIndex();
  Leave();
  EXPECT_EQ(Offered(), "2");
  Visit(1);
  EXPECT_EQ(Player::Name(), "2");
  EXPECT_EQ(NorvaneService::GetUserIndex(), player);
  EXPECT_THAT(asked, ElementsAre("UIPopup_GameLogin", "UIPopup_GameLogin", "UIPopup_GameDataSelect"));
  Play();
  const std::string latest = Player::Name();
  Leave();
  asked.clear();
  Visit(0);
  EXPECT_EQ(Player::Name(), latest);
  EXPECT_THAT(asked, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_THAT(game.reports, IsEmpty());
}

// A diner in New York and one in Seoul, whose clocks tell another day.
TEST_F(Devices, WhatWasPlayedLastIsTheNewestWhateverTheClocksSay) {
  const double zones[] = {9 * TimeManager::Hour, -5 * TimeManager::Hour};
  for (int visit = 0; visit < 4; ++visit) {
    game.zone = zones[visit % 2];
    asked.clear();
    Visit(visit % 2);
    if (visit > 1) {
      EXPECT_THAT(asked, ElementsAre("UIPopup_DeviceChange"));
      EXPECT_TRUE(isOtherNewer);
    }
    Play();
    Leave();
    game.now += TimeManager::Hour;
  }
  for (const bool isCut : {true, false}) {  // or his window was left open
    Start();
    game.now += 3 * TimeManager::Day;
    Play();
    const int played = TimeManager::GetCurrentTime(true);
    Store::Get().FlushAndWait();
    game.now += TimeManager::Day;
    isCut ? game.Kill() : Leave();
    game.now += TimeManager::Day;
    game.Start();
    EXPECT_NEAR(UserDataServer::OfThisDevice().GetTimestamp(), played, 10) << isCut;
    game.Kill();
  }
}

TEST_F(Devices, ASaveThatFailedLeavesNoTime) {
  Start();
  servers.fault = [](const std::string& asked) {
    return asked == "saveUserData" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  const auto save = [](auto answer) { Cloud().SaveData(answer); };
  EXPECT_EQ(Wait<Outcome>(save), Outcome::NoResponse);
  EXPECT_EQ(Cloud().GetLastSaveTime(), "");
  servers.fault = {};
  EXPECT_EQ(Wait<Outcome>(save), Outcome::Done);
  EXPECT_NE(Cloud().GetLastSaveTime(), "");
}

TEST_F(Devices, AnOpenWindowReplacesNothingThatWasPlayedElsewhere) {
  Start();
  Play();
  Wait<Outcome>([](auto answer) { Cloud().SaveData(answer); });
  const std::string sent = Player::Name();
  servers.server.database.Run("UPDATE players SET device = 'another'");  // on which he has gone on
  Play();
  Cloud().SaveToServer(0);
  game.world->Step(1);
  EXPECT_EQ(Offered(), sent);
  Leave();
  EXPECT_EQ(Offered(), sent);
}

// Some servers only say whose an account is.
TEST_F(Devices, AnAccountThatIsHisAlreadyIsLinked) {
  answers = [](const std::string&) { return Guest; };
  Start();
  transport = [before = transport](const ServerRequest& letter, auto answered) {
    if (letter.question.name != "connectPlatformUser") return before(letter, answered);
    answered({.text = "1&2&googleplayg&" + NorvaneService::GetUserIndex() + "&0", .status = 200});
  };
  EXPECT_EQ(Wait([](auto answer) { Account().CheckAccountLogin(LoginType::platform, answer); }),
            SaveConflictResult::Done);
  EXPECT_TRUE(PlatformLoginManager::LinkedAccount());
}

TEST_F(Devices, ACopiedFolderIsAnotherDevice) {
  Start();
  Leave();
  const std::string here = DataFolder();
  {
    const TemporaryFolders elsewhere;
    std::filesystem::copy(here, DataFolder(), std::filesystem::copy_options::recursive);
    Start();
    Play();
    Leave();
  }
  asked.clear();
  Start();
  EXPECT_THAT(asked, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(Player::Name(), std::to_string(last));
}

// It comes back, or the disk was full when he played here last.
TEST_F(Devices, AnOldFolderIsAnotherDevice) {
  Start();
  Leave();
  const auto copy = std::filesystem::copy_options::recursive;
  std::filesystem::copy(DataFolder(), CacheFolder("old"), copy);
  Start();
  Play();
  Leave();
  std::filesystem::remove_all(DataFolder());
  std::filesystem::copy(CacheFolder("old"), DataFolder(), copy);
  asked.clear();
  Start();
  EXPECT_THAT(asked, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(Player::Name(), std::to_string(last));
  Leave();
  asked.clear();
  Start();
  EXPECT_THAT(asked, IsEmpty());
}

TEST_F(Devices, HalfAnAnswerDoesNotMeanThatThereIsNoSave) {
  Start();
  Play();
  Leave();
  const std::string offered = Offered();
  transport = [before = transport](const ServerRequest& letter, auto answered) {
    if (letter.question.name != "loadUserData") return before(letter, answered);
    answered({.text = "1", .status = 200});
  };
  Visit(1);
  Play();
  Leave();
  EXPECT_EQ(Offered(), offered);
}

// No frame follows the last one, so the program itself has to wait for the web.
TEST_F(Devices, WhatWasPlayedLastStillGoesOut) {
  transport = {};
  const HttpServer door(servers.server, 0);
  Change("\"testMode\": true", "\"address\": \"" + door.Address() + "\", \"addressData\": \"" + door.Address() + "\"");
  Start();
  for (const bool isClosed : {false, true}) {
    Play();
    isClosed ? Leave() : game.world->Pause(true);
    EXPECT_EQ(Offered(), std::to_string(last));
    if (!isClosed) game.world->Pause(false);
  }
}

TEST_F(Devices, ACopyInAFileIsEnoughWithoutAccounts) {
  for (const char* key : {"encryptKey", "saveServerKey"}) {
    Change(key, "forgotten");
    Start();
    EXPECT_EQ(Wait<Outcome>([](auto answer) { Cloud().SaveData(answer); }), Outcome::Done) << key;
    const SaveFound found = Cloud().LoadData();
    EXPECT_TRUE(found.save && Player::CanDecrypt(found.save->dataList)) << key;
    Settings::Get().Add(key, std::string(32, 'l'));
    EXPECT_TRUE(Player::CanDecrypt(found.save->dataList)) << key;  // also when he gets it later
    Leave();
  }
  EXPECT_THAT(game.reports, IsEmpty());
}

// The other device's saves are closed with another key. He can't take them, so he can't give them up either.
TEST_F(Devices, WhatCantBeTakenIsNotGivenAway) {
  Start();
  Play();
  Leave();
  const std::string offered = Offered();
  const auto spoil = [this] { Change("\"saveServerKey\": \"k", "\"saveServerKey\": \"x"); };
  Use(1);
  spoil();
  Start();
  EXPECT_THAT(asked, ElementsAre("UIPopup_GameLogin", "UIPopup_GameLogin"));  // there is nothing to choose
  EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
  EXPECT_EQ(Offered(), offered);
  Leave();

  Change("", "");
  asked.clear();
  answers = [&](const std::string& name) {  // it fails when he has been asked already
    if (name != "UIPopup_GameDataSelect") return Keep;
    const bool isFirst = std::ranges::count(asked, name) == 1;
    EXPECT_EQ(mayClose, !isFirst);
    if (isFirst) spoil();
    return isFirst ? Take : Keep;
  };
  Start();
  EXPECT_THAT(asked, ElementsAre("UIPopup_GameLogin", "UIPopup_GameDataSelect", "UIPopup_GameDataSelect"));
  EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
  EXPECT_EQ(Offered(), offered);
}

// Whoever helps players sends one to another diner. The account of this computer follows only if it was his.
TEST_F(Devices, AnOrderMovesNobodyElsesAccount) {
  std::string players[3], names[3];
  for (const int number : {0, 1, 2}) {
    answers = [number](const std::string&) { return number == 0 ? Keep : Guest; };
    Visit(number);
    players[number] = NorvaneService::GetUserIndex();
    names[number] = Player::Name();
    Wait<Outcome>([](auto answer) { Cloud().Replace(answer); });
    Leave();
  }
  answers = [](const std::string&) { return Take; };
  for (const int number : {1, 0}) {
    servers.server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", players[2], players[number]);
    Visit(number);
    EXPECT_EQ(NorvaneService::GetUserIndex(), players[2]);
    EXPECT_EQ(Offered(), number == 1 ? names[0] : names[2]);
    Leave();
  }
}

TEST_F(Devices, ADamagedSaveGivesWayToTheNextOne) {
  Start();
  Leave();
  servers.server.database.Run("UPDATE players SET device = 'another', save = 'damaged'");
  Start();
  Play();
  Leave();
  EXPECT_EQ(Offered(), std::to_string(last));
}

// A server hears of a save or a device when nobody waits for it any more.
TEST_F(Devices, WhatWasGivenUpReplacesNothingNewer) {
  Start();
  for (const char* question : {"saveUserData", "updateGameEnv"}) {
    servers.fault = [question](const std::string& asked) {
      return asked == question ? ServersInMemory::HeardLate : ServersInMemory::None;
    };
    Play();
    Account().UpdateDevice([](Outcome) {});
    Cloud().SaveToServer(0);
    game.world->Step(40);
    EXPECT_EQ(servers.late.size(), 1u);
    servers.fault = {};
    Leave();
    Visit(1 - device);  // he goes on elsewhere
    Play();
    const std::string latest = Player::Name();
    Leave();
    for (const auto& arrive : std::exchange(servers.late, {})) arrive();
    EXPECT_EQ(Offered(), latest) << question;
    Start();
    asked.clear();
    EXPECT_EQ(Wait([](auto answer) { Account().CheckDevice(answer); }), SaveConflictResult::Done);
    EXPECT_THAT(asked, IsEmpty()) << question;  // it is still this device's
  }
}

// He was told that it didn't work, and plays on.
TEST_F(Devices, ADeletionThatWasGivenUpComesTooLate) {
  Start();
  servers.fault = [](const std::string& asked) {
    return asked == "deletePlatformUserID" ? ServersInMemory::HeardLate : ServersInMemory::None;
  };
  const auto erase = [](auto answer) { Account().DeleteAccount(answer); };
  EXPECT_EQ(Wait<Outcome>(erase), Outcome::NoResponse);
  servers.fault = {};
  Play();
  Leave();
  for (const auto& arrive : std::exchange(servers.late, {})) arrive();
  EXPECT_EQ(Offered(), std::to_string(last));
  Start();
  servers.server.HandleRequest("deletePlatformUserID",
                               {{"userID", NorvaneService::GetEncodedUserKey()}});  // another device was first
  EXPECT_EQ(Wait<Outcome>(erase), Outcome::Done);
  EXPECT_EQ(Offered(), "");
}

// Each step of signing in, broken off or answered for somebody else, changes nothing; the next start asks again.
TEST_F(Devices, WhoeverIsNotAnsweredStaysWhoHeIs) {
  Start();
  Leave();
  const std::string owned = Offered();
  for (const char* question : {"connectPlatformUser", "getGameEnv", "loadUserData", "updateGameEnv", "saveUserData"})
    for (const auto fault : {ServersInMemory::NotHeard, ServersInMemory::Cut, ServersInMemory::Trouble}) {
      SCOPED_TRACE(fmt::format("{} {}", question, int(fault)));
      servers.fault = [&](const std::string& asked) { return asked == question ? fault : ServersInMemory::None; };
      answers = [](const std::string&) { return Keep; };
      std::filesystem::remove_all(DataFolder());
      Start();
      EXPECT_NE(Player::Name(), owned);
      EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
      EXPECT_EQ(Offered(), owned);
      game.Kill();
    }
  servers.fault = {};
  answers = [](const std::string&) { return Take; };
  Start();
  EXPECT_EQ(Player::Name(), owned);

  // Whoever helps players has put another one's copy under his name.
  const std::string player = NorvaneService::GetUserIndex();
  asked.clear();
  servers.server.database.Run("UPDATE players SET device = 'another'");
  servers.server.database.Run("UPDATE players SET save = (SELECT save FROM players WHERE key <> '" +
                              NorvaneService::GetUserIndex() + "' AND length(save) > 0 LIMIT 1)");
  EXPECT_EQ(Wait([](auto answer) { Account().CheckDevice(answer); }), SaveConflictResult::OtherSave);
  EXPECT_THAT(asked, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(NorvaneService::GetUserIndex(), player);
}

// Two devices, each of which may be lost and bought anew, live through whatever comes. Nothing that the server has
// disappears there, nor from the account's reach, unless the player has given it up; and what he left last is there.
// Each gift has come once, however long the server of saves was silent.
TEST_F(Devices, WhateverHappensNothingIsLostUnasked) {
  using enum ServersInMemory::Fault;
  for (int order = 0; order < orders; ++order) {
    Random random(uint64_t(order) + 1);
    std::string story = "order " + std::to_string(order) + ":";
    bool hasFaults = false, hasSaves = true;
    servers.server.database.Run(
        "DELETE FROM players; DELETE FROM accounts; DELETE FROM logs; DELETE FROM mails; DELETE FROM taken");
    gifts = 0;
    givenUpGifts.clear();
    servers.late.clear();
    for (const int number : {0, 1, 0}) std::filesystem::remove_all(DataFolder()), Use(number);
    for (const char* backup : {"backup0", "backup1"}) std::filesystem::remove_all(CacheFolder(backup));
    Played damaged;  // no two answers are damaged alike
    servers.fault = [&](const std::string& question) {
      if (!hasSaves && question.ends_with("UserData")) return NotHeard;
      if (!hasFaults || !random.Chance(0.3f)) return None;
      auto fault = ServersInMemory::Fault(random.Int(1, Twice + 2));
      if (fault > Twice) fault = question == "deletePlatformUserID" ? Twice : HeardLate;
      story += fmt::format(" {}!{}", question, int(fault));
      const bool isOtherGift = question == "initGameCheck";  // if a number in it is damaged
      return fault == Damaged && (isOtherGift || !damaged.insert(question).second) ? Cut : fault;
    };
    answers = [&](const std::string& name) {
      const Answer answer =
          name == "UIPopup_GameLogin" ? (random.Chance(0.15f) ? Guest : Keep) : Answer(random.Int(0, 3));
      story += " " + name.substr(8) + "=" + std::to_string(answer);
      return answer;
    };
    Start();
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
      const auto before = Saves();
      const std::string offered = Offered(), here = Player::Name();
      bool isDeleted = false;
      hasFaults = random.Chance(0.4f);
      hasSaves = random.Chance(0.8f);
      damaged.clear();
      if (gifts < 15 && random.Chance(0.4f)) SendGift();
      Rest(random.Int(0, 8));
      if (random.Chance(0.3f))
        for (const auto& arrive : std::exchange(servers.late, {})) arrive();
      const int deed = random.Int(0, 12);
      story += fmt::format("\n  {}{}{} {} has {} and {:x}, server {}, offered {};", hasFaults ? "faulty " : "",
                           hasSaves ? "" : "silent ", deed, device, here, Crystals().ToInt(),
                           fmt::join(before | std::views::values, ","), offered);
      if (deed < 4) {
        Play();
      } else if (deed < 8) {  // to the other device, or back to this one
        const bool isKilled = random.Chance(0.3f);
        isKilled ? game.Kill() : Leave();
        const std::string here = DataFolder(), backup = CacheFolder("backup" + std::to_string(device));
        const auto copy = std::filesystem::copy_options::recursive;
        if (random.Chance(0.1f)) {  // which falls into the sea
          std::filesystem::remove_all(here);
        } else if (random.Chance(0.2f)) {
          std::filesystem::remove_all(backup);
          std::filesystem::copy(here, backup, copy);
        } else if (random.Chance(0.2f) && std::filesystem::exists(backup)) {  // an old folder comes back
          std::filesystem::remove_all(here);
          std::filesystem::copy(backup, here, copy);
          story += " old folder";
        }
        DataFolder();
        Visit(random.Int(0, 2));
      } else if (deed < 10) {  // by hand
        if (Wait([](auto answer) { Account().CheckDevice(answer); }) == SaveConflictResult::OtherSave)
          Player::Instance()->Load(), Arrive();
        else
          Wait<Outcome>([](auto answer) { Cloud().SaveData(answer); });
      } else if (deed == 10) {
        SaveFound kept = Cloud().LoadData();
        if (kept.save) {
          if (PlatformLoginManager::LinkedAccount()) kept.save->userkey.clear();
          GiveUp(history[here], history[kept.save->name]);
          GiveUpGifts(Crystals(), kept.save->crystal);
          ASSERT_TRUE(UserDataSaveCloud::ApplySave(kept));
          Player::Instance()->Load();
          Arrive();
        }
      } else if (random.Chance(0.2f)) {
        isDeleted = true;  // on the server, also if nobody hears of it
        if (Wait<Outcome>([](auto answer) { Account().DeleteAccount(answer); }) == Outcome::Done) {
          GiveUp(history[here], {});
          Player::Instance()->Load();
          Arrive();
        }
      }

      for (const std::string& report : game.reports) story += " [" + report + "]";
      game.reports.clear();
      const auto after = Saves();
      const auto lost = [&](const std::string& older, const std::string& newer) {
        Played missing;
        for (const std::string& number : history[older])
          if (!history[newer].contains(number) && !givenUp.contains(number)) missing.insert(number);
        return missing;
      };
      SCOPED_TRACE(story);
      if (isDeleted) continue;
      for (const auto& [player, save] : before)
        EXPECT_THAT(lost(save, after.contains(player) ? after.at(player) : ""), IsEmpty())
            << player << " has " << fmt::format("{} {}", after, Player::Name());
      EXPECT_THAT(lost(offered, Offered()), IsEmpty()) << "the account was led elsewhere";
    }
    if (HasFailure()) break;

    // In calm times the question is settled by one answer, and what was left last is what the other device is offered.
    hasFaults = false, hasSaves = true;
    answers = [](const std::string&) { return Keep; };
    game.Kill();
    Start();
    asked.clear();
    Play();
    const std::string latest = Player::Name(), player = NorvaneService::GetUserIndex();
    Leave();
    SCOPED_TRACE(story);
    EXPECT_EQ(Saves()[player], latest);
    Start();
    EXPECT_THAT(asked, IsEmpty());
    for (int gift = 0; gift < gifts; ++gift)
      EXPECT_TRUE(TimesOf(gift, Crystals()) == 1 || (TimesOf(gift, Crystals()) == 0 && givenUpGifts.contains(gift)))
          << fmt::format("gift {} of {:x}", gift, Crystals().ToInt());
    game.Kill();
  }
}

// The rift's points of one player, won on two devices that have each other's saves. A digit for each battle shows how
// often the board has counted it.
TEST_F(Devices, PointsOfTheRiftCountOnceWhoeverSendsThem) {
  constexpr int battles = 9;
  double now = 0;
  servers.server.clock = [&now] { return now += 50; };  // nobody fights faster than battles last
  answers = [](const std::string& name) {
    return name == "UIPopup_GameLogin" || UserDataManager::UserRiftData.UnsentPoint > 0 ? Keep : Take;
  };
  for (int order = 0; order < orders && !HasFailure(); ++order) {
    Random random(uint64_t(order) + 1);
    std::string story = "order " + std::to_string(order) + ":";
    servers.fault = {};
    servers.late.clear();
    now = 1'767'571'200;  // a week begins
    for (const char* table : {"players", "accounts", "scores", "gains"})
      servers.server.database.Run("DELETE FROM " + std::string(table));
    for (const int number : {0, 1, 0}) std::filesystem::remove_all(DataFolder()), Use(number);
    const auto play = [&](int frames) {
      for (; frames > 0; --frames) game.world->Frame(0.05), Store::Get().FlushAndWait();
    };
    const auto visit = [&](int number, bool isKilled) {
      isKilled ? game.Kill() : Leave();
      Visit(number);
      game.world->Root().Add<RankDataManager>().RequestRiftGetWeekState(0);
      play(20);
    };
    Start();
    visit(0, false);
    for (int digit = 1, won = 0; won < battles;) {
      servers.fault = [&](const std::string& question) {
        using enum ServersInMemory::Fault;
        constexpr ServersInMemory::Fault faults[] = {NotHeard, AnswerLost, Trouble, Twice, HeardLate};
        if (!question.starts_with("rift") || !random.Chance(0.5f)) return None;
        const auto fault = faults[random.Int(0, 5)];
        story += fmt::format(" {}!{}", question, int(fault));
        return fault;
      };
      const int deed = random.Int(0, 5);
      story += fmt::format("\n  {} on {}, {} unsent;", deed, device,
                           BigInteger(UserDataManager::UserRiftData.UnsentPoint).ToString());
      if (deed < 2) {
        if (!RankDataManager::Instance()->currentState.IsOpen()) continue;
        UserDataManager::UserRiftData.AddUnsentPoint(digit);
        ++won, digit *= 4;
        play(2);
        RankDataManager::Instance()->SendRiftPoints([](const RankScore&) {});
        play(random.Int(0, 8));
      } else if (deed == 2) {
        Cloud().SaveToServer(0);
        play(8);
      } else if (deed == 3) {
        visit(random.Int(0, 2), random.Chance(0.5f));
      } else {
        game.world->Step(11);  // whoever waits gives up
        servers.fault = {};
        for (const auto& arrive : std::exchange(servers.late, {})) arrive();
      }
    }
    servers.fault = {};
    for (const int number : {0, 1, 0}) visit(number, false);
    for (const auto& arrive : std::exchange(servers.late, {})) arrive();
    constexpr int once = ((1 << 2 * battles) - 1) / 3;
    EXPECT_EQ(servers.server.database.Run("SELECT score FROM scores")[0][0], std::to_string(once)) << story;
    game.Kill();
  }
}
}  // namespace

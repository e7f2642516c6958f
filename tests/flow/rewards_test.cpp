// Gifts, mails, orders and the rift's results of one player who plays on two devices in turns, with the whole program.
#include <fmt/ranges.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <set>

#include "engine/base/encoding.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/account.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/aes256_cipher.h"
#include "program.h"
#include "tables/dungeon.h"
#include "tests/net/servers_in_memory.h"

namespace {
// Each kind of reward has a currency, and each reward a digit of its amount, to base 4: so one sees what a save has
// had, and how often. Orders take their digits from a gift that comes first.
enum Kind { Gift, Mail, Week, Order, kinds };
constexpr CurrencyType currencies[] = {CurrencyType::HeroSoulStone_Rare, CurrencyType::HeroSoulStone_Epic,
                                       CurrencyType::HeroSoulStone_Legend, CurrencyType::HeroSoulStone_Normal};
constexpr int most = 12, lent = 1 << 2 * (most + 1);
constexpr int Digit(int number) { return 1 << 2 * number; }
using Things = std::set<std::string>;
std::string NameOf(Kind kind, int number) { return "gmwo"[kind] + std::to_string(number); }

struct Rewards : Program {
  Rewards() {
    servers.server.clock = [this] { return Time(); };
    servers.server.newPlayersAMinute = 1'000'000;
    Popups::Get().open = [this](std::string_view name, PopupArguments arguments) {
      if (name == "UIPopup_GameLogin") {
        constexpr int withAccount = 0, asGuest = 4;
        std::any_cast<std::function<void(int)>>(arguments[1])(random.Chance(0.1f) ? asGuest : withAccount);
      } else if (name == "UIPopup_DeviceChange" || name == "UIPopup_GameDataSelect") {
        Choose(*std::any_cast<SaveChoice>(&arguments[0]));
      } else {
        open(name, std::move(arguments));
      }
    };
  }
  ~Rewards() override {
    Popups::Get().open = open;
    world = nullptr;  // before the servers
  }

  void Choose(const SaveChoice& choice) {
    const bool isTaken = random.Chance(0.5f);
    const Things here = Here(), other = Of(choice.other);
    Things mine;  // without what came before he was asked: nobody gives that up
    std::ranges::copy_if(here, std::inserter(mine, mine.end()),
                         [this](const std::string& thing) { return thing[0] == 'w' || atStart.contains(thing); });
    const std::string player = NorvaneService::GetUserIndex();
    story += fmt::format(" {} mine {} other {}", isTaken ? "takes" : "keeps", here, other);
    if (player == choice.other.userkey)
      GiveUp(player, isTaken ? mine : other, isTaken ? other : mine);
    else if (isTaken)
      GiveUp(player, mine, OnServer(player));
    choice.chosen(isTaken);
  }
  void GiveUp(const std::string& player, const Things& lost, const Things& kept) {
    std::ranges::set_difference(lost, kept, std::inserter(givenUp[player], givenUp[player].end()));
  }

  // ---- what a save has had, or waits in it ----
  static Things Had(const UserResourceData& owned, const UserMailData& box, const UserRiftData& rift) {
    Things things;
    for (const RiftClaim& claim : rift.ClaimList) things.insert(NameOf(Week, (claim.Rank - 1) / 3));
    for (const Kind kind : {Gift, Mail, Week, Order}) {
      BigInteger amount = owned.GetRealCurrency(currencies[kind]);
      for (const auto* mails : {&box.LocalRewardInfoList, &box.ExpiredRewardInfoList})
        for (const MailRewardInfoData& mail : *mails)
          for (const MailRewardItemInfo& item : mail.RewardList)
            if (item.RewardNo == int(currencies[kind])) amount += item.RewardAmount;
      int rest = amount.ToInt();
      if (kind == Order && rest > 0) rest = lent - rest;
      for (int number = 0; rest > 0; ++number, rest /= 4) {
        if (rest % 4 > 0) things.insert(NameOf(kind, number));
        EXPECT_LE(rest % 4, 1) << NameOf(kind, number) << " came more than once";
      }
    }
    return things;
  }
  static Things Here() { return Had(Owned(), UserDataManager::UserMailData, UserDataManager::UserRiftData); }
  static Things Of(const UserDataServer& save) {
    UserResourceData owned;
    UserMailData box;
    UserRiftData rift;
    for (const UserDataServerInfo& part : save.dataList) {
      const auto read = [&part](const char* name, auto& into) {
        if (part.type != name) return;
        const std::string json = AES256Cipher::AES_decrypt(part.data, std::string(32, 'k')).value_or("");
        ::Read(into, *DataFile::Parse(json, "a copy", DataStyle::Save)->Root(), DataStyle::Save);
      };
      read("UserResourceData", owned), read("UserMailData", box), read("UserRiftData", rift);
    }
    return Had(owned, box, rift);
  }
  Things OnServer(const std::string& player) {
    const auto rows = servers.server.database.Query("SELECT save FROM players WHERE key = ? AND save <> ''", player);
    UserDataServer save;
    if (!rows.empty())
      ::Read(save, *DataFile::Parse(*Ungzip(rows[0][0]), "a copy", DataStyle::Save)->Root(), DataStyle::Save);
    return Of(save);
  }

  // ---- playing ----
  double Time() const { return now + (world ? world->time.real : 0); }
  static int WeekAt(double time) { return int((time - begin) / TimeManager::Week); }
  void Play(double seconds) {
    for (const double end = Time() + seconds; Time() < end;) {
      ClosePopup("UIPopup_PackageRecommend");
      world->Frame(0.1);
      if (Table_Dungeon::Instance()) SetRewards();
      if (!Session::Current().IsInitialize) atStart = Here();
      if (random.Chance(0.7f)) Store::Get().FlushAndWait();
    }
  }
  void Enter() {
    Start();
    for (int i = 0; i < 500 && (Session::Current().IsLoading || !Session::Current().IsInitialize); ++i) Play(0.1);
    ASSERT_EQ(Session::Current().GameStep, GameStep::OutGame);
    RankDataManager::Instance()->RequestRiftGetWeekState(0);
    Play(random.Int(1, 40) / 10.0);
  }
  // To the other device, or back to this one.
  void Move(int next, bool isKilled) {
    if (isKilled) {
      now += world->time.real;
      world = nullptr;
      Store::Get().Close();
    } else {
      Close();
    }
    Use(next);
  }
  void Use(int next) {
    const std::string root = std::filesystem::path(DataFolder()).parent_path(), here = DataFolder();
    std::filesystem::rename(here, root + "/device" + std::to_string(device));
    const std::string there = root + "/device" + std::to_string(device = next);
    if (std::filesystem::exists(there)) std::filesystem::rename(there, here);
    WriteFile(DataFolder("settings.json"), settings);
  }

  // The week's number decides the rank: there are three more rivals each time.
  void SetRewards() {
    auto& bands = Table_Dungeon::Instance()->DungeonData_RiftRankReward;
    if (bands.empty() || bands[0].RankMax == 3) return;
    bands.clear();
    for (int week = 0; week < most; ++week)
      bands.push_back({.RankMin = 3 * week + 1, .RankMax = 3 * week + 3}),
          bands.back().RewardDictionary[currencies[Week]] = Digit(week);
  }
  void LetAWeekPass() {
    now += TimeManager::Week;
    for (int i = 0; i < 3 * WeekAt(Time()); ++i)
      servers.server.database.Query("INSERT INTO scores VALUES ('rift', ?, ?, 1000000000, 0)", WeekAt(Time()) + 1,
                                    "rival" + std::to_string(i));
  }
  void Send(Kind kind, int amount) {
    servers.server.database.Query("INSERT INTO mails (items, gift, until) VALUES (?, ?, 4000000000)",
                                  fmt::format("1 {} {}", int(currencies[kind]), amount), kind != Mail);
  }
  static void ClaimMails() {
    std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::UnclaimedMails();
    const UserMailData& box = UserDataManager::UserMailData;
    mails.insert(mails.end(), box.LocalRewardInfoList.begin(), box.LocalRewardInfoList.end());
    NorvaneServiceInfo::ReceiveRewardMail(mails);
  }
  void ClaimWeek() {
    RankDataManager& ranks = *RankDataManager::Instance();
    const RiftRankState week = ranks.currentState;
    if (week.prevWeekNo < 1 || ranks.IsClaiming()) return;
    ranks.RequestRiftCompleteRankReward(week.prevWeekNo, [this, week, &ranks](Outcome how) {
      if (how == Outcome::Done)
        RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo, random.Chance(0.5f));
      else
        ranks.RequestRiftGetWeekState(week.prevWeekNo);
    });
  }
  void Fight() {
    RankDataManager& ranks = *RankDataManager::Instance();
    if (!ranks.currentState.IsOpen()) return;
    UserDataManager::UserRiftData.AddUnsentPoint(100);
    ranks.SendRiftPoints([](const RankScore&) {});
  }

  static constexpr double begin = 1'767'571'200;  // of the rift's first week
  struct QuickFolders {                           // the game waits for its disk often
    QuickFolders() { access("/dev/shm", W_OK) == 0 && setenv("TMPDIR", "/dev/shm", 0); }
  } quickFolders;
  const std::function<void(std::string_view, PopupArguments)> open = Popups::Get().open;
  ServersInMemory servers;
  const std::string settings = ReadFile(DataFolder("settings.json")).value_or("");
  std::string story;
  Random random{1};
  int device = 0;
  Things atStart;                         // what the save had when it was loaded
  std::map<std::string, Things> givenUp;  // by player
};

// Whatever a server has called taken is in his save, unless he has given it up for another one.
TEST_F(Rewards, ComeOnceWhateverHappens) {
  using enum ServersInMemory::Fault;
  const int lives = std::atoi(std::getenv("ORDERS") ? std::getenv("ORDERS") : "10");  // for whoever changes the rules
  const int first = std::atoi(std::getenv("FIRST") ? std::getenv("FIRST") : "0");
  for (int life = first; life < first + lives && !HasFailure(); ++life) {
    random = Random(uint64_t(life) + 1);
    story = fmt::format("life {}:", life);
    bool hasFaults = false;
    std::string silent;  // a question that nobody answers for a while
    for (const char* table : {"players", "accounts", "mails", "taken", "orders", "scores", "gains", "claims"})
      servers.server.database.Run(fmt::format("DELETE FROM {}", table));
    servers.late.clear();
    givenUp.clear();
    now = begin + TimeManager::Hour;
    for (const int number : {0, 1, 0}) std::filesystem::remove_all(DataFolder()), Use(number);
    servers.fault = [&](const std::string& question) {
      constexpr ServersInMemory::Fault faults[] = {NotHeard, AnswerLost, Cut, Twice, Late, Trouble, HeardLate};
      if (question == silent) return Trouble;
      if (!hasFaults || question == "sendLog" || !random.Chance(0.3f)) return None;
      const auto fault = faults[random.Int(0, 7)];
      story += fmt::format(" {}!{}", question, int(fault));
      return fault;
    };
    const auto arrive = [this] {
      for (const auto& hear : std::exchange(servers.late, {})) hear();
    };
    Send(Order, lent);
    int sent[kinds] = {};
    Enter();
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
      constexpr const char* silences[] = {"", "", "getGameEnv", "loadUserData", "connectPlatformUser"};
      hasFaults = random.Chance(0.3f);
      silent = silences[random.Int(0, 5)];
      if (random.Chance(0.4f)) arrive();
      const int deed = random.Int(0, 14);
      const Kind kind = Kind(random.Int(0, 2));
      story += fmt::format("\n  {}{} on {}: {};", hasFaults ? "faulty " : silent, deed, device, Here());
      if (deed < 3 && sent[kind] < most) {
        Send(kind, Digit(sent[kind]++));
      } else if (deed == 3 && sent[Order] < most) {
        servers.server.database.Query("INSERT INTO orders (player, itemNo, amount) VALUES (?, ?, ?)",
                                      NorvaneService::GetUserIndex(), int(currencies[Order]), Digit(sent[Order]++));
      } else if (deed < 6) {
        ClaimMails();
      } else if (deed < 8) {
        Fight();
      } else if (deed < 10) {
        ClaimWeek();
      } else if (deed == 10) {  // comes back to a window that stood open
        Play(61);
        Input::Get().Tap({1, 1});
        Play(20);
      } else {
        const bool isKilled = random.Chance(0.4f);
        Move(random.Int(0, 2), isKilled);
        if (random.Chance(0.3f) && WeekAt(now) + 2 < most) LetAWeekPass(), story += " a week later";
        Enter();
        silent.clear();
      }
      Play(random.Int(0, 120) / 10.0);
    }

    hasFaults = false;
    silent.clear();
    LetAWeekPass();
    arrive();
    for (const int next : {0, 1, 0}) {  // until all that was played apart has come together
      story += fmt::format("\n  at last on {}: {};", next, Here());
      Move(next, false);
      Enter();
      Play(30);
      for (int week = 0; week < most; ++week) {
        RankDataManager::Instance()->RequestRiftGetWeekState(0), Play(1);
        ClaimWeek(), Play(2);
      }
      ClaimMails();
      Play(3);
    }
    const std::string player = NorvaneService::GetUserIndex();
    Things due;
    for (const Kind kind : {Gift, Mail})
      for (int number = 0; number < sent[kind]; ++number) due.insert(NameOf(kind, number));
    for (const auto& row : servers.server.database.Query("SELECT week FROM scores WHERE player = ? AND week <= ?",
                                                         player, WeekAt(Time())))
      due.insert(NameOf(Week, std::stoi(row[0]) - 1));
    const Things here = Here();
    for (const Things& found : {here, givenUp[player]})
      for (const std::string& thing : found) due.erase(thing);
    EXPECT_THAT(due, testing::IsEmpty()) << "are lost to " << player << ", who has " << fmt::format("{}", here)
                                         << story;
    Move(0, true);
  }
}
}  // namespace

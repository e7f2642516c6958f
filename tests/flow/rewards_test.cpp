// Rewards of mails, server commands and the rift, for a player who uses two devices in turns, with the whole program.
#include <fmt/ranges.h>

#include <filesystem>
#include <map>
#include <set>

#include "engine/base/encoding.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/login_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/aes256_cipher.h"
#include "program.h"
#include "tables/dungeon.h"
#include "tests/net/servers_in_memory.h"

namespace {
// Each type of reward has its own currency, and the n-th reward adds 4^n of it. So the amount shows which rewards a
// save has received, and how often. Server commands remove an amount instead, which the player gets before the first
// one.
enum RewardType { DirectReward, Mail, RiftWeek, Removal, typeCount };
constexpr CurrencyType currencies[] = {CurrencyType::HeroSoulStone_Rare, CurrencyType::HeroSoulStone_Epic,
                                       CurrencyType::HeroSoulStone_Legend, CurrencyType::HeroSoulStone_Normal};
constexpr int maxRewards = 12, amountForRemovals = 1 << 2 * (maxRewards + 1);
constexpr int AmountOf(int number) { return 1 << 2 * number; }
using RewardNames = std::set<std::string>;
std::string GetName(RewardType type, int number) { return "dmwr"[type] + std::to_string(number); }

struct RewardsOnTwoDevices : ProgramTest {
  RewardsOnTwoDevices() {
    servers.server.clock = [this] { return GetTime(); };
    servers.server.maxNewPlayersPerMinute = 1'000'000;
    Popups::Get().open = [this](std::string_view name, std::any arguments) {
      if (const auto* login = std::any_cast<PopupArguments<UIPopup_GameLogin>>(&arguments)) {
        constexpr int loginWithAccount = int(LoginType::platform);
        const auto& [loginOccasion, onLoginChosen] = *login;
        onLoginChosen(random.Chance(0.1f) ? guestLogin : loginWithAccount);
      } else if (const auto* saves = std::any_cast<std::tuple<SaveChoice>>(&arguments)) {
        ChooseSave(std::get<0>(*saves));
      } else {
        originalOpen(name, std::move(arguments));
      }
    };
  }
  ~RewardsOnTwoDevices() override {
    Popups::Get().open = originalOpen;
    world = nullptr;  // before `servers`, because the world still uses them
  }

  void ChooseSave(const SaveChoice& choice) {
    const bool isOtherChosen = random.Chance(0.5f);
    const RewardNames localRewards = GetLocalRewards(), otherRewards = GetRewards(choice.otherSave);
    RewardNames rejectable;  // rewards that arrived after the loading can't be lost by the choice, so they are left out
    std::ranges::copy_if(localRewards, std::inserter(rejectable, rejectable.end()), [this](const std::string& reward) {
      return reward[0] == 'w' || rewardsAtStart.contains(reward);
    });
    const std::string player = NorvaneService::GetUserIndex();
    trace += fmt::format(" {} mine {} other {}", isOtherChosen ? "loads other" : "keeps", localRewards, otherRewards);
    if (player == choice.otherSave.userkey)
      AddRejected(player, isOtherChosen ? rejectable : otherRewards, isOtherChosen ? otherRewards : rejectable);
    else if (isOtherChosen)
      AddRejected(player, rejectable, GetServerRewards(player));
    choice.onChosen(isOtherChosen);
  }
  void AddRejected(const std::string& player, const RewardNames& oldSave, const RewardNames& newSave) {
    std::ranges::set_difference(oldSave, newSave,
                                std::inserter(rejectedRewards[player], rejectedRewards[player].end()));
  }

  // ---- received and waiting rewards of a save ----
  static RewardNames FindRewards(const UserResourceData& resourceData, const UserMailData& mailData,
                                 const UserRiftData& rift) {
    RewardNames rewards;
    for (const PendingRiftClaim& claim : rift.ClaimList) rewards.insert(GetName(RiftWeek, (claim.Rank - 1) / 3));
    for (const RewardType type : {DirectReward, Mail, RiftWeek, Removal}) {
      BigInteger amount = resourceData.GetRealCurrency(currencies[type]);
      for (const auto* mails : {&mailData.LocalRewardInfoList, &mailData.ExpiredRewardInfoList})
        for (const MailRewardInfoData& mail : *mails)
          for (const MailRewardItemInfo& item : mail.RewardList)
            if (item.RewardNo == int(currencies[type])) amount += item.RewardAmount;
      int remainder = amount.ToInt();
      if (type == Removal && remainder > 0) remainder = amountForRemovals - remainder;
      for (int number = 0; remainder > 0; ++number, remainder /= 4) {
        if (remainder % 4 > 0) rewards.insert(GetName(type, number));
        EXPECT_LE(remainder % 4, 1) << GetName(type, number) << " came more than once";
      }
    }
    return rewards;
  }
  static RewardNames GetLocalRewards() {
    return FindRewards(ResourceData(), UserDataManager::UserMailData, UserDataManager::UserRiftData);
  }
  static RewardNames GetRewards(const UserDataServer& save) {
    UserResourceData resourceData;
    UserMailData mailData;
    UserRiftData rift;
    for (const UserDataServerInfo& part : save.dataList) {
      const auto readPart = [&part](const char* name, auto& data) {
        if (part.type != name) return;
        const std::string json = AES256Cipher::AES_decrypt(part.data, std::string(32, 'k')).value_or("");
        ::Read(data, *DataFile::Parse(json, "a snapshot", DataSource::Save)->Root(), DataSource::Save);
      };
      readPart("UserResourceData", resourceData), readPart("UserMailData", mailData), readPart("UserRiftData", rift);
    }
    return FindRewards(resourceData, mailData, rift);
  }
  RewardNames GetServerRewards(const std::string& player) {
    const auto rows = servers.server.database.Query("SELECT save FROM players WHERE key = ? AND save <> ''", player);
    UserDataServer save;
    if (!rows.empty())
      ::Read(save, *DataFile::Parse(*Ungzip(rows[0][0]), "a snapshot", DataSource::Save)->Root(), DataSource::Save);
    return GetRewards(save);
  }

  // ---- playing ----
  double GetTime() const { return clockOffset + (world ? world->time.real : 0); }
  static int GetWeekIndex(double time) { return int((time - firstWeek) / TimeManager::Week); }
  void RunFor(double seconds) {
    for (const double end = GetTime() + seconds; GetTime() < end;) {
      ClosePopup("UIPopup_PackageRecommend");
      world->PlayFrame(0.1);
      if (Table_Dungeon::Instance()) SetRiftRewards();
      if (!Session::Current().HasLoadedScene) rewardsAtStart = GetLocalRewards();
      if (random.Chance(0.7f)) KeyValueStore::Get().FlushAndWait();
    }
  }
  void StartGame() {
    Start();
    for (int i = 0; i < 500 && (Session::Current().IsLoading || !Session::Current().HasLoadedScene); ++i) RunFor(0.1);
    ASSERT_EQ(Session::Current().GameStep, GameStep::OutGame);
    RankDataManager::Instance()->RequestRiftGetWeekState(0);
    RunFor(random.Int(1, 40) / 10.0);
  }
  // Ends the game, and exchanges the data folder for that of the device `next`.
  void SwitchDevice(int next, bool isKilled) {
    if (isKilled) {
      clockOffset += world->time.real;
      world = nullptr;
      KeyValueStore::Get().Close();
    } else {
      CloseProgram();
    }
    ExchangeDataFolder(next);
  }
  void ExchangeDataFolder(int next) {
    const std::string root = std::filesystem::path(GetDataPath()).parent_path(), dataFolder = GetDataPath();
    std::filesystem::rename(dataFolder, root + "/device" + std::to_string(currentDevice));
    const std::string newFolder = root + "/device" + std::to_string(currentDevice = next);
    if (std::filesystem::exists(newFolder)) std::filesystem::rename(newFolder, dataFolder);
    WriteFile(GetDataPath("settings.json"), settings);
  }

  // The player's rank in the rift depends on the week, because each week has three more rivals. So each week has its
  // own reward.
  void SetRiftRewards() {
    auto& rankRewards = Table_Dungeon::Instance()->DungeonData_RiftRankReward;
    if (rankRewards.empty() || rankRewards[0].RankMax == 3) return;
    rankRewards.clear();
    for (int week = 0; week < maxRewards; ++week)
      rankRewards.push_back({.RankMin = 3 * week + 1, .RankMax = 3 * week + 3}),
          rankRewards.back().RewardDictionary[currencies[RiftWeek]] = AmountOf(week);
  }
  void AddWeek() {
    clockOffset += TimeManager::Week;
    for (int i = 0; i < 3 * GetWeekIndex(GetTime()); ++i)
      servers.server.database.Query("INSERT INTO scores VALUES ('rift', ?, ?, 1000000000, 0)",
                                    GetWeekIndex(GetTime()) + 1, "rival" + std::to_string(i));
  }
  void SendMail(RewardType type, int amount) {
    servers.server.database.Query("INSERT INTO mails (items, gift, until) VALUES (?, ?, 4000000000)",
                                  fmt::format("1 {} {}", int(currencies[type]), amount), type != Mail);
  }
  static void ClaimMails() {
    std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::GetUnclaimedMails();
    const UserMailData& mailData = UserDataManager::UserMailData;
    mails.insert(mails.end(), mailData.LocalRewardInfoList.begin(), mailData.LocalRewardInfoList.end());
    NorvaneServiceInfo::ReceiveRewardMail(mails);
  }
  void ClaimRiftReward() {
    RankDataManager& rankManager = *RankDataManager::Instance();
    const RiftRankState state = rankManager.currentState;
    if (state.prevWeekNo < 1 || rankManager.IsClaimingRiftReward()) return;
    rankManager.RequestRiftCompleteRankReward(state.prevWeekNo, [this, state, &rankManager](Outcome outcome) {
      if (outcome == Outcome::Done)
        RiftResult::Claim(state.prevWeekNo, state.prevWeekRank, state.prevWeekScore, state.weekNo, random.Chance(0.5f));
      else
        rankManager.RequestRiftGetWeekState(state.prevWeekNo);
    });
  }
  void AddRiftPoints() {
    RankDataManager& rankManager = *RankDataManager::Instance();
    if (!rankManager.currentState.IsOpen()) return;
    UserDataManager::UserRiftData.BeginBattle(), UserDataManager::UserRiftData.AddUnsentPoint(100);
    rankManager.SendRiftPoints([](const RankScore&) {});
  }

  static constexpr double firstWeek = 1'767'571'200;  // the time at which the rift's first week begins
  const std::function<void(std::string_view, std::any)> originalOpen = Popups::Get().open;
  ServersInMemory servers;
  const std::string settings = ReadFile(GetDataPath("settings.json")).value_or("");
  std::string trace;
  Random random{1};
  int currentDevice = 0;
  RewardNames rewardsAtStart;  // the rewards of the save when it was loaded
  // Rewards that are only in saves which the player has rejected, by player.
  std::map<std::string, RewardNames> rejectedRewards;
};

// Each reward that the server has marked as received must be in the player's save, unless he has rejected the save that
// had it.
TEST_F(RewardsOnTwoDevices, AreReceivedOnceWhateverHappens) {
  using enum ServersInMemory::Fault;
  const int runCount = std::atoi(std::getenv("RANDOM_RUNS") ? std::getenv("RANDOM_RUNS") : "10");
  const int firstRun = std::atoi(std::getenv("FIRST_RUN") ? std::getenv("FIRST_RUN") : "0");
  for (int run = firstRun; run < firstRun + runCount && !HasFailure(); ++run) {
    random = Random(uint64_t(run) + 1);
    trace = fmt::format("run {}:", run);
    bool hasFaults = false;
    std::string failingEndpoint;  // an endpoint that always fails during this step
    for (const char* table : {"players", "accounts", "mails", "taken", "orders", "scores", "gains", "claims"})
      servers.server.database.Run(fmt::format("DELETE FROM {}", table));
    servers.delayedCalls.clear();
    rejectedRewards.clear();
    clockOffset = firstWeek + TimeManager::Hour;
    for (const int device : {0, 1, 0}) std::filesystem::remove_all(GetDataPath()), ExchangeDataFolder(device);
    servers.getFault = [&](const std::string& endpoint) {
      constexpr ServersInMemory::Fault faults[] = {RequestLost,     ResponseLost, ResponseCutOff, ResponseRepeated,
                                                   ResponseDelayed, ServerError,  RequestDelayed};
      if (endpoint == failingEndpoint) return ServerError;
      if (!hasFaults || endpoint == "sendLog" || !random.Chance(0.3f)) return None;
      const auto fault = faults[random.Int(0, 7)];
      trace += fmt::format(" {}!{}", endpoint, int(fault));
      return fault;
    };
    const auto sendLateRequests = [this] {
      for (const auto& sendRequest : std::exchange(servers.delayedCalls, {})) sendRequest();
    };
    SendMail(Removal, amountForRemovals);
    int sentCounts[typeCount] = {};
    StartGame();
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
      constexpr const char* failingEndpoints[] = {"", "", "getGameEnv", "loadUserData", "connectPlatformUser"};
      hasFaults = random.Chance(0.3f);
      failingEndpoint = failingEndpoints[random.Int(0, 5)];
      if (random.Chance(0.4f)) sendLateRequests();
      const int action = random.Int(0, 14);
      const RewardType type = RewardType(random.Int(0, 2));
      trace += fmt::format("\n  {}{} on {}: {};", hasFaults ? "faulty " : failingEndpoint, action, currentDevice,
                           GetLocalRewards());
      if (action < 3 && sentCounts[type] < maxRewards) {
        SendMail(type, AmountOf(sentCounts[type]++));
      } else if (action == 3 && sentCounts[Removal] < maxRewards) {
        servers.server.database.Query("INSERT INTO orders (player, itemNo, amount) VALUES (?, ?, ?)",
                                      NorvaneService::GetUserIndex(), int(currencies[Removal]),
                                      AmountOf(sentCounts[Removal]++));
      } else if (action < 6) {
        ClaimMails();
      } else if (action < 8) {
        AddRiftPoints();
      } else if (action < 10) {
        ClaimRiftReward();
      } else if (action == 10) {  // touches a window that wasn't used for a minute
        RunFor(61);
        Input::Get().Tap({1, 1});
        RunFor(20);
      } else {
        const bool isKilled = random.Chance(0.4f);
        SwitchDevice(random.Int(0, 2), isKilled);
        if (random.Chance(0.3f) && GetWeekIndex(clockOffset) + 2 < maxRewards) AddWeek(), trace += " a week later";
        StartGame();
        failingEndpoint.clear();
      }
      RunFor(random.Int(0, 120) / 10.0);
    }

    hasFaults = false;
    failingEndpoint.clear();
    AddWeek();
    sendLateRequests();
    for (const int next : {0, 1, 0}) {  // until all rewards of both devices are in the same save
      trace += fmt::format("\n  finally on {}: {};", next, GetLocalRewards());
      SwitchDevice(next, false);
      StartGame();
      RunFor(30);
      for (int week = 0; week < maxRewards; ++week) {
        RankDataManager::Instance()->RequestRiftGetWeekState(0), RunFor(1);
        ClaimRiftReward(), RunFor(2);
      }
      ClaimMails();
      RunFor(3);
    }
    const std::string player = NorvaneService::GetUserIndex();
    RewardNames missingRewards;
    for (const RewardType type : {DirectReward, Mail})
      for (int number = 0; number < sentCounts[type]; ++number) missingRewards.insert(GetName(type, number));
    for (const auto& row : servers.server.database.Query("SELECT week FROM scores WHERE player = ? AND week <= ?",
                                                         player, GetWeekIndex(GetTime())))
      missingRewards.insert(GetName(RiftWeek, std::stoi(row[0]) - 1));
    const RewardNames localRewards = GetLocalRewards();
    for (const RewardNames& receivedRewards : {localRewards, rejectedRewards[player]})
      for (const std::string& reward : receivedRewards) missingRewards.erase(reward);
    EXPECT_THAT(missingRewards, testing::IsEmpty())
        << "were lost by " << player << ", who has " << fmt::format("{}", localRewards) << trace;
    SwitchDevice(0, true);
  }
}
}  // namespace

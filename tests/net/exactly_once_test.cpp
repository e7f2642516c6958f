// Rewards, commands and points must be counted exactly once, also if responses are lost or arrive twice, or the program
// is killed at any time.
#include <gmock/gmock.h>

#include <random>

#include "engine/base/encoding.h"
#include "net/norvane_big_q.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "net/servers_in_memory.h"
#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"
#include "playerdata/rules/rift_result.h"
#include "tables/dungeon.h"

using Manager = UserDataManager;
using enum CurrencyType;

namespace {
// Plays the game against servers in memory and compares what the player owns with what the
// database has counted. `servers.getFault` decides for each request whether it or its response is
// lost, delayed or repeated, while game.Kill() followed by Start() plays a crash and a new start.
// The database and the saves on the disk connect one start with the next. Rewards and commands
// reach the game at a start, points and floors are sent from it, and both directions need
// confirmations that may have to be repeated.
struct ExactlyOnceTest : testing::Test {
  ExactlyOnceTest() {
    // All ranks from 1 to 1000 get 100 crystals, which is the amount that the test of the week
    // result expects.
    game.FillTable<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 60}], "DungeonData_RiftRankReward": [
      {"RankMin": 1, "RankMax": 1000, "RewardType01": "Crystal", "RewardCount01": "100"}]})");
    game.now = 221270400 + 9 * TimeManager::Week + 1000;
    Start();
  }
  // The order matters: the services must exist before the first request, two frames leave time for
  // the response, and what the server has sent is applied after the game is loaded. The last
  // request fetches the week's state, which ClaimWeekResult reads.
  void Start() {
    game.Start();
    Object& root = game.world->Root();
    root.Add<NorvaneServiceInfo>();
    root.Add<NorvaneService>().RequestInitGameInfo(
        false, [](const NorvaneInitCheckInfo*) {}, 0);
    root.Add<RankDataManager>();
    Play(2);
    game.LoadComplete();
    NorvaneServiceInfo::Instance()->ApplyReceivedServerData();
    RankDataManager::Instance()->LoadComplete();
    RankDataManager::Instance()->RequestRiftGetWeekState(Rift().WeekNo);
  }
  void Play(int frames) {  // after each frame, waits until saves are written to the disk
    // Tests that call PlayFrame themselves skip this wait, so a kill after it can come before the
    // save is on the disk.
    for (; frames > 0; --frames) {
      game.world->PlayFrame(0.05);
      KeyValueStore::Get().FlushAndWait();
    }
  }
  void Sql(const std::string& statement) { servers.server.database.Run(statement); }
  // Returns the first column of the first row, or an empty text without rows. So a comparison with
  // \"0\" also fails if a query finds nothing.
  std::string GetValue(const std::string& statement) {
    const auto rows = servers.server.database.Run(statement);
    return rows.empty() ? "" : rows[0][0];
  }
  void ClaimWeekResult() {
    // A copy, because the callback may run after the manager has received another state. It must
    // claim the week that was requested.
    const RiftRankState week = RankDataManager::Instance()->currentState;
    // The server sends 0 if there is no week with an unclaimed result.
    if (week.prevWeekNo < 1) return;
    RankDataManager::Instance()->RequestRiftCompleteRankReward(week.prevWeekNo, [week](Outcome outcome) {
      if (outcome == Outcome::Done)
        RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo);
    });
  }
  static UserRiftData& Rift() { return Manager::UserRiftData; }
  static int GetAmount(CurrencyType type) { return Manager::UserResourceData.GetRealCurrency(type).ToInt(); }

  GameFixture game;
  ServersInMemory servers;
};

TEST_F(ExactlyOnceTest, RewardsAndPointsCountOnceWhateverIsLost) {
  // The seed is fixed, so each run makes the same choices and a failure can be repeated.
  std::mt19937 random(3);
  const auto roll = [&](int sides) { return int(random() % unsigned(sides)); };
  Sql("INSERT INTO orders (player, itemNo, amount) VALUES ('" + NorvaneService::GetUserIndex() + "', 2, 1)");
  // The orders take at most 400 * 7 + 1 = 2,801 gems. With a million, no order is cut short
  // because the player has too few.
  Manager::UserResourceData.AddCurrency(Gem, 1'000'000);
  Play(5);
  const int gemsBefore = GetAmount(Gem);
  // Starts at -1 for the order above: its gem is still there when gemsBefore is read, and a later
  // start removes it.
  int expectedGems = -1, expectedPoints = 0, expectedFloors = 0;
  servers.getFault = [&](const std::string&) {
    using Servers = ServersInMemory;
    constexpr Servers::Fault faults[] = {Servers::RequestLost, Servers::ResponseLost, Servers::ServerError,
                                         Servers::ResponseRepeated, Servers::RequestDelayed};
    // Two of three requests work. The others get one of the five faults, so each fault hits about
    // one request in 15.
    return roll(3) ? Servers::None : faults[roll(5)];
  };
  const std::string playerKey = NorvaneService::GetUserIndex();
  for (int i = 0; i < 400; ++i) {
    switch (roll(7)) {
      // An item is written as type, number and amount. Here it is 100 of currency 2, the gems. A
      // mail without a player goes to all players.
      case 0: Sql("INSERT INTO mails (title, items) VALUES ('Hi', '1 2 100')"), expectedGems += 100; break;
      case 1:
        Sql("INSERT INTO mails (player, items, gift) VALUES ('" + playerKey + "', '1 2 30', 1)"), expectedGems += 30;
        break;
      case 2:
        Sql("INSERT INTO orders (player, itemNo, amount) VALUES ('" + playerKey + "', 2, 7)"), expectedGems -= 7;
        break;
      case 3: NorvaneServiceInfo::ReceiveRewardMail(NorvaneServiceInfo::GetUnclaimedMails()); break;
      case 4: {
        const int won = 1 + roll(40);
        // The points count as expected when they are won, not when they are sent, because sending
        // may fail now and must then be made up for later.
        Rift().BeginBattle(), Rift().AddUnsentPoint(won), expectedPoints += won;
        game.world->PlayFrame(0.02);
        RankDataManager::Instance()->SendRiftPoints([](const RankScore&) {});
        break;
      }
      case 5:
        // Leaves before both the game's floors and the expected floors grow, so the two stay
        // equal.
        if (expectedFloors >= 50) break;
        Manager::AddDungeonLv(StageType::Dungeon_InfinityTower, 1), ++expectedFloors;
        Manager::UserInfinityData.Save(true);
        game.world->PlayFrame(0.02);
        RankDataManager::Instance()->SendTowerFloors([](const RankScore&) {});
        break;
      default: break;
    }
    // Often no frame or only a few pass, so the next kill can hit requests and saves at different
    // stages.
    if (roll(2)) Play(roll(4));
    if (roll(8) == 0) game.world->PlayFor(11);  // long enough for all timeouts
    if (roll(3) == 0) game.Kill(), Start();
    // These calls may belong to a start that was killed since. exchange() empties the list first,
    // so calls that are delayed meanwhile go into a new list and don't disturb the loop.
    if (roll(9) == 0)
      for (const auto& deliver : std::exchange(servers.delayedCalls, {})) deliver();
  }
  servers.getFault = {};
  // A new mail is listed at a start, so it can be collected in the round after it. That is why one
  // round without faults isn't enough.
  for (int i = 0; i < 3; ++i) {
    game.world->PlayFor(30);
    Play(8);
    NorvaneServiceInfo::ReceiveRewardMail(NorvaneServiceInfo::GetUnclaimedMails());
    Play(8);
    game.Kill(), Start();
  }
  Play(12);
  EXPECT_EQ(GetAmount(Gem) - gemsBefore, expectedGems);
  EXPECT_EQ(GetValue("SELECT COUNT(*) FROM orders WHERE done = ''"), "0");
  EXPECT_EQ(GetValue("SELECT COUNT(*) FROM mails WHERE id NOT IN (SELECT mail FROM taken)"), "0");
  // The server's total and the game's own total are checked separately, since a point that is sent
  // twice would show only on the server.
  EXPECT_EQ(GetValue("SELECT score FROM scores WHERE board = 'rift'"), std::to_string(expectedPoints));
  EXPECT_EQ(Rift().RiftPoint, expectedPoints);
  EXPECT_EQ(GetValue("SELECT score FROM scores WHERE board = 'infinityTower'"), std::to_string(expectedFloors));
  // The level is the next floor to play, so it is one above the number of floors won.
  EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_InfinityTower), expectedFloors + 1);
}

TEST_F(ExactlyOnceTest, AWeekResultIsGrantedAlthoughTheResponseIsLost) {
  // All three rounds use the same player, so each one measures its own change of the crystals.
  for (const auto fault : {ServersInMemory::ResponseLost, ServersInMemory::RequestLost, ServersInMemory::None}) {
    Play(8);
    Rift().BeginBattle(), Rift().AddUnsentPoint(10);
    RankDataManager::Instance()->SendRiftPoints([](const RankScore&) {});
    Play(12);
    const int crystalsBefore = GetAmount(Crystal);
    // After a week has passed, the 10 points above belong to the previous week and give a rank
    // with a reward.
    game.Kill(), game.now += TimeManager::Week, Start();
    Play(12);
    // The fault hits just the claim. The other requests of the start work as usual.
    servers.getFault = [fault](const std::string& name) {
      return name == "riftCompleteRankReward" ? fault : ServersInMemory::None;
    };
    ClaimWeekResult(), Play(8);
    game.Kill(), Start();
    servers.getFault = {};
    Play(12);
    // If the request was lost, the server still offers the result, and this second claim grants
    // it. If only the response was lost, the server counts it as claimed, and the reward must come
    // by mail instead.
    ClaimWeekResult(), Play(8);
    const bool isSentByMail = fault == ServersInMemory::ResponseLost;
    const auto isReward = [](const MailRewardInfoData& mail) {
      return mail.RewardList.size() == 1 && mail.RewardList[0].RewardNo == int(Crystal);
    };
    // Counts the mails and removes them at once, so the next round begins without them. A lost
    // response gives one mail and no crystals yet, the other two cases give no mail and 100
    // crystals.
    EXPECT_EQ(std::erase_if(Manager::UserMailData.LocalRewardInfoList, isReward), isSentByMail ? 1u : 0u) << fault;
    Manager::UserMailData.Save(true);
    EXPECT_EQ(GetAmount(Crystal) - crystalsBefore, isSentByMail ? 0 : 100) << fault;
    EXPECT_TRUE(Rift().ClaimList.empty());
  }
}

TEST_F(ExactlyOnceTest, AMailThatIsListedTwiceIsConfirmedOnce) {
  Sql("INSERT INTO mails (title, items) VALUES ('Hi', '1 2 100')");
  game.Kill(), Start();
  std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::GetUnclaimedMails();
  ASSERT_EQ(mails.size(), 1u);
  // The same mail now comes twice in one call, as if two responses had listed it.
  mails.push_back(mails[0]);
  servers.requestNames.clear();
  EXPECT_TRUE(NorvaneServiceInfo::ReceiveRewardMail(mails));
  Play(8);
  EXPECT_EQ(std::ranges::count(servers.requestNames, "recvCompleteReward"), 1);
}

// Another player signs in before the response of the server arrives, or before the server has received the confirmation
// of the first player.
TEST_F(ExactlyOnceTest, AnotherPlayerDoesNotGetTheRewardsOfTheFirstOne) {
  Sql("INSERT INTO mails (title, items) VALUES ('Hi', '1 2 100')");
  Sql("INSERT INTO mails (player, items, gift) VALUES ('" + NorvaneService::GetUserIndex() + "', '1 2 30', 1)");
  const int gemsBefore = GetAmount(Gem);
  // The server handles the request, but its response waits in delayedCalls until the test delivers
  // it.
  servers.getFault = [](const std::string&) { return ServersInMemory::ResponseDelayed; };
  NorvaneService::Instance()->RequestInitGameInfo(
      false, [](const NorvaneInitCheckInfo*) {}, 0);
  // The player changes while the response to the first one is still on its way.
  NorvaneService::SetUserIndex(NorvaneService::GenUserKey());
  servers.getFault = {};
  for (const auto& deliver : std::exchange(servers.delayedCalls, {})) deliver();
  Play(2);
  NorvaneServiceInfo::Instance()->ApplyReceivedServerData();
  Play(8);
  EXPECT_EQ(GetAmount(Gem), gemsBefore);

  game.Kill(), Start();
  EXPECT_TRUE(NorvaneServiceInfo::ReceiveRewardMail(NorvaneServiceInfo::GetUnclaimedMails()));
  // The key changes before the next frame. The waiting confirmation must not be sent in the name
  // of the new player.
  NorvaneService::SetUserIndex(NorvaneService::GenUserKey());
  Play(8);
  EXPECT_EQ(GetValue("SELECT COUNT(*) FROM taken"), "0");  // the second player can still get the mail to all players
}

// A server accepts only a limited number of requests at the same time.
TEST_F(ExactlyOnceTest, ManyMailsAreConfirmedOneAfterAnother) {
  for (int i = 0; i < 30; ++i) Sql("INSERT INTO mails (title, items) VALUES ('Hi', '1 2 1')");
  game.Kill(), Start(), Play(8);
  servers.requestNames.clear();
  // Without a response to the first confirmation, the second must wait. So exactly one request is
  // counted after 8 frames.
  servers.getFault = [](const std::string&) { return ServersInMemory::ResponseDelayed; };
  EXPECT_TRUE(NorvaneServiceInfo::ReceiveRewardMail(NorvaneServiceInfo::GetUnclaimedMails()));
  Play(8);
  EXPECT_EQ(std::ranges::count(servers.requestNames, "recvCompleteReward"), 1);
  servers.getFault = {};
  for (const auto& deliver : std::exchange(servers.delayedCalls, {})) deliver();
  // 80 frames are 4 seconds, in which the other 29 confirmations follow one by one.
  Play(80);
  EXPECT_EQ(GetValue("SELECT COUNT(*) FROM taken"), "30");
}

TEST_F(ExactlyOnceTest, ProfileChangesReachTheServerSoon) {
  // The profile is stored as Base64 of compressed JSON. If either step fails, the text is empty
  // and the name doesn't match. The closing quote prevents a match with a longer name.
  const auto isNameOnServer = [this](const std::string& name) {
    const auto compressedProfile = FromBase64(GetValue("SELECT profile FROM players"));
    return Ungzip(compressedProfile.value_or("")).value_or("").starts_with("{\"name\":\"" + name + "\"");
  };
  game.Kill();  // until now, the player had no server
  game.FillTable<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 1}]})");
  Start(), Play(2);
  EXPECT_TRUE(isNameOnServer(Manager::Name()));
  const auto rename = [this](const std::string& name) {
    Manager::SetName(name);
    RankDataManager::Instance()->RequestUpdateUserInfo();
    Play(2);
  };
  // After an orderly end, the name must be on the server without another start. After a kill, the
  // next start may still have to send it.
  rename("Sooyoung"), game.Stop();
  EXPECT_TRUE(isNameOnServer("Sooyoung"));
  Start(), Play(2);
  rename("Minji"), game.Kill();
  Start(), Play(2);
  EXPECT_TRUE(isNameOnServer("Minji"));
}

TEST_F(ExactlyOnceTest, TheFeatureFlagSetsThePercentageOfAnalyticsEvents) {
  NorvaneServiceInfo& info = *NorvaneServiceInfo::Instance();
  Sql("INSERT INTO switches VALUES ('BigQLog', 100)");
  // 30 percent of 200 events are 60 on average. The range from 30 to 90 leaves room for chance,
  // while 0 and 100 percent must be exact.
  for (const auto& [percent, minRows, maxRows] : {std::tuple(0, 0, 0), {30, 30, 90}, {100, 200, 200}}) {
    info.UseBigQueryLog = percent;
    Sql("DELETE FROM Log_GameEvent");
    for (int i = 0; i < 200; ++i) NorvaneBigQ::SendEventLog("RiftGameEnd", "1", "2");
    const int rows = std::stoi(GetValue("SELECT COUNT(*) FROM Log_GameEvent WHERE Param02 = '2'"));
    EXPECT_GE(rows, minRows);
    EXPECT_LE(rows, maxRows);
  }
  NorvaneService::Instance()->SetCountryInfo("KR");
  NorvaneBigQ::SendResLog(Gem, "M_Remove", 200, 0);
  // Joins three columns to one text, so a single comparison checks the currency, the amount before
  // and the event.
  EXPECT_EQ(GetValue("SELECT ResType || PrevAmount || EventName FROM Log_ResEvent"), "Gem200M_Remove");
  NorvaneBigQ::SendLoginLog(), NorvaneBigQ::SendLvUpLog(), NorvaneBigQ::SendStageLog("3_7", "Normal", "start");
  for (const char* table : {"Log_LoginInfo", "Log_LevelInfo", "Log_StageInfo"})
    EXPECT_EQ(GetValue("SELECT Lv || ABType FROM " + std::string(table)), std::to_string(Manager::Level()) + "A")
        << table;
  for (const std::string table : {"Log_LoginInfo", "Log_LevelInfo", "Log_StageInfo", "Log_ResEvent"})
    for (const auto& column : servers.server.database.Query("SELECT name FROM pragma_table_info(?)", table))
      if (column[0] != "ShopABType") {  // this column belongs to an experiment that is over
        EXPECT_NE(GetValue("SELECT " + column[0] + " FROM " + table), "") << table << " " << column[0];
      }
  // Now the server refuses what the game still sends. The report at the end must be the only one,
  // so none of the events before has failed.
  Sql("UPDATE switches SET value = 0");
  NorvaneBigQ::SendLoginLog(), Play(2);
  EXPECT_THAT(game.reports, testing::ElementsAre("NorvaneBigQ SendLoginLog Error 0"));
}

TEST_F(ExactlyOnceTest, CommandsRemoveNoMoreThanThePlayerHas) {
  Manager::UserResourceData.AddCurrency(Gem, 200);
  // The command asks for 300 more than the player has. It must succeed and leave 0, not a negative
  // amount.
  const int tooMany = GetAmount(Gem) + 300;
  const MailRemoveInfo command{1, MailItemType::Currency, int(Gem), tooMany};
  EXPECT_TRUE(Removal::Execute(command));
  EXPECT_EQ(GetAmount(Gem), 0);
  Manager::UserResourceData.AddCurrency(Gem, 200);
  // The number 1 has been carried out already. The result is true again, so that the server can be
  // told, but the new gems stay.
  EXPECT_TRUE(Removal::Execute(command));  // the same command again
  EXPECT_EQ(GetAmount(Gem), 200);
  EXPECT_FALSE(Removal::Execute({2, MailItemType::Rift, 1, 1}));
  Manager::UserResourceData.AddCurrency(RemoveAds, 1);
  EXPECT_TRUE(Removal::Execute({4, MailItemType::Currency, int(RemoveAds), 0}));  // permanent items have no amount
  EXPECT_FALSE(Manager::UserResourceData.IsObtainCurrency(RemoveAds));
  const InAppProduct product = InAppProduct::Shop_Package_Item_01;
  Manager::UserShopData.AddInAppPurchase(product, 3, true);
  EXPECT_TRUE(Removal::Execute({3, MailItemType::ShopProduct, int(product), 2}));
  EXPECT_EQ(Manager::UserShopData.GetInAppPurchaseCount(product), 1);
}

// Only a newer version of the game supports these items. So this version must not confirm the mails.
TEST_F(ExactlyOnceTest, UnsupportedRewardsStayOnTheServer) {
  const std::string playerKey = "'" + NorvaneService::GetUserIndex() + "'";
  int unsupportedCount = 0;
  // In the first list, the gems are supported and the hero isn't. The mail must be left alone as a
  // whole, or its gems could be granted again later.
  for (const char* items : {"1 2 1, 2 99999 1", "1 77777 1", "3 99999 1", "4 9999 1", "9 1 1"})
    for (const char* gift : {"0", "1"}) {
      // A direct reward has only one item.
      if (*gift == '1' && std::string_view(items).find(',') != std::string_view::npos) continue;
      Sql("INSERT INTO mails (player, items, gift) VALUES (" + playerKey + ", '" + items + "', " + gift + ")"),
          ++unsupportedCount;
    }
  // This mail shows that the others don't block what the game does support.
  Sql("INSERT INTO mails (player, items) VALUES (" + playerKey + ", '1 2 1')");
  const int gemsBefore = GetAmount(Gem);
  game.Kill(), Start(), Play(80);
  EXPECT_EQ(NorvaneServiceInfo::GetUnclaimedMails().size(), 1u);
  EXPECT_TRUE(NorvaneServiceInfo::ReceiveRewardMail(NorvaneServiceInfo::GetUnclaimedMails()));
  Play(80);
  EXPECT_EQ(GetAmount(Gem), gemsBefore + 1);
  EXPECT_EQ(GetValue("SELECT COUNT(*) FROM taken"), "1");
  const auto isAboutUnsupportedReward = [](const std::string& report) {
    return report.find("doesn't support") != std::string::npos;
  };
  // The lists make 5 mails and 4 direct rewards, so there must be 9 reports: one for each, not one
  // for each frame.
  EXPECT_EQ(std::ranges::count_if(game.reports, isAboutUnsupportedReward), unsupportedCount);
  EXPECT_FALSE(Removal::Execute({1, MailItemType::Hero, 99999, 1}));
}

TEST_F(ExactlyOnceTest, ImpossibleRewardsDoNoHarm) {
  const int product = int(InAppProduct::Shop_Package_Item_01), gemsBefore = GetAmount(Gem);
  // Two billion purchases are cut to 100, but the reward still counts as received, so the server
  // won't send it again.
  EXPECT_TRUE(Claims::ClaimServerReward(1, {MailItemType::ShopProduct, product, 2'000'000'000}));
  EXPECT_EQ(Manager::UserShopData.GetInAppPurchaseCount(InAppProduct(product)), 100);
  for (const auto& item : {MailRewardItemInfo{MailItemType::Currency, int(Gem), -5},
                           {MailItemType::Currency, 7777, 1},
                           {MailItemType::Hero, -1, 2'000'000'000},
                           {MailItemType(9), 1, 1}})
    EXPECT_TRUE(Claims::GetMailRewards({item}).empty());
  EXPECT_EQ(GetAmount(Gem), gemsBefore);
  // Product -1 isn't for sale: it is the lock, and the amount 1 turns it on.
  EXPECT_TRUE(Claims::ClaimServerReward(2, {MailItemType::ShopProduct, -1, 1}));
  EXPECT_EQ(Manager::IsCheater(), 1);
}
}  // namespace

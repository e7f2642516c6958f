// What is paid is granted, once: packages, passes, what the phone's store sells, and the daily market.
#include "shop/packages.h"

#include <gmock/gmock.h>

#include "foundation/ids/currency_kinds.h"
#include "net/network.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/removal.h"
#include "shop/crystal_jar.h"
#include "shop/daily_shop.h"
#include "shop/purchases.h"
#include "tables/character.h"
#include "tables/shop.h"
#include "tables/table_data_manager.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using enum CurrencyType;

namespace {
const std::string Package = "zimo_aos_shop_package_";

class Packages : public testing::Test {
 protected:
  Packages() {
    Popups::Get().isOpen = [this](std::string_view popup) { return isNoticeOpen && popup == "UIPopup_RewardReceived"; };
    Begin();
  }
  ~Packages() { Network::isConnected = true; }

  void Begin() {
    for (const TableKind& kind : TableKind::All()) tables.emplace_back(kind.create())->Initialize();
    game.Start();
    Object& managers = game.world->Root();
    managers.Add<TableDataManager>().Load();
    for (TableShopPackageData& row : Table_Shop::Instance()->ShopPackageData) {
      if (row.ShopID != Package + "recruit_01") continue;  // which these tests buy, whatever it costs today
      row.Price = 300, row.BuyCount = 2, row.Cooltime = int(7 * TimeManager::Day);
      row.RewardDictionary = {{HeroTicket_Silver, 20}, {HeroTicket_Gold, 2}};
    }
    managers.Add<AdsManager>();
    managers.Add<InAppManager>();
  }
  static BigInteger Amount(CurrencyType type) { return Owned().GetRealCurrency(type); }
  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  static UserShopData& Shop() { return UserDataManager::UserShopData; }
  static void SetAmount(CurrencyType type, int amount) {
    Owned().ResetCurrency(type);
    Owned().AddCurrency(type, amount);
  }

  Game game;
  std::vector<std::unique_ptr<ITable>> tables;  // until the files are read
  bool isNoticeOpen = false;
};

TEST_F(Packages, AreSoldAsOftenAsTheySay) {
  const std::string bells = Package + "recruit_01";  // two a week for 300 gems each: 20 silver and 2 golden ones
  SetAmount(Gem, 1000);
  Network::isConnected = false;
  EXPECT_FALSE(BuyPackage(bells));
  Network::isConnected = true;
  EXPECT_TRUE(BuyPackage(bells));
  EXPECT_EQ(Amount(HeroTicket_Silver), 20);

  // The second waits until the first one's notice is closed. It is paid, so there is no third.
  isNoticeOpen = true;
  EXPECT_TRUE(BuyPackage(bells));
  EXPECT_FALSE(BuyPackage(bells));
  game.world->Step(1);
  EXPECT_EQ(Amount(HeroTicket_Silver), 20);
  isNoticeOpen = false;
  game.world->Step(0.1);
  EXPECT_EQ(Amount(HeroTicket_Silver), 40);
  EXPECT_EQ(Amount(Gem), 400);
  EXPECT_EQ(Shop().GetBuyPackageCount(bells), 2);
  EXPECT_THAT(Shop().GetInAppPurchaseKeyList(), IsEmpty());

  game.now += 7 * TimeManager::Day;
  game.world->Step(2);
  EXPECT_EQ(GetRemainingPurchases(bells), 2);
  SetAmount(Gem, 299);
  EXPECT_FALSE(BuyPackage(bells));
  EXPECT_FALSE(BuyPackage("Nothing"));
  EXPECT_EQ(Amount(Gem), 299);
}

// Whatever else its row allows: what comes by mail doesn't count, and a refill brings no more.
TEST_F(Packages, EndWithTheLastOneEver) {
  const std::string bells = Package + "recruit_01";
  TableShopPackageData& row =
      *std::ranges::find(Table_Shop::Instance()->ShopPackageData, bells, &TableShopPackageData::ShopID);
  row.TotalBuyCount = 3;
  SetAmount(Gem, 3000);
  std::vector<int> bought;
  for (int week = 0; week < 4; ++week) {
    Shop().AddInAppPurchase(InAppProduct::Shop_Package_Recruit_01, 1, true);
    game.world->Step(0.1);
    bought.push_back(0);
    while (BuyPackage(bells)) ++bought.back(), game.world->Step(0.1);
    EXPECT_EQ(IsRestocked(row), week == 0);
    game.now += 7 * TimeManager::Day;
    game.world->Step(2);
  }
  EXPECT_THAT(bought, ElementsAre(2, 1, 0, 0));
  EXPECT_EQ(Amount(HeroTicket_Silver), 7 * 20);
}

TEST_F(Packages, AKilledGameStillOwesWhatWasPaid) {
  const std::string bells = Package + "recruit_01";
  SetAmount(Gem, 300);
  isNoticeOpen = true;
  EXPECT_TRUE(BuyPackage(bells));
  BuyProduct("zimo_aos_shop_crystal_01");
  game.world->Step(0.1);
  game.Kill();
  isNoticeOpen = false;
  Begin();
  EXPECT_EQ(Amount(Gem), 0);
  EXPECT_EQ(Amount(HeroTicket_Silver), 0);

  // In battle only money comes.
  Session::Current().GameStep = GameStep::InGame;
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(Amount(Crystal), 3);
  EXPECT_EQ(Amount(HeroTicket_Silver), 0);
  Session::Current().GameStep = GameStep::OutGame;
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(Amount(HeroTicket_Silver), 20);
  game.world->Step(0.1);
  game.Kill();
  Begin();
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(Amount(HeroTicket_Silver), 20);
  EXPECT_EQ(Amount(Crystal), 3);

  // What the table doesn't know waits for one that does.
  Shop().AddInAppPurchase(InAppProduct::test, 1, false);
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(Shop().IsInAppPurchase(InAppProduct::test));
  game.Fill<Table_Shop>(R"({"ShopKeyData": [{"Key": "test", "ShopID": "Lost"}]})");
  const Analytics& analytics = game.world->Root().Add<Analytics>();
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(Shop().IsInAppPurchase(InAppProduct::test));
  EXPECT_THAT(analytics.Events(), ElementsAre("error Purchase Process OnReward Shop Error :Lost"));
}

TEST_F(Packages, ComeByMailAtOnce) {
  constexpr int count = 50;
  const std::string bells = Package + "recruit_01";
  SetAmount(HeroTicket_Silver, 0);
  const auto claim = [](int index) {
    return Claims::Mails(
        {{.RewardType = MailRewardType::User,
          .RewardIndex = index,
          .RewardList = {{MailItemType::ShopProduct, int(InAppProduct::Shop_Package_Recruit_01), count},
                         {MailItemType::ShopProduct, int(InAppProduct::Shop_Crystal_01), 1}}}});
  };
  game.world->Step(1);
  game.hooks.calls.clear();
  EXPECT_TRUE(claim(1));
  game.world->Step(0.1);
  EXPECT_EQ(Amount(HeroTicket_Silver), 20 * count);
  EXPECT_EQ(Shop().GetBuyPackageCount(bells), 0);
  EXPECT_EQ(GetRemainingPurchases(bells), 2);  // as before
  EXPECT_THAT(Shop().GetInAppPurchaseKeyList(), IsEmpty());
  const auto isNotice = [](const std::string& call) { return call.starts_with("ShowRewards("); };
  EXPECT_EQ(std::ranges::count_if(game.hooks.calls, isNotice), 2);  // one for each product

  // Also if another notice is open, and not before that one is closed.
  isNoticeOpen = true;
  EXPECT_TRUE(claim(2));
  game.world->Step(1);
  EXPECT_EQ(Amount(HeroTicket_Silver), 20 * count);
  isNoticeOpen = false;
  game.world->Step(0.1);
  EXPECT_EQ(Amount(HeroTicket_Silver), 40 * count);
}

TEST_F(Packages, WhatCostsNothingIsNoWell) {
  for (const TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData) {
    if (row.PriceType != InApp || row.ShopID.find("jar") != std::string::npos) continue;  // a jar has to fill first
    SCOPED_TRACE(row.ShopID);
    ASSERT_GT(row.Cooltime, 0);
    SetAmount(Crystal, 0);
    for (int tap = 0; tap < 2; ++tap) BuyProduct(row.ShopID);
    EXPECT_EQ(Amount(Crystal), row.Reward);
    game.now += row.Cooltime - 10;
    game.world->Step(2);
    BuyProduct(row.ShopID);
    EXPECT_EQ(Amount(Crystal), row.Reward);
    game.now += 10;
    game.world->Step(2);
    BuyProduct(row.ShopID);
    EXPECT_EQ(Amount(Crystal), 2 * row.Reward);
  }
  for (const TableShopPackageData& row : Table_Shop::Instance()->ShopPackageData)
    if (row.PriceType == InApp) {
      EXPECT_TRUE(row.TotalBuyCount == 1 || row.Cooltime >= TimeManager::Month) << row.ShopID;
    }
}

// Neither what is taken there, nor what has come back there and is taken at home.
TEST_F(Packages, NoTripOfTheClockPaysAgain) {
  const std::string bundle = Package + "growth_01";  // once a month
  int jars = 0;
  const auto go = [&](int days) {
    game.now += double(days) * TimeManager::Day;
    game.world->Step(2.1);
  };
  const auto take = [&] {
    BuyPackage(bundle);
    if (Shop().ActiveCrystalJarState == 1) Owned().AddCurrency(CurrencyType::CrystalJar, 10000);
    BuyCrystalJar(1);
    jars += BuyCrystalJar(2);
    game.world->Step(0.1);
    return std::pair(Shop().GetBuyPackageCount(bundle), jars);
  };
  UserDataManager::SetLevel(GameConfigManager::Instance()->CrystalJarOpenLevel);
  game.LoadComplete();
  auto taken = take();
  for (const int far : {7, 40, 4000})
    for (const bool isThere : {true, false}) {
      SCOPED_TRACE(testing::Message() << far << isThere);
      for (int trip = 0; trip < 4; ++trip) {
        go(far + trip);
        if (isThere) take();
        go(-far - trip);
        const auto now = take();
        EXPECT_TRUE(trip == 0 || now == taken) << trip;  // the first may have been a long absence
        taken = now;
      }
      for (int day = 0; day < 32; ++day) go(1);  // but nothing is withheld for long
      const auto now = take();
      EXPECT_GT(now.first, taken.first);
      EXPECT_GT(now.second, taken.second);
      taken = now;
    }
  for (int day = 0; day < 4; ++day) {  // nor does one a day
    const int far = day % 2 ? 7 : 8;
    go(1), go(far), go(-far);
    const auto now = take();
    EXPECT_TRUE(day == 0 || now == taken) << day;
    taken = now;
  }
}

// Be it by a minute or by a year, and also for whoever looks in once a week.
TEST_F(Packages, ACorrectedClockWithholdsNothing) {
  const std::string bundle = Package + "growth_01";  // once a month
  const auto go = [&](double seconds) {
    game.now += seconds;
    game.world->Step(2.1);
  };
  game.LoadComplete();
  for (const double ahead : {60., 10. * TimeManager::Hour, 365. * TimeManager::Day})
    for (const bool isThere : {true, false}) {
      SCOPED_TRACE(testing::Message() << ahead << isThere);
      go(ahead);
      if (isThere) BuyPackage(bundle);
      go(-ahead);
      if (!isThere) BuyPackage(bundle);
      EXPECT_EQ(GetRemainingPurchases(bundle), 0);
      for (int week = 0; week < 5; ++week) go(TimeManager::Week);
      EXPECT_EQ(GetRemainingPurchases(bundle), 1);
    }
}

TEST_F(Packages, OffersEnd) {
  const std::string offer = "zimo_aos_shop_growth_12001";
  const TableShopPackageData& row = *Table_Shop::Instance()->GetTableShopPackageData(offer);
  SetAmount(Crystal, 1000);
  const auto begin = [&] {
    Shop().RefillPackageCount(offer);
    UserDataManager::SetShopRefillTime(offer, TimeManager::GetCurrentTime(true) + row.Period);
  };
  EXPECT_FALSE(BuyPackage(offer));
  begin();
  game.now += row.Period;  // its popup is still open
  EXPECT_FALSE(BuyPackage(offer));
  EXPECT_EQ(Amount(Crystal), 1000);

  // A hero's offer holds his cards and the stones of his element, and is over when it was bought.
  begin();
  const int hero = row.RewardDictionary.Find(Hero)->ToInt(),
            cards = row.RewardDictionary.Find(Hero_Card_Count)->ToInt();
  const RewardLists rewards = GetPackageRewards(row);
  EXPECT_THAT(*rewards.Find(Hero), testing::SizeIs(cards));
  EXPECT_FALSE(rewards.contains(HeroStone));
  EXPECT_TRUE(BuyPackage(offer));
  EXPECT_EQ(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType(hero)), cards);
  EXPECT_EQ(UserDataManager::GetShopRefillTime(offer), 0);
  EXPECT_FALSE(BuyPackage(offer));

  // Whoever should not have it gives back both.
  const CurrencyType stone =
      Function::GetStoneType(Table_Character::Instance()->GetCharacterData(CharacterType(hero))->Type);
  EXPECT_EQ(Amount(stone), rewards.Find(stone)->front());
  const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(offer);
  EXPECT_TRUE(Removal::Execute({1, MailItemType::ShopProduct, int(product), 1}));
  EXPECT_EQ(Amount(stone), 0);
  EXPECT_EQ(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType(hero)), 0);
}

TEST_F(Packages, ByMailTakeNothingAwayThatCouldBeBought) {
  const auto send = [](const std::string& shopID) {
    Shop().AddInAppPurchase(Table_Shop::Instance()->GetInAppProduct_ShopID(shopID), 1, true);
    InAppManager::PurchaseEndProcess();
    EXPECT_THAT(Shop().GetInAppPurchaseKeyList(), IsEmpty());
  };
  const std::string monthly = Package + "growth_01", hero = "zimo_aos_shop_growth_12001",
                    noAds = Package + "removeads_01";
  send(monthly);
  EXPECT_FALSE(UserDataManager::UserStatData.buyInApp);
  EXPECT_TRUE(BuyPackage(monthly));
  const int due = UserDataManager::GetShopRefillTime(monthly);
  game.now += 29 * TimeManager::Day;
  send(monthly);
  EXPECT_EQ(UserDataManager::GetShopRefillTime(monthly), due);
  EXPECT_EQ(GetRemainingPurchases(monthly), 0);

  // One that was sent by mistake is taken back before he came.
  const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(monthly);
  Shop().AddInAppPurchase(product, 2, true);
  EXPECT_TRUE(Removal::Execute({1, MailItemType::ShopProduct, int(product), 2}));
  EXPECT_EQ(GetRemainingPurchases(monthly), 0);

  Shop().RefillPackageCount(hero);
  UserDataManager::SetShopRefillTime(hero, TimeManager::GetCurrentTime(true) + TimeManager::Day);
  send(hero);
  EXPECT_EQ(GetRemainingPurchases(hero), 1);
  EXPECT_EQ(Shop().GetBuyPackageCount(hero), 0);  // or it would never be offered again

  // Nor does a gift of it that is taken back change what he has bought, or still can. A refund does.
  const int offer = int(Table_Shop::Instance()->GetInAppProduct_ShopID(hero));
  int order = 1;
  const auto takeBack = [&](bool isGift) {
    if (isGift) Shop().AddInAppPurchase(InAppProduct(offer), 1, true);
    EXPECT_TRUE(Removal::Execute({++order, MailItemType::ShopProduct, offer, 1}));
    return std::pair(GetRemainingPurchases(hero), Shop().GetBuyPackageCount(hero));
  };
  EXPECT_EQ(takeBack(true), std::pair(1, 0));
  SetAmount(Crystal, 1000);
  EXPECT_TRUE(BuyPackage(hero));
  EXPECT_EQ(takeBack(true), std::pair(0, 1));
  EXPECT_EQ(takeBack(false), std::pair(0, 0));

  // A second one that lasts still brings what else is in it.
  const BigInteger before = Amount(Crystal);
  for (int i = 0; i < 2; ++i) send(noAds);
  EXPECT_EQ(Amount(Crystal) - before,
            *Table_Shop::Instance()->GetTableShopPackageData(noAds)->RewardDictionary.Find(Crystal) * 2);
  EXPECT_EQ(Amount(RemoveAds), 1);
}

TEST_F(Packages, WhatLastsIsSoldOnce) {
  const std::string noAds = Package + "removeads_01";
  const UserStatData& stats = UserDataManager::UserStatData;
  SetAmount(Gem, 300);
  EXPECT_TRUE(BuyPackage(Package + "recruit_01"));
  EXPECT_FALSE(stats.buyInApp);  // for gems
  EXPECT_TRUE(BuyPackage(noAds));
  EXPECT_TRUE(stats.buyInApp);
  EXPECT_TRUE(Owned().IsObtainCurrency(RemoveAds));
  EXPECT_EQ(Amount(Crystal), *Table_Shop::Instance()->GetTableShopPackageData(noAds)->RewardDictionary.Find(Crystal));
  EXPECT_FALSE(BuyPackage(noAds));

  // A pass that got lost comes back, and a second one isn't granted again.
  const std::string pass = "zimo_aos_shop_pass_leveluppass_01";
  EXPECT_TRUE(BuyPackage(pass));
  UserDataManager::UserStatData = {};
  Owned().ResetCurrency(LevelUpPass01);
  Shop().AddInAppPurchase(InAppProduct::Shop_Pass_LevelUpPass_01, 1, false);
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(Owned().IsObtainCurrency(LevelUpPass01));
  EXPECT_EQ(Shop().GetBuyPackageCount(pass), 1);
  EXPECT_THAT(Shop().GetInAppPurchaseKeyList(), IsEmpty());
}

// Or whoever doesn't like what was drawn, or how a battle began, ends the program and tries again.
TEST_F(Packages, WhatIsDrawnOrUsedUpForNothingIsKeptAtOnce) {
  const auto state = [] {
    return WriteText(Shop().DailyShopInfoDIctionary) +
           std::to_string(UserDataManager::GetDungeonAdsCount(StageType::Dungeon_Gold));
  };
  std::string before = state();
  const std::function<void()> deeds[] = {[&] { game.now += TimeManager::Day, game.LoadComplete(); },
                                         [] { UserDataManager::UseDungeonAdsCount(StageType::Dungeon_Gold); }};
  for (const auto& deed : deeds) {
    game.world->random.Seed(7);
    deed();
    game.world->Frame(0.01);
    const std::string after = state();
    EXPECT_NE(after, before);
    game.Kill();
    Begin();
    EXPECT_EQ(before = state(), after);
  }
}

TEST_F(Packages, TheMarketSellsEachOfferOnce) {
  game.Fill<Table_Shop>(R"({"DailyShopData": [
    {"No": 1, "ItemNo": 1, "Ratio": 1, "PriceType": "Free", "RewardType": "Energy", "RewardValue_Min": 5, "RewardValue_Max": 5},
    {"No": 2, "ItemNo": 1, "Ratio": 1, "PriceType": "Gem", "PriceValue": 10, "RewardType": "Hero_Card_Normal", "RewardValue_Min": 3, "RewardValue_Max": 3},
    {"No": 3, "ItemNo": 1, "Ratio": 1, "PriceType": "Gem", "PriceValue": 10, "RewardType": "Relic_Card_Normal", "RewardValue_Min": 2, "RewardValue_Max": 2}]})");
  Shop().ResetDailyShopInfo();
  SetAmount(Gem, 50);
  const BigInteger energy = Amount(Energy);
  EXPECT_TRUE(BuyDailyOffer(1));
  EXPECT_FALSE(BuyDailyOffer(1));
  EXPECT_EQ(Amount(Energy) - energy, 5);
  const CharacterType hero{Shop().GetDailyShopInfo(2)->SubRewardID};
  const int before = UserDataManager::UserHeroData.GetHeroCardCount(hero);
  EXPECT_TRUE(BuyDailyOffer(2));
  EXPECT_GE(UserDataManager::UserHeroData.GetHeroCardCount(hero), before + 2);
  EXPECT_TRUE(BuyDailyOffer(3));
  EXPECT_EQ(UserDataManager::UserRelicData.UserRelicInfoDictionary.size(), 2);
  EXPECT_FALSE(BuyDailyOffer(6));

  // A newer build of the game has drawn somebody who can't come here.
  for (const int no : {2, 3}) {
    DailyShopData& offer = Shop().DailyShopInfoDIctionary[no];
    offer.SubRewardID = 99999, offer.SoldOut = false;
    EXPECT_NE(Shop().GetDailyShopInfo(no)->SubRewardID, 99999);
  }

  // Others come for an advert or for crystals, twice a day each.
  const GameConfigManager& config = *GameConfigManager::Instance();
  SetAmount(Crystal, config.DailyShopResetCount_Currency_Value);
  ChangeDailyOffers(false);
  EXPECT_FALSE(Shop().GetDailyShopInfo(1)->SoldOut);
  EXPECT_EQ(Amount(Crystal), 0);
  ChangeDailyOffers(false);
  EXPECT_EQ(Shop().ResetCount_Currency, config.DailyShopResetCount_Currency - 1);
  for (int i = 0; i < 5; ++i) {
    BuyDailyOffer(1);
    ChangeDailyOffers(true);
    ChangeDailyOffers(true);  // while it runs
    game.world->Step(2);
  }
  EXPECT_EQ(Shop().ResetCount_Ads, 0);
  EXPECT_TRUE(Shop().GetDailyShopInfo(1)->SoldOut);
}
}  // namespace

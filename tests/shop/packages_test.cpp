// Packages, passes, other in-app products, and the daily market: everything that is paid is delivered once.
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
const std::string packagePrefix = "zimo_aos_shop_package_";

class Packages : public testing::Test {
 protected:
  Packages() {
    Popups::Get().isOpen = [this](std::string_view popup) {
      return isRewardPopupOpen && popup == "UIPopup_RewardReceived";
    };
    StartGame();
  }
  ~Packages() { Network::isConnected = true; }

  void StartGame() {
    for (const TableKind& kind : TableKind::All()) tables.emplace_back(kind.create())->Initialize();
    game.Start();
    Object& managers = game.world->Root();
    managers.Add<TableDataManager>().Load();
    for (TableShopPackageData& row : Table_Shop::Instance()->ShopPackageData) {
      if (row.ShopID == packagePrefix + "growth_01") row.Cooltime = int(30 * TimeManager::Day);
      if (row.ShopID != packagePrefix + "recruit_01") continue;  // these tests need fixed prices and rewards
      row.Price = 300, row.BuyCount = 2, row.Cooltime = int(7 * TimeManager::Day);
      row.RewardDictionary = {{HeroTicket_Silver, 20}, {HeroTicket_Gold, 2}};
    }
    managers.Add<AdsManager>();
    managers.Add<InAppManager>();
  }
  static BigInteger GetAmount(CurrencyType type) { return ResourceData().GetRealCurrency(type); }
  static UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }
  static UserShopData& ShopData() { return UserDataManager::UserShopData; }
  static void SetAmount(CurrencyType type, int amount) {
    ResourceData().ResetCurrency(type);
    ResourceData().AddCurrency(type, amount);
  }

  GameFixture game;
  std::vector<std::unique_ptr<ITable>> tables;  // used until TableDataManager has loaded the files
  bool isRewardPopupOpen = false;
};

TEST_F(Packages, CanBeBoughtAsOftenAsTheirRowAllows) {
  // The player can buy two of these packages a week. Each costs 300 gems and contains 20 silver and 2 gold tickets.
  const std::string recruitPackage = packagePrefix + "recruit_01";
  SetAmount(Gem, 1000);
  Network::isConnected = false;
  EXPECT_FALSE(BuyPackage(recruitPackage));
  Network::isConnected = true;
  EXPECT_TRUE(BuyPackage(recruitPackage));
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20);

  // The second package is delivered when the reward popup of the first one is closed. It is already paid, so a third
  // one can't be bought.
  isRewardPopupOpen = true;
  EXPECT_TRUE(BuyPackage(recruitPackage));
  EXPECT_FALSE(BuyPackage(recruitPackage));
  game.world->PlayFor(1);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20);
  isRewardPopupOpen = false;
  game.world->PlayFor(0.1);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 40);
  EXPECT_EQ(GetAmount(Gem), 400);
  EXPECT_EQ(ShopData().GetBuyPackageCount(recruitPackage), 2);
  EXPECT_THAT(ShopData().GetInAppPurchaseKeyList(), IsEmpty());

  game.now += 7 * TimeManager::Day;
  game.world->PlayFor(2);
  EXPECT_EQ(GetRemainingPurchases(recruitPackage), 2);
  SetAmount(Gem, 299);
  EXPECT_FALSE(BuyPackage(recruitPackage));
  EXPECT_FALSE(BuyPackage("Nothing"));
  EXPECT_EQ(GetAmount(Gem), 299);
}

// Packages that come by mail don't count for the limit. A restock doesn't exceed it.
TEST_F(Packages, CanNeverBeBoughtMoreOftenThanTheirTotalLimit) {
  const std::string recruitPackage = packagePrefix + "recruit_01";
  TableShopPackageData& row =
      *std::ranges::find(Table_Shop::Instance()->ShopPackageData, recruitPackage, &TableShopPackageData::ShopID);
  row.TotalBuyCount = 3;
  SetAmount(Gem, 3000);
  std::vector<int> purchasesPerWeek;
  for (int week = 0; week < 4; ++week) {
    ShopData().AddInAppPurchase(InAppProduct::Shop_Package_Recruit_01, 1, true);
    game.world->PlayFor(0.1);
    purchasesPerWeek.push_back(0);
    while (BuyPackage(recruitPackage)) ++purchasesPerWeek.back(), game.world->PlayFor(0.1);
    EXPECT_EQ(WillBeRestocked(row), week == 0);
    game.now += 7 * TimeManager::Day;
    game.world->PlayFor(2);
  }
  EXPECT_THAT(purchasesPerWeek, ElementsAre(2, 1, 0, 0));
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 7 * 20);
}

TEST_F(Packages, AreDeliveredAfterTheGameWasKilled) {
  const std::string recruitPackage = packagePrefix + "recruit_01";
  SetAmount(Gem, 300);
  isRewardPopupOpen = true;
  EXPECT_TRUE(BuyPackage(recruitPackage));
  BuyProduct("zimo_aos_shop_crystal_01");
  game.world->PlayFor(0.1);
  game.Kill();
  isRewardPopupOpen = false;
  StartGame();
  EXPECT_EQ(GetAmount(Gem), 0);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 0);

  // During a battle, currencies are delivered, but packages aren't.
  Session::Current().GameStep = GameStep::InGame;
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(GetAmount(Crystal), 3);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 0);
  Session::Current().GameStep = GameStep::OutGame;
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20);
  game.world->PlayFor(0.1);
  game.Kill();
  StartGame();
  InAppManager::PurchaseEndProcess();
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20);
  EXPECT_EQ(GetAmount(Crystal), 3);

  // Products that are missing in the table stay pending.
  ShopData().AddInAppPurchase(InAppProduct::test, 1, false);
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(ShopData().IsInAppPurchase(InAppProduct::test));
  game.FillTable<Table_Shop>(R"({"ShopKeyData": [{"Key": "test", "ShopID": "Lost"}]})");
  const Analytics& analytics = game.world->Root().Add<Analytics>();
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(ShopData().IsInAppPurchase(InAppProduct::test));
  EXPECT_THAT(analytics.Events(), ElementsAre("error Purchase Process OnReward Shop Error :Lost"));
}

TEST_F(Packages, FromMailsAreDeliveredAtOnce) {
  constexpr int count = 50;
  const std::string recruitPackage = packagePrefix + "recruit_01";
  SetAmount(HeroTicket_Silver, 0);
  const auto claimMail = [](int index) {
    return Claims::ClaimMails(
        {{.RewardType = MailRewardType::User,
          .RewardIndex = index,
          .RewardList = {{MailItemType::ShopProduct, int(InAppProduct::Shop_Package_Recruit_01), count},
                         {MailItemType::ShopProduct, int(InAppProduct::Shop_Crystal_01), 1}}}});
  };
  game.world->PlayFor(1);
  game.callbackRecorder.calls.clear();
  EXPECT_TRUE(claimMail(1));
  game.world->PlayFor(0.1);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20 * count);
  EXPECT_EQ(ShopData().GetBuyPackageCount(recruitPackage), 0);
  EXPECT_EQ(GetRemainingPurchases(recruitPackage), 2);  // the mail doesn't reduce the limit
  EXPECT_THAT(ShopData().GetInAppPurchaseKeyList(), IsEmpty());
  const auto isRewardPopup = [](const std::string& call) { return call.starts_with("TryShowRewardPopup("); };
  EXPECT_EQ(std::ranges::count_if(game.callbackRecorder.calls, isRewardPopup), 2);  // one for each product

  // If another reward popup is open, the delivery waits until it is closed.
  isRewardPopupOpen = true;
  EXPECT_TRUE(claimMail(2));
  game.world->PlayFor(1);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 20 * count);
  isRewardPopupOpen = false;
  game.world->PlayFor(0.1);
  EXPECT_EQ(GetAmount(HeroTicket_Silver), 40 * count);
}

TEST_F(Packages, WithoutAPriceHaveACooldown) {
  for (const TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData) {
    // A crystal jar must be filled first.
    if (row.PriceType != InApp || row.ShopID.find("jar") != std::string::npos) continue;
    SCOPED_TRACE(row.ShopID);
    ASSERT_GT(row.Cooltime, 0);
    SetAmount(Crystal, 0);
    for (int tap = 0; tap < 2; ++tap) BuyProduct(row.ShopID);
    EXPECT_EQ(GetAmount(Crystal), row.Reward);
    game.now += row.Cooltime - 10;
    game.world->PlayFor(2);
    BuyProduct(row.ShopID);
    EXPECT_EQ(GetAmount(Crystal), row.Reward);
    game.now += 10;
    game.world->PlayFor(2);
    BuyProduct(row.ShopID);
    EXPECT_EQ(GetAmount(Crystal), 2 * row.Reward);
  }
  for (const TableShopPackageData& row : Table_Shop::Instance()->ShopPackageData)
    if (row.PriceType == InApp) {
      EXPECT_TRUE(row.TotalBuyCount == 1 || row.Cooltime >= TimeManager::Month) << row.ShopID;
    }
}

// The player must get nothing twice by changing the clock: neither what he takes on a later date, nor what is restocked
// there and bought after his return.
TEST_F(Packages, CantBeBoughtAgainByChangingTheClock) {
  const std::string monthlyPackage = packagePrefix + "growth_01";  // once a month
  int jarCount = 0;
  const auto changeDate = [&](int days) {
    game.now += double(days) * TimeManager::Day;
    game.world->PlayFor(2.1);
  };
  const auto buyAll = [&] {
    BuyPackage(monthlyPackage);
    if (ShopData().ActiveCrystalJarState == UserShopData::jarIsFilling)
      ResourceData().AddCurrency(CurrencyType::CrystalJar, 10000);
    BuyCrystalJar(halfJarStep);
    jarCount += BuyCrystalJar(fullJarStep);
    game.world->PlayFor(0.1);
    return std::pair(ShopData().GetBuyPackageCount(monthlyPackage), jarCount);
  };
  UserDataManager::SetLevel(GameConfigManager::Instance()->CrystalJarOpenLevel);
  game.LoadComplete();
  auto purchasesBefore = buyAll();
  for (const int days : {7, 40, 4000})
    for (const bool buysOnLaterDate : {true, false}) {
      SCOPED_TRACE(testing::Message() << days << buysOnLaterDate);
      for (int trip = 0; trip < 4; ++trip) {
        changeDate(days + trip);
        if (buysOnLaterDate) buyAll();
        changeDate(-days - trip);
        const auto purchases = buyAll();
        // Before the first change, the player may really have been away.
        EXPECT_TRUE(trip == 0 || purchases == purchasesBefore) << trip;
        purchasesBefore = purchases;
      }
      for (int day = 0; day < 32; ++day) changeDate(1);  // after some weeks, everything can be bought again
      const auto purchases = buyAll();
      EXPECT_GT(purchases.first, purchasesBefore.first);
      EXPECT_GT(purchases.second, purchasesBefore.second);
      purchasesBefore = purchases;
    }
  for (int day = 0; day < 4; ++day) {  // not even with one change on each day
    const int days = day % 2 ? 7 : 8;
    changeDate(1), changeDate(days), changeDate(-days);
    const auto purchases = buyAll();
    EXPECT_TRUE(day == 0 || purchases == purchasesBefore) << day;
    purchasesBefore = purchases;
  }
}

// The clock was wrong by a minute, some hours or a year. This must not delay a restock, also for players who play once
// a week.
TEST_F(Packages, AreRestockedInTimeAfterTheClockWasCorrected) {
  const std::string monthlyPackage = packagePrefix + "growth_01";  // once a month
  const auto changeTime = [&](double seconds) {
    game.now += seconds;
    game.world->PlayFor(2.1);
  };
  game.LoadComplete();
  for (const double error : {60., 10. * TimeManager::Hour, 365. * TimeManager::Day})
    for (const bool buysBeforeCorrection : {true, false}) {
      SCOPED_TRACE(testing::Message() << error << buysBeforeCorrection);
      changeTime(error);
      if (buysBeforeCorrection) BuyPackage(monthlyPackage);
      changeTime(-error);
      if (!buysBeforeCorrection) BuyPackage(monthlyPackage);
      EXPECT_EQ(GetRemainingPurchases(monthlyPackage), 0);
      for (int week = 0; week < 5; ++week) changeTime(TimeManager::Week);
      EXPECT_EQ(GetRemainingPurchases(monthlyPackage), 1);
    }
}

TEST_F(Packages, WithAnEndTimeCantBeBoughtLater) {
  const std::string offer = "zimo_aos_shop_growth_12001";
  const TableShopPackageData& row = *Table_Shop::Instance()->GetTableShopPackageData(offer);
  SetAmount(Crystal, 1000);
  const auto startOffer = [&] {
    ShopData().RefillPackageCount(offer);
    UserDataManager::SetShopRefillTime(offer, TimeManager::GetCurrentTime(true) + row.Period);
  };
  EXPECT_FALSE(BuyPackage(offer));
  startOffer();
  game.now += row.Period;  // the popup of the offer may still be open
  EXPECT_FALSE(BuyPackage(offer));
  EXPECT_EQ(GetAmount(Crystal), 1000);

  // The package of a hero contains his cards and stones of his element. The offer ends when it is bought.
  startOffer();
  const int hero = row.RewardDictionary.Find(Hero)->ToInt(),
            cards = row.RewardDictionary.Find(Hero_Card_Count)->ToInt();
  const RewardLists rewards = GetPackageRewards(row);
  EXPECT_THAT(*rewards.Find(Hero), testing::SizeIs(cards));
  EXPECT_FALSE(rewards.contains(HeroStone));
  EXPECT_TRUE(BuyPackage(offer));
  EXPECT_EQ(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType(hero)), cards);
  EXPECT_EQ(UserDataManager::GetShopRefillTime(offer), 0);
  EXPECT_FALSE(BuyPackage(offer));

  // If the support takes the package back, the player loses the cards and the stones.
  const CurrencyType stone =
      Function::GetStoneType(Table_Character::Instance()->GetCharacterData(CharacterType(hero))->Type);
  EXPECT_EQ(GetAmount(stone), rewards.Find(stone)->front());
  const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(offer);
  EXPECT_TRUE(Removal::Execute({1, MailItemType::ShopProduct, int(product), 1}));
  EXPECT_EQ(GetAmount(stone), 0);
  EXPECT_EQ(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType(hero)), 0);
}

TEST_F(Packages, FromMailsDontChangeWhatCanBeBought) {
  const auto sendByMail = [](const std::string& shopID) {
    ShopData().AddInAppPurchase(Table_Shop::Instance()->GetInAppProduct_ShopID(shopID), 1, true);
    InAppManager::PurchaseEndProcess();
    EXPECT_THAT(ShopData().GetInAppPurchaseKeyList(), IsEmpty());
  };
  const std::string monthlyPackage = packagePrefix + "growth_01", heroPackage = "zimo_aos_shop_growth_12001",
                    noAds = packagePrefix + "removeads_01";
  sendByMail(monthlyPackage);
  EXPECT_FALSE(UserDataManager::UserStatData.buyInApp);
  EXPECT_TRUE(BuyPackage(monthlyPackage));
  const int restockTime = UserDataManager::GetShopRefillTime(monthlyPackage);
  game.now += 29 * TimeManager::Day;
  sendByMail(monthlyPackage);
  EXPECT_EQ(UserDataManager::GetShopRefillTime(monthlyPackage), restockTime);
  EXPECT_EQ(GetRemainingPurchases(monthlyPackage), 0);

  // The support takes two packages back before they are delivered.
  const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(monthlyPackage);
  ShopData().AddInAppPurchase(product, 2, true);
  EXPECT_TRUE(Removal::Execute({1, MailItemType::ShopProduct, int(product), 2}));
  EXPECT_EQ(GetRemainingPurchases(monthlyPackage), 0);

  ShopData().RefillPackageCount(heroPackage);
  UserDataManager::SetShopRefillTime(heroPackage, TimeManager::GetCurrentTime(true) + TimeManager::Day);
  sendByMail(heroPackage);
  EXPECT_EQ(GetRemainingPurchases(heroPackage), 1);
  EXPECT_EQ(ShopData().GetBuyPackageCount(heroPackage), 0);  // otherwise the package would never be offered again

  // If the support takes back a package that came by mail, the player's purchases don't change. A refund of a bought
  // package is subtracted.
  const int offer = int(Table_Shop::Instance()->GetInAppProduct_ShopID(heroPackage));
  int commandId = 1;
  const auto removePackage = [&](bool isFromMail) {
    if (isFromMail) ShopData().AddInAppPurchase(InAppProduct(offer), 1, true);
    EXPECT_TRUE(Removal::Execute({++commandId, MailItemType::ShopProduct, offer, 1}));
    return std::pair(GetRemainingPurchases(heroPackage), ShopData().GetBuyPackageCount(heroPackage));
  };
  EXPECT_EQ(removePackage(true), std::pair(1, 0));
  SetAmount(Crystal, 1000);
  EXPECT_TRUE(BuyPackage(heroPackage));
  EXPECT_EQ(removePackage(true), std::pair(0, 1));
  EXPECT_EQ(removePackage(false), std::pair(0, 0));

  // If the player already owns a package with a permanent item, he still gets its other rewards.
  const BigInteger previousCrystals = GetAmount(Crystal);
  for (int i = 0; i < 2; ++i) sendByMail(noAds);
  EXPECT_EQ(GetAmount(Crystal) - previousCrystals,
            *Table_Shop::Instance()->GetTableShopPackageData(noAds)->RewardDictionary.Find(Crystal) * 2);
  EXPECT_EQ(GetAmount(RemoveAds), 1);
}

TEST_F(Packages, WithPermanentItemsCanBeBoughtOnce) {
  const std::string noAds = packagePrefix + "removeads_01";
  const UserStatData& stats = UserDataManager::UserStatData;
  SetAmount(Gem, 300);
  EXPECT_TRUE(BuyPackage(packagePrefix + "recruit_01"));
  EXPECT_FALSE(stats.buyInApp);  // it was paid with gems
  EXPECT_TRUE(BuyPackage(noAds));
  EXPECT_TRUE(stats.buyInApp);
  EXPECT_TRUE(ResourceData().IsObtainCurrency(RemoveAds));
  EXPECT_EQ(GetAmount(Crystal),
            *Table_Shop::Instance()->GetTableShopPackageData(noAds)->RewardDictionary.Find(Crystal));
  EXPECT_FALSE(BuyPackage(noAds));

  // A pass that is missing in the save is restored, and isn't granted a second time.
  const std::string pass = "zimo_aos_shop_pass_leveluppass_01";
  EXPECT_TRUE(BuyPackage(pass));
  UserDataManager::UserStatData = {};
  ResourceData().ResetCurrency(LevelUpPass01);
  ShopData().AddInAppPurchase(InAppProduct::Shop_Pass_LevelUpPass_01, 1, false);
  InAppManager::PurchaseEndProcess();
  EXPECT_TRUE(ResourceData().IsObtainCurrency(LevelUpPass01));
  EXPECT_EQ(ShopData().GetBuyPackageCount(pass), 1);
  EXPECT_THAT(ShopData().GetInAppPurchaseKeyList(), IsEmpty());
}

// The player must not be able to repeat a random result, or a battle that has begun badly, by closing the game.
TEST_F(Packages, SaveTheirRandomOffersAtOnce) {
  const auto getState = [] {
    return ToJson(ShopData().DailyShopInfoDIctionary) +
           std::to_string(UserDataManager::GetDungeonAdsCount(StageType::Dungeon_Gold));
  };
  std::string previousState = getState();
  const std::function<void()> actions[] = {[&] { game.now += TimeManager::Day, game.LoadComplete(); },
                                           [] { UserDataManager::UseDungeonAdsCount(StageType::Dungeon_Gold); }};
  for (const auto& action : actions) {
    game.world->random.Seed(7);
    action();
    game.world->PlayFrame(0.01);
    const std::string newState = getState();
    EXPECT_NE(newState, previousState);
    game.Kill();
    StartGame();
    EXPECT_EQ(previousState = getState(), newState);
  }
}

TEST_F(Packages, OfTheDailyMarketCanBeBoughtOnce) {
  game.FillTable<Table_Shop>(R"({"DailyShopData": [
    {"No": 1, "ItemNo": 1, "Ratio": 1, "PriceType": "Free", "RewardType": "Energy", "RewardValue_Min": 5, "RewardValue_Max": 5},
    {"No": 2, "ItemNo": 1, "Ratio": 1, "PriceType": "Gem", "PriceValue": 10, "RewardType": "Hero_Card_Normal", "RewardValue_Min": 3, "RewardValue_Max": 3},
    {"No": 3, "ItemNo": 1, "Ratio": 1, "PriceType": "Gem", "PriceValue": 10, "RewardType": "Relic_Card_Normal", "RewardValue_Min": 2, "RewardValue_Max": 2}]})");
  ShopData().ResetDailyShopInfo();
  SetAmount(Gem, 50);
  const BigInteger energy = GetAmount(Energy);
  EXPECT_TRUE(BuyDailyOffer(1));
  EXPECT_FALSE(BuyDailyOffer(1));
  EXPECT_EQ(GetAmount(Energy) - energy, 5);
  const CharacterType hero{ShopData().GetDailyShopInfo(2)->SubRewardID};
  const int previousCards = UserDataManager::UserHeroData.GetHeroCardCount(hero);
  EXPECT_TRUE(BuyDailyOffer(2));
  EXPECT_GE(UserDataManager::UserHeroData.GetHeroCardCount(hero), previousCards + 2);
  EXPECT_TRUE(BuyDailyOffer(3));
  EXPECT_EQ(UserDataManager::UserRelicData.UserRelicInfoDictionary.size(), 2);
  EXPECT_FALSE(BuyDailyOffer(6));

  // Offers of a newer version may contain a hero or relic that this version doesn't have. They are replaced.
  for (const int no : {2, 3}) {
    DailyShopData& offer = ShopData().DailyShopInfoDIctionary[no];
    offer.SubRewardID = 99999, offer.SoldOut = false;
    EXPECT_NE(ShopData().GetDailyShopInfo(no)->SubRewardID, 99999);
  }

  // The player can replace the offers for crystals or for an advert, each a few times a day.
  const GameConfigManager& config = *GameConfigManager::Instance();
  SetAmount(Crystal, config.DailyShopResetCount_Currency_Value);
  PayAndReplaceDailyOffers(false);
  EXPECT_FALSE(ShopData().GetDailyShopInfo(1)->SoldOut);
  EXPECT_EQ(GetAmount(Crystal), 0);
  PayAndReplaceDailyOffers(false);
  EXPECT_EQ(ShopData().ResetCount_Currency, config.DailyShopResetCount_Currency - 1);
  for (int i = 0; i < 5; ++i) {
    BuyDailyOffer(1);
    PayAndReplaceDailyOffers(true);
    PayAndReplaceDailyOffers(true);  // has no effect while the first advert is playing
    game.world->PlayFor(2);
  }
  EXPECT_EQ(ShopData().ResetCount_Ads, 0);
  EXPECT_TRUE(ShopData().GetDailyShopInfo(1)->SoldOut);
}
}  // namespace

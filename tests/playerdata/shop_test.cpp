/*
 * Checks the shop part of the player data: daily offers, special recruiting, packages and
 * purchases, the crystal jar, and the upgrade of an old save. A test fills the game tables with a
 * few JSON rows, acts on the shop and compares prices, counts and states with values worked out by
 * hand. The managers' data is static, so the cases of a loop share it, and some of them build on
 * the case before. Where a table or a save changes between two sessions, the game is stopped first
 * and started again after the change.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <set>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "tables/character.h"
#include "tables/relic.h"
#include "tables/restaurant.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Manager = UserDataManager;
using enum CurrencyType;

namespace {
// The shop data is a static object of the manager, so the reference stays usable while a test
// stops and starts the game.
class ShopTest : public testing::Test {
 protected:
  ShopTest() {
    // The tests rely on the number of heroes per tier: three normal ones (without a Tier), three
    // rare, three epic and only two legendary. A third legendary offer must therefore repeat a
    // hero, or the shop has to sell something else.
    game.FillTable<Table_Character>(R"({"CharacterData": [
      {"CharacterType": "Knight"}, {"CharacterType": "Chef"}, {"CharacterType": "Thief"},
      {"CharacterType": "Aquaman", "Tier": "Rare"}, {"CharacterType": "Jones", "Tier": "Rare"},
      {"CharacterType": "Shinobi", "Tier": "Rare"}, {"CharacterType": "Monk", "Tier": "Epic"},
      {"CharacterType": "Pirate", "Tier": "Epic"}, {"CharacterType": "Oni", "Tier": "Epic"},
      {"CharacterType": "Lucifer", "Tier": "Legend"}, {"CharacterType": "GothLoli", "Tier": "Legend"}]})");
    // One unit of a daily gold offer is worth these 30 gold, so an amount of 20 gives 20 * 30 =
    // 600.
    game.FillTable<Table_EarningGold>(
        R"({"InGameBattle_Gold": [{"ChapterNo": 1, "StageNo": 1, "RewardCount01": "30"}]})");
    // UTC and local time differ, so that tests notice if the shop uses the wrong one.
    game.zone = 9 * TimeManager::Hour;
    game.Start();
    Manager::Instance()->LoadComplete();
  }

  // Takes only the row objects, separated by commas; the brackets around them are added here.
  void SetDailyShop(const std::string& rows) { game.FillTable<Table_Shop>(R"({"DailyShopData": [)" + rows + "]}"); }

  GameFixture game;
  UserShopData& shop = Manager::UserShopData;
};
}  // namespace

// The table has the price of one unit, and some rewards get cheaper from a certain amount on. Four
// stones cost 4 * 100 = 400, but five cost 444 instead of 500. Two rare cards cost 2000, but three
// cost 2520 instead of 3000. The 50 gems still cost the full 50 * 2 = 100.
TEST_F(ShopTest, LargeDailyOffersHaveADiscount) {
  struct Case {
    const char* reward;
    int amount, price;  // the price of one
    int allPrice, allReward;
  };
  Manager::UserRiftData.SetRiftLevel(9);
  // Two cases cover the lower end of the price: 20 cards at 1 each are discounted to 1 but not to
  // 0, while an offer with a price of 0 stays free.
  for (const Case& c : {Case{"HeroStone_Fire", 4, 100, 400, 4}, Case{"HeroStone_Fire", 5, 100, 444, 5},
                        Case{"Hero_Card_Rare", 2, 1000, 2000, 2}, Case{"Hero_Card_Rare", 3, 1000, 2520, 3},
                        Case{"Hero_Card_Rare", 20, 1, 1, 20}, Case{"Gold", 20, 0, 0, 600},
                        Case{"Relic_Card_Epic", 1, 7, 7, 1}, Case{"Gem", 50, 2, 100, 50}}) {
    game.FillTable<Table_Relic>(R"({"RelicInfo": [{"ID": 3002001, "RealID": 2001}]})");
    // The minimum and maximum are equal and there is only one row, so nothing about the roll is
    // random.
    SetDailyShop(fmt::format(R"({{"No": 1, "ItemNo": 1, "Ratio": 1, "PriceValue": {}, "RewardType": "{}",
                                  "RewardValue_Min": {}, "RewardValue_Max": {}}})",
                             c.price, c.reward, c.amount, c.amount));
    // Rolls the offers from the row that was just set, so that no offer of the previous case is
    // left.
    shop.ResetDailyShopInfo();
    const DailyShopData* offer = shop.GetDailyShopInfo(1);
    ASSERT_TRUE(offer) << c.reward;
    EXPECT_EQ(offer->PriceValue, c.allPrice) << c.reward << c.amount;
    EXPECT_EQ(offer->RewardValue, c.allReward) << c.reward << c.amount;
  }
}

TEST_F(ShopTest, DailyOffersAreDifferentAndUsable) {
  // Each of the three offers could be gold, a rift stone or a legendary card. Rift stones are
  // ruled out and each hero may appear only once, so one offer has to take the gold, although its
  // ratio is just 0.001 against 100.
  std::string rows;
  for (int no = 1; no <= 3; ++no)
    rows += fmt::format(
        R"({{"No": {0}, "ItemNo": 1, "Ratio": 0.001, "RewardType": "Gold", "RewardValue_Min": 1, "RewardValue_Max": 1}},
           {{"No": {0}, "ItemNo": 2, "Ratio": 100, "RewardType": "RiftStone"}},
           {{"No": {0}, "ItemNo": 3, "Ratio": 100, "RewardType": "Hero_Card_Legend", "RewardValue_Min": 1,
             "RewardValue_Max": 1}},)",
        no);
  SetDailyShop(rows);
  shop.ResetDailyShopInfo();
  // There are only two legendary heroes, and the rift isn't open.
  std::vector<int> cards;
  // The gold offer has no hero and therefore the ID 0. The order is left open because the rolls
  // decide which offer gets which reward.
  for (int no = 1; no <= 3; ++no) cards.push_back(shop.GetDailyShopInfo(no)->SubRewardID);
  EXPECT_THAT(cards, UnorderedElementsAre(int(CharacterType::Lucifer), int(CharacterType::GothLoli), 0));
  EXPECT_FALSE(shop.GetDailyShopInfo(4));

  // If the row of an offer now sells something else, only this offer is rolled again.
  EXPECT_TRUE(shop.SoldOutDailyShopItem(1));
  EXPECT_FALSE(shop.SoldOutDailyShopItem(1));
  // No row of offer 2 sells gems, so the stored offer no longer fits the table. Reading it is
  // enough to replace it, while offer 1 keeps its sold-out mark.
  shop.DailyShopInfoDIctionary[2].SubRewardType = Gem;
  EXPECT_TRUE(shop.GetDailyShopInfo(1)->SoldOut);
  EXPECT_NE(shop.GetDailyShopInfo(2)->SubRewardType, Gem);
}

// A new price in the table also applies to offers that were rolled before.
TEST_F(ShopTest, DailyOffersHaveThePriceOfTheTable) {
  // The offer holds five units, so its expected price is five times the price in the table.
  const auto sell = [this](const char* price) {
    SetDailyShop(fmt::format(R"({{"No": 1, "ItemNo": 1, "Ratio": 1, "PriceType": "Gem", "PriceValue": {},
                                  "RewardType": "Energy", "RewardValue_Min": 5, "RewardValue_Max": 5}})",
                             price));
  };
  sell("8");
  shop.ResetDailyShopInfo();
  // The cases build on each other. A price of 8 gives 5 * 8 = 40, and a price of 1 gives 5. The
  // last price would give 5 * 3 = 15, but by then the offer is sold out and keeps the 5.
  for (const auto& [price, isSoldOut, expected] : {std::tuple{"8", false, 40}, {"1", false, 5}, {"3", true, 5}}) {
    if (isSoldOut) shop.SoldOutDailyShopItem(1);
    game.Stop();
    sell(price);
    game.Start();
    game.LoadComplete();
    EXPECT_EQ(shop.GetDailyShopInfo(1)->PriceValue, expected);
    EXPECT_EQ(shop.GetDailyShopInfo(1)->SoldOut, isSoldOut);
  }
}

TEST_F(ShopTest, SpecialRecruitHasThreeOffers) {
  struct Case {
    const char* tierChances;
    std::vector<int> tiers;  // how many offers there are of each tier
  };
  // The "Tier_" values are chances, and "Legend2" and the like limit how many offers a tier may
  // have. With a legendary chance of 100 and a limit of 2, the third offer drops to the next lower
  // tier, epic. With -1 there is no limit, so all three are legendary. Without any chance, all
  // three are normal.
  for (const Case& c : {Case{R"("Tier_Legend": 100, "Legend2": 2)", {0, 0, 1, 2}},
                        Case{R"("Tier_Legend": 100, "Legend2": -1)", {0, 0, 0, 3}},
                        Case{R"("Tier_Epic": 100, "Epic2": 2, "Legend2": 2, "Rare2": 2)", {0, 1, 2, 0}},
                        Case{R"("Tier_Rare": 100, "Rare2": 2)", {1, 2, 0, 0}}, Case{R"("Rare2": 2)", {3, 0, 0, 0}}}) {
    game.FillTable<Table_Shop>(fmt::format(R"({{"GotchaRatio_Special": [{{"Level": 1, {}}}],
      "GotchaCardCount_Special": [{{"Level": 1, "Normal_Min": 2, "Normal_Max": 2}}]}})",
                                           c.tierChances));
    shop.RerollSpecialRecruit();
    std::vector<int> tiers(4);
    std::set<CharacterType> heroes;
    for (const auto& [no, offer] : shop.HeroSpecialRecruitDataDictionary) {
      const Tier tier = Table_Character::Instance()->GetCharacterData(offer.CharacterType)->Tier;
      ++tiers[size_t(tier)];
      heroes.insert(offer.CharacterType);
      // Normal heroes get their count from Normal_Min and Normal_Max. This table has no counts for
      // the higher tiers, which then come as a single card.
      EXPECT_EQ(offer.Count, tier == Tier::Normal ? 2 : 1);
    }
    EXPECT_EQ(tiers, c.tiers) << c.tierChances;
    EXPECT_EQ(heroes.size(), c.tiers[3] == 3 ? 2 : 3);  // there are only two legendary heroes
  }
  EXPECT_TRUE(shop.IsSpecialRecruitState);
  game.world->PlayFor(3602);
  EXPECT_FALSE(shop.IsSpecialRecruitState);
}

TEST_F(ShopTest, SpecialRecruitHasLevelsAndAPityReward) {
  game.FillTable<Table_Shop>(R"({
    "GotchaRatio_Special": [{"Level": 1, "Exp": 2}, {"Level": 2, "Exp": 1}],
    "ShopPriceData": [{"ShopID": "Hero_Special_01", "PriceType": "Gem", "PriceValue": "10"},
                      {"ShopID": "Hero_Special_02", "PriceType": "Gem", "PriceValue": "20"},
                      {"ShopID": "Hero_Special_Pity", "PriceValue": "40", "RewardType": "Gold", "RewardValue": "3"}]})");
  Manager::UserResourceData.AddCurrency(Gem, 15);
  // Sets the offers directly, as hero and count, so that the results don't depend on a random
  // roll.
  shop.HeroSpecialRecruitDataDictionary = {{1, {CharacterType::Monk, 3}}, {2, {CharacterType::Lucifer, 2}}};
  EXPECT_TRUE(shop.EnableSpecialRecruit());
  // The offer's 3 cards are doubled by the second argument, which gives 6, and the third adds 10
  // to the pity count. If the second tap counted too, there would be 12 cards and a pity count of
  // 20.
  for (int i = 0; i < 2; ++i) shop.SetHeroSpecialRecruitSelected(1, 2, 10);  // the second tap has no effect
  EXPECT_FALSE(shop.EnableSpecialRecruit());
  EXPECT_EQ(Manager::UserHeroData.GetHeroCardCount(CharacterType::Monk), 6);
  // The pity reward costs 40, and only 10 are collected so far.
  EXPECT_FALSE(shop.UseSpecialRecruitPityCount({}));
  shop.SetHeroSpecialRecruitSelected(2, 1, 30);
  // The legendary offer is paid out in the currency HeroPiece_Legend, here 2 * 1 = 2.
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(HeroPiece_Legend), 2);
  EXPECT_EQ(shop.SpecialRecruitLevel, 2);
  EXPECT_EQ(shop.SpecialRecruitExp, 0);
  shop.AddSpecialRecruitExp(0);
  EXPECT_EQ(shop.SpecialRecruitLevel, 2);  // the highest level

  bool isShown = false;
  // The pity count is now 10 + 30 = 40, exactly the price, so nothing is left after the reward.
  EXPECT_TRUE(shop.UseSpecialRecruitPityCount([&] { isShown = true; }));
  EXPECT_TRUE(isShown);
  EXPECT_EQ(shop.SpecialRecruitPityCount, 0);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(Gold), 3);
}

TEST_F(ShopTest, PackagesAreRefilledAndProductsWaitForDelivery) {
  game.FillTable<Table_Shop>(R"({
    "ShopKeyData": [{"Key": "Shop_Package_Item_01", "ShopID": "items"}],
    "ShopPackageData": [{"ShopID": "items", "BuyCount": 3, "Refill": true, "Cooltime": 100},
                        {"ShopID": "once", "BuyCount": 1, "Period": 50}]})");
  // A refilled package has its full BuyCount from the start. One that only has a Period stays at 0
  // until RefillPackageCount puts it on sale.
  EXPECT_EQ(shop.GetRemainPackageCount("items"), 3);
  EXPECT_EQ(shop.GetRemainPackageCount("once"), 0);
  shop.BuyPackage("items");
  EXPECT_EQ(shop.GetRemainPackageCount("items"), 2);
  EXPECT_EQ(shop.GetBuyPackageCount("items"), 1);
  shop.RefillPackageCount("once");
  Manager::SetShopRefillTime("once", int(game.now) + 50);
  EXPECT_EQ(shop.GetRemainPackageCount("once"), 1);
  // Long enough for both times to run out: the cooldown of 100 seconds brings "items" back to 3,
  // and the end of the 50 seconds takes away the unsold "once".
  game.world->PlayFor(102);
  EXPECT_EQ(shop.GetRemainPackageCount("items"), 3);
  EXPECT_EQ(shop.GetRemainPackageCount("once"), 0);

  // Packages are also refilled while the game is closed.
  shop.BuyPackage("items");
  game.Stop();
  game.now += 200;
  game.Start();
  game.LoadComplete();
  EXPECT_EQ(shop.GetRemainPackageCount("items"), 3);

  using enum InAppProduct;
  // ShopKeyData leads from the product to the package "items". With true as the last argument, the
  // two purchases also raise the remaining count from 3 to 5. They can then be used one by one,
  // and a third use fails.
  shop.AddInAppPurchase(Shop_Package_Item_01, 2, true);
  EXPECT_EQ(shop.GetRemainPackageCount("items"), 5);
  EXPECT_THAT(shop.GetInAppPurchaseKeyList(), ElementsAre(Shop_Package_Item_01));
  EXPECT_TRUE(shop.UseInAppPurchaseCount(Shop_Package_Item_01, 1));
  EXPECT_TRUE(shop.UseInAppPurchaseCount(Shop_Package_Item_01, 1));
  EXPECT_FALSE(shop.UseInAppPurchaseCount(Shop_Package_Item_01, 1));

  // The hero package that wasn't shown for the longest time comes next.
  const std::vector products = {Shop_Package_HeroGrowth_01, Shop_Package_HeroGrowth_02, Shop_Package_HeroGrowth_03};
  for (const int expected : {0, 1, 2, 0, 1}) {
    EXPECT_EQ(shop.GetCurrentShowHeroGrowthPackage(products), products[size_t(expected)]);
    shop.AddHeroGrowthPackage(products[size_t(expected)]);
  }
  EXPECT_EQ(shop.GetCurrentShowHeroGrowthPackage({}), None);
}

// The package's table row changes between two starts. During a cooldown or an undelivered purchase, the package keeps
// its old count.
TEST_F(ShopTest, PackageCountsFollowAChangedTable) {
  const auto buy = [this] { shop.BuyPackage("bundle"); };
  const std::string refill = R"(, "Refill": true, "Cooltime": 100)";
  struct Case {
    const char* description;
    std::string oldRow;
    std::function<void()> action;
    std::string newRow;
    int remaining, remainingAfterRefill;
  };
  // The list's type is spelled out because it can't be deduced from elements that are all plain
  // braces. An untouched package takes over the new count, as in 1 to 3. A package bought once
  // during its cooldown keeps 3 - 1 = 2 and gets the new 5 only with the refill. One that is sold
  // out and has no refill stays at 0.
  for (const Case& c : std::initializer_list<Case>{
           {"more", "1" + refill, {}, "3" + refill, 3, 3},
           {"fewer", "3" + refill, {}, "1" + refill, 1, 1},
           {"more, during the cooldown", "3" + refill, buy, "5" + refill, 2, 5},
           {"more, with an undelivered purchase", "3" + refill,
            [this] { shop.AddInAppPurchase(InAppProduct::Shop_Package_Item_01, 1, false); }, "5" + refill, 3, 3},
           {"now refilled", "1", [&] { shop.RefillPackageCount("bundle"), buy(); }, "1" + refill, 1, 1},
           {"more, without a refill", "1", [this] { shop.RefillPackageCount("bundle"); }, "2", 2, 2},
           {"more, without a refill and sold out", "1", [&] { shop.RefillPackageCount("bundle"), buy(); }, "2", 0,
            0}}) {
    SCOPED_TRACE(c.description);
    const auto sell = [this](const std::string& row) {
      game.FillTable<Table_Shop>(R"({"ShopKeyData": [{"Key": "Shop_Package_Item_01", "ShopID": "bundle"}],
                                "ShopPackageData": [{"ShopID": "bundle", "BuyCount": )" +
                                 row + "}]}");
    };
    sell(c.oldRow);
    // The cases share one shop, so counts and purchases of the previous case have to go first.
    shop.PackageRemainCountDictionary.clear();
    shop.BuyInAppProductList.clear();
    shop.InAppPurchaseDictionary.clear();
    // Reads the count under the old row, so that the package is already known when its row
    // changes.
    shop.GetRemainPackageCount("bundle");
    // The first two cases have no action, and calling an empty std::function would throw.
    if (c.action) c.action();
    game.Stop();
    sell(c.newRow);
    game.Start();
    game.LoadComplete();
    EXPECT_EQ(shop.GetRemainPackageCount("bundle"), c.remaining);
    game.world->PlayFor(102);
    EXPECT_EQ(shop.GetRemainPackageCount("bundle"), c.remainingAfterRefill);
  }
}

TEST_F(ShopTest, CrystalJarIsFilledSoldAndStartedAgain) {
  game.FillTable<Table_Shop>(
      R"({"ShopPriceData": [{"ShopID": "zimo_aos_shop_crystaljar_02", "PriceType": "InApp", "RewardValue": "50"}]})");
  shop.SetActiveCrystalJar(true);
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsOnCooldown);  // only possible from the third level on
  Manager::SetLevel(3);
  game.LoadComplete();
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsFilling);
  // The jar is full at the RewardValue of 50, so 49 isn't enough and one more crystal puts it on
  // sale.
  Manager::UserResourceData.AddCurrency(CrystalJar, 49);
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsFilling);
  Manager::UserResourceData.AddCurrency(CrystalJar, 1);
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsOnSale);
  const GameConfigManager& config = *GameConfigManager::Instance();
  // Only the clock jumps here. The short play afterwards gives the timer, which ticks once a
  // second, the chance to notice it.
  game.now += config.CrystalJarActiveTime;
  game.world->PlayFor(1.1);
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsOnCooldown);
  game.now += config.CrystalJarResetTime;
  game.world->PlayFor(1.1);
  EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsFilling);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CrystalJar), 0);
}

TEST_F(ShopTest, OldTicketsCountForThePityReward) {
  // The save has 40 tickets in its statistics. A pity count of 25 is raised to 40 and one mail
  // arrives; a count that is already 40 stays, and there is no mail.
  for (const auto& [pity, expectedPity, mails] : {std::tuple(25, 40, 1), {40, 40, 0}}) {
    game.Stop();
    GameFixture::WriteSavedPart("UserStatData", R"({"totalGetAmount": {"HeroTicket_Crystal": 40}})");
    ObscuredBigInteger count = BigInteger(pity);
    GameFixture::WriteSavedPart("UserShopData", R"({"SpecialRecruitPityCount": )" + ToJson(count) + "}");
    // Removes the mail of the previous case, which would otherwise be counted again.
    GameFixture::WriteSavedPart("UserMailData", "{}");
    game.Start();
    EXPECT_EQ(shop.SpecialRecruitPityCount, expectedPity);
    EXPECT_EQ(Manager::UserMailData.LocalRewardInfoList.size(), mails);
    EXPECT_EQ(shop.Version, 1);
  }
}

// Purchases, recruits and exchanges: the drop rates match the displayed ones, and the player pays only for what he
// gets.
#include "shop/purchases.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>

#include "net/network.h"
#include "platform/ads_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "shop/exchange.h"
#include "shop/hero_audition.h"
#include "shop/packages.h"
#include "tables/character.h"
#include "tables/relic.h"
#include "tables/shop.h"
#include "tables/table_data_manager.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum CurrencyType;
using CharacterType::Archer, CharacterType::Knight, CharacterType::Monk, CharacterType::Rose;

namespace {
// Looks the hero up in the table that is loaded at the moment, so a test that replaces the
// CharacterData must list each hero whose tier it asks for.
Tier GetTier(CharacterType hero) { return Table_Character::Instance()->GetCharacterData(hero)->Tier; }

// Starts a game with the real tables for each test. A test sets the amount of a currency, buys by
// ShopID, and then compares the amounts, the reported tiers and the user data. A test that needs
// special rows replaces single lists of a table with FillTable; the lists that it doesn't name
// keep their loaded rows.
class Purchases : public testing::Test {
 protected:
  Purchases() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
    // Drops the calls that were recorded during the start, so that a test finds only what its own
    // purchases caused.
    game.callbackRecorder.calls.clear();
  }
  // The flag is static and outlives the fixture. Without this line, a test that ended while
  // offline would let the purchases of later tests fail.
  ~Purchases() { Network::isConnected = true; }

  static Table_Shop& Table() { return *Table_Shop::Instance(); }
  static BigInteger GetAmount(CurrencyType type) { return ResourceData().GetRealCurrency(type); }
  static UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }
  // Adding alone would build on whatever the player already has. The reset makes the result
  // exactly `amount`, which the checks for a remaining amount of 0 rely on.
  static void SetAmount(CurrencyType type, int amount) {
    ResourceData().ResetCurrency(type);
    ResourceData().AddCurrency(type, amount);
  }
  // Returns the tiers in the order of the rolls, heroes before relics, or an empty list if the
  // purchase failed. The callback writes to a local variable, so this is only for products whose
  // callback runs before BuyProduct returns. Products that are paid with an advert finish later
  // and must not be bought with it.
  std::vector<Tier> Buy(const std::string& shopID) {
    std::vector<Tier> tiers;
    BuyProduct(shopID, [&](const Purchase* purchase) {
      if (!purchase) return;
      for (const CharacterType hero : purchase->heroes) tiers.push_back(GetTier(hero));
      // Relics are reported as reward values, and each value is a relic ID that contains the tier.
      // Purchases of heroes have no such entry, hence the check before the result of Find is
      // dereferenced.
      if (purchase->rewards.contains(Relic))
        for (const BigInteger& id : *purchase->rewards.Find(Relic))
          tiers.push_back(Table_Relic::ConvertTier(id.ToInt()));
    });
    // Some tests buy thousands of times, and the recorder would keep the calls of all these
    // purchases. A test that checks the calls has to use BuyProduct directly.
    game.callbackRecorder.calls.clear();
    return tiers;
  }

  GameFixture game;
  UserShopData& shop = UserDataManager::UserShopData;
};

// The number of single rolls, not of purchases: a tenfold purchase makes ten of them, so it must
// stay divisible by 10. With this count, an expected rate of 50 % may be missed by 0.64 points,
// and one of 0 % by 0.01 points, which are 10 rolls.
constexpr int rollCount = 100000;

// Returns the allowed difference to the expected percentage: four standard deviations for `rollCount` rolls.
double GetTolerance(double percent) { return 4 * std::sqrt(percent * (100 - percent) / rollCount) + 0.01; }

TEST_F(Purchases, RollTheTiersWithTheirDropRates) {
  // Without these rows, no roll is raised to a guaranteed tier, which would push the counts above
  // the plain drop rates. The table is initialized again because its rows have changed.
  const std::vector<TablePitySystem> pities = std::exchange(Table().PitySystem, {});
  Table().Initialize();
  for (const auto& [id, ticket, recruit] : {std::tuple("Hero_Silver_03", HeroTicket_Silver, Hero_Silver),
                                            {"Hero_Gold_03", HeroTicket_Gold, Hero_Gold},
                                            {"Relic_Silver_03", RelicTicket_Silver, Relic_Silver},
                                            {"Relic_Gold_03", RelicTicket_Gold, Relic_Gold}}) {
    // One ticket for each roll. The 10000 tenfold purchases below must use up exactly this amount,
    // so the check for 0 afterwards also shows that none of them failed or cost too much.
    SetAmount(ticket, rollCount);
    std::map<Tier, int> tierCounts;
    for (int i = 0; i < rollCount / 10; ++i) {
      for (const Tier tier : Buy(id)) ++tierCounts[tier];
      // Empties the relic collection after the first purchase and then after every 100th, so that
      // it doesn't grow over all 100000 rolls.
      if (i % 100 == 0) UserDataManager::UserRelicData = {};
    }
    EXPECT_EQ(GetAmount(ticket), 0);
    // Goes through all tiers instead of the counted ones. A tier that was never rolled gets the
    // count 0 here and is still compared with its rate.
    for (const Tier tier : enumValues<Tier>) {
      const double expectedRate = Table().GetTableGotchaRatio(recruit)->GetRatio(tier);
      EXPECT_NEAR(100. * tierCounts[tier] / rollCount, expectedRate, GetTolerance(expectedRate))
          << id << " " << Name(tier);
    }
  }
}

// Follows the rolls over many purchases and counts how many in a row stay below the guaranteed
// tier. Every third purchase is tenfold and the others are single, so the guarantee has to work
// across purchases and also in the middle of one.
TEST_F(Purchases, GuaranteeAGoodTierInTime) {
  // More than enough: 1000 tenfold and 2000 single purchases make 12000 rolls for each recruit.
  SetAmount(HeroTicket_Gold, rollCount);
  SetAmount(RelicTicket_Silver, rollCount);
  for (const auto& [recruit, single, tenfold] :
       {std::tuple(Hero_Gold, "Hero_Gold_02", "Hero_Gold_03"), {Relic_Silver, "Relic_Silver_02", "Relic_Silver_03"}}) {
    const TablePitySystem& pity = *Table().GetTablePitySystem(recruit);
    int rollsWithoutGoodTier = 0, maxRollsWithoutGoodTier = 0;
    for (int i = 0; i < 3000; ++i) {
      for (const Tier tier : Buy(i % 3 ? single : tenfold)) {
        // A good tier restarts the count even if it was rolled by luck before the guarantee was
        // due.
        rollsWithoutGoodTier = tier >= pity.PityTier ? 0 : rollsWithoutGoodTier + 1;
        maxRollsWithoutGoodTier = std::max(maxRollsWithoutGoodTier, rollsWithoutGoodTier);
      }
      // Compares the saved count after each purchase. It stops at the first difference, because
      // all later counts would probably be wrong as well.
      ASSERT_EQ(shop.GetGotchaCount(recruit), rollsWithoutGoodTier);
    }
    // The equality checks both sides. A larger value means that the guarantee came too late, a
    // smaller one that it came too early. With a PityCount of 10, for example, 9 bad rolls in a
    // row must occur, but never 10.
    EXPECT_EQ(maxRollsWithoutGoodTier, pity.PityCount - 1);
  }
}

TEST_F(Purchases, CountEarlierRollsForTheGuaranteedTier) {
  struct Case {
    const char* ratio;  // the only tier that is rolled
    int limit, previousRolls;
    int guaranteedRoll, finalCount;  // the number of the roll with a good tier, or 0; and the count after all rolls
  };
  // With limit 10 and 3 earlier rolls, six bad rolls raise the count to 9, the seventh is
  // guaranteed and resets it, and three more leave 3. With limit 100 and 95 earlier rolls, the
  // first of the ten rolls is expected to be the good one, not the fifth, which leaves 9. With 20
  // earlier rolls the limit is out of reach, and the count just grows to 30.
  for (const Case& c :
       {Case{"Tier_Normal", 10, 3, 7, 3}, Case{"Tier_Normal", 100, 95, 1, 9}, Case{"Tier_Normal", 100, 20, 0, 30},
        // In the last case, the 60 rolls were made while the limit was still 100.
        Case{"Tier_Legend", 10, 9, 1, 0}, Case{"Tier_Legend", 10, 60, 1, 0}}) {
    // Doubled braces are literal ones for fmt::format; only the single pairs are filled with the
    // tier and the limit. ShopPriceData isn't named, so Hero_Gold_03 keeps its loaded row.
    game.FillTable<Table_Shop>(fmt::format(
        R"({{"GotchaRatio": [{{"RewardType": "Hero_Gold", "{}": 1}}],
             "PitySystem": [{{"RewardType": "Hero_Gold", "PityCount": {}, "PityTier": "Epic"}}]}})",
        c.ratio, c.limit));
    SetAmount(HeroTicket_Gold, 10);
    // The count is left over from the previous case, and AddGotchaCount only adds to it.
    shop.ResetGotchaCount(Hero_Gold);
    shop.AddGotchaCount(Hero_Gold, c.previousRolls);
    const std::vector<Tier> tiers = Buy("Hero_Gold_03");
    const auto good = std::ranges::find_if(tiers, [](Tier tier) { return tier >= Tier::Epic; });
    // Turns the position into a number that starts at 1, so that 0 is free for "no good tier".
    EXPECT_EQ(good == tiers.end() ? 0 : good - tiers.begin() + 1, c.guaranteedRoll) << c.limit;
    EXPECT_EQ(shop.GetGotchaCount(Hero_Gold), c.finalCount) << c.limit;
    // The conversion to a string_view compares the characters; two plain pointers would be
    // compared by their addresses.
    if (c.ratio == std::string_view("Tier_Legend")) {
      // The guaranteed tier is a minimum. A roll that is already Legend must not be lowered to
      // Epic.
      EXPECT_THAT(tiers, Each(Tier::Legend)) << c.previousRolls;
    }
  }
}

TEST_F(Purchases, ReportNewHeroesAndSoulStones) {
  // Leaves only two heroes to be recruited. Their rows have no tier, so both have the default one,
  // which has to be the tier that the next table always rolls.
  game.FillTable<Table_Character>(R"({"CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Monk"}]})");
  game.FillTable<Table_Shop>(R"({"GotchaRatio": [{"RewardType": "Hero_Silver", "Tier_Normal": 1}], "PitySystem": []})");
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.AddHero(Knight, 1);
  // With this awakening the Knight is complete, so another Knight gives a soul stone instead of a
  // card.
  heroes.HeroCardAwakeDictionary[Knight] = 4;
  SetAmount(HeroTicket_Silver, 10);
  Purchase purchase;
  // Buys directly, because the calls are checked below and Buy would clear them. The result is
  // copied, since it is needed after the callback. The purchase must succeed, as a failed one
  // passes no result.
  BuyProduct("Hero_Silver_03", [&](const Purchase* result) { purchase = *result; });
  EXPECT_THAT(purchase.newHeroes, ElementsAre(Monk));
  // The rolls are random, so the other numbers are derived from this one. With 4 Knights, there
  // must be 4 soul stones and 6 cards of the Monk. The Monk is listed as new only once, however
  // often he was recruited.
  const int knights = int(std::ranges::count(purchase.heroes, Knight));
  EXPECT_EQ(purchase.soulStones.size(), knights);
  EXPECT_EQ(GetAmount(HeroSoulStone_Normal), knights);
  EXPECT_EQ(heroes.GetHeroCardCount(Monk), 10 - knights);
  EXPECT_THAT(game.callbackRecorder.calls, Contains("OpenPopup(UIPopup_HeroRecruitResult)"));

  // In the tutorials, the result is fixed and the first recruit is free. They don't change the count for the guaranteed
  // tier.
  const int previousCount = shop.GetGotchaCount(Hero_Silver);
  Session::Current().CurrentTutorial = TutorialType::Tutorial_RecruitHero;
  // The Hero_Silver row from above rolls only Normal, so a Rare hero shows that the tutorial
  // ignores the drop rates. All tickets have been spent before, so the success also shows that
  // this recruit is free.
  game.FillTable<Table_Character>(R"({"CharacterData": [{"CharacterType": "ElectricalScientist", "Tier": "Rare"}]})");
  EXPECT_THAT(Buy("Hero_Silver_02"), ElementsAre(Tier::Rare));
  EXPECT_EQ(shop.GetGotchaCount(Hero_Silver), previousCount);
  Session::Current().CurrentTutorial = TutorialType::Tutorial_CollectRelic;
  SetAmount(RelicTicket_Silver, 1);
  EXPECT_THAT(Buy("Relic_Silver_02"), ElementsAre(Tier::Normal));
  EXPECT_EQ(UserDataManager::UserRelicData.UserRelicInfoDictionary.size(), 1);
  // The tutorial is part of the session and not of this fixture, so it is reset before the test
  // ends.
  Session::Current().CurrentTutorial = TutorialType::None;
}

TEST_F(Purchases, CostNothingIfTheyFail) {
  bool isBought = false;  // also set by adverts that end after BuyProduct has returned
  // Returns whether the purchase had succeeded by the time BuyProduct returned. For an advert that
  // is still running this is false, and the callback sets `isBought` later, which is why the
  // variable belongs to the test and not to this lambda.
  const auto buy = [&](const std::string& id) {
    isBought = false;
    BuyProduct(id, [&](const Purchase* purchase) { isBought = purchase; });
    return isBought;
  };
  // A single ticket is enough for the three attempts: the offline one must leave it, the second
  // spends it, and the third fails because none is left.
  SetAmount(HeroTicket_Gold, 1);
  Network::isConnected = false;
  EXPECT_FALSE(buy("Hero_Gold_02"));
  EXPECT_EQ(GetAmount(HeroTicket_Gold), 1);
  Network::isConnected = true;
  EXPECT_TRUE(buy("Hero_Gold_02"));
  EXPECT_FALSE(buy("Hero_Gold_02"));
  EXPECT_FALSE(buy("Nothing"));

  // The bonus is listed separately, and both amounts are granted.
  game.FillTable<Table_Shop>(R"({"ShopPriceData": [
    {"ShopID": "Sale", "Discount": 20, "PriceType": "Gem", "PriceValue": "5", "RewardType": "Gold", "RewardValue": "1000"},
    {"ShopID": "Video", "PriceType": "Ad", "PriceValue": "600", "RewardType": "Hero_Silver", "RewardValue": "1"},
    {"ShopID": "Daily", "PriceType": "Ad", "PriceValue": "86400", "RewardType": "Gem", "RewardValue": "20"},
    {"ShopID": "Often", "PriceType": "Ad", "Cooltime": 600, "RewardType": "Gem", "RewardValue": "20"},
    {"ShopID": "Card", "PriceType": "Gold", "PriceValue": "1", "RewardType": "Hero_Card_Epic", "RewardValue": "12001"}]})");
  // Exactly the price. The Discount of 20 doesn't lower it: all 5 gems are spent, and instead the
  // 1000 gold are listed as 800 and a bonus of 20 %, which is 200.
  SetAmount(Gem, 5);
  const BigInteger previousGold = GetAmount(Gold);
  BuyProduct("Sale",
             [&](const Purchase* purchase) { EXPECT_THAT(*purchase->rewards.Find(Gold), ElementsAre(800, 200)); });
  EXPECT_EQ(GetAmount(Gold) - previousGold, 1000);
  EXPECT_EQ(GetAmount(Gem), 0);

  // A product that is paid with an advert is granted once, after the advert.
  EXPECT_FALSE(buy("Daily"));
  // A second tap while the advert is still running must not lead to a second reward, so there are
  // 20 gems afterwards and not 40.
  EXPECT_FALSE(buy("Daily"));
  EXPECT_EQ(GetAmount(Gem), 0);
  game.world->PlayFor(2);
  EXPECT_EQ(GetAmount(Gem), 20);
  // A waiting time of a whole day ends at the change of the date and not 24 hours after the
  // purchase.
  EXPECT_EQ(GetOfferCooldown("Daily"), TimeManager::GetTimeUntilNextDay(false));
  // Simulates an advert that the player closes too early. It must neither grant the recruit nor
  // start the cooldown, so the product can be tried again at once.
  game.world->Root().GetAllInTree<AdsManager>()[0]->isBuiltInAdvertWatched = false;
  buy("Video");
  game.world->PlayFor(2);
  EXPECT_EQ(GetOfferCooldown("Video"), 0);
  game.world->Root().GetAllInTree<AdsManager>()[0]->isBuiltInAdvertWatched = true;
  buy("Video");
  // Just long enough for the advert to end, so that the cooldown is read before a second of it has
  // passed.
  game.world->PlayFor(1.01);
  EXPECT_EQ(GetOfferCooldown("Video"), 600);
  // This attempt falls into the cooldown and must not restart it: two seconds later, 598 of the
  // 600 seconds are left.
  buy("Video");
  game.world->PlayFor(2);
  EXPECT_EQ(GetOfferCooldown("Video"), 598);
  // This row gives its waiting time as Cooltime instead of PriceValue, with the same effect.
  buy("Often");
  game.world->PlayFor(1.01);
  EXPECT_EQ(GetOfferCooldown("Often"), 600);

  // The reward's value is the number of the hero whose card is sold.
  EXPECT_TRUE(buy("Card"));
  EXPECT_TRUE(UserDataManager::UserHeroData.HeroCardLevelDictionary.contains(CharacterType(12001)));
}

// A new product only needs a row in the table. If its reward can't be granted, it can't be bought.
TEST_F(Purchases, AcceptAllProductsThatCanBeGranted) {
  struct Product {
    CurrencyType rewardType;
    const char* amount;
    bool canBeBought = true;
    const char* price = "Crystal";
  };
  // Needed for the rows with the price InApp.
  game.world->Root().Add<InAppManager>();
  // The rows marked false have a reward that can't be granted, or an empty amount. The last one
  // would be paid with real money, so it must be refused before the payment.
  for (const auto& [rewardType, amount, canBeBought, price] : {Product{DungeonTicket_Gold, "3"},
                                                               {DungeonTicket_Rift, "3", true, "InApp"},
                                                               {RelicTicket_Gold, "2"},
                                                               {HeroStone_Fire, "40"},
                                                               {HeroSoulStone_Epic, "1"},
                                                               {Ingd_2001, "100"},
                                                               {GoldPouch, "1", false},
                                                               {ProfileFrame, "3", false},
                                                               {Recipe_End, "1", false},
                                                               {Free, "1", false},
                                                               {Hero_Card_Count, "5", false},
                                                               {Gold, "", false},
                                                               {Ad, "1", false, "InApp"}}) {
    SCOPED_TRACE(Name(rewardType));
    // ShopKeyData links the product to InAppProduct::test, the key for the check of in-app
    // purchases at the end of the loop.
    game.FillTable<Table_Shop>(fmt::format(
        R"({{"ShopKeyData": [{{"Key": "test", "ShopID": "New"}}], "ShopPriceData": [{{"ShopID": "New", "PriceType": "{}",
             "PriceValue": "15", "RewardType": "{}", "RewardValue": "{}"}}]}})",
        price, Name(rewardType), amount));
    SetAmount(Crystal, 15);
    // The player may already own some of the reward, so only the difference is compared.
    const BigInteger previousAmount = GetAmount(rewardType);
    BuyProduct("New");
    EXPECT_EQ(GetAmount(rewardType) - previousAmount, canBeBought ? std::atoi(amount) : 0);
    // Crystals are spent only if they are the price and the reward was granted. A refused product
    // and an in-app purchase both leave all 15.
    EXPECT_EQ(GetAmount(Crystal), canBeBought && price == std::string_view("Crystal") ? 0 : 15);
    // Even the in-app purchase that succeeds isn't noted as an owned product.
    EXPECT_FALSE(shop.IsInAppPurchase(InAppProduct::test));
  }
}

// All products with a Cooltime have this cooldown. Free products have one even if their row has none.
TEST_F(Purchases, ArePossibleAgainAfterTheirCooldown) {
  struct Case {
    const char* price;
    int cooldown;
  };
  game.LoadComplete();
  // Each text continues the row after its PriceType, so it can add a PriceValue or a Cooltime. A
  // PriceValue has no influence on a free product, and without a Cooltime a free product waits a
  // day, while one for gems can be bought again at once.
  for (const auto& [price, cooldown] : {Case{R"("Free", "Cooltime": 600)", 600},
                                        {R"("Free", "PriceValue": "5", "Cooltime": 600)", 600},
                                        {R"("Free")", TimeManager::Day},
                                        {R"("Gem", "PriceValue": "5", "Cooltime": 172800)", 2 * TimeManager::Day},
                                        {R"("Gem", "PriceValue": "5")", 0}}) {
    SCOPED_TRACE(price);
    game.FillTable<Table_Shop>(
        R"({"ShopPriceData": [{"ShopID": "New", "RewardType": "Crystal", "RewardValue": "1", "PriceType": )" +
        std::string(price) + "}]}");
    SetAmount(Crystal, 0);
    SetAmount(Gem, 100);
    // The second tap comes without any time in between, so it succeeds only if there is no
    // cooldown.
    for (int tap = 0; tap < 2; ++tap) BuyProduct("New");
    EXPECT_EQ(GetAmount(Crystal), cooldown > 0 ? 1 : 2);
    EXPECT_EQ(GetOfferCooldown("New"), cooldown);
    // Moves the clock to the end of the cooldown and lets the game run on, after which one more
    // purchase must succeed.
    game.now += cooldown;
    game.world->PlayFor(2);
    BuyProduct("New");
    EXPECT_EQ(GetAmount(Crystal), cooldown > 0 ? 2 : 3);
    // All cases use the same ShopID. The cooldown of the last purchase would otherwise block the
    // first one of the next case.
    UserDataManager::RemoveShopRefillTime("New");
  }
}

TEST_F(Purchases, WithAdvertsCantBeRepeatedByChangingTheClock) {
  game.LoadComplete();
  SetAmount(Gem, 0);
  struct DateChange {
    // The expected total numbers of purchases. Gems can be bought once a day, and recruits once in two days.
    int days, gemPurchases, recruits;
  };
  const BigInteger gems = Table().GetTableShopPriceData("Gem_01")->Reward;
  int recruitCount = 0;
  // The days are added up, so the clock shows day 0, 2, 0, 2, 0, 1 and 3. Going back and forth
  // between 0 and 2 gives nothing more after the first visit of day 2. After the last return to
  // day 0, one day is enough for the gems, but the recruit is possible again only in the last
  // step.
  for (const auto& [days, gemPurchases, recruits] :
       {DateChange{0, 1, 1}, {2, 2, 2}, {-2, 2, 2}, {2, 2, 2}, {-2, 2, 2}, {1, 3, 2}, {2, 4, 3}}) {
    game.now += double(days) * TimeManager::Day;
    // The pauses let the game notice the new time and let each advert end before the next purchase
    // begins.
    game.world->PlayFor(2.1);
    BuyProduct("Gem_01", {});
    game.world->PlayFor(2.1);
    BuyProduct("Hero_Gold_01", [&](const Purchase* purchase) { recruitCount += purchase != nullptr; });
    game.world->PlayFor(2.1);
    EXPECT_EQ(GetAmount(Gem), gems * gemPurchases) << days;
    EXPECT_EQ(recruitCount, recruits) << days;
    game.callbackRecorder.calls.clear();
  }
}

// ---- special recruits ----

TEST_F(Purchases, RollSpecialRecruitsWithTheirDropRates) {
  for (const int level : {1, 20}) {  // first the tiers on new boards, then the heroes that are recruited
    shop.SpecialRecruitLevel = level;
    std::map<Tier, int> tierCounts;
    for (int i = 0; i < rollCount; ++i) {
      // A board has the offers 1 to 3, so a new one is made for every third roll and each offer is
      // counted once.
      if (i % 3 == 0) shop.RerollSpecialRecruit(), game.callbackRecorder.calls.clear();
      ++tierCounts[GetTier(shop.GetHeroSpecialRecruitData(i % 3 + 1)->CharacterType)];
    }
    for (const Tier tier : enumValues<Tier>) {
      const double expectedRate = Table().GetTableGotchaRatio_Special(level)->GetTierRatio(tier);
      EXPECT_NEAR(100. * tierCounts[tier] / rollCount, expectedRate, GetTolerance(expectedRate))
          << level << " " << Name(tier);
    }
  }

  // Three times the need. At the end two thirds must be left, so each recruit has cost exactly one
  // ticket.
  SetAmount(HeroTicket_Crystal, rollCount * 3);
  auto& board = shop.HeroSpecialRecruitDataDictionary;
  board = {{1, {Knight, 4}}, {2, {Archer, 4}}, {3, {Rose, 1}}};  // two heroes of the same tier share its drop rate
  const OrderedMap<int, float> dropRates = GetSpecialRecruitDropRates(1);
  const TableGotchaRatio& ratio = *Table().GetTableGotchaRatio(Hero_Special);
  ASSERT_EQ(GetTier(Knight), GetTier(Archer));
  // Only the tiers on the board share the 100 %. With ratios of 70 for Normal and 1 for Legend,
  // for example, offer 3 would get 100 / 71 = 1.41 %, and the Knight and the Archer would share
  // the rest.
  EXPECT_NEAR(*dropRates.Find(3), 100 * ratio.Tier_Legend / (ratio.Tier_Normal + ratio.Tier_Legend), 0.001);
  std::map<int, int> recruitCounts;
  for (int i = 0; i < rollCount; ++i) {
    ++recruitCounts[RecruitSpecial(1)->offerNo];
    // Puts the recruited hero back. Otherwise the next roll would have fewer offers and other
    // rates, and a board allows only two recruits.
    for (const int no : {1, 2, 3}) board[no].IsRecruit = false;
    game.callbackRecorder.calls.clear();
  }
  for (const auto& [no, percent] : dropRates)
    EXPECT_NEAR(100. * recruitCounts[no] / rollCount, percent, GetTolerance(percent)) << no;
  EXPECT_EQ(GetAmount(HeroTicket_Crystal), rollCount * 2);
}

TEST_F(Purchases, AllowTwoSpecialRecruitsFromEachBoard) {
  // Enough for two recruits with 3 cards' worth of tickets: the first costs 3, the second twice as
  // much, which is 6. The gems pay for exactly one new board.
  SetAmount(HeroTicket_Crystal, 9);
  SetAmount(Gem, Table().GetTableShopPriceData("Hero_Special_Retry")->Price.ToInt());
  ASSERT_TRUE(RerollSpecialRecruit());  // the first board is free
  auto& board = shop.HeroSpecialRecruitDataDictionary;
  const std::optional<SpecialRecruitResult> firstResult = RecruitSpecial(3);
  ASSERT_TRUE(firstResult);
  EXPECT_EQ(firstResult->cards, 3 * board[firstResult->offerNo].Count);
  EXPECT_EQ(GetAmount(HeroTicket_Crystal), 6);
  // A recruited offer leaves the board, so it has no drop rate any more and can't be recruited
  // twice.
  EXPECT_FALSE(GetSpecialRecruitDropRates(1).contains(firstResult->offerNo));
  EXPECT_NE(RecruitSpecial(3)->offerNo, firstResult->offerNo);  // costs twice as much
  EXPECT_EQ(GetAmount(HeroTicket_Crystal), 0);
  // The count equals the 3 and 6 tickets that were spent, not the number of recruits.
  EXPECT_EQ(shop.SpecialRecruitPityCount, 9);
  EXPECT_FALSE(RecruitSpecial(1));
  EXPECT_TRUE(IsSpecialRerollFree());
  EXPECT_TRUE(RerollSpecialRecruit());

  EXPECT_FALSE(RecruitSpecial(1));  // no tickets left
  // The failed attempt doesn't count as a recruit. The board is therefore unused, and replacing it
  // costs gems, while the one before was free after its two recruits.
  EXPECT_EQ(GetUsedSpecialRecruitCount(), 0);
  EXPECT_FALSE(IsSpecialRerollFree());
  EXPECT_TRUE(RerollSpecialRecruit());
  EXPECT_EQ(GetAmount(Gem), 0);
  EXPECT_FALSE(RerollSpecialRecruit());
  // Once the waiting time is over, a new board is free again, although no gems are left.
  game.world->PlayFor(GameConfigManager::Instance()->SpecialRecruit_Time + 1);
  EXPECT_TRUE(RerollSpecialRecruit());

  // Each row has its own drop rates. If the price is paid in gold, it rises with each recruit up to the last row of the
  // table. The recruit of the tutorial is free.
  game.FillTable<Table_Shop>(
      R"({"ShopPriceData": [{"ShopID": "Hero_Special_01_02", "PriceType": "Gold", "RewardType": "Hero_Special"},
                       {"ShopID": "Hero_Special_01_03", "PriceType": "Gold", "RewardType": "Hero_Special2"}],
    "GotchaRatio": [{"RewardType": "Hero_Special", "Tier_Normal": 1}, {"RewardType": "Hero_Special2", "Tier_Epic": 1}],
    "GotchaSpecialGold": [{"Cost": "10"}, {"Count": 1, "Cost": "30"}]})");
  std::vector<int> prices;
  // The first row has no Count and so applies to 0 earlier recruits: 2 * 10 = 20. After one
  // recruit the price is 2 * 30 = 60, and 7 recruits still use the last row.
  for (const int previousRecruits : {0, 1, 7}) {
    shop.SpecialRecruitGoldCount = previousRecruits;
    prices.push_back(GetSpecialRecruitPrice(2)->amount.ToInt());
  }
  Session::Current().CurrentTutorial = TutorialType::Tutorial_RecruitHero_Special;
  prices.push_back(GetSpecialRecruitPrice(2)->amount.ToInt());
  Session::Current().CurrentTutorial = TutorialType::None;
  EXPECT_THAT(prices, ElementsAre(20, 60, 60, 0));
  // The row for 2 tickets rolls only Normal and the one for 3 only Epic, so each leaves a single
  // hero of this board with 100 %.
  board = {{1, {Knight, 4}}, {2, {Monk, 4}}};
  EXPECT_EQ(*GetSpecialRecruitDropRates(2).Find(1), 100);
  EXPECT_EQ(*GetSpecialRecruitDropRates(3).Find(2), 100);
  SetAmount(Gold, 1000);
  EXPECT_EQ(RecruitSpecial(3)->offerNo, 2);
}

// ---- exchanges ----

TEST_F(Purchases, ExchangeCurrenciesAtFixedRates) {
  game.FillTable<Table_Shop>(R"({"ExchangeShopData": [
    {"Page": 1, "No": 1, "PriceType": "Gem", "PriceValue": 80, "RewardType01": "Hero_Card_Epic", "RewardValue01": 1},
    {"Page": 2, "No": 1, "PriceType": "HeroSoulStone_Epic", "PriceValue": 12, "RewardType01": "HeroPiece_Legend",
     "RewardValue01": 1, "RewardType02": "Hero_Card_Epic", "RewardValue02": 2},
    {"Page": 3, "No": 1, "PriceType": "HeroSoulStone_Normal", "PriceValue": 10, "RewardType01": "HeroSoulStone_Rare",
     "RewardValue01": 3}]})");
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // Enough for one hero at 80 gems. The remaining 20 then make the next exchange fail.
  SetAmount(Gem, 100);
  // Only one hero is bought, because page 1 ignores the count.
  const std::optional<ExchangeResult> randomHero = Exchange(1, 1, 5);
  ASSERT_TRUE(randomHero);
  EXPECT_EQ(GetTier(randomHero->hero), Tier::Epic);
  EXPECT_TRUE(randomHero->isNew);
  EXPECT_EQ(heroes.GetHeroCardCount(randomHero->hero), 1);
  EXPECT_EQ(GetAmount(Gem), 20);
  EXPECT_FALSE(Exchange(1, 1));

  SetAmount(HeroSoulStone_Epic, 50);
  // 50 / 12 is rounded down to whole exchanges. Three of them for a chosen hero cost 36 and one
  // for the first reward costs 12, so 2 stones remain at the end.
  EXPECT_EQ(GetAffordableExchangeCount(2, 1), 4);
  const std::vector<CharacterType> availableHeroes = GetExchangeHeroesNotFullyAwake(2, 1);
  const CharacterType hero = availableHeroes[0], maxedHero = availableHeroes[1];
  heroes.AddHero(maxedHero, 1);
  heroes.HeroCardAwakeDictionary[maxedHero] = 4;
  EXPECT_THAT(GetExchangeHeroesNotFullyAwake(2, 1), testing::Not(Contains(maxedHero)));
  // One hero is fully awake and the other isn't Epic. Both are refused without taking any stones,
  // as the final amount shows.
  for (const CharacterType unavailableHero : {maxedHero, Knight}) EXPECT_FALSE(Exchange(2, 1, 1, unavailableHero));
  const int previousCards = heroes.GetHeroCardCount(hero);
  EXPECT_EQ(Exchange(2, 1, 3, hero)->amount, 6);
  EXPECT_EQ(heroes.GetHeroCardCount(hero), previousCards + 6);
  // Without a hero, the first reward of the row is granted instead of the cards.
  EXPECT_EQ(Exchange(2, 1)->currency, HeroPiece_Legend);
  EXPECT_EQ(GetAmount(HeroSoulStone_Epic), 2);

  // One stone too few for three exchanges. The failed attempt must not fall back to a smaller
  // number, so two are then requested explicitly: they cost 20 and grant 2 * 3 stones.
  SetAmount(HeroSoulStone_Normal, 29);
  EXPECT_FALSE(Exchange(3, 1, 3));
  EXPECT_EQ(Exchange(3, 1, 2)->amount, 6);
  EXPECT_EQ(GetAmount(HeroSoulStone_Rare), 6);
  EXPECT_EQ(GetAmount(HeroSoulStone_Normal), 9);
}
}  // namespace

// What the shop sells: prices, chances and guarantees are what the player reads, and nothing is paid in vain.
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
#include "shop/audition.h"
#include "shop/exchange.h"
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
Tier TierOf(CharacterType hero) { return Table_Character::Instance()->GetCharacterData(hero)->Tier; }

class Purchases : public testing::Test {
 protected:
  Purchases() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
    game.hooks.calls.clear();
  }
  ~Purchases() { Network::isConnected = true; }

  static Table_Shop& Table() { return *Table_Shop::Instance(); }
  static BigInteger Amount(CurrencyType type) { return Owned().GetRealCurrency(type); }
  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  static void SetAmount(CurrencyType type, int amount) {
    Owned().ResetCurrency(type);
    Owned().AddCurrency(type, amount);
  }
  std::vector<Tier> Buy(const std::string& shopID) {
    std::vector<Tier> tiers;
    BuyProduct(shopID, [&](const Purchase* won) {
      if (!won) return;
      for (const CharacterType hero : won->heroes) tiers.push_back(TierOf(hero));
      if (won->rewards.contains(Relic))
        for (const BigInteger& id : *won->rewards.Find(Relic)) tiers.push_back(Table_Relic::ConvertTier(id.ToInt()));
    });
    game.hooks.calls.clear();
    return tiers;
  }

  Game game;
  UserShopData& shop = UserDataManager::UserShopData;
};

constexpr int many = 100000;

// Four standard deviations of what `many` draws may miss, in percent.
double Tolerance(double percent) { return 4 * std::sqrt(percent * (100 - percent) / many) + 0.01; }

TEST_F(Purchases, DrawsMatchTheShownChances) {
  const std::vector<TablePitySystem> pities = std::exchange(Table().PitySystem, {});
  Table().Initialize();
  for (const auto& [id, ticket, recruit] : {std::tuple("Hero_Silver_03", HeroTicket_Silver, Hero_Silver),
                                            {"Hero_Gold_03", HeroTicket_Gold, Hero_Gold},
                                            {"Relic_Silver_03", RelicTicket_Silver, Relic_Silver},
                                            {"Relic_Gold_03", RelicTicket_Gold, Relic_Gold}}) {
    SetAmount(ticket, many);
    std::map<Tier, int> drawn;
    for (int i = 0; i < many / 10; ++i) {
      for (const Tier tier : Buy(id)) ++drawn[tier];
      if (i % 100 == 0) UserDataManager::UserRelicData = {};
    }
    EXPECT_EQ(Amount(ticket), 0);
    for (const Tier tier : members<Tier>) {
      const double promised = Table().GetTableGotchaRatio(recruit)->GetRatio(tier);
      EXPECT_NEAR(100. * drawn[tier] / many, promised, Tolerance(promised)) << id << " " << Name(tier);
    }
  }
}

TEST_F(Purchases, AGoodOneIsNeverLate) {
  SetAmount(HeroTicket_Gold, many);
  SetAmount(RelicTicket_Silver, many);
  for (const auto& [recruit, one, ten] :
       {std::tuple(Hero_Gold, "Hero_Gold_02", "Hero_Gold_03"), {Relic_Silver, "Relic_Silver_02", "Relic_Silver_03"}}) {
    const TablePitySystem& pity = *Table().GetTablePitySystem(recruit);
    int without = 0, longest = 0;
    for (int i = 0; i < 3000; ++i) {
      for (const Tier tier : Buy(i % 3 ? one : ten)) {
        without = tier >= pity.PityTier ? 0 : without + 1;
        longest = std::max(longest, without);
      }
      ASSERT_EQ(shop.GetGotchaCount(recruit), without);
    }
    EXPECT_EQ(longest, pity.PityCount - 1);
  }
}

TEST_F(Purchases, GuaranteesCountWhatWasDrawnBefore) {
  struct Case {
    const char* ratio;  // the only tier that comes
    int limit, before;
    int good, after;  // the place of the good one, the count afterwards
  };
  for (const Case& c :
       {Case{"Tier_Normal", 10, 3, 7, 3}, Case{"Tier_Normal", 100, 95, 1, 9}, Case{"Tier_Normal", 100, 20, 0, 30},
        Case{"Tier_Legend", 10, 9, 1, 0}, Case{"Tier_Legend", 10, 60, 1, 0}}) {  // the last was due at 100 before
    game.Fill<Table_Shop>(fmt::format(
        R"({{"GotchaRatio": [{{"RewardType": "Hero_Gold", "{}": 1}}],
             "PitySystem": [{{"RewardType": "Hero_Gold", "PityCount": {}, "PityTier": "Epic"}}]}})",
        c.ratio, c.limit));
    SetAmount(HeroTicket_Gold, 10);
    shop.ResetGotchaCount(Hero_Gold);
    shop.AddGotchaCount(Hero_Gold, c.before);
    const std::vector<Tier> tiers = Buy("Hero_Gold_03");
    const auto good = std::ranges::find_if(tiers, [](Tier tier) { return tier >= Tier::Epic; });
    EXPECT_EQ(good == tiers.end() ? 0 : good - tiers.begin() + 1, c.good) << c.limit;
    EXPECT_EQ(shop.GetGotchaCount(Hero_Gold), c.after) << c.limit;
    if (c.ratio == std::string_view("Tier_Legend")) {
      EXPECT_THAT(tiers, Each(Tier::Legend)) << c.before;
    }
  }
}

TEST_F(Purchases, RecruitsTellWhatIsNew) {
  game.Fill<Table_Character>(R"({"CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Monk"}]})");
  game.Fill<Table_Shop>(R"({"GotchaRatio": [{"RewardType": "Hero_Silver", "Tier_Normal": 1}], "PitySystem": []})");
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.AddHero(Knight, 1);
  heroes.HeroCardAwakeDictionary[Knight] = 4;
  SetAmount(HeroTicket_Silver, 10);
  Purchase won;
  BuyProduct("Hero_Silver_03", [&](const Purchase* bought) { won = *bought; });
  EXPECT_THAT(won.newHeroes, ElementsAre(Monk));
  const int knights = int(std::ranges::count(won.heroes, Knight));
  EXPECT_EQ(won.soulStones.size(), knights);
  EXPECT_EQ(Amount(HeroSoulStone_Normal), knights);
  EXPECT_EQ(heroes.GetHeroCardCount(Monk), 10 - knights);
  EXPECT_THAT(game.hooks.calls, Contains("OpenPopup(UIPopup_HeroRecruitResult)"));

  // The first one is taught: always the same hero, free, and no luck is used up.
  const int counted = shop.GetGotchaCount(Hero_Silver);
  Session::Current().CurrentTutorial = TutorialType::Tutorial_RecruitHero;
  game.Fill<Table_Character>(R"({"CharacterData": [{"CharacterType": "ElectricalScientist", "Tier": "Rare"}]})");
  EXPECT_THAT(Buy("Hero_Silver_02"), ElementsAre(Tier::Rare));
  EXPECT_EQ(shop.GetGotchaCount(Hero_Silver), counted);
  Session::Current().CurrentTutorial = TutorialType::Tutorial_CollectRelic;
  SetAmount(RelicTicket_Silver, 1);
  EXPECT_THAT(Buy("Relic_Silver_02"), ElementsAre(Tier::Normal));
  EXPECT_EQ(UserDataManager::UserRelicData.UserRelicInfoDictionary.size(), 1);
  Session::Current().CurrentTutorial = TutorialType::None;
}

TEST_F(Purchases, NothingIsPaidInVain) {
  bool isBought = false;  // told again by whatever is still under way
  const auto buy = [&](const std::string& id) {
    isBought = false;
    BuyProduct(id, [&](const Purchase* won) { isBought = won; });
    return isBought;
  };
  SetAmount(HeroTicket_Gold, 1);
  Network::isConnected = false;
  EXPECT_FALSE(buy("Hero_Gold_02"));
  EXPECT_EQ(Amount(HeroTicket_Gold), 1);
  Network::isConnected = true;
  EXPECT_TRUE(buy("Hero_Gold_02"));
  EXPECT_FALSE(buy("Hero_Gold_02"));
  EXPECT_FALSE(buy("Nothing"));

  // A bonus is shown beside the rest, and both are granted.
  game.Fill<Table_Shop>(R"({"ShopPriceData": [
    {"ShopID": "Sale", "Discount": 20, "PriceType": "Gem", "PriceValue": "5", "RewardType": "Gold", "RewardValue": "1000"},
    {"ShopID": "Video", "PriceType": "Ad", "PriceValue": "600", "RewardType": "Hero_Silver", "RewardValue": "1"},
    {"ShopID": "Daily", "PriceType": "Ad", "PriceValue": "86400", "RewardType": "Gem", "RewardValue": "20"},
    {"ShopID": "Often", "PriceType": "Ad", "Cooltime": 600, "RewardType": "Gem", "RewardValue": "20"},
    {"ShopID": "Card", "PriceType": "Gold", "PriceValue": "1", "RewardType": "Hero_Card_Epic", "RewardValue": "12001"}]})");
  SetAmount(Gem, 5);
  const BigInteger gold = Amount(Gold);
  BuyProduct("Sale", [&](const Purchase* won) { EXPECT_THAT(*won->rewards.Find(Gold), ElementsAre(800, 200)); });
  EXPECT_EQ(Amount(Gold) - gold, 1000);
  EXPECT_EQ(Amount(Gem), 0);

  // An advert pays once, when it has been watched.
  EXPECT_FALSE(buy("Daily"));
  EXPECT_FALSE(buy("Daily"));
  EXPECT_EQ(Amount(Gem), 0);
  game.world->Step(2);
  EXPECT_EQ(Amount(Gem), 20);
  EXPECT_EQ(GetOfferCooldown("Daily"), TimeManager::GetTimeUntilNextDay(false));
  game.world->Root().All<AdsManager>()[0]->isWatched = false;
  buy("Video");
  game.world->Step(2);
  EXPECT_EQ(GetOfferCooldown("Video"), 0);
  game.world->Root().All<AdsManager>()[0]->isWatched = true;
  buy("Video");
  game.world->Step(1.01);
  EXPECT_EQ(GetOfferCooldown("Video"), 600);
  buy("Video");
  game.world->Step(2);
  EXPECT_EQ(GetOfferCooldown("Video"), 598);
  buy("Often");
  game.world->Step(1.01);
  EXPECT_EQ(GetOfferCooldown("Often"), 600);

  // Of a card the value says whose it is.
  EXPECT_TRUE(buy("Card"));
  EXPECT_TRUE(UserDataManager::UserHeroData.HeroCardLevelDictionary.contains(CharacterType(12001)));
}

// A row is all that a product needs. What nobody could own costs nothing, and gives nothing.
TEST_F(Purchases, WhateverCanBeGrantedCanBeSold) {
  struct Product {
    CurrencyType goods;
    const char* amount;
    bool isSold = true;
    const char* price = "Crystal";
  };
  game.world->Root().Add<InAppManager>();
  for (const auto& [goods, amount, isSold, price] : {Product{DungeonTicket_Gold, "3"},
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
    SCOPED_TRACE(Name(goods));
    game.Fill<Table_Shop>(fmt::format(
        R"({{"ShopKeyData": [{{"Key": "test", "ShopID": "New"}}], "ShopPriceData": [{{"ShopID": "New", "PriceType": "{}",
             "PriceValue": "15", "RewardType": "{}", "RewardValue": "{}"}}]}})",
        price, Name(goods), amount));
    SetAmount(Crystal, 15);
    const BigInteger before = Amount(goods);
    BuyProduct("New");
    EXPECT_EQ(Amount(goods) - before, isSold ? std::atoi(amount) : 0);
    EXPECT_EQ(Amount(Crystal), isSold && price == std::string_view("Crystal") ? 0 : 15);
    EXPECT_FALSE(shop.IsInAppPurchase(InAppProduct::test));
  }
}

// Whatever is paid for it, and whatever its row forgot: what costs nothing has to pause.
TEST_F(Purchases, AnOfferComesAgainAfterItsPause) {
  struct Case {
    const char* price;
    int pause;
  };
  game.LoadComplete();
  for (const auto& [price, pause] : {Case{R"("Free", "Cooltime": 600)", 600},
                                     {R"("Free", "PriceValue": "5", "Cooltime": 600)", 600},
                                     {R"("Free")", TimeManager::Day},
                                     {R"("Gem", "PriceValue": "5", "Cooltime": 172800)", 2 * TimeManager::Day},
                                     {R"("Gem", "PriceValue": "5")", 0}}) {
    SCOPED_TRACE(price);
    game.Fill<Table_Shop>(
        R"({"ShopPriceData": [{"ShopID": "New", "RewardType": "Crystal", "RewardValue": "1", "PriceType": )" +
        std::string(price) + "}]}");
    SetAmount(Crystal, 0);
    SetAmount(Gem, 100);
    for (int tap = 0; tap < 2; ++tap) BuyProduct("New");
    EXPECT_EQ(Amount(Crystal), pause > 0 ? 1 : 2);
    EXPECT_EQ(GetOfferCooldown("New"), pause);
    game.now += pause;
    game.world->Step(2);
    BuyProduct("New");
    EXPECT_EQ(Amount(Crystal), pause > 0 ? 2 : 3);
    UserDataManager::RemoveShopRefillTime("New");
  }
}

TEST_F(Purchases, NoTripOfTheClockBringsAnAdvertBack) {
  game.LoadComplete();
  SetAmount(Gem, 0);
  struct Move {
    int days, gifts, bells;  // gems of each day, and recruits that wait for two days
  };
  const BigInteger gems = Table().GetTableShopPriceData("Gem_01")->Reward;
  int bells = 0;
  for (const auto& [days, gifts, recruits] :
       {Move{0, 1, 1}, {2, 2, 2}, {-2, 2, 2}, {2, 2, 2}, {-2, 2, 2}, {1, 3, 2}, {2, 4, 3}}) {
    game.now += double(days) * TimeManager::Day;
    game.world->Step(2.1);
    BuyProduct("Gem_01", {});
    game.world->Step(2.1);
    BuyProduct("Hero_Gold_01", [&](const Purchase* won) { bells += won != nullptr; });
    game.world->Step(2.1);
    EXPECT_EQ(Amount(Gem), gems * gifts) << days;
    EXPECT_EQ(bells, recruits) << days;
    game.hooks.calls.clear();
  }
}

// ---- the audition ----

TEST_F(Purchases, AuditionsDrawByTheShownChances) {
  for (const int level : {1, 20}) {  // who comes, and then who is drawn
    shop.SpecialRecruitLevel = level;
    std::map<Tier, int> came;
    for (int i = 0; i < many; ++i) {
      if (i % 3 == 0) shop.RerollSpecialRecruit(), game.hooks.calls.clear();
      ++came[TierOf(shop.GetHeroSpecialRecruitData(i % 3 + 1)->CharacterType)];
    }
    for (const Tier tier : members<Tier>) {
      const double promised = Table().GetTableGotchaRatio_Special(level)->GetTierRatio(tier);
      EXPECT_NEAR(100. * came[tier] / many, promised, Tolerance(promised)) << level << " " << Name(tier);
    }
  }

  SetAmount(HeroTicket_Crystal, many * 3);
  auto& board = shop.HeroSpecialRecruitDataDictionary;
  board = {{1, {Knight, 4}}, {2, {Archer, 4}}, {3, {Rose, 1}}};  // two of a tier share its chance
  const OrderedMap<int, float> shown = GetSpecialRecruitDropRates(1);
  const TableGotchaRatio& ratio = *Table().GetTableGotchaRatio(Hero_Special);
  ASSERT_EQ(TierOf(Knight), TierOf(Archer));
  EXPECT_NEAR(*shown.Find(3), 100 * ratio.Tier_Legend / (ratio.Tier_Normal + ratio.Tier_Legend), 0.001);
  std::map<int, int> drawn;
  for (int i = 0; i < many; ++i) {
    ++drawn[RecruitSpecial(1)->no];
    for (const int no : {1, 2, 3}) board[no].IsRecruit = false;
    game.hooks.calls.clear();
  }
  for (const auto& [no, percent] : shown) EXPECT_NEAR(100. * drawn[no] / many, percent, Tolerance(percent)) << no;
  EXPECT_EQ(Amount(HeroTicket_Crystal), many * 2);
}

TEST_F(Purchases, AnAuditionTakesTwoOfThree) {
  SetAmount(HeroTicket_Crystal, 9);
  SetAmount(Gem, Table().GetTableShopPriceData("Hero_Special_Retry")->Price.ToInt());
  ASSERT_TRUE(RerollSpecialRecruit());  // the first board is free
  auto& board = shop.HeroSpecialRecruitDataDictionary;
  const std::optional<SpecialRecruitPick> first = RecruitSpecial(3);
  ASSERT_TRUE(first);
  EXPECT_EQ(first->cards, 3 * board[first->no].Count);
  EXPECT_EQ(Amount(HeroTicket_Crystal), 6);
  EXPECT_FALSE(GetSpecialRecruitDropRates(1).contains(first->no));
  EXPECT_NE(RecruitSpecial(3)->no, first->no);  // twice the price
  EXPECT_EQ(Amount(HeroTicket_Crystal), 0);
  EXPECT_EQ(shop.SpecialRecruitPityCount, 9);
  EXPECT_FALSE(RecruitSpecial(1));
  EXPECT_TRUE(IsSpecialRerollFree());
  EXPECT_TRUE(RerollSpecialRecruit());

  EXPECT_FALSE(RecruitSpecial(1));  // no tickets left
  EXPECT_EQ(CountSpecialRecruits(), 0);
  EXPECT_FALSE(IsSpecialRerollFree());
  EXPECT_TRUE(RerollSpecialRecruit());
  EXPECT_EQ(Amount(Gem), 0);
  EXPECT_FALSE(RerollSpecialRecruit());
  game.world->Step(GameConfigManager::Instance()->SpecialRecruit_Time + 1);
  EXPECT_TRUE(RerollSpecialRecruit());

  // Each row has its own chances. Money makes it dearer each time, up to the last row; the lesson's pick is free.
  game.Fill<Table_Shop>(
      R"({"ShopPriceData": [{"ShopID": "Hero_Special_01_02", "PriceType": "Gold", "RewardType": "Hero_Special"},
                       {"ShopID": "Hero_Special_01_03", "PriceType": "Gold", "RewardType": "Hero_Special2"}],
    "GotchaRatio": [{"RewardType": "Hero_Special", "Tier_Normal": 1}, {"RewardType": "Hero_Special2", "Tier_Epic": 1}],
    "GotchaSpecialGold": [{"Cost": "10"}, {"Count": 1, "Cost": "30"}]})");
  std::vector<int> prices;
  for (const int before : {0, 1, 7}) {
    shop.SpecialRecruitGoldCount = before;
    prices.push_back(GetSpecialRecruitPrice(2)->amount.ToInt());
  }
  Session::Current().CurrentTutorial = TutorialType::Tutorial_RecruitHero_Special;
  prices.push_back(GetSpecialRecruitPrice(2)->amount.ToInt());
  Session::Current().CurrentTutorial = TutorialType::None;
  EXPECT_THAT(prices, ElementsAre(20, 60, 60, 0));
  board = {{1, {Knight, 4}}, {2, {Monk, 4}}};
  EXPECT_EQ(*GetSpecialRecruitDropRates(2).Find(1), 100);
  EXPECT_EQ(*GetSpecialRecruitDropRates(3).Find(2), 100);
  SetAmount(Gold, 1000);
  EXPECT_EQ(RecruitSpecial(3)->no, 2);
}

// ---- the exchange ----

TEST_F(Purchases, SwapsAtFixedRates) {
  game.Fill<Table_Shop>(R"({"ExchangeShopData": [
    {"Page": 1, "No": 1, "PriceType": "Gem", "PriceValue": 80, "RewardType01": "Hero_Card_Epic", "RewardValue01": 1},
    {"Page": 2, "No": 1, "PriceType": "HeroSoulStone_Epic", "PriceValue": 12, "RewardType01": "HeroPiece_Legend",
     "RewardValue01": 1, "RewardType02": "Hero_Card_Epic", "RewardValue02": 2},
    {"Page": 3, "No": 1, "PriceType": "HeroSoulStone_Normal", "PriceValue": 10, "RewardType01": "HeroSoulStone_Rare",
     "RewardValue01": 3}]})");
  UserHeroData& heroes = UserDataManager::UserHeroData;
  SetAmount(Gem, 100);
  const std::optional<Exchanged> random = Exchange(1, 1, 5);  // one at a time
  ASSERT_TRUE(random);
  EXPECT_EQ(TierOf(random->hero), Tier::Epic);
  EXPECT_TRUE(random->isNew);
  EXPECT_EQ(heroes.GetHeroCardCount(random->hero), 1);
  EXPECT_EQ(Amount(Gem), 20);
  EXPECT_FALSE(Exchange(1, 1));

  SetAmount(HeroSoulStone_Epic, 50);
  EXPECT_EQ(CountExchanges(2, 1), 4);
  const std::vector<CharacterType> choice = GetExchangeHeroes(2, 1);
  const CharacterType hero = choice[0], full = choice[1];
  heroes.AddHero(full, 1);
  heroes.HeroCardAwakeDictionary[full] = 4;
  EXPECT_THAT(GetExchangeHeroes(2, 1), testing::Not(Contains(full)));
  for (const CharacterType wrong : {full, Knight}) EXPECT_FALSE(Exchange(2, 1, 1, wrong));
  const int before = heroes.GetHeroCardCount(hero);
  EXPECT_EQ(Exchange(2, 1, 3, hero)->amount, 6);
  EXPECT_EQ(heroes.GetHeroCardCount(hero), before + 6);
  EXPECT_EQ(Exchange(2, 1)->currency, HeroPiece_Legend);
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 2);

  SetAmount(HeroSoulStone_Normal, 29);
  EXPECT_FALSE(Exchange(3, 1, 3));
  EXPECT_EQ(Exchange(3, 1, 2)->amount, 6);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 6);
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 9);
}
}  // namespace

// Limits of purchases and upgrades that must hold even if a screen still offers them.
#include <gmock/gmock.h>

#include "foundation/ids/currency_kinds.h"
#include "platform/ads_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/hero_upgrade.h"
#include "shop/crystal_jar.h"
#include "shop/daily_shop.h"
#include "shop/exchange.h"
#include "tables/character.h"
#include "tables/table_data_manager.h"

using enum CurrencyType;

namespace {
struct Limits : testing::Test {
  // The order matters: the world is used only after the game has started, and the managers are
  // added to its root before a test begins.
  Limits() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
  }
  GameFixture game;
  UserResourceData& resourceData = UserDataManager::UserResourceData;
};

TEST_F(Limits, HoldHoweverOftenAFunctionIsCalled) {
  UserShopData& shop = UserDataManager::UserShopData;
  UserDataManager::SetLevel(100);
  UserDataManager::DailyReset();
  shop.SetActiveCrystalJar(true);
  // The player gets plenty of each currency that the cases pay with, so that a refusal comes from
  // a limit and not from a lack of money. The table decides what the exchange costs.
  for (const CurrencyType type :
       {Gold, Gem, Crystal, CrystalJar, Table_Shop::Instance()->GetTableExchangeData(2, 1)->PriceType})
    resourceData.AddCurrency(type, 100000000);

  struct Case {
    const char* name;
    std::function<void()> buy;
    int maxSuccesses;
  };
  // The cases share one game and run in this order: the jar's second step is tried while the first
  // is still open. The reset counts are copied when the list is built, before a purchase can lower
  // them.
  for (const Case& c : std::initializer_list<Case>{
           {"a daily offer", [] { BuyDailyOffer(2); }, 1},
           {"new daily offers for a currency", [] { PayAndReplaceDailyOffers(false); }, shop.ResetCount_Currency},
           {"new daily offers for an advert", [] { PayAndReplaceDailyOffers(true); }, shop.ResetCount_Ads},
           {"the crystal jar's second step before the first", [] { BuyCrystalJar(fullJarStep); }, 0},
           {"the crystal jar's first step", [] { BuyCrystalJar(halfJarStep); }, 1},
           {"a negative number of exchanges", [] { Exchange(2, 1, -1, CharacterType::None); }, 0},
           {"today's reward", [] { Claims::ClaimAttendance(1, {}); }, 1},
           {"tomorrow's reward", [] { Claims::ClaimAttendance(2, {}); }, 0}}) {
    int successes = 0;
    // Six attempts must be more than the limit, or they couldn't show that it holds. For the daily
    // offer, the first one changes the data and the other five don't, which gives 1.
    for (int i = 0; i < 6; ++i) {
      const std::string previousData = ToJson(resourceData) + ToJson(shop);
      c.buy();
      game.world->PlayFor(11);  // the duration of an advert
      // The functions' results are ignored. An attempt is a success if the saved data differs
      // after the wait, which also catches rewards that arrive late.
      successes += ToJson(resourceData) + ToJson(shop) != previousData;
    }
    EXPECT_EQ(successes, c.maxSuccesses) << c.name;
  }
}

TEST_F(Limits, PreventAHeroUpgradeWithoutGold) {
  constexpr auto knight = CharacterType::Knight;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.HeroCardLevelDictionary[knight] = 5;
  const CurrencyType stone = Function::GetStoneType(Table_Character::Instance()->GetCharacterData(knight)->Type);
  resourceData.AddCurrency(stone, 1000);
  resourceData.ResetCurrency(Gold);
  EXPECT_FALSE(UpgradeHero(knight));
  // A refused upgrade must not take the stones before it notices that the gold is missing.
  EXPECT_EQ(resourceData.GetCurrency(stone), 1000);
  // Gold is the only thing that changes between the two attempts, so its lack was the reason for
  // the refusal.
  resourceData.AddCurrency(Gold, 100000000);
  EXPECT_TRUE(UpgradeHero(knight));
  EXPECT_EQ(heroes.GetHeroCardLevel(knight), 6);
}
}  // namespace

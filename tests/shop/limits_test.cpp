// What can't be had, whatever a screen still shows.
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
  Limits() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
  }
  Game game;
  UserResourceData& owned = UserDataManager::UserResourceData;
};

TEST_F(Limits, HoldHoweverOftenOneAsks) {
  UserShopData& shop = UserDataManager::UserShopData;
  UserDataManager::SetLevel(100);
  UserDataManager::DailyReset();
  shop.SetActiveCrystalJar(true);
  for (const CurrencyType type :
       {Gold, Gem, Crystal, CrystalJar, Table_Shop::Instance()->GetTableExchangeData(2, 1)->PriceType})
    owned.AddCurrency(type, 100000000);

  struct Case {
    const char* what;
    std::function<void()> ask;
    int times;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"a daily offer", [] { BuyDailyOffer(2); }, 1},
           {"other daily offers for money", [] { ChangeDailyOffers(false); }, shop.ResetCount_Currency},
           {"other daily offers for an advert", [] { ChangeDailyOffers(true); }, shop.ResetCount_Ads},
           {"the crystal jar's second half before the first", [] { BuyCrystalJar(2); }, 0},
           {"the crystal jar's first half", [] { BuyCrystalJar(1); }, 1},
           {"less than nothing of an exchange", [] { Exchange(2, 1, -1, CharacterType::None); }, 0},
           {"today's gift", [] { Claims::Attendance(1, {}); }, 1},
           {"tomorrow's gift", [] { Claims::Attendance(2, {}); }, 0}}) {
    int times = 0;
    for (int i = 0; i < 6; ++i) {
      const std::string before = WriteText(owned) + WriteText(shop);
      c.ask();
      game.world->Step(11);  // as long as an advert takes
      times += WriteText(owned) + WriteText(shop) != before;
    }
    EXPECT_EQ(times, c.times) << c.what;
  }
}

TEST_F(Limits, NoHeroLearnsWithoutMoney) {
  constexpr auto knight = CharacterType::Knight;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.HeroCardLevelDictionary[knight] = 5;
  const CurrencyType stone = Function::GetStoneType(Table_Character::Instance()->GetCharacterData(knight)->Type);
  owned.AddCurrency(stone, 1000);
  owned.ResetCurrency(Gold);
  EXPECT_FALSE(UpgradeHero(knight));
  EXPECT_EQ(owned.GetCurrency(stone), 1000);
  owned.AddCurrency(Gold, 100000000);
  EXPECT_TRUE(UpgradeHero(knight));
  EXPECT_EQ(heroes.GetHeroCardLevel(knight), 6);
}
}  // namespace

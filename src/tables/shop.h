// The offers and prices of the shop, and the drop rates of recruits.
#pragma once

#include "foundation/ids/types.h"
#include "tables/table.h"

// The products of the shop. Saves contain these numbers.
// clang-format off
#define IN_APP_PRODUCTS(X) \
  X(None, -1) X(Shop_Crystal_01, 0) X(Shop_Crystal_02, 1) X(Shop_Crystal_03, 2) X(Shop_Crystal_04, 3) \
  X(Shop_Crystal_05, 4) X(Shop_Crystal_06, 5) X(Shop_CrystalJar_01, 90) X(Shop_CrystalJar_02, 91) \
  X(Shop_Package_Recruit_01, 100) X(Shop_Package_Dungoen_Stone_01, 110) X(Shop_Package_Dungeon_Ingredient_01, 111) \
  X(Shop_Package_Dungeon_Gold_01, 112) X(Shop_Package_Dungeon_Rift_01, 113) X(Shop_Package_Growth_01, 120) \
  X(Shop_Package_Growth_02, 121) X(Shop_Package_HeroGrowth_Free, 129) X(Shop_Package_HeroGrowth_01, 130) \
  X(Shop_Package_HeroGrowth_02, 131) X(Shop_Package_HeroGrowth_03, 132) X(Shop_Package_HeroGrowth_04, 133) \
  X(Shop_Package_HeroGrowth_05, 134) X(Shop_Package_HeroGrowth_06, 135) X(Shop_Package_HeroGrowth_07, 136) \
  X(Shop_Package_HeroGrowth_08, 137) X(Shop_Package_HeroGrowth_09, 138) X(Shop_Package_Starter_01, 140) \
  X(Shop_Package_RemoveAds_01, 150) X(Shop_Package_Stone_01, 151) X(Shop_Package_Stone_02, 152) \
  X(Shop_Pacakge_Relic_01, 160) X(Shop_Package_LegendPiece_01, 170) X(Shop_Package_Item_01, 180) \
  X(Shop_Package_NewHeroGrowth_10006, 230) X(Shop_Package_NewHeroGrowth_10007, 231) \
  X(Shop_Package_NewHeroGrowth_11001, 232) X(Shop_Package_NewHeroGrowth_11002, 233) \
  X(Shop_Package_NewHeroGrowth_11003, 234) X(Shop_Package_NewHeroGrowth_11004, 235) \
  X(Shop_Package_NewHeroGrowth_11005, 236) X(Shop_Package_NewHeroGrowth_11006, 237) \
  X(Shop_Package_NewHeroGrowth_11007, 238) X(Shop_Package_NewHeroGrowth_12001, 239) \
  X(Shop_Package_NewHeroGrowth_12002, 240) X(Shop_Package_NewHeroGrowth_12003, 241) \
  X(Shop_Package_NewHeroGrowth_12004, 242) X(Shop_Package_NewHeroGrowth_12005, 243) \
  X(Shop_Package_NewHeroGrowth_12006, 244) X(Shop_Package_NewHeroGrowth_12007, 245) \
  X(Shop_Package_NewHeroGrowth_12008, 246) X(Shop_Package_NewHeroGrowth_11008, 247) \
  X(Shop_Package_NewHeroGrowth_11009, 248) X(Shop_Package_NewHeroGrowth_11010, 249) \
  X(Shop_Package_NewHeroGrowth_12009, 250) X(Shop_Package_NewHeroGrowth_12010, 251) \
  X(Shop_Package_NewHeroGrowth_13001, 252) X(Shop_Package_NewHeroGrowth_13002, 253) \
  X(Shop_Package_NewHeroGrowth_13003, 254) X(Shop_Package_NewHeroGrowth_12011, 255) \
  X(Shop_Package_NewHeroGrowth_12012, 256) X(Shop_Package_NewHeroGrowth_12013, 257) \
  X(Shop_Pass_LevelUpPass_01, 300) X(Shop_Pass_InfinityTower_01, 301) X(test, 10000)
ENUM(InAppProduct, int, IN_APP_PRODUCTS)
// clang-format on

// The ids of a product: in the tables of the shop (ShopID), and in the app stores for Android (AOSKey) and iOS
// (iOSKey).
struct TableShopKeyData {
  InAppProduct Key = InAppProduct::None;
  std::string ShopID, AOSKey, iOSKey;
  FIELDS(Key, ShopID, AOSKey, iOSKey)
};

struct TableShopPackageData {
  std::string ShopID;
  CurrencyType PriceType{};  // for InApp, the app store sets the price; an empty PriceValue means free
  std::string PriceValue;
  int Period = 0;    // the package is offered once, for this many seconds; 0 or less: always offered
  int Cooltime = 0;  // the seconds until the package is restocked, if Refill is true
  int BuyCount = 0;  // how many times the player can buy the package until it is restocked
  std::string Condition;
  bool Refill = false;
  // How many times a player can buy the package in total. If this is 0, packages for a new hero are never offered, and
  // all other packages have no limit.
  int TotalBuyCount = 0;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{}, RewardType05{};
  std::string RewardValue01, RewardValue02, RewardValue03, RewardValue04, RewardValue05;
  FIELDS(ShopID, PriceType, PriceValue, Period, Cooltime, BuyCount, Condition, Refill, TotalBuyCount, RewardType01,
         RewardType02, RewardType03, RewardType04, RewardType05, RewardValue01, RewardValue02, RewardValue03,
         RewardValue04, RewardValue05)

  void Initialize();
  bool IsRefillable() const { return Refill && Period <= 0; }
  // Whether this package may be offered after a battle in this stage. Always false for packages that aren't for hero
  // growth.
  bool CheckCondition(InAppProduct inAppProduct, int stageLevel) const;
  BigInteger Price;
  Rewards RewardDictionary;
};

struct TableShopPriceData {
  std::string ShopID;
  int Discount = 0;          // the percentage of the reward that is shown as a bonus
  int Cooltime = 0;          // the seconds until the player can buy the offer again
  CurrencyType PriceType{};  // Ad: the player only has to watch an advert
  std::string PriceValue;
  CurrencyType RewardType{};
  std::string RewardValue;
  FIELDS(ShopID, Discount, Cooltime, PriceType, PriceValue, RewardType, RewardValue)
  BigInteger Price, Reward;
};

// A possible offer for one slot of the daily shop. `No` is the number of the slot. Each day, the game chooses a random
// offer for each slot. An offer with a higher Ratio is chosen more often.
struct TableDailyShopData {
  int No = 0, ItemNo = 0;
  float Ratio = 0;
  CurrencyType PriceType{};
  int PriceValue = 0;
  CurrencyType RewardType{};
  int RewardValue_Min = 0, RewardValue_Max = 0;
  FIELDS(No, ItemNo, Ratio, PriceType, PriceValue, RewardType, RewardValue_Min, RewardValue_Max)
};

// The player buys the contents of the crystal jar in two steps: first when it is half full, then when it is full.
inline constexpr int halfJarStep = 1, fullJarStep = 2;

// An offer of the exchange shop. Page 1 sells random heroes. On page 2, the player can choose between RewardType01 and
// hero cards. Page 3 sells currencies.
struct TableExchangeData {
  int Page = 0, No = 0;
  CurrencyType PriceType{};
  int PriceValue = 0;
  CurrencyType RewardType01{};
  int RewardValue01 = 0;
  CurrencyType RewardType02{};
  int RewardValue02 = 0;
  FIELDS(Page, No, PriceType, PriceValue, RewardType01, RewardValue01, RewardType02, RewardValue02)
};

// How likely each tier is for one kind of recruit, such as Hero_Gold.
struct TableGotchaRatio {
  CurrencyType RewardType{};
  float Tier_Normal = 0, Tier_Rare = 0, Tier_Epic = 0, Tier_Legend = 0;
  FIELDS(RewardType, Tier_Normal, Tier_Rare, Tier_Epic, Tier_Legend)
  float GetRatio(Tier tier) const;
};

// Of PityCount recruits in a row, at least one always gives a reward of PityTier or better.
struct TablePitySystem {
  CurrencyType RewardType{};
  int PityCount = 0;
  Tier PityTier{};
  FIELDS(RewardType, PityCount, PityTier)
};

// The drop rates of the special recruit, in percent. The special recruit has a level, which increases with use. The
// game ignores Tier_Normal: the drop rate of Normal is 100 percent minus the other three drop rates.
struct TableGotchaRatio_Special {
  int Level = 0, Exp = 0;
  float Tier_Normal = 0, Tier_Rare = 0, Tier_Epic = 0, Tier_Legend = 0;
  // A special recruit offers three cards. If all three are Legend, Legend2 is the probability that one of them gets a
  // lower tier. Rare2 and Epic2 do the same for Rare and Epic.
  float Rare2 = 0, Epic2 = 0, Legend2 = 0;
  FIELDS(Level, Exp, Tier_Normal, Tier_Rare, Tier_Epic, Tier_Legend, Rare2, Epic2, Legend2)
  float GetTierRatio(Tier tier) const;
  Tier GetTier(float roll) const;         // converts a random number from 0 to 100 to a tier
  bool CheckSame(Tier lowestTier) const;  // decides randomly whether the three cards keep their tiers
};

struct TableGotchaCardCount_Special {
  int Level = 0;
  int Normal_Min = 0, Normal_Max = 0, Rare_Min = 0, Rare_Max = 0, Epic_Min = 0, Epic_Max = 0, Legend_Min = 0,
      Legend_Max = 0;
  FIELDS(Level, Normal_Min, Normal_Max, Rare_Min, Rare_Max, Epic_Min, Epic_Max, Legend_Min, Legend_Max)
  int GetCardCount(Tier tier) const;  // returns a random number of cards for this tier
};

struct TableGotchaSpecialGold {
  int Count = 0;  // the number of special recruits that were already bought
  std::string Cost;
  FIELDS(Count, Cost)
  BigInteger Value;
};

class Table_Shop : public Table<Table_Shop> {
 public:
  std::vector<TableShopKeyData> ShopKeyData;
  std::vector<TableShopPackageData> ShopPackageData;
  std::vector<TableShopPriceData> ShopPriceData;
  std::vector<TableDailyShopData> DailyShopData;
  std::vector<TableExchangeData> ExchangeShopData;
  std::vector<TableGotchaRatio> GotchaRatio;
  std::vector<TablePitySystem> PitySystem;
  std::vector<TableGotchaRatio_Special> GotchaRatio_Special;
  std::vector<TableGotchaCardCount_Special> GotchaCardCount_Special;
  std::vector<TableGotchaSpecialGold> GotchaSpecialGold;
  FIELDS(ShopKeyData, ShopPackageData, ShopPriceData, DailyShopData, ExchangeShopData, GotchaRatio, PitySystem,
         GotchaRatio_Special, GotchaCardCount_Special, GotchaSpecialGold)
  void Initialize() override;

  // These functions convert between a product, its ShopID and its ProductID. For unknown products, they return "" or
  // None.
  const std::string& GetShopID(InAppProduct inAppProduct) const;
  InAppProduct GetInAppProduct_ShopID(std::string_view shopID) const;
  InAppProduct GetInAppProduct_ProductID(std::string_view productID) const;
  const std::string& GetProductID(InAppProduct inAppProduct) const;

  const TableShopPackageData* GetTableShopPackageData(std::string_view id) const { return FindRow(packages_, id); }
  bool IsPackage(std::string_view id) const { return GetTableShopPackageData(id) != nullptr; }
  bool IsPackage(InAppProduct inAppProduct) const { return IsPackage(GetShopID(inAppProduct)); }
  const TableShopPriceData* GetTableShopPriceData(std::string_view id) const { return FindRow(prices_, id); }
  // Returns the row of halfJarStep or fullJarStep. The player can buy the step when the crystal jar contains as many
  // crystals as the row's `Reward`.
  const TableShopPriceData* GetCrystalJarProduct(int step) const;
  const TableExchangeData* GetTableExchangeData(int page, int no) const { return FindRow(exchanges_, page, no); }
  const TableDailyShopData* GetTableDailyShopData(int no, int itemNo) const { return FindRow(dailies_, no, itemNo); }
  const RowMap<int, TableDailyShopData>* GetTableDailyShopData(int no) const { return dailies_.Find(no); }
  const TablePitySystem* GetTablePitySystem(CurrencyType rewardType) const { return FindRow(pities_, rewardType); }
  const TableGotchaRatio* GetTableGotchaRatio(CurrencyType type) const { return FindRow(dropRates_, type); }

  // Chooses `count` random tiers by their drop rates. Returns how often each tier was chosen.
  OrderedMap<Tier, int> GetShopRandomGotchaTier(CurrencyType rewardType, int count) const;

  // If the table has no row for this level, these functions return the row with the nearest level.
  const TableGotchaRatio_Special* GetTableGotchaRatio_Special(int level) const;
  const TableGotchaCardCount_Special* GetGotchaCardCount_Special(int level) const;
  const TableGotchaSpecialGold* GetTableGotchaSpecialGold(int count) const;
  int MaxSpecialGotchaGoldCount = 0, MaxSpecialGotchaRatioLevel = 0, MaxSpecialGotchaCardCountLevel = 0;

 private:
  RowMap<InAppProduct, TableShopKeyData> keyRowsByProduct_;
  RowMap<std::string_view, TableShopKeyData> keysByShopId_, keysByProductId_;
  RowMap<std::string_view, TableShopPackageData> packages_;
  RowMap<std::string_view, TableShopPriceData> prices_;
  OrderedMap<int, RowMap<int, TableDailyShopData>> dailies_;
  OrderedMap<int, RowMap<int, TableExchangeData>> exchanges_;
  RowMap<CurrencyType, TablePitySystem> pities_;
  RowMap<CurrencyType, TableGotchaRatio> dropRates_;
  RowMap<int, TableGotchaRatio_Special> specialDropRates_;
  RowMap<int, TableGotchaCardCount_Special> specialCardCounts_;
  RowMap<int, TableGotchaSpecialGold> specialPrices_;
};

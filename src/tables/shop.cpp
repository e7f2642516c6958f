/*
 * Prepares the shop tables for lookup and makes the random choices of recruits.
 * Table_Shop::Initialize indexes the rows, parses their prices and rewards, and finds the highest
 * levels, which the lookups for special recruits use as limits. Normal and special recruits share
 * one routine that turns a random number into a tier. Many maps use string views as keys, so the
 * rows and their id strings mustn't change after Initialize.
 */
#include "tables/shop.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "engine/base/ranges.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/values/game_random.h"

TABLE(Table_Shop)

// Period and Cooltime are in seconds. Without limits, the sum of the present time and such a period could overflow.
RANGES(TableShopPackageData, {"Period", -1, 1e8}, {"Cooltime", -1, 1e8})
RANGES(TableShopPriceData, {"Cooltime", -1, 1e8})
RANGES(TableDailyShopData, {"RewardValue_Max", 0, 1e7})

static_assert(
    [] {
      // Works on a copy, because sorting must change it. Sorting puts equal numbers side by side,
      // where adjacent_find sees them: 90, 100, 90 becomes 90, 90, 100.
      auto numbers = enumValues<InAppProduct>;
      std::ranges::sort(numbers);
      return std::ranges::adjacent_find(numbers) == numbers.end();
    }(),
    "Two products have the same number. Choose a number that isn't used yet.");

// Reads the price of an offer. Returns 0 for free offers, and for products of the app store, which has its own prices.
static BigInteger ReadPrice(CurrencyType type, const std::string& value) {
  // A result of 0 alone doesn't tell a free offer from a product of the app store. Callers need
  // PriceType for that.
  return type == CurrencyType::InApp || value.empty() ? 0 : ParseAmount(value);
}

void TableShopPackageData::Initialize() {
  Price = ReadPrice(PriceType, PriceValue);
  RewardDictionary = ReadRewards({{RewardType01, RewardValue01},
                                  {RewardType02, RewardValue02},
                                  {RewardType03, RewardValue03},
                                  {RewardType04, RewardValue04},
                                  {RewardType05, RewardValue05}});
}

bool TableShopPackageData::CheckCondition(InAppProduct inAppProduct, int stageLevel) const {
  // The prefix matches Shop_Package_HeroGrowth_01 and Shop_Package_HeroGrowth_Free, but not
  // Shop_Package_NewHeroGrowth_10006.
  const bool isHeroGrowthPackage = Name(inAppProduct).starts_with("Shop_Package_HeroGrowth_");
  if (!isHeroGrowthPackage || Condition.empty()) return false;
  // Condition is a list of stage levels, separated by commas. For "10, 20", the first pass reads
  // "10" and sets begin to 3. The second pass reads "20" and sets begin to 7, which is past the
  // size of 6 and ends the loop.
  for (size_t begin = 0; begin <= Condition.size();) {
    // After the last comma, find returns npos, the largest size_t, so min gives the end of the
    // text.
    const size_t comma = std::min(Condition.find(',', begin), Condition.size());
    std::string_view levelText = std::string_view(Condition).substr(begin, comma - begin);
    while (levelText.starts_with(' ')) levelText.remove_prefix(1);
    while (levelText.ends_with(' ')) levelText.remove_suffix(1);
    int allowedStageLevel = 0;
    const char* textEnd = levelText.data() + levelText.size();
    const auto [numberEnd, error] = std::from_chars(levelText.data(), textEnd, allowedStageLevel);
    // from_chars stops at the first character that doesn't fit, so "12a" would count as 12 without
    // the check of numberEnd. It also doesn't skip spaces, hence the trimming above.
    const bool isNumber = error == std::errc() && numberEnd == textEnd;
    // On an error the number would stay 0, and an empty entry would then match stage level 0.
    if (!isNumber) allowedStageLevel = -1;
    if (allowedStageLevel == stageLevel) return true;
    begin = comma + 1;
  }
  return false;
}

namespace {
// Chooses a tier by its drop rate. `roll` is a random number from 0 to the sum of all drop rates.
Tier ConvertRollToTier(float roll, const auto& dropRates) {
  // The tiers lie one after another on the range of the roll. With Legend 1, Epic 9 and Rare 30, a
  // roll of 5 isn't below 1, becomes 4 and gives Epic. A roll of 70 becomes 69, then 60, and gives
  // Normal. Normal takes whatever is left, so its own rate isn't read, and a tier with rate 0 is
  // never chosen.
  if (roll < dropRates.Tier_Legend) return Tier::Legend;
  roll -= dropRates.Tier_Legend;
  if (roll < dropRates.Tier_Epic) return Tier::Epic;
  roll -= dropRates.Tier_Epic;
  return roll < dropRates.Tier_Rare ? Tier::Rare : Tier::Normal;
}

float GetDropRate(Tier tier, const auto& dropRates) {
  switch (tier) {
    case Tier::Normal: return dropRates.Tier_Normal;
    case Tier::Rare: return dropRates.Tier_Rare;
    case Tier::Epic: return dropRates.Tier_Epic;
    case Tier::Legend: return dropRates.Tier_Legend;
  }
  // Reached only if the value is none of the four tiers.
  return 0;
}
}  // namespace

float TableGotchaRatio::GetRatio(Tier tier) const { return GetDropRate(tier, *this); }
float TableGotchaRatio_Special::GetTierRatio(Tier tier) const { return GetDropRate(tier, *this); }
Tier TableGotchaRatio_Special::GetTier(float roll) const { return ConvertRollToTier(roll, *this); }

bool TableGotchaRatio_Special::CheckSame(Tier lowestTier) const {
  const auto rollWhetherOffersKeepTiers = [](float probabilityThatOneIsLowered) {
    // True means that the tiers stay. With a probability of 0.25, this needs a random number above
    // 0.25.
    return GetRandom().Float() > probabilityThatOneIsLowered;
  };
  switch (lowestTier) {
    case Tier::Rare: return rollWhetherOffersKeepTiers(Rare2);
    case Tier::Epic: return rollWhetherOffersKeepTiers(Epic2);
    case Tier::Legend: return rollWhetherOffersKeepTiers(Legend2);
    // Three cards whose lowest tier is Normal are left alone, and no random number is used up.
    default: return true;
  }
}

int TableGotchaCardCount_Special::GetCardCount(Tier tier) const {
  // The upper bound is raised by one so that max itself can be drawn: for 2 to 4 cards, the call
  // gets 2 and 5.
  const auto rollCount = [](int min, int max) { return GetRandom().Int(min, max + 1); };
  switch (tier) {
    case Tier::Normal: return rollCount(Normal_Min, Normal_Max);
    case Tier::Rare: return rollCount(Rare_Min, Rare_Max);
    case Tier::Epic: return rollCount(Epic_Min, Epic_Max);
    case Tier::Legend: return rollCount(Legend_Min, Legend_Max);
  }
  return 0;
}

void Table_Shop::Initialize() {
  Table::Initialize();
  const auto report = [this](std::string_view format, const auto&... values) {
    // fmt::runtime is needed because the format is a parameter, not a constant that can be checked
    // at compile time. A wrong placeholder therefore shows up only when the message is built.
    DebugErrorLog("Table Shop Error : " + fmt::format(fmt::runtime(format), values...));
  };
  keyRowsByProduct_.clear();
  keysByShopId_.clear();
  keysByProductId_.clear();
  for (const TableShopKeyData& row : ShopKeyData) {
    keyRowsByProduct_.TryAdd(row.Key, &row);
    keysByShopId_.TryAdd(row.ShopID, &row);
    // The ids of both app stores go into one map, so a product can be found by either. If both are
    // the same text, the second TryAdd changes nothing.
    keysByProductId_.TryAdd(row.AOSKey, &row);
    keysByProductId_.TryAdd(row.iOSKey, &row);
  }
  IndexRows(
      dropRates_, GotchaRatio, [](auto& row) { return row.RewardType; },
      [&](auto& row) { report("GotchaRatio {}", Name(row.RewardType)); });
  dailies_.clear();
  for (const TableDailyShopData& row : DailyShopData)
    if (!dailies_[row.No].TryAdd(row.ItemNo, &row)) report("DailyShopData - {}_{}", row.No, row.ItemNo);
  IndexRows(
      pities_, PitySystem, [](auto& row) { return row.RewardType; },
      [&](auto& row) { report("PitySystem {}", Name(row.RewardType)); });
  IndexRows(packages_, ShopPackageData, &TableShopPackageData::ShopID,
            [&](auto& row) { report("ShopPackgeData {}", row.ShopID); });
  for (TableShopPackageData& row : ShopPackageData) row.Initialize();
  IndexRows(prices_, ShopPriceData, &TableShopPriceData::ShopID,
            [&](auto& row) { report("ShopPriceData {}", row.ShopID); });
  for (TableShopPriceData& row : ShopPriceData) {
    row.Price = ReadPrice(row.PriceType, row.PriceValue);
    row.Reward = ParseAmount(row.RewardValue);
    // Must follow the parsing, because it limits the parsed amount.
    if (Function::IsGrantedOneByOne(row.RewardType)) row.Reward = LimitGrantedCount(row.Reward, Name(row.RewardType));
  }

  // Uses the same getLevel for the key, the message and the maximum, so that they can't differ. It
  // only ever raises maxLevel.
  const auto indexLevels = [&](auto& map, auto& rows, int& maxLevel, auto getLevel, std::string_view format) {
    IndexRows(map, rows, getLevel, [&](auto& row) { report(format, getLevel(row)); });
    for (const auto& row : rows) maxLevel = std::max(maxLevel, getLevel(row));
  };
  const auto getLevel = [](auto& row) { return row.Level; };
  indexLevels(specialDropRates_, GotchaRatio_Special, MaxSpecialGotchaRatioLevel, getLevel, "GotchaRatio_Special {}");
  indexLevels(specialCardCounts_, GotchaCardCount_Special, MaxSpecialGotchaCardCountLevel, getLevel,
              "GotchaSpecialCount {}");
  // Starts again from 0, since a higher count from an earlier call would otherwise remain.
  MaxSpecialGotchaGoldCount = 0;
  indexLevels(
      specialPrices_, GotchaSpecialGold, MaxSpecialGotchaGoldCount, [](auto& row) { return row.Count; },
      "GotchaSpecialGold {}");
  for (TableGotchaSpecialGold& row : GotchaSpecialGold) row.Value = ParseAmount(row.Cost);
  exchanges_.clear();
  for (const TableExchangeData& row : ExchangeShopData)
    if (!exchanges_[row.Page].TryAdd(row.No, &row)) report("Exchange {}_{}", row.Page, row.No);
}

const std::string& Table_Shop::GetShopID(InAppProduct inAppProduct) const {
  static const std::string noId;
  const TableShopKeyData* row = FindRow(keyRowsByProduct_, inAppProduct);
  return row ? row->ShopID : noId;
}
const std::string& Table_Shop::GetProductID(InAppProduct inAppProduct) const {
  static const std::string noId;
  const TableShopKeyData* row = FindRow(keyRowsByProduct_, inAppProduct);
  // Gives the Android id, although the reverse lookup accepts iOS ids as well.
  return row ? row->AOSKey : noId;
}
InAppProduct Table_Shop::GetInAppProduct_ShopID(std::string_view shopID) const {
  const TableShopKeyData* row = FindRow(keysByShopId_, shopID);
  return row ? row->Key : InAppProduct::None;
}
InAppProduct Table_Shop::GetInAppProduct_ProductID(std::string_view productID) const {
  const TableShopKeyData* row = FindRow(keysByProductId_, productID);
  return row ? row->Key : InAppProduct::None;
}

OrderedMap<Tier, int> Table_Shop::GetShopRandomGotchaTier(CurrencyType rewardType, int count) const {
  OrderedMap<Tier, int> countsByTier;
  const TableGotchaRatio* dropRates = GetTableGotchaRatio(rewardType);
  if (!dropRates) {
    LogManager::DebugLogError(fmt::format("Table Shop Error : {} is not exist", Name(rewardType)));
    return countsByTier;
  }
  // The roll covers the actual sum, so the rates needn't add up to 100: with 6, 3, 1 and 0, Epic
  // has a chance of 1 in 10.
  const float sumOfDropRates =
      dropRates->Tier_Normal + dropRates->Tier_Rare + dropRates->Tier_Epic + dropRates->Tier_Legend;
  for (int i = 0; i < count; ++i) {
    const float roll = GetRandom().Float(0, sumOfDropRates);
    // Tiers that were never drawn have no entry. The guarantee in PitySystem isn't applied here.
    ++countsByTier[ConvertRollToTier(roll, *dropRates)];
  }
  return countsByTier;
}

const TableShopPriceData* Table_Shop::GetCrystalJarProduct(int step) const {
  // Pads the step to two digits, so step 1 looks for the id that ends in "_01".
  return GetTableShopPriceData(fmt::format("zimo_aos_shop_crystaljar_{:02}", step));
}

const TableGotchaRatio_Special* Table_Shop::GetTableGotchaRatio_Special(int level) const {
  // Level 0 is read as 1, and levels above the highest one as the highest.
  return FindRow(specialDropRates_, std::min(std::max(level, 1), MaxSpecialGotchaRatioLevel));
}
const TableGotchaCardCount_Special* Table_Shop::GetGotchaCardCount_Special(int level) const {
  return FindRow(specialCardCounts_, std::min(std::max(level, 1), MaxSpecialGotchaCardCountLevel));
}
const TableGotchaSpecialGold* Table_Shop::GetTableGotchaSpecialGold(int count) const {
  // Limited only at the top, because 0 is a valid count: nothing has been bought yet. With a
  // highest count of 30, the 45th purchase still costs as much as the row for 30 says.
  return FindRow(specialPrices_, std::min(count, MaxSpecialGotchaGoldCount));
}

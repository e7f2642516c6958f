/*
 * Validates the shop tables and reports offers that can't be paid for, delivered, reached or
 * compared fairly, and drop rates that differ from those shown. The TableCheck methods each read
 * the Table_Shop singleton and don't use one another's results. Problems go to ReportError with
 * the sheet and, where there is one, a row counted from 0, and checking goes on afterwards, so one
 * run can show many mistakes. CheckOffers also compares the table with the layouts and the source
 * code, and CheckDropRates uses GetPickRates to work out the real odds behind the shown
 * percentages.
 */
#include "tables/shop.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "engine/files/assets.h"
#include "foundation/ids/currency_kinds.h"
#include "shop/purchases.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/source_code.h"
#include "tools/check/tables.h"

namespace {
// Decides by the name of the product, not by its table row, so renaming a product changes which
// rules CheckPackages applies to it.
bool IsStagePackage(InAppProduct product) { return Name(product).starts_with("Shop_Package_HeroGrowth_"); }

// Returns the reason why nobody can pay with this currency, or "". Players pay with something that they own. `others`
// are the other ways to pay that are possible here, such as an advert or real money.
std::string WhyNotPayable(CurrencyType price, std::initializer_list<CurrencyType> others = {}) {
  // The caller's list decides the special cases: daily offers pass Free and packages pass Free and
  // InApp, while exchange offers pass nothing and must cost a grantable currency.
  if (Function::IsGrantableCurrency(price) || std::ranges::count(others, price)) return "";
  return fmt::format("nobody can pay for it with {}: use Gem, Crystal ...", Name(price));
}
}  // namespace

void TableCheck::CheckShop() {
  const Table_Shop& shop = *Table_Shop::Instance();
  // A missing row has no row number, so the message names the ID instead.
  for (const char* id :
       {"Hero_Silver_01", "Hero_Silver_02", "Hero_Gold_01", "Relic_Silver_01", "Relic_Gold_01", "Gem_01", "Energy_01",
        "Hero_Special_01", "Hero_Special_02", "Hero_Special_01_01", "Hero_Special_01_02", "Hero_Special_01_03",
        "Hero_Special_02_01", "Hero_Special_02_02", "Hero_Special_02_03", "Hero_Special_Retry", "Hero_Special_Pity"})
    if (!shop.GetTableShopPriceData(id)) ReportError("Table_Shop", "ShopPriceData", "{} is missing", id);
  const TableShopPriceData* halfJar = shop.GetCrystalJarProduct(halfJarStep);
  const TableShopPriceData* fullJar = shop.GetCrystalJarProduct(fullJarStep);
  // The null tests come first because the rest reads both rows. Two jars of equal size are
  // reported too, as is a first jar with a reward of 0.
  if (!halfJar || !fullJar || halfJar->Reward <= 0 || halfJar->Reward >= fullJar->Reward)
    ReportError("Table_Shop", "ShopPriceData", "the crystal jar needs two sizes, the second larger than the first");
  // Walks the enum instead of the table, so a product that was added to InAppProduct but not to
  // ShopKeyData is noticed.
  for (const auto& entry : NamesOf(InAppProduct{}).Entries()) {
    const auto product = InAppProduct(entry.value);
    if (product == InAppProduct::None || product == InAppProduct::test) continue;
    const std::string id = shop.GetShopID(product);
    // Without an ID the two lookups below would have nothing to search for, so a product gets one
    // message at most. Being in either sheet, as a package or as a priced offer, is enough.
    if (id.empty())
      ReportError("Table_Shop", "ShopKeyData", "{} is missing", entry.name);
    else if (!shop.IsPackage(id) && !shop.GetTableShopPriceData(id))
      ReportError("Table_Shop", "ShopPackageData", "{} is sold nowhere", id);
  }

  // Special recruits are only sold on their own page. Anywhere else, the player would pay and get nothing.
  const auto isSpecialRecruit = [](CurrencyType type) {
    return type == CurrencyType::Hero_Special || type == CurrencyType::Hero_Special2;
  };
  // Counts along with the loop and is raised at its end, so a "continue" added to the loop would
  // shift the row numbers of later reports.
  int priceRow = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    // Free offers need no number, and InApp offers have their price as text, such as "$4.99".
    // Anything else, adverts included, needs a Price above 0.
    const bool hasPrice =
        offer.PriceType == CurrencyType::InApp || offer.PriceType == CurrencyType::Free || offer.Price > 0;
    if (offer.PriceType == CurrencyType::None || !hasPrice)
      ReportError("Table_Shop", "ShopPriceData", priceRow, "{} has no price", offer.ShopID);
    // CanDeliverProduct decides whether the purchase gives anything. Special recruits are exempt,
    // since their own page handles them.
    if (!CanDeliverProduct(offer) && !isSpecialRecruit(offer.RewardType))
      ReportError("Table_Shop", "ShopPriceData", priceRow, "{} would cost something and give nothing: {} {}",
                  offer.ShopID, offer.RewardValue, Name(offer.RewardType));
    ++priceRow;
  }
  int ratioRow = 0;
  // The check for draws below takes whatever isn't grantable as a draw, and WhyNotPayable accepts
  // whatever is grantable as a payment. A recruit that counted as an item would break both.
  for (const TableGotchaRatio& recruit : shop.GotchaRatio) {
    if (Function::IsGrantableCurrency(recruit.RewardType))
      ReportError("Table_Shop", "GotchaRatio", ratioRow,
                  "{} is a recruit, but Function::IsGrantableCurrency accepts it as an item", Name(recruit.RewardType));
    ++ratioRow;
  }

  ForEachRow(
      "Table_Shop", "ShopPriceData", shop.ShopPriceData, [&](const TableShopPriceData& offer, const auto& reportError) {
        const InAppProduct product = shop.GetInAppProduct_ShopID(offer.ShopID);
        const bool isJar = product == InAppProduct::Shop_CrystalJar_01 || product == InAppProduct::Shop_CrystalJar_02;
        // InApp is treated like Free here, so these offers need a Cooltime as well. The two
        // crystal jars are the exception.
        const bool isFree = offer.PriceType == CurrencyType::Free || offer.PriceType == CurrencyType::InApp;
        if (isFree && !isJar && offer.Cooltime < 1)
          reportError(fmt::format(
              "{} costs nothing, so players could claim it with every tap: \"Cooltime\" is missing, the seconds until "
              "it is restocked",
              offer.ShopID));
        const bool isDraw = !Function::IsGrantableCurrency(offer.RewardType);
        // For a draw paid with an advert, the price is the cooldown in seconds. A value from 1 to
        // 59 looks like a number of adverts: 3 would restock the offer after three seconds, while
        // 60 or more is accepted. A row with its own Cooltime isn't questioned.
        if (offer.PriceType == CurrencyType::Ad && isDraw && offer.Cooltime < 1 && offer.Price > 0 && offer.Price < 60)
          reportError(fmt::format(
              "{} is restocked after {} seconds: if the price is an advert, \"PriceValue\" is this cooldown, "
              "not the number of adverts",
              offer.ShopID, offer.PriceValue));
      });
  // Compares each pity row with all offers of the same reward type. With a PityCount of 10, an
  // offer of 30 rewards is reported, and one of exactly 10 is accepted.
  ForEachRow("Table_Shop", "PitySystem", shop.PitySystem, [&](const TablePitySystem& pity, const auto& reportError) {
    for (const TableShopPriceData& offer : shop.ShopPriceData)
      if (offer.RewardType == pity.RewardType && offer.Reward > pity.PityCount)
        reportError(fmt::format(
            "{} gives {} rewards at once, but only one of them is guaranteed: \"PityCount\" should be {} or more",
            offer.ShopID, offer.RewardValue, offer.RewardValue));
  });

  // The save remembers purchases by their product, and the app store knows them by their key. So both must exist.
  int index = 0;
  // All packages need a product, whatever they cost. Among the priced offers in the next loop,
  // only those for real money do.
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    if (shop.GetInAppProduct_ShopID(offer.ShopID) == InAppProduct::None)
      ReportError("Table_Shop", "ShopPackageData", index, "{} has no row in ShopKeyData", offer.ShopID);
    ++index;
  }
  // The same counter serves several sheets, so it must go back to 0 before each of these loops.
  index = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    if (offer.PriceType == CurrencyType::InApp && shop.GetInAppProduct_ShopID(offer.ShopID) == InAppProduct::None)
      ReportError("Table_Shop", "ShopPriceData", index, "{} has no row in ShopKeyData", offer.ShopID);
    ++index;
  }
  index = 0;
  for (const TableShopKeyData& product : shop.ShopKeyData) {
    if (product.AOSKey.empty() || product.iOSKey.empty())
      ReportError("Table_Shop", "ShopKeyData", index, "{} has no key for one of the app stores", product.ShopID);
    ++index;
  }

  index = 0;
  for (const TableDailyShopData& offer : shop.DailyShopData) {
    // Takes the row number before the checks, so the counter stays right wherever the loop body
    // ends.
    const int row = index++;
    // The limit is 7 for hero cards and 18 for stones. Other rewards get their own maximum as the
    // limit, so the comparison below can't fail for them. A hero card row with a maximum of 8 is
    // reported, one with 7 isn't.
    const int maxAmount = Function::IsHeroCard(offer.RewardType) ? 7
                          : Function::IsStone(offer.RewardType)  ? 18
                                                                 : offer.RewardValue_Max;
    if (offer.RewardValue_Max > maxAmount)
      ReportError("Table_Shop", "DailyShopData", row, "a bigger amount than {} would be cheaper than a smaller one",
                  maxAmount);
    if (!Function::IsGrantableCurrency(offer.RewardType))
      ReportError("Table_Shop", "DailyShopData", row, "{} is nothing that a player can own", Name(offer.RewardType));
    // Both types are refused here even if they are grantable, because a daily offer has to name a
    // tier.
    if (offer.RewardType == CurrencyType::Hero || offer.RewardType == CurrencyType::Relic)
      ReportError("Table_Shop", "DailyShopData", row,
                  "a {} is chosen by its tier: use {}_Card_Normal, {}_Card_Rare ...", Name(offer.RewardType),
                  Name(offer.RewardType), Name(offer.RewardType));
    if (offer.RewardValue_Min < 1 || offer.RewardValue_Max < offer.RewardValue_Min)
      ReportError("Table_Shop", "DailyShopData", row, "the minimum must be 1 or more, and not above the maximum");
    const bool needsRift =
        offer.RewardType == CurrencyType::RiftStone || offer.RewardType == CurrencyType::DungeonTicket_Rift;
    // Other slots may offer rift items, because the first item can stand in for them. Nothing
    // stands in for the first item itself.
    if (offer.ItemNo == 1 && needsRift)
      ReportError("Table_Shop", "DailyShopData", row,
                  "the first item replaces others that aren't available, so it must not depend on the rift");
    // For this reward the value is a level and not an amount, so 3 to 3 is accepted and 3 to 5 is
    // reported.
    if (offer.RewardType == CurrencyType::RiftStone && offer.RewardValue_Min != offer.RewardValue_Max)
      ReportError("Table_Shop", "DailyShopData", row, "a rift stone needs one level, not a range");
    if (offer.PriceType != CurrencyType::Free && offer.PriceValue < 1)
      ReportError("Table_Shop", "DailyShopData", row, "has no price");
    // Free is passed as another way to pay because daily offers may cost nothing, in line with the
    // price check above.
    if (const std::string reason = WhyNotPayable(offer.PriceType, {CurrencyType::Free}); !reason.empty())
      ReportError("Table_Shop", "DailyShopData", row, "{}", reason);
  }
  // A slot without offers has no row that the loop above could visit, so the slots are looked up
  // by number.
  for (int no = 1; no <= 6; ++no)
    if (!shop.GetTableDailyShopData(no)) ReportError("Table_Shop", "DailyShopData", "slot {} has no offers", no);
  // Pairs of page and number that must exist: one exchange on page 1, three on page 2 and one on
  // page 3.
  for (const auto& [page, no] : {std::pair{1, 1}, std::pair{2, 1}, std::pair{2, 2}, std::pair{2, 3}, std::pair{3, 1}})
    if (!shop.GetTableExchangeData(page, no))
      ReportError("Table_Shop", "ExchangeShopData", "{} {} is missing", page, no);
  index = 0;
  for (const TableExchangeData& offer : shop.ExchangeShopData) {
    if (offer.PriceValue < 1) ReportError("Table_Shop", "ExchangeShopData", index, "has no price");
    if (const std::string reason = WhyNotPayable(offer.PriceType); !reason.empty())
      ReportError("Table_Shop", "ExchangeShopData", index, "{}", reason);
    // Each comparison works in both directions. Page 1 needs hero cards as its first reward and
    // must not have them as its second, page 2 is the reverse, and on any other page both rewards
    // must be something else.
    if (Function::IsHeroCard(offer.RewardType01) != (offer.Page == 1) ||
        Function::IsHeroCard(offer.RewardType02) != (offer.Page == 2))
      ReportError("Table_Shop", "ExchangeShopData", index, "page {} has its heroes in the wrong column", offer.Page);
    ++index;
  }
  // CheckDropRates gives up silently when one of the two special recruits is missing, so this is
  // where their absence is reported.
  for (const CurrencyType recruit : {CurrencyType::Hero_Silver, CurrencyType::Hero_Gold, CurrencyType::Hero_Special,
                                     CurrencyType::Hero_Special2, CurrencyType::Relic_Silver, CurrencyType::Relic_Gold})
    if (!shop.GetTableGotchaRatio(recruit)) ReportError("Table_Shop", "GotchaRatio", "{} is missing", Name(recruit));
  if (shop.MaxSpecialGotchaRatioLevel != 20 || shop.MaxSpecialGotchaCardCountLevel != 20)
    ReportError("Table_Shop", "GotchaRatio_Special", "should have twenty levels, as should the card counts");
  index = 0;
  for (const TableGotchaCardCount_Special& cards : shop.GotchaCardCount_Special) {
    // Looks at the smallest of the four minimums, so a single tier with 0 cards is enough for a
    // report.
    if (std::min({cards.Normal_Min, cards.Rare_Min, cards.Epic_Min, cards.Legend_Min}) < 1)
      ReportError("Table_Shop", "GotchaCardCount_Special", index, "an offer without cards");
    ++index;
  }
}

// Checks the packages: that the player gets what he pays for, and as often as intended.
void TableCheck::CheckPackages() {
  using enum InAppProduct;
  const Table_Shop& shop = *Table_Shop::Instance();
  int index = 0;
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    const int row = index++;
    // Passes the message as an argument and not as the format string, so that braces in a message
    // would be printed and not interpreted.
    const auto reportError = [&](std::string_view error) {
      ReportError("Table_Shop", "ShopPackageData", row, "{}", error);
    };
    const InAppProduct product = shop.GetInAppProduct_ShopID(offer.ShopID);
    if (offer.RewardDictionary.empty()) reportError("gives nothing");
    if (offer.BuyCount < 1) reportError("\"BuyCount\" is missing, so it can't be bought");
    // A chain, so that a package gets at most one of these messages. The price is only compared
    // once the currency is known to be payable, and Free and InApp packages need no number.
    if (offer.PriceType == CurrencyType::None)
      reportError("\"PriceType\" is missing: Gem, Crystal, Free ...");
    else if (const std::string reason = WhyNotPayable(offer.PriceType, {CurrencyType::Free, CurrencyType::InApp});
             !reason.empty())
      reportError(reason);
    else if (offer.PriceType != CurrencyType::InApp && offer.PriceType != CurrencyType::Free && offer.Price < 1)
      reportError(fmt::format("\"PriceValue\" is missing: the number of {}", Name(offer.PriceType)));

    if (offer.PriceType == CurrencyType::Free && offer.Price > 0)
      reportError(fmt::format("is free, and has the price {}", offer.PriceValue));

    // Some packages are only offered for a limited time. The game starts this time after a lost battle, or when the
    // player gets a new hero.
    const BigInteger* hero = offer.RewardDictionary.Find(CurrencyType::Hero);
    // The ID must end with the number of the hero that the package gives: a package with hero 12
    // needs an ID ending in "growth_12". The null test must stay first, since most packages may
    // hold no hero.
    const bool isHeroPackage = hero && offer.ShopID == fmt::format("zimo_aos_shop_growth_{}", hero->ToInt());
    // Packages with a limited time end in the "continue" below, so the rules about Refill and
    // Cooltime further down apply only to permanent ones.
    if (offer.Period > 0) {
      if (!isHeroPackage && !IsStagePackage(product))
        reportError(
            "with a \"Period\" it is never offered: only products named Shop_Package_HeroGrowth_..., and those of "
            "a new hero, have a limited time");
      // Starts as true for hero packages, which need no stage. For the others, each level of the
      // game is tried, and one match is enough. With 10 chapters of 5 stages, the levels would run
      // from 1 to 50.
      bool hasStage = isHeroPackage;
      for (int level = 1; level <= Table_InGameStage::Instance()->MaxChapter * Function::GetStageCount(); ++level)
        hasStage |= offer.CheckCondition(product, level);
      if (IsStagePackage(product) && !hasStage)
        reportError("\"Condition\" names no stage after which it is offered, as in \"6,7,8\"");
      continue;
    }
    if (hero) reportError("a hero can only be sold for a limited time: \"Period\" is missing");
    // Packages that are bought once need no Refill. These are the starter package and any package
    // with at least one reward that is a one-time unlock.
    const bool isOnce = product == Shop_Package_Starter_01 ||
                        std::ranges::any_of(offer.RewardDictionary.Keys(), Function::IsOneTimeUnlock);
    if (!isOnce && !offer.Refill)
      reportError("\"Refill\": true is missing: without it, the package can never be bought");
    // Checked apart from the rule above, so a one-time package that sets Refill needs a Cooltime
    // too.
    if (offer.Refill && offer.Cooltime < 1)
      reportError("\"Cooltime\" is missing: the seconds until it can be bought again");
  }
}

namespace {
// Checks the rows that the components of the shop refer to.
void CheckShopLayout(const DataNode& node) {
  const Table_Shop& shop = *Table_Shop::Instance();
  // Applies to nodes that have both settings. An ID that isn't a package is passed over here,
  // because CheckOffers reports IDs that don't exist at all.
  if (const DataNode* id = node.Find("shopID"), *needsLevel = node.Find("needsLevel"); id && needsLevel) {
    const TableShopPackageData* package = shop.GetTableShopPackageData(id->text);
    if (package && (package->Condition.empty() || !IsAmount(package->Condition)))
      needsLevel->ReportError(fmt::format("the \"Condition\" of {} is no level of the player", id->text));
  }
  // What follows compares the entries of one list, so it runs only on the node that holds the
  // list.
  if (node.key != "items") return;
  const TableShopPriceData* first = nullptr;  // the component chooses an offer by the tickets for the first one
  for (const DataNode& item : node)
    if (const DataNode* id = item.Find("ShopID"))
      if (const TableShopPriceData* offer = shop.GetTableShopPriceData(id->text)) {
        // Items without an ID, or with an unknown one, are skipped, so the first known offer sets
        // the currency for the rest.
        if (!first) first = offer;
        if (offer->PriceType != first->PriceType)
          id->ReportError(fmt::format("{} costs {}, but the first one here costs {}", id->text, Name(offer->PriceType),
                                      Name(first->PriceType)));
      }
}
}  // namespace

// Checks that each permanent offer is in a layout or is opened by the program.
void TableCheck::CheckOffers() {
  // Collects the IDs that are offered somewhere, from layouts, product names in the source code
  // and texts in the source code, and then looks for table rows that aren't among them.
  const Table_Shop& shop = *Table_Shop::Instance();
  std::set<std::string, std::less<>> offeredIds;
  for (const std::string& layout : FindAssetNames("layouts"))
    ForEachNode("layouts/" + layout, [&](const DataNode& node) {
      // Layouts use both spellings of the key. An empty text means that no offer is set.
      if ((node.key != "shopID" && node.key != "ShopID") || node.text.empty()) return;
      offeredIds.emplace(node.text);
      if (!shop.IsPackage(node.text) && !shop.GetTableShopPriceData(node.text))
        node.ReportError(fmt::format("there is no offer \"{}\"", node.text));
    });
  for (const std::string& layout : FindAssetNames("layouts")) ForEachNode("layouts/" + layout, CheckShopLayout);
  // Without the source code, offers that only the program opens can't be recognised, and the loops
  // below would report them wrongly.
  if (!HasSource()) return;
  // Names that aren't products fail to parse and are skipped.
  for (const SourceName& product : FindNamesInSource("InAppProduct::"))
    if (const auto named = Parse<InAppProduct>(product.name)) offeredIds.insert(shop.GetShopID(*named));
  // Any text in the source code counts, whatever it is used for. So an ID that is merely mentioned
  // there passes as offered.
  for (std::string& text : FindTextsInSource()) offeredIds.insert(std::move(text));
  int index = 0;
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    // Packages with a Period are left out, because the game starts them itself and CheckPackages
    // has its own rules for them.
    if (offer.Period <= 0 && !offeredIds.contains(offer.ShopID))
      ReportError("Table_Shop", "ShopPackageData", index, "{} isn't in any layout", offer.ShopID);
    ++index;
  }
  index = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    if (!offeredIds.contains(offer.ShopID))
      ReportError("Table_Shop", "ShopPriceData", index, "{} isn't in any layout", offer.ShopID);
    ++index;
  }
}

// Checks that a larger amount never costs more per piece, and that buying something with crystals is never more
// expensive than buying gems with crystals first.
void TableCheck::CheckPrices() {
  const std::vector<TableShopPriceData>& offers = Table_Shop::Instance()->ShopPriceData;
  // Gives 0 for adverts and for texts without digits, which the loop below takes as "nothing to
  // compare with". For "$4.99" the first digit is at position 1, so atof reads 4.99 and stops at
  // the first character that doesn't belong to the number.
  const auto price = [](const TableShopPriceData& offer) {
    if (offer.PriceType != CurrencyType::InApp) return offer.PriceType == CurrencyType::Ad ? 0 : offer.Price.ToDouble();
    const size_t digits = offer.PriceValue.find_first_of("0123456789");  // "$4.99"
    return digits == std::string::npos ? 0 : std::atof(offer.PriceValue.c_str() + digits);
  };
  const auto getUnitPrice = [&](const TableShopPriceData& offer) { return price(offer) / offer.Reward.ToDouble(); };
  // Offers count as one series when their IDs differ only in the digits at the end: "Gem_01" and
  // "Gem_02" both become "Gem_". "Hero_Special_01_02" becomes "Hero_Special_01_", so only the last
  // number is cut off.
  const auto getIdWithoutNumber = [](const TableShopPriceData& offer) {
    return offer.ShopID.substr(0, offer.ShopID.find_last_not_of("0123456789") + 1);
  };
  // Keeps the best rate of all gem offers. 500 gems for 5 crystals cost 0.01 crystals each, so a
  // crystal buys 100 gems. If no offer sells gems for crystals, this stays 0 and the comparison
  // with gems below finds nothing.
  double gemsPerCrystal = 0;  // how many gems a crystal buys
  for (const TableShopPriceData& offer : offers)
    if (offer.PriceType == CurrencyType::Crystal && offer.RewardType == CurrencyType::Gem)
      gemsPerCrystal = std::max(gemsPerCrystal, 1 / getUnitPrice(offer));

  int index = 0;
  for (const TableShopPriceData& offer : offers) {
    const int row = index++;
    for (const TableShopPriceData& other : offers) {
      // An offer that costs nothing can't serve as a yardstick, since every paid offer would be
      // dearer per piece.
      if (other.RewardType != offer.RewardType || price(other) <= 0) continue;
      const bool isLarger = offer.PriceType == other.PriceType &&
                            getIdWithoutNumber(offer) == getIdWithoutNumber(other) && offer.Reward > other.Reward;
      // The factor leaves room for rounding. If 100 pieces cost 1 and 500 cost 6, the larger offer
      // costs 0.012 instead of 0.01 per piece and is reported.
      if (isLarger && getUnitPrice(offer) > getUnitPrice(other) * 1.001)
        ReportError("Table_Shop", "ShopPriceData", row, "{} costs more per piece than {}", offer.ShopID, other.ShopID);
      const bool isDirect = offer.PriceType == CurrencyType::Crystal && other.PriceType == CurrencyType::Gem;
      // Converts the price in crystals into gems. At 100 gems per crystal, a piece for 3 crystals
      // is worth 300 gems, so it is reported if another offer sells the piece for 250 gems.
      if (isDirect && getUnitPrice(offer) * gemsPerCrystal > getUnitPrice(other) * 1.001)
        ReportError("Table_Shop", "ShopPriceData", row, "{} costs more crystals than the gems for {}", offer.ShopID,
                    other.ShopID);
    }
  }
}

namespace {
// Estimates how often the special recruit gives each tier, in its first and second pick. It offers three heroes with
// random tiers. If none of them is Normal, the lowest tier may be lowered. A pick chooses one of the remaining tiers
// with the weights of that pick.
using PickRates = std::array<EnumArray<Tier, double>, 2>;
// Goes through all combinations of three tiers, weights each by its probability and adds up the
// picks it leads to. The results are fractions from 0 to 1, one array for each pick.
PickRates GetPickRates(const TableGotchaRatio_Special& board, const std::array<const TableGotchaRatio*, 2>& picks) {
  PickRates pickRates;
  // A lambda can't call itself by name, so it gets itself as its first argument. The return type
  // must be written out, because it has to be known at the call inside.
  const auto add = [&](const auto& self, std::multiset<Tier> remainingTiers, double probability, size_t no) -> void {
    double sum = 0;
    // The set drops duplicates, because a pick rolls a tier and not a hero. With the tiers Normal,
    // Normal and Epic and weights of 60 and 5, Normal is picked with 60 / 65, not 120 / 125.
    const std::set<Tier> tiers(remainingTiers.begin(), remainingTiers.end());
    for (const Tier tier : tiers) sum += picks[no]->GetRatio(tier);
    for (const Tier tier : tiers) {
      const double ratio = probability * picks[no]->GetRatio(tier) / sum;
      pickRates[no][tier] += ratio;
      std::multiset<Tier> others = remainingTiers;
      // Erases through an iterator to remove one hero. Erasing by value would remove all heroes of
      // this tier.
      others.erase(others.find(tier));
      if (no + 1 < picks.size()) self(self, others, ratio, no + 1);
    }
  };
  // The chance that the lowest tier is lowered, as a fraction and indexed by that tier. Normal
  // gets 0 because nothing is below it. The order must follow the values of Tier.
  const EnumArray<Tier, double> lowered({0, board.Rare2, board.Epic2, board.Legend2});
  for (const Tier first : enumValues<Tier>)
    for (const Tier second : enumValues<Tier>)
      for (const Tier third : enumValues<Tier>) {
        std::array tiers{first, second, third};
        double probability = 1;
        for (const Tier tier : tiers) probability *= board.GetTierRatio(tier) / 100;
        // A reference into the array, so lowering it below changes the offered tiers. If several
        // heroes share the lowest tier, only the first is lowered.
        Tier& lowest = *std::min_element(tiers.begin(), tiers.end());
        const double ratio = lowered[lowest];
        // The unchanged offer must be counted before the tier is lowered. If the lowest tier is
        // Epic and its chance is 0.25, the offer counts with 75 percent as it is, and with 25
        // percent with one Epic turned into Rare.
        add(add, {tiers.begin(), tiers.end()}, probability * (1 - ratio), 0);
        if (lowest > Tier::Normal) lowest = Tier(int(lowest) - 1);
        add(add, {tiers.begin(), tiers.end()}, probability * ratio, 0);
      }
  return pickRates;
}
}  // namespace

// Checks the drop rates, which players see as percentages.
void TableCheck::CheckDropRates() {
  const Table_Shop& shop = *Table_Shop::Instance();
  // Generic, because it adds up rows of two different types.
  const auto sum = [](const auto& row) { return row.Tier_Normal + row.Tier_Rare + row.Tier_Epic + row.Tier_Legend; };
  int index = 0;
  for (const TableGotchaRatio& recruit : shop.GotchaRatio) {
    if (std::abs(sum(recruit) - 100) > 0.01)
      ReportError("Table_Shop", "GotchaRatio", index, "the drop rates don't add up to 100 percent");
    ++index;
  }
  const std::array picks{shop.GetTableGotchaRatio(CurrencyType::Hero_Special),
                         shop.GetTableGotchaRatio(CurrencyType::Hero_Special2)};
  // Both picks are needed for the estimate. CheckShop reports a missing one.
  if (!picks[0] || !picks[1]) return;
  index = 0;
  for (const TableGotchaRatio_Special& level : shop.GotchaRatio_Special) {
    const int row = index++;
    // Compared exactly, unlike the rates above, because the rates of this sheet have to be whole
    // numbers.
    if (sum(level) != 100)
      ReportError("Table_Shop", "GotchaRatio_Special", row, "the drop rates don't add up to 100 percent");
    const PickRates pickRates = GetPickRates(level, picks);
    for (const Tier tier : enumValues<Tier>) {
      const float shownRate = level.GetTierRatio(tier);
      if (shownRate != std::floor(shownRate))
        ReportError("Table_Shop", "GotchaRatio_Special", row,
                    "the roll is a whole number, so {} percent isn't possible", shownRate);
      // Each pick may differ from the shown rate by a tenth of it: with 20 percent shown, 18 to 22
      // is accepted. A shown rate of 0 allows no difference at all.
      for (const EnumArray<Tier, double>& pickedRates : pickRates)
        if (std::abs(pickedRates[tier] * 100 - shownRate) > shownRate / 10)
          ReportError("Table_Shop", "GotchaRatio_Special", row,
                      "the drop rate of {} is shown as {} percent, but is {:.1f}", Name(tier), shownRate,
                      pickedRates[tier] * 100);
    }
  }
}

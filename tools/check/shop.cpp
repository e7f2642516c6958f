#include "tables/shop.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "engine/files/assets.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/resource_manager.h"
#include "shop/purchases.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"
#include "tools/check/tables.h"

namespace {
bool IsOfStages(InAppProduct product) { return Name(product).starts_with("Shop_Package_HeroGrowth_"); }

// Adverts and stores are ways to pay, but not everywhere. Else it takes something that a player owns.
std::string WhyUnpaid(CurrencyType price, std::initializer_list<CurrencyType> others = {}) {
  if (UserResourceManager::CanGrant(price) || std::ranges::count(others, price)) return "";
  return fmt::format("nobody can pay for it with {}: take Gem, Crystal ...", Name(price));
}
}  // namespace

void TableCheck::Shop() {
  const Table_Shop& shop = *Table_Shop::Instance();
  for (const char* id :
       {"Hero_Silver_01", "Hero_Silver_02", "Hero_Gold_01", "Relic_Silver_01", "Relic_Gold_01", "Gem_01", "Energy_01",
        "Hero_Special_01", "Hero_Special_02", "Hero_Special_01_01", "Hero_Special_01_02", "Hero_Special_01_03",
        "Hero_Special_02_01", "Hero_Special_02_02", "Hero_Special_02_03", "Hero_Special_Retry", "Hero_Special_Pity"})
    if (!shop.GetTableShopPriceData(id)) Complain("Table_Shop", "ShopPriceData", "{} is missing", id);
  const TableShopPriceData* half = shop.GetTableShopPriceData("zimo_aos_shop_crystaljar_01");
  const TableShopPriceData* full = shop.GetTableShopPriceData("zimo_aos_shop_crystaljar_02");
  if (!half || !full || half->Reward <= 0 || half->Reward >= full->Reward)
    Complain("Table_Shop", "ShopPriceData", "the crystal jar needs two sizes, the second larger than the first");
  for (const auto& entry : NamesOf(InAppProduct{}).Entries()) {
    const auto product = InAppProduct(entry.value);
    if (product == InAppProduct::None || product == InAppProduct::test) continue;
    const std::string id = shop.GetShopID(product);
    if (id.empty())
      Complain("Table_Shop", "ShopKeyData", "{} is missing", entry.name);
    else if (!shop.IsPackage(id) && !shop.GetTableShopPriceData(id))
      Complain("Table_Shop", "ShopPackageData", "{} is sold nowhere", id);
  }

  // A draw is made by whoever sells it. As a plain amount nobody could do anything with it.
  const auto isOfAudition = [](CurrencyType type) {
    return type == CurrencyType::Hero_Special || type == CurrencyType::Hero_Special2;
  };
  int sold = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    const bool hasPrice =
        offer.PriceType == CurrencyType::InApp || offer.PriceType == CurrencyType::Free || offer.Price > 0;
    if (offer.PriceType == CurrencyType::None || !hasPrice)
      Complain("Table_Shop", "ShopPriceData", sold, "{} has no price", offer.ShopID);
    if (!IsSold(offer) && !isOfAudition(offer.RewardType))
      Complain("Table_Shop", "ShopPriceData", sold, "{} would be paid for and give nothing: {} {}", offer.ShopID,
               offer.RewardValue, Name(offer.RewardType));
    ++sold;
  }
  int drawn = 0;
  for (const TableGotchaRatio& recruit : shop.GotchaRatio) {
    if (UserResourceManager::CanGrant(recruit.RewardType))
      Complain("Table_Shop", "GotchaRatio", drawn, "{} is drawn, but UserResourceManager::CanGrant takes it for goods",
               Name(recruit.RewardType));
    ++drawn;
  }

  EachRow("Table_Shop", "ShopPriceData", shop.ShopPriceData, [&](const TableShopPriceData& offer, const auto& say) {
    const InAppProduct product = shop.GetInAppProduct_ShopID(offer.ShopID);
    const bool isJar = product == InAppProduct::Shop_CrystalJar_01 || product == InAppProduct::Shop_CrystalJar_02;
    const bool isFree = offer.PriceType == CurrencyType::Free || offer.PriceType == CurrencyType::InApp;
    if (isFree && !isJar && offer.Cooltime < 1)
      say(fmt::format(
          "{} costs nothing, and could be taken at every tap: \"Cooltime\" is missing, the seconds until it "
          "comes again",
          offer.ShopID));
    const bool isDraw = !UserResourceManager::CanGrant(offer.RewardType);
    if (offer.PriceType == CurrencyType::Ad && isDraw && offer.Cooltime < 1 && offer.Price > 0 && offer.Price < 60)
      say(fmt::format(
          "{} comes again after {} seconds: where an advert pays, \"PriceValue\" is that pause, and not how "
          "many adverts",
          offer.ShopID, offer.PriceValue));
  });
  EachRow("Table_Shop", "PitySystem", shop.PitySystem, [&](const TablePitySystem& pity, const auto& say) {
    for (const TableShopPriceData& offer : shop.ShopPriceData)
      if (offer.RewardType == pity.RewardType && offer.Reward > pity.PityCount)
        say(fmt::format("{} draws {} at once, but only one of them is sure: \"PityCount\" should be {} or more",
                        offer.ShopID, offer.RewardValue, offer.RewardValue));
  });

  // What is bought is remembered by its product, and the store knows it by its key.
  int index = 0;
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    if (shop.GetInAppProduct_ShopID(offer.ShopID) == InAppProduct::None)
      Complain("Table_Shop", "ShopPackageData", index, "{} has no row in ShopKeyData", offer.ShopID);
    ++index;
  }
  index = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    if (offer.PriceType == CurrencyType::InApp && shop.GetInAppProduct_ShopID(offer.ShopID) == InAppProduct::None)
      Complain("Table_Shop", "ShopPriceData", index, "{} has no row in ShopKeyData", offer.ShopID);
    ++index;
  }
  index = 0;
  for (const TableShopKeyData& product : shop.ShopKeyData) {
    if (product.AOSKey.empty() || product.iOSKey.empty())
      Complain("Table_Shop", "ShopKeyData", index, "{} lacks its key in a store", product.ShopID);
    ++index;
  }

  index = 0;
  for (const TableDailyShopData& offer : shop.DailyShopData) {
    const int row = index++;
    const int most = Function::IsHeroCard(offer.RewardType) ? 7
                     : Function::IsStone(offer.RewardType)  ? 18
                                                            : offer.RewardValue_Max;
    if (offer.RewardValue_Max > most)
      Complain("Table_Shop", "DailyShopData", row, "more than {} would be cheaper than fewer", most);
    if (!UserResourceManager::CanGrant(offer.RewardType))
      Complain("Table_Shop", "DailyShopData", row, "{} is nothing that a player can own", Name(offer.RewardType));
    if (offer.RewardType == CurrencyType::Hero || offer.RewardType == CurrencyType::Relic)
      Complain("Table_Shop", "DailyShopData", row, "a {} is drawn by its tier: take {}_Card_Normal, {}_Card_Rare ...",
               Name(offer.RewardType), Name(offer.RewardType), Name(offer.RewardType));
    if (offer.RewardValue_Min < 1 || offer.RewardValue_Max < offer.RewardValue_Min)
      Complain("Table_Shop", "DailyShopData", row, "the amounts should go from one upwards");
    const bool isRift =
        offer.RewardType == CurrencyType::RiftStone || offer.RewardType == CurrencyType::DungeonTicket_Rift;
    if (offer.ItemNo == 1 && isRift)
      Complain("Table_Shop", "DailyShopData", row,
               "the first item stands in for the others, so it can't wait for the rift");
    if (offer.RewardType == CurrencyType::RiftStone && offer.RewardValue_Min != offer.RewardValue_Max)
      Complain("Table_Shop", "DailyShopData", row, "a rift stone needs one level, not a range");
    if (offer.PriceType != CurrencyType::Free && offer.PriceValue < 1)
      Complain("Table_Shop", "DailyShopData", row, "has no price");
    if (const std::string reason = WhyUnpaid(offer.PriceType, {CurrencyType::Free}); !reason.empty())
      Complain("Table_Shop", "DailyShopData", row, "{}", reason);
  }
  for (int no = 1; no <= 6; ++no)
    if (!shop.GetTableDailyShopData(no)) Complain("Table_Shop", "DailyShopData", "place {} is empty", no);
  for (const auto& [page, no] : {std::pair{1, 1}, std::pair{2, 1}, std::pair{2, 2}, std::pair{2, 3}, std::pair{3, 1}})
    if (!shop.GetTableExchangeData(page, no)) Complain("Table_Shop", "ExchangeShopData", "{} {} is missing", page, no);
  index = 0;
  for (const TableExchangeData& offer : shop.ExchangeShopData) {
    if (offer.PriceValue < 1) Complain("Table_Shop", "ExchangeShopData", index, "has no price");
    if (const std::string reason = WhyUnpaid(offer.PriceType); !reason.empty())
      Complain("Table_Shop", "ExchangeShopData", index, "{}", reason);
    if (Function::IsHeroCard(offer.RewardType01) != (offer.Page == 1) ||
        Function::IsHeroCard(offer.RewardType02) != (offer.Page == 2))
      Complain("Table_Shop", "ExchangeShopData", index, "page {} has its heroes in the other place", offer.Page);
    ++index;
  }
  for (const CurrencyType recruit : {CurrencyType::Hero_Silver, CurrencyType::Hero_Gold, CurrencyType::Hero_Special,
                                     CurrencyType::Hero_Special2, CurrencyType::Relic_Silver, CurrencyType::Relic_Gold})
    if (!shop.GetTableGotchaRatio(recruit)) Complain("Table_Shop", "GotchaRatio", "{} is missing", Name(recruit));
  if (shop.MaxSpecialGotchaRatioLevel != 20 || shop.MaxSpecialGotchaCardCountLevel != 20)
    Complain("Table_Shop", "GotchaRatio_Special", "should have twenty levels, as should the card counts");
  index = 0;
  for (const TableGotchaCardCount_Special& cards : shop.GotchaCardCount_Special) {
    if (std::min({cards.Normal_Min, cards.Rare_Min, cards.Epic_Min, cards.Legend_Min}) < 1)
      Complain("Table_Shop", "GotchaCardCount_Special", index, "an offer without cards");
    ++index;
  }
}

// Packages: what somebody pays for comes, and as often as its row means.
void TableCheck::Bundles() {
  using enum InAppProduct;
  const Table_Shop& shop = *Table_Shop::Instance();
  int index = 0;
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    const int row = index++;
    const auto complain = [&](std::string_view fault) { Complain("Table_Shop", "ShopPackageData", row, "{}", fault); };
    const InAppProduct product = shop.GetInAppProduct_ShopID(offer.ShopID);
    if (offer.RewardDictionary.empty()) complain("gives nothing");
    if (offer.BuyCount < 1) complain("\"BuyCount\" is missing, so there is none to buy");
    if (offer.PriceType == CurrencyType::None)
      complain("\"PriceType\" is missing: Gem, Crystal, Free ...");
    else if (const std::string reason = WhyUnpaid(offer.PriceType, {CurrencyType::Free, CurrencyType::InApp});
             !reason.empty())
      complain(reason);
    else if (offer.PriceType != CurrencyType::InApp && offer.PriceType != CurrencyType::Free && offer.Price < 1)
      complain(fmt::format("\"PriceValue\" is missing: so many {}", Name(offer.PriceType)));

    if (offer.PriceType == CurrencyType::Free && offer.Price > 0)
      complain(fmt::format("is free, and has the price {}", offer.PriceValue));

    // The game begins the time of some: after a battle that was lost, or when a hero comes.
    const BigInteger* hero = offer.RewardDictionary.Find(CurrencyType::Hero);
    const bool isOfHero = hero && offer.ShopID == fmt::format("zimo_aos_shop_growth_{}", hero->ToInt());
    if (offer.Period > 0) {
      if (!isOfHero && !IsOfStages(product))
        complain(
            "\"Period\" hides it for good: only products called Shop_Package_HeroGrowth_..., and those of a new hero, "
            "are offered for a time");
      bool hasStage = isOfHero;
      for (int level = 1; level <= Table_InGameStage::Instance()->MaxChapter * Function::StageCount(); ++level)
        hasStage |= offer.CheckCondition(product, level);
      if (IsOfStages(product) && !hasStage)
        complain("\"Condition\" names no stage after which it is offered, as in \"6,7,8\"");
      continue;
    }
    if (hero) complain("a hero can only be sold for a time: \"Period\" is missing, without which there is no limit");
    const bool isOnce =
        product == Shop_Package_Starter_01 || std::ranges::any_of(offer.RewardDictionary.Keys(), Function::IsPermanent);
    if (!isOnce && !offer.Refill) complain("\"Refill\": true is missing: without it there never is one to buy");
    if (offer.Refill && offer.Cooltime < 1)
      complain("\"Cooltime\" is missing: the seconds until it can be bought again");
  }
}

namespace {
// What the shop's own pieces make of their rows.
void CheckCell(const DataNode& cell) {
  const Table_Shop& shop = *Table_Shop::Instance();
  if (const DataNode* id = cell.Find("shopID"), *asks = cell.Find("needsLevel"); id && asks) {
    const TableShopPackageData* package = shop.GetTableShopPackageData(id->text);
    if (package && (package->Condition.empty() || !IsAmount(package->Condition)))
      asks->ReportError(fmt::format("the \"Condition\" of {} is no level of the player", id->text));
  }
  if (cell.key != "items") return;
  const TableShopPriceData* first = nullptr;  // whose tickets decide which one is offered
  for (const DataNode& item : cell)
    if (const DataNode* id = item.Find("ShopID"))
      if (const TableShopPriceData* offer = shop.GetTableShopPriceData(id->text)) {
        if (!first) first = offer;
        if (offer->PriceType != first->PriceType)
          id->ReportError(fmt::format("{} costs {}, and the first one here {}", id->text, Name(offer->PriceType),
                                      Name(first->PriceType)));
      }
}
}  // namespace

// What is always on sale needs a place in a layout, or somebody in the program who offers it.
void TableCheck::Offers() {
  const Table_Shop& shop = *Table_Shop::Instance();
  std::set<std::string, std::less<>> offered;
  for (const std::string& layout : AssetNames("layouts"))
    EachNode("layouts/" + layout, [&](const DataNode& node) {
      if ((node.key != "shopID" && node.key != "ShopID") || node.text.empty()) return;
      offered.emplace(node.text);
      if (!shop.IsPackage(node.text) && !shop.GetTableShopPriceData(node.text))
        node.ReportError(fmt::format("there is no offer \"{}\"", node.text));
    });
  for (const std::string& layout : AssetNames("layouts")) EachNode("layouts/" + layout, CheckCell);
  if (!HasSource()) return;
  for (const SourceName& product : NamesInSource("InAppProduct::"))
    if (const auto named = Parse<InAppProduct>(product.name)) offered.insert(shop.GetShopID(*named));
  for (std::string& text : TextsInSource()) offered.insert(std::move(text));
  int index = 0;
  for (const TableShopPackageData& offer : shop.ShopPackageData) {
    if (offer.Period <= 0 && !offered.contains(offer.ShopID))
      Complain("Table_Shop", "ShopPackageData", index, "{} has no place in any layout", offer.ShopID);
    ++index;
  }
  index = 0;
  for (const TableShopPriceData& offer : shop.ShopPriceData) {
    if (!offered.contains(offer.ShopID))
      Complain("Table_Shop", "ShopPriceData", index, "{} has no place in any layout", offer.ShopID);
    ++index;
  }
}

// Whoever takes more at once pays no more for each, and crystals buy a thing better than the gems that they buy.
void TableCheck::Prices() {
  const std::vector<TableShopPriceData>& offers = Table_Shop::Instance()->ShopPriceData;
  const auto price = [](const TableShopPriceData& offer) {
    if (offer.PriceType != CurrencyType::InApp) return offer.PriceType == CurrencyType::Ad ? 0 : offer.Price.ToDouble();
    const size_t digits = offer.PriceValue.find_first_of("0123456789");  // "$4.99"
    return digits == std::string::npos ? 0 : std::atof(offer.PriceValue.c_str() + digits);
  };
  const auto each = [&](const TableShopPriceData& offer) { return price(offer) / offer.Reward.ToDouble(); };
  const auto family = [](const TableShopPriceData& offer) {
    return offer.ShopID.substr(0, offer.ShopID.find_last_not_of("0123456789") + 1);
  };
  double gems = 0;  // for a crystal
  for (const TableShopPriceData& offer : offers)
    if (offer.PriceType == CurrencyType::Crystal && offer.RewardType == CurrencyType::Gem)
      gems = std::max(gems, 1 / each(offer));

  int index = 0;
  for (const TableShopPriceData& offer : offers) {
    const int row = index++;
    for (const TableShopPriceData& other : offers) {
      if (other.RewardType != offer.RewardType || price(other) <= 0) continue;
      const bool isLarger =
          offer.PriceType == other.PriceType && family(offer) == family(other) && offer.Reward > other.Reward;
      if (isLarger && each(offer) > each(other) * 1.001)
        Complain("Table_Shop", "ShopPriceData", row, "{} is dearer by the piece than {}", offer.ShopID, other.ShopID);
      const bool isDirect = offer.PriceType == CurrencyType::Crystal && other.PriceType == CurrencyType::Gem;
      if (isDirect && each(offer) * gems > each(other) * 1.001)
        Complain("Table_Shop", "ShopPriceData", row, "{} costs more crystals than the gems for {}", offer.ShopID,
                 other.ShopID);
    }
  }
}

namespace {
// How often, very nearly, each tier is picked from the board of the special recruit, first and second. Three tiers are
// drawn; where none is Normal, one may be lowered; a pick then takes a tier that is there, by the weights of the pick.
using PickOdds = std::array<PerMember<Tier, double>, 2>;
PickOdds GetPickOdds(const TableGotchaRatio_Special& board, const std::array<const TableGotchaRatio*, 2>& picks) {
  PickOdds odds;
  const auto add = [&](const auto& self, std::multiset<Tier> there, double chance, size_t no) -> void {
    double sum = 0;
    const std::set<Tier> tiers(there.begin(), there.end());
    for (const Tier tier : tiers) sum += picks[no]->GetRatio(tier);
    for (const Tier tier : tiers) {
      const double share = chance * picks[no]->GetRatio(tier) / sum;
      odds[no][tier] += share;
      std::multiset<Tier> others = there;
      others.erase(others.find(tier));
      if (no + 1 < picks.size()) self(self, others, share, no + 1);
    }
  };
  const PerMember<Tier, double> lowered({0, board.Rare2, board.Epic2, board.Legend2});
  for (const Tier first : members<Tier>)
    for (const Tier second : members<Tier>)
      for (const Tier third : members<Tier>) {
        std::array tiers{first, second, third};
        double chance = 1;
        for (const Tier tier : tiers) chance *= board.GetTierRatio(tier) / 100;
        Tier& lowest = *std::min_element(tiers.begin(), tiers.end());
        const double share = lowered[lowest];
        add(add, {tiers.begin(), tiers.end()}, chance * (1 - share), 0);
        if (lowest > Tier::Normal) lowest = Tier(int(lowest) - 1);
        add(add, {tiers.begin(), tiers.end()}, chance * share, 0);
      }
  return odds;
}
}  // namespace

// Players read these weights as percents.
void TableCheck::Odds() {
  const Table_Shop& shop = *Table_Shop::Instance();
  const auto sum = [](const auto& row) { return row.Tier_Normal + row.Tier_Rare + row.Tier_Epic + row.Tier_Legend; };
  int index = 0;
  for (const TableGotchaRatio& recruit : shop.GotchaRatio) {
    if (std::abs(sum(recruit) - 100) > 0.01)
      Complain("Table_Shop", "GotchaRatio", index, "the odds don't make 100 percent");
    ++index;
  }
  const std::array picks{shop.GetTableGotchaRatio(CurrencyType::Hero_Special),
                         shop.GetTableGotchaRatio(CurrencyType::Hero_Special2)};
  if (!picks[0] || !picks[1]) return;
  index = 0;
  for (const TableGotchaRatio_Special& level : shop.GotchaRatio_Special) {
    const int row = index++;
    if (sum(level) != 100) Complain("Table_Shop", "GotchaRatio_Special", row, "the odds don't make 100 percent");
    const PickOdds odds = GetPickOdds(level, picks);
    for (const Tier tier : members<Tier>) {
      const float promised = level.GetTierRatio(tier);
      if (promised != std::floor(promised))
        Complain("Table_Shop", "GotchaRatio_Special", row, "the roll is a whole number: {} percent can't be drawn",
                 promised);
      for (const PerMember<Tier, double>& picked : odds)
        if (std::abs(picked[tier] * 100 - promised) > promised / 10)
          Complain("Table_Shop", "GotchaRatio_Special", row, "{} is promised with {} percent, and picked with {:.1f}",
                   Name(tier), promised, picked[tier] * 100);
    }
  }
}

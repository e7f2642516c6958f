/*
 * Sells draws from a board of heroes and replaces the board. The number of heroes already drawn,
 * counted from the board itself, decides which table row applies, and that row leads to both the
 * price and the chances. RecruitSpecial brings these together: it checks, takes the payment, draws
 * a number and records the pick, which in turn moves the next call to the next row.
 * RerollSpecialRecruit starts over with a new board, for free or for a price.
 */
#include "shop/audition.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/chance.h"
#include "net/network.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"

namespace {
UserShopData& Shop() { return UserDataManager::UserShopData; }
bool IsLesson() { return Session::Current().CurrentTutorial == TutorialType::Tutorial_RecruitHero_Special; }

bool Pay(const SpecialRecruitPrice& price, const std::string& eventName) {
  return UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, eventName);
}

// Subtracts the chances from the roll until nothing is left. With 50, 30 and 20 percent, a roll of
// 65 leaves 15 after the first and -15 after the second, so the second is drawn. If rounding
// leaves a small rest, the last entry with a chance wins; 0 means that none had one.
int DrawNo(const OrderedMap<int, float>& chances) {
  float roll = GetRandom().Float(0, 100);
  int drawn = 0;
  for (const auto& [no, percent] : chances) {
    if (percent <= 0) continue;
    drawn = no;
    if ((roll -= percent) <= 0) break;
  }
  return drawn;
}
}  // namespace

int CountSpecialRecruits() {
  return int(std::ranges::count_if(Shop().HeroSpecialRecruitDataDictionary,
                                   [](const auto& offer) { return offer.second.IsRecruit; }));
}

const TableShopPriceData* GetSpecialRecruitRow(int mul) {
  const int picks = CountSpecialRecruits();
  if (picks > 1) return nullptr;
  // After one pick, mul 3 gives the key Hero_Special_02_03.
  return Table_Shop::Instance()->GetTableShopPriceData(
      fmt::format("Hero_Special_{:02}_{:02}", picks + 1, std::clamp(mul, 1, 3)));
}

std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int mul) {
  const TableShopPriceData* row = GetSpecialRecruitRow(mul);
  if (!row) return {};
  const bool isFirst = CountSpecialRecruits() == 0;
  if (isFirst && IsLesson()) return SpecialRecruitPrice{row->PriceType, 0};
  // Money makes the first pick dearer each time.
  if (isFirst && (row->PriceType == CurrencyType::Gold || row->PriceType == CurrencyType::Gem))
    if (const auto* gold = Table_Shop::Instance()->GetTableGotchaSpecialGold(Shop().SpecialRecruitGoldCount))
      return SpecialRecruitPrice{row->PriceType, gold->Value * std::clamp(mul, 1, 3)};
  // Also used when the table has no step for the count. The row was already chosen by mul, so its
  // price isn't multiplied.
  return SpecialRecruitPrice{row->PriceType, row->Price};
}

OrderedMap<int, float> GetSpecialRecruitDropRates(int mul) {
  const TableShopPriceData* row = GetSpecialRecruitRow(mul);
  const TableGotchaRatio* ratio = row ? Table_Shop::Instance()->GetTableGotchaRatio(row->RewardType) : nullptr;
  OrderedMap<Tier, std::vector<int>> tiers;
  if (ratio)
    for (const auto& [no, offer] : Shop().HeroSpecialRecruitDataDictionary)
      if (const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer.CharacterType);
          hero && !offer.IsRecruit)
        tiers[hero->Tier].push_back(no);
  float total = 0;
  // Tiers without a hero left are not counted, so the chances still add up to 100. With ratios 6
  // and 2 and two heroes in the first tier, these get 100 * 6 / 8 / 2 = 37.5 each and the hero of
  // the other tier gets 25.
  for (const Tier tier : tiers.Keys()) total += ratio->GetRatio(tier);
  OrderedMap<int, float> chances;
  for (const auto& [tier, numbers] : tiers)
    for (const int no : numbers)
      chances[no] = 100 * (total > 0 ? ratio->GetRatio(tier) / total : 1 / float(tiers.size())) / float(numbers.size());
  return chances;
}

std::optional<SpecialRecruitPick> RecruitSpecial(int mul) {
  mul = std::clamp(mul, 1, 3);
  const std::optional<SpecialRecruitPrice> price = GetSpecialRecruitPrice(mul);
  const OrderedMap<int, float> chances = GetSpecialRecruitDropRates(mul);
  // Is kept because SetHeroSpecialRecruitSelected changes the count, and isFirst is needed again
  // after it.
  const bool isFirst = CountSpecialRecruits() == 0;
  if (!price || chances.empty() || (!IsLesson() && !Network::Require())) return {};
  if (!Pay(*price, isFirst ? "S_Contest_First" : "S_Contest_OneMore")) return {};

  Analytics::LogDesignEvent(isFirst ? fmt::format("Shop:HeroSpecial:Recruit:{}", int(Shop().SpecialRecruitGoldCount))
                                    : "Shop:HeroSpecial:OneMore");
  Analytics::LogDesignEvent(fmt::format("Shop:HeroSpecial:CardCount:{}", mul));

  const int no = DrawNo(chances), level = Shop().SpecialRecruitLevel;
  const HeroRecruitSpecialData& offer = *Shop().GetHeroSpecialRecruitData(no);
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  SpecialRecruitPick pick{no, offer.CharacterType, offer.Count * mul};
  if (Table_Character::Instance()->GetCharacterData(pick.hero)->Tier != Tier::Legend) {
    // Both flags are read before the pick is recorded, since the new cards may change the answers.
    pick.isNew = !heroes.HeroCardLevelDictionary.contains(pick.hero);
    pick.isSoulStone = heroes.NeedsNoCards(pick.hero);
  }
  Shop().SetHeroSpecialRecruitSelected(no, mul, price->amount);
  if (isFirst) Shop().AddSpecialRecruitGoldCount();
  pick.isLevelUp = Shop().SpecialRecruitLevel > level;
  return pick;
}

bool IsSpecialRerollFree() {
  return CountSpecialRecruits() > 1 || TimeManager::GetCurrentTime(true) >= UserDataManager::SpecialRecruitTime();
}

bool RerollSpecialRecruit() {
  // A board with fewer than two picks needs the network even if the offer's time is over.
  if (CountSpecialRecruits() < 2 && !Network::Require()) return false;
  if (!IsSpecialRerollFree()) {
    const TableShopPriceData* row = Table_Shop::Instance()->GetTableShopPriceData("Hero_Special_Retry");
    if (!row || !Pay({row->PriceType, row->Price}, "S_Contest_Retry")) return false;
    Analytics::LogDesignEvent("Shop:HeroSpecial:Retry");
  } else if (CountSpecialRecruits() > 1) {
    Analytics::LogDesignEvent("Shop:HeroSpecial:Abandon");
  }
  Shop().RerollSpecialRecruit();
  return true;
}

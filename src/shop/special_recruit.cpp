/*
 * Runs a board of heroes whose offers are in UserShopData. The number of offers marked IsRecruit
 * selects the price row, ends the recruiting at two, and then makes a new board free.
 * RecruitSpecial reads the price and the chances from this state, takes the payment, rolls a hero,
 * and records his offer as recruited, which changes the state for the next call.
 * RerollSpecialRecruit starts over with a new board.
 */
#include "shop/special_recruit.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/game_random.h"
#include "net/network.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"

namespace {
UserShopData& Shop() { return UserDataManager::UserShopData; }
bool IsRecruitTutorialRunning() {
  return Session::Current().CurrentTutorial == TutorialType::Tutorial_RecruitHero_Special;
}

bool Pay(const SpecialRecruitPrice& price, const std::string& eventName) {
  return UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, eventName);
}

int RollHeroNumber(const OrderedMap<int, float>& dropRates) {
  // With chances of 50, 30 and 20, a roll of 65 leaves 15 after the first hero, and the second
  // takes it below 0 and wins. If rounding leaves a rest at the end, the last hero with a chance
  // above 0 wins. Without such a hero, the result is 0.
  float roll = GetRandom().Float(0, 100);
  int rolledNumber = 0;
  for (const auto& [number, percent] : dropRates) {
    if (percent <= 0) continue;
    rolledNumber = number;
    if ((roll -= percent) <= 0) break;
  }
  return rolledNumber;
}
}  // namespace

int GetSpecialRecruitCount() {
  return int(std::ranges::count_if(Shop().HeroSpecialRecruitDataDictionary,
                                   [](const auto& offer) { return offer.second.IsRecruit; }));
}

const TableShopPriceData* GetSpecialRecruitRow(int mul) {
  const int recruitCount = GetSpecialRecruitCount();
  if (recruitCount > 1) return nullptr;
  // After one recruit, a multiplier of 3 gives Hero_Special_02_03.
  return Table_Shop::Instance()->GetTableShopPriceData(
      fmt::format("Hero_Special_{:02}_{:02}", recruitCount + 1, std::clamp(mul, 1, 3)));
}

std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int mul) {
  const TableShopPriceData* row = GetSpecialRecruitRow(mul);
  if (!row) return {};
  // Only the first recruit can be free in the tutorial or use the rising price. A step contains
  // the price for multiplier 1, so 500 becomes 1500 for 3; the row's own price needs no factor,
  // because the row was already chosen by the multiplier.
  const bool isFirst = GetSpecialRecruitCount() == 0;
  if (isFirst && IsRecruitTutorialRunning()) return SpecialRecruitPrice{row->PriceType, 0};
  // The price of a board's first recruit rises each time if it is paid in gold or gems.
  if (isFirst && (row->PriceType == CurrencyType::Gold || row->PriceType == CurrencyType::Gem))
    if (const auto* priceStep = Table_Shop::Instance()->GetTableGotchaSpecialGold(Shop().SpecialRecruitGoldCount))
      return SpecialRecruitPrice{row->PriceType, priceStep->Value * std::clamp(mul, 1, 3)};
  return SpecialRecruitPrice{row->PriceType, row->Price};
}

OrderedMap<int, float> GetSpecialRecruitDropRates(int mul) {
  const TableShopPriceData* row = GetSpecialRecruitRow(mul);
  const TableGotchaRatio* tierRates = row ? Table_Shop::Instance()->GetTableGotchaRatio(row->RewardType) : nullptr;
  OrderedMap<Tier, std::vector<int>> heroNumbersByTier;
  if (tierRates)
    for (const auto& [no, offer] : Shop().HeroSpecialRecruitDataDictionary)
      if (const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer.CharacterType);
          hero && !offer.IsRecruit)
        heroNumbersByTier[hero->Tier].push_back(no);
  // Only tiers still on the board count, so the percentages add up to 100 again. With a ratio of 6
  // for a tier with two heroes and 2 for a tier with one, the total is 8: the two get 37.5 each,
  // the third 25. If the total is 0, each tier gets the same share.
  float total = 0;
  for (const Tier tier : heroNumbersByTier.Keys()) total += tierRates->GetRatio(tier);
  OrderedMap<int, float> dropRates;
  for (const auto& [tier, numbers] : heroNumbersByTier)
    for (const int no : numbers)
      dropRates[no] = 100 * (total > 0 ? tierRates->GetRatio(tier) / total : 1 / float(heroNumbersByTier.size())) /
                      float(numbers.size());
  return dropRates;
}

std::optional<SpecialRecruitResult> RecruitSpecial(int mul) {
  mul = std::clamp(mul, 1, 3);
  // Price, chances and `isFirst` must be read before SetHeroSpecialRecruitSelected, which changes
  // the number of recruits they depend on.
  const std::optional<SpecialRecruitPrice> price = GetSpecialRecruitPrice(mul);
  const OrderedMap<int, float> dropRates = GetSpecialRecruitDropRates(mul);
  const bool isFirst = GetSpecialRecruitCount() == 0;
  if (!price || dropRates.empty() || (!IsRecruitTutorialRunning() && !Network::RequireConnection())) return {};
  if (!Pay(*price, isFirst ? "S_Contest_First" : "S_Contest_OneMore")) return {};

  Analytics::LogDesignEvent(isFirst ? fmt::format("Shop:HeroSpecial:Recruit:{}", int(Shop().SpecialRecruitGoldCount))
                                    : "Shop:HeroSpecial:OneMore");
  Analytics::LogDesignEvent(fmt::format("Shop:HeroSpecial:CardCount:{}", mul));

  const int no = RollHeroNumber(dropRates), previousLevel = Shop().SpecialRecruitLevel;
  const HeroRecruitSpecialData& offer = *Shop().GetHeroSpecialRecruitData(no);
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  SpecialRecruitResult pick{no, offer.CharacterType, offer.Count * mul};
  // These flags describe the player's heroes before the new cards arrive, so they are set before
  // the offer is recorded. They stay false for legendary heroes.
  if (Table_Character::Instance()->GetCharacterData(pick.hero)->Tier != Tier::Legend) {
    pick.isNew = !heroes.HeroCardLevelDictionary.contains(pick.hero);
    pick.isSoulStone = heroes.IsFullyAwake(pick.hero);
  }
  Shop().SetHeroSpecialRecruitSelected(no, mul, price->amount);
  if (isFirst) Shop().AddSpecialRecruitGoldCount();
  pick.isLevelUp = Shop().SpecialRecruitLevel > previousLevel;
  return pick;
}

bool IsSpecialRerollFree() {
  return GetSpecialRecruitCount() > 1 || TimeManager::GetCurrentTime(true) >= UserDataManager::SpecialRecruitTime();
}

bool RerollSpecialRecruit() {
  // After two recruits, a new board needs no connection. A board whose time is over still does,
  // although its replacement is free.
  if (GetSpecialRecruitCount() < 2 && !Network::RequireConnection()) return false;
  if (!IsSpecialRerollFree()) {
    const TableShopPriceData* row = Table_Shop::Instance()->GetTableShopPriceData("Hero_Special_Retry");
    if (!row || !Pay({row->PriceType, row->Price}, "S_Contest_Retry")) return false;
    Analytics::LogDesignEvent("Shop:HeroSpecial:Retry");
  } else if (GetSpecialRecruitCount() > 1) {
    Analytics::LogDesignEvent("Shop:HeroSpecial:Abandon");
  }
  Shop().RerollSpecialRecruit();
  return true;
}

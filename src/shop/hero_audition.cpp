/*
 * Lets the player recruit up to two heroes from a board of offers and replace the board. The state
 * lives in the shop data: the offers already marked as recruited tell which recruit comes next,
 * and from that follow the table row, the price and the drop rates. RecruitSpecial needs price and
 * rates from before the recruit is recorded, because recording it shifts them to the next one.
 * RerollSpecialRecruit can replace the offers whether or not both recruits were used.
 */
#include "shop/hero_audition.h"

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
constexpr int maxSpecialRecruits = 2, maxCardCountMultiplier = 3;

UserShopData& Shop() { return UserDataManager::UserShopData; }
bool IsRecruitTutorialRunning() {
  return Session::Current().CurrentTutorial == TutorialType::Tutorial_RecruitHero_Special;
}

bool Pay(const SpecialRecruitPrice& price, const std::string& eventName) {
  return UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, eventName);
}

// Takes the rates off the roll, one offer after the other, until it is used up. With 70 percent
// for offer 1 and 30 for offer 3, a roll of 80 leaves 10, then -20, so offer 3 is chosen. The
// number is noted before the subtraction, so a remainder caused by rounding still ends at the last
// offer with a rate above 0.
int RollOfferNo(const OrderedMap<int, float>& percentByOfferNo) {
  float remainingPercent = GetRandom().Float(0, 100);
  int rolledOfferNo = 0;
  for (const auto& [offerNo, dropRatePercent] : percentByOfferNo) {
    if (dropRatePercent <= 0) continue;
    rolledOfferNo = offerNo;
    remainingPercent -= dropRatePercent;
    if (remainingPercent <= 0) break;
  }
  return rolledOfferNo;
}
}  // namespace

int GetUsedSpecialRecruitCount() {
  return int(std::ranges::count_if(Shop().HeroSpecialRecruitDataDictionary,
                                   [](const auto& offer) { return offer.second.IsRecruit; }));
}

const TableShopPriceData* GetNextSpecialRecruitPriceRow(int cardCountMultiplier) {
  const int nextRecruitNo = GetUsedSpecialRecruitCount() + 1;
  if (nextRecruitNo > maxSpecialRecruits) return nullptr;
  // For the second recruit with a multiplier of 5, clamped to 3, the key is Hero_Special_02_03.
  return Table_Shop::Instance()->GetTableShopPriceData(fmt::format(
      "Hero_Special_{:02}_{:02}", nextRecruitNo, std::clamp(cardCountMultiplier, 1, maxCardCountMultiplier)));
}

std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int cardCountMultiplier) {
  const TableShopPriceData* row = GetNextSpecialRecruitPriceRow(cardCountMultiplier);
  if (!row) return {};
  const bool isFirstRecruitSinceReroll = GetUsedSpecialRecruitCount() == 0;
  if (isFirstRecruitSinceReroll && IsRecruitTutorialRunning()) return SpecialRecruitPrice{row->PriceType, 0};
  // A price in gold or gems rises with each board from which the player has recruited a hero.
  const bool hasRisingPrice = row->PriceType == CurrencyType::Gold || row->PriceType == CurrencyType::Gem;
  // A step holds the price for multiplier 1, so a value of 500 costs 1500 with multiplier 3. If
  // the table has no step for this count, the row's fixed price below applies.
  if (isFirstRecruitSinceReroll && hasRisingPrice)
    if (const auto* priceStep = Table_Shop::Instance()->GetTableGotchaSpecialGold(Shop().SpecialRecruitGoldCount))
      return SpecialRecruitPrice{row->PriceType,
                                 priceStep->Value * std::clamp(cardCountMultiplier, 1, maxCardCountMultiplier)};
  return SpecialRecruitPrice{row->PriceType, row->Price};
}

// If the row or its rates are missing, no offers are collected and the result is empty, which
// RecruitSpecial treats as a refusal.
OrderedMap<int, float> GetSpecialRecruitDropRates(int cardCountMultiplier) {
  const TableShopPriceData* row = GetNextSpecialRecruitPriceRow(cardCountMultiplier);
  const TableGotchaRatio* tierRates = row ? Table_Shop::Instance()->GetTableGotchaRatio(row->RewardType) : nullptr;
  OrderedMap<Tier, std::vector<int>> offerNosByTier;
  if (tierRates)
    for (const auto& [offerNo, offer] : Shop().HeroSpecialRecruitDataDictionary)
      if (const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer.CharacterType);
          hero && !offer.IsRecruit)
        offerNosByTier[hero->Tier].push_back(offerNo);
  float sumOfTierRates = 0;
  for (const Tier tier : offerNosByTier.Keys()) sumOfTierRates += tierRates->GetRatio(tier);
  OrderedMap<int, float> percentByOfferNo;
  for (const auto& [tier, offerNos] : offerNosByTier) {
    // Rates are scaled to the tiers still on the board. Rates of 3 and 1, with one offer left in
    // each tier, give 75 and 25 percent. If they add up to 0, the tiers share equally, which also
    // avoids dividing by 0.
    const float tierRatio =
        sumOfTierRates > 0 ? tierRates->GetRatio(tier) / sumOfTierRates : 1 / float(offerNosByTier.size());
    for (const int offerNo : offerNos) percentByOfferNo[offerNo] = 100 * tierRatio / float(offerNos.size());
  }
  return percentByOfferNo;
}

std::optional<SpecialRecruitResult> RecruitSpecial(int cardCountMultiplier) {
  cardCountMultiplier = std::clamp(cardCountMultiplier, 1, maxCardCountMultiplier);
  const std::optional<SpecialRecruitPrice> price = GetSpecialRecruitPrice(cardCountMultiplier);
  const OrderedMap<int, float> dropRates = GetSpecialRecruitDropRates(cardCountMultiplier);
  const bool isFirstRecruitSinceReroll = GetUsedSpecialRecruitCount() == 0;
  if (!price || dropRates.empty() || (!IsRecruitTutorialRunning() && !Network::RequireConnection())) return {};
  // Payment is the last condition, so a refusal for another reason costs nothing.
  if (!Pay(*price, isFirstRecruitSinceReroll ? "S_Contest_First" : "S_Contest_OneMore")) return {};

  Analytics::LogDesignEvent(isFirstRecruitSinceReroll
                                ? fmt::format("Shop:HeroSpecial:Recruit:{}", int(Shop().SpecialRecruitGoldCount))
                                : "Shop:HeroSpecial:OneMore");
  Analytics::LogDesignEvent(fmt::format("Shop:HeroSpecial:CardCount:{}", cardCountMultiplier));

  const int offerNo = RollOfferNo(dropRates), previousLevel = Shop().SpecialRecruitLevel;
  const HeroRecruitSpecialData& offer = *Shop().GetHeroSpecialRecruitData(offerNo);
  SpecialRecruitResult result{offerNo, offer.CharacterType, offer.Count * cardCountMultiplier};
  // For a legend, isNew stays false. The test must come before the recruit is recorded, since the
  // hero may then enter the dictionary.
  if (Table_Character::Instance()->GetCharacterData(result.hero)->Tier != Tier::Legend)
    result.isNew = !UserDataManager::UserHeroData.HeroCardLevelDictionary.contains(result.hero);
  Shop().SetHeroSpecialRecruitSelected(offerNo, cardCountMultiplier, price->amount);
  if (isFirstRecruitSinceReroll) Shop().AddSpecialRecruitGoldCount();
  result.isLevelUp = Shop().SpecialRecruitLevel > previousLevel;
  return result;
}

bool IsSpecialRerollFree() {
  return GetUsedSpecialRecruitCount() > 1 ||
         TimeManager::GetCurrentTime(inUtc) >= UserDataManager::SpecialRecruitTime();
}

bool RerollSpecialRecruit() {
  const bool areRecruitsUsedUp = GetUsedSpecialRecruitCount() >= maxSpecialRecruits;
  // With both recruits used, the board can be replaced offline, and it is free then. A reroll that
  // is free because of the time still needs the connection.
  if (!areRecruitsUsedUp && !Network::RequireConnection()) return false;
  if (!IsSpecialRerollFree()) {
    const TableShopPriceData* row = Table_Shop::Instance()->GetTableShopPriceData("Hero_Special_Retry");
    if (!row || !Pay({row->PriceType, row->Price}, "S_Contest_Retry")) return false;
    Analytics::LogDesignEvent("Shop:HeroSpecial:Retry");
  } else if (areRecruitsUsedUp) {
    Analytics::LogDesignEvent("Shop:HeroSpecial:Abandon");
  }
  Shop().RerollSpecialRecruit();
  return true;
}

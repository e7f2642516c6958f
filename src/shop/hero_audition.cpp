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
constexpr int maxSpecialRecruits = 2, maxCardMultiplier = 3;

UserShopData& Shop() { return UserDataManager::UserShopData; }
bool IsRecruitTutorialRunning() {
  return Session::Current().CurrentTutorial == TutorialType::Tutorial_RecruitHero_Special;
}

bool Pay(const SpecialRecruitPrice& price, const std::string& eventName) {
  return UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, eventName);
}

int RollHeroNumber(const OrderedMap<int, float>& percentByHeroNumber) {
  float remainingPercent = GetRandom().Float(0, 100);
  int rolledNumber = 0;
  for (const auto& [heroNumber, dropRatePercent] : percentByHeroNumber) {
    if (dropRatePercent <= 0) continue;
    rolledNumber = heroNumber;
    remainingPercent -= dropRatePercent;
    if (remainingPercent <= 0) break;
  }
  return rolledNumber;
}
}  // namespace

int GetSpecialRecruitCount() {
  return int(std::ranges::count_if(Shop().HeroSpecialRecruitDataDictionary,
                                   [](const auto& offer) { return offer.second.IsRecruit; }));
}

const TableShopPriceData* GetNextSpecialRecruitRow(int cardMultiplier) {
  const int nextRecruitNo = GetSpecialRecruitCount() + 1;
  if (nextRecruitNo > maxSpecialRecruits) return nullptr;
  return Table_Shop::Instance()->GetTableShopPriceData(
      fmt::format("Hero_Special_{:02}_{:02}", nextRecruitNo, std::clamp(cardMultiplier, 1, maxCardMultiplier)));
}

std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int cardMultiplier) {
  const TableShopPriceData* row = GetNextSpecialRecruitRow(cardMultiplier);
  if (!row) return {};
  const bool isFirst = GetSpecialRecruitCount() == 0;
  if (isFirst && IsRecruitTutorialRunning()) return SpecialRecruitPrice{row->PriceType, 0};
  // If the first recruit from a board costs gold or gems, the price rises after each first recruit.
  const bool hasRisingPrice = row->PriceType == CurrencyType::Gold || row->PriceType == CurrencyType::Gem;
  if (isFirst && hasRisingPrice)
    if (const auto* priceStep = Table_Shop::Instance()->GetTableGotchaSpecialGold(Shop().SpecialRecruitGoldCount))
      return SpecialRecruitPrice{row->PriceType, priceStep->Value * std::clamp(cardMultiplier, 1, maxCardMultiplier)};
  return SpecialRecruitPrice{row->PriceType, row->Price};
}

OrderedMap<int, float> GetSpecialRecruitDropRates(int cardMultiplier) {
  const TableShopPriceData* row = GetNextSpecialRecruitRow(cardMultiplier);
  const TableGotchaRatio* tierRates = row ? Table_Shop::Instance()->GetTableGotchaRatio(row->RewardType) : nullptr;
  OrderedMap<Tier, std::vector<int>> heroNumbersByTier;
  if (tierRates)
    for (const auto& [heroNumber, offer] : Shop().HeroSpecialRecruitDataDictionary)
      if (const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer.CharacterType);
          hero && !offer.IsRecruit)
        heroNumbersByTier[hero->Tier].push_back(heroNumber);
  float sumOfTierRates = 0;
  for (const Tier tier : heroNumbersByTier.Keys()) sumOfTierRates += tierRates->GetRatio(tier);
  OrderedMap<int, float> percentByHeroNumber;
  for (const auto& [tier, heroNumbers] : heroNumbersByTier) {
    const float tierRatio =
        sumOfTierRates > 0 ? tierRates->GetRatio(tier) / sumOfTierRates : 1 / float(heroNumbersByTier.size());
    for (const int heroNumber : heroNumbers)
      percentByHeroNumber[heroNumber] = 100 * tierRatio / float(heroNumbers.size());
  }
  return percentByHeroNumber;
}

std::optional<SpecialRecruitResult> RecruitSpecial(int cardMultiplier) {
  cardMultiplier = std::clamp(cardMultiplier, 1, maxCardMultiplier);
  const std::optional<SpecialRecruitPrice> price = GetSpecialRecruitPrice(cardMultiplier);
  const OrderedMap<int, float> dropRates = GetSpecialRecruitDropRates(cardMultiplier);
  const bool isFirst = GetSpecialRecruitCount() == 0;
  if (!price || dropRates.empty() || (!IsRecruitTutorialRunning() && !Network::RequireConnection())) return {};
  if (!Pay(*price, isFirst ? "S_Contest_First" : "S_Contest_OneMore")) return {};

  Analytics::LogDesignEvent(isFirst ? fmt::format("Shop:HeroSpecial:Recruit:{}", int(Shop().SpecialRecruitGoldCount))
                                    : "Shop:HeroSpecial:OneMore");
  Analytics::LogDesignEvent(fmt::format("Shop:HeroSpecial:CardCount:{}", cardMultiplier));

  const int heroNumber = RollHeroNumber(dropRates), previousLevel = Shop().SpecialRecruitLevel;
  const HeroRecruitSpecialData& offer = *Shop().GetHeroSpecialRecruitData(heroNumber);
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  SpecialRecruitResult result{heroNumber, offer.CharacterType, offer.Count * cardMultiplier};
  if (Table_Character::Instance()->GetCharacterData(result.hero)->Tier != Tier::Legend) {
    result.isNew = !heroes.HeroCardLevelDictionary.contains(result.hero);
    result.isSoulStone = heroes.IsFullyAwake(result.hero);
  }
  Shop().SetHeroSpecialRecruitSelected(heroNumber, cardMultiplier, price->amount);
  if (isFirst) Shop().AddSpecialRecruitGoldCount();
  result.isLevelUp = Shop().SpecialRecruitLevel > previousLevel;
  return result;
}

bool IsSpecialRerollFree() {
  return GetSpecialRecruitCount() > 1 || TimeManager::GetCurrentTime(true) >= UserDataManager::SpecialRecruitTime();
}

bool RerollSpecialRecruit() {
  const bool areRecruitsUsedUp = GetSpecialRecruitCount() >= maxSpecialRecruits;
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

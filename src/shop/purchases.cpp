/*
 * Sells and grants single products. BuyProduct refuses what can't be delivered or is still cooling
 * down, collects the payment or shows the advert, starts the cooldown, and only then lets
 * GrantProduct choose between relics, heroes and currencies by the reward type. In-app products
 * leave this path: they become pending purchases, and InAppManager calls GrantProduct later. Relic
 * boxes and recruits share RollTiers, which keeps a counter of unlucky rolls in UserShopData
 * across purchases.
 */
#include "shop/purchases.h"

#include <algorithm>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "net/network.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/packages.h"
#include "tables/character.h"
#include "tables/relic.h"

using enum CurrencyType;

namespace {
bool IsHeroRecruit(CurrencyType type) { return type == Hero_Silver || type == Hero_Gold; }
bool IsRelicBox(CurrencyType type) { return type == Relic_Silver || type == Relic_Gold; }
bool IsTutorialRunning(TutorialType tutorial) { return Session::Current().CurrentTutorial == tutorial; }

// ---- random rewards ----

// Returns `count` random tiers. The pity system guarantees that at least one of `PityCount` tiers in a row is
// `PityTier` or better.
std::vector<Tier> RollTiers(CurrencyType type, int count) {
  std::vector<Tier> tiers;
  // Tiers are rolled one by one because the keys of a single result would contain a repeated tier
  // only once.
  for (int i = 0; i < count; ++i)
    for (const Tier tier : Table_Shop::Instance()->GetShopRandomGotchaTier(type, 1).Keys()) tiers.push_back(tier);
  const TablePitySystem* pity = Table_Shop::Instance()->GetTablePitySystem(type);
  if (!pity || tiers.empty()) return tiers;

  UserShopData& shop = UserDataManager::UserShopData;
  const int rollsWithoutGoodTier = shop.GetGotchaCount(type);
  const int rollCount = int(tiers.size());
  const auto isGood = [pity](Tier tier) { return tier >= pity->PityTier; };
  // Counts from 1. If no tier is good, find_if returns the end, and 10 rolls give 11, one more
  // than was rolled.
  const int firstGoodRoll = int(std::ranges::find_if(tiers, isGood) - tiers.begin()) + 1;
  // With a PityCount of 10 and 7 rolls without a good tier, a good tier at roll 3 is the 10th and
  // still in time; at roll 4, it would be the 11th.
  const bool isGoodTierOverdue = rollsWithoutGoodTier + firstGoodRoll > pity->PityCount;
  if (isGoodTierOverdue) {
    const int guaranteedRoll = std::clamp(rollCount - rollsWithoutGoodTier, 1, rollCount);
    Tier& guaranteedTier = tiers[size_t(guaranteedRoll - 1)];
    guaranteedTier = std::max(guaranteedTier, pity->PityTier);  // keeps a better tier that was rolled
  }
  // Searching from the end gives the number of rolls after the last good tier. This must follow
  // the correction above, so that a guaranteed tier also counts.
  const int rollsSinceGoodTier = int(std::find_if(tiers.rbegin(), tiers.rend(), isGood) - tiers.rbegin());
  const bool hasGoodTier = rollsSinceGoodTier < rollCount;
  // The reset comes before the addition: if the 8th of 10 rolls was the last good one, the counter
  // becomes 2. Without a good tier there is no reset, so a single bad roll turns 7 into 8.
  if (hasGoodTier) shop.ResetGotchaCount(type);
  shop.AddGotchaCount(type, rollsSinceGoodTier);
  PlayerDataChanged(PlayerTopic::Packages).Emit();  // the shop shows how many rolls are left until the guaranteed tier
  return tiers;
}

std::vector<CharacterType> RollHeroes(CurrencyType recruitType, int count) {
  constexpr CharacterType tutorialHero = CharacterType::ElectricalScientist;
  // The tutorial ignores `count` and returns before RollTiers, so it doesn't change the pity
  // counter.
  if (IsTutorialRunning(TutorialType::Tutorial_RecruitHero)) return {tutorialHero};
  std::vector<CharacterType> heroes;
  for (const Tier tier : RollTiers(recruitType, count)) {
    const std::vector<CharacterType> candidates = Table_Character::Instance()->GetCharacterList(tier);
    if (!candidates.empty()) heroes.push_back(GetRandom().Pick(candidates));
  }
  return heroes;
}

std::vector<int> RollRelics(CurrencyType boxType, int count) {
  constexpr int tutorialRelicIdWithoutTier = 210001;  // a whetstone
  if (IsTutorialRunning(TutorialType::Tutorial_CollectRelic))
    return {Table_Relic::ConvertID(tutorialRelicIdWithoutTier, Tier::Normal)};
  const std::vector<int> relicIdsWithoutTier = Table_Relic::Instance()->GetRelicRealKeyList();
  std::vector<int> relicIds;
  // The tier and the relic are rolled independently, and ConvertID combines them into the id that
  // is stored.
  for (const Tier tier : RollTiers(boxType, count))
    if (!relicIdsWithoutTier.empty())
      relicIds.push_back(Table_Relic::ConvertID(GetRandom().Pick(relicIdsWithoutTier), tier));
  return relicIds;
}

// ---- granting rewards ----

void OpenRelicBox(const TableShopPriceData& product, Purchase& purchase) {
  for (const int relicId : RollRelics(product.RewardType, product.Reward.ToInt())) {
    UserDataManager::UserRelicData.AddRelicCount(relicId, 1);
    purchase.rewards[Relic].push_back(relicId);
  }
  OpenPopup<UIPopup_RelicBox>(product.RewardType, purchase.rewards);
  UploadSaveAtOnce();
}

void GrantHeroes(const TableShopPriceData& product, Purchase& purchase) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  purchase.heroes = RollHeroes(product.RewardType, product.Reward.ToInt());
  for (size_t i = 0; i < purchase.heroes.size(); ++i) {
    const CharacterType hero = purchase.heroes[i];
    // A legendary hero gives a piece instead of a card. He stays in `purchase.heroes`, but is
    // never marked as new or as a soul stone.
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == Tier::Legend) {
      UserDataManager::UserResourceData.AddCurrency(HeroPiece_Legend, 1);
    } else {
      // Both checks must precede AddHeroCard, which changes what the player owns. The index is
      // stored instead of the hero, because in one purchase the same hero can first use a card and
      // later turn one into a soul stone.
      if (!heroes.HeroCardLevelDictionary.contains(hero))
        purchase.newHeroes.push_back(hero);
      else if (heroes.IsFullyAwake(hero))
        purchase.soulStones.push_back(int(i));
      heroes.AddHeroCard(hero, 1);
    }
    QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 1);
  }
  const bool isGold = product.RewardType == Hero_Gold;
  const CurrencyType ticket = isGold ? HeroTicket_Gold : HeroTicket_Silver;
  // An advert can't pay for the next recruit, since its cooldown has already started, so the popup
  // gets the ticket of the same kind.
  const CurrencyType priceOfNextRecruit = product.PriceType == Ad ? ticket : product.PriceType;
  // The popup of the previous recruit may still be open.
  ClosePopup("UIPopup_HeroRecruitResult");
  OpenPopup<UIPopup_HeroRecruitResult>(priceOfNextRecruit, product.RewardType, purchase.heroes, purchase.newHeroes,
                                       purchase.soulStones);
  if (isGold) UploadSaveAtOnce();
}

void GrantCurrency(const TableShopPriceData& product, Purchase& purchase) {
  // A reward of 120 with a Discount of 20 gives a bonus of 24 and is shown as 96 and 24. The bonus
  // is part of the reward, so the total stays 120.
  const BigInteger bonus = GetBonusReward(product);
  purchase.rewards[product.RewardType] = {product.Reward - bonus};
  if (bonus > 0) purchase.rewards[product.RewardType].push_back(bonus);
  UserResourceManager::SetRewardReceivedPopup(purchase.rewards, "S_Item_" + product.ShopID, {}, alsoGrant);
}

// ---- cooldowns ----

// Starts the cooldown of a product. If the table contains no cooldown, logs an error and uses one day.
void StartProductCooldown(const TableShopPriceData& product, int secondsInTable, const char* columnNameInErrorLog) {
  const bool isMissingInTable = secondsInTable <= 0;
  if (isMissingInTable) LogError("Table Shop Error : {}{}", product.ShopID, columnNameInErrorLog);
  UserDataManager::StartShopCooldown(product.ShopID, isMissingInTable ? TimeManager::Day : secondsInTable);
}

// Starts the cooldown of a product that the player has got for watching an advert.
void StartAdvertCooldown(const TableShopPriceData& product) {
  // The cooldown has three sources: Cooltime if it is set, otherwise Price for recruits and relic
  // boxes, and one day for everything else.
  if (product.Cooltime > 0) return UserDataManager::StartShopCooldown(product.ShopID, product.Cooltime);
  // For recruits and relic boxes that cost an advert, the column Price contains the cooldown in seconds, not a price.
  const bool hasCooldownInPrice = IsHeroRecruit(product.RewardType) || IsRelicBox(product.RewardType);
  constexpr int defaultCooldownDays = 1;
  if (!hasCooldownInPrice) return UserDataManager::SetRemainingCooldownDays(product.ShopID, defaultCooldownDays);
  const int cooldownSeconds = product.Price.ToInt();
  StartProductCooldown(product, cooldownSeconds, " price value");
}
}  // namespace

bool CanDeliverProduct(const TableShopPriceData& product) {
  const CurrencyType rewardType = product.RewardType;
  // Recruits and relic boxes are checked separately because GrantProduct has its own branches for
  // them; the rest has to pass as a grantable currency.
  return product.Reward > 0 &&
         (IsRelicBox(rewardType) || IsHeroRecruit(rewardType) || Function::IsGrantableCurrency(rewardType));
}

BigInteger GetBonusReward(const TableShopPriceData& product) {
  if (product.Discount <= 0 || !Function::IsCountedCurrency(product.RewardType)) return 0;
  const float bonusRatio = float(product.Discount) / 100;
  return Function::MoneyFormatter::ScaleToBigInteger(product.Reward, bonusRatio);
}

Purchase GrantProduct(const TableShopPriceData& product) {
  Purchase purchase;
  if (IsRelicBox(product.RewardType))
    OpenRelicBox(product, purchase);
  else if (IsHeroRecruit(product.RewardType))
    GrantHeroes(product, purchase);
  else
    GrantCurrency(product, purchase);
  // TryDeliverPurchases logs in-app products itself after calling this function, so logging them
  // here would count them twice.
  if (product.PriceType != InApp) Analytics::LogDesignEvent("Shop:" + product.ShopID);
  return purchase;
}

int GetOfferCooldown(const std::string& shopID) {
  return std::max(0, UserDataManager::GetShopRefillTime(shopID) - TimeManager::GetCurrentTime(inUtc));
}

void BuyProduct(const std::string& shopID, std::function<void(const Purchase* purchase)> onFinished) {
  constexpr bool hasPaid = true, hasNotPaid = false;
  // Captures copies, since an advert can call it after BuyProduct has returned. `isPaid` decides
  // between granting the product and passing null.
  const auto finish = [shopID, onFinished = std::move(onFinished)](bool isPaid) {
    const TableShopPriceData* product = isPaid ? Table_Shop::Instance()->GetTableShopPriceData(shopID) : nullptr;
    const Purchase purchase = product ? GrantProduct(*product) : Purchase();
    if (onFinished) onFinished(product ? &purchase : nullptr);
  };
  const TableShopPriceData* product = Table_Shop::Instance()->GetTableShopPriceData(shopID);
  if (!product || GetOfferCooldown(shopID) > 0) return finish(hasNotPaid);
  if (!CanDeliverProduct(*product)) {
    LogError("Table Shop Error : {} has no reward that can be granted", shopID);
    return finish(hasNotPaid);
  }
  if (product->PriceType == InApp) {
    if (const InAppProduct inAppProduct = Table_Shop::Instance()->GetInAppProduct_ShopID(shopID);
        inAppProduct != InAppProduct::None) {
      if (product->Cooltime > 0) UserDataManager::StartShopCooldown(shopID, product->Cooltime);
      AddAndDeliverPurchase(inAppProduct);
    }
    // The product isn't granted here even if it was accepted, since the pending purchase already
    // delivers it; otherwise the player would get it twice.
    return finish(hasNotPaid);
  }
  // The first recruit belongs to a tutorial, and is free.
  if (product->PriceType == HeroTicket_Silver && IsTutorialRunning(TutorialType::Tutorial_RecruitHero))
    return finish(hasPaid);
  if (product->PriceType == Ad)
    return AdsManager::Instance()->ShowRewardVideo([shopID, finish](bool isWatched) {
      const TableShopPriceData* offer = Table_Shop::Instance()->GetTableShopPriceData(shopID);
      // The offer is checked again, because time has passed during the video and the cooldown may
      // have started through another purchase.
      if (!isWatched || !offer || GetOfferCooldown(shopID) > 0) return finish(hasNotPaid);
      Analytics::LogDesignEvent("Ads:RV:Shop:" + shopID);
      StartAdvertCooldown(*offer);
      finish(hasPaid);
    });
  if ((IsHeroRecruit(product->RewardType) || IsRelicBox(product->RewardType)) && !Network::RequireConnection())
    return finish(hasNotPaid);
  const bool isPaid =
      UserDataManager::UserResourceData.UseCurrency(product->PriceType, product->Price, "S_It_" + shopID);
  const bool isFree = product->PriceType == Free || product->Price <= 0;
  // A free product always gets a cooldown, one day if the table has none, or it could be taken
  // without end. A product with a price gets one only if Cooltime is set.
  if (isPaid && (isFree || product->Cooltime > 0)) StartProductCooldown(*product, product->Cooltime, " cool time");
  finish(isPaid);
}

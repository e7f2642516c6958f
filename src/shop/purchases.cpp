#include "shop/purchases.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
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

// Rolls `count` tiers. The pity system guarantees a tier of at least `PityTier` within `PityCount` rolls, also if
// several are made at once.
std::vector<Tier> RollTiers(CurrencyType type, int count) {
  std::vector<Tier> tiers;
  for (int i = 0; i < count; ++i)
    for (const Tier tier : Table_Shop::Instance()->GetShopRandomGotchaTier(type, 1).Keys()) tiers.push_back(tier);
  const TablePitySystem* pity = Table_Shop::Instance()->GetTablePitySystem(type);
  if (!pity || tiers.empty()) return tiers;

  UserShopData& shop = UserDataManager::UserShopData;
  const int rollsWithoutGoodTier = shop.GetGotchaCount(type);
  const int size = int(tiers.size());
  const auto isGood = [pity](Tier tier) { return tier >= pity->PityTier; };
  const int firstGoodRoll = int(std::ranges::find_if(tiers, isGood) - tiers.begin()) + 1;
  if (rollsWithoutGoodTier + firstGoodRoll > pity->PityCount) {
    Tier& guaranteedTier = tiers[size_t(std::clamp(size - rollsWithoutGoodTier, 1, size) - 1)];
    guaranteedTier = std::max(guaranteedTier, pity->PityTier);  // keeps a better tier that was rolled
  }
  const int rollsSinceGoodTier = int(std::find_if(tiers.rbegin(), tiers.rend(), isGood) - tiers.rbegin());
  if (rollsSinceGoodTier < size) shop.ResetGotchaCount(type);
  shop.AddGotchaCount(type, rollsSinceGoodTier);
  PlayerDataChanged(PlayerTopic::Packages).Emit();  // the shop shows how many rolls are left until the guaranteed tier
  return tiers;
}

std::vector<CharacterType> RollHeroes(CurrencyType type, int count) {
  if (IsTutorialRunning(TutorialType::Tutorial_RecruitHero)) return {CharacterType::ElectricalScientist};
  std::vector<CharacterType> heroes;
  for (const Tier tier : RollTiers(type, count)) {
    const std::vector<CharacterType> candidates = Table_Character::Instance()->GetCharacterList(tier);
    if (!candidates.empty()) heroes.push_back(GetRandom().Pick(candidates));
  }
  return heroes;
}

std::vector<int> RollRelics(CurrencyType type, int count) {
  constexpr int whetstoneId = 210001;
  if (IsTutorialRunning(TutorialType::Tutorial_CollectRelic))
    return {Table_Relic::ConvertID(whetstoneId, Tier::Normal)};
  const std::vector<int> relicTypes = Table_Relic::Instance()->GetRelicRealKeyList();
  std::vector<int> relics;
  for (const Tier tier : RollTiers(type, count))
    if (!relicTypes.empty()) relics.push_back(Table_Relic::ConvertID(GetRandom().Pick(relicTypes), tier));
  return relics;
}

// ---- granting rewards ----

void GrantRelics(const TableShopPriceData& product, Purchase& purchase) {
  for (const int id : RollRelics(product.RewardType, product.Reward.ToInt())) {
    UserDataManager::UserRelicData.AddRelicCount(id, 1);
    purchase.rewards[Relic].push_back(id);
  }
  OpenPopup("UIPopup_RelicBox", product.RewardType, purchase.rewards);
  Hooks::Get().CheckSaveInterval(false, true);
}

void GrantHeroes(const TableShopPriceData& product, Purchase& purchase) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  purchase.heroes = RollHeroes(product.RewardType, product.Reward.ToInt());
  for (size_t i = 0; i < purchase.heroes.size(); ++i) {
    const CharacterType hero = purchase.heroes[i];
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == Tier::Legend) {
      UserDataManager::UserResourceData.AddCurrency(HeroPiece_Legend, 1);
    } else {
      if (!heroes.HeroCardLevelDictionary.contains(hero))
        purchase.newHeroes.push_back(hero);
      else if (heroes.IsFullyAwake(hero))
        purchase.soulStones.push_back(int(i));
      heroes.AddHeroCard(hero, 1);
    }
    QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 1);
  }
  const bool isGold = product.RewardType == Hero_Gold;
  const CurrencyType price = product.PriceType != Ad ? product.PriceType : isGold ? HeroTicket_Gold : HeroTicket_Silver;
  // The player may have started this recruit from the result of the previous one.
  ClosePopup("UIPopup_HeroRecruitResult");
  OpenPopup("UIPopup_HeroRecruitResult", price, product.RewardType, purchase.heroes, purchase.newHeroes,
            purchase.soulStones);
  if (isGold) Hooks::Get().CheckSaveInterval(false, true);
}

void GrantCurrency(const TableShopPriceData& product, Purchase& purchase) {
  const BigInteger bonus = GetBonusReward(product);
  purchase.rewards[product.RewardType] = {product.Reward - bonus};
  if (bonus > 0) purchase.rewards[product.RewardType].push_back(bonus);
  UserResourceManager::SetRewardReceivedPopup(purchase.rewards, "S_Item_" + product.ShopID, {}, true);
}

// ---- cooldowns ----

// Starts the product's cooldown. If the table has none, logs an error and uses one day, because the player could
// otherwise take a free product again and again.
void StartCooldown(const TableShopPriceData& product, int seconds, const char* columnName) {
  if (seconds <= 0) {
    LogManager::DebugLogError("Table Shop Error : " + product.ShopID + columnName);
    seconds = TimeManager::Day;
  }
  UserDataManager::StartShopCooldown(product.ShopID, seconds);
}

// Starts the cooldown of a product that was paid with an advert.
void StartAdvertCooldown(const TableShopPriceData& product) {
  if (product.Cooltime > 0) return UserDataManager::StartShopCooldown(product.ShopID, product.Cooltime);
  if (!IsHeroRecruit(product.RewardType) && !IsRelicBox(product.RewardType))
    return UserDataManager::SetShopRefillDays(product.ShopID, 1);
  StartCooldown(product, product.Price.ToInt(), " price value");
}
}  // namespace

bool CanBeGranted(const TableShopPriceData& product) {
  const CurrencyType rewardType = product.RewardType;
  return product.Reward > 0 &&
         (IsRelicBox(rewardType) || IsHeroRecruit(rewardType) || UserResourceManager::CanGrant(rewardType));
}

BigInteger GetBonusReward(const TableShopPriceData& product) {
  if (product.Discount <= 0 || !Function::HasAmount(product.RewardType)) return 0;
  return Function::MoneyFormatter::ScaleToBigInteger(product.Reward, float(product.Discount) / 100);
}

Purchase GrantProduct(const TableShopPriceData& product) {
  Purchase purchase;
  if (IsRelicBox(product.RewardType))
    GrantRelics(product, purchase);
  else if (IsHeroRecruit(product.RewardType))
    GrantHeroes(product, purchase);
  else
    GrantCurrency(product, purchase);
  if (product.PriceType != InApp) Analytics::LogDesignEvent("Shop:" + product.ShopID);
  return purchase;
}

int GetOfferCooldown(const std::string& shopID) {
  return std::max(0, UserDataManager::GetShopRefillTime(shopID) - TimeManager::GetCurrentTime(true));
}

void BuyProduct(const std::string& shopID, std::function<void(const Purchase*)> onFinished) {
  const auto finish = [shopID, onFinished = std::move(onFinished)](bool isPaid) {
    const TableShopPriceData* product = isPaid ? Table_Shop::Instance()->GetTableShopPriceData(shopID) : nullptr;
    const Purchase purchase = product ? GrantProduct(*product) : Purchase();
    if (onFinished) onFinished(product ? &purchase : nullptr);
  };
  const TableShopPriceData* product = Table_Shop::Instance()->GetTableShopPriceData(shopID);
  if (!product || GetOfferCooldown(shopID) > 0) return finish(false);
  if (!CanBeGranted(*product)) {
    LogError("Table Shop Error : {} has no reward that can be granted", shopID);
    return finish(false);
  }
  if (product->PriceType == InApp) {
    if (const InAppProduct inAppProduct = Table_Shop::Instance()->GetInAppProduct_ShopID(shopID);
        inAppProduct != InAppProduct::None) {
      if (product->Cooltime > 0) UserDataManager::StartShopCooldown(shopID, product->Cooltime);
      PurchaseInApp(inAppProduct);
    }
    return finish(false);
  }
  // The first recruit is part of a tutorial, and free.
  if (product->PriceType == HeroTicket_Silver && IsTutorialRunning(TutorialType::Tutorial_RecruitHero))
    return finish(true);
  if (product->PriceType == Ad)
    return AdsManager::Instance()->ShowRewardVideo([shopID, finish](bool isWatched) {
      const TableShopPriceData* offer = Table_Shop::Instance()->GetTableShopPriceData(shopID);
      if (!isWatched || !offer || GetOfferCooldown(shopID) > 0) return finish(false);
      Analytics::LogDesignEvent("Ads:RV:Shop:" + shopID);
      StartAdvertCooldown(*offer);
      finish(true);
    });
  if ((IsHeroRecruit(product->RewardType) || IsRelicBox(product->RewardType)) && !Network::RequireConnection())
    return finish(false);
  const bool isPaid =
      UserDataManager::UserResourceData.UseCurrency(product->PriceType, product->Price, "S_It_" + shopID);
  if (isPaid && (product->Cooltime > 0 || product->PriceType == Free || product->Price <= 0))
    StartCooldown(*product, product->Cooltime, " cool time");
  finish(isPaid);
}

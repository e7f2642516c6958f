#include "shop/purchases.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/chance.h"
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
#include "playerdata/saving/player_changes.h"
#include "shop/packages.h"
#include "tables/character.h"
#include "tables/relic.h"

using enum CurrencyType;

namespace {
bool IsHeroes(CurrencyType type) { return type == Hero_Silver || type == Hero_Gold; }
bool IsRelics(CurrencyType type) { return type == Relic_Silver || type == Relic_Gold; }
bool IsLesson(TutorialType lesson) { return Session::Current().CurrentTutorial == lesson; }

// ---- chance ----

// After so many draws without a good tier one is due, also in the middle of several that are drawn at once.
std::vector<Tier> RollTiers(CurrencyType type, int count) {
  std::vector<Tier> tiers;
  for (int i = 0; i < count; ++i)
    for (const Tier tier : Table_Shop::Instance()->GetShopRandomGotchaTier(type, 1).Keys()) tiers.push_back(tier);
  const TablePitySystem* pity = Table_Shop::Instance()->GetTablePitySystem(type);
  if (!pity || tiers.empty()) return tiers;

  UserShopData& shop = UserDataManager::UserShopData;
  const int passed = shop.GetGotchaCount(type), size = int(tiers.size());
  const auto isGood = [pity](Tier tier) { return tier >= pity->PityTier; };
  const int first = int(std::ranges::find_if(tiers, isGood) - tiers.begin()) + 1;
  if (passed + first > pity->PityCount) {
    Tier& due = tiers[size_t(std::clamp(size - passed, 1, size) - 1)];
    due = std::max(due, pity->PityTier);  // long overdue, it may be a better one already
  }
  const int since = int(std::find_if(tiers.rbegin(), tiers.rend(), isGood) - tiers.rbegin());
  if (since < size) shop.ResetGotchaCount(type);
  shop.AddGotchaCount(type, since);
  Changed(PlayerTopic::Packages).Emit();  // a good one is due sooner now, or later
  return tiers;
}

std::vector<CharacterType> RollHeroes(CurrencyType type, int count) {
  if (IsLesson(TutorialType::Tutorial_RecruitHero)) return {CharacterType::ElectricalScientist};
  std::vector<CharacterType> heroes;
  for (const Tier tier : RollTiers(type, count)) {
    const std::vector<CharacterType> candidates = Table_Character::Instance()->GetCharacterList(tier);
    if (!candidates.empty()) heroes.push_back(GetRandom().Pick(candidates));
  }
  return heroes;
}

std::vector<int> DrawRelics(CurrencyType type, int count) {
  constexpr int whetstone = 210001;
  if (IsLesson(TutorialType::Tutorial_CollectRelic)) return {Table_Relic::ConvertID(whetstone, Tier::Normal)};
  const std::vector<int> kinds = Table_Relic::Instance()->GetRelicRealKeyList();
  std::vector<int> relics;
  for (const Tier tier : RollTiers(type, count))
    if (!kinds.empty()) relics.push_back(Table_Relic::ConvertID(GetRandom().Pick(kinds), tier));
  return relics;
}

// ---- what is granted ----

void GrantRelics(const TableShopPriceData& product, Purchase& won) {
  for (const int id : DrawRelics(product.RewardType, product.Reward.ToInt())) {
    UserDataManager::UserRelicData.AddRelicCount(id, 1);
    won.rewards[Relic].push_back(id);
  }
  OpenPopup("UIPopup_RelicBox", product.RewardType, won.rewards);
  Hooks::Get().CheckSaveInterval(false, true);
}

void GrantHeroes(const TableShopPriceData& product, Purchase& won) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  won.heroes = RollHeroes(product.RewardType, product.Reward.ToInt());
  for (size_t i = 0; i < won.heroes.size(); ++i) {
    const CharacterType hero = won.heroes[i];
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == Tier::Legend) {
      UserDataManager::UserResourceData.AddCurrency(HeroPiece_Legend, 1);
    } else {
      if (!heroes.HeroCardLevelDictionary.contains(hero))
        won.newHeroes.push_back(hero);
      else if (heroes.NeedsNoCards(hero))
        won.soulStones.push_back(int(i));
      heroes.AddHeroCard(hero, 1);
    }
    QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 1);
  }
  const bool isGold = product.RewardType == Hero_Gold;
  const CurrencyType price = product.PriceType != Ad ? product.PriceType : isGold ? HeroTicket_Gold : HeroTicket_Silver;
  ClosePopup("UIPopup_HeroRecruitResult");  // the next recruit may be made from there
  OpenPopup("UIPopup_HeroRecruitResult", price, product.RewardType, won.heroes, won.newHeroes, won.soulStones);
  if (isGold) Hooks::Get().CheckSaveInterval(false, true);
}

void GrantCurrency(const TableShopPriceData& product, Purchase& won) {
  const BigInteger bonus = BonusOf(product);
  won.rewards[product.RewardType] = {product.Reward - bonus};
  if (bonus > 0) won.rewards[product.RewardType].push_back(bonus);
  UserResourceManager::SetRewardReceivedPopup(won.rewards, "S_Item_" + product.ShopID, {}, true);
}

// ---- pauses ----

// What costs no money is no well, whatever its row forgot.
void StartCooldown(const TableShopPriceData& product, int seconds, const char* column) {
  if (seconds <= 0) {
    LogManager::DebugLogError("Table Shop Error : " + product.ShopID + column);
    seconds = TimeManager::Day;
  }
  UserDataManager::StartShopCooldown(product.ShopID, seconds);
}

void CloseAfterAdvert(const TableShopPriceData& product) {
  if (product.Cooltime > 0) return UserDataManager::StartShopCooldown(product.ShopID, product.Cooltime);
  if (!IsHeroes(product.RewardType) && !IsRelics(product.RewardType))
    return UserDataManager::SetShopRefillDays(product.ShopID, 1);
  StartCooldown(product, product.Price.ToInt(), " price value");
}
}  // namespace

bool IsSold(const TableShopPriceData& product) {
  const CurrencyType goods = product.RewardType;
  return product.Reward > 0 && (IsRelics(goods) || IsHeroes(goods) || UserResourceManager::CanGrant(goods));
}

BigInteger BonusOf(const TableShopPriceData& product) {
  if (product.Discount <= 0 || !Function::IsAmount(product.RewardType)) return 0;
  return Function::MoneyFormatter::ScaleToBigInteger(product.Reward, float(product.Discount) / 100);
}

Purchase GrantProduct(const TableShopPriceData& product) {
  Purchase won;
  if (IsRelics(product.RewardType))
    GrantRelics(product, won);
  else if (IsHeroes(product.RewardType))
    GrantHeroes(product, won);
  else
    GrantCurrency(product, won);
  if (product.PriceType != InApp) Analytics::LogDesignEvent("Shop:" + product.ShopID);
  return won;
}

int GetOfferCooldown(const std::string& shopID) {
  return std::max(0, UserDataManager::GetShopRefillTime(shopID) - TimeManager::GetCurrentTime(true));
}

void BuyProduct(const std::string& shopID, std::function<void(const Purchase*)> done) {
  const auto finish = [shopID, done = std::move(done)](bool isPaid) {
    const TableShopPriceData* product = isPaid ? Table_Shop::Instance()->GetTableShopPriceData(shopID) : nullptr;
    const Purchase won = product ? GrantProduct(*product) : Purchase();
    if (done) done(product ? &won : nullptr);
  };
  const TableShopPriceData* product = Table_Shop::Instance()->GetTableShopPriceData(shopID);
  if (!product || GetOfferCooldown(shopID) > 0) return finish(false);
  if (!IsSold(*product)) {
    LogManager::DebugLogError("Table Shop Error : " + shopID + " sells nothing");
    return finish(false);
  }
  if (product->PriceType == InApp) {
    if (const InAppProduct sold = Table_Shop::Instance()->GetInAppProduct_ShopID(shopID); sold != InAppProduct::None) {
      if (product->Cooltime > 0) UserDataManager::StartShopCooldown(shopID, product->Cooltime);
      PurchaseInApp(sold);
    }
    return finish(false);
  }
  // The first recruit is taught, and free.
  if (product->PriceType == HeroTicket_Silver && IsLesson(TutorialType::Tutorial_RecruitHero)) return finish(true);
  if (product->PriceType == Ad)
    return AdsManager::Instance()->ShowRewardVideo([shopID, finish](bool isWatched) {
      const TableShopPriceData* offer = Table_Shop::Instance()->GetTableShopPriceData(shopID);
      if (!isWatched || !offer || GetOfferCooldown(shopID) > 0) return finish(false);
      Analytics::LogDesignEvent("Ads:RV:Shop:" + shopID);
      CloseAfterAdvert(*offer);
      finish(true);
    });
  if ((IsHeroes(product->RewardType) || IsRelics(product->RewardType)) && !Network::Require()) return finish(false);
  const bool isPaid =
      UserDataManager::UserResourceData.UseCurrency(product->PriceType, product->Price, "S_It_" + shopID);
  if (isPaid && (product->Cooltime > 0 || product->PriceType == Free || product->Price <= 0))
    StartCooldown(*product, product->Cooltime, " cool time");
  finish(isPaid);
}

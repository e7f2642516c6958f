#include "playerdata/owned/resource_manager.h"

#include <algorithm>
#include <numeric>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/things.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/shop.h"

COMPONENT(UserResourceManager)

namespace {
using enum CurrencyType;

BigInteger Sum(const std::vector<BigInteger>& entries) {
  return std::accumulate(entries.begin(), entries.end(), BigInteger());
}

// Splits a gain into as many shares as fly for it; the last one also takes what doesn't divide evenly.
void AddDelayedRewards(DelayedRewards& shares, CurrencyType type, BigInteger amount) {
  if (amount <= 0) return;
  static int lastID = 0;  // unique while the game runs: a late arrival must not find another one's share
  UserResourceData& resources = UserDataManager::UserResourceData;
  const int count = Function::GetResourceEffectCount(type, amount);
  const BigInteger part = amount / count;
  for (int i = 1; i <= count; ++i) {
    while (std::as_const(resources.DelayedCurrencyDictionary2)[type].contains(++lastID)) {  // of the last run
    }
    resources.AddDelayedCurrency(type, lastID, i < count ? part : amount);
    amount -= part;
    shares.push_back({type, lastID});
  }
}
}  // namespace

void UserResourceManager::LoadComplete() {
  UserDataManager::UserResourceData.SyncDelayedCurrency();  // what was on its way when the game ended
  SceneSingleton::LoadComplete();
}

// ---- listeners ----

Signal<>& UserResourceManager::OnRefreshResource(CurrencyType currencyType) {
  static OrderedMap<CurrencyType, Signal<>> signals;
  return signals[currencyType];
}

void UserResourceManager::RefreshResource(CurrencyType currencyType) {
  OnRefreshResource(None).Emit();
  OnRefreshResource(currencyType).Emit();
}

// ---- granting ----

DelayedRewards UserResourceManager::Grant(const RewardLists& rewards) {
  DelayedRewards shares;
  for (const auto& [type, entries] : rewards) switch (type) {
      case Hero:
      case Hero_Card_Normal:
      case Hero_Card_Rare:
      case Hero_Card_Epic:
      case Hero_Card_Legend:
        for (const auto& [hero, count] : CountItems(entries))
          UserDataManager::UserHeroData.AddHeroCard(CharacterType(hero), count);
        break;
      case Relic:
      case Relic_Card_Normal:
      case Relic_Card_Rare:
      case Relic_Card_Epic:
      case Relic_Card_Legend:
        for (const auto& [relic, count] : CountItems(entries))
          UserDataManager::UserRelicData.AddRelicCount(relic, count);
        break;
      case HeroStone:
        AddDelayedRewards(shares, UserDataManager::UserResourceData.CurrentStoneType, Sum(entries));
        break;
      case ProfileFrame:
      case ProfileNameEffect:
        for (size_t i = 0; i < entries.size(); ++i) AddDelayedRewards(shares, type, 1);
        break;
      case RiftStone:
        for (const BigInteger& level : entries) AddDelayedRewards(shares, type, level);
        break;
      case Hero_Card_Count: break;
      case RiftPoint: AddDelayedRewards(shares, type, Sum(entries)); break;
      default:
        if (CanGrant(type))
          AddDelayedRewards(shares, type, Sum(entries));
        else
          LogManager::DebugLogError("Nobody can own a reward of " + Name(type));
    }
  return shares;
}

// What isn't named here is an amount, as most of what is new will be.
bool UserResourceManager::CanGrant(CurrencyType type) {
  switch (type) {
    case None:
    // ways to pay
    case Free:
    case Ad:
    case InApp:
    case AdsCooltime:
    // names and pictures for a whole kind
    case Ingredient:
    case HeroStone_Unknown:
    case Recipe:
    case ETC:
    case Box:
    case GoldPouch:
    case GemPouch:
    case Ingd_Start:
    case Ingd_End:
    case Food_Start:
    case Food_End:
    case Recipe_Start:
    case Recipe_End:
    // draws, and how many cards belong to a package's hero
    case Hero_Silver:
    case Hero_Gold:
    case Hero_Special:
    case Hero_Special2:
    case Relic_Silver:
    case Relic_Gold:
    case Hero_Card_Count:
    // kept by the profile and by the rift's board, which are told nothing here
    case ProfileFrame:
    case ProfileNameEffect:
    case RiftPoint: return false;
    default: return !NamesOf(type).NameOf(int(type)).empty();
  }
}

DelayedRewards UserResourceManager::OnReward(const RewardLists& rewards, const std::string& eventName) {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const BigInteger before = resources.GetRealCurrency(Crystal);
  DelayedRewards shares = Grant(rewards);
  const BigInteger after = resources.GetRealCurrency(Crystal);
  if (after != before) Hooks::Get().SendCrystalLog(eventName, before, after);
  UserDataManager::UserResourceData.Save(true);  // with what was claimed for it
  return shares;
}

DelayedRewards UserResourceManager::OnIngredientDoubleReward(const RewardLists& rewards, const std::string& eventName) {
  RewardLists doubled;
  for (const auto& [type, entries] : rewards)
    if (Function::IsIngredient(type) || Function::IsStone(type)) doubled[type] = entries;
  return OnReward(doubled, eventName);
}

void UserResourceManager::OnRewardEffect(const DelayedRewards& shares, Vec2 startPosition) {
  for (const DelayedReward& share : shares)
    if (!Hooks::Get().FlyToCounter(share.type, share.id, startPosition))
      UserDataManager::UserResourceData.RemoveDelayedCurrency(share.type, share.id);
}

void UserResourceManager::OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition) {
  OnRewardEffect(OnReward(rewards, eventName), startPosition);
}

void UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& addResourceCount,
                                                     Vec2 startPosition) {
  DelayedRewards shares;
  AddDelayedRewards(shares, currencyType, addResourceCount);
  OnRewardEffect(shares, startPosition);
}

// ---- notices ----

void RewardPopupBatch::Add(const RewardLists& rewards, const std::string& eventName, std::function<void()> confirmed) {
  if (confirmed_.empty()) eventName_ = eventName;
  confirmed_.push_back(std::move(confirmed));
  for (const auto& [type, entries] : rewards) {
    std::vector<BigInteger>& all = rewards_[type];
    if (all.empty() || !Function::IsAmount(type))
      all.insert(all.end(), entries.begin(), entries.end());
    else
      all.front() += Sum(entries);
  }
}

RewardPopupBatch::~RewardPopupBatch() {
  open_ = nullptr;
  if (confirmed_.empty()) return;
  const auto confirm = [told = std::move(onConfirmed_), all = std::move(confirmed_)] {
    if (told) told();
    for (const std::function<void()>& confirmed : all) confirmed();
  };
  if (!Hooks::Get().ShowRewards(rewards_, eventName_, confirm)) confirm();
}

void UserResourceManager::InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName) {
  OnReward(rewards, eventName, {});
}

void UserResourceManager::SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                                 std::function<void()> endCallback, bool onReward) {
  const DelayedRewards shares = onReward ? OnReward(rewards, eventName) : DelayedRewards();
  if (Session::Current().GameStep != GameStep::OutGame) return OnRewardEffect(shares, {});
  const auto confirm = [shares, endCallback = std::move(endCallback)] {
    if (endCallback) endCallback();
    OnRewardEffect(shares, {});
  };
  if (RewardPopupBatch::open_) return RewardPopupBatch::open_->Add(rewards, eventName, confirm);
  if (!Hooks::Get().ShowRewards(rewards, eventName, confirm)) confirm();
}

void UserResourceManager::SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                                 std::function<void()> endCallback, bool onReward) {
  RewardLists lists;
  for (const auto& [type, amount] : rewards) lists[type].push_back(amount);
  SetRewardReceivedPopup(lists, eventName, std::move(endCallback), onReward);
}

void UserResourceManager::SetRewardReceivedPopup(CurrencyType type, const BigInteger& value,
                                                 const std::string& eventName, std::function<void()> endCallback,
                                                 bool onReward) {
  SetRewardReceivedPopup(RewardLists{{type, {value}}}, eventName, std::move(endCallback), onReward);
}

CurrencyType UserResourceManager::GetDungeonCurrencyType(StageType dungeonType) {
  switch (dungeonType) {
    case StageType::Dungeon_Stone: return DungeonTicket_Stone;
    case StageType::Dungeon_Gold: return DungeonTicket_Gold;
    case StageType::Dungeon_Ingredient: return DungeonTicket_Ingredient;
    case StageType::Dungeon_Rift: return DungeonTicket_Rift;
    case StageType::Dungeon_InfinityTower: return DungeonTicket_InfinityTower;
    case StageType::All:
    case StageType::Normal: break;
  }
  return None;
}

RewardLists GetPackageRewards(const TableShopPackageData& package) {
  const BigInteger* number = package.RewardDictionary.Find(Hero);
  const BigInteger* cards = package.RewardDictionary.Find(Hero_Card_Count);
  const CharacterData* hero =
      number ? Table_Character::Instance()->GetCharacterData(CharacterType(number->ToInt())) : nullptr;
  RewardLists rewards;
  for (const auto& [type, amount] : package.RewardDictionary)
    if (type == HeroStone && hero)
      rewards[Function::GetStoneType(hero->Type)].push_back(amount);
    else if (type == Hero)
      rewards[Hero].assign(size_t(cards ? std::max(1, cards->ToInt()) : 1), amount);
    else if (type != Hero_Card_Count)
      rewards[type].push_back(amount);
  return rewards;
}

#include "playerdata/owned/resource_data.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"

namespace {
using enum CurrencyType;

// Whether UserStatData counts how much of this currency the player gets and spends.
bool HasTotals(CurrencyType type) {
  return type == Gold || type == Gem || type == Energy || type == Crystal || type == HeroTicket_Crystal;
}

// Takes up to `unpaid` from `balance`, and subtracts the taken amount from `unpaid`. Returns whether `balance` is now
// empty.
bool PayFrom(ObscuredBigInteger& balance, BigInteger& unpaid) {
  const BigInteger available = balance, taken = std::min(available, unpaid);
  balance -= taken;
  unpaid -= taken;
  return taken == available;
}

// How much energy the player has below the maximum.
BigInteger GetMissingEnergy() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  return resources.GetCurrency(EnergyMax) - resources.GetCurrency(Energy);
}

// Starts the refill of energy. Its time counts from the moment when the energy fell below the maximum.
void UpdateEnergyRefill(const BigInteger& missingBefore) {
  if (GetMissingEnergy() <= 0) return;
  if (missingBefore <= 0) UserDataManager::SetEnergyRefillTime(TimeManager::GetCurrentTime(true));
  if (!UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill))
    UserScheduleManager::ActiveEnergyRefillTimer();
}

// Updates other data that depends on the changed currency.
void OnCurrencyAdded(UserResourceData& resources, CurrencyType type, const BigInteger& amount) {
  switch (type) {
    case Energy: return UpdateEnergyRefill(GetMissingEnergy() + amount);
    case EnergyMax: return UpdateEnergyRefill(GetMissingEnergy() - amount);
    case Exp: {  // is converted to levels, so its amount is always 0
      const int newExp = resources.GetCurrency(Exp).ToInt();
      resources.CurrencyDictionary[Exp] = BigInteger();
      UserDataManager::SetExp(UserDataManager::Exp() + float(newExp));
      return UserResourceManager::RefreshResource(Exp);
    }
    case HeroPiece_Legend: return PlayerDataChanged(PlayerTopic::Packages).Emit();
    case RemoveAds: return Hooks::Get().ReadyRewardedAd(true);
    case LevelUpPass01:
    case InfinityTowerPass01: UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Pass); return;
    case CrystalJar: {
      UserShopData& shop = UserDataManager::UserShopData;
      const TableShopPriceData* jar = Table_Shop::Instance()->GetTableShopPriceData("zimo_aos_shop_crystaljar_02");
      if (shop.ActiveCrystalJarState == 1 && jar && resources.GetCurrency(CrystalJar) >= jar->Reward)
        shop.SetTimeLimitCrystalJar();
      return;
    }
    case DailyQuestPoint: return QuestManager::SendQuestRefresh(QuestType::DailyQuest);
    default:
      if (Function::IsFood(type) && Session::Current().IsInDiner()) PlayerDataChanged(PlayerTopic::Food).Emit();
  }
}

void OnCurrencySpent(CurrencyType type, const BigInteger& amount, const std::string& eventName,
                     const BigInteger& before, const BigInteger& after) {
  const Hooks& hooks = Hooks::Get();
  switch (type) {
    case Gold: QuestManager::SendUserEventAction(UserEventType::UseGold, amount); break;
    case Gem: QuestManager::SendUserEventAction(UserEventType::UseGem, amount); break;
    case Crystal: QuestManager::SendUserEventAction(UserEventType::UseCrystal, amount); break;
    case DailyQuestPoint: QuestManager::SendQuestRefresh(QuestType::DailyQuest); break;
    default: break;
  }
  if (HasTotals(type)) UserDataManager::UserStatData.AddUseCurrency(type, amount);
  if (type == Crystal) hooks.SendCrystalLog(eventName, before, after);
  if (type == Gem || type == HeroTicket_Gold || type == HeroTicket_Crystal || type == RelicTicket_Gold)
    hooks.SendResLog(type, eventName, before, after);
}

const char* GetPopupForMissing(CurrencyType missing) {
  switch (missing) {
    case Gem: return "UIPopup_PurchaseSmallShop_Gem";
    case Energy: return "UIPopup_PurchaseSmallShop_Energy";
    case Crystal: return "UIPopup_PurchaseSmallShop_Crystal";
    case HeroTicket_Silver:
    case HeroTicket_Gold:
    case HeroTicket_Crystal: return "UIPopup_PurchaseSmallShop_Bell";
    case InGameItem_Revive:
    case InGameItem_Heal:
    case InGameItem_Berserk: return "UIPopup_PurchaseSmallShop_Item";
    default: return "UIPopup_PurchaseFail";
  }
}

// Removes the rewards collected in battle from their pool, and returns them.
RewardLists TakeInGameRewards(UserResourceData& resources) {
  RewardLists rewards;
  for (const auto& [type, amounts] : resources.InGameRewardListDictionary2)
    if (!amounts.empty()) rewards[type].assign(amounts.begin(), amounts.end());
  resources.InGameRewardListDictionary2.clear();
  resources.Save(false);
  return rewards;
}

void AdvanceFeaturedStone(UserResourceData& resources, int steps) {
  for (int i = 0; i < steps % 5; ++i) {
    resources.CurrentStoneType = CurrencyType(int(resources.CurrentStoneType) + 1);
    if (!Function::IsStone(resources.CurrentStoneType)) resources.CurrentStoneType = HeroStone_Normal;
  }
  resources.Save(false);
}
}  // namespace

void UserResourceData::Initialize() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  CurrencyDictionary = {{Gold, BigInteger(config.Initial_Gold)},
                        {Gem, BigInteger(config.Initial_Gem)},
                        {Energy, BigInteger(config.Initial_Energy)},
                        {EnergyMax, BigInteger(config.Initial_Energy_Max)}};
}

// ---- balances ----

BigInteger UserResourceData::GetCurrency(CurrencyType currencyType) const { return CurrencyDictionary[currencyType]; }
BigInteger UserResourceData::GetRealCurrency(CurrencyType currencyType) const {
  return GetCurrency(currencyType) + GetDelayedCurrency(currencyType) + GetInGameRewardCurrency(currencyType);
}
bool UserResourceData::CheckCurrencyBalance(CurrencyType currencyType, const BigInteger& amount) const {
  return amount <= 0 || GetRealCurrency(currencyType) >= amount;
}
bool UserResourceData::IsObtainCurrency(CurrencyType currencyType) const {
  return CurrencyDictionary.contains(currencyType) || DelayedCurrencyDictionary2.contains(currencyType);
}
std::vector<CurrencyType> UserResourceData::GetCurrencyTypeList() const { return CurrencyDictionary.Keys(); }
BigInteger UserResourceData::GetDelayedCurrency(CurrencyType currencyType) const {
  BigInteger sum;
  for (const auto& [id, amount] : DelayedCurrencyDictionary2[currencyType]) sum += amount;
  return sum;
}
BigInteger UserResourceData::GetInGameRewardCurrency(CurrencyType type) const {
  BigInteger sum;
  for (const ObscuredBigInteger& amount : InGameRewardListDictionary2[type]) sum += amount;
  return sum;
}

// ---- adding and spending ----

void UserResourceData::AddCurrency(CurrencyType currencyType, const BigInteger& amount) {
  if (amount == 0) return;
  switch (currencyType) {
    // UserProfileData stores these itself. AddCurrency only announces that there is a new one.
    case ProfileFrame:
    case ProfileNameEffect: return PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
    case RiftPoint: return;  // only counts during the battle
    case RiftStone:          // one stone; `amount` is its level
      UserDataManager::UserRiftData.AddRiftStone(amount.ToInt());
      UserResourceManager::RefreshResource(RiftStone);
      if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_Rift) && Session::Current().IsInDiner())
        Hooks::Get().CheckOnEnterOutGamePage(false);
      return;
    default: break;
  }
  CurrencyDictionary[currencyType] += amount;
  Save(false);
  UserResourceManager::RefreshResource(currencyType);
  OnCurrencyAdded(*this, currencyType, amount);
  if (HasTotals(currencyType)) UserDataManager::UserStatData.AddGetCurrency(currencyType, amount);
}

bool UserResourceData::UseCurrency(CurrencyType currencyType, const BigInteger& amount, const std::string& eventName,
                                   const std::function<void(bool)>& purchase) {
  const auto finish = [&](bool isPaid) {
    if (purchase) purchase(isPaid);
    return isPaid;
  };
  if (currencyType == Free || amount <= 0) return finish(true);
  const BigInteger before = GetRealCurrency(currencyType);
  if (before < amount) {
    OpenPopup(GetPopupForMissing(currencyType));
    return finish(false);
  }

  const BigInteger missingEnergy = GetMissingEnergy();
  BigInteger unpaid = amount;
  if (ObscuredBigInteger* balance = CurrencyDictionary.Find(currencyType)) PayFrom(*balance, unpaid);
  if (auto* delayed = DelayedCurrencyDictionary2.Find(currencyType))
    for (auto entry = delayed->begin(); entry != delayed->end() && unpaid > 0;)
      entry = PayFrom(entry->second, unpaid) ? delayed->erase(entry) : std::next(entry);
  if (auto* battleRewards = InGameRewardListDictionary2.Find(currencyType))
    while (unpaid > 0 && !battleRewards->empty() && PayFrom(battleRewards->back(), unpaid)) battleRewards->pop_back();

  UserResourceManager::RefreshResource(currencyType);
  if (currencyType == Energy) UpdateEnergyRefill(missingEnergy);
  OnCurrencySpent(currencyType, amount, eventName, before, GetRealCurrency(currencyType));
  Save(true);
  return finish(true);
}

void UserResourceData::RemoveCurrency(CurrencyType currencyType, const BigInteger& amount) {
  const BigInteger missingEnergy = GetMissingEnergy();
  BigInteger unpaid = std::max(amount, BigInteger());
  if (ObscuredBigInteger* balance = CurrencyDictionary.Find(currencyType)) PayFrom(*balance, unpaid);
  if (auto* delayed = DelayedCurrencyDictionary2.Find(currencyType))
    for (auto& [id, delayedAmount] : *delayed) PayFrom(delayedAmount, unpaid);
  if (currencyType == Energy) UpdateEnergyRefill(missingEnergy);
  UserResourceManager::RefreshResource(currencyType);
  Save(false);
}

void UserResourceData::ResetCurrency(CurrencyType currencyType) {
  CurrencyDictionary.erase(currencyType);
  DelayedCurrencyDictionary2.erase(currencyType);
  Save(false);
}

// ---- delayed rewards ----

void UserResourceData::AddDelayedCurrency(CurrencyType currencyType, int id, const BigInteger& amount) {
  DelayedCurrencyDictionary2[currencyType][id] += amount;
  Save(false);
}

void UserResourceData::RemoveDelayedCurrency(CurrencyType currencyType, int id) {
  auto* delayed = DelayedCurrencyDictionary2.Find(currencyType);
  const ObscuredBigInteger* delayedAmount = delayed ? delayed->Find(id) : nullptr;
  if (!delayedAmount) return;
  const BigInteger amount = *delayedAmount;
  delayed->erase(id);
  Save(false);
  AddCurrency(currencyType, amount);
}

void UserResourceData::SyncDelayedCurrency() {
  UserResourceManager::Grant(TakeInGameRewards(*this));
  for (const CurrencyType type : DelayedCurrencyDictionary2.Keys())
    for (const int id : std::as_const(DelayedCurrencyDictionary2)[type].Keys()) RemoveDelayedCurrency(type, id);
}

// ---- rewards collected in battle ----

void UserResourceData::AddInGameRewardCurrency(CurrencyType type, const BigInteger& amount) {
  if (type == None) return LogManager::DebugLogError("Type is null");
  InGameRewardListDictionary2[type].emplace_back(amount);
  Save(false);
  PlayerDataChanged(PlayerTopic::BattleRewards).Emit();
}

void UserResourceData::OnRewardInGameCurrency() {
  const RewardLists rewards = TakeInGameRewards(*this);
  const Session& session = Session::Current();
  const int level = Function::GetStageLevel(session.LastChapterNo, session.LastStageNo);
  if (!rewards.empty()) UserResourceManager::OnReward(rewards, "R_Ig_" + std::to_string(level), {});
}

void UserResourceData::ResetInGameCurrency(CurrencyType currencyType) {
  if (InGameRewardListDictionary2.erase(currencyType)) Save(false);
}

// ---- the featured hero stone ----

void UserResourceData::ChangeStoneType() {
  const int period = std::max(1, GameConfigManager::Instance()->StoneChangeTime);
  const int changeTime = UserDataManager::HeroStoneChangeTime();
  const int steps = (TimeManager::GetCurrentTime(true) - changeTime) / period + 1;
  AdvanceFeaturedStone(*this, steps);
  UserDataManager::SetHeroStoneChangeTime(changeTime + steps * period);
}

void UserResourceData::ChangeResetStoneType() {
  AdvanceFeaturedStone(*this, 1);
  UserDataManager::SetHeroStoneChangeTime(TimeManager::GetCurrentTime(true) +
                                          GameConfigManager::Instance()->StoneChangeTime);
}

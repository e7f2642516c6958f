#include "playerdata/owned/shop_data.h"

#include <algorithm>
#include <array>
#include <climits>
#include <optional>
#include <utility>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/restaurant.h"

namespace {
const Table_Shop& Shop() { return *Table_Shop::Instance(); }
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }
int Now() { return TimeManager::GetCurrentTime(true); }
}  // namespace

void UserShopData::Initialize() {
  Version = 1;
  ResetDailyShopInfo();
  ResetDailyShopCount();
}

void UserShopData::AfterLoad() {
  UpdatePackageCounts();
  RemoveOutdatedOffers();
  if (Version == 0) CarryOverPity();
}

// Adopts the purchase limits of a changed table. A package keeps its old count while it waits for its refill, its end
// or its delivery. A package that isn't refilled only gets the new limit if none was bought yet.
void UserShopData::UpdatePackageCounts() {
  for (auto& [shopID, remaining] : PackageRemainCountDictionary) {
    const TableShopPackageData* row = Shop().GetTableShopPackageData(shopID);
    if (!row || UserDataManager::GetShopRefillDictionary().contains(shopID) ||
        IsInAppPurchase(Shop().GetInAppProduct_ShopID(shopID)))
      continue;
    const bool canAdoptLimit = row->Refills() || (remaining > 0 && GetBuyPackageCount(shopID) == 0);
    if (canAdoptLimit && std::exchange(remaining, row->BuyCount) != row->BuyCount) Save(false);
  }
}

// The tickets that the player got before the pity reward existed count for it. A mail informs him.
void UserShopData::CarryOverPity() {
  Version = 1;
  const BigInteger tickets = UserDataManager::UserStatData.GetGetCurrency(CurrencyType::HeroTicket_Crystal);
  if (tickets > SpecialRecruitPityCount) {
    SpecialRecruitPityCount = tickets;
    UserDataManager::UserMailData.AddLocalRewardInfo({.Title = Translate("Mail_Title_SuperHeroContest_01"),
                                                      .Desc = FormatText(Translate("Mail_Desc_SuperHeroContest_01"))},
                                                     TimeManager::GetCurrentTime(false) + 14 * TimeManager::Day);
  }
  Save(false);
}

// ---- special recruit ----

namespace {
// If all three cards have at least this tier, `ratio` decides whether that may stay so. Otherwise one of them is
// lowered by a tier.
void LimitHighTiers(std::array<Tier, 3>& tiers, const TableGotchaRatio_Special& ratio) {
  for (const Tier tier : {Tier::Legend, Tier::Epic, Tier::Rare}) {
    if (std::ranges::min(tiers) < tier) continue;
    if (ratio.CheckSame(tier)) return;
    std::vector<Tier*> candidates;
    for (Tier& rolledTier : tiers)
      if (tier != Tier::Rare || rolledTier == Tier::Rare) candidates.push_back(&rolledTier);
    Tier& lowered = *GetRandom().Pick(candidates);
    lowered = Tier(int(lowered) - 1);
    return;
  }
}
}  // namespace

void UserShopData::RerollSpecialRecruit() {
  HeroSpecialRecruitDataDictionary.clear();
  const TableGotchaRatio_Special* ratio = Shop().GetTableGotchaRatio_Special(SpecialRecruitLevel);
  const TableGotchaCardCount_Special* cards = Shop().GetGotchaCardCount_Special(SpecialRecruitLevel);
  if (!ratio || !cards)
    return LogError("The shop's table has no special recruit for level {}", int(SpecialRecruitLevel));
  std::array<Tier, 3> tiers;
  for (Tier& tier : tiers) tier = ratio->GetTier(float(GetRandom().Int(0, 100)));
  LimitHighTiers(tiers, *ratio);

  std::vector<CharacterType> picked;
  for (const Tier tier : tiers) {
    std::vector<CharacterType> heroes = Table_Character::Instance()->GetCharacterList(tier);
    if (picked.size() < heroes.size())
      std::erase_if(heroes, [&](CharacterType hero) { return Contains(picked, hero); });
    if (heroes.empty()) continue;
    picked.push_back(GetRandom().Pick(heroes));
    HeroSpecialRecruitDataDictionary[int(picked.size())] = {picked.back(), std::max(1, cards->GetCardCount(tier))};
  }
  Save(true);  // at once, so that the player can't restart the game to roll again
  SetSpecialRecruitState(true);
  Hooks::Get().CheckSaveInterval(false, true);
}

void UserShopData::SetSpecialRecruitState(bool isSpecialRecruitState) {
  IsSpecialRecruitState = isSpecialRecruitState;
  Save(false);
  if (isSpecialRecruitState) {
    UserDataManager::SetSpecialRecruitTime(Now() + Config().SpecialRecruit_Time);
    UserScheduleManager::ActiveSpecialRecruit();
  }
  PlayerDataChanged(PlayerTopic::SpecialRecruit).Emit();
}

bool UserShopData::EnableSpecialRecruit() const {
  const bool isFirst =
      std::ranges::none_of(HeroSpecialRecruitDataDictionary, [](const auto& offer) { return offer.second.IsRecruit; });
  const TableShopPriceData* price = isFirst ? nullptr : Shop().GetTableShopPriceData("Hero_Special_02");
  if (!price) price = Shop().GetTableShopPriceData("Hero_Special_01");
  return price && UserDataManager::UserResourceData.GetCurrency(price->PriceType) >= price->Price;
}

const HeroRecruitSpecialData* UserShopData::GetHeroSpecialRecruitData(int no) const {
  return HeroSpecialRecruitDataDictionary.Find(no);
}

void UserShopData::SetHeroSpecialRecruitSelected(int no, int mul, const BigInteger& price) {
  HeroRecruitSpecialData* offer = HeroSpecialRecruitDataDictionary.Find(no);
  if (!offer || offer->IsRecruit) return;
  AddSpecialRecruitExp(price);
  offer->IsRecruit = true;
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer->CharacterType);
  const int amount = mul * offer->Count;
  if (hero && hero->Tier == Tier::Legend)
    UserDataManager::UserResourceData.AddCurrency(CurrencyType::HeroPiece_Legend, amount);
  else
    UserDataManager::UserHeroData.AddHeroCard(offer->CharacterType, amount);
  QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 1);
  Save(true);
  Hooks::Get().CheckSaveInterval(false, true);
}

void UserShopData::AddSpecialRecruitExp(const BigInteger& price) {
  SpecialRecruitPityCount += price;
  SpecialRecruitExp += 1;
  const TableGotchaRatio_Special* row = Shop().GetTableGotchaRatio_Special(SpecialRecruitLevel);
  if (row && SpecialRecruitLevel < Shop().MaxSpecialGotchaRatioLevel && SpecialRecruitExp >= row->Exp) {
    SpecialRecruitExp -= row->Exp;
    SpecialRecruitLevel += 1;
  }
  Save(false);
}

void UserShopData::AddSpecialRecruitGoldCount() {
  SpecialRecruitGoldCount = std::min(SpecialRecruitGoldCount + 1, Shop().MaxSpecialGotchaGoldCount);
  Save(false);
}

bool UserShopData::UseSpecialRecruitPityCount(std::function<void()> endCallback) {
  const TableShopPriceData* row = Shop().GetTableShopPriceData("Hero_Special_Pity");
  if (!row || SpecialRecruitPityCount < row->Price) return false;
  SpecialRecruitPityCount -= row->Price;
  Save(false);
  UserResourceManager::SetRewardReceivedPopup(row->RewardType, row->Reward, "S_SpecialRecruit_Pity",
                                              std::move(endCallback), true);
  return true;
}

// ---- recruits by ticket ----

int UserShopData::GetGotchaCount(CurrencyType type) const { return GotchaCountDictionary[type]; }
void UserShopData::AddGotchaCount(CurrencyType type, int count) {
  GotchaCountDictionary[type] += count;
  Save(false);
}
void UserShopData::ResetGotchaCount(CurrencyType type) {
  if (ObscuredInteger* count = GotchaCountDictionary.Find(type)) {
    *count = 0;
    Save(false);
  }
}

// ---- offers that were shown ----

bool UserShopData::IsOpenDungeonPackagePopup(StageType stageType) const {
  return OpenPackagePopupDictionary[stageType];
}
void UserShopData::SetOpenDungeonPackagePopup(StageType stageType) {
  OpenPackagePopupDictionary[stageType] = true;
  Save(false);
}
void UserShopData::ResetDungeonPackagePopup() {
  OpenPackagePopupDictionary.clear();
  Save(false);
}

void UserShopData::AddAdsCount() {
  ++ViewAdsCount;
  Save(false);
}
void UserShopData::ClearAdsCount() {
  ViewAdsCount = 0;
  Save(false);
}

InAppProduct UserShopData::GetLastHeroGrowthShow() const {
  return HeroGrowthShowList.empty() ? InAppProduct::None : HeroGrowthShowList.back();
}
InAppProduct UserShopData::GetCurrentShowHeroGrowthPackage(const std::vector<InAppProduct>& productList) const {
  const auto getShowIndex = [this](InAppProduct product) {  // -1: never
    const auto found = std::ranges::find(HeroGrowthShowList, product);
    return found == HeroGrowthShowList.end() ? -1 : int(found - HeroGrowthShowList.begin());
  };
  return productList.empty() ? InAppProduct::None : *std::ranges::min_element(productList, {}, getShowIndex);
}
void UserShopData::AddHeroGrowthPackage(InAppProduct product) {
  std::erase(HeroGrowthShowList, product);
  HeroGrowthShowList.push_back(product);
  Save(false);
}

// ---- packages ----

int UserShopData::GetRemainPackageCount(const std::string& shopID) {
  const TableShopPackageData* row = Shop().GetTableShopPackageData(shopID);
  if (PackageRemainCountDictionary.TryAdd(shopID, row && row->Refills() ? row->BuyCount : 0)) Save(false);
  return PackageRemainCountDictionary[shopID];
}
void UserShopData::SetRemainPackageCount(const std::string& shopID, int count) {
  PackageRemainCountDictionary[shopID] = count;
  Save(false);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void UserShopData::RefillPackageCount(const std::string& shopID) {
  if (const TableShopPackageData* row = Shop().GetTableShopPackageData(shopID))
    SetRemainPackageCount(shopID, row->BuyCount);
}
void UserShopData::ClearPackage(const std::string& shopID) { SetRemainPackageCount(shopID, 0); }

void UserShopData::BuyPackage(const std::string& shopID) {
  if (int* remaining = PackageRemainCountDictionary.Find(shopID)) --*remaining;
  ++BuyInAppProductList[shopID];
  Save(false);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
  const TableShopPackageData* row = Shop().GetTableShopPackageData(shopID);
  // Starts the cooldown only if none is running, so that a free package doesn't extend it.
  const bool needsRefill = row && row->Refills() && GetRemainPackageCount(shopID) < row->BuyCount;
  if (needsRefill && UserDataManager::GetShopRefillTime(shopID) <= Now())
    UserDataManager::StartShopCooldown(shopID, row->Cooltime);
}
int UserShopData::GetBuyPackageCount(const std::string& shopID) const { return BuyInAppProductList[shopID]; }
void UserShopData::ResetBuyPackageCount(const std::string& shopID) {
  if (BuyInAppProductList.erase(shopID)) Save(false);
}
void UserShopData::ResetRemainPackageCount(const std::string& shopID) {
  if (PackageRemainCountDictionary.erase(shopID)) Save(false);
}

// ---- products that were paid ----

void UserShopData::AddInAppPurchase(InAppProduct inAppProduct, int count, bool addRefillCount) {
  const std::string shopID = Shop().GetShopID(inAppProduct);
  if (addRefillCount && !shopID.empty()) {  // a package that the player didn't buy must not reduce how many he can buy
    PackageRemainCountDictionary[shopID] = GetRemainPackageCount(shopID) + count;
    BuyInAppProductList[shopID] -= count;
  }
  InAppPurchaseDictionary[inAppProduct] += count;
  LogManager::DebugLog("Add InAppPurchase : " + Name(inAppProduct) + "_" + std::to_string(count));
  Save(true);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
int UserShopData::GetInAppPurchaseCount(InAppProduct inAppProduct) const {
  return InAppPurchaseDictionary[inAppProduct];
}
bool UserShopData::UseInAppPurchaseCount(InAppProduct inAppProduct, int count) {
  int* remaining = InAppPurchaseDictionary.Find(inAppProduct);
  if (!remaining) return false;
  *remaining -= count;
  if (*remaining < 1) InAppPurchaseDictionary.erase(inAppProduct);
  Save(true);
  return true;
}

// ---- crystal jar ----

void UserShopData::SetCrstalJarStep(int step) {
  CrystalJar = step;
  Save(false);
}

void UserShopData::SetActiveCrystalJar(bool active) {
  if (active) {
    if (UserDataManager::Level() < Config().CrystalJarOpenLevel) return;
    ActiveCrystalJarState = 1;
    SetCrstalJarStep(0);
    UserDataManager::UserResourceData.ResetCurrency(CurrencyType::CrystalJar);
  } else {
    ActiveCrystalJarState = 0;
    Save(false);
    const int remaining = UserDataManager::CrystalJarTime() - Now();
    UserDataManager::StartCrystalJarCooldown(remaining < 0 ? Config().CrystalJarResetTime : remaining);
    UserScheduleManager::ActiveCrystalJar();
    ClosePopup("UIPopup_CrystalStarJar");
  }
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
}

void UserShopData::SetTimeLimitCrystalJar() {
  if (ActiveCrystalJarState != 1) return;
  ActiveCrystalJarState = 2;
  Save(false);
  UserDataManager::SetCrystalJarTime(Now() + Config().CrystalJarActiveTime);
  UserScheduleManager::ActiveCrystalJar();
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
}

void UserShopData::SetTimeOverCrystalJar() {
  if (ActiveCrystalJarState != 1) SetActiveCrystalJar(ActiveCrystalJarState == 0);
}

// ---- daily shop ----

namespace {
using enum CurrencyType;

using Function::GetCardTier, Function::IsHeroCard, Function::IsRelicCard;

CurrencyType GetRewardKind(CurrencyType type) { return IsHeroCard(type) ? Hero : IsRelicCard(type) ? Relic : type; }

// Returns the table rows from which the offer of a slot is rolled.
std::vector<const TableDailyShopData*> GetPossibleRows(int no) {
  std::vector<const TableDailyShopData*> possibleRows;
  const bool isRiftOpen = Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  if (const auto* rows = Shop().GetTableDailyShopData(no))
    for (const auto& [itemNo, row] : *rows)
      if (isRiftOpen || (row->RewardType != RiftStone && row->RewardType != DungeonTicket_Rift))
        possibleRows.push_back(row);
  return possibleRows;
}

size_t RollRow(const std::vector<const TableDailyShopData*>& rows) {
  float total = 0;
  for (const TableDailyShopData* row : rows) total += row->Ratio;
  float roll = GetRandom().Float(0, total);
  for (size_t i = 0; i + 1 < rows.size(); ++i) {
    if (roll < rows[i]->Ratio) return i;
    roll -= rows[i]->Ratio;
  }
  return rows.size() - 1;
}

std::vector<int> GetCards(CurrencyType type) {
  if (IsRelicCard(type)) return Table_Relic::Instance()->GetRelicRealKeyList(GetCardTier(type));
  std::vector<int> heroes;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(GetCardTier(type)))
    heroes.push_back(int(hero));
  return heroes;
}

// Returns the price in percent: several stones or cards together cost less.
float GetPricePercent(CurrencyType type, int amount) {
  const float percent = Function::IsStone(type) ? 100 + float(amount - 1) * -2.8f
                        : IsHeroCard(type)      ? 108 - 8 * amount
                                                : 100;
  return percent < 90 ? percent : 100;
}

BigInteger GetPrice(const TableDailyShopData& row, int amount) {
  BigInteger price = BigInteger(row.PriceValue) * amount;
  if (const float percent = GetPricePercent(row.RewardType, amount); percent < 100)
    price = Function::MoneyFormatter::ScaleToBigInteger(price, percent / 100);
  return row.PriceValue > 0 ? std::max<BigInteger>(price, 1) : price;
}
}  // namespace

// Removes offers whose price no longer matches the table, so that new offers are rolled. Otherwise the old amount could
// be charged in another currency.
void UserShopData::RemoveOutdatedOffers() {
  for (const int no : DailyShopInfoDIctionary.Keys()) {
    const DailyShopData& offer = DailyShopInfoDIctionary[no];
    const TableDailyShopData* row = offer.SoldOut ? nullptr : Shop().GetTableDailyShopData(offer.No, offer.ItemNo);
    if (!row) continue;
    int amount = row->RewardValue_Min;
    while (amount <= row->RewardValue_Max && GetPrice(*row, amount) != offer.PriceValue) ++amount;
    if (amount > row->RewardValue_Max) DailyShopInfoDIctionary.erase(no);
  }
}

void UserShopData::AddData(int no) {
  std::vector<const TableDailyShopData*> possibleRows = GetPossibleRows(no);
  while (!possibleRows.empty()) {
    const size_t rowIndex = RollRow(possibleRows);
    const TableDailyShopData& row = *possibleRows[rowIndex];
    const int amount = GetRandom().Int(row.RewardValue_Min, row.RewardValue_Max + 1);
    BigInteger reward = amount;
    int card = 0;
    if (IsHeroCard(row.RewardType) || IsRelicCard(row.RewardType)) {
      std::vector<int> cards = GetCards(row.RewardType);
      for (const auto& [otherNo, other] : DailyShopInfoDIctionary) std::erase(cards, other.SubRewardID);
      if (cards.empty()) {  // the other slots offer all of these cards already, so another row is rolled
        possibleRows.erase(possibleRows.begin() + ptrdiff_t(rowIndex));
        continue;
      }
      card = GetRandom().Pick(cards);
    } else if (row.RewardType == Gold) {
      const TableEarningGoldData* gold = Table_EarningGold::Instance()->GetBattleEarningGoldData(
          UserDataManager::Chapter(), UserDataManager::StageNo());
      if (gold) reward *= gold->RewardValue;
    } else if (row.RewardType == RiftStone) {  // the reward's number is the level of the stone
      reward = std::max(1, UserDataManager::UserRiftData.TopRiftLevel - amount);
    }

    DailyShopInfoDIctionary[no] = {no, row.ItemNo, GetPrice(row, amount), GetRewardKind(row.RewardType), card, reward};
    return;
  }
}

namespace {
// Whether this build knows the offered hero or relic. A newer build may have rolled another one.
bool IsSupported(const DailyShopData& offer) {
  if (offer.SubRewardType == Hero)
    return Table_Character::Instance()->GetCharacterData(CharacterType(offer.SubRewardID));
  return offer.SubRewardType != Relic || Table_Relic::Instance()->GetRelicData(offer.SubRewardID);
}
}  // namespace

const DailyShopData* UserShopData::GetDailyShopInfo(int no) {
  if (const DailyShopData* offer = DailyShopInfoDIctionary.Find(no)) {
    const TableDailyShopData* row = Shop().GetTableDailyShopData(offer->No, offer->ItemNo);
    if (row && row->RewardType != None && offer->SubRewardType == GetRewardKind(row->RewardType) && IsSupported(*offer))
      return offer;
    DailyShopInfoDIctionary.erase(no);  // the table has changed
  }
  AddData(no);
  Save(true);  // at once, so that the player can't restart the game to roll again
  return DailyShopInfoDIctionary.Find(no);
}

void UserShopData::ResetDailyShopInfo() {
  constexpr int slotCount = 6;
  DailyShopInfoDIctionary.clear();
  for (int no = 1; no <= slotCount; ++no) AddData(no);
  Save(false);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void UserShopData::ResetDailyShopCount() {
  ResetCount_Ads = Config().DailyShopResetCount_Ads;
  ResetCount_Currency = Config().DailyShopResetCount_Currency;
  Save(false);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}

bool UserShopData::SoldOutDailyShopItem(int no) {
  DailyShopData* offer = DailyShopInfoDIctionary.Find(no);
  if (!offer || offer->SoldOut) return false;
  offer->SoldOut = true;
  Save(false);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
  return true;
}
void UserShopData::UseResetCount(bool ads) {
  --(ads ? ResetCount_Ads : ResetCount_Currency);
  Save(false);
}

// ---- level pass ----

bool UserShopData::AddLevelPassReceivedReward(int level, int no) {
  if (!AddIfMissing(LevelPassReceivedRewardDictionary[level], no)) return false;
  Save(false);
  return true;
}
bool UserShopData::IsLevelPassReceivedReward(int level, int no) const {
  return Contains(LevelPassReceivedRewardDictionary[level], no);
}
void UserShopData::ResetLevelPassReceivedReward() {
  LevelPassReceivedRewardDictionary.clear();
  Save(false);
}

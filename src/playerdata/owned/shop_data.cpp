/*
 * Runs the shop: hero offers, packages, paid products, the crystal jar, the daily slots and the
 * level pass. Limits, prices and chances come from the tables, while the save holds what was
 * rolled, bought or used up, so stored values are compared with the tables again after loading and
 * when a daily slot is read. Rolled hero offers and paid products are saved at once, because a
 * restart could otherwise undo them. The end times of the jar and the special recruit are kept in
 * UserDataManager and are set before UserScheduleManager is called, and PlayerDataChanged then
 * tells listeners to update.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/restaurant.h"

namespace {
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }
int UtcNow() { return TimeManager::GetCurrentTime(inUtc); }
}  // namespace

void UserShopData::Initialize() {
  // Marks the save as current, so that AfterLoad doesn't convert a new player's data like an old
  // save.
  Version = 1;
  ResetDailyShopInfo();
  ResetDailyShopCount();
}

void UserShopData::AfterLoad() {
  RefillPackagesAndApplyNewLimits();
  RemoveOffersWithOldPrice();
  const bool isOldSave = Version == 0;
  if (isOldSave) AddPityCountForOldTickets();
}

// If an update has changed the purchase limits in the table, applies the new limits.
void UserShopData::RefillPackagesAndApplyNewLimits() {
  for (auto& [shopID, remainingCount] : PackageRemainCountDictionary) {
    const TableShopPackageData* row = ShopTable().GetTableShopPackageData(shopID);
    // A package on cooldown keeps its count, because a refill here would let the player skip the
    // wait.
    const bool hasCooldown = UserDataManager::GetShopRefillDictionary().contains(shopID);
    // AddInAppPurchase has raised the count for a purchase that BuyPackage hasn't counted down
    // yet. Overwriting the count now would break this balance.
    const bool hasUndeliveredPurchase = IsInAppPurchase(ShopTable().GetInAppProduct_ShopID(shopID));
    if (!row || hasCooldown || hasUndeliveredPurchase) continue;
    // A package that can't be refilled follows the table only while it is untouched. If the limit
    // rises from 3 to 5, an unused count of 3 becomes 5, but a player who bought one and has 2
    // left keeps 2. A count of 0 stays 0, so a package that was cleared doesn't reopen.
    const bool wasNeverBought = remainingCount > 0 && GetBuyPackageCount(shopID) == 0;
    const bool canChangeLimit = row->IsRefillable() || wasNeverBought;
    if (!canChangeLimit) continue;
    const int previousCount = std::exchange(remainingCount, row->BuyCount);
    if (remainingCount != previousCount) Save(soon);
  }
}

// Old saves contain no progress towards the pity reward. For these saves, all tickets that the player has ever received
// count as progress.
void UserShopData::AddPityCountForOldTickets() {
  // With the version set, AfterLoad doesn't run this conversion again for the same save.
  Version = 1;
  const BigInteger receivedTickets = UserDataManager::UserStatData.GetGetCurrency(CurrencyType::HeroTicket_Crystal);
  // The count can only rise here, so progress that is already higher is kept. The mail is sent
  // only if the count has changed.
  if (receivedTickets > SpecialRecruitPityCount) {
    SpecialRecruitPityCount = receivedTickets;
    const LocalMailRewardInfo mail{.Title = Translate("Mail_Title_SuperHeroContest_01"),
                                   .Desc = FormatText(Translate("Mail_Desc_SuperHeroContest_01"))};
    constexpr int mailLifetimeDays = 14;
    const int localEndTime = TimeManager::GetCurrentTime(inLocalTime) + mailLifetimeDays * TimeManager::Day;
    UserDataManager::UserMailData.AddLocalRewardInfo(mail, localEndTime);
  }
  Save(soon);
}

// ---- special recruit ----

namespace {
// If all three offers are at least Rare, randomly decides whether one of them gets a lower tier.
void LowerOneTierIfAllAreRareOrBetter(std::array<Tier, 3>& offerTiers, const TableGotchaRatio_Special& ratio) {
  // Goes from the highest tier down, and the first tier that all three offers reach decides. For
  // Epic, Epic and Legend this is Epic: if CheckSame refuses, one of the three drops by one tier,
  // so Legend becomes Epic or an Epic becomes Rare. There is at most one such check and one change
  // per roll.
  for (const Tier minTier : {Tier::Legend, Tier::Epic, Tier::Rare}) {
    const bool areAllAtLeastMinTier = std::ranges::min(offerTiers) >= minTier;
    if (!areAllAtLeastMinTier) continue;
    const bool mayAllStay = ratio.CheckSame(minTier);
    if (mayAllStay) return;
    std::vector<Tier*> lowerableTiers;
    for (Tier& offerTier : offerTiers) {
      // At Rare, only a Rare offer may drop, since lowering an Epic to Rare would still leave
      // three offers of Rare or better. There is at least one Rare offer at this point, because
      // three offers of Epic or better would have ended the function earlier, so the list isn't
      // empty.
      const bool canBeLowered = minTier != Tier::Rare || offerTier == Tier::Rare;
      if (canBeLowered) lowerableTiers.push_back(&offerTier);
    }
    Tier& loweredTier = *GetRandom().Pick(lowerableTiers);
    // Relies on the values of Tier being consecutive and ordered by rank.
    loweredTier = Tier(int(loweredTier) - 1);
    return;
  }
}
}  // namespace

void UserShopData::RerollSpecialRecruit() {
  // The old offers are removed even if the table has no row for the level. In this case no offers
  // are left, and the state and its end time stay unchanged.
  HeroSpecialRecruitDataDictionary.clear();
  const TableGotchaRatio_Special* ratio = ShopTable().GetTableGotchaRatio_Special(SpecialRecruitLevel);
  const TableGotchaCardCount_Special* cardCounts = ShopTable().GetGotchaCardCount_Special(SpecialRecruitLevel);
  if (!ratio || !cardCounts)
    return LogError("The shop's table has no special recruit for level {}", int(SpecialRecruitLevel));
  std::array<Tier, 3> offerTiers;
  for (Tier& tier : offerTiers) tier = ratio->GetTier(float(GetRandom().Int(0, 100)));
  LowerOneTierIfAllAreRareOrBetter(offerTiers, *ratio);

  std::vector<CharacterType> offeredHeroes;
  for (const Tier tier : offerTiers) {
    std::vector<CharacterType> candidateHeroes = Table_Character::Instance()->GetCharacterList(tier);
    // Heroes that are already offered are left out only if the tier has more heroes than there are
    // offers so far, so the list can't become empty. With two offers made, a tier of three heroes
    // keeps at least one candidate. A tier of two heroes isn't filtered, so a hero may be offered
    // twice.
    if (offeredHeroes.size() < candidateHeroes.size())
      std::erase_if(candidateHeroes, [&](CharacterType hero) { return Contains(offeredHeroes, hero); });
    // A tier without heroes gets no offer, so there can be fewer than three.
    if (candidateHeroes.empty()) continue;
    const CharacterType hero = GetRandom().Pick(candidateHeroes);
    offeredHeroes.push_back(hero);
    // The number is taken from the heroes picked so far, so offers are numbered from 1 without
    // gaps even if a tier was skipped.
    const int offerNo = int(offeredHeroes.size());
    HeroSpecialRecruitDataDictionary[offerNo] = {hero, std::max(1, cardCounts->GetCardCount(tier))};
  }
  Save(atOnce);  // otherwise the player could restart the game to roll again
  constexpr bool areOffersActive = true;
  SetSpecialRecruitState(areOffersActive);
  // The upload comes last, after the offers and the active state have been set.
  UploadSaveAtOnce();
}

void UserShopData::SetSpecialRecruitState(bool areOffersActive) {
  IsSpecialRecruitState = areOffersActive;
  Save(soon);
  // Ending the recruit leaves the offers and the stored end time alone. RerollSpecialRecruit
  // replaces both.
  if (areOffersActive) {
    // The end time is stored before the schedule is activated, so that the schedule can work with
    // the new time.
    UserDataManager::SetSpecialRecruitTime(UtcNow() + Config().SpecialRecruit_Time);
    UserScheduleManager::ActiveSpecialRecruit();
  }
  PlayerDataChanged(PlayerTopic::SpecialRecruit).Emit();
}

bool UserShopData::EnableSpecialRecruit() const {
  // The first hero of a set is paid with the price in Hero_Special_01. Once one offer is bought,
  // Hero_Special_02 applies, or the first price again if the table has no second one. The result
  // only says whether the player can afford this price, not whether an offer is left.
  const bool hasBoughtOffer =
      std::ranges::any_of(HeroSpecialRecruitDataDictionary, [](const auto& offer) { return offer.second.IsRecruit; });
  const TableShopPriceData* price = hasBoughtOffer ? ShopTable().GetTableShopPriceData("Hero_Special_02") : nullptr;
  if (!price) price = ShopTable().GetTableShopPriceData("Hero_Special_01");
  return price && UserDataManager::UserResourceData.GetCurrency(price->PriceType) >= price->Price;
}

const HeroRecruitSpecialData* UserShopData::GetHeroSpecialRecruitData(int offerNo) const {
  return HeroSpecialRecruitDataDictionary.Find(offerNo);
}

void UserShopData::SetHeroSpecialRecruitSelected(int offerNo, int cardCountMultiplier, const BigInteger& price) {
  HeroRecruitSpecialData* offer = HeroSpecialRecruitDataDictionary.Find(offerNo);
  // An offer can be taken once. A repeated call returns before it changes progress, cards or
  // quests.
  if (!offer || offer->IsRecruit) return;
  // The price counts here as progress towards the pity reward. This function doesn't deduct it
  // from the player's currencies.
  AddSpecialRecruitExp(price);
  offer->IsRecruit = true;
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(offer->CharacterType);
  // For example, a multiplier of 2 and an offer of 5 cards give 10. For a Legend hero, the player
  // gets this number of HeroPiece_Legend instead of cards.
  const int cardCount = cardCountMultiplier * offer->Count;
  if (hero && hero->Tier == Tier::Legend)
    UserDataManager::UserResourceData.AddCurrency(CurrencyType::HeroPiece_Legend, cardCount);
  else
    UserDataManager::UserHeroData.AddHeroCard(offer->CharacterType, cardCount);
  QuestManager::SendUserEventAction(UserEventType::HeroRecruit, 1);
  Save(atOnce);
  UploadSaveAtOnce();
}

void UserShopData::AddSpecialRecruitExp(const BigInteger& price) {
  // The two counters grow differently: pity progress by the price paid, experience by 1 for each
  // recruit.
  SpecialRecruitPityCount += price;
  SpecialRecruitExp += 1;
  const TableGotchaRatio_Special* row = ShopTable().GetTableGotchaRatio_Special(SpecialRecruitLevel);
  const bool isMaxLevel = SpecialRecruitLevel >= ShopTable().MaxSpecialGotchaRatioLevel;
  // At the highest level, experience keeps growing but no longer raises the level. One call raises
  // the level by at most 1.
  if (row && !isMaxLevel && SpecialRecruitExp >= row->Exp) {
    // Experience beyond the requirement is kept for the next level. The row was read before the
    // level changes, so it is the requirement of the level that was just completed.
    SpecialRecruitExp -= row->Exp;
    SpecialRecruitLevel += 1;
  }
  Save(soon);
}

void UserShopData::AddSpecialRecruitGoldCount() {
  SpecialRecruitGoldCount = std::min(SpecialRecruitGoldCount + 1, ShopTable().MaxSpecialGotchaGoldCount);
  Save(soon);
}

bool UserShopData::UseSpecialRecruitPityCount(std::function<void()> onConfirmed) {
  const TableShopPriceData* pityReward = ShopTable().GetTableShopPriceData("Hero_Special_Pity");
  // False means that nothing was changed and `onConfirmed` won't be called.
  if (!pityReward || SpecialRecruitPityCount < pityReward->Price) return false;
  // Progress beyond the price is kept: with a price of 100, a count of 130 leaves 30. The
  // deduction comes before the popup call, whose grant saves at once, so that the save contains
  // both the reward and the lower count.
  SpecialRecruitPityCount -= pityReward->Price;
  Save(soon);
  UserResourceManager::SetRewardReceivedPopup(pityReward->RewardType, pityReward->Reward, "S_SpecialRecruit_Pity",
                                              std::move(onConfirmed), alsoGrant);
  return true;
}

// ---- recruits by ticket ----

int UserShopData::GetGotchaCount(CurrencyType type) const { return GotchaCountDictionary[type]; }
void UserShopData::AddGotchaCount(CurrencyType type, int count) {
  GotchaCountDictionary[type] += count;
  Save(soon);
}
void UserShopData::ResetGotchaCount(CurrencyType type) {
  // Resets an existing count only, so no entry is added for a type that was never used.
  if (ObscuredInteger* count = GotchaCountDictionary.Find(type)) {
    *count = 0;
    Save(soon);
  }
}

// ---- offers that were shown ----

bool UserShopData::IsOpenDungeonPackagePopup(StageType stageType) const {
  return OpenPackagePopupDictionary[stageType];
}
void UserShopData::SetOpenDungeonPackagePopup(StageType stageType) {
  OpenPackagePopupDictionary[stageType] = true;
  Save(soon);
}
void UserShopData::ResetDungeonPackagePopup() {
  OpenPackagePopupDictionary.clear();
  Save(soon);
}

void UserShopData::AddAdsCount() {
  ++ViewAdsCount;
  Save(soon);
}
void UserShopData::ClearAdsCount() {
  ViewAdsCount = 0;
  Save(soon);
}

InAppProduct UserShopData::GetLastHeroGrowthShow() const {
  return HeroGrowthShowList.empty() ? InAppProduct::None : HeroGrowthShowList.back();
}
InAppProduct UserShopData::GetCurrentShowHeroGrowthPackage(const std::vector<InAppProduct>& productList) const {
  if (productList.empty()) return InAppProduct::None;
  // Returns -1 for a product that was never offered. The most recently offered product has the highest index.
  const auto getOfferIndex = [this](InAppProduct product) {
    const auto found = std::ranges::find(HeroGrowthShowList, product);
    return found == HeroGrowthShowList.end() ? -1 : int(found - HeroGrowthShowList.begin());
  };
  // min_element returns the first of several equal products, so products that were never offered
  // come in the order of `productList`. If first and second were offered in this order, third is
  // chosen next, and after third has been added, first.
  const auto leastRecentlyOffered = std::ranges::min_element(productList, {}, getOfferIndex);
  return *leastRecentlyOffered;
}
void UserShopData::AddHeroGrowthPackage(InAppProduct product) {
  // Removing the product before appending it keeps it in the list once, at the position of its
  // latest offer. GetLastHeroGrowthShow and GetCurrentShowHeroGrowthPackage rely on this order.
  std::erase(HeroGrowthShowList, product);
  HeroGrowthShowList.push_back(product);
  Save(soon);
}

// ---- packages ----

int UserShopData::GetRemainPackageCount(const std::string& shopID) {
  const TableShopPackageData* row = ShopTable().GetTableShopPackageData(shopID);
  // Refillable packages start full. Others start at 0 and stay unavailable until
  // SetRemainPackageCount or RefillPackageCount gives them a count.
  const int initialCount = row && row->IsRefillable() ? row->BuyCount : 0;
  // The first query stores the starting count, so this getter can change the save. An existing
  // count is kept.
  if (PackageRemainCountDictionary.TryAdd(shopID, initialCount)) Save(soon);
  return PackageRemainCountDictionary[shopID];
}
void UserShopData::SetRemainPackageCount(const std::string& shopID, int count) {
  PackageRemainCountDictionary[shopID] = count;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void UserShopData::RefillPackageCount(const std::string& shopID) {
  // A package that is no longer in the table keeps its count.
  if (const TableShopPackageData* row = ShopTable().GetTableShopPackageData(shopID))
    SetRemainPackageCount(shopID, row->BuyCount);
}
void UserShopData::ClearPackage(const std::string& shopID) { SetRemainPackageCount(shopID, 0); }

void UserShopData::BuyPackage(const std::string& shopID) {
  // Changes the counts and the cooldown, but grants no rewards. A package without a stored count
  // isn't counted down.
  if (int* remainingCount = PackageRemainCountDictionary.Find(shopID)) --*remainingCount;
  ++BuyInAppProductList[shopID];
  Save(soon);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
  const TableShopPackageData* row = ShopTable().GetTableShopPackageData(shopID);
  const bool needsRefill = row && row->IsRefillable() && GetRemainPackageCount(shopID) < row->BuyCount;
  // A running cooldown isn't restarted. With a BuyCount of 3, the first purchase leaves 2 and
  // starts the cooldown; the second leaves 1 and doesn't prolong the wait.
  const bool isCooldownRunning = UserDataManager::GetShopRefillTime(shopID) > UtcNow();
  if (needsRefill && !isCooldownRunning) UserDataManager::StartShopCooldown(shopID, row->Cooltime);
}
int UserShopData::GetBuyPackageCount(const std::string& shopID) const { return BuyInAppProductList[shopID]; }
void UserShopData::ResetBuyPackageCount(const std::string& shopID) {
  if (BuyInAppProductList.erase(shopID)) Save(soon);
}
void UserShopData::ResetRemainPackageCount(const std::string& shopID) {
  if (PackageRemainCountDictionary.erase(shopID)) Save(soon);
}

// ---- products that were paid ----

void UserShopData::AddInAppPurchase(InAppProduct inAppProduct, int count, bool addRefillCount) {
  const std::string shopID = ShopTable().GetShopID(inAppProduct);
  if (addRefillCount && !shopID.empty()) {  // BuyPackage will change both counts back when the package is delivered
    // With 1 remaining and 0 bought, a paid product changes the counts to 2 and -1, and BuyPackage
    // brings them to 1 and 0. The number bought can therefore be negative while a delivery is
    // pending.
    PackageRemainCountDictionary[shopID] = GetRemainPackageCount(shopID) + count;
    BuyInAppProductList[shopID] -= count;
  }
  InAppPurchaseDictionary[inAppProduct] += count;
  LogManager::DebugLog("Add InAppPurchase : " + Name(inAppProduct) + "_" + std::to_string(count));
  // The payment has already happened, so the product is saved at once and can still be delivered
  // after a restart.
  Save(atOnce);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
int UserShopData::GetInAppPurchaseCount(InAppProduct inAppProduct) const {
  return InAppPurchaseDictionary[inAppProduct];
}
bool UserShopData::UseInAppPurchaseCount(InAppProduct inAppProduct, int count) {
  int* undeliveredCount = InAppPurchaseDictionary.Find(inAppProduct);
  // Without an undelivered purchase nothing is used up, and false tells the caller not to deliver.
  if (!undeliveredCount) return false;
  *undeliveredCount -= count;
  // A used-up entry is erased, so an entry in the dictionary stands for a product that is still
  // owed to the player.
  if (*undeliveredCount < 1) InAppPurchaseDictionary.erase(inAppProduct);
  Save(atOnce);
  return true;
}

// ---- crystal jar ----

void UserShopData::SetCrstalJarStep(int step) {
  CrystalJar = step;
  Save(soon);
}

void UserShopData::SetActiveCrystalJar(bool isFilling) {
  if (isFilling) {
    // Below the required level the function returns before it changes the state, resets the jar or
    // emits the signal.
    if (UserDataManager::Level() < Config().CrystalJarOpenLevel) return;
    // The jar goes from filling to sale in SetTimeLimitCrystalJar, then to cooldown and back to
    // filling through this function. A new round starts at step 0 with an empty jar.
    ActiveCrystalJarState = jarIsFilling;
    SetCrstalJarStep(0);
    UserDataManager::UserResourceData.ResetCurrency(CurrencyType::CrystalJar);
  } else {
    ActiveCrystalJarState = jarIsOnCooldown;
    Save(soon);
    // If the jar is closed during its sale, the cooldown lasts for the rest of the sale time: with
    // 300 seconds left, it takes 300 seconds. If the sale ended 5 seconds ago, the value is -5,
    // and the cooldown from the config applies.
    const int secondsUntilSaleEnds = UserDataManager::CrystalJarTime() - UtcNow();
    const bool hasSaleEnded = secondsUntilSaleEnds < 0;
    UserDataManager::StartCrystalJarCooldown(hasSaleEnded ? Config().CrystalJarResetTime : secondsUntilSaleEnds);
    UserScheduleManager::ActiveCrystalJar();
    ClosePopup("UIPopup_CrystalStarJar");
  }
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
}

void UserShopData::SetTimeLimitCrystalJar() {
  // Only a filling jar can go on sale, so a repeated call can't extend a sale that is running.
  if (ActiveCrystalJarState != jarIsFilling) return;
  ActiveCrystalJarState = jarIsOnSale;
  Save(soon);
  UserDataManager::SetCrystalJarTime(UtcNow() + Config().CrystalJarActiveTime);
  UserScheduleManager::ActiveCrystalJar();
  PlayerDataChanged(PlayerTopic::CrystalJar).Emit();
}

void UserShopData::SetTimeOverCrystalJar() {
  // Handles the end of both timed states: a sale that is over leads to the cooldown, and a
  // cooldown that is over leads to a new filling jar. A filling jar has no end time, so it is left
  // alone.
  if (ActiveCrystalJarState == jarIsFilling) return;
  const bool isCooldownOver = ActiveCrystalJarState == jarIsOnCooldown;
  SetActiveCrystalJar(isCooldownOver);
}

// ---- daily shop ----

namespace {
using enum CurrencyType;

using Function::GetCardTier, Function::IsHeroCard, Function::IsRelicCard;

// Returns Hero or Relic for cards, and `rewardType` for everything else.
CurrencyType GetSubRewardType(CurrencyType rewardType) {
  return IsHeroCard(rewardType) ? Hero : IsRelicCard(rewardType) ? Relic : rewardType;
}

// Returns the table rows that the shop can offer in this slot.
std::vector<const TableDailyShopData*> GetPossibleOfferRows(int slotNo) {
  std::vector<const TableDailyShopData*> possibleRows;
  const auto* rows = ShopTable().GetTableDailyShopData(slotNo);
  if (!rows) return possibleRows;
  // Rift stones and rift tickets are left out until the rift dungeon is open, since the player
  // couldn't use them before.
  const bool isRiftOpen = Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
  for (const auto& [itemNo, row] : *rows) {
    const bool needsRift = row->RewardType == RiftStone || row->RewardType == DungeonTicket_Rift;
    if (isRiftOpen || !needsRift) possibleRows.push_back(row);
  }
  return possibleRows;
}

// Picks a random row, and returns its index. Rows with a higher ratio are picked more often.
size_t PickRandomOfferRowIndex(const std::vector<const TableDailyShopData*>& rows) {
  float ratioSum = 0;
  for (const TableDailyShopData* row : rows) ratioSum += row->Ratio;
  float roll = GetRandom().Float(0, ratioSum);
  // The roll is reduced by each ratio it passes. With ratios 1 and 3 the roll lies between 0 and
  // 4: below 1 picks the first row, the rest picks the second. The loop leaves out the last row
  // and returns it by default, so float rounding can't end without a result. `rows` must not be
  // empty, which AddData checks.
  for (size_t i = 0; i + 1 < rows.size(); ++i) {
    if (roll < rows[i]->Ratio) return i;
    roll -= rows[i]->Ratio;
  }
  return rows.size() - 1;
}

// Returns the ids of all heroes or relics that a card of this type can give.
std::vector<int> GetPossibleHeroOrRelicIDs(CurrencyType cardType) {
  const Tier tier = GetCardTier(cardType);
  if (IsRelicCard(cardType)) return Table_Relic::Instance()->GetRelicRealKeyList(tier);
  std::vector<int> heroIDs;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) heroIDs.push_back(int(hero));
  return heroIDs;
}

// Large amounts get a discount. Returns the discounted price, in percent of the normal price.
float GetDiscountedPricePercent(CurrencyType type, int amount) {
  constexpr float fullPricePercent = 100, percentOffPerExtraStone = 2.8f, percentOffPerExtraCard = 8;
  const float extraAmount = float(amount - 1);
  // The price drops with each unit after the first, but a discount of 10 percent or less isn't
  // given. Four stones would cost 91.6 percent and stay at the full price, while five cost 88.8.
  // Two hero cards would cost 92 percent and stay at the full price, while three cost 84.
  const float percent = Function::IsStone(type) ? fullPricePercent - extraAmount * percentOffPerExtraStone
                        : IsHeroCard(type)      ? fullPricePercent - extraAmount * percentOffPerExtraCard
                                                : fullPricePercent;
  const bool isDiscountLargeEnough = percent < 90;
  return isDiscountLargeEnough ? percent : fullPricePercent;
}

BigInteger GetOfferPrice(const TableDailyShopData& row, int amount) {
  BigInteger price = BigInteger(row.PriceValue) * amount;
  if (const float percent = GetDiscountedPricePercent(row.RewardType, amount); percent < 100)
    price = Function::MoneyFormatter::ScaleToBigInteger(price, percent / 100);
  // Rounding can't make a priced item free, because the result is at least 1. A row with a price
  // of 0 stays free.
  return row.PriceValue > 0 ? std::max<BigInteger>(price, 1) : price;
}
}  // namespace

// Removes offers whose price has changed in the table.
void UserShopData::RemoveOffersWithOldPrice() {
  for (const int slotNo : DailyShopInfoDIctionary.Keys()) {
    const DailyShopData& offer = DailyShopInfoDIctionary[slotNo];
    // Sold-out offers are skipped, so a changed price doesn't put a new offer into a slot that is
    // already used up. Offers whose row is gone are handled by GetDailyShopInfo.
    const TableDailyShopData* row = offer.SoldOut ? nullptr : ShopTable().GetTableDailyShopData(offer.No, offer.ItemNo);
    if (!row) continue;
    bool isPriceValid = false;
    // The offer doesn't store the rolled amount, and for gold and rift stones RewardValue holds a
    // converted number. So each amount that the row allows is tried, and the offer stays if one of
    // them leads to the stored price.
    for (int amount = row->RewardValue_Min; amount <= row->RewardValue_Max && !isPriceValid; ++amount)
      isPriceValid = GetOfferPrice(*row, amount) == offer.PriceValue;
    // The slot stays empty for now. GetDailyShopInfo rolls a new offer when the slot is next read.
    if (!isPriceValid) DailyShopInfoDIctionary.erase(slotNo);
  }
}

void UserShopData::AddData(int slotNo) {
  std::vector<const TableDailyShopData*> possibleRows = GetPossibleOfferRows(slotNo);
  // Each failed attempt removes a row, so the loop ends. If no row is left, the slot gets no
  // offer.
  while (!possibleRows.empty()) {
    const size_t rowIndex = PickRandomOfferRowIndex(possibleRows);
    const TableDailyShopData& row = *possibleRows[rowIndex];
    // The upper bound is exclusive, so the + 1 makes RewardValue_Max possible.
    const int amount = GetRandom().Int(row.RewardValue_Min, row.RewardValue_Max + 1);
    BigInteger reward = amount;
    int heroOrRelicID = 0;
    if (IsHeroCard(row.RewardType) || IsRelicCard(row.RewardType)) {
      std::vector<int> possibleIDs = GetPossibleHeroOrRelicIDs(row.RewardType);
      // Ids from the other slots are removed, so that the shop doesn't show the same hero or relic
      // twice. The callers have already erased this slot's own offer.
      for (const auto& [otherSlotNo, otherOffer] : DailyShopInfoDIctionary)
        std::erase(possibleIDs, otherOffer.SubRewardID);
      const bool areAllOffered = possibleIDs.empty();  // other slots offer all of these heroes or relics
      if (areAllOffered) {                             // rolls another row
        possibleRows.erase(possibleRows.begin() + ptrdiff_t(rowIndex));
        continue;
      }
      heroOrRelicID = GetRandom().Pick(possibleIDs);
    } else if (row.RewardType == Gold) {
      const TableEarningGoldData* gold = Table_EarningGold::Instance()->GetBattleEarningGoldData(
          UserDataManager::Chapter(), UserDataManager::StageNo());
      // The rolled amount is a multiplier for the gold that the player's current stage earns.
      // Without a table row for the stage, the plain amount is used.
      if (gold) reward *= gold->RewardValue;
    } else if (row.RewardType == RiftStone) {
      // The amount is the distance below the player's highest rift level. With a top level of 12,
      // an amount of 3 gives a stone of level 9; with a top level of 2 the result is raised to 1.
      const int stoneLevel = std::max(1, UserDataManager::UserRiftData.TopRiftLevel - amount);
      reward = stoneLevel;
    }

    // The price is based on the rolled amount, not on the converted reward.
    // RemoveOffersWithOldPrice depends on this when it recalculates prices.
    DailyShopInfoDIctionary[slotNo] = {.No = slotNo,
                                       .ItemNo = row.ItemNo,
                                       .PriceValue = GetOfferPrice(row, amount),
                                       .SubRewardType = GetSubRewardType(row.RewardType),
                                       .SubRewardID = heroOrRelicID,
                                       .RewardValue = reward};
    return;
  }
}

namespace {
// Only heroes and relics can be unknown.
bool IsOfferedItemKnownToThisBuild(const DailyShopData& offer) {
  if (offer.SubRewardType == Hero)
    return Table_Character::Instance()->GetCharacterData(CharacterType(offer.SubRewardID));
  return offer.SubRewardType != Relic || Table_Relic::Instance()->GetRelicData(offer.SubRewardID);
}
}  // namespace

const DailyShopData* UserShopData::GetDailyShopInfo(int slotNo) {
  if (const DailyShopData* offer = DailyShopInfoDIctionary.Find(slotNo)) {
    const TableDailyShopData* row = ShopTable().GetTableDailyShopData(offer->No, offer->ItemNo);
    // The row may have been given another reward since the offer was stored. The offer would then
    // show one item under the conditions of another, so it is replaced.
    const bool matchesTableRow =
        row && row->RewardType != None && offer->SubRewardType == GetSubRewardType(row->RewardType);
    if (matchesTableRow && IsOfferedItemKnownToThisBuild(*offer)) return offer;
    // The old offer has to go before AddData runs. Otherwise its own hero or relic would count as
    // taken, and it would remain if no new offer can be made.
    DailyShopInfoDIctionary.erase(slotNo);
  }
  AddData(slotNo);
  Save(atOnce);  // otherwise the player could restart the game to roll again
  // Null if AddData found no row for the slot, so callers have to check the result.
  return DailyShopInfoDIctionary.Find(slotNo);
}

void UserShopData::ResetDailyShopInfo() {
  constexpr int slotCount = 6;
  // Clearing first means that the old heroes and relics don't block new ones. The slots are then
  // filled in order, and each avoids the cards offered in the slots before it.
  DailyShopInfoDIctionary.clear();
  for (int slotNo = 1; slotNo <= slotCount; ++slotNo) AddData(slotNo);
  Save(soon);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}
void UserShopData::ResetDailyShopCount() {
  ResetCount_Ads = Config().DailyShopResetCount_Ads;
  ResetCount_Currency = Config().DailyShopResetCount_Currency;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
}

bool UserShopData::SoldOutDailyShopItem(int slotNo) {
  DailyShopData* offer = DailyShopInfoDIctionary.Find(slotNo);
  // False for an empty or sold-out slot lets the caller avoid giving the item a second time.
  if (!offer || offer->SoldOut) return false;
  offer->SoldOut = true;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Packages).Emit();
  return true;
}
void UserShopData::UseResetCount(bool isPaidByAdvert) {
  // The conditional yields one of the two counters itself, not a copy, so the decrement changes
  // the saved field.
  --(isPaidByAdvert ? ResetCount_Ads : ResetCount_Currency);
  Save(soon);
}

// ---- level pass ----

bool UserShopData::AddLevelPassReceivedReward(int level, int rewardNo) {
  // The result is true only the first time a reward is recorded for a level, so callers can use it
  // to grant the reward once.
  if (!AddIfMissing(LevelPassReceivedRewardDictionary[level], rewardNo)) return false;
  Save(soon);
  return true;
}
bool UserShopData::IsLevelPassReceivedReward(int level, int rewardNo) const {
  return Contains(LevelPassReceivedRewardDictionary[level], rewardNo);
}
void UserShopData::ResetLevelPassReceivedReward() {
  // After this, the rewards of all levels count as not received and can be recorded again.
  LevelPassReceivedRewardDictionary.clear();
  Save(soon);
}

/*
 * Manages the player's relics, each a separate object under its own random key, and the decks that
 * refer to them by key. Upgrading and evolving first check everything, then compute the result as
 * a copy, and finally store it under the old key and remove the ingredients. Small helpers such as
 * RemoveRelic and RemoveFromDeck change the data without saving. Their callers finish with
 * SaveAndApplyRelicChanges, which saves, refreshes the abilities and informs listeners once for
 * the whole change.
 */
#include "playerdata/owned/relic_data.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "engine/base/log.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/relic.h"

namespace {
// Relic keys start at 1, so -1 can't be mistaken for a relic.
constexpr int slotCount = 5, emptySlotKey = -1;

const Table_Relic& RelicTable() { return *Table_Relic::Instance(); }

// Returns the total experience that a relic of this tier needs to reach `level`.
float GetExpForLevel(Tier tier, int level) {
  // The row of a level holds the total experience at which the next level starts. If the rows of
  // levels 1 and 2 hold 100 and 250, level 3 needs 250. Level 1 has no row before it and needs 0.
  const TableRelicUpgradeData* previousLevel = RelicTable().GetRelicUpgradeData(tier, level - 1);
  return previousLevel ? previousLevel->Exp : 0;
}

// Whether the list contains at least one key, and each key only once.
bool IsValidIngredientList(std::vector<int> ingredientKeys) {
  // Sorting puts equal keys next to each other, where adjacent_find sees them: 7, 3, 7 becomes 3,
  // 7, 7. The list is passed by value, so the caller's order doesn't change. Without this check,
  // one relic could pay twice.
  std::ranges::sort(ingredientKeys);
  const bool hasDuplicates = std::ranges::adjacent_find(ingredientKeys) != ingredientKeys.end();
  return !ingredientKeys.empty() && !hasDuplicates;
}

// Searches by relic, not by slot number, and returns the end of the deck if no slot holds the
// relic.
auto FindSlotWithRelic(const UserRelicData::Deck& deck, int relicKey) {
  return std::ranges::find(deck, relicKey, [](const auto& slot) { return slot.second; });
}
}  // namespace

// Three relics of one tier are worth one of the next, so the worth is 3 to the power of the tier:
// 1, 3, 9 for tiers 0, 1, 2.
int GetWorthInLowestTierRelics(Tier tier) {
  int worth = 1;
  for (int i = 0; i < int(tier); ++i) worth *= 3;
  return worth;
}

// The id depends on the tier, so evolving a relic changes its id while its key stays the same.
int UserRelicInfo::ID() const { return Table_Relic::ConvertID(RealID, Tier); }

void UserRelicData::Initialize() {
  // Only fills missing slots, so equipped relics stay and AfterLoad can call this on loaded decks.
  // The decks are taken from the hero data, which must be available first.
  for (const int deck : UserDataManager::UserHeroData.HeroDeckDictionary.Keys())
    for (int slot = 1; slot <= slotCount; ++slot) RelicDeckDictionary[deck].TryAdd(slot, emptySlotKey);
}

// Old saves only store a level and a count for each kind of relic. Creates the player's relics from these numbers.
void UserRelicData::AfterLoad() {
  Initialize();
  if (RelicLevelDictionary.empty()) return;
  for (const TableRelicConvert& row : RelicTable().RelicConvert) {
    const ObscuredInteger *oldLevel = RelicLevelDictionary.Find(row.ID), *oldCount = RelicCountDictionary.Find(row.ID);
    // A kind is only converted if both old numbers exist.
    if (!oldLevel || !oldCount) continue;
    // In old saves, an upgraded relic isn't included in the count of its kind.
    const int convertedRelicCount = *oldLevel >= 2 ? *oldCount + 1 : oldCount->Value();
    constexpr bool isMarkedAsNew = false;
    for (int i = 0; i < convertedRelicCount; ++i)
      AddNewRelic(row.NextID, row.NextTier, isMarkedAsNew, *oldLevel, GetExpForLevel(row.NextTier, *oldLevel));
  }
  // Empty lists mark the save as converted. If they stayed, each load would create the relics
  // again.
  RelicLevelDictionary.clear();
  RelicCountDictionary.clear();
  Save(soon);
}

const UserRelicInfo* UserRelicData::GetUserRelicInfo(int relicKey) const {
  const UserRelicInfo* relic = UserRelicInfoDictionary.Find(relicKey);
  // A relic that is saved but no longer in the table is treated as not owned. An empty slot key
  // gives null as well, so callers can pass slot contents directly.
  return relic && RelicTable().GetRelicData(relic->ID()) ? relic : nullptr;
}

void UserRelicData::SaveAndApplyRelicChanges() {
  // Removes the badges of relics that the player no longer owns.
  std::erase_if(NewRelicList, [this](int relicKey) { return !UserRelicInfoDictionary.contains(relicKey); });
  Save(soon);
  // Comes before the signal, so that listeners already see the new abilities.
  RelicManager::RefreshRelicAbility();
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}

// ---- decks ----

const UserRelicData::Deck& UserRelicData::GetDeck() const {
  return GetDeck(UserDataManager::UserHeroData.CurrentDeckNo);
}
int UserRelicData::GetDeck(int deckNo, int slotNo) const {
  const int* relicKey = GetDeck(deckNo).Find(slotNo);
  return relicKey ? *relicKey : emptySlotKey;
}

void UserRelicData::SwapDeck(int deckNo, int slotNo, int newRelicKey) {
  Deck& deck = RelicDeckDictionary[deckNo];
  // Read before any slot is written, because the old relic may have to move.
  const int replacedRelicKey = deck[slotNo];
  const auto previousSlot = FindSlotWithRelic(deck, newRelicKey);
  // A relic that is already in this deck trades places, so it never fills two slots. With A in
  // slot 1 and B in slot 2, putting B into slot 1 moves A to slot 2. If B comes from outside the
  // deck, A just leaves it.
  if (previousSlot != deck.end()) deck[previousSlot->first] = replacedRelicKey;
  deck[slotNo] = newRelicKey;
  SaveAndApplyRelicChanges();
}

void UserRelicData::UnequipRelic(int relicKey) {
  if (RemoveFromDeck(UserDataManager::UserHeroData.CurrentDeckNo, relicKey)) SaveAndApplyRelicChanges();
}
void UserRelicData::UnequipRelicAll(int relicKey) {
  bool wasEquipped = false;
  // Uses |= because || would stop calling RemoveFromDeck after the first deck that held the relic.
  for (const int deckNo : RelicDeckDictionary.Keys()) wasEquipped |= RemoveFromDeck(deckNo, relicKey);
  if (wasEquipped) SaveAndApplyRelicChanges();
}
// Doesn't save or signal, so that callers can clear several decks and apply the change once. The
// result tells them whether that is needed.
bool UserRelicData::RemoveFromDeck(int deckNo, int relicKey) {
  Deck& deck = RelicDeckDictionary[deckNo];
  const auto slot = FindSlotWithRelic(deck, relicKey);
  if (slot == deck.end()) return false;
  deck[slot->first] = emptySlotKey;
  return true;
}

bool UserRelicData::IsEquip(int relicKey) const {
  // A relic in a locked slot doesn't count as equipped. IsInAnyDeck, in contrast, ignores locks
  // and looks at all decks.
  return std::ranges::any_of(GetDeck(), [relicKey](const auto& slot) {
    return slot.second == relicKey && RelicTable().IsUnlockRelicSlot(slot.first);
  });
}
bool UserRelicData::IsInAnyDeck(int relicKey) const {
  return std::ranges::any_of(RelicDeckDictionary, [relicKey](const auto& deck) {
    return FindSlotWithRelic(deck.second, relicKey) != deck.second.end();
  });
}
bool UserRelicData::IsEquipRelic(int realID) const {
  // Compares the RealID, so any tier of this relic counts.
  return std::ranges::any_of(GetDeck(), [&](const auto& slot) {
    const auto& [slotNo, relicKey] = slot;
    const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
    return relic && relic->RealID == realID && RelicTable().IsUnlockRelicSlot(slotNo);
  });
}

// ---- adding and removing ----

void UserRelicData::AddNewRelic(int realID, Tier tier, bool isMarkedAsNew, int level, float exp) {
  int relicKey;  // a random number that no other relic has
  // Draws again until the key is free. The range leaves out 0 and negative numbers, which keeps
  // the key of empty slots unused.
  do relicKey = GetRandom().Int(1, INT_MAX);
  while (UserRelicInfoDictionary.contains(relicKey));
  UserRelicInfoDictionary[relicKey] = {relicKey, realID, tier, level, exp};
  if (isMarkedAsNew) NewRelicList.push_back(relicKey);
  // Abilities and listeners are left to the caller, which may add many relics in a row.
  Save(soon);
}

void UserRelicData::AddRelicCount(int id, int count) {
  const TableRelicItemData* row = RelicTable().GetRelicData(id);
  if (!row) return LogError("The player can't get relic {}, because this relic doesn't exist", id);
  if (count < 1) return;
  QuestManager::SendUserEventAction(UserEventType::RelicPurchase, count);
  constexpr bool isMarkedAsNew = true;
  constexpr int level = 1;
  constexpr float exp = 0;
  for (int i = 0; i < count; ++i) AddNewRelic(row->RealID, row->Tier(), isMarkedAsNew, level, exp);
  // The abilities need no refresh, because new relics are not in a deck yet.
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}

void UserRelicData::RemoveRelicCount(int id, int count) {
  int remainingCount = count;
  // Takes matching relics in the order of the dictionary, whatever their level and even if they
  // are equipped. If the player owns fewer than `count`, all of them go.
  for (const int relicKey : UserRelicInfoDictionary.Keys())
    if (remainingCount > 0 && UserRelicInfoDictionary[relicKey].ID() == id) {
      RemoveRelic(relicKey);
      --remainingCount;
    }
  SaveAndApplyRelicChanges();
}

void UserRelicData::RemoveRelic(int relicKey) {
  UserRelicInfoDictionary.erase(relicKey);
  // Clears the key from every deck, or slots would point to a relic that is gone. A badge for it
  // remains until SaveAndApplyRelicChanges removes it.
  for (const int deckNo : RelicDeckDictionary.Keys()) RemoveFromDeck(deckNo, relicKey);
}

// ---- upgrade and evolution ----

UserRelicInfo UserRelicData::GetUpgradedRelic(int relicKey, const std::vector<int>& ingredientKeyList) const {
  // Changes nothing in the saved data, so it can also serve as a preview. An unknown relic gives a
  // default value, and unknown ingredients add nothing.
  const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
  if (!relic) return {};
  UserRelicInfo result = *relic;
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey)) {
      constexpr int firstUpgradedLevel = 2;
      const float baseExpOfIngredient = GetExpForLevel(ingredient->Tier, firstUpgradedLevel);
      // The base makes an unused ingredient worth something. If level 2 of its tier starts at 100,
      // an ingredient with 0 experience gives 100 and one with 40 gives 140.
      result.Exp += baseExpOfIngredient + ingredient->Exp;
    }
  float remainingExp;  // not needed here
  result.Lv = RelicTable().GetRelicLevel(result.Tier, result.Lv, result.Exp, remainingExp);
  return result;
}

UserRelicInfo UserRelicData::GetEvolvedRelic(int relicKey, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
  if (!relic) return {};
  UserRelicInfo result = *relic;
  result.Tier = Tier(int(relic->Tier) + 1);
  // Unlike in an upgrade, ingredients only pass on the experience they have collected, without a
  // base amount.
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey)) result.Exp += ingredient->Exp;
  float remainingExp;
  constexpr int startLevel = 1;
  // Counts up from level 1 again, because the new tier has its own thresholds. The old level may
  // not fit the same experience.
  result.Lv = RelicTable().GetRelicLevel(result.Tier, startLevel, result.Exp, remainingExp);
  return result;
}

bool UserRelicData::CanUpgradeWith(int relicKey, int ingredientKey) const {
  // Ingredients can be of any kind and tier. Only relics in unlocked slots of the current deck are
  // refused; one that sits in another deck is accepted and leaves that deck when it is used up.
  return relicKey != ingredientKey && GetUserRelicInfo(relicKey) && GetUserRelicInfo(ingredientKey) &&
         !IsEquip(ingredientKey);
}

bool UserRelicData::UpgradeRelic(int relicKey, const std::vector<int>& ingredientKeyList) {
  const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
  if (!relic || RelicTable().IsRelicMaxLevel(relic->Tier, relic->Lv) || !IsValidIngredientList(ingredientKeyList))
    return false;
  // All checks come before the first change, so a refused upgrade leaves every relic as it was.
  const bool areAllUsable = std::ranges::all_of(
      ingredientKeyList, [&](int ingredientKey) { return CanUpgradeWith(relicKey, ingredientKey); });
  if (!areAllUsable) return false;
  const int upgradeCount = int(ingredientKeyList.size());
  // The result is computed before the call starts, while the ingredients still exist. Each
  // ingredient counts as one upgrade for quests.
  ReplaceRelicAndRemoveIngredients(GetUpgradedRelic(relicKey, ingredientKeyList), ingredientKeyList, upgradeCount);
  return true;
}

bool UserRelicData::CanEvolveWith(int relicKey, int ingredientKey) const {
  const UserRelicInfo *relic = GetUserRelicInfo(relicKey), *ingredient = GetUserRelicInfo(ingredientKey);
  // Lower tiers are allowed and make up for it by number. Equipped relics are allowed too.
  return relic && ingredient && relicKey != ingredientKey && ingredient->RealID == relic->RealID &&
         ingredient->Tier <= relic->Tier;
}

bool UserRelicData::EvolveRelic(int relicKey, const std::vector<int>& ingredientKeyList) {
  const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
  const TableRelicItemData* row = relic ? RelicTable().GetRelicData(relic->ID()) : nullptr;
  if (!row || !row->GetNextTierData() || !IsValidIngredientList(ingredientKeyList)) return false;
  int ingredientWorth = 0;
  for (const int ingredientKey : ingredientKeyList) {
    if (!CanEvolveWith(relicKey, ingredientKey)) return false;
    ingredientWorth += GetWorthInLowestTierRelics(GetUserRelicInfo(ingredientKey)->Tier);
  }
  // The relic itself is the third part of its evolution, so the ingredients must be worth two of
  // its tier. For tier 2 that is 18: two relics of tier 2, six of tier 1, or one of tier 2 and
  // three of tier 1. A higher worth is refused as well, so nothing is wasted.
  const int neededWorth = 2 * GetWorthInLowestTierRelics(relic->Tier);
  if (ingredientWorth != neededWorth) return false;
  // Ingredients of lower tiers are first evolved to the tier of the relic. Quests and achievements also count these
  // evolutions.
  constexpr int ingredientsPerEvolution = 2;
  // Every evolution turns three relics into one and so uses up two. Six ingredients of tier 1 for
  // a relic of tier 2 give 6 / 2 = 3: two evolutions to make tier 2 relics and the final one.
  const int evolutionCountIncludingIngredients = int(ingredientKeyList.size()) / ingredientsPerEvolution;
  ReplaceRelicAndRemoveIngredients(GetEvolvedRelic(relicKey, ingredientKeyList), ingredientKeyList,
                                   evolutionCountIncludingIngredients);
  return true;
}

void UserRelicData::ReplaceRelicAndRemoveIngredients(const UserRelicInfo& upgradedRelic,
                                                     const std::vector<int>& ingredientKeyList,
                                                     int upgradeCountForQuests) {
  for (const int ingredientKey : ingredientKeyList) RemoveRelic(ingredientKey);
  // The key stays the same, so the decks that hold this relic need no change.
  UserRelicInfoDictionary[upgradedRelic.Key] = upgradedRelic;
  QuestManager::SendUserEventAction(UserEventType::RelicUpgrade, upgradeCountForQuests);
  SaveAndApplyRelicChanges();
  // Writes the result and the loss of the ingredients immediately, as neither should be left to
  // the later save alone.
  Save(atOnce);
}

// ---- badges of new relics ----

void UserRelicData::ClearNewRelic() {
  if (NewRelicList.empty()) return;
  NewRelicList.clear();
  Save(soon);
}
void UserRelicData::ClearNewRelic(int relicKey) {
  // Without a badge there is nothing to save or to show, so listeners aren't disturbed.
  if (!std::erase(NewRelicList, relicKey)) return;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}
bool UserRelicData::IsNewRelic(int relicKey) const { return Contains(NewRelicList, relicKey); }

void UserRelicData::AddStageClearRelicInfo() {
  StageClearRelicList.clear();
  // Copies id and level instead of keys, so later upgrades or removals don't change the record.
  // Empty slots get an entry of -1, which keeps the position in the list tied to the slot.
  for (const auto& [slot, relicKey] : GetDeck()) {
    const UserRelicInfo* relic = GetUserRelicInfo(relicKey);
    const UserRelic noRelic{.id = -1, .lv = -1};
    StageClearRelicList.push_back(relic ? UserRelic{relic->ID(), relic->Lv} : noRelic);
  }
  Save(soon);
}

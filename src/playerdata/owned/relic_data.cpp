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
constexpr int slotCount = 5, emptySlot = -1;

const Table_Relic& Relics() { return *Table_Relic::Instance(); }

// Returns the total experience that a relic of this tier needs to reach `level`.
float GetExpForLevel(Tier tier, int level) {
  const TableRelicUpgradeData* previousLevel = Relics().GetRelicUpgradeData(tier, level - 1);
  return previousLevel ? previousLevel->Exp : 0;
}

// Whether the list isn't empty, and contains no key twice.
bool IsValidIngredientList(std::vector<int> ingredientKeys) {
  std::ranges::sort(ingredientKeys);
  const bool hasDuplicates = std::ranges::adjacent_find(ingredientKeys) != ingredientKeys.end();
  return !ingredientKeys.empty() && !hasDuplicates;
}

auto FindSlot(const UserRelicData::Deck& deck, int key) {
  return std::ranges::find(deck, key, [](const auto& slot) { return slot.second; });
}
}  // namespace

int GetEvolutionWorth(Tier tier) {
  int worth = 1;
  for (int i = 0; i < int(tier); ++i) worth *= 3;
  return worth;
}

int UserRelicInfo::ID() const { return Table_Relic::ConvertID(RealID, Tier); }

void UserRelicData::Initialize() {
  for (const int deck : UserDataManager::UserHeroData.HeroDeckDictionary.Keys())
    for (int slot = 1; slot <= slotCount; ++slot) RelicDeckDictionary[deck].TryAdd(slot, emptySlot);
}

// Old saves only store a level and a count for each kind of relic. Creates the single relics from these numbers.
void UserRelicData::AfterLoad() {
  Initialize();
  if (RelicLevelDictionary.empty()) return;
  for (const TableRelicConvert& row : Relics().RelicConvert) {
    const ObscuredInteger *level = RelicLevelDictionary.Find(row.ID), *count = RelicCountDictionary.Find(row.ID);
    if (!level || !count) continue;
    const int newRelicCount = *level >= 2 ? *count + 1 : count->Value();  // the upgraded relic isn't part of `count`
    constexpr bool hasBadge = false;
    for (int i = 0; i < newRelicCount; ++i)
      AddNewRelic(row.NextID, row.NextTier, hasBadge, *level, GetExpForLevel(row.NextTier, *level));
  }
  RelicLevelDictionary.clear();
  RelicCountDictionary.clear();
  Save(soon);
}

const UserRelicInfo* UserRelicData::GetUserRelicInfo(int key) const {
  const UserRelicInfo* relic = UserRelicInfoDictionary.Find(key);
  return relic && Relics().GetRelicData(relic->ID()) ? relic : nullptr;
}

void UserRelicData::SaveAndNotify() {
  // Removes the badges of relics that the player no longer owns.
  std::erase_if(NewRelicList, [this](int key) { return !UserRelicInfoDictionary.contains(key); });
  Save(soon);
  RelicManager::RefreshRelicAbility();
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}

// ---- decks ----

const UserRelicData::Deck& UserRelicData::GetDeck() const {
  return GetDeck(UserDataManager::UserHeroData.CurrentDeckNo);
}
int UserRelicData::GetDeck(int deckNo, int slotNo) const {
  const int* key = GetDeck(deckNo).Find(slotNo);
  return key ? *key : emptySlot;
}

void UserRelicData::SwapDeck(int deckNo, int slotNo, int newKey) {
  Deck& deck = RelicDeckDictionary[deckNo];
  const int replacedKey = deck[slotNo];
  const auto previousSlot = FindSlot(deck, newKey);
  if (previousSlot != deck.end()) deck[previousSlot->first] = replacedKey;
  deck[slotNo] = newKey;
  SaveAndNotify();
}

void UserRelicData::UnequipRelic(int key) {
  if (RemoveFromDeck(UserDataManager::UserHeroData.CurrentDeckNo, key)) SaveAndNotify();
}
void UserRelicData::UnequipRelicAll(int key) {
  bool wasEquipped = false;
  for (const int deckNo : RelicDeckDictionary.Keys()) wasEquipped |= RemoveFromDeck(deckNo, key);
  if (wasEquipped) SaveAndNotify();
}
bool UserRelicData::RemoveFromDeck(int deckNo, int key) {
  Deck& deck = RelicDeckDictionary[deckNo];
  const auto slot = FindSlot(deck, key);
  if (slot == deck.end()) return false;
  deck[slot->first] = emptySlot;
  return true;
}

bool UserRelicData::IsEquip(int key) const {
  return std::ranges::any_of(
      GetDeck(), [key](const auto& slot) { return slot.second == key && Relics().IsUnlockRelicSlot(slot.first); });
}
bool UserRelicData::IsInAnyDeck(int key) const {
  return std::ranges::any_of(RelicDeckDictionary,
                             [key](const auto& deck) { return FindSlot(deck.second, key) != deck.second.end(); });
}
bool UserRelicData::IsEquipRelic(int realID) const {
  return std::ranges::any_of(GetDeck(), [&](const auto& slot) {
    const UserRelicInfo* relic = GetUserRelicInfo(slot.second);
    return relic && relic->RealID == realID && Relics().IsUnlockRelicSlot(slot.first);
  });
}

// ---- adding and removing ----

void UserRelicData::AddNewRelic(int realID, Tier tier, bool hasBadge, int level, float exp) {
  int key;  // a random number that no other relic has
  do key = GetRandom().Int(1, INT_MAX);
  while (UserRelicInfoDictionary.contains(key));
  UserRelicInfoDictionary[key] = {key, realID, tier, level, exp};
  if (hasBadge) NewRelicList.push_back(key);
  Save(soon);
}

void UserRelicData::AddRelicCount(int id, int count) {
  const TableRelicItemData* row = Relics().GetRelicData(id);
  if (!row) return LogError("The player can't get relic {}, because this relic doesn't exist", id);
  if (count < 1) return;
  QuestManager::SendUserEventAction(UserEventType::RelicPurchase, count);
  constexpr bool hasBadge = true;
  constexpr int level = 1;
  constexpr float exp = 0;
  for (int i = 0; i < count; ++i) AddNewRelic(row->RealID, row->Tier(), hasBadge, level, exp);
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}

void UserRelicData::RemoveRelicCount(int id, int count) {
  int remainingCount = count;
  for (const int key : UserRelicInfoDictionary.Keys())
    if (remainingCount > 0 && UserRelicInfoDictionary[key].ID() == id) {
      RemoveRelic(key);
      --remainingCount;
    }
  SaveAndNotify();
}

void UserRelicData::RemoveRelic(int key) {
  UserRelicInfoDictionary.erase(key);
  for (const int deckNo : RelicDeckDictionary.Keys()) RemoveFromDeck(deckNo, key);
}

// ---- upgrade and evolution ----

UserRelicInfo UserRelicData::GetUpgradedRelic(int key, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic) return {};
  UserRelicInfo result = *relic;
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey)) {
      const float baseExpOfIngredient = GetExpForLevel(ingredient->Tier, 2);
      result.Exp += baseExpOfIngredient + ingredient->Exp;
    }
  float remainingExp;  // not needed here
  result.Lv = Relics().GetRelicLevel(result.Tier, result.Lv, result.Exp, remainingExp);
  return result;
}

UserRelicInfo UserRelicData::GetEvolvedRelic(int key, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic) return {};
  UserRelicInfo result = *relic;
  result.Tier = Tier(int(relic->Tier) + 1);
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey)) result.Exp += ingredient->Exp;
  float remainingExp;
  result.Lv = Relics().GetRelicLevel(result.Tier, 1, result.Exp, remainingExp);
  return result;
}

bool UserRelicData::IsUpgradeMaterial(int key, int ingredientKey) const {
  return key != ingredientKey && GetUserRelicInfo(key) && GetUserRelicInfo(ingredientKey) && !IsEquip(ingredientKey);
}

bool UserRelicData::UpgradeRelic(int key, const std::vector<int>& ingredientKeyList) {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic || Relics().IsRelicMaxLevel(relic->Tier, relic->Lv) || !IsValidIngredientList(ingredientKeyList))
    return false;
  const bool areAllUsable =
      std::ranges::all_of(ingredientKeyList, [&](int ingredientKey) { return IsUpgradeMaterial(key, ingredientKey); });
  if (!areAllUsable) return false;
  const int upgradeCount = int(ingredientKeyList.size());
  ReplaceRelic(GetUpgradedRelic(key, ingredientKeyList), ingredientKeyList, upgradeCount);
  return true;
}

bool UserRelicData::CanEvolveWith(int key, int ingredientKey) const {
  const UserRelicInfo *relic = GetUserRelicInfo(key), *ingredient = GetUserRelicInfo(ingredientKey);
  return relic && ingredient && key != ingredientKey && ingredient->RealID == relic->RealID &&
         ingredient->Tier <= relic->Tier;
}

bool UserRelicData::EvolveRelic(int key, const std::vector<int>& ingredientKeyList) {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  const TableRelicItemData* row = relic ? Relics().GetRelicData(relic->ID()) : nullptr;
  if (!row || !row->GetNextTierData() || !IsValidIngredientList(ingredientKeyList)) return false;
  int ingredientWorth = 0;
  for (const int ingredientKey : ingredientKeyList) {
    if (!CanEvolveWith(key, ingredientKey)) return false;
    ingredientWorth += GetEvolutionWorth(GetUserRelicInfo(ingredientKey)->Tier);
  }
  const int neededWorth = 2 * GetEvolutionWorth(relic->Tier);
  if (ingredientWorth != neededWorth) return false;
  // Each merge turns three relics into one, so it uses up two ingredients.
  const int evolutionCount = int(ingredientKeyList.size()) / 2;
  ReplaceRelic(GetEvolvedRelic(key, ingredientKeyList), ingredientKeyList, evolutionCount);
  return true;
}

void UserRelicData::ReplaceRelic(const UserRelicInfo& upgradedRelic, const std::vector<int>& ingredientKeyList,
                                 int upgradeCount) {
  for (const int ingredientKey : ingredientKeyList) RemoveRelic(ingredientKey);
  UserRelicInfoDictionary[upgradedRelic.Key] = upgradedRelic;
  QuestManager::SendUserEventAction(UserEventType::RelicUpgrade, upgradeCount);
  SaveAndNotify();
  Save(atOnce);
}

// ---- badges of new relics ----

void UserRelicData::ClearNewRelic() {
  if (NewRelicList.empty()) return;
  NewRelicList.clear();
  Save(soon);
}
void UserRelicData::ClearNewRelic(int key) {
  if (!std::erase(NewRelicList, key)) return;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}
bool UserRelicData::IsNewRelic(int key) const { return Contains(NewRelicList, key); }

void UserRelicData::AddStageClearRelicInfo() {
  StageClearRelicList.clear();
  for (const auto& [slot, key] : GetDeck()) {
    const UserRelicInfo* relic = GetUserRelicInfo(key);
    StageClearRelicList.push_back(relic ? UserRelic{relic->ID(), relic->Lv} : UserRelic{-1, -1});
  }
  Save(soon);
}

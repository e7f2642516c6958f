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

// The total experience that a relic of this tier needs to reach `level`.
float GetExpForLevel(Tier tier, int level) {
  const TableRelicUpgradeData* previousLevel = Relics().GetRelicUpgradeData(tier, level - 1);
  return previousLevel ? previousLevel->Exp : 0;
}

bool AreDifferent(std::vector<int> keys) {
  std::ranges::sort(keys);
  return !keys.empty() && std::ranges::adjacent_find(keys) == keys.end();
}

auto FindSlot(const UserRelicData::Deck& deck, int key) {
  return std::ranges::find(deck, key, [](const auto& slot) { return slot.second; });
}
}  // namespace

int GetRelicWorth(Tier tier) {
  int worth = 1;
  for (int i = 0; i < int(tier); ++i) worth *= 3;
  return worth;
}

int UserRelicInfo::ID() const { return Table_Relic::ConvertID(RealID, Tier); }

void UserRelicData::Initialize() {
  for (const int deck : UserDataManager::UserHeroData.HeroDeckDictionary.Keys())
    for (int slot = 1; slot <= slotCount; ++slot) RelicDeckDictionary[deck].TryAdd(slot, emptySlot);
}

// Converts old saves, in which all relics of a kind were one entry with a level and a count.
void UserRelicData::AfterLoad() {
  Initialize();
  if (RelicLevelDictionary.empty()) return;
  for (const TableRelicConvert& row : Relics().RelicConvert) {
    const ObscuredInteger *level = RelicLevelDictionary.Find(row.ID), *count = RelicCountDictionary.Find(row.ID);
    if (!level || !count) continue;
    for (int i = *level < 2 ? 0 : -1; i < *count; ++i)
      AddNewRelic(row.NextID, row.NextTier, false, *level, GetExpForLevel(row.NextTier, *level));
  }
  RelicLevelDictionary.clear();
  RelicCountDictionary.clear();
  Save(false);
}

const UserRelicInfo* UserRelicData::GetUserRelicInfo(int key) const {
  const UserRelicInfo* relic = UserRelicInfoDictionary.Find(key);
  return relic && Relics().GetRelicData(relic->ID()) ? relic : nullptr;
}

void UserRelicData::SaveAndNotify() {
  // Some of the new relics may have been removed.
  std::erase_if(NewRelicList, [this](int key) { return !UserRelicInfoDictionary.contains(key); });
  Save(false);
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

void UserRelicData::SwapDeck(int deckNo, int slotNo, int key) {
  Deck& deck = RelicDeckDictionary[deckNo];
  const auto oldSlot = FindSlot(deck, key);
  if (oldSlot != deck.end()) deck[oldSlot->first] = deck[slotNo];
  deck[slotNo] = key;
  SaveAndNotify();
}

void UserRelicData::UnequipRelic(int key) {
  if (RemoveFromDeck(UserDataManager::UserHeroData.CurrentDeckNo, key)) SaveAndNotify();
}
void UserRelicData::UnequipRelicAll(int key) {
  bool isChanged = false;
  for (const int deck : RelicDeckDictionary.Keys()) isChanged |= RemoveFromDeck(deck, key);
  if (isChanged) SaveAndNotify();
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

void UserRelicData::AddNewRelic(int realID, Tier tier, bool isNew, int lv, float exp) {
  int key;
  do key = GetRandom().Int(1, INT_MAX);
  while (UserRelicInfoDictionary.contains(key));
  UserRelicInfoDictionary[key] = {key, realID, tier, lv, exp};
  if (isNew) NewRelicList.push_back(key);
  Save(false);
}

void UserRelicData::AddRelicCount(int id, int count) {
  const TableRelicItemData* row = Relics().GetRelicData(id);
  if (!row) return LogError("There is no relic {} to be given", id);
  if (count < 1) return;
  QuestManager::SendUserEventAction(UserEventType::RelicPurchase, count);
  for (int i = 0; i < count; ++i) AddNewRelic(row->RealID, row->Tier(), true, 1, 0);
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}

void UserRelicData::RemoveRelicCount(int id, int amount) {
  for (const int key : UserRelicInfoDictionary.Keys())
    if (amount > 0 && UserRelicInfoDictionary[key].ID() == id) {
      RemoveRelic(key);
      --amount;
    }
  SaveAndNotify();
}

void UserRelicData::RemoveRelic(int key) {
  UserRelicInfoDictionary.erase(key);
  for (const int deck : RelicDeckDictionary.Keys()) RemoveFromDeck(deck, key);
}

// ---- upgrade and evolution ----

UserRelicInfo UserRelicData::GetUpgradedRelic(int key, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic) return {};
  UserRelicInfo result = *relic;
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey))
      result.Exp += ingredient->Exp + GetExpForLevel(ingredient->Tier, 2);
  float remainingExp;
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
  if (!relic || Relics().IsRelicMaxLevel(relic->Tier, relic->Lv) || !AreDifferent(ingredientKeyList)) return false;
  if (!std::ranges::all_of(ingredientKeyList, [&](int ingredient) { return IsUpgradeMaterial(key, ingredient); }))
    return false;
  ReplaceRelic(GetUpgradedRelic(key, ingredientKeyList), ingredientKeyList, int(ingredientKeyList.size()));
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
  if (!row || !row->GetNextTierData() || !AreDifferent(ingredientKeyList)) return false;
  int worth = 0;
  for (const int ingredientKey : ingredientKeyList) {
    if (!CanEvolveWith(key, ingredientKey)) return false;
    worth += GetRelicWorth(GetUserRelicInfo(ingredientKey)->Tier);
  }
  if (worth != 2 * GetRelicWorth(relic->Tier)) return false;
  // Counts one upgrade for each merge of three relics. Each merge uses up two ingredients.
  ReplaceRelic(GetEvolvedRelic(key, ingredientKeyList), ingredientKeyList, int(ingredientKeyList.size()) / 2);
  return true;
}

void UserRelicData::ReplaceRelic(const UserRelicInfo& upgradedRelic, const std::vector<int>& ingredientKeyList,
                                 int questCount) {
  for (const int ingredientKey : ingredientKeyList) RemoveRelic(ingredientKey);
  UserRelicInfoDictionary[upgradedRelic.Key] = upgradedRelic;
  QuestManager::SendUserEventAction(UserEventType::RelicUpgrade, questCount);
  SaveAndNotify();
  Save(true);
}

// ---- badges of new relics ----

void UserRelicData::ClearNewRelic() {
  if (NewRelicList.empty()) return;
  NewRelicList.clear();
  Save(false);
}
void UserRelicData::ClearNewRelic(int key) {
  if (!std::erase(NewRelicList, key)) return;
  Save(false);
  PlayerDataChanged(PlayerTopic::Relics).Emit();
}
bool UserRelicData::IsNewRelic(int key) const { return Contains(NewRelicList, key); }

void UserRelicData::AddStageClearRelicInfo() {
  StageClearRelicList.clear();
  for (const auto& [slot, key] : GetDeck()) {
    const UserRelicInfo* relic = GetUserRelicInfo(key);
    StageClearRelicList.push_back(relic ? UserRelic{relic->ID(), relic->Lv} : UserRelic{-1, -1});
  }
  Save(false);
}

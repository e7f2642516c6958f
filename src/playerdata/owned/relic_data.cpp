#include "playerdata/owned/relic_data.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "engine/base/log.h"
#include "foundation/values/chance.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "tables/relic.h"

namespace {
constexpr int slotCount = 5, emptySlot = -1;

const Table_Relic& Relics() { return *Table_Relic::Instance(); }

// The experience that relics of a tier have when they reach a level.
float ExpOfLevel(Tier tier, int level) {
  const TableRelicUpgradeData* before = Relics().GetRelicUpgradeData(tier, level - 1);
  return before ? before->Exp : 0;
}

bool AreDifferent(std::vector<int> keys) {
  std::ranges::sort(keys);
  return !keys.empty() && std::ranges::adjacent_find(keys) == keys.end();
}

auto FindKey(const UserRelicData::Deck& deck, int key) {
  return std::ranges::find(deck, key, [](const auto& slot) { return slot.second; });
}
}  // namespace

int RelicWorth(Tier tier) {
  int worth = 1;
  for (int i = 0; i < int(tier); ++i) worth *= 3;
  return worth;
}

int UserRelicInfo::ID() const { return Table_Relic::ConvertID(RealID, Tier); }

void UserRelicData::Initialize() {
  for (const int deck : UserDataManager::UserHeroData.HeroDeckDictionary.Keys())
    for (int slot = 1; slot <= slotCount; ++slot) RelicDeckDictionary[deck].TryAdd(slot, emptySlot);
}

// Once all relics of a kind were one, with a level and a count of spare ones.
void UserRelicData::AfterLoad() {
  Initialize();
  if (RelicLevelDictionary.empty()) return;
  for (const TableRelicConvert& row : Relics().RelicConvert) {
    const ObscuredInteger *level = RelicLevelDictionary.Find(row.ID), *count = RelicCountDictionary.Find(row.ID);
    if (!level || !count) continue;
    for (int i = *level < 2 ? 0 : -1; i < *count; ++i)
      AddNewRelic(row.NextID, row.NextTier, false, *level, ExpOfLevel(row.NextTier, *level));
  }
  RelicLevelDictionary.clear();
  RelicCountDictionary.clear();
  Save(false);
}

const UserRelicInfo* UserRelicData::GetUserRelicInfo(int key) const {
  const UserRelicInfo* relic = UserRelicInfoDictionary.Find(key);
  return relic && Relics().GetRelicData(relic->ID()) ? relic : nullptr;
}

void UserRelicData::Refresh() {
  // Many may have gone at once.
  std::erase_if(NewRelicList, [this](int key) { return !UserRelicInfoDictionary.contains(key); });
  Save(false);
  RelicManager::RefreshRelicAbility();
  Changed(PlayerTopic::Relics).Emit();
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
  const auto old = FindKey(deck, key);
  if (old != deck.end()) deck[old->first] = deck[slotNo];
  deck[slotNo] = key;
  Refresh();
}

void UserRelicData::UnequipRelic(int key) {
  if (Unequip(UserDataManager::UserHeroData.CurrentDeckNo, key)) Refresh();
}
void UserRelicData::UnequipRelicAll(int key) {
  bool isChanged = false;
  for (const int deck : RelicDeckDictionary.Keys()) isChanged |= Unequip(deck, key);
  if (isChanged) Refresh();
}
bool UserRelicData::Unequip(int deckNo, int key) {
  Deck& deck = RelicDeckDictionary[deckNo];
  const auto slot = FindKey(deck, key);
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
                             [key](const auto& deck) { return FindKey(deck.second, key) != deck.second.end(); });
}
bool UserRelicData::IsEquipRelic(int realID) const {
  return std::ranges::any_of(GetDeck(), [&](const auto& slot) {
    const UserRelicInfo* relic = GetUserRelicInfo(slot.second);
    return relic && relic->RealID == realID && Relics().IsUnlockRelicSlot(slot.first);
  });
}

// ---- coming and going ----

void UserRelicData::AddNewRelic(int realID, Tier tier, bool isNew, int lv, float exp) {
  int key;
  do key = GetRandom().Int(1, INT_MAX);
  while (UserRelicInfoDictionary.contains(key));
  UserRelicInfoDictionary[key] = {key, realID, tier, lv, exp};
  if (isNew) NewRelicList.push_back(key);
  Save(false);
}

void UserRelicData::AddRelicCount(int id, int add) {
  const TableRelicItemData* row = Relics().GetRelicData(id);
  if (!row) return LogError("There is no relic {} to be given", id);
  if (add < 1) return;
  QuestManager::SendUserEventAction(UserEventType::RelicPurchase, add);
  for (int i = 0; i < add; ++i) AddNewRelic(row->RealID, row->Tier(), true, 1, 0);
  Changed(PlayerTopic::Relics).Emit();
}

void UserRelicData::RemoveRelicCount(int id, int amount) {
  for (const int key : UserRelicInfoDictionary.Keys())
    if (amount > 0 && UserRelicInfoDictionary[key].ID() == id) {
      Remove(key);
      --amount;
    }
  Refresh();
}

void UserRelicData::Remove(int key) {
  UserRelicInfoDictionary.erase(key);
  for (const int deck : RelicDeckDictionary.Keys()) Unequip(deck, key);
}

// ---- growing ----

UserRelicInfo UserRelicData::Upgraded(int key, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic) return {};
  UserRelicInfo next = *relic;
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey))
      next.Exp += ingredient->Exp + ExpOfLevel(ingredient->Tier, 2);
  float rest;
  next.Lv = Relics().GetRelicLevel(next.Tier, next.Lv, next.Exp, rest);
  return next;
}

UserRelicInfo UserRelicData::Evolved(int key, const std::vector<int>& ingredientKeyList) const {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic) return {};
  UserRelicInfo next = *relic;
  next.Tier = Tier(int(relic->Tier) + 1);
  for (const int ingredientKey : ingredientKeyList)
    if (const UserRelicInfo* ingredient = GetUserRelicInfo(ingredientKey)) next.Exp += ingredient->Exp;
  float rest;
  next.Lv = Relics().GetRelicLevel(next.Tier, 1, next.Exp, rest);
  return next;
}

bool UserRelicData::IsUpgradeMaterial(int key, int ingredientKey) const {
  return key != ingredientKey && GetUserRelicInfo(key) && GetUserRelicInfo(ingredientKey) && !IsEquip(ingredientKey);
}

bool UserRelicData::UpgradeRelic(int key, const std::vector<int>& ingredientKeyList) {
  const UserRelicInfo* relic = GetUserRelicInfo(key);
  if (!relic || Relics().IsRelicMaxLevel(relic->Tier, relic->Lv) || !AreDifferent(ingredientKeyList)) return false;
  if (!std::ranges::all_of(ingredientKeyList, [&](int ingredient) { return IsUpgradeMaterial(key, ingredient); }))
    return false;
  Replace(Upgraded(key, ingredientKeyList), ingredientKeyList, int(ingredientKeyList.size()));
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
    worth += RelicWorth(GetUserRelicInfo(ingredientKey)->Tier);
  }
  if (worth != 2 * RelicWorth(relic->Tier)) return false;
  // Each three that become one count, and each time two of them are used up.
  Replace(Evolved(key, ingredientKeyList), ingredientKeyList, int(ingredientKeyList.size()) / 2);
  return true;
}

void UserRelicData::Replace(const UserRelicInfo& grown, const std::vector<int>& ingredientKeyList, int questCount) {
  for (const int ingredientKey : ingredientKeyList) Remove(ingredientKey);
  UserRelicInfoDictionary[grown.Key] = grown;
  QuestManager::SendUserEventAction(UserEventType::RelicUpgrade, questCount);
  Refresh();
  Save(true);
}

// ---- new marks ----

void UserRelicData::ClearNewRelic() {
  if (NewRelicList.empty()) return;
  NewRelicList.clear();
  Save(false);
}
void UserRelicData::ClearNewRelic(int key) {
  if (!std::erase(NewRelicList, key)) return;
  Save(false);
  Changed(PlayerTopic::Relics).Emit();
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

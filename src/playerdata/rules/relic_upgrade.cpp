#include "playerdata/rules/relic_upgrade.h"

#include <algorithm>

#include "foundation/values/lists.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/relic.h"

namespace {
UserRelicData& Relics() { return UserDataManager::UserRelicData; }
Tier TierOf(int key) {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(key);
  return relic ? relic->Tier : Tier::Normal;
}
}  // namespace

// ---- upgrade ----

bool RelicUpgradeSelection::CanSelect(int ingredientKey) const {
  return Relics().IsUpgradeMaterial(key_, ingredientKey) && IsTierEnabled(TierOf(ingredientKey));
}

std::vector<int> RelicUpgradeSelection::GetSelectableKeys() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !CanSelect(key); });
  return keys;
}

bool RelicUpgradeSelection::IsSelectItem(int ingredientKey) const { return Contains(selectedKeys_, ingredientKey); }
UserRelicInfo RelicUpgradeSelection::GetResult() const { return Relics().GetUpgradedRelic(key_, selectedKeys_); }

bool RelicUpgradeSelection::ReachesMaxLevel() const {
  const UserRelicInfo next = GetResult();
  return Table_Relic::Instance()->IsRelicMaxLevel(next.Tier, next.Lv);
}

bool RelicUpgradeSelection::CanUpgrade() const {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(key_);
  return relic && !selectedKeys_.empty() && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
}

void RelicUpgradeSelection::SelectUpgradeItem(int ingredientKey) {
  if (!std::erase(selectedKeys_, ingredientKey) && CanSelect(ingredientKey) && !ReachesMaxLevel())
    selectedKeys_.push_back(ingredientKey);
}

void RelicUpgradeSelection::SelectUntilMaxLevel() {
  for (const int key : GetSelectableKeys()) {
    if (ReachesMaxLevel()) return;
    if (!IsSelectItem(key)) selectedKeys_.push_back(key);
  }
}

void RelicUpgradeSelection::DeselectUnusable() {
  std::erase_if(selectedKeys_, [this](int key) { return !CanSelect(key); });
}

void RelicUpgradeSelection::ToggleTier(Tier tier) {
  areTiersEnabled_[tier] = !areTiersEnabled_[tier];
  DeselectUnusable();
}

bool RelicUpgradeSelection::UpgradeRelic() { return Relics().UpgradeRelic(key_, std::exchange(selectedKeys_, {})); }

// ---- evolution ----

std::vector<int> RelicEvolution::GetSelectableKeys() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !Relics().CanEvolveWith(key_, key); });
  std::ranges::stable_sort(keys, std::greater(), TierOf);
  return keys;
}

bool RelicEvolution::HasEnoughRelics() const {
  int worth = 0;
  for (const int key : GetSelectableKeys()) worth += GetRelicWorth(TierOf(key));
  return worth >= SlotCount * GetRelicWorth(TierOf(key_));
}

std::vector<int> RelicEvolution::GetSelectedKeys() const {
  std::vector<int> keys;
  for (const std::vector<int>& slot : slots_) keys.insert(keys.end(), slot.begin(), slot.end());
  return keys;
}

bool RelicEvolution::IsSelectItem(int ingredientKey) const { return Contains(GetSelectedKeys(), ingredientKey); }

int RelicEvolution::GetMissingWorth() const {
  int missingWorth = SlotCount * GetRelicWorth(TierOf(key_));
  for (const int key : GetSelectedKeys()) missingWorth -= GetRelicWorth(TierOf(key));
  return missingWorth;
}
bool RelicEvolution::IsDim(Tier tier) const { return GetRelicWorth(tier) > GetMissingWorth(); }
bool RelicEvolution::GetEnableEvolve() const { return Relics().GetUserRelicInfo(key_) && GetMissingWorth() == 0; }
UserRelicInfo RelicEvolution::GetResult() const { return Relics().GetEvolvedRelic(key_, GetSelectedKeys()); }

std::optional<UserRelicInfo> RelicEvolution::GetRelicInSlot(int slot) const {
  const std::vector<int>& keys = slots_[size_t(slot)];
  const Tier tier = TierOf(key_);
  int worth = 0;
  UserRelicInfo result;
  for (const int key : keys) {
    const UserRelicInfo& relic = *Relics().GetUserRelicInfo(key);
    worth += GetRelicWorth(relic.Tier);
    if (keys.size() == 1)
      result = relic;
    else
      result = {keys[0], relic.RealID, tier, 1, result.Exp + relic.Exp};
  }
  if (worth < GetRelicWorth(tier)) return {};
  float remainingExp;
  if (IsSlotMerged(slot)) result.Lv = Table_Relic::Instance()->GetRelicLevel(tier, 1, result.Exp, remainingExp);
  return result;
}

void RelicEvolution::SelectEvolveItem(int ingredientKey) {
  if (!Relics().CanEvolveWith(key_, ingredientKey)) return;
  if (IsSelectItem(ingredientKey)) {
    for (std::vector<int>& slot : slots_) std::erase(slot, ingredientKey);
    return ArrangeSelectedDictionary();
  }
  if (TierOf(ingredientKey) < TierOf(key_)) return ArrangeSelectedDictionary(ingredientKey);
  const auto emptySlot = std::ranges::find_if(slots_, [](const auto& slot) { return slot.empty(); });
  if (emptySlot != slots_.end()) emptySlot->push_back(ingredientKey);
}

void RelicEvolution::ClearSlot(int slot) {
  slots_[size_t(slot)].clear();
  ArrangeSelectedDictionary();
}

// Fills the first slot first, and uses high tiers before low ones. Relics that fit into no slot are deselected.
void RelicEvolution::ArrangeSelectedDictionary(int added) {
  std::vector<int> keys = GetSelectedKeys();
  if (added) keys.push_back(added);
  std::erase_if(keys, [this](int key) { return !Relics().CanEvolveWith(key_, key); });
  std::ranges::stable_sort(keys, std::greater(), TierOf);
  for (std::vector<int>& slot : slots_) {
    slot.clear();
    std::vector<int> otherKeys;
    int missingWorth = Relics().GetUserRelicInfo(key_) ? GetRelicWorth(TierOf(key_)) : 0;
    for (const int key : keys) {
      const int worth = GetRelicWorth(TierOf(key));
      (worth <= missingWorth ? slot : otherKeys).push_back(key);
      if (worth <= missingWorth) missingWorth -= worth;
    }
    keys = std::move(otherKeys);
  }
}

std::vector<UserRelicInfo> RelicEvolution::Evolve() {
  if (!GetEnableEvolve()) return {};
  std::vector<UserRelicInfo> mergedRelics{*Relics().GetUserRelicInfo(key_)};
  for (int slot = 0; slot < SlotCount; ++slot) mergedRelics.push_back(*GetRelicInSlot(slot));
  const std::vector<int> keys = GetSelectedKeys();
  slots_ = {};
  return Relics().EvolveRelic(key_, keys) ? mergedRelics : std::vector<UserRelicInfo>();
}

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
  return Relics().IsUpgradeMaterial(upgradedRelicKey_, ingredientKey) && IsTierEnabled(TierOf(ingredientKey));
}

std::vector<int> RelicUpgradeSelection::GetSelectableRelicKeys() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !CanSelect(key); });
  return keys;
}

bool RelicUpgradeSelection::IsSelectItem(int ingredientKey) const { return Contains(selectedKeys_, ingredientKey); }
UserRelicInfo RelicUpgradeSelection::GetResult() const {
  return Relics().GetUpgradedRelic(upgradedRelicKey_, selectedKeys_);
}

bool RelicUpgradeSelection::ReachesMaxLevel() const {
  const UserRelicInfo result = GetResult();
  return Table_Relic::Instance()->IsRelicMaxLevel(result.Tier, result.Lv);
}

bool RelicUpgradeSelection::CanUpgrade() const {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(upgradedRelicKey_);
  return relic && !selectedKeys_.empty() && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
}

void RelicUpgradeSelection::SelectUpgradeItem(int ingredientKey) {
  const bool wasSelected = std::erase(selectedKeys_, ingredientKey) > 0;
  if (!wasSelected && CanSelect(ingredientKey) && !ReachesMaxLevel()) selectedKeys_.push_back(ingredientKey);
}

void RelicUpgradeSelection::SelectUntilMaxLevel() {
  for (const int key : GetSelectableRelicKeys()) {
    if (ReachesMaxLevel()) return;
    if (!IsSelectItem(key)) selectedKeys_.push_back(key);
  }
}

void RelicUpgradeSelection::DeselectUnusableRelics() {
  std::erase_if(selectedKeys_, [this](int key) { return !CanSelect(key); });
}

void RelicUpgradeSelection::ToggleTier(Tier tier) {
  areTiersEnabled_[tier] = !areTiersEnabled_[tier];
  DeselectUnusableRelics();
}

bool RelicUpgradeSelection::UpgradeRelic() {
  return Relics().UpgradeRelic(upgradedRelicKey_, std::exchange(selectedKeys_, {}));
}

// ---- evolution ----

std::vector<int> RelicEvolution::GetSelectableRelicKeys() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !Relics().CanEvolveWith(relicKeyToEvolve_, key); });
  std::ranges::stable_sort(keys, std::greater(), TierOf);
  return keys;
}

bool RelicEvolution::HasEnoughRelics() const {
  int availableWorth = 0;
  for (const int key : GetSelectableRelicKeys()) availableWorth += GetEvolutionWorth(TierOf(key));
  const int neededWorth = SlotCount * GetEvolutionWorth(TierOf(relicKeyToEvolve_));
  return availableWorth >= neededWorth;
}

std::vector<int> RelicEvolution::GetSelectedKeys() const {
  std::vector<int> keys;
  for (const std::vector<int>& slot : slots_) keys.insert(keys.end(), slot.begin(), slot.end());
  return keys;
}

bool RelicEvolution::IsSelectItem(int ingredientKey) const { return Contains(GetSelectedKeys(), ingredientKey); }

int RelicEvolution::GetMissingWorth() const {
  int missingWorth = SlotCount * GetEvolutionWorth(TierOf(relicKeyToEvolve_));
  for (const int key : GetSelectedKeys()) missingWorth -= GetEvolutionWorth(TierOf(key));
  return missingWorth;
}
bool RelicEvolution::IsDim(Tier tier) const { return GetEvolutionWorth(tier) > GetMissingWorth(); }
bool RelicEvolution::GetEnableEvolve() const {
  return Relics().GetUserRelicInfo(relicKeyToEvolve_) && GetMissingWorth() == 0;
}
UserRelicInfo RelicEvolution::GetResult() const {
  return Relics().GetEvolvedRelic(relicKeyToEvolve_, GetSelectedKeys());
}

std::optional<UserRelicInfo> RelicEvolution::GetRelicInSlot(int slot) const {
  const std::vector<int>& keysInSlot = slots_[size_t(slot)];
  const Tier neededTier = TierOf(relicKeyToEvolve_);
  int worth = 0;
  float totalExp = 0;
  for (const int key : keysInSlot) {
    const UserRelicInfo& relic = *Relics().GetUserRelicInfo(key);
    worth += GetEvolutionWorth(relic.Tier);
    totalExp += relic.Exp;
  }
  const bool isFull = worth >= GetEvolutionWorth(neededTier);
  if (!isFull) return std::nullopt;
  UserRelicInfo result = *Relics().GetUserRelicInfo(keysInSlot[0]);
  if (IsSlotMerged(slot)) {
    float remainingExp;  // not needed here
    result.Tier = neededTier;
    result.Exp = totalExp;
    result.Lv = Table_Relic::Instance()->GetRelicLevel(neededTier, 1, totalExp, remainingExp);
  }
  return result;
}

void RelicEvolution::SelectEvolveItem(int ingredientKey) {
  if (!Relics().CanEvolveWith(relicKeyToEvolve_, ingredientKey)) return;
  if (IsSelectItem(ingredientKey)) {
    for (std::vector<int>& slot : slots_) std::erase(slot, ingredientKey);
    return ArrangeSelectedDictionary();
  }
  const bool isLowerTier = TierOf(ingredientKey) < TierOf(relicKeyToEvolve_);
  if (isLowerTier) return ArrangeSelectedDictionary(ingredientKey);
  const auto emptySlot = std::ranges::find_if(slots_, [](const auto& slot) { return slot.empty(); });
  if (emptySlot != slots_.end()) emptySlot->push_back(ingredientKey);
}

void RelicEvolution::ClearSlot(int slot) {
  slots_[size_t(slot)].clear();
  ArrangeSelectedDictionary();
}

// Distributes the selected relics and the relic `addedKey` among the slots. Deselects relics that fit into no slot.
void RelicEvolution::ArrangeSelectedDictionary(int addedKey) {
  std::vector<int> remainingKeys = GetSelectedKeys();
  if (addedKey) remainingKeys.push_back(addedKey);
  std::erase_if(remainingKeys, [this](int key) { return !Relics().CanEvolveWith(relicKeyToEvolve_, key); });
  std::ranges::stable_sort(remainingKeys, std::greater(), TierOf);
  for (std::vector<int>& slot : slots_) {
    slot.clear();
    std::vector<int> keysForNextSlot;
    int missingWorth = Relics().GetUserRelicInfo(relicKeyToEvolve_) ? GetEvolutionWorth(TierOf(relicKeyToEvolve_)) : 0;
    for (const int key : remainingKeys) {
      const int worth = GetEvolutionWorth(TierOf(key));
      const bool fits = worth <= missingWorth;
      if (fits) missingWorth -= worth;
      (fits ? slot : keysForNextSlot).push_back(key);
    }
    remainingKeys = std::move(keysForNextSlot);
  }
}

std::vector<UserRelicInfo> RelicEvolution::Evolve() {
  if (!GetEnableEvolve()) return {};
  std::vector<UserRelicInfo> previousRelics{*Relics().GetUserRelicInfo(relicKeyToEvolve_)};
  for (int slot = 0; slot < SlotCount; ++slot) previousRelics.push_back(*GetRelicInSlot(slot));
  const std::vector<int> ingredientKeys = GetSelectedKeys();
  slots_ = {};
  const bool isEvolved = Relics().EvolveRelic(relicKeyToEvolve_, ingredientKeys);
  return isEvolved ? previousRelics : std::vector<UserRelicInfo>();
}

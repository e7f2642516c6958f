/*
 * Keeps the ingredient choices for upgrading or evolving one relic, and hands them over when the
 * player confirms. Both classes store only relic keys and look the relics up in the player's
 * shared relic data when they need a tier or level, so keys can become outdated when that data
 * changes. An upgrade uses one flat list filtered by enabled tiers. An evolution packs its keys
 * into slots and measures them by their worth in lowest-tier relics. Results are only previews
 * until UpgradeRelic or Evolve runs, and both empty the selection as they pass it on.
 */
#include "playerdata/rules/relic_upgrade.h"

#include <algorithm>

#include "foundation/values/lists.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/relic.h"

namespace {
UserRelicData& PlayerRelics() { return UserDataManager::UserRelicData; }
// A key without an owned relic counts as Tier::Normal, so callers that must tell the two apart
// have to check GetUserRelicInfo themselves.
Tier GetRelicTier(int relicKey) {
  const UserRelicInfo* relic = PlayerRelics().GetUserRelicInfo(relicKey);
  return relic ? relic->Tier : Tier::Normal;
}
}  // namespace

// ---- upgrade ----

bool RelicUpgradeSelection::CanSelect(int ingredientKey) const {
  return PlayerRelics().CanUpgradeWith(upgradedRelicKey_, ingredientKey) && IsTierEnabled(GetRelicTier(ingredientKey));
}

std::vector<int> RelicUpgradeSelection::GetSelectableRelicKeys() const {
  std::vector<int> relicKeys = PlayerRelics().UserRelicInfoDictionary.Keys();
  std::erase_if(relicKeys, [this](int relicKey) { return !CanSelect(relicKey); });
  return relicKeys;
}

bool RelicUpgradeSelection::IsSelectItem(int ingredientKey) const { return Contains(selectedKeys_, ingredientKey); }
UserRelicInfo RelicUpgradeSelection::GetResult() const {
  return PlayerRelics().GetUpgradedRelic(upgradedRelicKey_, selectedKeys_);
}

// Asks the preview instead of adding up experience here, so the answer follows the same
// calculation that GetResult shows.
bool RelicUpgradeSelection::WouldReachMaxLevel() const {
  const UserRelicInfo result = GetResult();
  return Table_Relic::Instance()->IsRelicMaxLevel(result.Tier, result.Lv);
}

bool RelicUpgradeSelection::CanUpgrade() const {
  const UserRelicInfo* relic = PlayerRelics().GetUserRelicInfo(upgradedRelicKey_);
  return relic && !selectedKeys_.empty() && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
}

void RelicUpgradeSelection::SelectUpgradeItem(int ingredientKey) {
  // Deselecting comes first and has no conditions, so a selected relic can be removed even when
  // the maximum level is reached or its tier is disabled.
  const bool wasSelected = std::erase(selectedKeys_, ingredientKey) > 0;
  // The level is checked before the new relic is added. The last ingredient may therefore
  // overshoot the maximum level, but none can follow it.
  if (!wasSelected && CanSelect(ingredientKey) && !WouldReachMaxLevel()) selectedKeys_.push_back(ingredientKey);
}

void RelicUpgradeSelection::SelectUntilMaxLevel() {
  for (const int relicKey : GetSelectableRelicKeys()) {
    // Checked before each addition, so the loop stops right after the relic that reaches the
    // maximum level. Relics that were selected earlier stay and count towards it.
    if (WouldReachMaxLevel()) return;
    if (!IsSelectItem(relicKey)) selectedKeys_.push_back(relicKey);
  }
}

void RelicUpgradeSelection::DeselectUnusableRelics() {
  std::erase_if(selectedKeys_, [this](int relicKey) { return !CanSelect(relicKey); });
}

void RelicUpgradeSelection::ToggleTier(Tier tier) {
  // Disabling a tier must also drop its selected relics. CanSelect includes the tier filter, so
  // the cleanup below does this.
  areTiersEnabled_[tier] = !areTiersEnabled_[tier];
  DeselectUnusableRelics();
}

bool RelicUpgradeSelection::UpgradeRelic() {
  // std::exchange empties the selection before UpgradeRelic starts, so the ingredients are
  // deselected even if it returns false.
  return PlayerRelics().UpgradeRelic(upgradedRelicKey_, std::exchange(selectedKeys_, {}));
}

// ---- evolution ----

std::vector<int> RelicEvolution::GetSelectableRelicKeys() const {
  std::vector<int> relicKeys = PlayerRelics().UserRelicInfoDictionary.Keys();
  std::erase_if(relicKeys, [this](int relicKey) { return !PlayerRelics().CanEvolveWith(relicKeyToEvolve_, relicKey); });
  // The sort is stable, so relics of the same tier keep the order that they have in the
  // dictionary.
  std::ranges::stable_sort(relicKeys, std::greater(), GetRelicTier);
  return relicKeys;
}

bool RelicEvolution::HasEnoughRelics() const {
  int availableWorth = 0;
  for (const int relicKey : GetSelectableRelicKeys())
    availableWorth += GetWorthInLowestTierRelics(GetRelicTier(relicKey));
  // The tiers are compared by total worth. For example, if a relic of the needed tier is worth 9,
  // the two slots need 18, which many relics of lower tiers can supply together.
  const int neededWorth = IngredientSlotCount * GetWorthInLowestTierRelics(GetRelicTier(relicKeyToEvolve_));
  return availableWorth >= neededWorth;
}

std::vector<int> RelicEvolution::GetSelectedKeys() const {
  std::vector<int> relicKeys;
  for (const std::vector<int>& keysInSlot : selectedKeysBySlot_)
    relicKeys.insert(relicKeys.end(), keysInSlot.begin(), keysInSlot.end());
  return relicKeys;
}

bool RelicEvolution::IsSelectItem(int ingredientKey) const { return Contains(GetSelectedKeys(), ingredientKey); }

int RelicEvolution::GetMissingIngredientWorth() const {
  int missingWorth = IngredientSlotCount * GetWorthInLowestTierRelics(GetRelicTier(relicKeyToEvolve_));
  // Selected relics reduce the need by their own worth. With 18 needed and relics worth 9 and 3
  // selected, 6 is still missing.
  for (const int relicKey : GetSelectedKeys()) missingWorth -= GetWorthInLowestTierRelics(GetRelicTier(relicKey));
  return missingWorth;
}
// A relic whose worth equals the missing worth still counts as fitting, so only a greater worth is
// dimmed.
bool RelicEvolution::IsDim(Tier tier) const { return GetWorthInLowestTierRelics(tier) > GetMissingIngredientWorth(); }
bool RelicEvolution::GetEnableEvolve() const {
  return PlayerRelics().GetUserRelicInfo(relicKeyToEvolve_) && GetMissingIngredientWorth() == 0;
}
UserRelicInfo RelicEvolution::GetResult() const {
  return PlayerRelics().GetEvolvedRelic(relicKeyToEvolve_, GetSelectedKeys());
}

std::optional<UserRelicInfo> RelicEvolution::GetMergedRelicInSlot(int slot) const {
  const std::vector<int>& keysInSlot = selectedKeysBySlot_[size_t(slot)];
  const Tier neededTier = GetRelicTier(relicKeyToEvolve_);
  int worth = 0;
  float totalExp = 0;
  for (const int relicKey : keysInSlot) {
    // The pointer is dereferenced without a check, so each key in the slot must still belong to an
    // owned relic. This is why the selection has to be refreshed after the player's relics change.
    const UserRelicInfo& relic = *PlayerRelics().GetUserRelicInfo(relicKey);
    worth += GetWorthInLowestTierRelics(relic.Tier);
    totalExp += relic.Exp;
  }
  const bool isFull = worth >= GetWorthInLowestTierRelics(neededTier);
  if (!isFull) return std::nullopt;
  // This is a copy, so the changes below don't touch the owned relic. A slot with a single relic
  // returns it with its own level and experience.
  UserRelicInfo result = *PlayerRelics().GetUserRelicInfo(keysInSlot[0]);
  if (HasSeveralRelicsInSlot(slot)) {
    float remainingExp;  // not needed here
    result.Tier = neededTier;
    result.Exp = totalExp;
    constexpr int startLevel = 1;
    // The merged relic starts at level 1 of the needed tier and gets the level that the combined
    // experience of all relics in the slot pays for.
    result.Lv = Table_Relic::Instance()->GetRelicLevel(neededTier, startLevel, totalExp, remainingExp);
  }
  return result;
}

void RelicEvolution::SelectEvolveItem(int ingredientKey) {
  if (!PlayerRelics().CanEvolveWith(relicKeyToEvolve_, ingredientKey)) return;
  if (IsSelectItem(ingredientKey)) {
    for (std::vector<int>& keysInSlot : selectedKeysBySlot_) std::erase(keysInSlot, ingredientKey);
    // Refilling from the first slot closes the gap. If the only relic of the first slot is
    // deselected, the relics of the second slot move up.
    return ArrangeSelectedDictionary();
  }
  const bool isLowerTier = GetRelicTier(ingredientKey) < GetRelicTier(relicKeyToEvolve_);
  // A relic of a lower tier may share a slot, so all selected relics are packed again together
  // with it.
  if (isLowerTier) return ArrangeSelectedDictionary(ingredientKey);
  // A relic that isn't of a lower tier needs a slot of its own. It never pushes out other relics,
  // and nothing happens if neither slot is empty.
  const auto emptySlot =
      std::ranges::find_if(selectedKeysBySlot_, [](const auto& keysInSlot) { return keysInSlot.empty(); });
  if (emptySlot != selectedKeysBySlot_.end()) emptySlot->push_back(ingredientKey);
}

void RelicEvolution::ClearSlot(int slot) {
  selectedKeysBySlot_[size_t(slot)].clear();
  ArrangeSelectedDictionary();
}

// Distributes the selected relics and the relic `addedKey` among the slots. Deselects relics that fit into no slot.
void RelicEvolution::ArrangeSelectedDictionary(int addedKey) {
  // Works on a copy of the keys, because the loop below clears the slots one after the other. The
  // key 0 stands for no added relic.
  std::vector<int> remainingKeys = GetSelectedKeys();
  if (addedKey) remainingKeys.push_back(addedKey);
  std::erase_if(remainingKeys,
                [this](int relicKey) { return !PlayerRelics().CanEvolveWith(relicKeyToEvolve_, relicKey); });
  // Higher tiers are placed first, so lower tiers are the ones that lose their place. The added
  // key is last within its own tier and doesn't displace relics of that tier.
  std::ranges::stable_sort(remainingKeys, std::greater(), GetRelicTier);
  for (std::vector<int>& keysInSlot : selectedKeysBySlot_) {
    keysInSlot.clear();
    std::vector<int> keysForNextSlot;
    // Without an owned relic to evolve, the capacity is 0, so no relic with a positive worth stays
    // selected.
    int remainingSlotCapacity = PlayerRelics().GetUserRelicInfo(relicKeyToEvolve_)
                                    ? GetWorthInLowestTierRelics(GetRelicTier(relicKeyToEvolve_))
                                    : 0;
    // A relic that doesn't fit is passed on, but smaller ones after it may still fit. With a
    // capacity of 9 and worths 3, 3, 3, 3 and 1, the first slot takes three relics worth 3, and
    // the second gets the other 3 and the 1.
    for (const int relicKey : remainingKeys) {
      const int worth = GetWorthInLowestTierRelics(GetRelicTier(relicKey));
      const bool fits = worth <= remainingSlotCapacity;
      if (fits) remainingSlotCapacity -= worth;
      (fits ? keysInSlot : keysForNextSlot).push_back(relicKey);
    }
    // Keys that are still left after the last slot are dropped with this local list, which
    // deselects them.
    remainingKeys = std::move(keysForNextSlot);
  }
}

std::vector<UserRelicInfo> RelicEvolution::Evolve() {
  if (!GetEnableEvolve()) return {};
  // The relics are copied before EvolveRelic changes the player's data. The list holds the
  // evolving relic first and then one entry for each slot.
  std::vector<UserRelicInfo> relicsBeforeEvolution{*PlayerRelics().GetUserRelicInfo(relicKeyToEvolve_)};
  // Dereferencing the optional relies on the check above: the slots must be full, or there would
  // be no merged relic.
  for (int slot = 0; slot < IngredientSlotCount; ++slot) relicsBeforeEvolution.push_back(*GetMergedRelicInSlot(slot));
  const std::vector<int> ingredientKeys = GetSelectedKeys();
  // The keys were copied before this line, and the selection stays empty even if EvolveRelic
  // fails.
  selectedKeysBySlot_ = {};
  const bool isEvolved = PlayerRelics().EvolveRelic(relicKeyToEvolve_, ingredientKeys);
  return isEvolved ? relicsBeforeEvolution : std::vector<UserRelicInfo>();
}

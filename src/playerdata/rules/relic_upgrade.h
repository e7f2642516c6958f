// The player's selection of relics that he uses up to upgrade or evolve another relic. `Next` returns that relic as it
// would be with the present selection.
//
//   RelicEvolution evolution(key);
//   evolution.SelectEvolveItem(first), evolution.SelectEvolveItem(second);
//   if (evolution.GetEnableEvolve()) evolution.Evolve();
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "playerdata/owned/relic_data.h"

// An upgrade uses up relics of any kind to raise the level of a relic.
class RelicUpgradeSelection {
 public:
  explicit RelicUpgradeSelection(int key = 0) : key_(key) {}

  std::vector<int> GetSelectableKeys() const;  // relics that can be selected, in the order in which the player got them
  bool IsSelectItem(int ingredientKey) const;
  // Whether the relic can be upgraded with the present selection.
  bool CanUpgrade() const;
  UserRelicInfo GetResult() const;

  void SelectUpgradeItem(
      int ingredientKey);      // selects or deselects a relic; ignores relics that the highest level doesn't need
  void SelectUntilMaxLevel();  // selects relics until the highest level is reached, or all relics
  void DeselectAll() { selectedKeys_.clear(); }
  void DeselectUnusable();  // call this when relics may have changed: deselects those that can't be used any more

  // Relics of a disabled tier can't be selected. The two highest tiers are disabled at first, because their relics give
  // no more experience than cheaper ones.
  bool IsTierEnabled(Tier tier) const { return areTiersEnabled_[tier]; }
  void ToggleTier(Tier tier);

  bool UpgradeRelic();  // upgrades the relic, and uses up the selected ones

 private:
  bool CanSelect(int ingredientKey) const;
  bool ReachesMaxLevel() const;
  int key_;
  std::vector<int> selectedKeys_;
  EnumArray<Tier, bool> areTiersEnabled_{{true, true, false, false}};
};

// An evolution raises the tier of a relic. For this, the player must fill two slots, each with one relic of the same
// kind and tier, or with lower ones that are worth as much.
class RelicEvolution {
 public:
  static constexpr int SlotCount = 2;
  explicit RelicEvolution(int key = 0) : key_(key) {}

  std::vector<int> GetSelectableKeys() const;  // relics that can be selected, the highest tier first
  bool HasEnoughRelics() const;                // whether the player has enough relics for an evolution
  bool IsSelectItem(int ingredientKey) const;
  bool IsDim(Tier tier) const;  // whether a relic of this tier is worth more than what the slots still need
  bool GetEnableEvolve() const;
  UserRelicInfo GetResult() const;
  // The relic in a full slot, or the relic into which the lower relics in this slot merge. Empty if the slot isn't
  // full.
  std::optional<UserRelicInfo> GetRelicInSlot(int slot) const;
  bool IsSlotMerged(int slot) const { return slots_[size_t(slot)].size() > 1; }

  // Selects or deselects a relic. A lower relic may fit into no slot, or replace relics that are worth less.
  void SelectEvolveItem(int ingredientKey);
  void ClearSlot(int slot);
  // Call this when relics may have changed: deselects those that can't be used any more.
  void DeselectUnusable() { ArrangeSelectedDictionary(); }

  // Returns the three relics that became one, as they were before; empty if the evolution isn't possible.
  std::vector<UserRelicInfo> Evolve();

 private:
  std::vector<int> GetSelectedKeys() const;
  int GetMissingWorth() const;
  void ArrangeSelectedDictionary(int added = 0);
  int key_;
  std::array<std::vector<int>, SlotCount> slots_;
};

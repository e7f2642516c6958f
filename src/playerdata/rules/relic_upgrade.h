// To upgrade or evolve a relic, the player selects other relics as ingredients. The upgrade or evolution removes these
// ingredients. The two classes below store the selection. Their function GetResult returns how the relic would look
// after the upgrade or evolution with the current selection.
//
//   RelicEvolution evolution(relicKey);
//   evolution.SelectEvolveItem(firstIngredient);
//   evolution.SelectEvolveItem(secondIngredient);
//   if (evolution.GetEnableEvolve()) evolution.Evolve();
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "playerdata/owned/relic_data.h"

// The relics that the player has selected as ingredients for the upgrade of another relic.
class RelicUpgradeSelection {
 public:
  explicit RelicUpgradeSelection(int relicKey = 0) : upgradedRelicKey_(relicKey) {}

  // Returns the relics that the player can select. The oldest relic is first.
  std::vector<int> GetSelectableRelicKeys() const;
  bool IsSelectItem(int ingredientKey) const;  // whether this relic is selected
  bool CanUpgrade() const;                     // whether the relic can be upgraded with the current selection
  UserRelicInfo GetResult() const;

  // Selects or deselects a relic. Selects nothing if the selected relics are already enough for the highest level.
  void SelectUpgradeItem(int ingredientKey);
  void SelectUntilMaxLevel();  // selects more relics, until they are enough for the highest level
  void DeselectAll() { selectedKeys_.clear(); }
  void DeselectUnusableRelics();  // must be called when the player's relics may have changed

  // Relics of disabled tiers can't be selected. At first, the two highest tiers are disabled.
  bool IsTierEnabled(Tier tier) const { return areTiersEnabled_[tier]; }
  void ToggleTier(Tier tier);

  bool UpgradeRelic();  // upgrades the relic, and removes the ingredients

 private:
  bool CanSelect(int ingredientKey) const;
  bool WouldReachMaxLevel() const;  // whether the selected relics are enough for the highest level
  int upgradedRelicKey_;            // the relic that the player wants to upgrade
  std::vector<int> selectedKeys_;
  EnumArray<Tier, bool> areTiersEnabled_{{true, true, false, false}};
};

// The relics that the player has selected as ingredients for the evolution of another relic. An evolution needs two
// more relics of the same kind and tier, one in each slot. Instead of one relic, a slot can also contain several relics
// of lower tiers.
class RelicEvolution {
 public:
  static constexpr int IngredientSlotCount = 2;
  explicit RelicEvolution(int relicKey = 0) : relicKeyToEvolve_(relicKey) {}

  // Returns the relics that the player can select. The highest tier is first.
  std::vector<int> GetSelectableRelicKeys() const;
  bool HasEnoughRelics() const;                // whether the player owns enough ingredients for an evolution
  bool IsSelectItem(int ingredientKey) const;  // whether this relic is selected
  bool IsDim(Tier tier) const;                 // whether a relic of this tier no longer fits into the slots
  bool GetEnableEvolve() const;                // whether both slots are full
  UserRelicInfo GetResult() const;
  // Returns the relic in a slot. If the slot contains several relics of lower tiers, returns them as one merged relic.
  // Returns std::nullopt if the slot still needs more relics.
  std::optional<UserRelicInfo> GetMergedRelicInSlot(int slot) const;
  // Whether the slot contains several relics.
  bool HasSeveralRelicsInSlot(int slot) const { return selectedKeysBySlot_[size_t(slot)].size() > 1; }

  // Selects or deselects a relic. May deselect relics of lower tiers to make space.
  void SelectEvolveItem(int ingredientKey);
  void ClearSlot(int slot);
  // Must be called when the player's relics may have changed.
  void DeselectUnusableRelics() { ArrangeSelectedDictionary(); }

  // Evolves the relic. Returns the relic and its ingredients as they were before the evolution. Returns an empty list
  // if the evolution isn't possible.
  std::vector<UserRelicInfo> Evolve();

 private:
  std::vector<int> GetSelectedKeys() const;
  // Returns the total worth of the relics that the two slots still need. See GetWorthInLowestTierRelics.
  int GetMissingIngredientWorth() const;
  void ArrangeSelectedDictionary(int addedKey = 0);
  int relicKeyToEvolve_;  // the relic that the player wants to evolve
  std::array<std::vector<int>, IngredientSlotCount> selectedKeysBySlot_;
};

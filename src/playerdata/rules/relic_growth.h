// What the player chooses to make a relic grow. `Next` is what the relic then becomes, as far as it is chosen already.
//
//   RelicEvolution evolution(key);
//   evolution.SelectEvolveItem(first), evolution.SelectEvolveItem(second);
//   if (evolution.GetEnableEvolve()) evolution.Evolve();
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "playerdata/owned/relic_data.h"

// Others are fed to it, of any kind.
class RelicUpgradeSelection {
 public:
  explicit RelicUpgradeSelection(int key = 0) : key_(key) {}

  std::vector<int> Ingredients() const;  // that may be chosen, in the order in which the player got them
  bool IsSelectItem(int ingredientKey) const;
  bool IsReady() const;
  UserRelicInfo Next() const;

  void SelectUpgradeItem(int ingredientKey);  // or not any more; those that it needs no more are refused
  void ChooseEnough();                        // for the highest level, or all there are
  void Clear() { chosen_.clear(); }
  void Check();  // after others may have changed the player's relics

  // Relics of a tier that is switched off are neither offered nor chosen. High ones give no more than others, so they
  // begin switched off.
  bool IsOn(Tier tier) const { return isOn_[tier]; }
  void Switch(Tier tier);

  bool Feed();  // uses them up

 private:
  bool Offers(int ingredientKey) const;
  bool IsEnough() const;
  int key_;
  std::vector<int> chosen_;
  PerMember<Tier, bool> isOn_{{true, true, false, false}};
};

// It rises by a tier. Two places are to be filled, each with a relic of its kind and tier or with lower ones that are
// worth as much.
class RelicEvolution {
 public:
  static constexpr int SlotCount = 2;
  explicit RelicEvolution(int key = 0) : key_(key) {}

  std::vector<int> Ingredients() const;  // that may be chosen, the highest tier first
  bool IsPossible() const;               // there are enough of them
  bool IsSelectItem(int ingredientKey) const;
  bool IsDim(Tier tier) const;  // one of that tier is worth more than what is missing
  bool GetEnableEvolve() const;
  UserRelicInfo Next() const;
  std::optional<UserRelicInfo> At(int place) const;  // the relic that a full place holds, or that its relics make
  bool IsMade(int place) const { return slots_[size_t(place)].size() > 1; }

  // Takes it, or puts it back. A lower one may find no place, or push out others that are worth less.
  void SelectEvolveItem(int ingredientKey);
  void Clear(int place);
  void Check() { ArrangeSelectedDictionary(); }  // after others may have changed the player's relics

  std::vector<UserRelicInfo> Evolve();  // the three that became one, as they were; none if it isn't ready

 private:
  std::vector<int> Chosen() const;
  int Missing() const;
  void ArrangeSelectedDictionary(int added = 0);
  int key_;
  std::array<std::vector<int>, SlotCount> slots_;
};

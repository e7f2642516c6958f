/*
 * Keeps the player's choice of relics for two ways to improve one relic, and uses them up on
 * request. Both classes store only keys and look the relics up in the player's data each time, so
 * Check has to run after other code has changed those relics. Feeding keeps a flat list and stops
 * adding once the preview reaches the maximum level. Evolution spreads the choice over two places,
 * measured by the worth of the tiers, and is ready when nothing is missing.
 */
#include "playerdata/rules/relic_growth.h"

#include <algorithm>

#include "foundation/values/lists.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/relic.h"

namespace {
UserRelicData& Relics() { return UserDataManager::UserRelicData; }
Tier TierOf(int key) {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(key);
  // An unknown key counts as Normal, so the tier alone doesn't show whether the relic exists.
  return relic ? relic->Tier : Tier::Normal;
}
}  // namespace

// ---- feeding ----

bool RelicUpgradeSelection::Offers(int ingredientKey) const {
  return Relics().IsUpgradeMaterial(key_, ingredientKey) && IsOn(TierOf(ingredientKey));
}

std::vector<int> RelicUpgradeSelection::Ingredients() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !Offers(key); });
  return keys;
}

bool RelicUpgradeSelection::IsSelectItem(int ingredientKey) const { return Contains(chosen_, ingredientKey); }
UserRelicInfo RelicUpgradeSelection::Next() const { return Relics().Upgraded(key_, chosen_); }

// Judges the preview, not the relic as it is: true once the chosen ingredients would bring it to
// its maximum level.
bool RelicUpgradeSelection::IsEnough() const {
  const UserRelicInfo next = Next();
  return Table_Relic::Instance()->IsRelicMaxLevel(next.Tier, next.Lv);
}

bool RelicUpgradeSelection::IsReady() const {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(key_);
  return relic && !chosen_.empty() && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
}

void RelicUpgradeSelection::SelectUpgradeItem(int ingredientKey) {
  // The erase comes first, so a chosen relic can be taken back even when the choice is already
  // enough. Only if nothing was erased is the key tried as a new ingredient.
  if (!std::erase(chosen_, ingredientKey) && Offers(ingredientKey) && !IsEnough()) chosen_.push_back(ingredientKey);
}

void RelicUpgradeSelection::ChooseEnough() {
  for (const int key : Ingredients()) {
    // Tested before each addition, so the relic that reaches the maximum level is the last one
    // added.
    if (IsEnough()) return;
    if (!IsSelectItem(key)) chosen_.push_back(key);
  }
}

void RelicUpgradeSelection::Check() {
  std::erase_if(chosen_, [this](int key) { return !Offers(key); });
}

void RelicUpgradeSelection::Switch(Tier tier) {
  isOn_[tier] = !isOn_[tier];
  // Drops chosen relics of a tier that has just been switched off.
  Check();
}

// Empties the choice in the same step, whether or not the upgrade succeeds.
bool RelicUpgradeSelection::Feed() { return Relics().UpgradeRelic(key_, std::exchange(chosen_, {})); }

// ---- evolution ----

std::vector<int> RelicEvolution::Ingredients() const {
  std::vector<int> keys = Relics().UserRelicInfoDictionary.Keys();
  std::erase_if(keys, [this](int key) { return !Relics().CanEvolveWith(key_, key); });
  // The sort is stable, so relics of the same tier keep their order.
  std::ranges::stable_sort(keys, std::greater(), TierOf);
  return keys;
}

bool RelicEvolution::IsPossible() const {
  int worth = 0;
  for (const int key : Ingredients()) worth += RelicWorth(TierOf(key));
  return worth >= SlotCount * RelicWorth(TierOf(key_));
}

std::vector<int> RelicEvolution::Chosen() const {
  std::vector<int> keys;
  for (const std::vector<int>& place : slots_) keys.insert(keys.end(), place.begin(), place.end());
  return keys;
}

bool RelicEvolution::IsSelectItem(int ingredientKey) const { return Contains(Chosen(), ingredientKey); }

// If the relic's tier is worth 9, this starts at 18. A chosen relic of worth 9 and one of worth 3
// leave 6.
int RelicEvolution::Missing() const {
  int missing = SlotCount * RelicWorth(TierOf(key_));
  for (const int key : Chosen()) missing -= RelicWorth(TierOf(key));
  return missing;
}
bool RelicEvolution::IsDim(Tier tier) const { return RelicWorth(tier) > Missing(); }
// The relic must be looked up as well, because Missing also gives a number for an unknown key.
bool RelicEvolution::GetEnableEvolve() const { return Relics().GetUserRelicInfo(key_) && Missing() == 0; }
UserRelicInfo RelicEvolution::Next() const { return Relics().Evolved(key_, Chosen()); }

std::optional<UserRelicInfo> RelicEvolution::At(int place) const {
  const std::vector<int>& keys = slots_[size_t(place)];
  const Tier tier = TierOf(key_);
  int worth = 0;
  UserRelicInfo made;
  for (const int key : keys) {
    const UserRelicInfo& relic = *Relics().GetUserRelicInfo(key);
    worth += RelicWorth(relic.Tier);
    // A single relic is shown as it is. Several are merged into one of the target tier, with the
    // key of the first and the sum of their experience.
    if (keys.size() == 1)
      made = relic;
    else
      made = {keys[0], relic.RealID, tier, 1, made.Exp + relic.Exp};
  }
  // The place isn't full yet, so there is no relic to show.
  if (worth < RelicWorth(tier)) return {};
  float rest;
  if (IsMade(place)) made.Lv = Table_Relic::Instance()->GetRelicLevel(tier, 1, made.Exp, rest);
  return made;
}

void RelicEvolution::SelectEvolveItem(int ingredientKey) {
  if (!Relics().CanEvolveWith(key_, ingredientKey)) return;
  if (IsSelectItem(ingredientKey)) {
    for (std::vector<int>& place : slots_) std::erase(place, ingredientKey);
    // Rearranges the rest, so that lower relics from the second place can move up into the gap.
    return ArrangeSelectedDictionary();
  }
  if (TierOf(ingredientKey) < TierOf(key_)) return ArrangeSelectedDictionary(ingredientKey);
  // A relic that isn't of a lower tier needs a whole empty place. If neither place is empty, the
  // choice stays as it is.
  const auto empty = std::ranges::find_if(slots_, [](const auto& place) { return place.empty(); });
  if (empty != slots_.end()) empty->push_back(ingredientKey);
}

void RelicEvolution::Clear(int place) {
  slots_[size_t(place)].clear();
  ArrangeSelectedDictionary();
}

// The first place is filled first, and high tiers before low ones. What finds no place isn't chosen any more.
void RelicEvolution::ArrangeSelectedDictionary(int added) {
  std::vector<int> keys = Chosen();
  if (added) keys.push_back(added);
  std::erase_if(keys, [this](int key) { return !Relics().CanEvolveWith(key_, key); });
  // Because the sort is stable, a newly added relic comes after those of its tier that were chosen
  // before, and is the first of them to find no room.
  std::ranges::stable_sort(keys, std::greater(), TierOf);
  for (std::vector<int>& place : slots_) {
    place.clear();
    std::vector<int> rest;
    // With 0 missing nothing fits, so both places end up empty if the relic itself no longer
    // exists.
    int missing = Relics().GetUserRelicInfo(key_) ? RelicWorth(TierOf(key_)) : 0;
    for (const int key : keys) {
      const int worth = RelicWorth(TierOf(key));
      (worth <= missing ? place : rest).push_back(key);
      // Example with a target worth 9 and chosen worths 9, 3, 3: the first place takes the 9, and
      // both 3s move on to the second place, which still lacks 3.
      if (worth <= missing) missing -= worth;
    }
    keys = std::move(rest);
  }
}

std::vector<UserRelicInfo> RelicEvolution::Evolve() {
  if (!GetEnableEvolve()) return {};
  std::vector<UserRelicInfo> used{*Relics().GetUserRelicInfo(key_)};
  // These copies are made before EvolveRelic uses the relics up. A place is filled only up to the
  // worth of one relic of this tier, so with nothing missing both are full and At has a value.
  for (int place = 0; place < SlotCount; ++place) used.push_back(*At(place));
  // The keys are saved first, because the places are emptied before the evolution runs, whatever
  // its result.
  const std::vector<int> keys = Chosen();
  slots_ = {};
  return Relics().EvolveRelic(key_, keys) ? used : std::vector<UserRelicInfo>();
}

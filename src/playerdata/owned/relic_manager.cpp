/*
 * Turns the relics in the player's deck into sums of bonuses, keyed by ability, target name and
 * skill step. A refresh empties the sums, rebuilds them from the deck and the relic table, and
 * only then emits the signals, so a listener that queries other bonuses gets finished values. The
 * queries read the stored sums, so a changed relic has no effect on them until the next refresh.
 * Without an instance they return 0 or an empty list.
 */
#include "playerdata/owned/relic_manager.h"

#include <utility>

#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/relic.h"

COMPONENT(RelicManager)

namespace {
bool IsSkillAbility(UpgradeAbilityType type) {
  return type > UpgradeAbilityType::Skill_Start && type < UpgradeAbilityType::Skill_End;
}
}  // namespace

// The map belongs to the class rather than to the instance, so listeners can subscribe before an
// instance exists.
RelicManager::KeyMap<Signal<float>>& RelicManager::AbilityBonusSignals() {
  static KeyMap<Signal<float>> signals;
  return signals;
}

void RelicManager::Load() {
  RefreshRelicAbility();
  SceneSingleton::Load();
}

void RelicManager::RefreshRelicAbility() {
  if (!IsInstance()) return;
  Instance()->RecalculateAbilityBonuses();
  for (auto& [key, signal] : AbilityBonusSignals()) {
    const auto& [type, targetName, skillStep] = key;
    signal.Emit(GetRelicAbility(type, targetName, skillStep));
  }
}

void RelicManager::RecalculateAbilityBonuses() {
  abilityBonuses_.clear();
  const auto addToSum = [this](UpgradeAbilityType type, float bonus, const std::string& targetName, int skillStep) {
    if (type != UpgradeAbilityType::None) abilityBonuses_[{type, targetName, skillStep}] += bonus;
  };
  const UserRelicData& relics = UserDataManager::UserRelicData;
  const Table_Relic& table = *Table_Relic::Instance();
  for (const auto& [slot, key] : relics.GetDeck()) {
    const UserRelicInfo* relic = relics.GetUserRelicInfo(key);
    const TableRelicItemData* row = relic ? table.GetRelicData(relic->ID()) : nullptr;
    if (!row || !table.IsUnlockRelicSlot(slot)) continue;
    // The default bonus grows with the level: a rate of 2 at level 5 gives 10.
    const float defaultBonus = row->DefaultRate * float(relic->Lv);
    addToSum(row->DefaultAbility, defaultBonus, row->GetDefaultTarget01(), -1);
    if (ImprovesOnlyCertainElements(row->DefaultAbility) && !row->DefaultTarget02.empty())
      addToSum(row->DefaultAbility, defaultBonus, row->DefaultTarget02, -1);
    // Bonuses of lower tiers stay active: a relic whose tier has the value 2 gets those of tiers
    // 0, 1 and 2. Unlike the default bonus, they don't depend on the level.
    for (int tier = 0; tier <= int(relic->Tier); ++tier) {
      const TableRelicItemData* tierRow = table.GetRelicData(Table_Relic::ConvertID(relic->RealID, Tier(tier)));
      if (!tierRow) continue;
      addToSum(tierRow->Ability, tierRow->Rate, tierRow->GetTarget01(), tierRow->GetTarget02());
      if (ImprovesOnlyCertainElements(tierRow->Ability) && !tierRow->DefaultTarget02.empty())
        addToSum(tierRow->Ability, tierRow->Rate, tierRow->DefaultTarget02, -1);
    }
  }
}

float RelicManager::GetRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& targetName, int skillStep) {
  if (!IsInstance()) return 0;
  const auto& bonuses = Instance()->abilityBonuses_;
  // Sums for "-1" aren't mixed in, so a caller who wants them too must ask separately.
  const auto found = bonuses.find(std::tie(relicAbilityType, targetName, skillStep));
  return found == bonuses.end() ? 0 : found->second;
}

std::vector<CharacterAwakeAbilityData> RelicManager::GetRelicAbility(CharacterType characterType) {
  std::vector<CharacterAwakeAbilityData> abilities;
  if (!IsInstance()) return abilities;
  const std::string heroName = Name(characterType);
  for (const auto& [key, bonus] : Instance()->abilityBonuses_) {
    const auto& [type, targetName, skillStep] = key;
    if (IsSkillAbility(type) && targetName == heroName)
      abilities.push_back(
          {.CharacterType = characterType, .Type = type, .Value01 = float(skillStep), .Value02 = bonus});
  }
  return abilities;
}

Signal<float>& RelicManager::OnRefreshRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& targetName,
                                                   int skillStep) {
  // Creates the signal on first use. The reference stays valid, because std::map doesn't move its
  // entries and none are erased.
  return AbilityBonusSignals()[{relicAbilityType, targetName, skillStep}];
}

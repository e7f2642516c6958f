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

RelicManager::KeyMap<Signal<float>>& RelicManager::BonusSignals() {
  static KeyMap<Signal<float>> signals;
  return signals;
}

void RelicManager::Load() {
  RefreshRelicAbility();
  SceneSingleton::Load();
}

void RelicManager::RefreshRelicAbility() {
  if (!IsInstance()) return;
  Instance()->RecalculateBonuses();
  for (auto& [key, signal] : BonusSignals()) {
    const auto& [type, target01, target02] = key;
    signal.Emit(GetRelicAbility(type, target01, target02));
  }
}

void RelicManager::RecalculateBonuses() {
  bonuses_.clear();
  const auto addToSum = [this](UpgradeAbilityType type, float ability, const std::string& target01, int target02) {
    if (type != UpgradeAbilityType::None) bonuses_[{type, target01, target02}] += ability;
  };
  const UserRelicData& relics = UserDataManager::UserRelicData;
  const Table_Relic& table = *Table_Relic::Instance();
  for (const auto& [slot, key] : relics.GetDeck()) {
    const UserRelicInfo* relic = relics.GetUserRelicInfo(key);
    const TableRelicItemData* row = relic ? table.GetRelicData(relic->ID()) : nullptr;
    if (!row || !table.IsUnlockRelicSlot(slot)) continue;
    const float ability = row->DefaultRate * float(relic->Lv);
    addToSum(row->DefaultAbility, ability, row->GetDefaultTarget01(), -1);
    if (IsElementBonus(row->DefaultAbility) && !row->DefaultTarget02.empty())
      addToSum(row->DefaultAbility, ability, row->DefaultTarget02, -1);
    for (int tier = 0; tier <= int(relic->Tier); ++tier) {
      const TableRelicItemData* bonus = table.GetRelicData(Table_Relic::ConvertID(relic->RealID, Tier(tier)));
      if (!bonus) continue;
      addToSum(bonus->Ability, bonus->Rate, bonus->GetTarget01(), bonus->GetTarget02());
      if (IsElementBonus(bonus->Ability) && !bonus->DefaultTarget02.empty())
        addToSum(bonus->Ability, bonus->Rate, bonus->DefaultTarget02, -1);
    }
  }
}

float RelicManager::GetRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01, int target02) {
  if (!IsInstance()) return 0;
  const auto& bonuses = Instance()->bonuses_;
  const auto found = bonuses.find(std::tie(relicAbilityType, target01, target02));
  return found == bonuses.end() ? 0 : found->second;
}

std::vector<CharacterAwakeAbilityData> RelicManager::GetRelicAbility(CharacterType characterType) {
  std::vector<CharacterAwakeAbilityData> abilities;
  if (!IsInstance()) return abilities;
  const std::string heroName = Name(characterType);
  for (const auto& [key, bonus] : Instance()->bonuses_) {
    const auto& [type, target01, target02] = key;
    if (IsSkillAbility(type) && target01 == heroName)
      abilities.push_back({.CharacterType = characterType, .Type = type, .Value01 = float(target02), .Value02 = bonus});
  }
  return abilities;
}

Signal<float>& RelicManager::OnRefreshRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01,
                                                   int target02) {
  return BonusSignals()[{relicAbilityType, target01, target02}];
}

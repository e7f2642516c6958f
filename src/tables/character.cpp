#include "tables/character.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/base/ranges.h"
#include "tables/language.h"

TABLE(Table_Character)

RANGES(CharacterData, {"AttackDelay", 0.05, 60})
RANGES(CharacterAwakeAbilityData, {"Value02", 0, 1000})  // of some, how many more fly

std::string CharacterData::Name() const { return Translate(fmt::format("Character_Name_{}", int(CharacterType))); }
std::string CharacterData::Desc() const { return Translate(fmt::format("Character_Desc_{}", int(CharacterType))); }
float CharacterData::DefaultRating(int infusionLv) const {
  return Rating * Table_Character::Instance()->GetInfusionAddPower(Tier, infusionLv);
}
float CharacterData::GetSupporting(int lv) const { return float(Support + 4 * (int(Tier) + 1) * (lv / 10)); }

void CharacterUpgradeData::Initialize() {
  Currency_Money = ReadAmount(CurrencyValue);
  Currency_Stone = ReadAmount(NeedStoneCount);
}

void Table_Character::Initialize() {
  Table::Initialize();
  const auto ignore = [](auto&) {};
  const auto tierOf = [](auto& row) { return row.Tier; };
  IndexRows(
      heroes_, CharacterData, [](auto& row) { return row.CharacterType; }, ignore);
  byTier_.clear();
  for (const auto& [type, hero] : heroes_)
    if (!hero->Hide) byTier_[hero->Tier].push_back(type);

  upgrades_.clear();
  lastUpgrades_.clear();
  caps_.clear();
  for (::CharacterUpgradeData& row : CharacterUpgradeData) {
    if (!upgrades_[row.Tier].TryAdd(row.Level, &row))
      DebugErrorLog(fmt::format("Table Character Error : CharacterUpgradeData {}_{}", Name(row.Tier), row.Level));
    int& last = lastUpgrades_[row.Tier];
    last = std::max(last, row.Level);
    int& cap = caps_[row.Tier][row.NeedAwakeLevel];
    cap = std::max(cap, row.Level);
    row.Initialize();
  }
  IndexRows(damages_, CharacterUpgradeDamageData, tierOf, ignore);

  awakenings_.clear();
  lastAwakenings_.clear();
  for (const ::CharacterAwakeData& row : CharacterAwakeData) {
    if (!awakenings_[row.Tier].TryAdd(row.Level, &row))
      DebugErrorLog(fmt::format("Table Character Error : CharacterAwakeData {}_{}", Name(row.Tier), row.Level));
    int& last = lastAwakenings_[row.Tier];
    last = std::max(last, row.Level + 1);
  }
  abilities_.clear();
  for (const ::CharacterAwakeAbilityData& row : CharacterAwakeAbilityData)
    if (!abilities_[row.CharacterType].TryAdd(row.Lv, &row))
      DebugErrorLog(
          fmt::format("Table Character Error : CharacterAwakeAbilityData {}_{}", Name(row.CharacterType), row.Lv));
  IndexRows(infusions_, CharacterInfusionData, tierOf, ignore);
}

std::vector<CharacterType> Table_Character::GetCharacterTypeList(AttributeType attributeType) const {
  std::vector<CharacterType> list;
  for (const auto& [type, hero] : heroes_)
    if (!hero->Hide && hero->Type == attributeType) list.push_back(type);
  return list;
}

std::vector<CharacterType> Table_Character::GetCharacterList(Tier heroTier) const {
  const auto* list = byTier_.Find(heroTier);
  return list ? *list : std::vector<CharacterType>();
}

const ::CharacterUpgradeData* Table_Character::GetCharacterUpgradeData(Tier heroTier, int lv) const {
  const int* last = lastUpgrades_.Find(heroTier);
  return last ? FindRow(upgrades_, heroTier, std::min(lv, *last)) : nullptr;
}

float Table_Character::GetCharacterUpgradeTotalDamageUp(Tier heroTier, int lv) const {
  const auto* row = FindRow(damages_, heroTier);
  return row ? 1 + row->DamageUp * float(lv - 1) / 100 : 1;
}

float Table_Character::GetInfusionAddPower(Tier heroTier, int infusionLv) const {
  const auto* row = GetCharacterInfusionData(heroTier);
  return row && infusionLv >= 1 ? 1 + row->DamageUp * float(infusionLv) / 100 : 1;
}

int Table_Character::GetInfusionAddLevel(Tier heroTier) const {
  const auto* row = GetCharacterInfusionData(heroTier);
  return row ? row->AddLevel : 0;
}

int Table_Character::GetInfusionAddLevel(Tier heroTier, int infusionLv) const {
  return infusionLv < 1 ? 0 : infusionLv * GetInfusionAddLevel(heroTier);
}

int Table_Character::GetAwakeNeedCardCount(Tier heroTier, int awakeLv) const {
  const auto* row = FindRow(awakenings_, heroTier, awakeLv);
  return row ? row->NeedCardCount : std::numeric_limits<int>::max();
}

int Table_Character::GetMaxAwakeLevel(Tier heroTier) const {
  const int* last = lastAwakenings_.Find(heroTier);
  return last ? *last : 0;
}

int Table_Character::GetMaxLevel(CharacterType, Tier heroTier, int awakeLv, int infusionLv) const {
  int cap = 0;
  if (const auto* caps = caps_.Find(heroTier)) {
    int step = -1;  // the highest that the hero has reached
    for (const auto& [awakening, level] : *caps)
      if (awakening <= awakeLv && awakening > step) step = awakening, cap = level;
    if (step < 0) return 0;
    awakeLv = step;
  }
  constexpr int firstInfused = 4;  // awakenings
  if (infusionLv >= 1 && awakeLv >= firstInfused) cap += GetInfusionAddLevel(heroTier, infusionLv);
  return cap;
}

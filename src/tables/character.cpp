/*
 * Indexes the hero tables by hero, tier and level, and calculates strength, costs and level limits
 * from them. Initialize must run before the lookups. The indexes point to the rows in the public
 * vectors, so these vectors must not be resized or reordered afterwards. A missing row doesn't
 * stop a calculation: factors become 1 and level bonuses 0.
 */
#include "tables/character.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/base/ranges.h"
#include "tables/language.h"

TABLE(Table_Character)

RANGES(CharacterData, {"AttackDelay", 0.05, 60})
// For some skills, Value02 is a number of additional projectiles. Without this limit, a typing error in the table could
// create so many projectiles that the game freezes.
RANGES(CharacterAwakeAbilityData, {"Value02", 0, 1000})

std::string CharacterData::Name() const { return Translate(fmt::format("Character_Name_{}", int(CharacterType))); }
std::string CharacterData::Desc() const { return Translate(fmt::format("Character_Desc_{}", int(CharacterType))); }
float CharacterData::DefaultRating(int infusionLv) const {
  return Rating * Table_Character::Instance()->GetInfusionAddPower(Tier, infusionLv);
}
// The integer division makes the bonus rise in steps. With Support 10, a tier whose value is 2 and
// level 25, the result is 10 + 4 * 3 * 2 = 34.
float CharacterData::GetSupporting(int lv) const { return float(Support + 4 * (int(Tier) + 1) * (lv / 10)); }

void CharacterUpgradeData::Initialize() {
  Currency_Money = ParseAmount(CurrencyValue);
  Currency_Stone = ParseAmount(NeedStoneCount);
}

void Table_Character::Initialize() {
  Table::Initialize();
  const auto ignoreRepeated = [](auto&) {};
  const auto getTier = [](auto& row) { return row.Tier; };
  IndexRows(
      heroes_, CharacterData, [](auto& row) { return row.CharacterType; }, ignoreRepeated);
  // Without this, a second call would append the visible heroes to their tiers again.
  heroesByTier_.clear();
  for (const auto& [type, hero] : heroes_)
    if (!hero->Hide) heroesByTier_[hero->Tier].push_back(type);

  upgrades_.clear();
  lastUpgradeLevels_.clear();
  maxLevels_.clear();
  for (::CharacterUpgradeData& row : CharacterUpgradeData) {
    if (!upgrades_[row.Tier].TryAdd(row.Level, &row))
      DebugErrorLog(fmt::format("Table Character Error : CharacterUpgradeData {}_{}", Name(row.Tier), row.Level));
    int& lastLevel = lastUpgradeLevels_[row.Tier];
    lastLevel = std::max(lastLevel, row.Level);
    // Stores the highest level among the rows with the same required awakening level. If levels 1
    // to 20 need awakening 0 and levels 21 to 40 need awakening 1, the entries are 20 and 40.
    // GetMaxLevel chooses between them.
    int& maxLevel = maxLevels_[row.Tier][row.NeedAwakeLevel];
    maxLevel = std::max(maxLevel, row.Level);
    row.Initialize();
  }
  IndexRows(damageUpgrades_, CharacterUpgradeDamageData, getTier, ignoreRepeated);

  awakenings_.clear();
  maxAwakeLevels_.clear();
  for (const ::CharacterAwakeData& row : CharacterAwakeData) {
    if (!awakenings_[row.Tier].TryAdd(row.Level, &row))
      DebugErrorLog(fmt::format("Table Character Error : CharacterAwakeData {}_{}", Name(row.Tier), row.Level));
    int& maxAwakeLevel = maxAwakeLevels_[row.Tier];
    // A row holds the level before the step, so the step from level 4 leads to level 5.
    maxAwakeLevel = std::max(maxAwakeLevel, row.Level + 1);
  }
  awakeAbilities_.clear();
  for (const ::CharacterAwakeAbilityData& row : CharacterAwakeAbilityData)
    if (!awakeAbilities_[row.CharacterType].TryAdd(row.Lv, &row))
      DebugErrorLog(
          fmt::format("Table Character Error : CharacterAwakeAbilityData {}_{}", Name(row.CharacterType), row.Lv));
  IndexRows(infusions_, CharacterInfusionData, getTier, ignoreRepeated);
}

std::vector<CharacterType> Table_Character::GetCharacterTypeList(AttributeType attributeType) const {
  std::vector<CharacterType> visibleHeroes;
  // The index also contains hidden heroes, so they must be filtered here.
  for (const auto& [type, hero] : heroes_)
    if (!hero->Hide && hero->Type == attributeType) visibleHeroes.push_back(type);
  return visibleHeroes;
}

std::vector<CharacterType> Table_Character::GetCharacterList(Tier heroTier) const {
  const auto* list = heroesByTier_.Find(heroTier);
  return list ? *list : std::vector<CharacterType>();
}

const ::CharacterUpgradeData* Table_Character::GetCharacterUpgradeData(Tier heroTier, int lv) const {
  const int* lastLevel = lastUpgradeLevels_.Find(heroTier);
  // Only the upper end is limited. A level below the first row still finds no row.
  return lastLevel ? FindRow(upgrades_, heroTier, std::min(lv, *lastLevel)) : nullptr;
}

float Table_Character::GetCharacterUpgradeTotalDamageUp(Tier heroTier, int lv) const {
  const auto* row = FindRow(damageUpgrades_, heroTier);
  // Level 1 has no bonus, so the factor counts from there: 5 percent at level 11 gives 1 + 5 * 10
  // / 100 = 1.5.
  return row ? 1 + row->DamageUp * float(lv - 1) / 100 : 1;
}

float Table_Character::GetInfusionAddPower(Tier heroTier, int infusionLv) const {
  const auto* row = GetCharacterInfusionData(heroTier);
  // Here the first infusion already counts, unlike the first level above: 20 percent at infusion 3
  // gives 1.6.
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
  // Callers should compare with this value but not add to it, because the largest int would
  // overflow.
  return row ? row->NeedCardCount : std::numeric_limits<int>::max();
}

int Table_Character::GetMaxAwakeLevel(Tier heroTier) const {
  const int* maxLevel = maxAwakeLevels_.Find(heroTier);
  // With 0, IsCharacterMaxAwakeLevel is true for a tier without awakening rows.
  return maxLevel ? *maxLevel : 0;
}

int Table_Character::GetMaxLevel(CharacterType, Tier heroTier, int awakeLv, int infusionLv) const {
  int maxLevel = 0, reachedAwakeLevel = awakeLv;
  if (const auto* maxLevelsByAwakeLevel = maxLevels_.Find(heroTier)) {
    // This is below every valid awakening level, so an entry that requires level 0 can be chosen.
    // It also shows after the loop whether an entry was found.
    reachedAwakeLevel = -1;
    // Finds the entry with the highest requirement that the hero meets. With entries 0: 20, 2: 40
    // and 4: 60, awakening level 3 gives a maximum of 40.
    for (const auto& [requiredAwakeLevel, maxLevelOfRow] : *maxLevelsByAwakeLevel) {
      const bool hasRequiredAwakeLevel = awakeLv >= requiredAwakeLevel;
      if (!hasRequiredAwakeLevel || requiredAwakeLevel <= reachedAwakeLevel) continue;
      reachedAwakeLevel = requiredAwakeLevel;
      maxLevel = maxLevelOfRow;
    }
    if (reachedAwakeLevel < 0) return 0;
  }
  constexpr int firstAwakeLevelWithInfusion = 4;
  // This tests the requirement of the chosen entry, not the hero's own awakening level. If the
  // highest requirement of a tier is 3, a hero at awakening 5 gets no infusion bonus.
  const bool hasInfusionBonus = infusionLv >= 1 && reachedAwakeLevel >= firstAwakeLevelWithInfusion;
  if (hasInfusionBonus) maxLevel += GetInfusionAddLevel(heroTier, infusionLv);
  return maxLevel;
}

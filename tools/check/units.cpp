#include <algorithm>
#include <cstdlib>
#include <vector>

#include "tools/check/tables.h"

namespace {
struct Unit {
  std::string_view name;
  double least, most;  // of a number that isn't 0
};
constexpr Unit percent{"percent", 1, 1e9}, moment{"seconds, a minute at most", 0.01, 60},
    span{"seconds, from a minute to a year", 60, 366 * 86400};

// Abilities that are no percents, or very small ones.
const std::vector<std::string_view> kOtherAbilities{"Skill_CoolTime", "Skill_Duration", "Skill_Range",
                                                    "Skill_Boom",     "Dot_Duration",   "IG_Wall_Regeneration"};

// What designers mistake. Numbers of skills are judged by what reads them (skills.cpp).
const struct {
  std::string_view table, list;  // "": the table itself is the row
  std::vector<std::string_view> columns;
  Unit unit;
  std::vector<std::string_view> but = {};  // rows with a name that begins so have a unit of their own
} kUnits[] = {
    {"Table_Skill", "SkillData", {"CoolTime"}, moment},
    {"Table_Skill", "PassiveSkillData", {"Lv01", "Lv02", "Lv03", "Lv04"}, percent, {"Passive_HPRegenerationUp"}},
    {"Table_Character", "CharacterData", {"AttackDelay"}, moment},
    {"Table_Character", "CharacterData", {"Support"}, percent},
    {"Table_Character", "CharacterUpgradeDamageData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterInfusionData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterAwakeAbilityData", {"Value02"}, percent, kOtherAbilities},
    {"Table_Monster", "MonsterData", {"AttackDelay"}, moment},
    {"Table_Monster", "MonsterData", {"Defense"}, percent},
    {"Table_Relic", "RelicInfo", {"Rate"}, percent, kOtherAbilities},
    {"Table_Talent", "TalentData", {"DamageValue", "HPValue", "FoodValue"}, percent},
    {"Table_Dungeon", "DungeonData_Tower", {"ResistValue1", "ResistValue2", "ResistValue3", "ResistValue4"}, percent},
    {"Table_Shop", "ShopPackageData", {"Period", "Cooltime"}, span},
    {"Table_Shop", "ShopPriceData", {"Discount"}, percent},
    {"GameConfigManager", "", {"DefaultOrderTime", "DefaultCookTime", "DefaultEatTime"}, moment},
    {"GameConfigManager", "", {"DefaultCriticalChance", "DefaultCriticalDamage"}, percent},
};

void CheckRow(const DataNode& row, std::string_view column, const Unit& unit,
              const std::vector<std::string_view>& but) {
  const DataNode* number = row.Find(column);
  if (!number || number->kind != DataNode::Kind::Number) return;
  for (const DataNode& member : row)
    if (std::ranges::any_of(but, [&](std::string_view name) { return member.text.starts_with(name); })) return;
  const double value = std::atof(std::string(number->text).c_str());
  if (value > 0 && (value < unit.least || value > unit.most))
    number->Complain(fmt::format("{} is {}, but it is given in {}", column, number->text, unit.name));
}
}  // namespace

void TableCheck::Units() {
  for (const auto& [table, list, columns, unit, but] : kUnits)
    for (const std::string_view column : columns) {
      if (list.empty()) {
        if (const auto& file = files_[std::string(table)]; file && file->Root())
          CheckRow(*file->Root(), column, unit, but);
      } else if (const DataNode* rows = List(table, list)) {
        for (const DataNode& row : *rows) CheckRow(row, column, unit, but);
      }
    }
}

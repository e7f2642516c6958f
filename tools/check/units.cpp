#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "tables/table.h"
#include "tools/check/tables.h"

namespace {
struct Unit {
  std::string_view name;
  double min, max;  // the allowed range of a number, unless it is 0
};
constexpr Unit percent{"percent", 1, 1e9}, shortTime{"seconds, a minute at most", 0.01, 60},
    longTime{"seconds, from a minute to a year", 60, 366 * 86400};

// Abilities whose values aren't percentages, or are very small percentages.
const std::vector<std::string_view> abilitiesWithOtherUnits{"Skill_CoolTime", "Skill_Duration", "Skill_Range",
                                                            "Skill_Boom",     "Dot_Duration",   "IG_Wall_Regeneration"};

// The units of columns that designers often confuse. skills.cpp checks the values of skills, because their templates
// decide about the unit.
const struct {
  std::string_view table, list;
  std::vector<std::string_view> columns;
  Unit unit;
  // Rows are skipped if they contain a text with one of these prefixes, because they have another unit.
  std::vector<std::string_view> exceptions = {};
} columnUnits[] = {
    {"Table_Skill", "SkillData", {"CoolTime"}, shortTime},
    {"Table_Skill", "PassiveSkillData", {"Lv01", "Lv02", "Lv03", "Lv04"}, percent, {"Passive_HPRegenerationUp"}},
    {"Table_Character", "CharacterData", {"AttackDelay"}, shortTime},
    {"Table_Character", "CharacterData", {"Damage"}, {"health, from 1 to 200 a blow", 1, 200}},
    {"Table_Character", "CharacterData", {"Support"}, percent},
    {"Table_Character", "CharacterUpgradeDamageData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterInfusionData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterAwakeAbilityData", {"Value02"}, percent, abilitiesWithOtherUnits},
    {"Table_Monster", "MonsterData", {"AttackDelay"}, shortTime},
    {"Table_Monster", "MonsterData", {"Defense"}, percent},
    {"Table_Relic", "RelicInfo", {"Rate"}, percent, abilitiesWithOtherUnits},
    {"Table_Relic", "RelicInfo", {"DefaultRate"}, {"percent a level, 20 at most", 0.001, 20}},
    {"Table_Talent", "TalentData", {"DamageValue", "HPValue", "FoodValue"}, percent},
    {"Table_Dungeon", "DungeonData_Tower", {"ResistValue1", "ResistValue2", "ResistValue3", "ResistValue4"}, percent},
    {"Table_Shop", "ShopPackageData", {"Period", "Cooltime"}, longTime},
    {"Table_Shop", "ShopPriceData", {"Discount"}, {"percent of what it gives, up to 99", 1, 99}},
};

void CheckRow(const DataNode& row, std::string_view column, const Unit& unit,
              const std::vector<std::string_view>& exceptions) {
  const DataNode* number = row.Find(column);
  if (!number || number->kind != DataNode::Kind::Number) return;
  for (const DataNode& member : row)
    if (std::ranges::any_of(exceptions, [&](std::string_view name) { return member.text.starts_with(name); })) return;
  const double value = std::atof(std::string(number->text).c_str());
  if (value > 0 && (value < unit.min || value > unit.max))
    number->ReportError(fmt::format("{} is {}, but it is given in {}", column, number->text, unit.name));
}

double NumberIn(const DataNode& value) {  // 0 if the value is no number
  if (value.kind == DataNode::Kind::Number) return std::atof(std::string(value.text).c_str());
  return value.IsText() && IsAmount(value.text) ? ParseAmount(std::string(value.text)).ToDouble() : 0;
}

// Reports numbers that are far larger than all others in their column, because they are probably typing errors. Values
// that grow with the level aren't reported, because another row has a similar value.
void CheckProportions(const DataNode& rows) {
  constexpr double maxFactor = 1000, minLargeNumber = 1000;
  struct Column {
    double max = 0, next = 0;
    const DataNode* largest = nullptr;
    const DataNode* negativeValue = nullptr;  // the last value below 0
    int count = 0, negativeCount = 0;
  };
  std::map<std::string_view, Column> columns;
  for (const DataNode& row : rows)
    for (const DataNode& value : row) {
      const double number = std::abs(NumberIn(value));
      if (value.kind != DataNode::Kind::Number && number == 0) continue;
      Column& column = columns[value.key];
      if (value.text.starts_with('-')) column.negativeValue = &value, ++column.negativeCount;
      ++column.count;
      if (number <= column.max)
        column.next = std::max(column.next, number);
      else
        column.next = std::exchange(column.max, number), column.largest = &value;
    }
  for (const auto& [name, column] : columns) {
    if (column.count > 2 && column.negativeCount == 1)
      column.negativeValue->ReportError(
          fmt::format("{} is {}, but all others are 0 or more", name, column.negativeValue->text));
    if (column.count > 2 && column.max > minLargeNumber && column.max > column.next * maxFactor)
      column.largest->ReportError(
          fmt::format("{} is {}, but the others are {} or less", name, column.largest->text, column.next));
  }
}
}  // namespace

void TableCheck::CheckUnits() {
  for (const auto& [name, file] : files_)
    if (file && file->Root())
      for (const DataNode& list : *file->Root()) CheckProportions(list);
  for (const auto& [table, list, columns, unit, exceptions] : columnUnits)
    if (const DataNode* rows = FindList(table, list))
      for (const DataNode& row : *rows)
        for (const std::string_view column : columns) CheckRow(row, column, unit, exceptions);
}

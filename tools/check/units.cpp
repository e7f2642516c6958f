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
  double least, most;  // of a number that isn't 0
};
constexpr Unit percent{"percent", 1, 1e9}, moment{"seconds, a minute at most", 0.01, 60},
    span{"seconds, from a minute to a year", 60, 366 * 86400};

// Abilities that are no percents, or very small ones.
const std::vector<std::string_view> kOtherAbilities{"Skill_CoolTime", "Skill_Duration", "Skill_Range",
                                                    "Skill_Boom",     "Dot_Duration",   "IG_Wall_Regeneration"};

// What designers mistake. Numbers of skills are judged by what reads them (skills.cpp).
const struct {
  std::string_view table, list;
  std::vector<std::string_view> columns;
  Unit unit;
  std::vector<std::string_view> but = {};  // rows with a name that begins so have a unit of their own
} kUnits[] = {
    {"Table_Skill", "SkillData", {"CoolTime"}, moment},
    {"Table_Skill", "PassiveSkillData", {"Lv01", "Lv02", "Lv03", "Lv04"}, percent, {"Passive_HPRegenerationUp"}},
    {"Table_Character", "CharacterData", {"AttackDelay"}, moment},
    {"Table_Character", "CharacterData", {"Damage"}, {"health, from 1 to 200 a blow", 1, 200}},
    {"Table_Character", "CharacterData", {"Support"}, percent},
    {"Table_Character", "CharacterUpgradeDamageData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterInfusionData", {"DamageUp"}, percent},
    {"Table_Character", "CharacterAwakeAbilityData", {"Value02"}, percent, kOtherAbilities},
    {"Table_Monster", "MonsterData", {"AttackDelay"}, moment},
    {"Table_Monster", "MonsterData", {"Defense"}, percent},
    {"Table_Relic", "RelicInfo", {"Rate"}, percent, kOtherAbilities},
    {"Table_Relic", "RelicInfo", {"DefaultRate"}, {"percent a level, 20 at most", 0.001, 20}},
    {"Table_Talent", "TalentData", {"DamageValue", "HPValue", "FoodValue"}, percent},
    {"Table_Dungeon", "DungeonData_Tower", {"ResistValue1", "ResistValue2", "ResistValue3", "ResistValue4"}, percent},
    {"Table_Shop", "ShopPackageData", {"Period", "Cooltime"}, span},
    {"Table_Shop", "ShopPriceData", {"Discount"}, {"percent of what it gives, up to 99", 1, 99}},
};

void CheckRow(const DataNode& row, std::string_view column, const Unit& unit,
              const std::vector<std::string_view>& but) {
  const DataNode* number = row.Find(column);
  if (!number || number->kind != DataNode::Kind::Number) return;
  for (const DataNode& member : row)
    if (std::ranges::any_of(but, [&](std::string_view name) { return member.text.starts_with(name); })) return;
  const double value = std::atof(std::string(number->text).c_str());
  if (value > 0 && (value < unit.least || value > unit.most))
    number->ReportError(fmt::format("{} is {}, but it is given in {}", column, number->text, unit.name));
}

double NumberIn(const DataNode& value) {  // 0 where there is none
  if (value.kind == DataNode::Kind::Number) return std::atof(std::string(value.text).c_str());
  return value.IsText() && IsAmount(value.text) ? ReadAmount(std::string(value.text)).ToDouble() : 0;
}

// A number far beyond all others of its column is a slip of the finger: what grows does so from row to row.
void CheckProportions(const DataNode& rows) {
  constexpr double far = 1000, large = 1000;
  struct Column {
    double most = 0, next = 0;
    const DataNode* largest = nullptr;
    const DataNode* below = nullptr;  // 0
    int count = 0, countBelow = 0;
  };
  std::map<std::string_view, Column> columns;
  for (const DataNode& row : rows)
    for (const DataNode& value : row) {
      const double number = std::abs(NumberIn(value));
      if (value.kind != DataNode::Kind::Number && number == 0) continue;
      Column& column = columns[value.key];
      if (value.text.starts_with('-')) column.below = &value, ++column.countBelow;
      ++column.count;
      if (number <= column.most)
        column.next = std::max(column.next, number);
      else
        column.next = std::exchange(column.most, number), column.largest = &value;
    }
  for (const auto& [name, column] : columns) {
    if (column.count > 2 && column.countBelow == 1)
      column.below->ReportError(fmt::format("{} is {}, while no other is below 0", name, column.below->text));
    if (column.count > 2 && column.most > large && column.most > column.next * far)
      column.largest->ReportError(
          fmt::format("{} is {}, while the others go up to {}", name, column.largest->text, column.next));
  }
}
}  // namespace

void TableCheck::Units() {
  for (const auto& [name, file] : files_)
    if (file && file->Root())
      for (const DataNode& list : *file->Root()) CheckProportions(list);
  for (const auto& [table, list, columns, unit, but] : kUnits)
    if (const DataNode* rows = List(table, list))
      for (const DataNode& row : *rows)
        for (const std::string_view column : columns) CheckRow(row, column, unit, but);
}

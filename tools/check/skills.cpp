/*
 * Compares the rows of the skill table with the skill templates that read them. CheckSkills
 * creates the templates of a row in a hidden world, and ForEachColumnSetting searches the settings
 * of their skill functions for column numbers. The strongest use found for a column is kept in a
 * ColumnReader. Afterwards the ten values of the row are checked against these readers, for values
 * that are unread, missing or in the wrong unit.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <functional>

#include "battle/skills/skill_part.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "tables/skill.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/tables.h"

namespace {
// Calls `found` for each setting that names a table column. The names of these settings end with "Column".
void ForEachColumnSetting(const DataType& type, void* settings,
                          const std::function<void(std::string_view, int)>& found) {
  // The condition also tests the kind, so the loop ends at once for anything but a list. Elements
  // are searched recursively, as are nested fields below.
  for (size_t i = 0; type.kind == DataType::Kind::List && i < type.count(settings); ++i)
    ForEachColumnSetting(type.element(), type.at(settings, i), found);
  for (const DataType::Field& field : type.fields) {
    // The settings are only known by their address, so a field is found by its offset. A field
    // whose name ends with "Column" is read as an int and must be declared as one.
    void* value = static_cast<char*>(settings) + field.offset;
    if (!field.name.ends_with("Column"))
      ForEachColumnSetting(field.type(), value, found);
    else if (const int column = *static_cast<int*>(value); column > 0)
      found(field.name, column);
  }
}

// How a template uses a column of the table.
struct ColumnReader {
  // Stays Unread with an empty setting until a template reads the column. An empty name matches
  // none of the units below, so unread columns get no report about units.
  TableColumnUse use = TableColumnUse::Unread;
  std::string setting;
  bool IsSeconds() const {
    // The first letter is left out so that both "timeColumn" and a longer name such as
    // "waitTimeColumn" match.
    return setting.ends_with("imeColumn") || setting.ends_with("ntervalColumn") || setting.ends_with("urationColumn") ||
           setting == "startWaitColumn" || setting == "delayPerProjectileColumn";
  }
  bool IsPercent() const {
    return setting == "damageColumn" || setting == "debuffStrengthColumn" || setting == "instantDeathHPRatioColumn" ||
           setting == "penetrationDamageLossColumn";
  }
  // A value below this minimum was probably written as a ratio instead of a percentage.
  float MinPercent() const { return setting == "damageColumn" ? 10 : 1; }
};
}  // namespace

// Checks that a row has all values that the skill's template reads, and no others.
void TableCheck::CheckSkills(bool onlyUnread) {
  World world;
  Object& hidden = world.Root().AddChild("Skills");
  hidden.SetActive(false);
  const std::vector<std::string> templates = FindAssetNames("templates/skills");
  int index = 0;
  for (const SkillData& skill : Table_Skill::Instance()->SkillData) {
    const int row = index++;
    const std::string name = GetSkillTemplateName(skill.CharacterType, skill.Step);
    // A binary search needs sorted names, so this relies on the order in which FindAssetNames
    // returns them.
    if (!std::ranges::binary_search(templates, name)) continue;  // CheckTemplates reports it
    // Eleven entries, so that columns 1 to 10 can be used as the index directly. Entry 0 stays
    // unused.
    std::array<ColumnReader, 11> readers;
    // The skill and its upgrade read the same row, so their uses are merged before the values are
    // judged. The upgrade is optional.
    for (const std::string& templateName : {name, name + "_Upgrade"}) {
      if (!std::ranges::binary_search(templates, templateName)) continue;
      const ErrorLocation location(GetAssetPath("templates/skills/" + templateName), 1);
      for (SkillFunction* function :
           CreateObject("templates/skills/" + templateName, hidden).GetAllInTree<SkillFunction>(includeHidden))
        ForEachColumnSetting(function->Type().getSettingsType(), function->Type().getSettingsAddress(*function),
                             [&](std::string_view setting, int column) {
                               // Must return before the array is accessed, which has no entry for
                               // such a column.
                               if (column > 10)
                                 return ReportError("Table_Skill", "SkillData", row, "{}: {} is column {} of ten",
                                                    templateName, setting, column);
                               ColumnReader& reader = readers[size_t(column)];
                               // Relies on the order of TableColumnUse, in which a stronger use
                               // has a higher value. If one function needs a column and another
                               // uses it less strongly, the need wins. Between equal uses the
                               // first one stays, and its setting decides the unit.
                               if (const TableColumnUse use = function->GetUseOfTableColumn(setting); use > reader.use)
                                 reader = {use, std::string(setting)};
                             });
    }
    for (int column = 1; column <= 10; ++column) {
      const ColumnReader& reader = readers[size_t(column)];
      const float value = skill.GetValue(column);
      const auto reportError = [&](std::string_view error) {
        ReportError("Table_Skill", "SkillData", row, "{}: Value{:02} {}", name, column, error);
      };
      // A value of 0 counts as not set, here and in the check for missing values.
      if (value != 0 && reader.use == TableColumnUse::Unread) reportError("is read by nothing in the skill's template");
      if (onlyUnread) continue;
      if (value == 0 && reader.use == TableColumnUse::Needed)
        reportError(fmt::format("is missing, which the template reads as its {}", reader.setting));
      if (reader.IsSeconds() && value > 30) reportError(fmt::format("is {}, but it is given in seconds", value));
      // A damage of 1.5 is reported because its minimum is 10, while the other percentages accept
      // 1.5 and are reported below 1, such as 0.3.
      if (reader.IsPercent() && value > 0 && value < reader.MinPercent())
        reportError(fmt::format("is {}, but it is given in percent", value));
    }
  }
}

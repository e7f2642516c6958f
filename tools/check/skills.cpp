#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <functional>

#include "battle/skills/function.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "tables/skill.h"
#include "tools/check/tables.h"

namespace {
// The settings of a part that name a column: "...Index".
void EachColumn(const DataType& type, void* settings, const std::function<void(std::string_view, int)>& found) {
  for (size_t i = 0; type.kind == DataType::Kind::List && i < type.count(settings); ++i)
    EachColumn(type.element(), type.at(settings, i), found);
  for (const DataType::Field& field : type.fields) {
    void* value = static_cast<char*>(settings) + field.offset;
    if (!field.name.ends_with("Index"))
      EachColumn(field.type(), value, found);
    else if (const int column = *static_cast<int*>(value); column > 0)
      found(field.name, column);
  }
}

// What a template makes of a column.
struct Reader {
  ColumnUse use = ColumnUse::Unread;
  std::string setting;
  bool IsSeconds() const {
    return setting.ends_with("imeIndex") || setting.ends_with("ntervalIndex") || setting == "durationIndex" ||
           setting == "startWaitIndex";
  }
  bool IsPercent() const {
    return setting == "damageIndex" || setting == "debuffValueIndex" || setting == "instantDeathHPRatioIndex" ||
           setting == "penetrationDamageReduceIndex";
  }
  // Below it, it is a share: even the weakest hit does a tenth, while 4.8 times is no rare blow.
  float LeastPercent() const { return setting == "damageIndex" ? 10 : 1; }
};
}  // namespace

// A row has the numbers that the skill's template reads, and no others.
void TableCheck::Skills(bool onlyUnread) {
  World world;
  Object& hidden = world.Root().AddChild("Skills");
  hidden.SetActive(false);
  const std::vector<std::string> templates = AssetNames("templates/skills");
  int index = 0;
  for (const SkillData& skill : Table_Skill::Instance()->SkillData) {
    const int row = index++;
    const std::string name = SkillName(skill.CharacterType, skill.Step);
    if (!std::ranges::binary_search(templates, name)) continue;  // reported with the templates
    std::array<Reader, 11> readers;
    for (const std::string& look : {name, name + "_Upgrade"}) {
      if (!std::ranges::binary_search(templates, look)) continue;
      for (SkillFunction* part : Make("templates/skills/" + look, hidden).All<SkillFunction>(true))
        EachColumn(part->Type().data(), part->Type().settings(*part), [&](std::string_view setting, int column) {
          if (column > 10)
            return Complain("Table_Skill", "SkillData", row, "{}: {} is column {} of ten", look, setting, column);
          Reader& reader = readers[size_t(column)];
          if (const ColumnUse use = part->UseOf(setting); use > reader.use) reader = {use, std::string(setting)};
        });
    }
    for (int column = 1; column <= 10; ++column) {
      const Reader& reader = readers[size_t(column)];
      const float value = skill.GetValue(column);
      const auto complain = [&](std::string_view fault) {
        Complain("Table_Skill", "SkillData", row, "{}: Value{:02} {}", name, column, fault);
      };
      if (value != 0 && reader.use == ColumnUse::Unread) complain("is read by nothing in the skill's template");
      if (onlyUnread) continue;
      if (value == 0 && reader.use == ColumnUse::Needed)
        complain(fmt::format("is missing, which the template reads as its {}", reader.setting));
      if (reader.IsSeconds() && value > 30) complain(fmt::format("is {}, but it is given in seconds", value));
      if (reader.IsPercent() && value > 0 && value < reader.LeastPercent())
        complain(fmt::format("is {}, but it is given in percent", value));
    }
  }
}

// What players wear around their picture and their name.
#include <fmt/format.h>

#include "foundation/values/money.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "tools/check/tables.h"

namespace {
// Why nobody can meet its condition, or "". A pass that the game doesn't sell comes by mail.
std::string WhyUnmet(const TableProfileDecorateData& look) {
  using enum ProfileConditionType;
  // A look without a condition, or one that comes with a pass, has no goal that could be out of
  // reach, so "Condition02" isn't read for it.
  if (look.Condition01 == None || look.Condition01 == Pass) return "";
  if (look.Condition01 == Hero)
    return Parse<Tier>(look.Condition02) ? "" : fmt::format("there are no heroes of the tier \"{}\"", look.Condition02);
  BigInteger goal;
  // The order matters: TryParse fills in the goal, and only then can it be compared with 1. A goal
  // of 0 is refused like a text that is no number.
  if (!IsAmount(look.Condition02) || !Function::MoneyFormatter::TryParse(look.Condition02, goal) || goal < 1)
    return fmt::format("\"Condition02\" should say how many, not \"{}\"", look.Condition02);
  const int floors = Table_Dungeon::Instance()->DungeonTowerMaxLevel;
  // Only the tower has an upper limit here. With 100 floors, a goal of 100 passes and 101 is
  // reported.
  return look.Condition01 == InfinityTower && goal > floors ? fmt::format("the tower has {} floors", floors) : "";
}
}  // namespace

void TableCheck::Looks() {
  const Table_Profile& profile = *Table_Profile::Instance();
  // The pairs hold pointers, because the elements of an initializer list are copies and the rows
  // would be copied with them.
  for (const auto& [list, rows] : {std::pair{"Frame", &profile.Frame}, std::pair{"Name", &profile.Name}})
    EachRow("Table_Profile", list, *rows, [list = list](const TableProfileDecorateData& look, const auto& say) {
      const std::string numbered = fmt::format("{}_{}", list, look.Index);
      // In the list "Frame", a look with the Index 3 must be called "Frame_3". "Frame_Default"
      // passes with any Index.
      if (look.ProfileID != numbered && look.ProfileID != fmt::format("{}_Default", list))
        say(fmt::format("\"Index\" should be the number in {}: with {}, mails would give {}", look.ProfileID,
                        look.Index, numbered));
      if (const std::string reason = WhyUnmet(look); !reason.empty())
        say(fmt::format("nobody can get {}: {}", look.ProfileID, reason));
      const std::string text = "Desc_" + look.ProfileID;
      const bool isFilled =
          look.Condition01 != ProfileConditionType::None && look.Condition01 != ProfileConditionType::Pass;
      // The doubled braces in the message are how fmt prints a plain "{0}".
      if (!isFilled && Translate(text).find("{0}") != std::string::npos)
        say(
            fmt::format("players would read the {{0}} of {}, as only a condition with a number or a tier fills it in: "
                        "write another text",
                        text));
    });
}

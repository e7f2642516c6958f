// Checks the frames and name effects in players' profiles.
#include <fmt/format.h>

#include "foundation/values/money.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "tools/check/tables.h"

namespace {
// Returns the reason why no player can get this cosmetic, or "". Passes that the game doesn't sell are accepted,
// because mails may contain them.
std::string WhyUnreachable(const TableProfileDecorateData& cosmetic) {
  using enum ProfileConditionType;
  // These two have no goal to read, so "Condition02" isn't looked at.
  if (cosmetic.Condition01 == None || cosmetic.Condition01 == Pass) return "";
  // For heroes, "Condition02" is the name of a tier and not a number, so this must come before the
  // number check.
  if (cosmetic.Condition01 == Hero)
    return Parse<Tier>(cosmetic.Condition02)
               ? ""
               : fmt::format("there are no heroes of the tier \"{}\"", cosmetic.Condition02);
  BigInteger goal;
  // The order matters: `goal` is compared only after TryParse has filled it. An amount of 0 is
  // refused as well.
  if (!IsAmount(cosmetic.Condition02) || !Function::MoneyFormatter::TryParse(cosmetic.Condition02, goal) || goal < 1)
    return fmt::format("\"Condition02\" should say how many, not \"{}\"", cosmetic.Condition02);
  const int floors = Table_Dungeon::Instance()->DungeonTowerMaxLevel;
  // With 100 floors, a goal of 100 can be reached and 101 is reported. Goals of other conditions
  // have no upper limit here.
  return cosmetic.Condition01 == InfinityTower && goal > floors ? fmt::format("the tower has {} floors", floors) : "";
}
}  // namespace

void TableCheck::CheckCosmetics() {
  const Table_Profile& profile = *Table_Profile::Instance();
  for (const auto& [list, rows] : {std::pair{"Frame", &profile.Frame}, std::pair{"Name", &profile.Name}})
    ForEachRow(
        "Table_Profile", list, *rows, [list = list](const TableProfileDecorateData& cosmetic, const auto& reportError) {
          // In the list "Frame", a row with the Index 3 must have the ProfileID "Frame_3".
          // "Frame_Default" is accepted with any Index.
          const std::string expectedId = fmt::format("{}_{}", list, cosmetic.Index);
          if (cosmetic.ProfileID != expectedId && cosmetic.ProfileID != fmt::format("{}_Default", list))
            reportError(fmt::format("\"Index\" should be the number in {}: with {}, mails would give {}",
                                    cosmetic.ProfileID, cosmetic.Index, expectedId));
          if (const std::string reason = WhyUnreachable(cosmetic); !reason.empty())
            reportError(fmt::format("nobody can get {}: {}", cosmetic.ProfileID, reason));
          const std::string text = "Desc_" + cosmetic.ProfileID;
          // True for Hero too, where the tier takes the place of the number.
          const bool hasPlaceholder =
              cosmetic.Condition01 != ProfileConditionType::None && cosmetic.Condition01 != ProfileConditionType::Pass;
          // Looks at the translated text, so the result is that of the language in use during the
          // check.
          if (!hasPlaceholder && Translate(text).find("{0}") != std::string::npos)
            reportError(
                fmt::format("players would read the {{0}} of {}, because only a condition with a number or a tier "
                            "replaces it: write another text",
                            text));
        });
}

/*
 * Checks that relics are complete, useful and not too strong. CheckRelics goes through the rows of
 * relics first: IDs and tiers, then whether each ability has an amount and a fitting target, then
 * whether evolving ever makes the relic weaker. After that it looks at all relics together, since
 * some bonuses must stay below 100 percent in total, and at last at the experience of the levels.
 * The helpers return a reason or a level, and CheckRelics turns it into a report.
 */
#include <algorithm>
#include <functional>
#include <map>
#include <numeric>

#include "foundation/values/lists.h"
#include "tables/relic.h"
#include "tables/skill.h"
#include "tools/check/abilities.h"
#include "tools/check/tables.h"

namespace {
// Returns a level at which the relic would become weaker by evolving, or 0. A relic keeps its experience when it
// evolves, and its new level depends on that.
int FindLevelWeakerAfterEvolving(const TableRelicItemData& relic) {
  const Table_Relic& relics = *Table_Relic::Instance();
  const TableRelicItemData* next = relic.GetNextTierData();
  // The rates can only be compared if both tiers improve the same thing.
  if (!next || next->DefaultAbility != relic.DefaultAbility) return 0;
  for (int level = 1; level <= relics.GetRelicMaxLevel(relic.Tier()); ++level) {
    // The experience at which the previous level ends is the least that a relic of this level has,
    // so this is the worst moment to evolve. Where there is no such row, it counts as 0.
    const TableRelicUpgradeData* previousLevel = relics.GetRelicUpgradeData(relic.Tier(), level - 1);
    float remainingExp;
    const int levelAfterEvolving =
        relics.GetRelicLevel(next->Tier(), 1, previousLevel ? previousLevel->Exp : 0, remainingExp);
    // With a rate of 2 at level 10 the relic gives 20. If the next tier has a rate of 3 and starts
    // at level 6, it gives only 18, and 10 is returned.
    if (next->DefaultRate * float(levelAfterEvolving) < relic.DefaultRate * float(level)) return level;
  }
  return 0;
}

// Returns what kind of target the ability needs, or "" if the given target is correct.
std::string_view GetMissingTargetKind(UpgradeAbilityType ability, const std::string& target) {
  if (ImprovesOnlyCertainElements(ability)) return Parse<AttributeType>(target) ? "" : "an element";
  if (ability == UpgradeAbilityType::OG_FoodPrice_Grade) return Parse<Tier>(target) ? "" : "a tier";
  // All other abilities apply to everything, so a target would be misleading and must be empty.
  if (ability != UpgradeAbilityType::IG_Star_Dmg) return target.empty() ? "" : "nobody";
  // atoi returns 0 for an empty text or one without a number at its start, which the range below
  // refuses.
  const int step = std::atoi(target.c_str());
  return step >= 1 && step <= activeSkillStep ? "" : "a step of heroes";
}

// Returns the reason why one of the relic's abilities would change nothing, or "".
std::string WhyUseless(const TableRelicItemData& relic) {
  if (relic.DefaultRate <= 0)
    return fmt::format("\"DefaultRate\" is missing: the amount of {}", Name(relic.DefaultAbility));
  if (relic.Rate <= 0) return fmt::format("\"Rate\" is missing: the amount of {}", Name(relic.Ability));
  // The default ability is refused before the other one is looked at, so the checks below only
  // meet skill abilities in "Ability".
  if (IsSkillAbility(relic.DefaultAbility))
    return fmt::format("{} can only be used as the \"Ability\", which has a hero and a step as targets",
                       Name(relic.DefaultAbility));
  if (IsSkillAbility(relic.Ability)) {
    const auto hero = Parse<CharacterType>(relic.Target01);
    if (!hero) return fmt::format("{} needs a hero as \"Target01\"", Name(relic.Ability));
    // This calls the overload for a skill ability, which takes the hero and the step, not a relic.
    if (std::string error = WhyUseless(relic.Ability, *hero, relic.GetTarget02()); !error.empty()) return error;
  }
  // An empty second target falls back to the first, which then simply passes or fails the same
  // check twice.
  const std::string& second = relic.DefaultTarget02.empty() ? relic.DefaultTarget01 : relic.DefaultTarget02;
  // Skill abilities are left out here, as their targets were checked above.
  for (const auto& [ability, target] :
       {std::pair{relic.DefaultAbility, relic.DefaultTarget01}, std::pair{relic.DefaultAbility, second},
        std::pair{relic.Ability, relic.Target01}})
    if (const std::string_view expectedTarget = IsSkillAbility(ability) ? "" : GetMissingTargetKind(ability, target);
        !expectedTarget.empty())
      return fmt::format("{} should have {} as its target, not \"{}\"", Name(ability), expectedTarget, target);
  return "";
}

// Returns the ability's highest total bonus from the relics that a player can use at the same time. He can't use two
// relics of the same kind.
float GetMaxBonus(UpgradeAbilityType ability) {
  const Table_Relic& relics = *Table_Relic::Instance();
  std::map<int, float> bonuses;  // the highest bonus of each kind, by RealID
  for (const TableRelicItemData& relic : relics.RelicInfo) {
    // Counts the default ability at the highest level of the tier, where it is strongest.
    float bonus =
        relic.DefaultAbility == ability ? relic.DefaultRate * float(relics.GetRelicMaxLevel(relic.Tier())) : 0;
    // The abilities of lower tiers still count after evolving, so the rates of this relic and all
    // those below it add up. With rates of 5, 5 and 10, the third tier gets 20.
    for (const TableRelicItemData& lowerTier : relics.RelicInfo)
      if (lowerTier.RealID == relic.RealID && lowerTier.ID <= relic.ID && lowerTier.Ability == ability)
        bonus += lowerTier.Rate;
    // The operator[] starts a new kind at 0, and the best of its tiers stays.
    bonuses[relic.RealID] = std::max(bonuses[relic.RealID], bonus);
  }
  std::vector<float> sortedBonuses;
  for (const auto& [kind, bonus] : bonuses) sortedBonuses.push_back(bonus);
  std::ranges::sort(sortedBonuses, std::greater());
  // Only as many kinds count as there are slots: bonuses of 30, 20 and 10 with two slots make 50.
  // The minimum keeps the list from growing when there are fewer kinds than slots.
  sortedBonuses.resize(std::min(sortedBonuses.size(), relics.RelicSlot.size()));
  return std::accumulate(sortedBonuses.begin(), sortedBonuses.end(), 0.f);
}
}  // namespace

void TableCheck::CheckRelics() {
  const Table_Relic& relics = *Table_Relic::Instance();
  if (!relics.GetRelicData(Table_Relic::ConvertID(210001, Tier::Normal)))
    ReportError("Table_Relic", "RelicInfo", "210001 is missing, which a tutorial gives");
  const std::vector<int> droppedRelics = relics.GetRelicRealKeyList();
  ForEachRow(
      "Table_Relic", "RelicInfo", relics.RelicInfo, [&](const TableRelicItemData& relic, const auto& reportError) {
        const Tier tier = relic.Tier();
        // Ends the checks of this row, because those below look up other tiers by this RealID and
        // tier.
        if (tier < Tier::Normal || tier > Tier::Legend || Table_Relic::ConvertID(relic.RealID, tier) != relic.ID)
          return reportError("the ID doesn't match the RealID");
        for (const Tier lower : enumValues<Tier>)
          if (lower < tier && !relics.GetRelicData(Table_Relic::ConvertID(relic.RealID, lower)))
            reportError(fmt::format("the tier {} is missing below it", Name(lower)));
        // Only relics that can drop need a next tier. As the tier is below Legend, the one after
        // it in the message is still in range.
        if (tier < Tier::Legend && !relic.GetNextTierData() && Contains(droppedRelics, relic.RealID))
          reportError(fmt::format(
              "the tier {} is missing above it, but boxes can contain it: add it, or give all tiers \"Hide\": true",
              Name(Tier(int(tier) + 1))));
        if (const std::string error = WhyUseless(relic); !error.empty()) reportError(error);
        if (const int level = FindLevelWeakerAfterEvolving(relic))
          reportError(fmt::format("is stronger at level {} than after evolving: raise the next tier, too", level));
      });
  for (const UpgradeAbilityType ability :
       {UpgradeAbilityType::OG_Customer_EatSpeed, UpgradeAbilityType::OG_Staff_CookSpeed,
        UpgradeAbilityType::OG_Staff_IngdFree})
    if (const float maxBonus = GetMaxBonus(ability); maxBonus >= 100)
      ReportError("Table_Relic", "RelicInfo", "the relics of a player can reach {} percent of {}", maxBonus,
                  Name(ability));
  // The lambda is mutable, because it keeps the experience of the row before. Level 1 isn't
  // compared, so a new run of levels can begin with a smaller number. Two levels with equal
  // experience are reported.
  ForEachRow("Table_Relic", "RelicUpgrade", relics.RelicUpgrade,
             [previousLevel = 0.f](const TableRelicUpgradeData& level, const auto& reportError) mutable {
               if (level.Lv > 1 && level.Exp <= previousLevel)
                 reportError("the experience must grow with each level, because it is counted from level 1");
               previousLevel = level.Exp;
             });
}

#include <algorithm>
#include <map>

#include "foundation/values/lists.h"
#include "tables/relic.h"
#include "tables/skill.h"
#include "tools/check/abilities.h"
#include "tools/check/tables.h"

namespace {
// The level at which evolving would lower what a relic does, or 0. It keeps its experience, and its level follows.
int WeakerEvolved(const TableRelicItemData& relic) {
  const Table_Relic& relics = *Table_Relic::Instance();
  const TableRelicItemData* next = relic.GetNextTierData();
  if (!next || next->DefaultAbility != relic.DefaultAbility) return 0;
  for (int level = 1; level <= relics.GetRelicMaxLevel(relic.Tier()); ++level) {
    const TableRelicUpgradeData* before = relics.GetRelicUpgradeData(relic.Tier(), level - 1);
    float rest;
    const int evolved = relics.GetRelicLevel(next->Tier(), 1, before ? before->Exp : 0, rest);
    if (next->DefaultRate * float(evolved) < relic.DefaultRate * float(level)) return level;
  }
  return 0;
}

// Whom an ability needs as its target, or "" if it has that.
std::string_view MissingTarget(UpgradeAbilityType ability, const std::string& target) {
  if (IsByElement(ability)) return Parse<AttributeType>(target) ? "" : "an element";
  if (ability == UpgradeAbilityType::OG_FoodPrice_Grade) return Parse<Tier>(target) ? "" : "a tier";
  if (ability != UpgradeAbilityType::IG_Star_Dmg) return target.empty() ? "" : "nobody";
  const int step = std::atoi(target.c_str());
  return step >= 1 && step <= finisherStep ? "" : "a step of heroes";
}

// Why one of its abilities would do nothing, or "".
std::string WhyUseless(const TableRelicItemData& relic) {
  if (relic.DefaultRate <= 0) return fmt::format("\"DefaultRate\" is missing: how much {}", Name(relic.DefaultAbility));
  if (relic.Rate <= 0) return fmt::format("\"Rate\" is missing: how much {}", Name(relic.Ability));
  if (IsOfSkills(relic.DefaultAbility))
    return fmt::format("{} is for the \"Ability\", which can name a hero and his step", Name(relic.DefaultAbility));
  if (IsOfSkills(relic.Ability)) {
    const auto hero = Parse<CharacterType>(relic.Target01);
    if (!hero) return fmt::format("{} needs a hero as \"Target01\"", Name(relic.Ability));
    if (std::string fault = WhyUseless(relic.Ability, *hero, relic.GetTarget02()); !fault.empty()) return fault;
  }
  const std::string& second = relic.DefaultTarget02.empty() ? relic.DefaultTarget01 : relic.DefaultTarget02;
  for (const auto& [ability, target] :
       {std::pair{relic.DefaultAbility, relic.DefaultTarget01}, std::pair{relic.DefaultAbility, second},
        std::pair{relic.Ability, relic.Target01}})
    if (const std::string_view missing = IsOfSkills(ability) ? "" : MissingTarget(ability, target); !missing.empty())
      return fmt::format("{} should have {} as its target, not \"{}\"", Name(ability), missing, target);
  return "";
}
}  // namespace

void TableCheck::Relics() {
  const Table_Relic& relics = *Table_Relic::Instance();
  if (!relics.GetRelicData(Table_Relic::ConvertID(210001, Tier::Normal)))
    Complain("Table_Relic", "RelicInfo", "210001 is missing, which a lesson gives");
  std::map<UpgradeAbilityType, float> best;  // of one relic
  const std::vector<int> drawn = relics.GetRelicRealKeyList();
  EachRow("Table_Relic", "RelicInfo", relics.RelicInfo, [&](const TableRelicItemData& relic, const auto& say) {
    const Tier tier = relic.Tier();
    if (tier < Tier::Normal || tier > Tier::Legend || Table_Relic::ConvertID(relic.RealID, tier) != relic.ID)
      return say("the ID doesn't fit to the RealID");
    float& sum = best[relic.DefaultAbility];
    sum = std::max(sum, relic.DefaultRate * float(relics.GetRelicMaxLevel(tier)));
    for (const Tier lower : members<Tier>)
      if (lower < tier && !relics.GetRelicData(Table_Relic::ConvertID(relic.RealID, lower)))
        say(fmt::format("the tier {} is missing below it", Name(lower)));
    if (tier < Tier::Legend && !relic.GetNextTierData() && Contains(drawn, relic.RealID))
      say(fmt::format("the tier {} is missing above it, which boxes draw: add it, or give all tiers \"Hide\": true",
                      Name(Tier(int(tier) + 1))));
    if (const std::string fault = WhyUseless(relic); !fault.empty()) say(fault);
    if (const int level = WeakerEvolved(relic))
      say(fmt::format("is stronger at level {} than after evolving: raise the next tier, too", level));
  });
  for (const UpgradeAbilityType ability :
       {UpgradeAbilityType::OG_Customer_EatSpeed, UpgradeAbilityType::OG_Staff_CookSpeed,
        UpgradeAbilityType::OG_Staff_IngdFree})
    if (5 * best[ability] >= 100)
      Complain("Table_Relic", "RelicInfo", "five relics with {} reach {} percent", Name(ability), 5 * best[ability]);
  EachRow("Table_Relic", "RelicUpgrade", relics.RelicUpgrade,
          [before = 0.f](const TableRelicUpgradeData& level, const auto& say) mutable {
            if (level.Lv > 1 && level.Exp <= before) say("experience counts from the first level on");
            before = level.Exp;
          });
}

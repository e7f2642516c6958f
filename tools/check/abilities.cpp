#include "tools/check/abilities.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "tables/skill.h"
#include "tools/check/asset_nodes.h"

namespace {
using enum UpgradeAbilityType;

// An ability can only change a skill whose template has at least one of these `settings`. If `value` isn't empty, the
// setting must have this value. Abilities that aren't listed change every skill.
const struct {
  UpgradeAbilityType ability;
  std::vector<std::string_view> settings;
  std::string_view value = "";
} requiredSettings[] = {
    {Skill_Duration, {"SkillFunction_Line_Grow"}},
    {Skill_ProjectileCount, {"SkillFunction_CopyExecute"}},
    {Skill_ReboundCount, {"leapCountColumn", "neededEventsColumn"}},
    {Skill_Boom, {"explosionPhase"}},
    {Skill_PenetrateCount, {"penetrationHitCountColumn"}},
    {Skill_Buff, {"buffValueColumn"}},
    {Skill_Upgrade_InstantDeath, {"instantDeathHPRatioColumn"}},
    {Dot_Duration_Stun, {"hitDebuffType"}, "Stun"},
    {Dot_Duration_Freeze, {"hitDebuffType"}, "Freeze"},
    {Dot_Duration_Poison, {"hitDebuffType"}, "Poison"},
    {Dot_Duration_Electric, {"hitDebuffType"}, "ElectricShock"},
    {Dot_Duration_Fire, {"hitDebuffType"}, "Burn"},
    {Dot_Duration_ArmorReduce, {"hitDebuffType"}, "ArmorReduction_Percent"},
    {Dot_Duration_SpeedReduce, {"hitDebuffType"}, "MoveSpeedReduction_Percent"},
    {Dot_Duration_Charm, {"hitDebuffType"}, "Charm"},
    {Dot_Duration_Miss, {"hitDebuffType"}, "Miss"},
    {Dot_Duration_Vine, {"hitDebuffType"}, "Vine"},
    {Dot_Value_Poison, {"hitDebuffType"}, "Poison"},
    {Dot_Value_Electric, {"hitDebuffType"}, "ElectricShock"},
    {Dot_Value_Fire, {"hitDebuffType"}, "Burn"},
    {Dot_Value_ArmorReduce, {"hitDebuffType"}, "ArmorReduction_Percent"},
    {Dot_Value_SpeedReduce, {"hitDebuffType"}, "MoveSpeedReduction_Percent"},
    {Dot_Value_Miss, {"hitDebuffType"}, "Miss"},
};

bool IsUsedBySkill(const std::string& skill, UpgradeAbilityType ability) {
  const auto requirement = std::ranges::find(requiredSettings, ability, [](const auto& row) { return row.ability; });
  if (requirement == std::end(requiredSettings)) return true;
  bool has = false;
  ForEachNodeWithUsed("templates/skills/" + skill, [&](const DataNode& node) {
    has |= std::ranges::count(requirement->settings, node.key) > 0 &&
           (requirement->value.empty() || node.text == requirement->value);
  });
  return has;
}

// The first skill is cast with each attack, and the active skill when the player taps it. So only the others have a
// cooldown.
bool IsCastAutomatically(int step) { return step > 1 && step < activeSkillStep; }
}  // namespace

bool IsSkillAbility(UpgradeAbilityType ability) { return ability > Skill_Start && ability < Skill_End; }

std::string WhyUseless(UpgradeAbilityType ability, CharacterType hero, int step) {
  if (!IsSkillAbility(ability)) return fmt::format("{} changes no skill", Name(ability));
  if (!Table_Skill::Instance()->GetSkillData(hero, step))
    return fmt::format("{} has no step {} that {} could change", Name(hero), step, Name(ability));
  const bool changesCooldown = ability == Skill_CoolTime || ability == Skill_Father;
  const bool isUsed =
      changesCooldown ? IsCastAutomatically(step) : ability != Skill_SkillCount || step < activeSkillStep;
  const std::string skill = GetSkillTemplateName(hero, step);
  return isUsed && IsUsedBySkill(skill, ability)
             ? ""
             : fmt::format("{} has nothing that {} would change", skill, Name(ability));
}

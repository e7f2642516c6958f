#include "tools/check/abilities.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "battle/actors/debuffs.h"
#include "engine/base/data.h"
#include "tables/skill.h"
#include "tools/check/asset_nodes.h"

namespace {
using enum UpgradeAbilityType;

// An ability can only change a skill whose template has at least one of these `settings`. Upgrades of debuffs aren't
// listed here: they change the skills that cause their debuff (see DebuffProperties). All other abilities change every
// skill.
const struct {
  UpgradeAbilityType ability;
  std::vector<std::string_view> settings;
} requiredSettings[] = {
    {Skill_Duration, {"SkillFunction_Line_Grow"}},
    {Skill_ProjectileCount, {"SkillFunction_CopyExecute"}},
    {Skill_ReboundCount, {"leapCountColumn", "neededEventsColumn"}},
    {Skill_Boom, {"explosionPhase"}},
    {Skill_PenetrateCount, {"penetrationHitCountColumn"}},
    {Skill_Buff, {"buffValueColumn"}},
    {Skill_Upgrade_InstantDeath, {"instantDeathHPRatioColumn"}},
};

bool IsUsedBySkill(const std::string& skill, UpgradeAbilityType ability) {
  const bool isDebuffUpgrade = ability >= Dot_Duration_Start && ability <= Dot_Value_End;
  const auto requirement = std::ranges::find(requiredSettings, ability, [](const auto& row) { return row.ability; });
  if (!isDebuffUpgrade && requirement == std::end(requiredSettings)) return true;
  bool isUsed = false;
  ForEachNodeWithUsed("templates/skills/" + skill, [&](const DataNode& node) {
    if (!isDebuffUpgrade) {
      isUsed |= std::ranges::count(requirement->settings, node.key) > 0;
    } else if (node.key == "hitDebuffType") {
      const DebuffProperties& debuff = GetDebuffProperties(Parse<DebuffType>(node.text).value_or(DebuffType::None));
      isUsed |= debuff.durationUpgrade == ability || debuff.strengthUpgrade == ability;
    }
  });
  return isUsed;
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

#include "tools/check/abilities.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "tables/skill.h"
#include "tools/check/places.h"

namespace {
using enum UpgradeAbilityType;

// What a skill's template needs so that the ability finds something to change: any of these settings, or this value of
// one. What isn't named here changes every skill.
const struct {
  UpgradeAbilityType ability;
  std::vector<std::string_view> settings;
  std::string_view value = "";
} kNeeds[] = {
    {Skill_Duration, {"SkillFunction_Line_Grow"}},
    {Skill_ProjectileCount, {"SkillFunction_CopyExecute"}},
    {Skill_ReboundCount, {"reflectIndex", "timesIndex"}},
    {Skill_Boom, {"boomObject"}},
    {Skill_PenetrateCount, {"penetrationHitCountIndex"}},
    {Skill_Buff, {"buffValueIndex"}},
    {Skill_Upgrade_InstantDeath, {"instantDeathHPRatioIndex"}},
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

bool DoesRead(const std::string& skill, UpgradeAbilityType ability) {
  const auto need = std::ranges::find(kNeeds, ability, [](const auto& row) { return row.ability; });
  if (need == std::end(kNeeds)) return true;
  bool has = false;
  EachNodeUsed("templates/skills/" + skill, [&](const DataNode& node) {
    has |= std::ranges::count(need->settings, node.key) > 0 && (need->value.empty() || node.text == need->value);
  });
  return has;
}

// The first skill is cast with each blow, and the finisher when the player calls it.
bool IsCastInTime(int step) { return step > 1 && step < finisherStep; }
}  // namespace

bool IsOfSkills(UpgradeAbilityType ability) { return ability > Skill_Start && ability < Skill_End; }

std::string WhyUseless(UpgradeAbilityType ability, CharacterType hero, int step) {
  if (!IsOfSkills(ability)) return fmt::format("{} changes no skill", Name(ability));
  if (!Table_Skill::Instance()->GetSkillData(hero, step))
    return fmt::format("{} has no step {} that {} could change", Name(hero), step, Name(ability));
  const bool isOfTime = ability == Skill_CoolTime || ability == Skill_Father;
  const bool isUsed = isOfTime ? IsCastInTime(step) : ability != Skill_SkillCount || step < finisherStep;
  const std::string skill = SkillName(hero, step);
  return isUsed && DoesRead(skill, ability) ? ""
                                            : fmt::format("{} has nothing that {} would change", skill, Name(ability));
}

// The abilities that hero upgrades, awakenings and relics improve. They form three groups: skills, restaurant and
// battle. The members that end with _Start and _End only mark the limits of a group; they are no abilities.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define ABILITIES(X) \
  X(None, 0) \
  X(Skill_Start, 1) X(Skill_Damage, 101) X(Skill_CoolTime, 102) X(Skill_Duration, 103) X(Skill_SkillCount, 104) \
  X(Skill_ProjectileCount, 105) X(Skill_ReboundCount, 106) X(Skill_CriticalDamage, 107) X(Skill_CriticalRatio, 108) \
  X(Skill_Boom, 151) X(Skill_Father, 152) X(Skill_PenetrateCount, 153) X(Skill_Range, 154) X(Skill_Buff, 155) \
  X(Skill_Upgrade_Both, 181) X(Skill_Upgrade_Damage, 182) X(Skill_Upgrade_InstantDeath, 183) \
  X(Dot_Duration_Start, 201) X(Dot_Duration_Stun, 202) X(Dot_Duration_Freeze, 203) X(Dot_Duration_Poison, 204) \
  X(Dot_Duration_Electric, 205) X(Dot_Duration_Fire, 206) X(Dot_Duration_ArmorReduce, 207) \
  X(Dot_Duration_SpeedReduce, 208) X(Dot_Duration_Charm, 209) X(Dot_Duration_Miss, 210) X(Dot_Duration_Vine, 211) \
  X(Dot_Duration_End, 212) X(Dot_Value_Start, 301) X(Dot_Value_Poison, 302) X(Dot_Value_Electric, 303) \
  X(Dot_Value_Fire, 304) X(Dot_Value_ArmorReduce, 305) X(Dot_Value_SpeedReduce, 306) X(Dot_Value_Miss, 307) \
  X(Dot_Value_End, 308) X(Skill_End, 309) \
  X(OG_Start, 310) X(OG_FoodPrice_All, 10001) X(OG_FoodPrice_Grade, 10002) X(OG_Customer_MoveSpeed, 10101) \
  X(OG_Customer_DoublePay, 10102) X(OG_Customer_EatSpeed, 10103) X(OG_Staff_MoveSpeed, 10201) \
  X(OG_Staff_IngdFree, 10202) X(OG_Staff_CookSpeed, 10203) X(OG_End, 10204) \
  X(IG_Start, 10205) X(IG_Wall_HP, 20001) X(IG_Wall_Shield, 20002) X(IG_Wall_Regeneration, 20003) \
  X(IG_Wall_Miss, 20004) X(IG_Exp_Extra, 20011) X(IG_Exp_Start, 20012) X(IG_Exp_Reroll, 20013) \
  X(IG_Exp_2StarHero, 20014) X(IG_Monster_Ingd, 20021) X(IG_Gold_Extra_Normal, 20031) \
  X(IG_Gold_Extra_Dungeon_Gold, 20032) X(IG_Gold_Extra_Dungeon_Rift, 20033) \
  X(IG_Gold_Extra_Dungeon_InfinityTower, 20034) X(IG_Goblin_Gem_Extra_Normal, 20041) X(IG_All_Dmg, 20101) \
  X(IG_Type_Dmg, 20102) X(IG_Star_Dmg, 20103) X(IG_All_AS, 20111) X(IG_Type_AS, 20112) X(IG_All_CDmg, 20121) \
  X(IG_Type_CDmg, 20122) X(IG_All_CDmgRatio, 20131) X(IG_Type_CDmgRatio, 20132) \
  X(IG_Type_Dmg_Dungeon_Normal, 20141) X(IG_Type_Dmg_Dungeon_Rift, 20142) \
  X(IG_Type_Dmg_Dungeon_InfinityTower, 20143) X(IG_End, 20144)
// clang-format on

ENUM(UpgradeAbilityType, int, ABILITIES)

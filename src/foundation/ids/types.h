// Short enumerations that many modules use. Don't change the names and values, because saves and tables contain them.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define TIERS(X) \
  X(Normal, 0) X(Rare, 1) X(Epic, 2) X(Legend, 3)
ENUM(Tier, int, TIERS)

#define ATTRIBUTES(X) \
  X(None, 0) X(Normal, 1) X(Electric, 2) X(Water, 3) X(Fire, 4) X(Grass, 5)
ENUM(AttributeType, int, ATTRIBUTES)

// The type of a stage: a normal stage of a chapter, or a stage of a dungeon. In the stage table, dungeons have these
// values in the column Chapter.
#define STAGE_TYPES(X) \
  X(All, -1) X(Normal, 0) X(Dungeon_Stone, 901) X(Dungeon_Gold, 902) X(Dungeon_Ingredient, 903) \
  X(Dungeon_Rift, 950) X(Dungeon_InfinityTower, 960)
ENUM(StageType, int, STAGE_TYPES)
// Returns true for the mine, the vault and the kitchen: they have a time limit, and nothing attacks the wall.
constexpr bool IsResourceDungeon(StageType type) { return type > StageType::Normal && type < StageType::Dungeon_Rift; }

// The passive skills that the player can choose when he reaches a new level in battle.
#define PASSIVE_SKILLS(X) \
  X(None, -1) X(Passive_DamageIncrease, 0) X(Passive_Assembly, 1) X(Passive_ExpGainUp, 2) \
  X(Passive_CriticalDamageUp, 3) X(Passive_CriticalRatioUp, 4) X(Passive_BossBonusDamageUp, 5) \
  X(Passive_HPRecovery, 6) X(Passive_HPRegenerationUp, 7)
ENUM(PassiveSkillType, int, PASSIVE_SKILLS)

#define DEBUFFS(X) \
  X(None, 0) X(ArmorReduction_Percent, 100) X(MoveSpeedReduction_Percent, 101) X(Stun, 110) X(Freeze, 111) \
  X(Burn, 112) X(ElectricShock, 113) X(Poison, 114) X(Charm, 115) X(Miss, 116) X(AbsoluteZero, 117) X(Vine, 118) \
  X(Wisp, 119)
ENUM(DebuffType, int, DEBUFFS)

#define TALENTS(X) \
  X(Damage, 0) X(HP, 1) X(FoodPrice, 2)
ENUM(TalentUpgradeType, int, TALENTS)

#define FACILITIES(X) \
  X(StaffWait, 0) X(Entrance, 1) X(Table, 10) X(FirePit, 100) X(Deco, 200) X(Planter, 201) X(Signboard, 202) \
  X(Storage, 300)
ENUM(FacilityType, int, FACILITIES)

// What a player must achieve to unlock a profile frame or a name effect.
#define PROFILE_CONDITIONS(X) \
  X(None, 0) X(Pass, 1) X(Food, 2) X(Monster, 3) X(Hero, 4) X(Rift, 100) X(InfinityTower, 101)
ENUM(ProfileConditionType, int, PROFILE_CONDITIONS)

// Which scene runs: the restaurant with its menus (OutGame) or a battle (InGame). None while the game switches between
// them.
#define GAME_STEPS(X) \
  X(None, 0) X(OutGame, 1) X(InGame, 2)
ENUM(GameStep, int, GAME_STEPS)

// The languages of the game's texts. NONE means that no language is chosen: texts are then in English.
#define LANGUAGES(X) \
  X(KOR, 0) X(ENG, 1) X(NONE, 2)
ENUM(LanguageType, int, LANGUAGES)
// clang-format on

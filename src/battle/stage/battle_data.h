// Data that the controllers and the screens of a battle use.
#pragma once

#include <map>
#include <memory>

#include "engine/world/template.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"

struct SkillData;

// The damage and the upgrades of a hero's skill. Each cast has a copy, because the hero may disappear before the cast
// ends.
struct SkillDataInfo {
  float Damage = 0;         // the hero's attack damage; the skill's row says how many percent of it a hit does
  float BossAddDamage = 0;  // added to Damage if the target is a boss
  const ::SkillData* SkillData = nullptr;
  std::shared_ptr<const std::map<UpgradeAbilityType, float>> UpgradeDataDictionary;
};

#define LEVEL_UP_TYPES(X) X(Character, 0) X(Skill, 1) X(Gold, 2)
ENUM(LevelUpDataInfoType, int, LEVEL_UP_TYPES)

// An offer at a level-up, or an entry of a box. Type says which of the other fields are used.
struct LevelUpDataInfo {
  LevelUpDataInfoType Type = LevelUpDataInfoType::Character;
  CharacterType Character = CharacterType::None;    // for Character: the new hero
  PassiveSkillType Skill = PassiveSkillType::None;  // for Skill: the passive skill that gains a level
  int Level = 1;                                    // the new hero's step, or the level that the skill reaches
  BigInteger Gold;                                  // for Gold: the amount
  bool Recommend = false;
};

// Objects that are visible only if the player has selected the hero stone `Type` for the mine.
struct DungeonInfo {
  CurrencyType Type = CurrencyType::None;
  std::vector<Ref<Object>> Objects;
  FIELDS(Type, Objects)
};

// What the battle hands from one part to another, and to its screens.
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

// The numbers of one cast. They are its own, as the hero may be gone when it hits; only the upgrades are shared with
// him.
struct SkillDataInfo {
  float Damage = 0;         // the hero's; a hit does Value01 percent of it
  float BossAddDamage = 0;  // added to it against a boss
  const ::SkillData* SkillData = nullptr;
  std::shared_ptr<const std::map<UpgradeAbilityType, float>> UpgradeDataDictionary;
};

#define LEVEL_UP_TYPES(X) X(Character, 0) X(Skill, 1) X(Gold, 2)
ENUM(LevelUpDataInfoType, int, LEVEL_UP_TYPES)

// One choice at a level-up, or in a box.
struct LevelUpDataInfo {
  LevelUpDataInfoType Type = LevelUpDataInfoType::Character;
  CharacterType Character = CharacterType::None;    // the hero that joins
  PassiveSkillType Skill = PassiveSkillType::None;  // or the skill that grows
  int Level = 1;                                    // the step of the hero, or the level that the skill reaches
  BigInteger Gold;                                  // or the gold
  bool Recommend = false;
};

// What belongs to a hero stone in the stone dungeon and on its page: shown while that stone is chosen.
struct DungeonInfo {
  CurrencyType Type = CurrencyType::None;
  std::vector<Ref<Object>> Objects;
  FIELDS(Type, Objects)
};

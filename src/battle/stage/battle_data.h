// Data that the parts of a battle pass to each other and to the battle's screens.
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

// The values with which a hero casts a skill. They are copied, because the hero may have merged into another one before
// the skill hits. Only the upgrades are shared with the hero.
struct SkillDataInfo {
  float Damage = 0;         // the hero's attack damage; a hit causes Value01 percent of it
  float BossAddDamage = 0;  // added to Damage if the target is a boss
  const ::SkillData* SkillData = nullptr;
  std::shared_ptr<const std::map<UpgradeAbilityType, float>> UpgradeDataDictionary;
};

#define LEVEL_UP_TYPES(X) X(Character, 0) X(Skill, 1) X(Gold, 2)
ENUM(LevelUpDataInfoType, int, LEVEL_UP_TYPES)

// One of the offers at a level-up, or one of the entries of a box.
struct LevelUpDataInfo {
  LevelUpDataInfoType Type = LevelUpDataInfoType::Character;
  CharacterType Character = CharacterType::None;    // for Character: the new hero
  PassiveSkillType Skill = PassiveSkillType::None;  // for Skill: the passive skill that gains a level
  int Level = 1;                                    // the new hero's step, or the level that the skill reaches
  BigInteger Gold;                                  // for Gold: the amount
  bool Recommend = false;
};

// The objects that are visible only while this kind of hero stone is selected, in the stone dungeon and on its page.
struct DungeonInfo {
  CurrencyType Type = CurrencyType::None;
  std::vector<Ref<Object>> Objects;
  FIELDS(Type, Objects)
};

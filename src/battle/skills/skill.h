// A skill is a pooled object: placed at its cast, it launches copies, and goes back when all have come back.
//
// All of it is one template, assets/templates/skills/<hero>_<step>.json: the root says where the skill stands, its
// spawner how many copies come and from where, and the node "Copy" what one copy does, in stages (see copy.h).
#pragma once

#include "battle/actors/unit.h"
#include "foundation/battle_records.h"
#include "tables/skill.h"

class CharacterController;
class MonsterController;
class SkillSpawner;

#define SKILL_PLACES(X) X(Caster, 0) X(Target, 1) X(TargetHeight, 2) X(MapCenter, 3) X(WallFront, 4)
ENUM(SkillPlace, int, SKILL_PLACES)

struct SkillCast {
  CharacterController* caster = nullptr;
  MonsterController* target = nullptr;
  SkillDataInfo info;
  Vec2 offset;
};

class SkillController : public PoolItem {
 public:
  void Initialize() override;
  void Generate(const SkillCast& cast);
  void Clear() override;
  void Return();

  // What the cast was: the hero may be gone while its shots still fly.
  Handle<CharacterController> CastUnit;
  Handle<MonsterController> TargetUnit;
  Vec2 TargetPosition, CasterPosition;
  Deed Caster;
  SkillDataInfo Info;
  bool IsPlaying = false;

  float Value(int index) const;                // a column of the hero's row
  int Count(int index) const;                  // the same, rounded
  float Upgrade(UpgradeAbilityType type) const;  // 0 if there is none

  SkillPlace place = SkillPlace::Caster;
  Vec2 reviseMoving, reviseStanding;  // beside the target's middle
  FIELDS(place, reviseMoving, reviseStanding)

 private:
  SkillSpawner* spawner_ = nullptr;
};

class InGameSkillManager : public SceneSingleton<InGameSkillManager> {
 public:
  void Initialize() override;
  // Step 4 is a legend's active skill. An upgraded one has a template of its own, if anybody made it.
  SkillController* Generate(CharacterType characterType, int step, bool upgrade, const SkillCast& cast);
  void Return(SkillController& skill) { pool_.Return(skill); }
  void Clear() { pool_.Clear(); }

 private:
  bool Know(const std::string& skillName);
  PoolDictionary<std::string, SkillController> pool_;
  std::unordered_map<std::string, bool> known_;  // whether there is a template
};

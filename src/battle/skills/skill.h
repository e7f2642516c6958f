// One cast of a skill. Its object comes from a pool. It gets its position, launches projectiles, which are the skill's
// shots, strikes or areas, and returns to the pool when all projectiles have ended.
//
// Each skill has one template, assets/templates/skills/<hero>_<step>.json. The template's root has this class, which
// defines the skill's position, and a spawner (spawner.h), which defines how many projectiles there are and where they
// start. Each projectile (projectile.h) has parts (skill_part.h) that move it, find and hit monsters, and show
// something.
//
// The damage of a hit is calculated in three steps: CharacterAttackController::MakeSkillData calculates the hero's
// damage, SkillFunction_OnHit takes the percentage in the skill's row, and HPController_Monster subtracts what the
// monster's defense absorbs.
#pragma once

#include <set>
#include <unordered_map>

#include "battle/actors/unit.h"
#include "battle/stage/battle_data.h"
#include "tables/skill.h"

class CharacterController;
class MonsterController;
class SkillFunction_CopyExecute;
class Template;

#define SKILL_PLACES(X) X(Caster, 0) X(Target, 1) X(TargetHeight, 2) X(MapCenter, 3) X(WallFront, 4)
ENUM(SkillOrigin, int, SKILL_PLACES)

#define SKILL_STATES(X) X(None, 0) X(Play, 1)
ENUM(SkillState, int, SKILL_STATES)

struct SkillCast {
  CharacterController* caster = nullptr;
  MonsterController* target = nullptr;
  SkillDataInfo info;
  Vec2 offset;
};

class SkillController : public PoolItem {
 public:
  void Initialize() override;
  void Generate(const std::string& skillName, const SkillCast& cast);
  void Clear() override;
  void Return();   // ends the cast; its object returns to the pool when none of its projectiles is visible any more
  void Dismiss();  // ends all projectiles, which fade out, and then the cast
  // Ends the cast because of an error in its template or row, and logs the error once for all casts of this skill.
  void Fail(std::string_view reason);

  const std::string& SkillName() const { return Owner().Name(); }

  // The values of the cast are stored here, because the hero may be gone while his projectiles still fly.
  Handle<MonsterController> TargetUnit;
  Vec2 TargetPosition, CasterPosition;
  Vec2 MuzzlePosition;  // where the projectiles' animation starts
  DamageSource Caster;
  ::SkillDataInfo SkillDataInfo;
  SkillState State = SkillState::None;

  float GetValue(int index) const;                   // the value of this column in the hero's row
  int GetCount(int index) const;                     // the same value, rounded
  float GetUpgrade(UpgradeAbilityType type) const;   // what upgrades and relics add; 0 if they add nothing
  int GetBonusCount(UpgradeAbilityType type) const;  // the upgrade's value, rounded

  // Changes TargetPosition to a random monster from this part of the monsters in range: 0 is the one that came first, 1
  // the last. Returns null and keeps the position if there are none.
  MonsterController* PickTarget(Vec2 targetRange);

  SkillOrigin origin = SkillOrigin::Caster;
  Vec2 reviseMoving, reviseStanding;  // added to the target's center while it walks or stands
  Vec2 Matrix{1.5f, 1};               // the proportions of its areas, because the camera looks at the field at an angle
  // Seconds after which a cast is ended with an error, because its template or row must be wrong.
  float maxCastSeconds = 30;
  // The projectiles' animation starts at the hero's tool, although they fly from his center.
  bool fromMuzzle = true;
  // If not 0: the maximum number of casts at the same time. A new cast then ends the oldest, and there is no time
  // limit.
  int maxCasts = 0;
  FIELDS(origin, reviseMoving, reviseStanding, Matrix, maxCastSeconds, fromMuzzle, maxCasts)

 protected:
  void Frame(float seconds) override;

 private:
  friend class InGameSkillManager;
  void SetTargetPosition();
  SkillFunction_CopyExecute* spawner_ = nullptr;
  Vec2 templateScale_{1, 1};
  float timeSinceCast_ = 0;
  bool hasFailed_ = false;
};

// The colour in which a monster flashes when it is hit. The colours of the damage numbers are defined in
// templates/effects/DamageText.json.
struct HitColorData {
  DamageType Type = DamageType::Normal;
  Color ShaderHitColor;
  FIELDS(Type, ShaderHitColor)
};

class InGameSkillManager : public SceneSingleton<InGameSkillManager> {
 public:
  std::vector<HitColorData> hitColors;  // damage types without an entry flash white
  FIELDS(hitColors)
  Color GetHitColor(DamageType type) const;

  void Initialize() override;
  // With `isUpgraded`, uses the skill's template for upgraded heroes, if it has one. Returns null if the skill has no
  // template, which is logged once.
  SkillController* Generate(CharacterType characterType, int step, bool isUpgraded, const SkillCast& cast);
  SkillController* Generate(const std::string& skillName, const SkillCast& cast);
  void Add(const std::string& skillName, const Template* skillTemplate);  // adds a template that has no file of its own
  void Return(SkillController& skill) { pool_.Return(skill); }
  void Clear() { pool_.Clear(); }

  // Remembers this error. Returns false if it was remembered before, so that each error is logged only once.
  bool RememberError(const std::string& error) { return reportedErrors_.insert(error).second; }

  // Whether the effect of another hit may be shown: a few in each tenth of a second of real time, at any speed of the
  // battle.
  bool TryAddSpark();

 private:
  bool LoadTemplate(const std::string& skillName);
  void EndOldestCast(const SkillController& skill);  // if there are more than `maxCasts`
  PoolDictionary<std::string, SkillController> pool_;
  std::unordered_map<std::string, bool> hasTemplate_;  // by skill name
  std::unordered_map<int, std::string> names_;         // by hero, step and whether the skill is upgraded
  std::set<std::string> reportedErrors_;
  double rateLimitStart_ = 0;  // real seconds; the start of the present tenth of a second
  int sparkCount_ = 0;         // shown in this tenth of a second
};

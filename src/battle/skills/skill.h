// One cast of a skill. The cast launches projectiles: the skill's shots, strikes or areas. The object of the cast comes
// from a pool, and returns to this pool when all projectiles have ended.
//
// Each skill has a template: assets/templates/skills/<hero>_<step>.json. The template's root object has two components.
// SkillController sets the skill's position. The spawner (spawner.h) launches the projectiles. Each projectile
// (projectile.h) has parts (skill_part.h) that move the projectile, find monsters, hit them and show something.
//
// The damage of a hit is calculated in three steps. First, CharacterAttackController::MakeSkillData calculates the
// hero's damage. Then SkillFunction_OnHit multiplies it by the percentage in the skill's row. At last,
// HPController_Monster reduces it by the monster's defense.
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
  void Return();   // ends the cast; the object returns to the pool as soon as no projectile is visible
  void Dismiss();  // lets all projectiles fade out, and ends the cast
  // Ends the cast because the skill's template or row has an error. Logs each error only once.
  void Fail(std::string_view reason);

  const std::string& SkillName() const { return Owner().Name(); }

  // Data about this cast. The hero's data is copied, because the hero may disappear before the projectiles hit.
  Handle<MonsterController> TargetUnit;
  Vec2 TargetPosition, CasterPosition;
  Vec2 MuzzlePosition;  // the end of the hero's tool, from which the projectiles seem to fly
  DamageSource Caster;
  ::SkillDataInfo SkillDataInfo;
  SkillState State = SkillState::None;

  float GetValue(int column) const;  // returns the value of this column in the skill's row; 1: Value01
  int GetCount(int column) const;    // returns the same value, rounded
  float GetUpgradeValue(UpgradeAbilityType type) const;       // returns the bonus from awakenings and relics
  int GetRoundedUpgradeValue(UpgradeAbilityType type) const;  // returns the same value, rounded

  // Moves TargetPosition to a random monster, and returns the monster. Returns null if no monster is in range.
  // `relativeEntryOrderRange` limits the choice to some of the monsters: {0, 0.5} is the half that came into range
  // first.
  MonsterController* AimAtRandomMonster(Vec2 relativeEntryOrderRange);

  SkillOrigin origin = SkillOrigin::Caster;
  Vec2 movingTargetOffset, standingTargetOffset;  // added to TargetPosition if the target walks, or if it stands
  Vec2 Matrix{1.5f, 1};        // width and height of round areas: circles on the ground look like ellipses
  float maxCastSeconds = 30;   // a longer cast ends with an error, unless maxSimultaneousCasts is set
  bool startsAtMuzzle = true;  // whether the projectiles seem to fly from the hero's tool
  // How many casts of this skill can be active at the same time. A further cast ends the oldest one. 0: no limit.
  int maxSimultaneousCasts = 0;
  FIELDS(origin, movingTargetOffset, standingTargetOffset, Matrix, maxCastSeconds, startsAtMuzzle, maxSimultaneousCasts)

 protected:
  void OnUpdate(float seconds) override;

 private:
  friend class InGameSkillManager;
  // Calculates TargetPosition from `origin` and the target. Without a target, the position can be random.
  void SetTargetPosition();
  SkillFunction_CopyExecute* spawner_ = nullptr;
  Vec2 initialScale_{1, 1};
  float secondsSinceCast_ = 0;
  bool hasFailed_ = false;
};

// The colour in which a monster flashes after a hit.
struct HitColorData {
  DamageType Type = DamageType::Normal;
  Color ShaderHitColor;
  FIELDS(Type, ShaderHitColor)
};

class InGameSkillManager : public SceneSingleton<InGameSkillManager> {
 public:
  std::vector<HitColorData> hitColors;  // for each damage type; the default is white
  FIELDS(hitColors)
  Color GetHitColor(DamageType type) const;

  void Initialize() override;
  // Casts a skill. An upgraded skill can have its own template, with the suffix "_Upgrade". Returns null if the skill
  // has no template.
  SkillController* Generate(CharacterType characterType, int skillStep, bool isUpgraded, const SkillCast& cast);
  SkillController* Generate(const std::string& skillName, const SkillCast& cast);
  void Add(const std::string& skillName, const Template* skillTemplate);  // adds a template without loading its file
  void Return(SkillController& skill) { pool_.Return(skill); }
  void Clear() { pool_.Clear(); }

  // Returns false if this error was already logged.
  bool TryRememberError(const std::string& error) { return reportedErrors_.insert(error).second; }

  // Returns whether a hit may show its effect. The number of effects in each tenth of a second is limited.
  bool TryReserveHitEffect();

 private:
  bool LoadTemplate(const std::string& skillName);
  // Ends the oldest cast if there are more than `maxSimultaneousCasts`.
  void EndOldestCastAboveLimit(const SkillController& skill);
  PoolDictionary<std::string, SkillController> pool_;
  std::unordered_map<std::string, bool> hasTemplate_;        // by skill name
  std::unordered_map<int, std::string> templateNamesByKey_;  // by hero, step and whether the skill is upgraded
  std::set<std::string> reportedErrors_;
  double effectIntervalStart_ = 0;  // the start of the present tenth of a second, in real seconds
  int effectCount_ = 0;             // the effects that have begun since effectIntervalStart_
};

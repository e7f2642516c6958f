// One cast of a skill. It is an object from a pool: it gets its place, launches copies, which are its shots, blows or
// areas, and goes back to the pool when all copies have ended.
//
// It is made from one template, assets/templates/skills/<hero>_<step>.json. The root has this class, which says where
// the skill stands, and a spawner (spawner.h), which says how many copies come and from where. Each copy (copy.h) has
// parts (function.h) that move, touch, hit and show something.
//
// The damage of a hit is made in three steps. CharacterAttackController::Resolve has that of the hero,
// SkillFunction_OnHit takes the row's percent of it, and HPController_Monster takes off what armour holds back.
#pragma once

#include <set>
#include <unordered_map>

#include "battle/actors/unit.h"
#include "battle/stage/battle_records.h"
#include "tables/skill.h"

class CharacterController;
class MonsterController;
class SkillFunction_CopyExecute;
class Template;

#define SKILL_PLACES(X) X(Caster, 0) X(Target, 1) X(TargetHeight, 2) X(MapCenter, 3) X(WallFront, 4)
ENUM(SkillPlace, int, SKILL_PLACES)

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
  void Return();   // its deeds end at once; its object goes back to the pool when nothing of it is seen any more
  void Dismiss();  // all that still lies or flies there fades
  // Something is wrong with the template or the row: says so once for all its casts, and ends this one.
  void Fail(std::string_view reason);

  const std::string& SkillName() const { return Owner().Name(); }

  // What the cast was: the hero may be gone while its shots still fly.
  Handle<MonsterController> TargetUnit;
  Vec2 TargetPosition, CasterPosition;
  Vec2 MuzzlePosition;  // where his shots are seen to begin
  DamageSource Caster;
  ::SkillDataInfo SkillDataInfo;
  SkillState State = SkillState::None;

  float Value(int index) const;                      // a column of the hero's row
  int Count(int index) const;                        // the same, rounded
  float Upgrade(UpgradeAbilityType type) const;      // 0 if there is none
  int GetBonusCount(UpgradeAbilityType type) const;  // the same, rounded

  // Aims anew, at somebody of a part of those in reach. With nobody there the aim stays. Null then.
  MonsterController* PickTarget(Vec2 window);

  SkillPlace origin = SkillPlace::Caster;
  Vec2 reviseMoving, reviseStanding;  // added to the target's middle, if it walks or stands
  Vec2 Matrix{1.5f, 1};               // the proportions of its areas, since the field is seen at a slant
  float longest = 30;                 // seconds; a cast that goes on for longer has a fault
  bool fromMuzzle = true;             // what flies from the hero is seen to leave his tool, not something above him
  int maxCasts = 0;                   // not 0: so many casts may wait there, without an end; then the oldest makes room
  FIELDS(origin, reviseMoving, reviseStanding, Matrix, longest, fromMuzzle, maxCasts)

 protected:
  void Frame(float seconds) override;

 private:
  friend class InGameSkillManager;
  void SetTargetPosition();
  SkillFunction_CopyExecute* spawner_ = nullptr;
  Vec2 scale_{1, 1};
  float sinceCast_ = 0;
  bool hasFailed_ = false;
};

// How a monster flashes when it is hit. Its number has a colour of its own, in templates/effects/DamageText.json.
struct HitColorData {
  DamageType Type = DamageType::Normal;
  Color ShaderHitColor;
  FIELDS(Type, ShaderHitColor)
};

class InGameSkillManager : public SceneSingleton<InGameSkillManager> {
 public:
  std::vector<HitColorData> hitColors;  // all others are white
  FIELDS(hitColors)
  Color GetHitColor(DamageType type) const;

  void Initialize() override;
  // An upgraded one has its own template, if anybody made it. Null, with one report, for a skill without any.
  SkillController* Generate(CharacterType characterType, int step, bool upgrade, const SkillCast& cast);
  SkillController* Generate(const std::string& skillName, const SkillCast& cast);
  void Add(const std::string& skillName, const Template* made);  // one that has no file
  void Return(SkillController& skill) { pool_.Return(skill); }
  void Clear() { pool_.Clear(); }

  bool IsNew(const std::string& fault) { return reportedErrors_.insert(fault).second; }  // nobody has reported it yet

  // Sparks of hits: a few in each moment of the player's own time, whatever the speed of the battle.
  bool TryAddSpark();

 private:
  bool LoadTemplate(const std::string& skillName);
  void MakeRoom(const SkillController& skill);
  PoolDictionary<std::string, SkillController> pool_;
  std::unordered_map<std::string, bool> known_;  // whether there is a template
  std::unordered_map<int, std::string> names_;   // by hero, step and form
  std::set<std::string> reportedErrors_;
  double rateLimitStart_ = 0;  // a tenth of a real second
  int sparks_ = 0;             // in it
};

// A monster. It walks down the field, attacks the wall, can have debuffs, and drops items when it dies.
//
// One template is used for nearly all monsters; the table's row and the figure make the difference. The template's
// parts have this order: status, move, state, attack, buff. A special monster uses a derived class for some of them. A
// monster that doesn't walk has no Body, and a monster without a layered picture has no Figure.
#pragma once

#include "battle/actors/health.h"
#include "battle/actors/unit.h"
#include "engine/world/overlap.h"
#include "engine/world/template.h"
#include "tables/monster.h"

class Figure;
class MonsterAttackController;
class MonsterBuffController;
class MonsterMoveController;
class MonsterStateController;
class MonsterStatusController;
class Visual;

struct MonsterParameters {
  MonsterType type = MonsterType::None;
  int no = 0;  // the monster's number in the wave schedule and in Table_Monster
  Vec2 position;
  bool isBoss = false;
  bool canMove = true;    // false: the monster stands still at first
  std::string rewardBox;  // the box that it drops; empty: none
};

class MonsterController : public UnitController {
 public:
  void Initialize() override;
  void Generate(const MonsterParameters& parameters);
  void Clear() override;

  bool IsAlive() const;  // whether hits can do damage; false as soon as the monster dies
  Vec2 GetFeetPosition() const { return Owner().WorldPosition(); }
  Vec2 GetCenter() const;  // the point at which skills aim
  Vec2 GetClosetPosition(Vec2 point) const {
    return collider_->ClosestPoint(point);
  }                          // on the collider's outline; also works while the monster dies
  Vec2 RandomPoint() const;  // a random point in the monster's collider
  const MonsterData& Data() const;
  float EffectScale() const { return effectScale * Owner().Scale().x; }  // the scale for effects on this monster

  // Pushes the monster up the field, away from the wall. Then it walks down again.
  void Knockback();

  ::MonsterType MonsterType = ::MonsterType::None;
  int MonsterNo = 0;
  bool IsBoss = false;
  std::string RewardBoxIndex;

  MonsterStatusController* Status = nullptr;
  MonsterMoveController* Move = nullptr;
  MonsterStateController* State = nullptr;
  MonsterAttackController* Attack = nullptr;
  MonsterBuffController* Buff = nullptr;
  HPController_Monster* HP = nullptr;

  float effectScale = 1;  // 1: effects are as large as the monster's body
  float bossScale = 1.5f;
  FIELDS(effectScale, bossScale)

 private:
  friend class MonsterStateController;
  Collider* collider_ = nullptr;
};

// Returns the monster to which a part belongs, because the parts store only a UnitController.
inline MonsterController& MonsterOf(UnitController* unit) { return static_cast<MonsterController&>(*unit); }

class MonsterStatusController : public UnitStatusController {
 public:
  void Generate() override;
  void SetGameState(InGameState command) override;
  float MoveSpeed() const;  // units per second; higher in a rush hour
  MonsterData Data;  // the table's row with this battle's changes: monsters are stronger in the rift and in the tower
};

class MonsterMoveController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  virtual void SetEnableMove(bool enable);
  void PushBack();  // pushes the monster up the field, also if a debuff has stopped it
  // Returns a point between the monster and the wall, for a trap that the monster shall walk into. `ratio` is 0 near
  // the monster and 1 at the wall. With `isAnywhere`, the point has a random x coordinate, for any monster that passes
  // there.
  virtual Vec2 GetPointAhead(float ratio, bool isAnywhere) const;
  bool EnableMove = false;

  float pushSpeed = 16, pushTime = 0.4f;  // units per second and seconds; the push slows down steadily
  FIELDS(pushSpeed, pushTime)

 protected:
  void Frame(float seconds) override;
  virtual void UpdateMovement();
  Body* body_ = nullptr;

 private:
  float remainingPushTime_ = 0;  // seconds
};

class MonsterStateController : public UnitStateController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  void SetState(UnitState state, bool forced = false) override;

  // ---- visuals ----
  void SetFlashEffectAmount(float amount);  // colours the visuals as after a hit; 1 is the strongest flash
  void SetFlashColor(Color color);

  float flash = 1;         // the strength of the flash after a hit, lower for large monsters, whose flash would dazzle
  Ref<Object> attackIcon;  // visible while the monster attacks the wall
  FIELDS(flash, attackIcon)

 protected:
  void SendNormalAttack() override;
  void Frame(float seconds) override;

 private:
  void SetVisuals(MonsterType type);
  void SetGlowAlpha(float alpha);  // for the attack icon and the dungeon's aura
  void Die();                      // ends all activities and creates the drops
  Figure* figure_ = nullptr;       // null if the template uses sprites instead
  std::vector<Visual*> visuals_;
  MonsterType figureType_ = MonsterType::None;
  bool isReturned_ = false;
};

class MonsterAttackController : public UnitAttackController {
 public:
  void Clear() override;
  void SetActiveAttackState();
  bool ActiveAttack = false;  // true while the monster is at the wall
  bool IsPlayAttack = false;  // true while the attack's animation plays

 protected:
  void Frame(float seconds) override;

 private:
  void ShowAttackIcon() const;
};

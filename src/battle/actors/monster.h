// A monster. It walks down the field, attacks the wall, can have debuffs, and drops items when it dies.
//
// Nearly all monsters use the same template. They differ only in their row of Table_Monster and in their figure. The
// template has these sub-controllers, in this order: status, move, state, attack, buff. Special monsters have derived
// classes instead of some of these. Monsters that don't walk have no Body, and monsters made of sprites have no Figure.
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
  std::string rewardBox;  // the ID of the box that the monster drops, or empty
};

class MonsterController : public UnitController {
 public:
  void Initialize() override;
  void Generate(const MonsterParameters& parameters);
  void Clear() override;

  bool IsAlive() const;  // whether hits can do damage; false as soon as the monster dies
  Vec2 GetFeetPosition() const { return Owner().WorldPosition(); }
  Vec2 GetCenter() const;  // the point at which skills aim
  // Returns the point of the monster's collider that is closest to `point`.
  Vec2 GetClosetPosition(Vec2 point) const { return collider_->ClosestPoint(point); }
  Vec2 GetRandomPointInBody() const;  // a random point in the monster's collider
  const MonsterData& Data() const;
  float EffectScale() const { return effectScale * Owner().Scale().x; }  // the scale for effects on this monster

  // Pushes the monster away from the wall.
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

// Sub-controllers of a monster use this function to get the monster from their member unit_.
inline MonsterController& MonsterOf(UnitController* unit) { return static_cast<MonsterController&>(*unit); }

class MonsterStatusController : public UnitStatusController {
 public:
  void Generate() override;
  void SetGameState(InGameState newState) override;
  float MoveSpeed() const;  // units per second; higher in a rush hour
  MonsterData Data;  // the table's row with this battle's changes: monsters are stronger in the rift and in the tower
};

class MonsterMoveController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  void SetGameState(InGameState newState) override;
  virtual void SetEnableMove(bool enable);
  void StartPush();  // pushes the monster up the field, even if a debuff has stopped the monster
  // Returns a position for a trap between the monster and the wall. `progressToWall` is 0 near the monster, and 1 at
  // the wall. With `usesRandomMapX`, the x coordinate is random.
  virtual Vec2 GetPointTowardsWall(float progressToWall, bool usesRandomMapX) const;
  bool EnableMove = false;

  float pushSpeed = 16;   // units per second at the start of the push; the speed falls to 0 during the push
  float pushTime = 0.4f;  // seconds
  FIELDS(pushSpeed, pushTime)

 protected:
  void OnUpdate(float seconds) override;
  virtual void UpdateMovement();
  float GetWalkingSpeed() const;  // units per second; debuffs can reduce it
  Body* body_ = nullptr;

 private:
  float remainingPushTime_ = 0;  // seconds
};

class MonsterStateController : public UnitStateController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;
  // Changing to Dead also makes the monster drop its items, and counts as a kill.
  void SetState(UnitState state, bool forced = false) override;

  // ---- visuals ----
  void SetFlashEffectAmount(float strength);  // covers the monster with the flash colour; from 0 to 1
  void SetFlashColor(Color color);

  float flash = 1;         // the strongest flash after a hit; lower for large monsters, so that they don't dazzle
  Ref<Object> attackIcon;  // visible while the monster attacks the wall
  FIELDS(flash, attackIcon)

 protected:
  void SendNormalAttack() override;
  void OnUpdate(float seconds) override;

 private:
  void SetVisuals(MonsterType type);
  void SetIconAndAuraOpacity(float alpha);  // sets the opacity of the attack icon and of the dungeon's aura
  void Die();                               // ends all activities and creates the drops
  Figure* figure_ = nullptr;                // null if the template uses sprites instead
  std::vector<Visual*> visuals_;
  MonsterType figureMonsterType_ = MonsterType::None;
  bool isReturnedToPool_ = false;  // whether the dead monster is back in its pool
};

class MonsterAttackController : public UnitAttackController {
 public:
  void Clear() override;
  void SetActiveAttackState();  // lets the monster attack from now on, because it has reached the wall
  bool ActiveAttack = false;    // whether the monster has reached the wall
  bool IsPlayAttack = false;    // whether the attack's animation is playing

 protected:
  void OnUpdate(float seconds) override;

 private:
  void UpdateAttackIcon() const;
};

// A monster: walks down the field, strikes the wall, carries debuffs, and leaves something behind.
//
// One template serves nearly all; the row of the tables says who it is. Its parts stand in this order: status, move,
// state, attack, buff.
#pragma once

#include "battle/actors/hp.h"
#include "battle/actors/unit.h"
#include "engine/world/overlap.h"
#include "tables/monster.h"

class Figure;
class MonsterAttackController;
class MonsterBuffController;
class MonsterMoveController;
class MonsterStateController;
class MonsterStatusController;

struct MonsterParameters {
  MonsterType type = MonsterType::None;
  int no = 0;  // in the stage's set
  Vec2 position;
  bool isBoss = false;
  bool canMove = true;    // at once
  std::string rewardBox;  // that it carries
};

class MonsterController : public UnitController {
 public:
  void Initialize() override;
  void Generate(const MonsterParameters& parameters);
  void Clear() override;

  bool IsLive() const;  // can be hurt
  Vec2 Feet() const { return Owner().WorldPosition(); }
  Vec2 Middle() const;                    // where it is aimed at
  Vec2 GetClosetPosition(Vec2 point) const { return collider_->ClosestPoint(point); }  // of its outline
  Vec2 RandomPoint() const;               // inside of it
  const MonsterData& Data() const;
  float EffectScale() const { return effectScale; }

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

  float effectScale = 1;  // of what hangs on it
  FIELDS(effectScale)

 private:
  friend class MonsterStateController;
  Collider* collider_ = nullptr;
};

class MonsterStatusController : public UnitSubController {
 public:
  void Generate() override;
  void SetGameState(InGameState command) override;
  float MoveSpeed() const;  // faster in a rush hour
  MonsterData Data;         // of this battle: stronger in the rift and the tower
};

class MonsterMoveController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  virtual void SetEnableMove(bool enable);
  bool EnableMove = false;

 protected:
  void Frame(float seconds) override;
  virtual void UpdateMovement();
  Body* body_ = nullptr;
};

class MonsterStateController : public UnitStateController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  void SetState(UnitState state, bool forced = false) override;

 protected:
  void SendNormalAttack() override;
  void Frame(float seconds) override;

 private:
  void Die();  // all that a kill brings
  bool isReturned_ = false;
};

class MonsterAttackController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  bool ActiveAttack = false;  // it stands at the wall
  bool IsPlayAttack = false;  // in the middle of a blow

 protected:
  void Frame(float seconds) override;

 private:
  float attackDelay_ = 0;
  bool enableAttack_ = false;
};

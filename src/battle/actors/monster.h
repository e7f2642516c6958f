// A monster: walks down the field, strikes the wall, carries debuffs, and leaves something behind.
//
// One template serves nearly all; the row of the tables says who it is, and its figure how it moves. Its parts stand in
// this order: status, move, state, attack, buff. A special monster has a part of a derived class in place of one of
// them. One that doesn't walk has no Body, and one that isn't drawn by layers has no Figure.
#pragma once

#include "battle/actors/hp.h"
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
  Vec2 GetCenter() const;                                                              // where it is aimed at
  Vec2 GetClosetPosition(Vec2 point) const { return collider_->ClosestPoint(point); }  // of its outline, also in death
  Vec2 RandomPoint() const;                                                            // inside of it
  const MonsterData& Data() const;
  float EffectScale() const { return effectScale * Owner().Scale().x; }  // of sparks, bites and what hangs on it

  // Up the field, far enough to leave the wall: from there it begins anew.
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

  float effectScale = 1;  // 1: as large as its body
  float bossScale = 1.5f;
  FIELDS(effectScale, bossScale)

 private:
  friend class MonsterStateController;
  Collider* collider_ = nullptr;
};

// A part knows its monster only as a unit.
inline MonsterController& MonsterOf(UnitController* unit) { return static_cast<MonsterController&>(*unit); }

class MonsterStatusController : public UnitStatusController {
 public:
  void Generate() override;
  void SetGameState(InGameState command) override;
  float MoveSpeed() const;  // faster in a rush hour
  MonsterData Data;         // of this battle: stronger in the rift and the tower
};

class MonsterMoveController : public UnitSubController {
 public:
  void Initialize(UnitController& unit) override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  virtual void SetEnableMove(bool enable);
  void PushBack();  // also if it is stopped
  // A place for something that it shall step on, at this share of its way to the wall. With `beside` the place is
  // anywhere to the left or right, for any monster that comes by.
  virtual Vec2 Ahead(float share, bool beside) const;
  bool EnableMove = false;

  float pushSpeed = 16, pushTime = 0.4f;  // it slows down all the way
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

  // ---- looks ----
  void SetFlashEffectAmount(float amount);  // as at a hit
  void SetFlashColor(Color color);

  float flash = 1;         // how white a hit makes it: less for large ones, which would dazzle
  Ref<Object> attackIcon;  // shown while it strikes the wall: to be seen at a glance
  FIELDS(flash, attackIcon)

 protected:
  void SendNormalAttack() override;
  void Frame(float seconds) override;

 private:
  void SetVisuals(MonsterType type);
  void SetLights(float share);  // what shines beneath it
  void Die();                   // all that a kill brings
  Figure* figure_ = nullptr;    // null if it is made of pictures
  std::vector<Visual*> visuals_;
  MonsterType looksLike_ = MonsterType::None;
  bool isReturned_ = false;
};

class MonsterAttackController : public UnitAttackController {
 public:
  void Clear() override;
  void SetActiveAttackState();
  bool ActiveAttack = false;  // it stands at the wall
  bool IsPlayAttack = false;  // in the middle of a blow

 protected:
  void Frame(float seconds) override;

 private:
  void ShowAttackIcon() const;
};

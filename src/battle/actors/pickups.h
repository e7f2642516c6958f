// What lies on the field until a tap sends it to the player. Orbs report their arrival to InGameExpController, boxes to
// InGameMonsterSpawnController, all else to InGameDropItemController.
#pragma once

#include "battle/stage/waves.h"
#include "engine/base/curve.h"
#include "engine/view/visual.h"
#include "foundation/runtime/pool.h"
#include "foundation/values/big_integer.h"

#define EXP_TYPES(X) X(Small, 0) X(Medium, 1) X(Large, 2) X(ExtraLarge, 3)
ENUM(ExpType, int, EXP_TYPES)

#define DROP_STATES(X) X(None, 0) X(Drop, 1) X(Get, 2)
ENUM(DropState, int, DROP_STATES)  // in the pool, lying, flying

class InGameDropObject : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  void Get(Vec2 target);         // flies there
  virtual void GrantReward() {}  // what it brings counts from now on; its picture may still be on the way
  DropState State = DropState::None;

  Curve speedCurve{{{0, 2}, {0.5f, 10}, {1, 20}}};  // by seconds of flight; 1 is two units a second
  FIELDS(speedCurve)

 protected:
  void Generate(Vec2 position);
  void SetPicture(std::string_view picture);
  virtual void Arrive();  // asked again each frame until it is accepted
  void Frame(float seconds) override;

 private:
  Sprite* sprite_ = nullptr;
  float time_ = 0;
  Vec2 target_;
};

class ExprienceObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, float exp);
  float Exp = 0;

 protected:
  void Arrive() override;
};

class CurrencyObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, ::CurrencyType type, const BigInteger& value);
  ::CurrencyType CurrencyType = ::CurrencyType::None;
  BigInteger Value;
  void GrantReward() override;
};

class IngredientObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, CurrencyType ingredient, int count);
  CurrencyType IngredientID = CurrencyType::None;
  int IngredientCount = 0;
  void GrantReward() override;
};

class RecipeObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, CurrencyType recipe);
  CurrencyType RecipeID = CurrencyType::None;
  void GrantReward() override;
};

class BoxObject : public InGameDropObject {
 public:
  void Initialize() override;
  void Generate(Vec2 position, std::string box, bool clears);
  std::string BoxID;
  BigInteger PaidGold;          // that the player has of it already
  bool IsClearMonster = false;  // it can be collected: one for which the field was swept has to land first

 protected:
  void Arrive() override;

 private:
  void ClearMonster();
};

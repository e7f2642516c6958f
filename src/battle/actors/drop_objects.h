// The items that monsters drop. They stay on the field until the player collects them. Then they fly to the player's
// portrait, and he receives them.
#pragma once

#include "battle/stage/waves.h"
#include "engine/base/curve.h"
#include "engine/view/visual.h"
#include "foundation/runtime/pool.h"
#include "foundation/values/big_integer.h"

#define EXP_TYPES(X) X(Small, 0) X(Medium, 1) X(Large, 2) X(ExtraLarge, 3)
ENUM(ExpType, int, EXP_TYPES)

#define DROP_STATES(X) X(None, 0) X(Drop, 1) X(Get, 2)
ENUM(DropState, int, DROP_STATES)  // unused in the pool, on the field, flying to the portrait

class InGameDropObject : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  void Get(Vec2 playerPortraitPosition);     // starts the flight to the player's portrait
  virtual void GrantAndRemoveFromDrops() {}  // called at the latest when the object reaches the portrait
  DropState State = DropState::None;

  // The flight speed, depending on the seconds since the flight began. A speed of 1 means two units per second.
  Curve speedCurve{{{0, 2}, {0.5f, 10}, {1, 20}}};
  FIELDS(speedCurve)

 protected:
  void Generate(Vec2 position);
  void SetPicture(std::string_view picture);
  virtual void Arrive();  // called at the portrait, in each frame until the object returns to its pool
  void OnUpdate(float seconds) override;

 private:
  Sprite* sprite_ = nullptr;
  float flightSeconds_ = 0;
  Vec2 playerPortraitPosition_;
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
  void GrantAndRemoveFromDrops() override;
};

class IngredientObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, CurrencyType ingredient, int count);
  CurrencyType IngredientID = CurrencyType::None;
  int IngredientCount = 0;
  void GrantAndRemoveFromDrops() override;
};

class RecipeObject : public InGameDropObject {
 public:
  void Generate(Vec2 position, CurrencyType recipe);
  CurrencyType RecipeID = CurrencyType::None;
  void GrantAndRemoveFromDrops() override;
};

class BoxObject : public InGameDropObject {
 public:
  void Initialize() override;
  void Generate(Vec2 position, std::string boxID, bool showsClearEffectOnLanding);
  std::string BoxID;
  BigInteger GrantedGold;  // the gold that the player already got from this box
  // Whether the player can collect the box. If the box was created with `showsClearEffectOnLanding`, this is false
  // until the box has landed.
  bool IsClearMonster = false;

 protected:
  void Arrive() override;

 private:
  // Only shows an effect, and removes no monsters. From now on, the player can collect the box.
  void ClearMonster();
};

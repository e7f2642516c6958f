// The wall that the monsters attack. When it is destroyed, the battle is lost, unless the player may use a spare wall;
// then the battle offers him that choice.
//
// Its health and its collider belong to the battle. Its visuals belong to the stage's place: the clip of the object
// "Rampart" leads from an undamaged to a destroyed wall.
#pragma once

#include "battle/actors/health.h"
#include "battle/stage/in_game_stage.h"

class ClipPlayer;
class MonsterController;
class Visual;

class HPController_Wall : public HPController {
 public:
  HPController_Wall() { flashAnimationTime = 0.15f; }
  void Initialize(float baseHP) override;
  void Clear() override;
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;
  void AddHP(float hp);
  float ShieldHP = 0;

 protected:
  void OnDamage(float damage) override;
  void SetFlash(float amount) override;
  void Frame(float seconds) override;

 private:
  void UpdateHealthDisplay();
  void OnChangeSkill(PassiveSkillType skill, int level);
  float recoveryRatio_ = 0, recoveryRelicRatio_ = 0;  // percent of the maximum health per second
  float missRatio_ = 0;                               // the probability that a hit does no damage, from 0 to 1
  Subscription skillSubscription_;
};

class InGameWallController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  HPController_Wall& HP() const { return *hp_; }
  float GetFrontY() const;  // the y coordinate of the side that faces the field

  // Whether the wall is destroyed and the player can decide what to do: InGameSkillController::UseItem rebuilds it, and
  // DeclineRevive ends the battle.
  bool IsReviveOffered() const;
  void DeclineRevive();
  void Revive();                   // rebuilds the wall and resumes the battle
  void SetAllMonseterKnockback();  // clears the list of attackers; the spawner pushes the monsters away

  // ---- visuals ----
  void SetWall(float health);  // shows the damage; 1 is undamaged, 0 destroyed
  void Flash(float amount);
  float flash = 0.3f;  // how white a hit makes the wall, from 0 to 1
  FIELDS(flash)

 private:
  HPController_Wall* hp_ = nullptr;
  std::vector<MonsterController*> attackers_;
  ClipPlayer* rampartClip_ = nullptr;  // null if the stage's place has no such object
  std::vector<Visual*> wallVisuals_;
};

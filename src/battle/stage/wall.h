// The wall that the monsters attack. When it is destroyed, the player loses the battle, unless he uses a spare wall.
//
// The picture of the wall is the object "Rampart" in the templates in assets/templates/stages/places. The clip of this
// object starts with an undamaged wall and ends with a destroyed wall.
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
  void SetFlash(float strength) override;
  void OnUpdate(float seconds) override;

 private:
  void UpdateHealthDisplay();
  void OnChangeSkill(PassiveSkillType skill, int level);
  float skillRegenerationPercent_ = 0, relicRegenerationPercent_ = 0;  // of the maximum health, per second
  float missRatio_ = 0;  // the probability that a hit does no damage, from 0 to 1
  Subscription skillSubscription_;
};

class InGameWallController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;
  HPController_Wall& HP() const { return *hp_; }
  float GetFrontY() const;  // the y coordinate of the side that faces the field

  // Returns whether the wall is destroyed and the player can still use a spare wall.
  bool IsReviveOffered() const;
  void DeclineRevive();            // ends the battle
  void Revive();                   // resumes the battle with the spare wall
  void SetAllMonseterKnockback();  // shows the shock wave; the spawner pushes the monsters

  // ---- visuals ----
  void SetWall(float healthRatio);  // shows how damaged the wall is
  void Flash(float strength);       // covers the wall with white; from 0 to 1
  float flash = 0.3f;               // the strongest flash after a hit, from 0 to 1
  FIELDS(flash)

 private:
  HPController_Wall* hp_ = nullptr;
  std::vector<MonsterController*> attackers_;  // the monsters that touch the wall
  ClipPlayer* rampartClip_ = nullptr;          // null if the stage has no object "Rampart"
  std::vector<Visual*> wallVisuals_;
};

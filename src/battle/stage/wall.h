// The wall. Monsters that touch it strike it. When it has fallen, the battle is lost, unless the player may put up a
// spare wall: then he is asked.
//
// Its health and its side towards the field belong to the battle. Its look belongs to the place: the clip of "Rampart"
// leads from whole to broken.
#pragma once

#include "battle/actors/hp.h"
#include "battle/stage/in_game_stage.h"

class ClipPlayer;
class MonsterController;
class Visual;

class HPController_Wall : public HPController {
 public:
  HPController_Wall() { flashAnimationTime = 0.15f; }
  void Initialize(float baseHP) override;
  void Clear() override;
  void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false) override;
  void AddHP(float hp);
  float ShieldHP = 0;

 protected:
  void OnDamage(float damage) override;
  void SetFlash(float amount) override;
  void Frame(float seconds) override;

 private:
  void Changed();
  void OnChangeSkill(PassiveSkillType skill, int level);
  float recoveryRatio_ = 0, recoveryRelicRatio_ = 0;  // percent a second
  float missRatio_ = 0;                               // 0..1
  Subscription skills_;
};

class InGameWallController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;
  HPController_Wall& HP() const { return *hp_; }
  float Front() const;  // the height of its side towards the field, where its template puts it

  // It has fallen, and a spare wall is allowed: InGameSkillController::UseItem puts it up. The first answer counts.
  bool IsReviveOffered() const;
  void GiveUp();
  void Revive();                   // it stands again
  void SetAllMonseterKnockback();  // forgets who strikes it; the monsters are pushed away by the spawner

  // ---- looks ----
  void SetWall(float health);  // 1 is whole
  void Flash(float amount);
  float flash = 0.3f;  // how white a hit makes it
  FIELDS(flash)

 private:
  HPController_Wall* hp_ = nullptr;
  std::vector<MonsterController*> attackers_;
  ClipPlayer* rampart_ = nullptr;  // null if the place has none
  std::vector<Visual*> stones_;
};

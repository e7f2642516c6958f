// The monsters of the resource dungeons that are only hit: the stone, the vault, and the health bar of the small ones.
#pragma once

#include "battle/actors/health.h"
#include "engine/world/template.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class ClipPlayer;

// The health of the stone and the vault. So many hits would hide the object, so its damage numbers appear beside it,
// and its hit effects have a minimum interval.
class HPController_Monster_DungeonBoss : public HPController_Monster {
 public:
  void Initialize(float maxHP) override;
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;

  EffectType hitEffectType = EffectType::None;
  float hitEffectDelay = 0.15f;    // seconds between two hit effects
  std::vector<Ref<Object>> faces;  // the objects for full health, below two thirds, and below one third
  Ref<ClipPlayer> hitClip;         // the clip that plays after a hit
  SoundType damageSound = SoundType::None, deathSound = SoundType::None;  // for a new face, and for its death
  FIELDS_AFTER(HPController, hitEffectType, hitEffectDelay, faces, hitClip, damageSound, deathSound)

 protected:
  void Dead() override;

 private:
  void UpdateFace();
  void ShowHitEffect();
  Vec2 GetPointBeside() const;
  double lastEffectTime_ = -1;  // game seconds
  size_t faceIndex_ = 0;
};

// A small health bar above a monster, which is visible for `showTime` seconds after a hit.
class MonsterGauge : public Component {
 public:
  void Show(float ratio);

  Ref<Object> bar;     // one unit wide at full health
  float showTime = 2;  // seconds
  FIELDS(bar, showTime)

 protected:
  void Frame(float seconds) override;

 private:
  float remainingTime_ = 0;  // seconds
};

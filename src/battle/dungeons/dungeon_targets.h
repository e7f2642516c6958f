// The stone and the vault, which the heroes attack in resource dungeons, and the health bars of goblins.
#pragma once

#include "battle/actors/health.h"
#include "engine/world/template.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class ClipPlayer;

// The health of the stone or the vault. The damage numbers appear beside the object, so that they don't hide it.
class HPController_Monster_DungeonBoss : public HPController_Monster {
 public:
  void Initialize(float maxHP) override;
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;

  EffectType hitEffectType = EffectType::None;
  float hitEffectDelay = 0.15f;    // the shortest time between two hit effects, in seconds
  std::vector<Ref<Object>> faces;  // the pictures for nearly full health, below two thirds, and below one third
  Ref<ClipPlayer> hitClip;         // the clip that plays after a hit
  SoundType damageSound = SoundType::None;  // played when the face changes
  SoundType deathSound = SoundType::None;
  FIELDS_AFTER(HPController, hitEffectType, hitEffectDelay, faces, hitClip, damageSound, deathSound)

 protected:
  void Dead() override;

 private:
  void ShowFaceForHealth();
  void ShowHitEffect();
  Vec2 GetRandomPointBesideBody() const;
  double lastHitEffectTime_ = -1;  // game seconds
  size_t faceIndex_ = 0;
};

// A small health bar above a monster. The bar is visible for `showTime` seconds after a hit.
class MonsterGauge : public Component {
 public:
  void Show(float healthRatio);

  Ref<Object> bar;     // one unit wide at full health
  float showTime = 2;  // seconds
  FIELDS(bar, showTime)

 protected:
  void OnUpdate(float seconds) override;

 private:
  float remainingTime_ = 0;  // seconds
};

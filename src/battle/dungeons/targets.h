// The stone and the vault: they stand there, are hit, and show it.
#pragma once

#include "battle/actors/hp.h"
#include "engine/world/template.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class ClipPlayer;

// Its face has to stay visible under steady fire, so numbers come up beside it, and sparks not with every hit.
class HPController_Monster_DungeonBoss : public HPController_Monster {
 public:
  void Initialize(float maxHP) override;
  void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false) override;

  EffectType hitEffectType = EffectType::None;
  float hitEffectDelay = 0.15f;    // seconds from one spark to the next
  std::vector<Ref<Object>> faces;  // whole, below two thirds, below one third of its health
  Ref<ClipPlayer> shaken;          // plays at a hit
  SoundType cracks = SoundType::None, falls = SoundType::None;
  FIELDS_AFTER(HPController, hitEffectType, hitEffectDelay, faces, shaken, cracks, falls)

 protected:
  void Dead() override;

 private:
  void ShowFace();
  void ShowHit();
  Vec2 Beside() const;
  double lastSpark_ = -1;  // game seconds
  size_t face_ = 0;
};

// A small bar over somebody's head that shows for a moment what a hit has left him.
class MonsterGauge : public Component {
 public:
  void Show(float ratio);

  Ref<Object> bar;  // one unit wide when full
  float showTime = 2;
  FIELDS(bar, showTime)

 protected:
  void Frame(float seconds) override;

 private:
  float left_ = 0;  // seconds
};

/*
 * Shows damage to a dungeon target through changing faces, sparks, sounds and numbers, and runs a
 * small health bar that hides itself. TakeDamage drives the target: it lowers the health first and
 * then updates what depends on it.
 */
#include "battle/dungeons/targets.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/stage/channels.h"
#include "foundation/values/chance.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"

COMPONENT(HPController_Monster_DungeonBoss)
COMPONENT(MonsterGauge)

void HPController_Monster_DungeonBoss::Initialize(float maxHP) {
  HPController_Monster::Initialize(maxHP);
  ShowFace();
}

void HPController_Monster_DungeonBoss::TakeDamage(const DamageSource& deed, float damage, bool critical,
                                                  bool instantDeath) {
  if (!instantDeath) damage = Defend(damage);
  InGameStage& stage = *InGameStage::Instance();
  // Has to come before OnDamage, while CurHP is still the health before the hit. A hit of 100 on
  // 30 remaining health counts as 30.
  if (deed.hero != CharacterType::None)
    stage.Board->AddCharacterDamageMeter(deed.hero, deed.step, std::min(CurHP, damage));
  OnDamage(damage);
  ActiveFlashEffect();
  ShowHit();
  if (ActiveState && CurHP <= 0) Dead();
  CurHP = std::max(CurHP, 0.f);
  ShowFace();
  stage.Delegate->BossInfoChange.Execute();
  ShowDamage(deed, Beside(), damage, critical, instantDeath);
}

void HPController_Monster_DungeonBoss::ShowFace() {
  const size_t wanted = HPRatio() >= 0.66f ? 0 : HPRatio() >= 0.33f ? 1 : 2;
  // Stops here while the face stays the same, so the sound below plays at a change and not at each
  // hit.
  if (std::exchange(face_, wanted) == wanted) return;
  for (size_t i = 0; i < faces.size(); ++i) faces[i]->SetActive(i == wanted);
  if (CurHP > 0) SoundManager::ActiveSound(cracks);
}

// The battle is silent from now on, but for this.
void HPController_Monster_DungeonBoss::Dead() {
  HPController_Monster::Dead();
  SoundManager::ActiveSound(falls, true, -1, true);
}

void HPController_Monster_DungeonBoss::ShowHit() {
  const double now = GetWorld().time.game;
  // Hits that come too soon skip both the spark and the shaking, but their damage still counts.
  if (now - lastSpark_ < hitEffectDelay) return;
  lastSpark_ = now;
  if (hitEffectType != EffectType::None) EffectManager::Generate(hitEffectType, monster_->RandomPoint());
  if (shaken) shaken->Play();
}

Vec2 HPController_Monster_DungeonBoss::Beside() const {
  const Rect& body = Owner().Get<Collider>()->Bounds();
  const float height = GetRandom().Float(0.1f, 0.85f), away = GetRandom().Float(0.2f, 1);
  return {GetRandom().Chance(0.5f) ? body.min.x - away : body.max.x + away, body.min.y + height * body.Size().y};
}

// ---- the small bar ----

void MonsterGauge::Show(float ratio) {
  bar->SetScale({std::clamp(ratio, 0.f, 1.f), 1});
  // Moves the shrunken bar so that its left end stays in place: at 0.5 the center moves to -0.25,
  // and the bar reaches from -0.5 to 0.
  bar->SetPosition({(ratio - 1) / 2, bar->Position().y});
  left_ = showTime;
  Owner().SetActive(ratio > 0);
}

void MonsterGauge::Frame(float seconds) {
  if ((left_ -= seconds) < 0) Owner().SetActive(false);
}

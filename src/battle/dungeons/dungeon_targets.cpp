/*
 * Handles hits on a large dungeon target and makes them visible: by one of three pictures, a hit
 * effect with a limited rate, sounds, and a number beside the body. TakeDamage drives all of this,
 * and Initialize selects the picture for the starting health. The health bar is independent of it:
 * Show scales the bar and restarts its timer, and OnUpdate hides it when the time is up.
 */
#include "battle/dungeons/dungeon_targets.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/stage/display_values.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"

COMPONENT(HPController_Monster_DungeonBoss)
COMPONENT(MonsterGauge)

void HPController_Monster_DungeonBoss::Initialize(float maxHP) {
  HPController_Monster::Initialize(maxHP);
  ShowFaceForHealth();
}

void HPController_Monster_DungeonBoss::TakeDamage(const DamageSource& source, float damage, bool critical,
                                                  bool instantDeath) {
  if (!instantDeath) damage = GetDamageAfterDefense(damage);
  InGameStage& stage = *InGameStage::Instance();
  // Counts at most the health that is left, so it has to come before OnDamage: a hit of 80 on 30
  // health counts as 30.
  if (source.hero != CharacterType::None)
    stage.Board->AddCharacterDamageMeter(source.hero, source.heroStep, std::min(CurHP, damage));
  OnDamage(damage);
  ActiveFlashEffect();
  ShowHitEffect();
  if (ActiveState && CurHP <= 0) Dead();
  // A hit can leave CurHP below 0. It is raised to 0 before the face and the listeners of
  // BossInfoChange read it.
  CurHP = std::max(CurHP, 0.f);
  ShowFaceForHealth();
  stage.Delegate->BossInfoChange.Execute();
  ShowDamage(source, GetRandomPointBesideBody(), damage, critical, instantDeath);
}

void HPController_Monster_DungeonBoss::ShowFaceForHealth() {
  const size_t newFaceIndex = HPRatio() >= 0.66f ? 0 : HPRatio() >= 0.33f ? 1 : 2;
  // faceIndex_ starts at 0, so nothing is switched at full health. The template must therefore
  // show the first picture from the start.
  if (newFaceIndex == faceIndex_) return;
  faceIndex_ = newFaceIndex;
  for (size_t i = 0; i < faces.size(); ++i) faces[i]->SetActive(i == newFaceIndex);
  if (CurHP > 0) SoundManager::ActiveSound(damageSound);
}

void HPController_Monster_DungeonBoss::Dead() {
  constexpr bool endsWithScene = true, ignoresMute = true;  // the slow motion after the death mutes all other sounds
  constexpr float unlimitedSeconds = -1;
  HPController_Monster::Dead();
  SoundManager::ActiveSound(deathSound, endsWithScene, unlimitedSeconds, ignoresMute);
}

void HPController_Monster_DungeonBoss::ShowHitEffect() {
  const double now = GetWorld().time.game;
  // Only a shown effect restarts the delay. With 0.15 seconds, hits at 1.0, 1.1 and 1.2 give
  // effects at 1.0 and 1.2.
  if (now - lastHitEffectTime_ < hitEffectDelay) return;
  lastHitEffectTime_ = now;
  if (hitEffectType != EffectType::None) EffectManager::Generate(hitEffectType, monster_->GetRandomPointInBody());
  if (hitClip) hitClip->Play();
}

Vec2 HPController_Monster_DungeonBoss::GetRandomPointBesideBody() const {
  const Rect& body = Owner().Get<Collider>()->Bounds();
  const float heightRatio = GetRandom().Float(0.1f, 0.85f), distance = GetRandom().Float(0.2f, 1);
  const bool isLeft = GetRandom().Chance(0.5f);
  return {isLeft ? body.min.x - distance : body.max.x + distance, body.min.y + heightRatio * body.Size().y};
}

// ---- the health bar ----

void MonsterGauge::Show(float healthRatio) {
  bar->SetScale({std::clamp(healthRatio, 0.f, 1.f), 1});
  // The bar shrinks around its center, so it moves left by half of the lost width. At 0.6 its
  // center is at -0.2, and it reaches from -0.5 to 0.1.
  bar->SetPosition({(healthRatio - 1) / 2, bar->Position().y});  // keeps the left end at the same place
  remainingTime_ = showTime;
  Owner().SetActive(healthRatio > 0);
}

void MonsterGauge::OnUpdate(float seconds) {
  if ((remainingTime_ -= seconds) < 0) Owner().SetActive(false);
}

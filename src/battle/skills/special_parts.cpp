/*
 * Contains the logic of three independent parts. The jumping projectile counts down
 * remainingJumps_ at each hit and asks GetNearMonster for its next target. The buff remembers each
 * hero and effect in buffedHeroes_, so that RemoveBuff can undo exactly what Execute did, whether
 * the time runs out, the part restarts or the cast ends. The clock part remembers whether it has
 * stopped the clock itself.
 */
#include "battle/skills/special_parts.h"

#include <cmath>
#include <limits>

#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/skills/hits.h"
#include "battle/skills/movers.h"
#include "battle/stage/clock.h"
#include "engine/world/world.h"
#include "media/effect_manager.h"

COMPONENT(SkillFunction_Copy_Leap)
COMPONENT(SkillFunction_Copy_Buff)
COMPONENT(SkillFunction_HoldClock)

// ---- jumps ----

void SkillFunction_Copy_Leap::Execute() {
  SkillFunction_Copy::Execute();
  // With no column and a bonus of 2, there are 3 jumps, so the projectile can hit 4 times.
  remainingJumps_ =
      (reflectIndex ? Skill->GetCount(reflectIndex) : 1) + Skill->GetBonusCount(UpgradeAbilityType::Skill_ReboundCount);
}

void SkillFunction_Copy_Leap::OnCollision(MonsterController* monster, SkillFunction_OnHit& hit) {
  auto* trace = Find<SkillFunction_Move_Trace>();
  // During a jump, the hit goes to the target of the jump, whichever monster was touched.
  if (trace) monster = trace->Target();
  // Before the first jump, the projectile passes dead monsters. A jump ends at its target also if the target has died
  // on the way, and the next jump starts there.
  if (!hit.OnHit(monster) && !trace) return;
  ++hitCount_;
  MonsterController* next = remainingJumps_-- > 0 && leap ? GetNearMonster(monster) : nullptr;
  if (!next) return ReturnFromHit();
  // Only the first jump changes the phase. The mover is looked up afterwards, because it must be
  // the one that carries out the jump.
  if (leap.Get() != currentPhase_) BeginPhase(leap.Get());
  if (auto* move = Find<SkillFunction_Move>()) move->SetTarget(*next);
}

MonsterController* SkillFunction_Copy_Leap::GetNearMonster(const MonsterController* last) {
  const Vec2 center = Find<SkillFunction>()->Owner().WorldPosition();
  const Vec2 direction = Find<SkillFunction>()->Owner().WorldMatrix().TransformVector({1, 0}).Normalized();
  const float range = rangeIndex ? Skill->GetValue(rangeIndex) : 5;
  // The column has the full angle: 90 allows 45 degrees to each side. No cosine is as low as -2,
  // so without a column all directions pass.
  const float minCosine = angleIndex ? std::cos(ToRadians(Skill->GetValue(angleIndex) / 2)) : -2;
  Overlaps& overlaps = GetWorld().GetOverlaps();
  overlaps.FindInCircle(center, range, overlaps.GetLayerMask("Enemy"), foundColliders_);
  MonsterController* best = nullptr;
  float minDistance = std::numeric_limits<float>::max();
  for (Collider* other : foundColliders_) {
    MonsterController* monster = other->Owner().Get<MonsterController>();
    if (!monster || monster == last || !monster->IsAlive()) continue;
    const Vec2 offset = monster->GetCenter() - center;
    // With an angle, the direction decides instead of the distance. A monster 10 degrees off the
    // course costs about 0.015 and wins against a closer one at 30 degrees, which costs about
    // 0.134.
    const float cosine = offset.Normalized().Dot(direction), distance = angleIndex ? 1 - cosine : offset.Length();
    if (cosine <= minCosine || offset.Length() > range) continue;
    if (distance < minDistance || (distance == minDistance && monster->Id() < best->Id()))
      best = monster, minDistance = distance;
  }
  return best;
}

// ---- heroes ----

void SkillFunction_Copy_Buff::Execute() {
  SkillFunction_Copy::Execute();
  // If the part starts again during a buff, the old entries must go first, or the heroes would be
  // listed twice.
  RemoveBuff();
  remainingTime_ = Skill->GetValue(buffTimeIndex);
  const float value = Skill->GetValue(buffValueIndex) + Skill->GetUpgrade(UpgradeAbilityType::Skill_Buff);
  const int count = std::max(0, Skill->GetCount(targetCountIndex));
  for (CharacterController* hero : InGameStage::Instance()->Board->GetCharacterController(count)) {
    hero->Buff->AddBuff(buffType, Id(), value);
    Effect* aura = EffectManager::Generate(EffectType::InGameEffect_DamageBuff);
    if (aura) aura->Follow(hero->Owner());
    buffedHeroes_.push_back({hero, aura});
  }
}

void SkillFunction_Copy_Buff::Frame(float seconds) {
  // The time runs only while the projectile is playing. Once it is below 0, the first condition
  // stops further calls, so the end is handled once.
  if (remainingTime_ < 0 || !IsPlaying() || (remainingTime_ -= seconds) >= 0) return;
  RemoveBuff();
  CopyReturn();
}

void SkillFunction_Copy_Buff::RemoveBuff() {
  for (const BuffedHero& target : buffedHeroes_) {
    // The handles are checked because a hero or an effect can be gone before the buff ends.
    if (target.hero) target.hero->Buff->RemoveBuff(buffType, Id());
    if (target.aura) EffectManager::Return(*target.aura);
  }
  buffedHeroes_.clear();
}

void SkillFunction_Copy_Buff::Clear() {
  RemoveBuff();
  SkillFunction_Copy::Clear();
}

// ---- the clock ----

void SkillFunction_HoldClock::SetClockPaused(bool isPaused) {
  // Acts only on a change, so OnEnded followed by OnHidden starts the clock once, and a part that
  // never stopped the clock doesn't start it.
  if (std::exchange(isClockPaused_, isPaused) == isPaused || !InGameStage::IsInstance()) return;
  InGameStage::Instance()->Time->TimeFlow_Skill = !isPaused;
}

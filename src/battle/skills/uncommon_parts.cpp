/*
 * Implements a projectile that chains hits, a timed bonus for heroes, and a switch for the
 * battle's clock. In the chain, Execute sets the number of jumps, and each counted hit in
 * OnCollision uses one up and either sends the projectile to the monster from GetNearMonster or
 * ends it. The bonus lives in buffedHeroes_ from Execute until RemoveBuff, which OnUpdate, Clear
 * and a new Execute call. The clock part keeps its own flag, so that repeated calls have no
 * effect.
 */
#include "battle/skills/uncommon_parts.h"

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
  remainingLeaps_ = (leapCountColumn != noColumn ? Skill->GetCount(leapCountColumn) : 1) +
                    Skill->GetRoundedUpgradeValue(UpgradeAbilityType::Skill_ReboundCount);
}

void SkillFunction_Copy_Leap::OnCollision(MonsterController* monster, SkillFunction_OnHit& hitFunction) {
  const auto* leapMover = FindSkillFunctionInCurrentPhase<SkillFunction_Move_Trace>();
  const bool isLeaping = leapMover != nullptr;
  // On a jump, the touched monster is replaced by the mover's target, so a monster in between
  // doesn't take the hit.
  if (isLeaping) monster = leapMover->Target();
  const bool hasHitMonster = hitFunction.OnHit(monster);
  // Before its first jump, the projectile flies past dead monsters. A jump ends at its target, even if the target is
  // dead.
  if (!hasHitMonster && !isLeaping) return;
  ++hitCount_;
  // The counter is compared before it goes down. With 1 jump, the first hit sees 1 and jumps, and
  // the second sees 0 and ends the projectile.
  const bool canLeap = remainingLeaps_-- > 0 && leapPhase;
  MonsterController* nextMonster = canLeap ? GetNearMonster(monster) : nullptr;
  if (!nextMonster) return ReturnAfterLastHit();
  if (leapPhase.Get() != currentPhaseObject_) BeginPhase(leapPhase.Get());
  // The search must follow BeginPhase, since it looks in the current phase. Further jumps stay in
  // leapPhase and only get a new target.
  if (auto* nextMover = FindSkillFunctionInCurrentPhase<SkillFunction_Move>()) nextMover->SetTarget(*nextMonster);
}

MonsterController* SkillFunction_Copy_Leap::GetNearMonster(const MonsterController* previousMonster) {
  const Vec2 center = FindSkillFunctionInCurrentPhase<SkillFunction>()->Owner().WorldPosition();
  const Vec2 direction =
      FindSkillFunctionInCurrentPhase<SkillFunction>()->Owner().WorldMatrix().TransformVector({1, 0}).Normalized();
  constexpr float defaultRange = 5, cosineForAllDirections = -2;
  const float range = rangeColumn != noColumn ? Skill->GetValue(rangeColumn) : defaultRange;
  // Half of the angle lies on each side of the direction of flight: a value of 60 gives a limit of
  // cos(30), about 0.87.
  const float minCosine = searchAngleColumn != noColumn ? std::cos(ToRadians(Skill->GetValue(searchAngleColumn) / 2))
                                                        : cosineForAllDirections;
  CollisionSystem& collisionSystem = GetWorld().GetCollisionSystem();
  collisionSystem.FindInCircle(center, range, collisionSystem.GetLayerMask("Enemy"), foundColliders_);
  MonsterController* nearest = nullptr;
  float minCost = std::numeric_limits<float>::max();
  for (Collider* other : foundColliders_) {
    MonsterController* monster = other->Owner().Get<MonsterController>();
    if (!monster || monster == previousMonster || !monster->IsAlive()) continue;
    const Vec2 offset = monster->GetCenter() - center;
    // The cost is the distance, or with a search angle, the deviation from the direction of
    // flight. It is 0 straight ahead and 1 at 90 degrees, so a far monster straight ahead is
    // preferred to a near one at the side.
    const float cosine = offset.Normalized().Dot(direction),
                cost = searchAngleColumn != noColumn ? 1 - cosine : offset.Length();
    // The range is checked again for the monster's center, because the search in the circle works
    // with colliders.
    if (cosine <= minCosine || offset.Length() > range) continue;
    // If the costs are equal, the lower Id wins, so the result doesn't depend on the order of
    // foundColliders_.
    if (cost < minCost || (cost == minCost && monster->Id() < nearest->Id())) nearest = monster, minCost = cost;
  }
  return nearest;
}

// ---- heroes ----

void SkillFunction_Copy_Buff::Execute() {
  SkillFunction_Copy::Execute();
  // Takes back the bonus of an earlier start before the list is filled again. Otherwise a restart
  // would add a second entry for the same hero.
  RemoveBuff();
  remainingTime_ = Skill->GetValue(buffTimeColumn);
  const float bonusPercent = Skill->GetValue(buffValueColumn) + Skill->GetUpgradeValue(UpgradeAbilityType::Skill_Buff);
  const int heroCount = std::max(0, Skill->GetCount(targetCountColumn));
  for (CharacterController* hero : InGameStage::Instance()->Board->GetCharacterController(heroCount)) {
    // RemoveBuff passes the same buffType and Id() to find this bonus again, so neither may change
    // while the buff lasts.
    hero->Buff->AddBuff(buffType, Id(), bonusPercent);
    Effect* aura = EffectManager::Generate(EffectType::InGameEffect_DamageBuff);
    if (aura) aura->Follow(hero->Owner());
    buffedHeroes_.push_back({hero, aura});
  }
}

void SkillFunction_Copy_Buff::OnUpdate(float seconds) {
  // A negative time means that the buff is already over. Without this check, CopyReturn would be
  // called again in each later frame.
  if (remainingTime_ < 0 || !IsPlaying()) return;
  remainingTime_ -= seconds;
  if (remainingTime_ >= 0) return;
  RemoveBuff();
  CopyReturn();
}

void SkillFunction_Copy_Buff::RemoveBuff() {
  for (const BuffedHero& buffed : buffedHeroes_) {
    if (buffed.hero) buffed.hero->Buff->RemoveBuff(buffType, Id());
    if (buffed.aura) EffectManager::Return(*buffed.aura);
  }
  // The empty list makes another call harmless, for example when Clear follows after the time has
  // run out.
  buffedHeroes_.clear();
}

void SkillFunction_Copy_Buff::Clear() {
  // If the cast ends before the time is over, this is where the heroes lose the bonus.
  RemoveBuff();
  SkillFunction_Copy::Clear();
}

// ---- the clock ----

void SkillFunction_HoldClock::SetClockPaused(bool isPaused) {
  const bool wasPaused = std::exchange(isClockPaused_, isPaused);
  // The flag has already changed at this point, even if there is no stage whose clock could be
  // set.
  if (wasPaused == isPaused || !InGameStage::IsInstance()) return;
  InGameStage::Instance()->Time->TimeFlow_Skill = !isPaused;
}

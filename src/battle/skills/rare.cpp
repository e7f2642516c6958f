#include "battle/skills/rare.h"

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

// ---- leaps ----

void SkillFunction_Copy_Leap::Execute() {
  SkillFunction_Copy::Execute();
  reflectCount_ =
      (reflectIndex ? Skill->Count(reflectIndex) : 1) + Skill->GetBonusCount(UpgradeAbilityType::Skill_ReboundCount);
}

void SkillFunction_Copy_Leap::OnCollision(MonsterController* monster, SkillFunction_OnHit& hit) {
  auto* trace = Find<SkillFunction_Move_Trace>();
  if (trace) monster = trace->Target();
  // In free flight it passes the fallen; a leap counts also when its monster fell on the way.
  if (!hit.OnHit(monster) && !trace) return;
  ++hits_;
  MonsterController* next = reflectCount_-- > 0 && leap ? GetNearMonster(monster) : nullptr;
  if (!next) return ReturnFromHit();
  if (leap.Get() != now_) BeginPhase(leap.Get());
  if (auto* move = Find<SkillFunction_Move>()) move->SetTarget(*next);
}

MonsterController* SkillFunction_Copy_Leap::GetNearMonster(const MonsterController* last) {
  const Vec2 middle = Find<SkillFunction>()->Owner().WorldPosition();
  const Vec2 ahead = Find<SkillFunction>()->Owner().WorldMatrix().Vector({1, 0}).Normalized();
  const float range = rangeIndex ? Skill->Value(rangeIndex) : 5;
  const float cone = angleIndex ? std::cos(ToRadians(Skill->Value(angleIndex) / 2)) : -2;
  Overlaps& overlaps = GetWorld().GetOverlaps();
  overlaps.InCircle(middle, range, overlaps.Mask("Enemy"), found_);
  MonsterController* best = nullptr;
  float least = std::numeric_limits<float>::max();
  for (Collider* other : found_) {
    MonsterController* monster = other->Owner().Get<MonsterController>();
    if (!monster || monster == last || !monster->IsLive()) continue;
    const Vec2 way = monster->GetCenter() - middle;
    const float straight = way.Normalized().Dot(ahead), distance = angleIndex ? 1 - straight : way.Length();
    if (straight <= cone || way.Length() > range) continue;
    if (distance < least || (distance == least && monster->Id() < best->Id())) best = monster, least = distance;
  }
  return best;
}

// ---- heroes ----

void SkillFunction_Copy_Buff::Execute() {
  SkillFunction_Copy::Execute();
  RemoveBuff();
  time_ = Skill->Value(buffTimeIndex);
  const float value = Skill->Value(buffValueIndex) + Skill->Upgrade(UpgradeAbilityType::Skill_Buff);
  const int count = std::max(0, Skill->Count(targetCountIndex));
  for (CharacterController* hero : InGameStage::Instance()->Board->GetCharacterController(count)) {
    hero->Buff->AddBuff(buffType, Id(), value);
    Effect* aura = EffectManager::Generate(EffectType::InGameEffect_DamageBuff);
    if (aura) aura->Follow(hero->Owner());
    targetList_.push_back({hero, aura});
  }
}

void SkillFunction_Copy_Buff::Frame(float seconds) {
  if (time_ < 0 || !IsPlaying() || (time_ -= seconds) >= 0) return;
  RemoveBuff();
  CopyReturn();
}

void SkillFunction_Copy_Buff::RemoveBuff() {
  for (const Target& target : targetList_) {
    if (target.hero) target.hero->Buff->RemoveBuff(buffType, Id());
    if (target.aura) EffectManager::Return(*target.aura);
  }
  targetList_.clear();
}

void SkillFunction_Copy_Buff::Clear() {
  RemoveBuff();
  SkillFunction_Copy::Clear();
}

// ---- the clock ----

void SkillFunction_HoldClock::SetClockPaused(bool holds) {
  if (std::exchange(holds_, holds) == holds || !InGameStage::IsInstance()) return;
  InGameStage::Instance()->Time->TimeFlow_Skill = !holds;
}

#include "battle/skills/copy.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/skills/hits.h"
#include "battle/skills/spawner.h"
#include "foundation/values/chance.h"

COMPONENT(SkillFunction_Copy)

void SkillFunction::Tell(SkillNews news, Collider* other, std::string_view event) {
  if (copy) copy->Hear(*this, news, other, event);
}

void SkillFunction_Copy::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  for (Object* object : Owner().Children()) {
    Stage& stage = stages_.emplace_back(object, object->Position());
    Collect(*object, stage);
    for (SkillFunction* part : stage.parts) part->copy = this, part->Initialize(skillController);
  }
}

// What a copy launches on its way is no part of it.
void SkillFunction_Copy::Collect(Object& object, Stage& stage) {
  if (object.Get<SkillFunction_Copy>()) return;
  for (Component* component : object.Components())
    if (SkillFunction* part = dynamic_cast<SkillFunction*>(component)) stage.parts.push_back(part);
  for (Object* child : object.Children()) Collect(*child, stage);
}

void SkillFunction_Copy::Execute() {
  isOut_ = false;
  now_ = nullptr;
  penetrationHitCount_ = penetrationHitCountIndex ? Skill->Count(penetrationHitCountIndex) : 1;
  penetrationHitCount_ += Skill->MoreOf(UpgradeAbilityType::Skill_PenetrateCount);
  const float blast = Skill->Upgrade(UpgradeAbilityType::Skill_Boom);
  isBoom_ = boomObject && (boom || blast > 0);
  if (isBoom_) boomObject->SetScale(blast > 0 ? blast : 1);
  for (CopyRule& rule : rules) rule.came = 0;
  for (const Stage& stage : stages_) {
    stage.object->SetActive(false);
    stage.object->SetPosition(stage.home);
  }
  float wait = Skill->Value(delayTimeIndex) * float(No);
  if (randomTimeRange != Vec2()) wait += Chance().Float(randomTimeRange.x, randomTimeRange.y);
  if (wait <= 0) return BeginStage(start.Get());
  BeginStage(idle.Get());
  Start(Wait(wait));
}

Routine SkillFunction_Copy::Wait(float seconds) {
  co_await Seconds(seconds);
  BeginStage(start.Get());
}

void SkillFunction_Copy::Clear() {
  isOut_ = true;
  for (const Stage& stage : stages_)
    for (SkillFunction* part : stage.parts) part->Clear();
}

void SkillFunction_Copy::CopyReturn() {
  if (!std::exchange(isOut_, true)) spawner_->Back(*this);
}

// ---- stages ----

const SkillFunction_Copy::Stage* SkillFunction_Copy::StageOf(const Object* object) const {
  const auto found = std::find_if(stages_.begin(), stages_.end(), [&](auto& stage) { return stage.object == object; });
  return found == stages_.end() ? nullptr : &*found;
}

void SkillFunction_Copy::BeginStage(Object* next) {
  if (!next) return;
  if (now_ && now_ != next) {
    next->SetWorldPosition(now_->WorldPosition());
    now_->SetActive(false);
  }
  now_ = next;
  ShowStage(*next);
}

void SkillFunction_Copy::ShowStage(Object& object) {
  object.SetActive(false);  // one that is still shown begins anew
  object.SetActive(true);
  if (const Stage* stage = StageOf(&object))
    for (SkillFunction* part : stage->parts) part->Execute();
}

void SkillFunction_Copy::SetDirection(Vec2 direction) {
  if (const Stage* stage = StageOf(now_))
    for (SkillFunction* part : stage->parts) part->SetDirection(direction);
}

// ---- news ----

void SkillFunction_Copy::Hear(const SkillFunction& part, SkillNews news, Collider* other, std::string_view event) {
  for (CopyRule& rule : rules) {
    if (isOut_ || !IsPlaying()) return;
    if (rule.on != news || !rule.of || !part.Owner().IsBelow(*rule.of)) continue;
    if (!rule.event.empty() && rule.event != event) continue;
    if (rule.timesIndex) {
      const int times = Skill->Count(rule.timesIndex) + Skill->MoreOf(UpgradeAbilityType::Skill_ReboundCount);
      if (++rule.came < times) continue;
    }
    Act(rule, other);
  }
}

void SkillFunction_Copy::Act(const CopyRule& rule, Collider* other) {
  MonsterController* monster = other ? other->Owner().Get<MonsterController>() : nullptr;
  SkillFunction_OnHit* hit = rule.to ? rule.to->Get<SkillFunction_OnHit>() : nullptr;
  const auto fail = [this] { Skill->Fail("hits with something that can't"); };
  switch (rule.act) {
    case CopyAct::Return: return CopyReturn();
    case CopyAct::Stage: return BeginStage(rule.to.Get());
    case CopyAct::Show:
      if (!rule.to) return;
      if (now_ && rule.to.Get() != now_) rule.to->SetWorldPosition(now_->WorldPosition());
      return ShowStage(*rule.to);
    case CopyAct::Hide: return rule.to ? rule.to->SetActive(false) : void();
    case CopyAct::Hit: return hit ? void(hit->OnHit(monster)) : fail();
    case CopyAct::HitTarget: return hit ? void(hit->OnHit(Skill->TargetUnit.Get())) : fail();
    case CopyAct::Collide: return hit ? OnCollision(monster, *hit) : fail();
    case CopyAct::Join: return !hit ? fail() : monster ? hit->AddHitList(*monster) : void();
    case CopyAct::Leave: return !hit ? fail() : monster ? hit->RemoveHitList(*monster) : void();
  }
}

void SkillFunction_Copy::OnCollision(MonsterController* monster, SkillFunction_OnHit& hit) {
  --penetrationHitCount_;
  if (isBoom_ && penetrationHitCount_ < 1) return BeginStage(boomObject.Get());
  const bool isLast = penetrationHitCount_ < 1 && !penetrationHit;
  const bool wasHit = hit.OnHit(monster);
  if (const float lost = Skill->Value(penetrationDamageReduceIndex); lost > 0)
    hit.PenerateReduceRatio += lost * (100 - hit.PenerateReduceRatio) / 100;
  if (isLast && wasHit) CopyReturn();
}

#include "battle/skills/copy.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/skills/hits.h"
#include "battle/skills/movers.h"
#include "battle/skills/spawner.h"
#include "battle/stage/camera.h"
#include "engine/view/particles.h"
#include "foundation/values/chance.h"

COMPONENT(SkillFunction_Copy)

void SkillFunction::Notify(SkillNews news, Collider* other, std::string_view event) {
  if (projectile) projectile->OnSkillEvent(*this, news, other, event);
}

bool SkillFunction::IsPlaying() const {
  return Skill && Skill->State == SkillState::Play && !(projectile && projectile->IsOut());
}
bool SkillFunction::IsFadingOut() const { return projectile && projectile->IsLeaving(); }

void SkillFunction_Copy::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  for (Object* object : Owner().Children()) {
    Phase& stage = stages_.emplace_back(object, object->Position());
    Collect(*object, stage);
    for (SkillFunction* part : stage.parts) part->projectile = this, part->Initialize(skillController);
  }
  for (const Visual* look : Owner().All<Visual>(true))
    if (!dynamic_cast<const Particles*>(look)) visuals_.push_back(look);
}

// What a copy launches on its way is no part of it.
void SkillFunction_Copy::Collect(Object& object, Phase& stage) {
  if (object.Get<SkillFunction_Copy>()) return;
  for (Component* component : object.Components())
    if (SkillFunction* part = dynamic_cast<SkillFunction*>(component)) stage.parts.push_back(part);
  for (Object* child : object.Children()) Collect(*child, stage);
}

void SkillFunction_Copy::Execute() {
  hasEnded_ = isLeaving_ = false;
  if (look_) look_->alpha = 1;
  now_ = nullptr;
  hits_ = 0;
  penetrationHitCount_ = penetrationHitCountIndex ? Skill->Count(penetrationHitCountIndex) : 1;
  penetrationHitCount_ += Skill->GetBonusCount(UpgradeAbilityType::Skill_PenetrateCount);
  const float blast = Skill->Upgrade(UpgradeAbilityType::Skill_Boom);
  isBoom_ = boomObject && (boom || blast > 0);
  if (isBoom_) boomObject->SetScale(blast > 0 ? blast : 1);
  for (ProjectileRule& rule : rules) rule.came = 0;
  for (const Phase& stage : stages_) {
    stage.object->SetActive(false);
    stage.object->SetPosition(stage.initialPosition);
  }
  float wait = Skill->Value(delayTimeIndex) * float(No);
  if (randomTimeRange != Vec2()) wait += GetRandom().Float(randomTimeRange.x, randomTimeRange.y);
  BeginPhase(wait <= 0 ? start.Get() : idle.Get());
  StartAtMuzzle();
  if (wait > 0) Start(Wait(wait));
}

void SkillFunction_Copy::StartAtMuzzle() {
  constexpr float reach = 2;
  if (!Skill->fromMuzzle || !now_ || spawner_->projectile || (now_ != idle.Get() && !Find<SkillFunction_Move>()))
    return;
  const Vec2 way = Skill->MuzzlePosition - now_->WorldPosition();
  if (way.SquaredLength() > reach * reach) return;
  if (!look_) look_ = &Appearance::GetOrAdd(Owner());
  look_->SlideInFrom(way);
}

Routine SkillFunction_Copy::Wait(float seconds) {
  co_await Seconds(seconds);
  BeginPhase(start.Get());
}

void SkillFunction_Copy::Clear() {
  hasEnded_ = true;
  for (const Phase& stage : stages_)
    for (SkillFunction* part : stage.parts) part->Clear();
}

// ---- the end ----

void SkillFunction_Copy::CopyReturn(ProjectileEnd end) {
  if (std::exchange(hasEnded_, true)) return;
  isLeaving_ = end == ProjectileEnd::FliesOn || (end == ProjectileEnd::Fades && IsVisible());
  if (isLeaving_) {
    for (const Phase& stage : stages_)
      for (SkillFunction* part : stage.parts) part->OnEnded();
    Start(FadeOut(end));
  } else {
    Deactivate();
  }
  spawner_->Back();
}

// Nearly all strikes have faded by their own clips.
bool SkillFunction_Copy::IsVisible() const {
  constexpr float little = 0.1f;
  return std::ranges::any_of(visuals_, [](const Visual* look) {
    if (!look->Owner().IsShown() || float(look->tint.a) < 255 * little) return false;
    const Matrix& place = look->Owner().WorldMatrix();
    return std::min(place.Vector({1, 0}).Length(), place.Vector({0, 1}).Length()) > little;
  });
}

bool SkillFunction_Copy::IsOnScreen() const {
  const Phase* stage = StageOf(now_);
  if (!stage) return false;
  const Rect seen = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
  return std::ranges::any_of(stage->parts, [&](const SkillFunction* part) {
    if (!dynamic_cast<const SkillFunction_Move*>(part)) return false;
    const Collider* collider = part->Owner().Get<Collider>();
    Vec2 rim{0.4f, 0.4f};  // pictures are larger than what hits
    if (collider) rim += collider->Bounds().Size() * 0.7f;
    return Rect{seen.min - rim, seen.max + rim}.Contains(part->Owner().WorldPosition());
  });
}

Routine SkillFunction_Copy::FadeOut(ProjectileEnd end) {
  constexpr float fading = 0.2f, glance = 0.05f;
  if (end == ProjectileEnd::FliesOn && IsOnScreen()) {
    for (int i = 0; i < 80 && IsOnScreen(); ++i) co_await Seconds(glance);
  } else {
    if (!look_) look_ = &Appearance::GetOrAdd(Owner());
    for (float left = fading; left > 0; left -= GetWorld().time.frame) {
      look_->alpha = left / fading;
      co_await NextFrame();
    }
  }
  Deactivate();
  if (Skill->State == SkillState::None) Skill->Return();  // it was the last that was seen
}

void SkillFunction_Copy::Deactivate() {
  isLeaving_ = false;
  Owner().SetActive(false);
  Owner().SetPosition({});
}

// ---- stages ----

const SkillFunction_Copy::Phase* SkillFunction_Copy::StageOf(const Object* object) const {
  const auto found = std::find_if(stages_.begin(), stages_.end(), [&](auto& stage) { return stage.object == object; });
  return found == stages_.end() ? nullptr : &*found;
}

void SkillFunction_Copy::BeginPhase(Object* next) {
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
  if (const Phase* stage = StageOf(&object))
    for (SkillFunction* part : stage->parts) part->Execute();
}

void SkillFunction_Copy::SetDirection(Vec2 direction) {
  if (const Phase* stage = StageOf(now_))
    for (SkillFunction* part : stage->parts) part->SetDirection(direction);
}

// ---- news ----

void SkillFunction_Copy::OnSkillEvent(const SkillFunction& part, SkillNews news, Collider* other,
                                      std::string_view event) {
  for (ProjectileRule& rule : rules) {
    if (hasEnded_ || !IsPlaying()) return;
    if (rule.on != news || !rule.of || !part.Owner().IsBelow(*rule.of)) continue;
    if (!rule.event.empty() && rule.event != event) continue;
    if (rule.timesIndex) {
      const int times = Skill->Count(rule.timesIndex) + Skill->GetBonusCount(UpgradeAbilityType::Skill_ReboundCount);
      if (++rule.came < times) continue;
    }
    Act(rule, other);
  }
}

static ProjectileEnd EndBy(SkillNews news) {
  if (news == SkillNews::OutOfCamera) return ProjectileEnd::FliesOn;
  return news == SkillNews::Enemy || news == SkillNews::Arrived ? ProjectileEnd::AtOnce : ProjectileEnd::Fades;
}

void SkillFunction_Copy::Act(const ProjectileRule& rule, Collider* other) {
  MonsterController* monster = other ? other->Owner().Get<MonsterController>() : nullptr;
  SkillFunction_OnHit* hit = rule.to ? rule.to->Get<SkillFunction_OnHit>() : nullptr;
  const auto fail = [this] { Skill->Fail("hits with something that can't"); };
  switch (rule.act) {
    case CopyAct::Return: return CopyReturn(EndBy(rule.on));
    case CopyAct::Stage: return BeginPhase(rule.to.Get());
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
  if (isBoom_ && penetrationHitCount_ < 1) return BeginPhase(boomObject.Get());
  const bool isLast = penetrationHitCount_ < 1 && !penetrationHit;
  const bool wasHit = hit.OnHit(monster);
  if (const float lost = Skill->Value(penetrationDamageReduceIndex); lost > 0)
    hit.PenerateReduceRatio += lost * (100 - hit.PenerateReduceRatio) / 100;
  hits_ += wasHit;
  if (isLast && wasHit) ReturnFromHit();
}

#include "battle/skills/copy.h"

#include "battle/actors/debuffs.h"
#include "battle/managers.h"
#include "battle/stage/detect.h"
#include "battle/stage/passives.h"
#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "foundation/function.h"
#include "services/effect_manager.h"
#include "services/sound_manager.h"

COMPONENT(SkillFunction_OnHit)
COMPONENT(SkillFunction_OnHit_Repeat)
COMPONENT(SkillFunction_Collision)
COMPONENT(SkillFunction_CastCollider)
COMPONENT(SkillFunction_CopyReturn)
COMPONENT(SkillFunction_Move)
COMPONENT(SkillFunction_Move_Trace)
COMPONENT(SkillFunction_Animator)
COMPONENT(SkillFunction_ActiveSound)
COMPONENT(SkillFunction_Copy)
COMPONENT(SkillFunction_Pick)
COMPONENT(SkillFunction_Move_GoToTarget)
COMPONENT(SkillSpawner)
COMPONENT(SkillFunction_Look)
COMPONENT(SkillFunction_Dim)

// ---- hits ----

bool SkillFunction_OnHit::OnHit(MonsterController* monster) {
  InGameSkillController& skills = *InGameStage::Instance()->Skill;
  const SkillDataInfo& info = Skill->Info;
  const bool critical = skills.GetCriticalChance(Skill->Upgrade(UpgradeAbilityType::Skill_CriticalRatio));
  if (!monster || !monster->IsLive()) return false;
  const float base = info.Damage + (monster->IsBoss ? info.BossAddDamage : 0);
  float damage = base * Skill->Value(damageIndex) / 100 * std::max(0.f, 100 - reduced_) / 100;
  if (critical) damage *= skills.GetCriticalDamage(Skill->Upgrade(UpgradeAbilityType::Skill_CriticalDamage)) * 0.01f;
  const Vec2 place = monster->GetClosetPosition(Owner().WorldPosition());
  if (damage > 0) monster->HP->TakeDamage(Skill->Caster, damage, critical);
  if (Effect* effect = EffectManager::Generate(hitEffectType, place)) {
    const float share = std::pow(std::clamp(damage / monster->HP->MaxHP, 0.f, 1.f), 0.9f);
    effect->Owner().SetScale(0.5f + 0.5f * share);
    // An ordinary hit has a look for each element: the child of that name.
    if (hitEffectType == EffectType::HitEffect_NormalHit)
      for (Object* look : effect->Owner().Children()) look->SetActive(look->Name() == Name(Skill->Caster.type));
  }
  if (hitDebuffType != DebuffType::None) {
    const float raw = Skill->Value(debuffValueIndex);
    const bool isPercent = hitDebuffType == DebuffType::ArmorReduction_Percent ||
                           hitDebuffType == DebuffType::MoveSpeedReduction_Percent;
    OnHitDebuff(*monster, Skill->Count(debuffCountIndex), isPercent ? raw : base * raw / 100,
                Skill->Value(debuffTimeIndex));
  }
  if (hitSoundType != SoundType::None) SoundManager::ActiveSound(hitSoundType);
  if (const float lost = Skill->Value(reduceIndex); reduceIndex && lost > 0) reduced_ += lost * (100 - reduced_) / 100;
  return true;
}

void SkillFunction_OnHit::OnHitDebuff(MonsterController& monster, int count, float value, float time) {
  monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, time);
}

// Whoever stays inside carries this part's debuff once.
void SkillFunction_OnHit_Repeat::OnHitDebuff(MonsterController& monster, int count, float value, float time) {
  const auto own = std::find_if(laid_.begin(), laid_.end(), [&](auto& entry) { return entry.first == &monster; });
  const uint32_t no = monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, time);
  if (!no) return;
  if (own == laid_.end()) return void(laid_.push_back({monster, no}));
  monster.Buff->DeregistDebuff(std::exchange(own->second, no));
}

void SkillFunction_OnHit_Repeat::Clear() {
  for (const auto& [monster, no] : laid_)
    if (monster) monster->Buff->DeregistDebuff(no);
  laid_.clear();
  inside_.clear();
  left_ = -1;
}

void SkillFunction_OnHit_Repeat::Execute() {
  SkillFunction_OnHit::Execute();
  wait_ = Skill->Value(startWaitIndex);
  left_ = Skill->Count(countIndex);
}

void SkillFunction_OnHit_Repeat::Frame(float seconds) {
  if (left_ < 0 || !Skill || !Skill->IsPlaying) return;
  wait_ -= seconds;
  if (wait_ > 0) return;
  if (left_-- == 0) return news(SkillNews::End, nullptr, "");
  wait_ += Skill->Value(intervalIndex);
  const auto inside = inside_;  // a death may change the list
  for (const Handle<MonsterController>& monster : inside)
    if (monster) OnHit(monster.Get());
}

// ---- who is touched ----

void SkillFunction_Collision::Initialize(SkillController& owner) {
  SkillFunction::Initialize(owner);
  Collider& collider = *Owner().Get<Collider>();
  Listen(collider.entered, [this](Collider& other) {
    if (!Skill->IsPlaying) return;
    news(other.layer == "OutOfCamera" ? SkillNews::OutOfCamera : SkillNews::Enemy, &other, "");
  });
  Listen(collider.exited, [this](Collider& other) {
    if (Skill->IsPlaying && other.layer == "Enemy") news(SkillNews::EnemyLeaves, &other, "");
  });
}

Routine SkillFunction_CastCollider::Cast() {
  if (delayTime > 0) co_await Seconds(delayTime);
  co_await NextFrame();
  Overlaps& overlaps = GetWorld().GetOverlaps();
  static const uint32_t enemies = overlaps.Mask("Enemy");
  std::vector<Collider*> found, hit;
  for (const Shape& shape : shapes) {
    overlaps.InShape(shape, Owner().WorldMatrix(), enemies, found);
    for (Collider* other : found)
      if (std::find(hit.begin(), hit.end(), other) == hit.end()) hit.push_back(other);
  }
  for (Collider* other : hit) {
    if (!Skill->IsPlaying) break;
    news(SkillNews::Enemy, other, "");
  }
}

Routine SkillFunction_CopyReturn::Count() {
  co_await Seconds(timeIndex ? Skill->Value(timeIndex) : returnTime);
  news(SkillNews::Time, nullptr, "");
}

// ---- movers ----

float SkillFunction_Move::Speed() const {
  const float row = Skill->Value(speedIndex);
  return row > 0 ? row : speed;
}

void SkillFunction_Move::Execute() {
  SetDirection(straight ? Vec2{0, 1} : Skill->TargetPosition - Owner().WorldPosition());
}

void SkillFunction_Move::SetDirection(Vec2 direction) {
  Owner().Get<Body>()->velocity = direction.Normalized() * Speed();
  if (direction != Vec2()) Owner().SetRotation(AngleOf(direction));
}

void SkillFunction_Move_Trace::Execute() {
  target_ = Skill->TargetUnit;
  goal_ = Skill->TargetPosition;
}

void SkillFunction_Move_Trace::Frame(float seconds) {
  if (!Skill || !Skill->IsPlaying) return;
  if (target_ && target_->IsLive())
    goal_ = target_->Middle();
  else
    target_ = nullptr;
  const Vec2 at = Owner().WorldPosition(), way = goal_ - at;
  const float step = Speed() * seconds;
  if (way.Length() <= std::max(step, 0.1f)) {
    Owner().SetWorldPosition(goal_);
    return news(SkillNews::Arrived, nullptr, "");
  }
  Owner().SetWorldPosition(at + way.Normalized() * step);
  Owner().SetRotation(AngleOf(way));
}

void SkillFunction_Pick::Execute() {
  InGameMonsterDetectController& detect = *InGameStage::Instance()->Detect;
  target_ = follow ? Skill->TargetUnit.Get() : detect.GetRandomTargetMonster(window.x, window.y);
  Owner().SetWorldPosition((target_ ? target_->Middle() : Skill->TargetPosition) + Chance().InCircle(scatter));
}
void SkillFunction_Pick::Frame(float) {
  if (follow && target_ && target_->IsLive()) Owner().SetWorldPosition(target_->Middle());
}

void SkillFunction_Move_GoToTarget::Execute() {
  const Vec2 at = Owner().WorldPosition();
  from_ = way == SkillWay::Fall ? at + Vec2{Chance().Float(-1, 1), height} : at;
  to_ = way == SkillWay::Fall ? at : way == SkillWay::Lob ? Vec2{Chance().Float(-4, 4), Chance().Float(-2, 6)} : Skill->TargetPosition;
  length_ = std::max(0.01f, (to_ - from_).Length() / speed);
  time_ = 0;
  Owner().SetWorldPosition(from_);
}
void SkillFunction_Move_GoToTarget::Frame(float seconds) {
  if (time_ >= length_ || !Skill || !Skill->IsPlaying) return;
  time_ += seconds;
  const float ratio = std::min(1.f, time_ / length_);
  Owner().SetWorldPosition(Lerp(from_, to_, ratio) + Vec2{0, way == SkillWay::Lob ? height * 4 * ratio * (1 - ratio) / 3 : 0});
  if (ratio >= 1) news(SkillNews::Arrived, nullptr, "");
}

void SkillFunction_Animator::Initialize(SkillController& owner) {
  SkillFunction::Initialize(owner);
  Listen(Owner().Get<ClipPlayer>()->event,
         [this](const ClipEvent& event) { news(SkillNews::Event, nullptr, event.name); });
}

void SkillFunction_ActiveSound::Execute() { SoundManager::ActiveSound(soundType); }

// ---- a copy ----

void SkillFunction_Copy::Initialize(SkillController& owner) {
  SkillFunction::Initialize(owner);
  for (SkillFunction* part : Owner().All<SkillFunction>(true)) {
    if (part == this) continue;
    part->Initialize(owner);
    auto stage = std::find_if(stages_.begin(), stages_.end(), [&](Stage& s) { return part->Owner().IsBelow(*s.object); });
    if (stage == stages_.end()) {
      Object* object = &part->Owner();
      while (object->Parent() != &Owner()) object = object->Parent();
      stages_.push_back({object, {}});
      stage = stages_.end() - 1;
    }
    stage->parts.push_back(part);
    Listen(part->news, [this, part](SkillNews news, Collider* other, std::string_view event) {
      for (CopyRule& rule : rules) {
        if (isOut_ || !Skill->IsPlaying) return;
        if (rule.on == news && rule.of && part->Owner().IsBelow(*rule.of) && (rule.event.empty() || rule.event == event))
          if (!rule.timesIndex || ++rule.came >= Skill->Count(rule.timesIndex)) Act(rule, other);
      }
    });
  }
}

void SkillFunction_Copy::Execute() {
  isOut_ = wasHit_ = false;
  now_ = nullptr;
  through_ = penetrationIndex ? std::max(1, Skill->Count(penetrationIndex)) : 1;
  for (CopyRule& rule : rules) rule.came = 0;
  for (Stage& stage : stages_) stage.object->SetActive(false);
  const float wait = Skill->Value(delayIndex) * float(No);
  if (delayIndex && wait > 0)
    Start(Wait(wait));
  else
    BeginStage(*start);
}

Routine SkillFunction_Copy::Wait(float seconds) {
  co_await Seconds(seconds);
  BeginStage(*start);
}

void SkillFunction_Copy::BeginStage(Object& next) {
  if (now_) {
    next.SetWorldPosition(now_->WorldPosition());
    now_->SetActive(false);
  }
  now_ = &next;
  ShowStage(next);
}

void SkillFunction_Copy::ShowStage(Object& next) {
  next.SetActive(true);
  for (Stage& stage : stages_)
    if (stage.object == &next)
      for (SkillFunction* part : stage.parts) part->Execute();
}

void SkillFunction_Copy::SetDirection(Vec2 direction) {
  for (Stage& stage : stages_)
    if (stage.object == now_)
      for (SkillFunction* part : stage.parts)
        if (auto* move = dynamic_cast<SkillFunction_Move*>(part); move && part->Owner().Get<Body>())
          move->SetDirection(direction);
}

void SkillFunction_Copy::Act(const CopyRule& rule, Collider* other) {
  MonsterController* monster = other ? other->Owner().Get<MonsterController>() : nullptr;
  SkillFunction_OnHit* hit = rule.to ? rule.to->Get<SkillFunction_OnHit>() : nullptr;
  switch (rule.act) {
    case CopyAct::Return:
      return CopyReturn();
    case CopyAct::Stage: return BeginStage(*rule.to);
    case CopyAct::Hit:
      if (hit) hit->OnHit(monster);
      return;
    case CopyAct::HitAndReturn:
      if (!hit || !hit->OnHit(monster)) return;
      if (!penetrateAll && --through_ <= 0) CopyReturn();
      return;
    case CopyAct::Show:
      if (rule.to.Get() != now_) rule.to->SetWorldPosition(now_->WorldPosition());
      return ShowStage(*rule.to);
    case CopyAct::HitTarget:
      if (hit) hit->OnHit(Skill->TargetUnit.Get());
      return;
    case CopyAct::Hide: return rule.to->SetActive(false);
    case CopyAct::Join:
      if (monster) static_cast<SkillFunction_OnHit_Repeat*>(hit)->AddHitList(*monster);
      return;
    case CopyAct::Leave:
      if (monster) static_cast<SkillFunction_OnHit_Repeat*>(hit)->RemoveHitList(*monster);
      return;
  }
}

void SkillFunction_Copy::CopyReturn() {
  if (std::exchange(isOut_, true)) return;
  spawner->Back(*this);
}

void SkillFunction_Copy::Clear() {
  for (Stage& stage : stages_) {
    for (SkillFunction* part : stage.parts) part->Clear();
    stage.object->SetPosition({});
  }
}

// ---- spawners ----

void SkillSpawner::Initialize(SkillController& owner) {
  skill_ = &owner;
  copy->Owner().SetActive(false);
}

void SkillSpawner::Execute() {
  const float more = skill_->Upgrade(UpgradeAbilityType::Skill_ProjectileCount);
  count_ = std::max(1, skill_->Count(countIndex) + Function::RoundToInt(more));
  while (int(copies_.size()) < count_) {
    SkillFunction_Copy& made = *Copy(copy->Owner(), Owner()).Get<SkillFunction_Copy>();
    made.No = int(copies_.size());
    made.spawner = this;
    made.Initialize(*skill_);
    copies_.push_back(&made);
  }
  offsets_.clear();
  const float base = toTarget ? AngleOf(skill_->TargetPosition - Owner().WorldPosition()) - 90 : 0;
  for (int i = 0; i < count_; ++i) switch (kind) {
      case SpawnKind::Fan: {
        if (count_ < 2) {
          offsets_.push_back((toTarget ? (skill_->TargetPosition - Owner().WorldPosition()).Normalized() : Vec2{0, 1}) * spread);
          break;
        }
        const float step = (angle.y - angle.x) / float(connected ? count_ : count_ - 1);
        offsets_.push_back(Towards(base + angle.x + step * float(i)) * spread);
        break;
      }
      case SpawnKind::Area: offsets_.push_back(count_ > 1 ? Chance().InCircle().Times(range) : Vec2()); break;
      case SpawnKind::Field:
        offsets_.push_back(Vec2{Chance().Float(field.min.x, field.max.x), Chance().Float(field.min.y, field.max.y)} -
                           Owner().WorldPosition());
        break;
      case SpawnKind::Continuous: offsets_.push_back({}); break;
    }
  launched_ = back_ = 0;
  interval_ = intervalIndex ? skill_->Value(intervalIndex) : 0;
  wait_ = 0;
  active_ = true;
  if (interval_ <= 0)
    while (active_ && launched_ < count_) Launch(launched_);
}

void SkillSpawner::Launch(int index) {
  ++launched_;
  SkillFunction_Copy& next = *copies_[size_t(index)];
  next.Owner().SetPosition(offsets_[size_t(index)]);
  next.Owner().SetActive(true);
  next.Execute();
  if (kind == SpawnKind::Fan && offsets_[size_t(index)] != Vec2()) next.SetDirection(offsets_[size_t(index)]);
}

void SkillSpawner::Frame(float seconds) {
  if (!active_ || launched_ >= count_) return;
  for (wait_ -= seconds; wait_ < 0 && launched_ < count_; wait_ += interval_) Launch(launched_);
}

void SkillSpawner::Back(SkillFunction_Copy& done) {
  done.Owner().SetActive(false);
  done.Owner().SetPosition({});
  if (++back_ < count_) return;
  active_ = false;
  skill_->Return();
}

void SkillSpawner::Clear() {
  active_ = false;
  for (SkillFunction_Copy* made : copies_) {
    made->Owner().SetActive(false);
    made->Clear();
  }
}

void SkillFunction_Look::Execute() {
  const int no = Owner().GetInParents<SkillFunction_Copy>()->No;
  if (!pictures.empty()) Owner().Get<Sprite>()->SetPicture(pictures[size_t(no) % pictures.size()]);
}


void SkillFunction_Dim::Execute() {}
void SkillFunction_Dim::Clear() {}
void SkillFunction_Dim::Frame(float) {}

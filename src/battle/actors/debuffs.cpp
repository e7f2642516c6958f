#include "battle/actors/debuffs.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"

COMPONENT(MonsterBuffController)

namespace {
enum DebuffRule {
  Stops = 1,              // the monster can't move or attack
  Resisted = 2,           // the monster's defense shortens it
  RefusedIfRepeated = 4,  // refused if the monster was stopped for too long
  HoldsPose = 8,          // the animation stops in its present pose
  Hurts = 16              // does damage at the end of each period
};
constexpr float feet = 0, center = 0.5f, top = 1;
struct DebuffKind {
  DebuffType type;
  int rules;
  EffectType icon = EffectType::None;
  float height = 0;  // the icon's position: 0 at the feet, 1 at the top
};
constexpr int stopRules = Stops | Resisted | RefusedIfRepeated;
constexpr DebuffKind debuffKinds[] = {
    {DebuffType::ArmorReduction_Percent, 0, EffectType::HitEffect_Debuff_ArmorReduction, top},
    {DebuffType::MoveSpeedReduction_Percent, Resisted, EffectType::HitEffect_Debuff_MoveSpeedReduction, top},
    {DebuffType::Stun, stopRules, EffectType::HitEffect_Debuff_Stun, top},
    {DebuffType::Freeze, stopRules | HoldsPose, EffectType::HitEffect_Debuff_Freeze, center},
    {DebuffType::Burn, Hurts, EffectType::HitEffect_Debuff_Burn, center},
    {DebuffType::ElectricShock, Hurts, EffectType::HitEffect_Debuff_ElectricShock, center},
    {DebuffType::Poison, Hurts, EffectType::HitEffect_Debuff_Poison, center},
    {DebuffType::Charm, stopRules, EffectType::HitEffect_Debuff_Charm, center},
    {DebuffType::Miss, 0, EffectType::HitEffect_Debuff_Miss, top},
    {DebuffType::AbsoluteZero, Stops | HoldsPose, EffectType::HitEffect_Debuff_Freeze, center},
    {DebuffType::Vine, stopRules, EffectType::HitEffect_Debuff_Vine, feet},
    {DebuffType::Wisp, 0}};
// None has no entry.
static_assert(std::size(debuffKinds) + 1 == members<DebuffType>.size(), "add the new debuff to this list");

const DebuffKind& KindOf(DebuffType type) {
  const auto found =
      std::find_if(std::begin(debuffKinds), std::end(debuffKinds), [&](auto& kind) { return kind.type == type; });
  return found == std::end(debuffKinds) ? std::end(debuffKinds)[-1] : *found;
}
bool HasRule(DebuffType type, DebuffRule rule) { return KindOf(type).rules & rule; }
}  // namespace

void MonsterBuffController::Generate() {
  enableDebuff_ = true;
  const BattleSetup& setup = InGameStage::Instance()->Setup;
  const bool isTower = setup.stageType == StageType::Dungeon_InfinityTower;
  if (!isTower && setup.stageType != StageType::Dungeon_Rift) return;
  const bool isRed = !isTower || setup.stageNo % 5 == 0;
  dungeonAura_ = EffectManager::Generate(isRed ? EffectType::DungeonEffect_Red : EffectType::DungeonEffect_Blue);
  AttachEffect(dungeonAura_.Get(), center);
}

void MonsterBuffController::Clear() {
  ClearAllDebuff();
  if (dungeonAura_) EffectManager::Return(*dungeonAura_);
  dungeonAura_ = nullptr;
}

void MonsterBuffController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) enableDebuff_ = false;
}

void MonsterBuffController::ClearAllDebuff() {
  for (const DebuffIcon& icon : debuffIcons_)
    if (icon.effect) EffectManager::Return(*icon.effect);
  debuffIcons_.clear();
  debuffs_.clear();
  stops_.clear();
  isStopped_ = false;
}

void MonsterBuffController::AttachEffect(Effect* effect, float height) {
  if (!effect) return;
  const MonsterController& monster = MonsterOf(unit_);
  float scale = monster.EffectScale();
  Vec2 offset = (monster.GetCenter() - monster.GetFeetPosition()) * (2 * height);
  if (height == top) {  // the icon is above the figure's ears or crown, and above the health bar
    scale = Owner().Scale().x;
    const auto keepAbove = [&](Vec2 position, float gap) {
      offset.y = std::max(offset.y, (position - monster.GetFeetPosition()).y + gap * scale);
    };
    if (const Figure* figure = Owner().Get<Figure>()) keepAbove(figure->GetTop(), 0.1f);
    if (const Object* gauge = Owner().Find("Gauge")) keepAbove(gauge->WorldPosition(), 0.2f);
  }
  effect->Owner().SetScale(scale);
  effect->Follow(Owner(), offset);
}

// ---- adding and removing ----

float MonsterBuffController::GetRecentStopTime() {
  const double startTime = GetWorld().time.game - 4;
  std::erase_if(stops_, [&](const Stop& stop) { return stop.to < startTime; });
  double sum = 0;
  for (const Stop& stop : stops_) sum += stop.to - std::max(stop.from, startTime);
  return float(sum);
}

uint32_t MonsterBuffController::RegistDebuff(DebuffType debuffType, const DamageSource& source, int count, float value,
                                             float time) {
  if (!enableDebuff_ || InGameStage::Instance()->IsImmuneDebuff(debuffType)) return 0;
  const MonsterController& monster = MonsterOf(unit_);
  if (HasRule(debuffType, RefusedIfRepeated)) {
    if (GetRecentStopTime() > 2) return 0;
    if (monster.Attack->IsPlayAttack) monster.State->SetAnimated(false);
  }
  if (HasRule(debuffType, HoldsPose)) monster.State->SetAnimated(false);
  if (HasRule(debuffType, Resisted)) time *= std::max(0.f, 100 - monster.Data().Defense) / 100;
  const bool isNew = !IsDebuff(debuffType);
  debuffs_.push_back({++lastNo_, debuffType, time, time, value, std::max(1, count), source});
  if (isNew) RefreshDebuffEffect();
  return lastNo_;
}

void MonsterBuffController::DeregistDebuff(uint32_t no) {
  const auto found = std::find_if(debuffs_.begin(), debuffs_.end(), [&](auto& debuff) { return debuff.No == no; });
  if (found == debuffs_.end()) return;
  const DebuffType type = found->DebuffType;
  debuffs_.erase(found);
  if (IsDebuff(type)) return;
  std::erase_if(debuffIcons_, [&](const DebuffIcon& icon) {
    if (icon.type == type && icon.effect) EffectManager::Return(*icon.effect);
    return icon.type == type;
  });
  RefreshDebuffEffect();
}

void MonsterBuffController::RefreshDebuffEffect() {
  isStopped_ = false;
  for (const DebuffData& debuff : debuffs_) {
    const DebuffKind& kind = KindOf(debuff.DebuffType);
    isStopped_ |= (kind.rules & Stops) != 0;
    if (std::any_of(debuffIcons_.begin(), debuffIcons_.end(),
                    [&](const DebuffIcon& icon) { return icon.type == debuff.DebuffType; }))
      continue;
    Effect* icon = EffectManager::Generate(kind.icon);
    AttachEffect(icon, kind.height);
    debuffIcons_.push_back({debuff.DebuffType, icon});
  }
  const MonsterController& monster = MonsterOf(unit_);
  if (isStopped_) return monster.State->SetState(UnitState::Idle);
  monster.State->SetAnimated(true);
  if (!monster.Attack->ActiveAttack)
    monster.State->SetState(UnitState::Move);
  else if (!monster.Attack->IsPlayAttack)
    monster.State->SetState(UnitState::Idle);
}

// ---- effects ----

bool MonsterBuffController::IsDebuff(DebuffType type) const {
  return std::any_of(debuffs_.begin(), debuffs_.end(),
                     [&](const DebuffData& debuff) { return debuff.DebuffType == type; });
}

float MonsterBuffController::GetDebuffValue(DebuffType type) const {
  float sum = 0, largest = 0;
  for (const DebuffData& debuff : debuffs_)
    if (debuff.DebuffType == type) sum += debuff.Value, largest = std::max(largest, debuff.Value);
  return type == DebuffType::MoveSpeedReduction_Percent ? largest : sum;
}

void MonsterBuffController::Frame(float seconds) {
  if (debuffs_.empty()) return;
  bool isStopped = false;
  for (size_t i = 0; enableDebuff_ && i < debuffs_.size();) {
    DebuffData& debuff = debuffs_[i];
    if (debuff.Count < 1) {
      DeregistDebuff(debuff.No);
      continue;
    }
    ++i;
    isStopped |= HasRule(debuff.DebuffType, RefusedIfRepeated);
    if ((debuff.CurTime -= seconds) > 0) continue;
    debuff.CurTime += debuff.Time;
    --debuff.Count;
    if (HasRule(debuff.DebuffType, Hurts) && debuff.Value > 0)
      // Passes copies, because the monster's death removes the debuff.
      MonsterOf(unit_).HP->TakeDamage(DamageSource(debuff.Attacker), float(debuff.Value));
  }
  if (!isStopped || !enableDebuff_) return;
  const double now = GetWorld().time.game;
  if (stops_.empty() || stops_.back().to < now - seconds - 1e-3)
    stops_.push_back({now - seconds, now});
  else
    stops_.back().to = now;
}

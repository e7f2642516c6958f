#include "battle/actors/debuffs.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"

COMPONENT(MonsterBuffController)

namespace {
enum DebuffRule {
  Stops = 1,                 // the monster can't move or attack
  ShortenedByDefense = 2,    // the monster's defense shortens the debuff
  RefusedAfterLongStop = 4,  // a monster that was stopped for too long doesn't get the debuff
  HoldsPose = 8,             // the monster's animation stops in its present pose
  Hurts = 16                 // the debuff does damage at the end of each period
};
constexpr float feet = 0, center = 0.5f, aboveHead = 1;  // heights on the monster, as a ratio
struct DebuffKind {
  DebuffType type;
  int rules;
  EffectType icon = EffectType::None;
  float iconHeight = 0;  // feet, center or aboveHead
};
constexpr int stopRules = Stops | ShortenedByDefense | RefusedAfterLongStop;
constexpr DebuffKind debuffKinds[] = {
    {DebuffType::ArmorReduction_Percent, 0, EffectType::HitEffect_Debuff_ArmorReduction, aboveHead},
    {DebuffType::MoveSpeedReduction_Percent, ShortenedByDefense, EffectType::HitEffect_Debuff_MoveSpeedReduction,
     aboveHead},
    {DebuffType::Stun, stopRules, EffectType::HitEffect_Debuff_Stun, aboveHead},
    {DebuffType::Freeze, stopRules | HoldsPose, EffectType::HitEffect_Debuff_Freeze, center},
    {DebuffType::Burn, Hurts, EffectType::HitEffect_Debuff_Burn, center},
    {DebuffType::ElectricShock, Hurts, EffectType::HitEffect_Debuff_ElectricShock, center},
    {DebuffType::Poison, Hurts, EffectType::HitEffect_Debuff_Poison, center},
    {DebuffType::Charm, stopRules, EffectType::HitEffect_Debuff_Charm, center},
    {DebuffType::Miss, 0, EffectType::HitEffect_Debuff_Miss, aboveHead},
    {DebuffType::AbsoluteZero, Stops | HoldsPose, EffectType::HitEffect_Debuff_Freeze, center},
    {DebuffType::Vine, stopRules, EffectType::HitEffect_Debuff_Vine, feet},
    {DebuffType::Wisp, 0}};
// debuffKinds has no entry for DebuffType::None.
static_assert(std::size(debuffKinds) + 1 == members<DebuffType>.size(), "add the new debuff to this list");

const DebuffKind& GetDebuffKind(DebuffType type) {
  static constexpr DebuffKind kindWithoutRules{DebuffType::None, 0};
  const auto found =
      std::find_if(std::begin(debuffKinds), std::end(debuffKinds), [&](auto& kind) { return kind.type == type; });
  return found == std::end(debuffKinds) ? kindWithoutRules : *found;
}
bool HasRule(DebuffType type, DebuffRule rule) { return GetDebuffKind(type).rules & rule; }
}  // namespace

void MonsterBuffController::Generate() {
  enableDebuff_ = true;
  const BattleSetup& setup = InGameStage::Instance()->Setup;
  const bool isTower = setup.stageType == StageType::Dungeon_InfinityTower;
  if (!isTower && setup.stageType != StageType::Dungeon_Rift) return;
  const bool hasRedAura = !isTower || setup.stageNo % 5 == 0;
  dungeonAura_ = EffectManager::Generate(hasRedAura ? EffectType::DungeonEffect_Red : EffectType::DungeonEffect_Blue);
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
  stopPeriods_.clear();
  isStopped_ = false;
}

void MonsterBuffController::AttachEffect(Effect* effect, float heightRatio) {
  if (!effect) return;
  const MonsterController& monster = MonsterOf(unit_);
  float scale = monster.EffectScale();
  Vec2 offset = (monster.GetCenter() - monster.GetFeetPosition()) * (2 * heightRatio);
  if (heightRatio == aboveHead) {  // the figure's ears or crown and the health bar must not hide the effect
    scale = Owner().Scale().x;
    const auto moveAbove = [&](Vec2 obstacle, float gap) {
      offset.y = std::max(offset.y, (obstacle - monster.GetFeetPosition()).y + gap * scale);
    };
    if (const Figure* figure = Owner().Get<Figure>()) moveAbove(figure->GetTop(), 0.1f);
    if (const Object* gauge = Owner().Find("Gauge")) moveAbove(gauge->WorldPosition(), 0.2f);
  }
  effect->Owner().SetScale(scale);
  effect->Follow(Owner(), offset);
}

// ---- adding and removing ----

float MonsterBuffController::GetRecentStopSeconds() {
  constexpr double recentSeconds = 4;
  const double recentStart = GetWorld().time.game - recentSeconds;
  std::erase_if(stopPeriods_, [&](const StopPeriod& stop) { return stop.to < recentStart; });
  double stoppedSeconds = 0;
  for (const StopPeriod& stop : stopPeriods_) stoppedSeconds += stop.to - std::max(stop.from, recentStart);
  return float(stoppedSeconds);
}

uint32_t MonsterBuffController::RegistDebuff(DebuffType debuffType, const DamageSource& source, int periodCount,
                                             float value, float periodSeconds) {
  constexpr float maxRecentStopSeconds = 2;
  if (!enableDebuff_ || InGameStage::Instance()->IsImmuneDebuff(debuffType)) return 0;
  const MonsterController& monster = MonsterOf(unit_);
  if (HasRule(debuffType, RefusedAfterLongStop)) {
    if (GetRecentStopSeconds() > maxRecentStopSeconds) return 0;
    if (monster.Attack->IsPlayAttack) monster.State->SetAnimated(false);
  }
  if (HasRule(debuffType, HoldsPose)) monster.State->SetAnimated(false);
  if (HasRule(debuffType, ShortenedByDefense)) periodSeconds *= std::max(0.f, 100 - monster.Data().Defense) / 100;
  const bool isNew = !IsDebuff(debuffType);
  debuffs_.push_back({.No = ++lastNo_,
                      .DebuffType = debuffType,
                      .CurTime = periodSeconds,
                      .Time = periodSeconds,
                      .Value = value,
                      .Count = std::max(1, periodCount),
                      .Attacker = source});
  if (isNew) RefreshDebuffEffect();
  return lastNo_;
}

void MonsterBuffController::DeregistDebuff(uint32_t debuffNo) {
  const auto found =
      std::find_if(debuffs_.begin(), debuffs_.end(), [&](auto& debuff) { return debuff.No == debuffNo; });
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
    const DebuffKind& kind = GetDebuffKind(debuff.DebuffType);
    isStopped_ |= (kind.rules & Stops) != 0;
    const bool hasIcon = std::any_of(debuffIcons_.begin(), debuffIcons_.end(),
                                     [&](const DebuffIcon& icon) { return icon.type == debuff.DebuffType; });
    if (hasIcon) continue;
    Effect* newIcon = EffectManager::Generate(kind.icon);
    AttachEffect(newIcon, kind.iconHeight);
    debuffIcons_.push_back({debuff.DebuffType, newIcon});
  }
  const MonsterController& monster = MonsterOf(unit_);
  if (isStopped_) return monster.State->SetState(UnitState::Idle);
  monster.State->SetAnimated(true);
  const bool isAtWall = monster.Attack->ActiveAttack, isAttackPlaying = monster.Attack->IsPlayAttack;
  if (!isAtWall)
    monster.State->SetState(UnitState::Move);
  else if (!isAttackPlaying)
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
    isStopped |= HasRule(debuff.DebuffType, RefusedAfterLongStop);
    if ((debuff.CurTime -= seconds) > 0) continue;
    debuff.CurTime += debuff.Time;
    --debuff.Count;
    if (HasRule(debuff.DebuffType, Hurts) && debuff.Value > 0)
      // The arguments are copies, because `debuff` is deleted if the monster dies from this damage.
      MonsterOf(unit_).HP->TakeDamage(DamageSource(debuff.Attacker), float(debuff.Value));
  }
  if (!isStopped || !enableDebuff_) return;
  const double now = GetWorld().time.game;
  const bool stoodStillInPreviousFrame = !stopPeriods_.empty() && stopPeriods_.back().to >= now - seconds - 1e-3;
  if (!stoodStillInPreviousFrame)
    stopPeriods_.push_back({now - seconds, now});
  else
    stopPeriods_.back().to = now;
}

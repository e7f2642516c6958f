/*
 * Keeps the debuffs of one monster, lets them tick, and makes the monster stop or move to match.
 * The rules of each type come from one table, so the methods ask for rules and seldom for types.
 * RegistDebuff adds an entry, OnUpdate counts its ticks, does its damage and removes it through
 * DeregistDebuff, and both call RefreshDebuffEffect when a type appears or disappears. OnUpdate
 * also records when the monster was held, and RegistDebuff reads these records to refuse another
 * stop. Entries of the same type exist side by side, each with its own time and attacker, but
 * share one icon.
 */
#include "battle/actors/debuffs.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"

COMPONENT(MonsterBuffController)

namespace {
using enum DebuffProperties::Rule;
using enum UpgradeAbilityType;
constexpr float feetHeight = 0, centerHeight = 0.5f, aboveHeadHeight = 1;  // heights on the monster, as a ratio
// The usual rules of a debuff that holds a monster. AbsoluteZero doesn't use this set: it stops
// the monster too, but defense doesn't shorten it and earlier stops don't prevent it.
constexpr int stopRules = StopsMonster | ShortenedByDefense | RefusedIfStoppedForLong;
constexpr DebuffProperties debuffProperties[] = {
    {DebuffType::None, 0},
    {DebuffType::ArmorReduction_Percent, 0, EffectType::HitEffect_Debuff_ArmorReduction, aboveHeadHeight,
     Dot_Duration_ArmorReduce, Dot_Value_ArmorReduce},
    {DebuffType::MoveSpeedReduction_Percent, ShortenedByDefense, EffectType::HitEffect_Debuff_MoveSpeedReduction,
     aboveHeadHeight, Dot_Duration_SpeedReduce, Dot_Value_SpeedReduce},
    {DebuffType::Stun, stopRules, EffectType::HitEffect_Debuff_Stun, aboveHeadHeight, Dot_Duration_Stun},
    {DebuffType::Freeze, stopRules | FreezesAnimation, EffectType::HitEffect_Debuff_Freeze, centerHeight,
     Dot_Duration_Freeze},
    {DebuffType::Burn, DealsDamage, EffectType::HitEffect_Debuff_Burn, centerHeight, Dot_Duration_Fire, Dot_Value_Fire},
    {DebuffType::ElectricShock, DealsDamage, EffectType::HitEffect_Debuff_ElectricShock, centerHeight,
     Dot_Duration_Electric, Dot_Value_Electric},
    {DebuffType::Poison, DealsDamage, EffectType::HitEffect_Debuff_Poison, centerHeight, Dot_Duration_Poison,
     Dot_Value_Poison},
    {DebuffType::Charm, stopRules, EffectType::HitEffect_Debuff_Charm, centerHeight, Dot_Duration_Charm},
    {DebuffType::Miss, 0, EffectType::HitEffect_Debuff_Miss, aboveHeadHeight, Dot_Duration_Miss, Dot_Value_Miss},
    {DebuffType::AbsoluteZero, StopsMonster | FreezesAnimation, EffectType::HitEffect_Debuff_Freeze, centerHeight},
    {DebuffType::Vine, stopRules, EffectType::HitEffect_Debuff_Vine, feetHeight, Dot_Duration_Vine},
    {DebuffType::Wisp, 0}};
// Checks during compilation that the table has one entry for each type, in order.
// GetDebuffProperties relies on this, because it dereferences the search result without a check.
static_assert(std::ranges::equal(debuffProperties, enumValues<DebuffType>, {}, &DebuffProperties::type),
              "add the new debuff to this list, in the order of DebuffType");

bool HasRule(DebuffType type, DebuffProperties::Rule rule) { return GetDebuffProperties(type).HasRule(rule); }
}  // namespace

const DebuffProperties& GetDebuffProperties(DebuffType type) {
  return *std::ranges::find(debuffProperties, type, &DebuffProperties::type);
}

// Allows debuffs again after a game end has switched them off, and adds the glow in the tower and
// the rift.
void MonsterBuffController::Generate() {
  enableDebuff_ = true;
  const BattleSetup& setup = InGameStage::Instance()->Setup;
  const bool isTower = setup.stageType == StageType::Dungeon_InfinityTower;
  if (!isTower && setup.stageType != StageType::Dungeon_Rift) return;
  constexpr int floorsPerRedAura = 5;
  // The rift always glows red. The tower does so on floors 5, 10, 15 and so on, and glows blue on
  // the others.
  const bool hasRedAura = !isTower || setup.stageNo % floorsPerRedAura == 0;
  dungeonAura_ = EffectManager::Generate(hasRedAura ? EffectType::DungeonEffect_Red : EffectType::DungeonEffect_Blue);
  AttachEffect(dungeonAura_.Get(), centerHeight);
}

void MonsterBuffController::Clear() {
  ClearAllDebuff();
  if (dungeonAura_) EffectManager::Return(*dungeonAura_);
  dungeonAura_ = nullptr;
}

void MonsterBuffController::SetGameState(InGameState newState) {
  // From now on, new debuffs are refused and OnUpdate no longer lets the present ones tick. They
  // and their icons stay until they are cleared.
  if (newState == InGameState::GameEnd) enableDebuff_ = false;
}

// Returns the icons before their list is emptied, because nothing else here remembers them. The
// records of earlier stops go too, so the monster can be stopped again at once. Unlike
// RefreshDebuffEffect, this doesn't set the monster's state. `lastNo_` keeps counting, so an old
// ID can't match a later debuff.
void MonsterBuffController::ClearAllDebuff() {
  for (const DebuffIcon& icon : debuffIcons_)
    if (icon.effect) EffectManager::Return(*icon.effect);
  debuffIcons_.clear();
  debuffs_.clear();
  stopPeriods_.clear();
  isMonsterStopped_ = false;
}

void MonsterBuffController::AttachEffect(Effect* effect, float bodyHeightRatio) {
  if (!effect) return;
  const MonsterController& monster = MonsterOf(unit_);
  float scale = monster.EffectScale();
  // The center is half the body height, so the ratio is doubled: 0 stays at the feet, 0.5 gives
  // the center, and 1 gives a point as far above the center as the feet are below it.
  Vec2 offset = (monster.GetCenter() - monster.GetFeetPosition()) * (2 * bodyHeightRatio);
  if (bodyHeightRatio == aboveHeadHeight) {  // the figure's ears or crown and the health bar must not hide the effect
    scale = Owner().Scale().x;
    // Can only lift the effect, so the higher of the two obstacles decides. With a scale of 2, a
    // figure whose top is at 1.2 asks for 1.2 + 0.1 * 2 = 1.4, and a gauge at 1.3 asks for 1.3 +
    // 0.2 * 2 = 1.7, so the effect is at 1.7 or higher.
    const auto raiseAbove = [&](Vec2 obstaclePosition, float gap) {
      offset.y = std::max(offset.y, (obstaclePosition - monster.GetFeetPosition()).y + gap * scale);
    };
    if (const Figure* figure = Owner().Get<Figure>()) raiseAbove(figure->GetTop(), 0.1f);
    if (const Object* gauge = Owner().Find("Gauge")) raiseAbove(gauge->WorldPosition(), 0.2f);
  }
  effect->Owner().SetScale(scale);
  effect->Follow(Owner(), offset);
}

// ---- adding and removing ----

float MonsterBuffController::GetSecondsStoppedRecently() {
  constexpr double recentSeconds = 4;
  const double recentStartTime = GetWorld().time.game - recentSeconds;
  // Periods that ended before the window can't count again, because game time only moves on, so
  // they are dropped here and the list stays short.
  std::erase_if(stopPeriods_, [&](const StopPeriod& stop) { return stop.endTime < recentStartTime; });
  double stoppedSeconds = 0;
  // Only the part inside the window counts. At time 10 the window starts at 6: a stop from 5 to
  // 7.5 counts 1.5 seconds and one from 8 to 9 counts 1. The sum of 2.5 is above the limit of 2,
  // so RegistDebuff refuses a new stop.
  for (const StopPeriod& stop : stopPeriods_)
    stoppedSeconds += stop.endTime - std::max(stop.startTime, recentStartTime);
  return float(stoppedSeconds);
}

uint32_t MonsterBuffController::RegistDebuff(DebuffType debuffType, const DamageSource& source, int tickCount,
                                             float value, float tickSeconds) {
  constexpr float maxSecondsStoppedRecently = 2;
  if (!enableDebuff_ || InGameStage::Instance()->IsImmuneDebuff(debuffType)) return 0;
  const MonsterController& monster = MonsterOf(unit_);
  if (HasRule(debuffType, RefusedIfStoppedForLong)) {
    if (GetSecondsStoppedRecently() > maxSecondsStoppedRecently) return 0;
    // Holds an attack that is under way in its present pose. RefreshDebuffEffect lets the
    // animation run again when no debuff stops the monster any more.
    if (monster.Attack->IsPlayAttack) monster.State->SetAnimated(false);
  }
  if (HasRule(debuffType, FreezesAnimation)) monster.State->SetAnimated(false);
  // A defense of 30 shortens a tick of 2 seconds to 1.4. From 100 upwards the length is 0, never
  // negative.
  if (HasRule(debuffType, ShortenedByDefense)) tickSeconds *= std::max(0.f, 100 - monster.Data().Defense) / 100;
  // Must be asked before the entry is added, since the answer would otherwise always be that the
  // type is already there.
  const bool isNew = !IsDebuff(debuffType);
  // IDs start at 1, because 0 tells the caller that the debuff was refused. A tick count below 1
  // is raised to 1, so each debuff gets at least one tick.
  debuffs_.push_back({.No = ++lastNo_,
                      .DebuffType = debuffType,
                      .CurTime = tickSeconds,
                      .Time = tickSeconds,
                      .Value = value,
                      .Count = std::max(1, tickCount),
                      .Attacker = source});
  // Icons and the stop depend only on which types are present, so another debuff of a known type
  // changes neither.
  if (isNew) RefreshDebuffEffect();
  return lastNo_;
}

void MonsterBuffController::DeregistDebuff(uint32_t debuffNo) {
  const auto found =
      std::find_if(debuffs_.begin(), debuffs_.end(), [&](auto& debuff) { return debuff.No == debuffNo; });
  // An unknown ID is ignored, so a caller may remove a debuff that has already run out.
  if (found == debuffs_.end()) return;
  // Copied first, because `found` can't be used after the erase.
  const DebuffType type = found->DebuffType;
  debuffs_.erase(found);
  // While another debuff of this type remains, its icon and its effect on the movement stay.
  if (IsDebuff(type)) return;
  std::erase_if(debuffIcons_, [&](const DebuffIcon& icon) {
    if (icon.type == type && icon.effect) EffectManager::Return(*icon.effect);
    return icon.type == type;
  });
  RefreshDebuffEffect();
}

void MonsterBuffController::RefreshDebuffEffect() {
  // Worked out anew from all debuffs, so the monster stays stopped until the last stopping debuff
  // is gone.
  isMonsterStopped_ = false;
  for (const DebuffData& debuff : debuffs_) {
    const DebuffProperties& properties = GetDebuffProperties(debuff.DebuffType);
    isMonsterStopped_ |= properties.HasRule(StopsMonster);
    const bool hasIcon = std::any_of(debuffIcons_.begin(), debuffIcons_.end(),
                                     [&](const DebuffIcon& icon) { return icon.type == debuff.DebuffType; });
    if (hasIcon) continue;
    Effect* newIcon = EffectManager::Generate(properties.icon);
    AttachEffect(newIcon, properties.iconHeight);
    // The entry is added whatever Generate returned, so each type is tried once and not again at
    // every refresh.
    debuffIcons_.push_back({debuff.DebuffType, newIcon});
  }
  const MonsterController& monster = MonsterOf(unit_);
  // Returns before the animation is switched on again, so a frozen monster keeps its pose.
  if (isMonsterStopped_) return monster.State->SetState(UnitState::Idle);
  monster.State->SetAnimated(true);
  // An attack that is already playing isn't interrupted: at the wall, the state changes to Idle
  // only between attacks.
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
  // Slowing effects don't add up: 30 and 50 percent slow the monster by 50. Two armor reductions
  // of 30 and 50 give 80.
  return type == DebuffType::MoveSpeedReduction_Percent ? largest : sum;
}

void MonsterBuffController::OnUpdate(float seconds) {
  if (debuffs_.empty()) return;
  bool isStopped = false;
  // Goes by index and checks the size and `enableDebuff_` in each round, because damage can kill
  // the monster and empty the list inside the loop. An iterator would then be invalid.
  for (size_t i = 0; enableDebuff_ && i < debuffs_.size();) {
    DebuffData& debuff = debuffs_[i];
    // A debuff whose last tick has ended is removed in the next update. The following entry then
    // moves to position `i`, so `i` isn't increased.
    if (debuff.Count < 1) {
      DeregistDebuff(debuff.No);
      continue;
    }
    ++i;
    // Asks for the rule that limits stops, not for StopsMonster. Time under AbsoluteZero therefore
    // doesn't count towards the limit.
    isStopped |= HasRule(debuff.DebuffType, RefusedIfStoppedForLong);
    if ((debuff.CurTime -= seconds) > 0) continue;
    // Adds the length instead of setting it, so that the overrun isn't lost: with 0.01 seconds
    // left, a frame of 0.03 and ticks of 0.5, the next tick has 0.48 left. At most one tick ends
    // in each update.
    debuff.CurTime += debuff.Time;
    --debuff.Count;
    if (HasRule(debuff.DebuffType, DealsDamage) && debuff.Value > 0)
      // Passes copies, because `debuff` is deleted if the monster dies from this damage.
      MonsterOf(unit_).HP->TakeDamage(DamageSource(debuff.Attacker), float(debuff.Value));
  }
  if (!isStopped || !enableDebuff_) return;
  const double now = GetWorld().time.game;
  // Joins frames without a gap into one period. At time 10 with a frame of 0.02, a period that
  // ended at 9.98 is extended, since the limit is 9.979; the extra millisecond absorbs rounding
  // errors. After a longer gap, a new period starts at the beginning of this frame.
  const bool stoodStillInPreviousFrame = !stopPeriods_.empty() && stopPeriods_.back().endTime >= now - seconds - 1e-3;
  if (!stoodStillInPreviousFrame)
    stopPeriods_.push_back({now - seconds, now});
  else
    stopPeriods_.back().endTime = now;
}

#include "battle/actors/debuffs.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "engine/view/figure.h"
#include "media/effect_manager.h"

COMPONENT(MonsterBuffController)

namespace {
enum Rule {
  Stops = 1,      // it stands still meanwhile
  Resisted = 2,   // defence shortens it
  WearsOff = 4,   // refused by who was stopped for too long
  HoldsPose = 8,  // at once
  Hurts = 16      // at the end of each period
};
constexpr float feet = 0, middle = 0.5f, top = 1;
struct DebuffKind {
  DebuffType type;
  int rules;
  EffectType mark = EffectType::None;
  float height = 0;  // where the mark hangs
};
constexpr int stop = Stops | Resisted | WearsOff;
constexpr DebuffKind kinds[] = {
    {DebuffType::ArmorReduction_Percent, 0, EffectType::HitEffect_Debuff_ArmorReduction, top},
    {DebuffType::MoveSpeedReduction_Percent, Resisted, EffectType::HitEffect_Debuff_MoveSpeedReduction, top},
    {DebuffType::Stun, stop, EffectType::HitEffect_Debuff_Stun, top},
    {DebuffType::Freeze, stop | HoldsPose, EffectType::HitEffect_Debuff_Freeze, middle},
    {DebuffType::Burn, Hurts, EffectType::HitEffect_Debuff_Burn, middle},
    {DebuffType::ElectricShock, Hurts, EffectType::HitEffect_Debuff_ElectricShock, middle},
    {DebuffType::Poison, Hurts, EffectType::HitEffect_Debuff_Poison, middle},
    {DebuffType::Charm, stop, EffectType::HitEffect_Debuff_Charm, middle},
    {DebuffType::Miss, 0, EffectType::HitEffect_Debuff_Miss, top},
    {DebuffType::AbsoluteZero, Stops | HoldsPose, EffectType::HitEffect_Debuff_Freeze, middle},
    {DebuffType::Vine, stop, EffectType::HitEffect_Debuff_Vine, feet},
    {DebuffType::Wisp, 0}};
static_assert(std::size(kinds) + 1 == members<DebuffType>.size(), "what does the new debuff do?");  // None has no row

const DebuffKind& KindOf(DebuffType type) {
  const auto found = std::find_if(std::begin(kinds), std::end(kinds), [&](auto& kind) { return kind.type == type; });
  return found == std::end(kinds) ? std::end(kinds)[-1] : *found;
}
bool Has(DebuffType type, Rule rule) { return KindOf(type).rules & rule; }
}  // namespace

void MonsterBuffController::Generate() {
  enableDebuff_ = true;
  const BattleSetup& call = InGameStage::Instance()->Setup;
  const bool isTower = call.stageType == StageType::Dungeon_InfinityTower;
  if (!isTower && call.stageType != StageType::Dungeon_Rift) return;
  const bool isRed = !isTower || call.stageNo % 5 == 0;
  dungeonAura_ = EffectManager::Generate(isRed ? EffectType::DungeonEffect_Red : EffectType::DungeonEffect_Blue);
  AttachEffect(dungeonAura_.Get(), middle);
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
  for (const DebuffIcon& mark : debuffIcons_)
    if (mark.effect) EffectManager::Return(*mark.effect);
  debuffIcons_.clear();
  debuffs_.clear();
  stops_.clear();
  isStopped_ = false;
}

void MonsterBuffController::AttachEffect(Effect* effect, float height) {
  if (!effect) return;
  const MonsterController& monster = MonsterOf(unit_);
  float scale = monster.EffectScale();
  Vec2 way = (monster.GetCenter() - monster.Feet()) * (2 * height);
  if (height == top) {  // a sign above ears, crowns and what is left of his health
    scale = Owner().Scale().x;
    const auto keepAbove = [&](Vec2 place, float gap) {
      way.y = std::max(way.y, (place - monster.Feet()).y + gap * scale);
    };
    if (const Figure* figure = Owner().Get<Figure>()) keepAbove(figure->Top(), 0.1f);
    if (const Object* gauge = Owner().Find("Gauge")) keepAbove(gauge->WorldPosition(), 0.2f);
  }
  effect->Owner().SetScale(scale);
  effect->Follow(Owner(), way);
}

// ---- laying and lifting ----

float MonsterBuffController::StoppedLately() {
  const double begin = GetWorld().time.game - 4;
  std::erase_if(stops_, [&](const Stop& stop) { return stop.to < begin; });
  double sum = 0;
  for (const Stop& stop : stops_) sum += stop.to - std::max(stop.from, begin);
  return float(sum);
}

uint32_t MonsterBuffController::RegistDebuff(DebuffType debuffType, const DamageSource& deed, int count, float value,
                                             float time) {
  if (!enableDebuff_ || InGameStage::Instance()->IsImmuneDebuff(debuffType)) return 0;
  const MonsterController& monster = MonsterOf(unit_);
  if (Has(debuffType, WearsOff)) {
    if (StoppedLately() > 2) return 0;
    if (monster.Attack->IsPlayAttack) monster.State->SetAnimated(false);
  }
  if (Has(debuffType, HoldsPose)) monster.State->SetAnimated(false);
  if (Has(debuffType, Resisted)) time *= std::max(0.f, 100 - monster.Data().Defense) / 100;
  const bool isNew = !IsDebuff(debuffType);
  debuffs_.push_back({++lastNo_, debuffType, time, time, value, std::max(1, count), deed});
  if (isNew) RefreshDebuffEffect();
  return lastNo_;
}

void MonsterBuffController::DeregistDebuff(uint32_t no) {
  const auto found = std::find_if(debuffs_.begin(), debuffs_.end(), [&](auto& debuff) { return debuff.No == no; });
  if (found == debuffs_.end()) return;
  const DebuffType type = found->DebuffType;
  debuffs_.erase(found);
  if (IsDebuff(type)) return;
  std::erase_if(debuffIcons_, [&](const DebuffIcon& mark) {
    if (mark.type == type && mark.effect) EffectManager::Return(*mark.effect);
    return mark.type == type;
  });
  RefreshDebuffEffect();
}

void MonsterBuffController::RefreshDebuffEffect() {
  isStopped_ = false;
  for (const DebuffData& debuff : debuffs_) {
    const DebuffKind& kind = KindOf(debuff.DebuffType);
    isStopped_ |= (kind.rules & Stops) != 0;
    if (std::any_of(debuffIcons_.begin(), debuffIcons_.end(),
                    [&](const DebuffIcon& mark) { return mark.type == debuff.DebuffType; }))
      continue;
    Effect* mark = EffectManager::Generate(kind.mark);
    AttachEffect(mark, kind.height);
    debuffIcons_.push_back({debuff.DebuffType, mark});
  }
  const MonsterController& monster = MonsterOf(unit_);
  if (isStopped_) return monster.State->SetState(UnitState::Idle);
  monster.State->SetAnimated(true);
  if (!monster.Attack->ActiveAttack)
    monster.State->SetState(UnitState::Move);
  else if (!monster.Attack->IsPlayAttack)
    monster.State->SetState(UnitState::Idle);
}

// ---- what they do ----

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
  bool wasStopped = false;
  for (size_t i = 0; enableDebuff_ && i < debuffs_.size();) {
    DebuffData& debuff = debuffs_[i];
    if (debuff.Count < 1) {
      DeregistDebuff(debuff.No);
      continue;
    }
    ++i;
    wasStopped |= Has(debuff.DebuffType, WearsOff);
    if ((debuff.CurTime -= seconds) > 0) continue;
    debuff.CurTime += debuff.Time;
    --debuff.Count;
    if (Has(debuff.DebuffType, Hurts) && debuff.Value > 0)
      MonsterOf(unit_).HP->TakeDamage(DamageSource(debuff.Attacker), float(debuff.Value));  // copies: it may fall
  }
  if (!wasStopped || !enableDebuff_) return;
  const double now = GetWorld().time.game;
  if (stops_.empty() || stops_.back().to < now - seconds - 1e-3)
    stops_.push_back({now - seconds, now});
  else
    stops_.back().to = now;
}

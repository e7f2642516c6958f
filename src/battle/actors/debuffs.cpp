#include "battle/actors/debuffs.h"

#include <algorithm>

#include "battle/actors/monster.h"

COMPONENT(MonsterBuffController)

void MonsterBuffController::Generate() { enableDebuff_ = true; }
void MonsterBuffController::Clear() { ClearAllDebuff(); }
void MonsterBuffController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) enableDebuff_ = false;
}
void MonsterBuffController::ClearAllDebuff() { debuffs_.clear(); }

uint32_t MonsterBuffController::RegistDebuff(DebuffType debuffType, const Deed& deed, int count, float value, float time) {
  if (!enableDebuff_ || InGameStage::Instance()->IsImmuneDebuff(debuffType)) return 0;
  debuffs_.push_back({++lastNo_, debuffType, time, time, value, std::max(1, count), deed});
  RefreshDebuffEffect();
  return lastNo_;
}

void MonsterBuffController::DeregistDebuff(uint32_t no) {
  if (std::erase_if(debuffs_, [&](const DebuffData& debuff) { return debuff.No == no; })) RefreshDebuffEffect();
}

bool MonsterBuffController::IsDebuff(DebuffType type) const {
  return std::any_of(debuffs_.begin(), debuffs_.end(), [&](const DebuffData& debuff) { return debuff.DebuffType == type; });
}

float MonsterBuffController::GetDebuffValue(DebuffType type) const {
  float sum = 0, largest = 0;
  for (const DebuffData& debuff : debuffs_)
    if (debuff.DebuffType == type) sum += debuff.Value, largest = std::max(largest, debuff.Value);
  return type == DebuffType::MoveSpeedReduction_Percent ? largest : sum;
}

bool MonsterBuffController::IsStopMove() const {
  using enum DebuffType;
  return IsDebuff(Stun) || IsDebuff(Freeze) || IsDebuff(Charm) || IsDebuff(AbsoluteZero) || IsDebuff(Vine);
}

void MonsterBuffController::RefreshDebuffEffect() {
  MonsterController& monster = static_cast<MonsterController&>(*unit_);
  if (IsStopMove() || (monster.Attack->ActiveAttack && !monster.Attack->IsPlayAttack))
    monster.State->SetState(UnitState::Idle);
  else if (!monster.Attack->ActiveAttack)
    monster.State->SetState(UnitState::Move);
}

void MonsterBuffController::Frame(float seconds) {
  for (size_t i = 0; enableDebuff_ && i < debuffs_.size();) {
    DebuffData& debuff = debuffs_[i];
    if (debuff.Count < 1) {
      DeregistDebuff(debuff.No);
      continue;
    }
    ++i;
    if ((debuff.CurTime -= seconds) > 0) continue;
    debuff.CurTime += debuff.Time;
    --debuff.Count;
    const DebuffType type = debuff.DebuffType;
    if (type == DebuffType::Burn || type == DebuffType::ElectricShock || type == DebuffType::Poison)
      static_cast<MonsterController&>(*unit_).HP->TakeDamage(Deed(debuff.Attacker), float(debuff.Value));
  }
}

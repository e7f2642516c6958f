#include "battle/dungeons/cooks.h"

#include <algorithm>

#include "battle/actors/debuffs.h"
#include "battle/dungeons/resource_dungeon.h"
#include "battle/dungeons/targets.h"
#include "engine/view/figure.h"
#include "engine/world/path.h"
#include "foundation/values/chance.h"

COMPONENT(MonsterMoveController_Astar)
COMPONENT(HPController_Monster_GoblinChef)

static Vec2 SomePlace() {
  auto* kitchen = dynamic_cast<InGameStage_Dungeon*>(InGameStage::Instance());
  return kitchen ? kitchen->GetRandomWalkablePosition() : Vec2();
}

void MonsterMoveController_Astar::Initialize(UnitController& unit) {
  MonsterMoveController::Initialize(unit);
  ai_ = GetOrAdd<PathAgent>(Owner());
}

void MonsterMoveController_Astar::Generate() {
  ai_->Teleport(SomePlace());  // and rests there first
}

void MonsterMoveController_Astar::SetEnableMove(bool enable) {
  MonsterMoveController::SetEnableMove(enable);
  ai_->canMove = enable;
}

// Cooks come by everywhere, but not on the tables and not on the counter.
Vec2 MonsterMoveController_Astar::Ahead(float, bool) const { return SomePlace(); }

void MonsterMoveController_Astar::SetIdle() {
  MonsterOf(unit_).State->SetState(UnitState::Idle);
  time_ = GetRandom().Float(waitTimeRange.x, waitTimeRange.y);
}

void MonsterMoveController_Astar::SetMove() {
  ai_->Go(SomePlace());
  MonsterOf(unit_).State->SetState(UnitState::Move);
}

void MonsterMoveController_Astar::Frame(float seconds) {
  MonsterMoveController::Frame(seconds);
  const MonsterController& monster = MonsterOf(unit_);
  if (InGameStage::Instance()->IsOver || monster.Buff->IsStopMove()) return;
  if (monster.State->State == UnitState::Idle && (time_ -= seconds) < 0) SetMove();
}

void MonsterMoveController_Astar::UpdateMovement() {
  const MonsterController& monster = MonsterOf(unit_);
  const float slow = monster.Buff->GetDebuffValue(DebuffType::MoveSpeedReduction_Percent);
  ai_->speed = monster.Status->MoveSpeed() * std::max(0.f, 100 - slow) / 100;
  if (ai_->HasArrived()) return SetIdle();
  if (Figure* figure = Owner().Get<Figure>()) figure->mirrored = ai_->Path().back().x < Owner().WorldPosition().x;
}

// ---- what hits do to them ----

void HPController_Monster_GoblinChef::TakeDamage(const DamageSource& deed, float damage, bool critical,
                                                 bool instantDeath) {
  if (!ActiveState || CurHP <= 0) return;
  HPController_Monster::TakeDamage(deed, damage, critical, instantDeath);
  gauge->Show(HPRatio());
  if (Figure* figure = CurHP > 0 && HPRatio() < 0.5f ? Owner().Get<Figure>() : nullptr;
      figure && figure->figure != scared)
    figure->SetFigure(scared);
}

void HPController_Monster_GoblinChef::Dead() {
  if (Figure* figure = Owner().Get<Figure>()) {
    figure->SetFigure(dizzy);
    figure->mirrored = Owner().WorldPosition().x < 0;  // he falls towards the middle
  }
  HPController_Monster::Dead();
}

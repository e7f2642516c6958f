/*
 * Lets the cooks wander between random points of the kitchen and swaps their pictures as they lose
 * health. A walk ends in UpdateMovement, which calls StartWaiting once the path agent has arrived.
 * OnUpdate then counts the wait down while the state is Idle, and StartWalking picks the next
 * goal. Health works separately: each hit can change the figure's art, and death changes it a last
 * time.
 */
#include "battle/dungeons/cooks.h"

#include <algorithm>

#include "battle/actors/debuffs.h"
#include "battle/dungeons/dungeon_targets.h"
#include "battle/dungeons/resource_dungeon.h"
#include "engine/view/figure.h"
#include "engine/world/path.h"
#include "foundation/values/game_random.h"

COMPONENT(MonsterMoveController_Astar)
COMPONENT(HPController_Monster_GoblinChef)

static Vec2 GetRandomPosition() {
  // The cast gives null in another kind of stage, and the position is then the origin.
  auto* kitchen = dynamic_cast<InGameStage_Dungeon*>(InGameStage::Instance());
  return kitchen ? kitchen->GetRandomWalkablePosition() : Vec2();
}

void MonsterMoveController_Astar::Initialize(UnitController& unit) {
  MonsterMoveController::Initialize(unit);
  pathAgent_ = GetOrAdd<PathAgent>(Owner());
}

void MonsterMoveController_Astar::Generate() { pathAgent_->Teleport(GetRandomPosition()); }

void MonsterMoveController_Astar::SetEnableMove(bool enable) {
  MonsterMoveController::SetEnableMove(enable);
  pathAgent_->canMove = enable;
}

// Returns the position for a trap. Other monsters get the trap on their way to the wall. Cooks walk around in the
// kitchen, so their traps can be anywhere.
Vec2 MonsterMoveController_Astar::GetPointTowardsWall(float, bool) const { return GetRandomPosition(); }

void MonsterMoveController_Astar::StartWaiting() {
  MonsterOf(unit_).State->SetState(UnitState::Idle);
  remainingWaitSeconds_ = GetRandom().Float(waitTimeRange.x, waitTimeRange.y);
}

void MonsterMoveController_Astar::StartWalking() {
  pathAgent_->GoTo(GetRandomPosition());
  MonsterOf(unit_).State->SetState(UnitState::Move);
}

void MonsterMoveController_Astar::OnUpdate(float seconds) {
  MonsterMoveController::OnUpdate(seconds);
  const MonsterController& monster = MonsterOf(unit_);
  // A stopped cook keeps his remaining wait: with 0.5 seconds left, he still has 0.5 seconds left
  // when he may move again.
  if (InGameStage::Instance()->IsOver || monster.Buff->IsStopMove()) return;
  if (monster.State->State != UnitState::Idle) return;
  remainingWaitSeconds_ -= seconds;
  if (remainingWaitSeconds_ < 0) StartWalking();
}

void MonsterMoveController_Astar::UpdateMovement() {
  // Set again in each call, so that a change of the walking speed takes effect in the middle of a
  // walk.
  pathAgent_->speed = GetWalkingSpeed();
  if (pathAgent_->HasArrived()) return StartWaiting();
  // The last point of the path decides the direction, so the cook doesn't turn around at each
  // bend.
  const bool walksToTheLeft = pathAgent_->Path().back().x < Owner().WorldPosition().x;
  if (Figure* figure = Owner().Get<Figure>()) figure->mirrored = walksToTheLeft;
}

// ---- health ----

void HPController_Monster_GoblinChef::TakeDamage(const DamageSource& source, float damage, bool critical,
                                                 bool instantDeath) {
  if (!ActiveState || CurHP <= 0) return;
  HPController_Monster::TakeDamage(source, damage, critical, instantDeath);
  gauge->Show(HPRatio());
  // The check of CurHP keeps a deadly hit from putting the hurt figure over the defeated one. At a
  // ratio of exactly 0.5, the figure doesn't change yet.
  const bool isBelowHalfHealth = CurHP > 0 && HPRatio() < 0.5f;
  Figure* figure = Owner().Get<Figure>();
  if (isBelowHalfHealth && figure && figure->art != hurtFigure) figure->SetArt(hurtFigure);
}

void HPController_Monster_GoblinChef::Dead() {
  if (Figure* figure = Owner().Get<Figure>()) {
    figure->SetArt(defeatedFigure);
    figure->mirrored = Owner().WorldPosition().x < 0;  // the cook falls towards the center
  }
  HPController_Monster::Dead();
}

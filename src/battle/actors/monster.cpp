#include "battle/actors/monster.h"

#include "battle/actors/debuffs.h"
#include "battle/managers.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/drops.h"
#include "battle/stage/experience.h"
#include "battle/stage/wall.h"
#include "engine/view/figure.h"
#include "foundation/function.h"
#include "playerdata/quest_manager.h"
#include "playerdata/relic_manager.h"
#include "tables/stage.h"

COMPONENT(MonsterController)
COMPONENT(MonsterStatusController)
COMPONENT(MonsterMoveController)
COMPONENT(MonsterStateController)
COMPONENT(MonsterAttackController)

static MonsterController& MonsterOf(UnitController* unit) { return static_cast<MonsterController&>(*unit); }

void MonsterController::Initialize() {
  Status = Owner().Get<MonsterStatusController>();
  Move = Owner().Get<MonsterMoveController>();
  State = Owner().Get<MonsterStateController>();
  Attack = Owner().Get<MonsterAttackController>();
  Buff = Owner().Get<MonsterBuffController>();
  HP = Owner().Get<HPController_Monster>();
  collider_ = Owner().Get<Collider>();
  UnitController::Initialize();
}

void MonsterController::Generate(const MonsterParameters& parameters) {
  MonsterType = parameters.type;
  MonsterNo = parameters.no;
  IsBoss = parameters.isBoss;
  RewardBoxIndex = parameters.rewardBox;
  Owner().SetWorldPosition(parameters.position);
  if (Figure* figure = Owner().Get<Figure>()) {
    figure->SetFigure("figure/" + Name(MonsterType));
    figure->size = IsBoss ? 1.6f : 1;
  }
  UnitController::Generate();
}

void MonsterController::Clear() {
  UnitController::Clear();
  RewardBoxIndex.clear();
}

bool MonsterController::IsLive() const { return HP->ActiveState && HP->CurHP > 0; }
const MonsterData& MonsterController::Data() const { return Status->Data; }
Vec2 MonsterController::Middle() const { return Feet() + Vec2{0, 0.55f * Data().Scale}; }
Vec2 MonsterController::RandomPoint() const { return Middle() + Chance().InCircle(0.3f * Data().Scale); }

// ---- numbers ----

void MonsterStatusController::Generate() {
  MonsterController& monster = MonsterOf(unit_);
  Data = InGameMonsterManager::Instance()->GetMonsterData(monster.MonsterNo);
  monster.HP->Initialize(Data.Hp);
  monster.HP->ActiveState = true;
  Owner().SetScale(Data.Scale);
}

void MonsterStatusController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) MonsterOf(unit_).HP->ActiveState = false;
}

float MonsterStatusController::MoveSpeed() const {
  return Data.MoveSpeed * (InGameStage::Instance()->Time->IsRushHour() ? 1.25f : 1);
}

// ---- walking ----

void MonsterMoveController::Initialize(UnitController& unit) {
  UnitSubController::Initialize(unit);
  body_ = Owner().Get<Body>();
}
void MonsterMoveController::Generate() { SetEnableMove(true); }
void MonsterMoveController::Clear() { SetEnableMove(false); }
void MonsterMoveController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) SetEnableMove(false);
}
void MonsterMoveController::SetEnableMove(bool enable) {
  EnableMove = enable;
  if (body_) body_->isFrozen = !enable;
}
void MonsterMoveController::Frame(float) {
  if (EnableMove && MonsterOf(unit_).State->State == UnitState::Move) UpdateMovement();
}
void MonsterMoveController::UpdateMovement() {
  const MonsterController& monster = MonsterOf(unit_);
  const float slow = monster.Buff->GetDebuffValue(DebuffType::MoveSpeedReduction_Percent);
  if (body_) body_->velocity = {0, -monster.Status->MoveSpeed() * std::max(0.f, 100 - slow) / 100};
}

// ---- state ----

void MonsterStateController::Generate() {
  isReturned_ = false;
  animator_->PlayState("Idle");
  SetState(UnitState::Move);
}

void MonsterStateController::Clear() {
  UnitStateController::Clear();
  InGameStage::Instance()->Detect->RemoveMonster(MonsterOf(unit_));
}

void MonsterStateController::SetGameState(InGameState command) {
  const InGameStage& stage = *InGameStage::Instance();
  if (command == InGameState::GameEnd && !stage.IsResourceDungeon() && stage.Time->CurrentTime >= float(stage.Info->Time))
    SetState(UnitState::Dead);
}

void MonsterStateController::SetState(UnitState state, bool forced) {
  if (!forced && (state == State || State == UnitState::Dead)) return;
  MonsterController& monster = MonsterOf(unit_);
  if (state == UnitState::Move && monster.Status->MoveSpeed() <= 0) state = UnitState::Idle;
  UnitStateController::SetState(state, true);
  if (state != UnitState::Attack) animator_->SetEnabled(true);
  monster.Move->SetEnableMove(state == UnitState::Move);
  if (state == UnitState::Attack) monster.Attack->ActiveAttack = true;
  if (state == UnitState::Dead) Die();
}

void MonsterStateController::SendNormalAttack() {
  if (State == UnitState::Dead) return;
  const MonsterController& monster = MonsterOf(unit_);
  if (Chance().Chance(monster.Buff->GetDebuffValue(DebuffType::Miss) / 100)) return;
  InGameStage::Instance()->Wall->HP().TakeDamage({.type = DamageType::None}, monster.Data().Damage);
}

void MonsterStateController::Die() {
  MonsterController& monster = MonsterOf(unit_);
  monster.Buff->ClearAllDebuff();
  monster.Buff->SetEnableDebuff(false);
  monster.collider_->SetEnabled(false);
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 1);
  InGameStage& stage = *InGameStage::Instance();
  stage.Drops->DropItem(monster);
  stage.Detect->RemoveMonster(monster);
  stage.Exp->GenerateExp(&monster, monster.Feet(),
                         monster.Data().Exp * (1 + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Extra) / 100));
  stage.Spawner->SpawnHiddenBoxReward(monster.RewardBoxIndex, monster.Feet() + Vec2{0, 0.2f});
  if (monster.IsBoss) stage.Time->SetBossEffect(true);
}

void MonsterStateController::Frame(float) {
  Owner().SetDepth(Owner().Position().y);
  if (State != UnitState::Dead || isReturned_ || animator_->StateProgress() < 1) return;
  isReturned_ = true;
  InGameStage::Instance()->Spawner->ReturnMonster(MonsterOf(unit_));
}

// ---- striking the wall ----

void MonsterAttackController::Generate() {
  enableAttack_ = MonsterOf(unit_).Data().AttackDelay > 0;
  MonsterOf(unit_).Owner().Get<Collider>()->SetEnabled(true);
}
void MonsterAttackController::Clear() {
  attackDelay_ = 0;
  ActiveAttack = IsPlayAttack = false;
}
void MonsterAttackController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) enableAttack_ = false;
}
void MonsterAttackController::Frame(float seconds) {
  if (!enableAttack_ || !ActiveAttack) return;
  MonsterStateController& state = *MonsterOf(unit_).State;
  if (IsPlayAttack) {
    IsPlayAttack = Owner().Get<Animator>()->State() != "Idle";
  } else if ((attackDelay_ -= seconds) <= 0) {
    attackDelay_ = MonsterOf(unit_).Data().AttackDelay;
    state.SetAttackMotion();
    IsPlayAttack = true;
  }
}

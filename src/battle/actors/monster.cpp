#include "battle/actors/monster.h"

#include <algorithm>

#include "battle/actors/debuffs.h"
#include "battle/actors/treasure.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "engine/draw/art.h"
#include "engine/view/figure.h"
#include "foundation/values/chance.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/stage.h"

COMPONENT(MonsterController)
COMPONENT(MonsterStatusController)
COMPONENT(MonsterMoveController)
COMPONENT(MonsterStateController)
COMPONENT(MonsterAttackController)

void MonsterController::Initialize() {
  Status = GetOrAdd<MonsterStatusController>(Owner());
  Move = GetOrAdd<MonsterMoveController>(Owner());
  State = GetOrAdd<MonsterStateController>(Owner());
  Attack = GetOrAdd<MonsterAttackController>(Owner());
  Buff = GetOrAdd<MonsterBuffController>(Owner());
  HP = GetOrAdd<HPController_Monster>(Owner());
  collider_ = GetOrAdd<Collider>(Owner());
  UnitController::Initialize();
}

void MonsterController::Generate(const MonsterParameters& parameters) {
  MonsterType = parameters.type;
  MonsterNo = parameters.no;
  IsBoss = parameters.isBoss;
  RewardBoxIndex = parameters.rewardBox;
  Owner().SetWorldPosition(parameters.position);
  UnitController::Generate();
  if (!parameters.canMove) State->SetState(UnitState::Idle);
}

void MonsterController::Clear() {
  UnitController::Clear();
  RewardBoxIndex.clear();
}

bool MonsterController::IsLive() const { return HP->ActiveState && HP->CurHP > 0; }
const MonsterData& MonsterController::Data() const { return Status->Data; }
Vec2 MonsterController::GetCenter() const { return Owner().WorldMatrix().Point(collider_->GetShape().offset); }

Vec2 MonsterController::RandomPoint() const {
  const Shape& shape = collider_->GetShape();
  const bool isRound = shape.kind == ShapeKind::Circle;
  const float radius = isRound ? shape.radius : std::min(shape.size.x, shape.size.y) / 2;
  const Vec2 straight = isRound ? Vec2() : shape.size * 0.5f - Vec2{radius, radius};
  return Owner().WorldMatrix().Point(shape.offset + straight * GetRandom().Float(-1, 1) + GetRandom().InCircle(radius));
}

void MonsterController::Knockback() {
  if (State->State == UnitState::Dead) return;
  Attack->Clear();
  Buff->RefreshDebuffEffect();
  Move->PushBack();
}

// ---- numbers ----

void MonsterStatusController::Generate() {
  MonsterController& monster = MonsterOf(unit_);
  Data = InGameMonsterManager::Instance()->GetMonsterData(monster.MonsterNo);
  AttackDamage = Data.Damage;
  AttackDelay = Data.AttackDelay;
  monster.HP->Initialize(std::max(1.f, Data.Hp));  // or it could never fall
  monster.HP->ActiveState = true;
  Owner().SetScale(Data.Scale * (monster.IsBoss ? monster.bossScale : 1));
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
void MonsterMoveController::Clear() {
  remainingPushTime_ = 0;
  SetEnableMove(false);
}
void MonsterMoveController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) Clear();
}
void MonsterMoveController::SetEnableMove(bool enable) {
  EnableMove = enable;
  if (body_) body_->isFrozen = !enable && remainingPushTime_ <= 0;
}

void MonsterMoveController::PushBack() {
  remainingPushTime_ = pushTime;
  SetEnableMove(EnableMove);
}

void MonsterMoveController::Frame(float seconds) {
  if (remainingPushTime_ > 0 && body_) {
    body_->velocity = {0, pushSpeed * remainingPushTime_ / pushTime};
    if ((remainingPushTime_ -= seconds) <= 0) SetEnableMove(EnableMove);
  } else if (EnableMove && MonsterOf(unit_).State->State == UnitState::Move) {
    UpdateMovement();
  }
}

void MonsterMoveController::UpdateMovement() {
  const MonsterController& monster = MonsterOf(unit_);
  const float slow = monster.Buff->GetDebuffValue(DebuffType::MoveSpeedReduction_Percent);
  if (body_) body_->velocity = {0, -monster.Status->MoveSpeed() * std::max(0.f, 100 - slow) / 100};
}

// Straight down to the wall. Who has got there has no way left, but what is strewn needs some room.
Vec2 MonsterMoveController::Ahead(float share, bool beside) const {
  constexpr float room = 1.5f;
  const float wall = InGameStage::Instance()->Wall->Front() + 0.25f;
  const Vec2 feet = MonsterOf(unit_).Feet();
  const float x =
      beside ? InGameStage::Instance()->Exp->GetRandomMapPosition().x : feet.x + GetRandom().Float(-0.3f, 0.3f);
  return {x, Lerp(std::max(feet.y - 0.7f, beside ? wall + room : wall), wall, share)};
}

// ---- state ----

void MonsterStateController::Initialize(UnitController& unit) {
  UnitStateController::Initialize(unit);
  figure_ = Owner().Get<Figure>();
  visuals_ = Owner().All<Visual>(true);
  Listen(animator_->event, [this](const ClipEvent& event) {
    const MonsterController& monster = MonsterOf(unit_);
    if (event.name != "Burst" || !monster.IsBoss) return;
    EffectManager::Generate(EffectType::BossFall, monster.GetCenter());
    // Into the silence of his fall. The targets of resource dungeons have sounds of their own.
    if (!InGameStage::Instance()->IsResourceDungeon())
      SoundManager::ActiveSound(SoundType::InGame_Bomb_03, true, -1, true);
  });
}

void MonsterStateController::Generate() {
  isReturned_ = false;
  SetVisuals(MonsterOf(unit_).MonsterType);
  if (figure_) figure_->order = MonsterOf(unit_).IsBoss ? 1 : 0;  // in front of his escort
  SetFlashEffectAmount(0);
  animator_->PlayState("Idle");
  SetState(UnitState::Move);
}

void MonsterStateController::Clear() {
  UnitStateController::Clear();
  SetLights(1);
  MonsterOf(unit_).collider_->SetEnabled(true);
  InGameStage::Instance()->Detect->RemoveMonster(MonsterOf(unit_));
}

// At the end of the time who is still there falls, with all that this brings. A lost battle leaves them standing.
void MonsterStateController::SetGameState(InGameState command) {
  const InGameStage& stage = *InGameStage::Instance();
  if (command == InGameState::GameEnd && !stage.IsResourceDungeon() &&
      stage.Time->CurrentTime >= float(stage.Info->Time))
    SetState(UnitState::Dead);
}

void MonsterStateController::SetState(UnitState state, bool forced) {
  if (!forced && (state == State || State == UnitState::Dead)) return;
  const MonsterController& monster = MonsterOf(unit_);
  if (state == UnitState::Move && monster.Status->MoveSpeed() <= 0) return SetState(UnitState::Idle);
  UnitStateController::SetState(state, true);
  if (state != UnitState::Attack) animator_->SetEnabled(true);
  monster.Move->SetEnableMove(state == UnitState::Move);
  if (state == UnitState::Attack) monster.Attack->SetActiveAttackState();
  if (state == UnitState::Dead) Die();
}

void MonsterStateController::SendNormalAttack() {
  const MonsterController& monster = MonsterOf(unit_);
  if (State == UnitState::Dead || !monster.Attack->ActiveAttack) return;
  if (GetRandom().Chance(monster.Buff->GetDebuffValue(DebuffType::Miss) / 100)) return;
  InGameStage::Instance()->Wall->HP().TakeDamage({.type = DamageType::None}, monster.Status->AttackDamage);
}

void MonsterStateController::Die() {
  constexpr int beforeHisLoot = 3;  // which lies there as soon as he begins to fall
  const MonsterController& monster = MonsterOf(unit_);
  monster.Buff->ClearAllDebuff();
  monster.Buff->SetEnableDebuff(false);
  monster.Move->Clear();
  monster.Attack->SetEnableAttack(false);  // the next blow was due already
  monster.HP->ActiveState = false;         // who was swept away has all his health: a late shot would kill him again
  monster.collider_->SetEnabled(false);
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 1);
  InGameStage& stage = *InGameStage::Instance();
  stage.Drops->DropItem(MonsterOf(unit_));
  stage.Detect->RemoveMonster(MonsterOf(unit_));
  stage.Spawner->SpawnHiddenBoxReward(monster.RewardBoxIndex, monster.Feet() + Vec2{0, 0.2f});
  if (monster.IsBoss) {
    stage.Time->SetBossEffect(true);
    if (figure_) figure_->order = beforeHisLoot;
  }
  DropTreasure(monster);
  stage.Exp->GenerateExp(
      monster.Feet(), monster.Data().Exp * (1 + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Extra) / 100));
  stage.OnMonsterDied();  // last, for it may end the battle, and with that all that lies about is counted
}

void MonsterStateController::Frame(float) {
  if (const float height = Owner().Position().y; Owner().Depth() != height) Owner().SetDepth(height);
  if (State != UnitState::Dead || isReturned_) return;
  if (animator_->State() != "Dead") animator_->PlayState("Dead");
  if (animator_->State() == "Dead" && animator_->StateProgress() < 1)
    return SetLights(std::min(1.f, 2 - 2 * animator_->StateProgress()));  // as its body fades
  isReturned_ = true;
  InGameStage::Instance()->Spawner->ReturnMonster(MonsterOf(unit_));
}

// ---- looks ----

void MonsterStateController::SetVisuals(MonsterType type) {
  if (!figure_ || looksLike_ == type) return;
  looksLike_ = type;
  figure_->SetFigure("figure/" + Name(type));
  if (const std::string& clips = FindFigureClips(figure_->figure); !clips.empty()) animator_->SetMap(clips);
}

void MonsterStateController::SetLights(float share) {
  for (Object* light : {attackIcon.Get(), MonsterOf(unit_).Buff->Aura()})
    if (light) Appearance::GetOrAdd(*light).alpha = share;
}

void MonsterStateController::SetFlashEffectAmount(float amount) {
  for (Visual* look : visuals_) look->flash = amount * flash;
}

void MonsterStateController::SetFlashColor(Color color) {
  for (Visual* look : visuals_) look->flashColor = color;
}

// ---- striking the wall ----

void MonsterAttackController::Clear() {
  UnitAttackController::Clear();
  ActiveAttack = IsPlayAttack = false;
  ShowAttackIcon();
}

void MonsterAttackController::ShowAttackIcon() const {
  if (Object* mark = MonsterOf(unit_).State->attackIcon.Get()) mark->SetActive(ActiveAttack);
}

void MonsterAttackController::SetActiveAttackState() {
  ActiveAttack = true;
  ShowAttackIcon();
}

void MonsterAttackController::Frame(float seconds) {
  if (!EnableAttack || !ActiveAttack) return;
  const MonsterController& monster = MonsterOf(unit_);
  if (IsPlayAttack) {
    IsPlayAttack = Owner().Get<Animator>()->State() != "Idle";
  } else if ((attackDelay_ -= seconds) <= 0 && !monster.Buff->IsStopMove()) {
    attackDelay_ = std::max(attackDelay_, -seconds) + monster.Status->AttackDelay;  // the rest of the frame counts
    monster.State->SetAttackMotion();
    IsPlayAttack = true;
  }
}

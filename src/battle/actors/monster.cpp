/*
 * Runs a monster from its spawn to its return to the pool. The MonsterController joins
 * sub-controllers on one object, and these reach each other through it. The state controller is
 * the hub: SetState() switches walking on or off, lets the attack on the wall begin, and starts
 * the death. Health reaching zero, or winning the battle, leads to the state Dead, where Die()
 * ends all activities and creates the drops. OnUpdate() then waits for the death animation before
 * it hands the monster back, so that the same object can be generated again.
 */
#include "battle/actors/monster.h"

#include <algorithm>

#include "battle/actors/boss_drops.h"
#include "battle/actors/debuffs.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "battle/stage/wall.h"
#include "engine/draw/art.h"
#include "engine/view/figure.h"
#include "foundation/values/game_random.h"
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

// The fields come before UnitController::Generate(), because the sub-controllers read them when
// they start: the number selects the table row, and IsBoss affects scale and drawing order.
void MonsterController::Generate(const MonsterParameters& parameters) {
  MonsterType = parameters.type;
  MonsterNo = parameters.no;
  IsBoss = parameters.isBoss;
  RewardBoxIndex = parameters.rewardBox;
  Owner().SetWorldPosition(parameters.position);
  UnitController::Generate();
  // Must follow UnitController::Generate(), since the state controller's own Generate() ends by
  // asking for Move.
  if (!parameters.canMove) State->SetState(UnitState::Idle);
}

void MonsterController::Clear() {
  UnitController::Clear();
  RewardBoxIndex.clear();
}

// Both conditions are needed: a monster killed by the end of the battle can still have health, but
// Die() has already switched off ActiveState.
bool MonsterController::IsAlive() const { return HP->ActiveState && HP->CurHP > 0; }
const MonsterData& MonsterController::Data() const { return Status->Data; }
Vec2 MonsterController::GetCenter() const { return Owner().WorldMatrix().TransformPoint(collider_->GetShape().offset); }

// Treats a box as a capsule: it picks a point on the centre line of the longer side and adds a
// random point in a circle. For a box of 2 by 4, the radius is 1 and the line runs from -1 to 1 in
// y. The result therefore stays out of the box's corners. The world matrix then applies the
// monster's position and scale.
Vec2 MonsterController::GetRandomPointInBody() const {
  const Shape& shape = collider_->GetShape();
  const bool isCircle = shape.kind == ShapeKind::Circle;
  const float radius = isCircle ? shape.radius : std::min(shape.size.x, shape.size.y) / 2;
  const Vec2 halfCenterLine = isCircle ? Vec2() : shape.size * 0.5f - Vec2{radius, radius};
  return Owner().WorldMatrix().TransformPoint(shape.offset + halfCenterLine * GetRandom().Float(-1, 1) +
                                              GetRandom().GetPointInCircle(radius));
}

// Clearing the attack also resets ActiveAttack, so a monster that is pushed away can't hit the
// wall until SetActiveAttackState() runs again. A dead monster stays where it is.
void MonsterController::Knockback() {
  if (State->State == UnitState::Dead) return;
  Attack->Clear();
  Buff->RefreshDebuffEffect();
  Move->StartPush();
}

// ---- status ----

void MonsterStatusController::Generate() {
  MonsterController& monster = MonsterOf(unit_);
  Data = InGameMonsterManager::Instance()->GetMonsterData(monster.MonsterNo);
  AttackDamage = Data.Damage;
  AttackDelay = Data.AttackDelay;
  monster.HP->Initialize(std::max(1.f, Data.Hp));  // with a health of 0, the monster could never die
  // Until this is set, hits take no health away. Die() and the end of the game clear it again, so
  // each new life has to set it.
  monster.HP->ActiveState = true;
  // A boss with a table scale of 1.2 and the default bossScale of 1.5 gets a scale of 1.8.
  Owner().SetScale(Data.Scale * (monster.IsBoss ? monster.bossScale : 1));
}

void MonsterStatusController::SetGameState(InGameState newState) {
  if (newState == InGameState::GameEnd) MonsterOf(unit_).HP->ActiveState = false;
}

// A speed of 2 becomes 2.5 in a rush hour. Debuffs are not included here; GetWalkingSpeed()
// applies them.
float MonsterStatusController::MoveSpeed() const {
  return Data.MoveSpeed * (InGameStage::Instance()->Time->IsRushHour() ? 1.25f : 1);
}

// ---- walking ----

void MonsterMoveController::Initialize(UnitController& unit) {
  UnitSubController::Initialize(unit);
  body_ = Owner().Get<Body>();
}
void MonsterMoveController::Clear() {
  // Has to be reset before SetEnableMove(), which would otherwise leave the body unfrozen for the
  // rest of the push.
  remainingPushTime_ = 0;
  SetEnableMove(false);
}
void MonsterMoveController::SetGameState(InGameState newState) {
  if (newState == InGameState::GameEnd) Clear();
}
void MonsterMoveController::SetEnableMove(bool enable) {
  EnableMove = enable;
  // The body is frozen only if the monster neither walks nor is being pushed. Whoever changes
  // remainingPushTime_ to or from 0 must therefore call this method again.
  if (body_) body_->isFrozen = !enable && remainingPushTime_ <= 0;
}

void MonsterMoveController::StartPush() {
  remainingPushTime_ = pushTime;
  SetEnableMove(EnableMove);  // unfreezes body_ for the push
}

void MonsterMoveController::OnUpdate(float seconds) {
  if (remainingPushTime_ > 0 && body_) {
    // The speed falls evenly with the remaining time: with the default values it is 16 at first
    // and 8 after 0.2 seconds. Walking is suspended during the push, because both set the same
    // velocity.
    body_->velocity = {0, pushSpeed * remainingPushTime_ / pushTime};
    if ((remainingPushTime_ -= seconds) <= 0) SetEnableMove(EnableMove);  // freezes body_ again if the monster stands
  } else if (EnableMove && MonsterOf(unit_).State->State == UnitState::Move) {
    UpdateMovement();
  }
}

void MonsterMoveController::UpdateMovement() {
  if (body_) body_->velocity = {0, -GetWalkingSpeed()};
}

// A speed of 2 with a slowdown of 30 percent gives 1.4. From 100 percent upwards the result is 0,
// so a monster never walks backwards.
float MonsterMoveController::GetWalkingSpeed() const {
  const MonsterController& monster = MonsterOf(unit_);
  const float slowPercent = monster.Buff->GetDebuffValue(DebuffType::MoveSpeedReduction_Percent);
  return monster.Status->MoveSpeed() * std::max(0.f, 100 - slowPercent) / 100;
}

Vec2 MonsterMoveController::GetPointTowardsWall(float progressToWall, bool usesRandomMapX) const {
  constexpr float minDistanceToMonster = 0.7f, minDistanceToWall = 1.5f;
  const float wallY = InGameStage::Instance()->Wall->GetFrontY() + 0.25f;
  const Vec2 feet = MonsterOf(unit_).GetFeetPosition();
  const float x =
      usesRandomMapX ? InGameStage::Instance()->Exp->GetRandomMapPosition().x : feet.x + GetRandom().Float(-0.3f, 0.3f);
  // Traps are placed in the area between the wall and the monster. With `usesRandomMapX`, this area is at least 1.5
  // units long, even if the monster is closer to the wall.
  const float minStartY = usesRandomMapX ? wallY + minDistanceToWall : wallY;
  // With the feet at y = 5 and wallY = 1, the area starts at 4.3, and a progress of 0.5 gives
  // 2.65. With the feet at 1.5, the start would be 0.8, behind wallY, so it is raised to 1, or to
  // 2.5 with `usesRandomMapX`.
  const float startY = std::max(feet.y - minDistanceToMonster, minStartY);
  return {x, Lerp(startY, wallY, progressToWall)};
}

// ---- state ----

void MonsterStateController::Initialize(UnitController& unit) {
  UnitStateController::Initialize(unit);
  figure_ = Owner().Get<Figure>();
  visuals_ = Owner().GetAllInTree<Visual>(includeHidden);
  Listen(animator_->event, [this](const ClipEvent& event) {
    const MonsterController& monster = MonsterOf(unit_);
    if (event.name != "Burst" || !monster.IsBoss) return;
    EffectManager::Generate(EffectType::BossFall, monster.GetCenter());
    // The slow motion after a boss's death mutes all sounds except this one.
    constexpr bool endsWithScene = true, ignoresMute = true;
    constexpr float unlimitedSeconds = -1;
    if (!InGameStage::Instance()->IsResourceDungeon())
      SoundManager::ActiveSound(SoundType::InGame_Bomb_03, endsWithScene, unlimitedSeconds, ignoresMute);
  });
}

void MonsterStateController::Generate() {
  // Without this reset, a reused monster would not be returned to the pool after its next death.
  isReturnedToPool_ = false;
  SetVisuals(MonsterOf(unit_).MonsterType);
  if (figure_) figure_->order = MonsterOf(unit_).IsBoss ? 1 : 0;  // draws a boss in front of the other monsters
  SetFlashEffectAmount(0);
  animator_->PlayState("Idle");
  // Goes through the speed check in SetState(), so a monster with a speed of 0 starts in Idle.
  SetState(UnitState::Move);
}

// Undoes what the death changed: the faded icon and aura, and the disabled collider. The detector
// is told here too, because a monster can be cleared without having died.
void MonsterStateController::Clear() {
  UnitStateController::Clear();
  SetIconAndAuraOpacity(1);
  MonsterOf(unit_).collider_->SetEnabled(true);
  InGameStage::Instance()->MonsterDetector->RemoveMonster(MonsterOf(unit_));
}

// When the player wins, all remaining monsters die and drop their items.
void MonsterStateController::SetGameState(InGameState newState) {
  const InGameStage& stage = *InGameStage::Instance();
  // The clock tells a victory from a defeat: if the game ends before the stage's time is up, the
  // monsters aren't killed.
  const bool isTimeUp = stage.Time->CurrentTime >= float(stage.Info->Time);
  if (newState == InGameState::GameEnd && !stage.IsResourceDungeon() && isTimeUp) SetState(UnitState::Dead);
}

// Without `forced`, a repeated state is ignored and Dead is final, so Die() runs once per life
// even if several causes of death coincide.
void MonsterStateController::SetState(UnitState state, bool forced) {
  if (!forced && (state == State || State == UnitState::Dead)) return;
  const MonsterController& monster = MonsterOf(unit_);
  // This looks at the speed without debuffs, so a monster that is slowed to a standstill still
  // keeps the state Move.
  if (state == UnitState::Move && monster.Status->MoveSpeed() <= 0) return SetState(UnitState::Idle);
  // The checks above have already decided, so the base class must not reject the change.
  constexpr bool isForced = true;
  UnitStateController::SetState(state, isForced);
  // The death animation has to advance, or OnUpdate() would never see its end and return the
  // monster.
  if (state != UnitState::Attack) animator_->SetEnabled(true);
  monster.Move->SetEnableMove(state == UnitState::Move);
  if (state == UnitState::Attack) monster.Attack->SetActiveAttackState();
  // Comes last, when State is already Dead: unforced state changes that the death sets off are
  // then ignored.
  if (state == UnitState::Dead) Die();
}

void MonsterStateController::SendNormalAttack() {
  const MonsterController& monster = MonsterOf(unit_);
  // ActiveAttack can be cleared while the attack's animation is still running, for example by
  // Knockback(). Such a blow must not land.
  if (State == UnitState::Dead || !monster.Attack->ActiveAttack) return;
  // A Miss value of 25 makes a quarter of the attacks fail.
  if (GetRandom().Chance(monster.Buff->GetDebuffValue(DebuffType::Miss) / 100)) return;
  InGameStage::Instance()->Wall->HP().TakeDamage({.damageType = DamageType::None}, monster.Status->AttackDamage);
}

void MonsterStateController::Die() {
  constexpr int orderBehindDrops = 3;  // draws a dying boss behind his drops, which appear at once
  const MonsterController& monster = MonsterOf(unit_);
  // Existing debuffs are removed first, then new ones are blocked, so that none remains on the
  // dying monster.
  monster.Buff->ClearAllDebuff();
  monster.Buff->SetEnableDebuff(false);
  monster.Move->Clear();
  monster.Attack->SetEnableAttack(false);  // otherwise the next attack could still start
  // AllMonsterDie kills monsters without reducing their health. Later hits must not kill such a monster again.
  monster.HP->ActiveState = false;
  monster.collider_->SetEnabled(false);
  QuestManager::SendUserEventAction(UserEventType::MonsterKill, 1);
  InGameStage& stage = *InGameStage::Instance();
  stage.Drops->DropItem(MonsterOf(unit_));
  stage.MonsterDetector->RemoveMonster(MonsterOf(unit_));
  stage.Spawner->SpawnHiddenBoxReward(monster.RewardBoxIndex, monster.GetFeetPosition() + Vec2{0, 0.2f});
  if (monster.IsBoss) {
    stage.Time->SetBossEffect(true);
    if (figure_) figure_->order = orderBehindDrops;
  }
  // The drops above already include the hidden box, so the treasure can be placed around it.
  DropTreasure(monster);
  stage.Exp->GenerateExp(
      monster.GetFeetPosition(),
      monster.Data().Exp * (1 + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Extra) / 100));
  stage.OnMonsterDied();  // must be last: if this ends the battle, the player gets only drops that already exist
}

void MonsterStateController::OnUpdate(float) {
  // Ties the drawing depth to the height on the field, and writes it only when it has changed.
  if (const float y = Owner().Position().y; Owner().Depth() != y) Owner().SetDepth(y);
  if (State != UnitState::Dead || isReturnedToPool_) return;
  if (animator_->GetStateName() != "Dead") animator_->PlayState("Dead");
  // The name is checked again after PlayState(). If the animator still isn't in "Dead", nothing is
  // awaited and the monster is returned at once.
  const bool isAnimationPlaying = animator_->GetStateName() == "Dead" && animator_->StateProgress() < 1;
  if (isAnimationPlaying) {
    // The attack icon and the aura fade out in the second half of the death animation.
    SetIconAndAuraOpacity(std::min(1.f, 2 - 2 * animator_->StateProgress()));
    return;
  }
  // Set before the monster is handed over, so that further updates before its reuse don't return
  // it a second time.
  isReturnedToPool_ = true;
  InGameStage::Instance()->Spawner->ReturnMonster(MonsterOf(unit_));
}

// ---- visuals ----

void MonsterStateController::SetVisuals(MonsterType type) {
  // A reused monster of the same type keeps its art and clips, so they are replaced only when the
  // type changes.
  if (!figure_ || figureMonsterType_ == type) return;
  figureMonsterType_ = type;
  figure_->SetArt("figure/" + Name(type));
  if (const std::string& clipSetName = FindClipSetName(figure_->art); !clipSetName.empty())
    animator_->SetClipSet(clipSetName);
}

void MonsterStateController::SetIconAndAuraOpacity(float alpha) {
  // Either object can be null, since not every monster has an attack icon or an aura.
  for (Object* light : {attackIcon.Get(), MonsterOf(unit_).Buff->GetDungeonAura()})
    if (light) Appearance::GetOrAdd(*light).alpha = alpha;
}

void MonsterStateController::SetFlashEffectAmount(float strength) {
  // With `flash` at 0.6, a full strength of 1 shows as 0.6.
  for (Visual* visual : visuals_) visual->flash = strength * flash;
}

void MonsterStateController::SetFlashColor(Color color) {
  for (Visual* visual : visuals_) visual->flashColor = color;
}

// ---- attacking the wall ----

void MonsterAttackController::Clear() {
  UnitAttackController::Clear();
  // The flags must be reset before UpdateAttackIcon(), which reads ActiveAttack to hide the icon.
  ActiveAttack = IsPlayAttack = false;
  UpdateAttackIcon();
}

void MonsterAttackController::UpdateAttackIcon() const {
  if (Object* icon = MonsterOf(unit_).State->attackIcon.Get()) icon->SetActive(ActiveAttack);
}

void MonsterAttackController::SetActiveAttackState() {
  ActiveAttack = true;
  UpdateAttackIcon();
}

void MonsterAttackController::OnUpdate(float seconds) {
  const bool isAtWall = ActiveAttack;
  if (!EnableAttack || !isAtWall) return;
  const MonsterController& monster = MonsterOf(unit_);
  // The cooldown stands still while the animation plays, so AttackDelay counts from the
  // animation's end. It does keep falling while a debuff stops the monster, which then attacks as
  // soon as it is free. With a delay of 1 second and frames of 0.03, a cooldown of -0.02 becomes
  // 0.98, and one of -2 becomes 0.97.
  if (IsPlayAttack) {
    IsPlayAttack = Owner().Get<Animator>()->GetStateName() != "Idle";
  } else if ((attackCooldown_ -= seconds) <= 0 && !monster.Buff->IsStopMove()) {
    // If this attack starts late, the wait for the next attack is shortened by the same time, but by at most one frame.
    attackCooldown_ = std::max(attackCooldown_, -seconds) + monster.Status->AttackDelay;
    monster.State->SetAttackMotion();
    IsPlayAttack = true;
  }
}

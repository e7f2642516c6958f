#include "battle/dungeons/miners.h"

#include <cmath>

#include "battle/board/board.h"
#include "battle/dungeons/placed.h"
#include "battle/dungeons/targets.h"

COMPONENT(HPController_Monster_GoblinMineWorker)
COMPONENT(MonsterStateController_GoblinMineWorker)
COMPONENT(InGameMonsterDetectController_Dungeon_Stone)

void HPController_Monster_GoblinMineWorker::TakeDamage(const DamageSource& deed, float damage, bool critical,
                                                       bool instantDeath) {
  if (!instantDeath) damage = Defend(damage);
  if (deed.hero != CharacterType::None)
    InGameStage::Instance()->Board->AddCharacterDamageMeter(deed.hero, deed.step, damage);
  OnDamage(damage);
  ActiveFlashEffect();
  if (CurHP <= 0) {
    const float times = std::floor(-CurHP / MaxHP) + 1;
    CurHP = std::max(CurHP + times * MaxHP, MaxHP * 0.01f);  // rounding may leave nothing of a very large hit
    static_cast<MonsterStateController_GoblinMineWorker*>(monster_->State)->AddAttackCount(int(std::min(times, 1e6f)));
  }
  gauge->Show(HPRatio());
  ShowDamage(deed, monster_->RandomPoint(), damage, critical, instantDeath);
}

void MonsterStateController_GoblinMineWorker::Generate() {
  MonsterStateController::Generate();
  animator_->SetMap(clips);
}

void MonsterStateController_GoblinMineWorker::Clear() {
  MonsterStateController::Clear();
  addAttackCount_ = 0;
}

void MonsterStateController_GoblinMineWorker::SendNormalAttack() {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(InGameStage::Instance()->Spawner);
  MonsterController* stone = spawner ? spawner->Target() : nullptr;
  const float damage = MonsterOf(unit_).Status->AttackDamage * float(addAttackCount_);
  addAttackCount_ = 0;
  if (stone && damage > 0) stone->HP->TakeDamage({}, damage);
}

// A blow that has begun is finished first.
void MonsterStateController_GoblinMineWorker::Frame(float seconds) {
  MonsterStateController::Frame(seconds);
  if (addAttackCount_ > 0 && animator_->State() != "Attack") SetAttackMotion();
}

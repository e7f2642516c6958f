/*
 * Turns the health that the goblins lose into damage to the stone. TakeDamage works out how often
 * a hit has emptied the health bar, refills the bar, and passes this number to the state
 * controller. The attacks add up in pendingAttacks_ until OnUpdate can start the attack motion,
 * and SendNormalAttack then turns them into a single hit.
 */
#include "battle/dungeons/miners.h"

#include <cmath>

#include "battle/board/board.h"
#include "battle/dungeons/dungeon_targets.h"
#include "battle/dungeons/placed_monsters.h"

COMPONENT(HPController_Monster_GoblinMineWorker)
COMPONENT(MonsterStateController_GoblinMineWorker)
COMPONENT(InGameMonsterDetectController_Dungeon_Stone)

void HPController_Monster_GoblinMineWorker::TakeDamage(const DamageSource& source, float damage, bool critical,
                                                       bool instantDeath) {
  if (!instantDeath) damage = GetDamageAfterDefense(damage);
  if (source.hero != CharacterType::None)
    InGameStage::Instance()->Board->AddCharacterDamageMeter(source.hero, source.heroStep, damage);
  OnDamage(damage);
  ActiveFlashEffect();
  if (CurHP <= 0) {
    // With a MaxHP of 100, a hit that leaves -250 has emptied floor(2.5) + 1 = 3 bars, and 50
    // health remain. A hit that leaves exactly 0 has emptied one bar, and the goblin is at full
    // health again.
    const float emptiedHealthBars = std::floor(-CurHP / MaxHP) + 1;
    // Keeps at least 1 % of the health, because a rounding error after a very large hit could otherwise set it to 0.
    CurHP = std::max(CurHP + emptiedHealthBars * MaxHP, MaxHP * 0.01f);
    // Limits the number before the cast, because converting a float that is too large for an int
    // is undefined.
    constexpr float maxAttacks = 1e6f;
    // The cast is unchecked: a monster with this health component must have the matching state
    // controller.
    static_cast<MonsterStateController_GoblinMineWorker*>(monster_->State)
        ->AddAttackCount(int(std::min(emptiedHealthBars, maxAttacks)));
  }
  gauge->Show(HPRatio());
  ShowDamage(source, monster_->GetRandomPointInBody(), damage, critical, instantDeath);
}

void MonsterStateController_GoblinMineWorker::Generate() {
  MonsterStateController::Generate();
  animator_->SetClipSet(clips);
}

void MonsterStateController_GoblinMineWorker::Clear() {
  MonsterStateController::Clear();
  pendingAttacks_ = 0;
}

void MonsterStateController_GoblinMineWorker::SendNormalAttack() {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(InGameStage::Instance()->Spawner);
  MonsterController* stone = spawner ? spawner->Target() : nullptr;
  const float damage = MonsterOf(unit_).Status->AttackDamage * float(pendingAttacks_);
  // Reset even if there is no stone, so that no attack is counted twice.
  pendingAttacks_ = 0;
  if (stone && damage > 0) stone->HP->TakeDamage({}, damage);
}

void MonsterStateController_GoblinMineWorker::OnUpdate(float seconds) {
  MonsterStateController::OnUpdate(seconds);
  const bool isAttacking = animator_->GetStateName() == "Attack";
  // Attacks that are added during a motion join its hit if SendNormalAttack hasn't run yet.
  // Otherwise they start another motion afterwards.
  if (pendingAttacks_ > 0 && !isAttacking) SetAttackMotion();
}

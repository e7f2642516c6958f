#include "battle/actors/boss_drops.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/drops.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/stage.h"

namespace {
// Returns a random offset to the side or upwards. Drops nearer to the wall would be hidden by the monsters that walk
// there.
Vec2 GetDropOffset(float radius, float gap = 0) {
  // The distances are spread like random points on a sphere that is seen from above.
  const float height = GetRandom().Float(-1, 1), angle = GetRandom().Float(0, 360);
  const Vec2 offset = DirectionOf(angle) * (gap + radius * std::sqrt(1 - height * height));
  return {offset.x, std::abs(offset.y)};
}

// Returns the value of the rift stone that a boss drops, or 0 if there is none in this battle.
int RiftStoneLevel(const InGameStage& stage, bool isMidBoss) {
  if (stage.Setup.stageType == StageType::Dungeon_Rift) return stage.Setup.stageNo + !isMidBoss;
  if (!stage.IsNormal()) return 0;
  const auto* row = Table_InGameStage::Instance()->GetStageRiftStoneDropInfoData(stage.GetStageLevel());
  return row ? row->GetRiftStoneLevel() : 0;
}
}  // namespace

void DropInPieces(CurrencyType type, BigInteger value, Vec2 center, float radius, float gap) {
  if (type == CurrencyType::None) return;
  const BigInteger piece = std::max<BigInteger>(value / 8, 1);
  while (value > 0) {
    const BigInteger amount = std::min(value, piece);
    InGameStage::Instance()->Drops->GenerateCurrency(type, amount, center + GetDropOffset(radius, gap));
    value = value - amount;
  }
}

void DropTreasure(const MonsterController& monster) {
  // If the monster also drops a box, the pieces must not hide it.
  const float gap = monster.RewardBoxIndex.empty() ? 0 : 1;
  const InGameStage& stage = *InGameStage::Instance();
  const InGameStageInfoData& row = *stage.Info;
  if (monster.IsBoss) {
    const bool isMidBoss = monster.MonsterNo == MonsterNumber::MidBoss;
    DropInPieces(isMidBoss ? row.MidBoss_Type : row.LastBoss_Type,
                 isMidBoss ? row.GetMidBossValue() : row.GetLastBossValue(), monster.GetFeetPosition(), 0.9f, gap);
    if (!(isMidBoss ? row.DropMidBossRiftStone() : row.DropLastBossRiftStone())) return;
    if (const int level = RiftStoneLevel(stage, isMidBoss); level > 0)
      stage.Drops->GenerateCurrency(CurrencyType::RiftStone, level,
                                    monster.GetFeetPosition() + GetDropOffset(0.5f, gap));
  } else if (GetMonsterRole(monster.MonsterNo) == MonsterRole::Goblin && monster.MonsterNo >= MonsterNumber::Goblin) {
    const float bonus =
        stage.IsNormal() ? RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Goblin_Gem_Extra_Normal) : 0;
    DropInPieces(row.Goblin_Type, row.GetGoblinValue() + Function::RoundToInt(bonus), monster.GetFeetPosition(), 0.5f,
                 gap);
  }
}

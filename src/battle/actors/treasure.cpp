/*
 * Chooses the extra drops of bosses and goblins from the stage's row and places them around the
 * body. DropTreasure() picks type and value, Scatter() splits the value into pieces, and Aside()
 * gives each piece its own offset.
 */
#include "battle/actors/treasure.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/drops.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/stage.h"

namespace {
// Beside or above the place: nearer to the wall it would lie under those who come after.
Vec2 Aside(float reach, float gap = 0) {
  // The root lies between 0 and 1 and favours the outer part: half of the pieces land beyond 0.87
  // of the reach. With a gap of 1 and a reach of 0.9, distances run from 1 to 1.9.
  const float up = GetRandom().Float(-1, 1), around = GetRandom().Float(0, 360);
  const Vec2 way = Towards(around) * (gap + reach * std::sqrt(1 - up * up));
  return {way.x, std::abs(way.y)};
}

// 0: there is none here.
int RiftStoneLevel(const InGameStage& stage, bool isMidBoss) {
  // In rift stage 7, the mid boss gives 7 and the last boss 8.
  if (stage.Setup.stageType == StageType::Dungeon_Rift) return stage.Setup.stageNo + !isMidBoss;
  if (!stage.IsNormal()) return 0;
  const auto* row = Table_InGameStage::Instance()->GetStageRiftStoneDropInfoData(stage.StageLevel());
  return row ? row->GetRiftStoneLevel() : 0;
}
}  // namespace

void Scatter(CurrencyType type, BigInteger value, Vec2 place, float reach, float gap) {
  if (type == CurrencyType::None) return;
  // A value of 20 makes ten pieces of 2. The minimum of 1 keeps small values from giving empty
  // pieces, with which the loop would never end.
  const BigInteger piece = std::max<BigInteger>(value / 8, 1);
  while (value > 0) {
    const BigInteger amount = std::min(value, piece);
    InGameStage::Instance()->Drops->GenerateCurrency(type, amount, place + Aside(reach, gap));
    value = value - amount;
  }
}

void DropTreasure(const MonsterController& monster) {
  const float box = monster.RewardBoxIndex.empty() ? 0 : 1;  // it lies there, too, and must not be buried
  const InGameStage& stage = *InGameStage::Instance();
  const InGameStageInfoData& row = *stage.Info;
  if (monster.IsBoss) {
    const bool isMidBoss = monster.MonsterNo == MonsterNumber::MidBoss;
    Scatter(isMidBoss ? row.MidBoss_Type : row.LastBoss_Type,
            isMidBoss ? row.GetMidBossValue() : row.GetLastBossValue(), monster.Feet(), 0.9f, box);
    // Only the rift stone depends on this; the boss's currency has already been dropped.
    if (!(isMidBoss ? row.DropMidBossRiftStone() : row.DropLastBossRiftStone())) return;
    if (const int level = RiftStoneLevel(stage, isMidBoss); level > 0)
      stage.Drops->GenerateCurrency(CurrencyType::RiftStone, level, monster.Feet() + Aside(0.5f, box));
  } else if (RoleOf(monster.MonsterNo) == MonsterRole::Goblin && monster.MonsterNo >= MonsterNumber::Goblin) {
    const float more =
        stage.IsNormal() ? RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Goblin_Gem_Extra_Normal) : 0;
    Scatter(row.Goblin_Type, row.GetGoblinValue() + Function::RoundToInt(more), monster.Feet(), 0.5f, box);
  }
}

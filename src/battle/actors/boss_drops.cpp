/*
 * Works out the extra loot of a boss or a goblin and puts it on the board as drops. DropTreasure
 * takes the currency and the amount from the present stage's info row, and SplitAndDropCurrency
 * divides the amount into several drops at random places near the monster's feet. A rift stone
 * isn't divided: it is one drop, with its level as the amount. All of this goes through
 * InGameStage::Instance(), so it needs a running battle.
 */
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
// Returns a random position for a drop, relative to the dead monster. The drop is never below the monster, because
// other monsters would hide it there.
Vec2 GetRandomUpwardOffset(float maxExtraDistance, float minDistance = 0) {
  const float heightOnUnitSphere = GetRandom().Float(-1, 1), angle = GetRandom().Float(0, 360);
  // With a height of 0.6, the ratio is sqrt(1 - 0.36) = 0.8. An extra distance of 0.9 and a
  // minimum of 1 then put the drop 1 + 0.9 * 0.8 = 1.72 away.
  const float distanceRatio = std::sqrt(1 - heightOnUnitSphere * heightOnUnitSphere);  // near 1 for most drops
  // Only the extra distance is scaled by the ratio, so a drop never comes closer than
  // `minDistance`.
  const Vec2 offset = DirectionOf(angle) * (minDistance + maxExtraDistance * distanceRatio);
  // Mirrors the lower half upwards. This keeps the distance, whereas cutting y off at 0 would pull
  // drops closer than the minimum.
  return {offset.x, std::abs(offset.y)};
}

// Returns the level of the rift stone that a boss drops. Returns 0 if the boss drops no rift stone in this battle.
int GetRiftStoneLevel(const InGameStage& stage, bool isDroppedByMidBoss) {
  // In the rift, the last boss gives a stone one level higher than the middle boss: in stage 5,
  // the levels are 5 and 6.
  if (stage.Setup.stageType == StageType::Dungeon_Rift)
    return isDroppedByMidBoss ? stage.Setup.stageNo : stage.Setup.stageNo + 1;
  // Outside the rift, only normal stages can give a stone, and only if the table has an entry for
  // the stage's level.
  if (!stage.IsNormal()) return 0;
  const auto* stoneDropInfo = Table_InGameStage::Instance()->GetStageRiftStoneDropInfoData(stage.GetStageLevel());
  return stoneDropInfo ? stoneDropInfo->GetRiftStoneLevel() : 0;
}
}  // namespace

void SplitAndDropCurrency(CurrencyType type, BigInteger remainingValue, Vec2 center, float maxExtraDistance,
                          float minDistance) {
  constexpr int dropCount = 8;
  if (type == CurrencyType::None) return;
  // The division rounds down, so a rest makes an extra drop: 100 gives eight drops of 12 and one
  // of 4. The minimum of 1 is needed for amounts below 8, where the share would be 0 and the loop
  // would never end. An amount of 5 gives five drops of 1, and 15 gives fifteen.
  const BigInteger valuePerDrop = std::max<BigInteger>(remainingValue / dropCount, 1);
  // An amount of 0 or less drops nothing.
  while (remainingValue > 0) {
    const BigInteger dropValue = std::min(remainingValue, valuePerDrop);
    InGameStage::Instance()->Drops->GenerateCurrency(type, dropValue,
                                                     center + GetRandomUpwardOffset(maxExtraDistance, minDistance));
    remainingValue -= dropValue;
  }
}

void DropTreasure(const MonsterController& monster) {
  constexpr float bossDropRadius = 0.9f, goblinDropRadius = 0.5f, riftStoneRadius = 0.5f;
  const bool dropsBox = !monster.RewardBoxIndex.empty();
  // With a box, the drops of a boss lie between 1 and 1.9 from its feet; without one, between 0
  // and 0.9.
  const float minDistance = dropsBox ? 1 : 0;  // keeps the box visible between the other drops
  const InGameStage& stage = *InGameStage::Instance();
  const InGameStageInfoData& row = *stage.Info;
  if (monster.IsBoss) {
    // A boss with any other number counts as the last boss.
    const bool isMidBoss = monster.MonsterNo == MonsterNumber::MidBoss;
    SplitAndDropCurrency(isMidBoss ? row.MidBoss_Type : row.LastBoss_Type,
                         isMidBoss ? row.GetMidBossValue() : row.GetLastBossValue(), monster.GetFeetPosition(),
                         bossDropRadius, minDistance);
    const bool dropsRiftStone = isMidBoss ? row.DropMidBossRiftStone() : row.DropLastBossRiftStone();
    if (!dropsRiftStone) return;
    if (const int level = GetRiftStoneLevel(stage, isMidBoss); level > 0)
      stage.Drops->GenerateCurrency(CurrencyType::RiftStone, level,
                                    monster.GetFeetPosition() + GetRandomUpwardOffset(riftStoneRadius, minDistance));
  } else if (GetMonsterRole(monster.MonsterNo) == MonsterRole::Goblin && monster.MonsterNo >= MonsterNumber::Goblin) {
    // The relic's bonus counts in normal stages only. It is rounded and added before the division,
    // so it is spread over the drops too.
    const float relicBonus =
        stage.IsNormal() ? RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Goblin_Gem_Extra_Normal) : 0;
    SplitAndDropCurrency(row.Goblin_Type, row.GetGoblinValue() + Function::RoundToInt(relicBonus),
                         monster.GetFeetPosition(), goblinDropRadius, minDistance);
  }
}

// Checks that a perfect win of a stage gives at least the rewards that the stage's preview shows and that a sweep
// grants.
#include "playerdata/rules/stage_rewards.h"

#include "battle/battle_fixture.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

using enum CurrencyType;

namespace {
class StageRewardsTest : public BattleTest {
 protected:
  // Plays the stage with a team that nothing can stop.
  void PlayPerfectly(const InGameStageInfoData& row) {
    Owned().InGameRewardListDictionary2.clear();
    InGameStage& stage =
        StartBattle({.chapterNo = row.Chapter, .stageNo = row.StageNo}, {.level = 50, .talentLevel = 100});
    double lastMonsterTime = 0;  // when the last monster was on the field
    while (!stage.IsOver && stage.Time->CurrentTime < float(row.Time)) {
      world.PlayFrame(1 / 60.);
      if (!stage.Spawner->GetMonsters().empty()) lastMonsterTime = world.time.game;
    }
    EXPECT_LT(world.time.game - lastMonsterTime, 17) << row.Name() << ": nothing happens at the end";
    world.PlayFor(1);
    ASSERT_EQ(stage.Wall->HP().HPRatio(), 1) << row.Name();
    ASSERT_EQ(stage.Spawner->KillCount, stage.Spawner->AllMonsterCount) << row.Name();
  }

  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  // Returns the rewards of this type. All hero stones count as HeroStone_Unknown, because their element is random.
  static double GetReward(CurrencyType type) {
    double sum = 0;
    for (const CurrencyType found : Owned().InGameRewardListDictionary2.Keys())
      if (found == type || (type == HeroStone_Unknown && Function::IsStone(found)))
        sum += Owned().GetInGameRewardCurrency(found).ToDouble();
    return sum;
  }
};
}  // namespace

TEST_F(StageRewardsTest, ContainAtLeastThePreviewOfEachStage) {
  for (MonsterData& monster : Table_Monster::Instance()->MonsterData) monster.Hp = 1;
  // The rewards of a sweep, relative to those of a battle, summed up over all stages.
  OrderedMap<CurrencyType, double> sweepRatios;
  int stages = 0;
  for (const InGameStageInfoData& row : Table_InGameStage::Instance()->StageInfo) {
    if (row.Type != StageType::Normal) continue;
    ++stages;
    PlayPerfectly(row);
    for (const StageRewards::PreviewItem& preview : StageRewards::GetPreview(row.Chapter, row.StageNo)) {
      if (preview.type == RiftStone) continue;  // the preview shows only "?"
      EXPECT_GE(GetReward(preview.type), preview.amount.ToDouble()) << row.Name() << ": " << Name(preview.type);
    }
    for (const auto& [type, amounts] : StageRewards::RollSweepRewards(row.Chapter, row.StageNo)) {
      const double sweepAmount = amounts.front().ToDouble();
      if (Function::IsIngredient(type) || type == Exp) {
        EXPECT_EQ(GetReward(type), sweepAmount) << row.Name() << ": " << Name(type);
      }
      if (type == Gold || type == Gem) sweepRatios[type] += sweepAmount / GetReward(type);
    }
  }
  const int chapters = Table_InGameStage::Instance()->MaxChapter;
  EXPECT_EQ(stages, chapters * Function::GetStageCount());
  // Battles give random amounts, and a sweep only the least, so the ratio is a little below 1.
  EXPECT_NEAR(sweepRatios[Gold] / stages, 0.85, 0.1);
  EXPECT_NEAR(sweepRatios[Gem] / (stages - chapters), 0.7, 0.1);
}

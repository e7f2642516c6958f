// Whoever holds a stage without a scratch takes home what its card promised, and what a sweep would have paid.
#include "battle/field.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

using enum CurrencyType;

namespace {
class Promises : public Field {
 protected:
  // Somebody whom nothing withstands.
  void PlayPerfectly(const InGameStageInfoData& row) {
    Owned().InGameRewardListDictionary2.clear();
    InGameStage& stage = Begin({.chapterNo = row.Chapter, .stageNo = row.StageNo}, {.level = 50, .talents = 100});
    double fought = 0;  // when the last monster fell
    while (!stage.IsOver && stage.Time->CurrentTime < float(row.Time)) {
      world.Frame(1 / 60.);
      if (!stage.Spawner->GetMonsters().empty()) fought = world.time.game;
    }
    EXPECT_LT(world.time.game - fought, 17) << row.Name() << ": nothing happens at the end";
    world.Step(1);
    ASSERT_EQ(stage.Wall->HP().HPRatio(), 1) << row.Name();
    ASSERT_EQ(stage.Spawner->KillCount, stage.Spawner->AllMonsterCount) << row.Name();
  }

  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  // Which element a stone has is luck.
  static double Won(CurrencyType type) {
    double sum = 0;
    for (const CurrencyType found : Owned().InGameRewardListDictionary2.Keys())
      if (found == type || (type == HeroStone_Unknown && Function::IsStone(found)))
        sum += Owned().GetInGameRewardCurrency(found).ToDouble();
    return sum;
  }
};
}  // namespace

TEST_F(Promises, AreKeptInEveryStage) {
  for (MonsterData& monster : Table_Monster::Instance()->MonsterData) monster.Hp = 1;
  OrderedMap<CurrencyType, double> shares;  // what sweeps pay of what battles gave, summed up over all stages
  int stages = 0;
  for (const InGameStageInfoData& row : Table_InGameStage::Instance()->StageInfo) {
    if (row.Type != StageType::Normal) continue;
    ++stages;
    PlayPerfectly(row);
    for (const StageRewards::Find& find : StageRewards::Preview(row.Chapter, row.StageNo)) {
      if (find.type == RiftStone) continue;  // "?"
      EXPECT_GE(Won(find.type), find.amount.ToDouble()) << row.Name() << ": " << Name(find.type);
    }
    for (const auto& [type, amounts] : StageRewards::RollSweep(row.Chapter, row.StageNo)) {
      const double paid = amounts.front().ToDouble();
      if (Function::IsIngredient(type) || type == Exp) {
        EXPECT_EQ(Won(type), paid) << row.Name() << ": " << Name(type);
      }
      if (type == Gold || type == Gem) shares[type] += paid / Won(type);
    }
  }
  const int chapters = Table_InGameStage::Instance()->MaxChapter;
  EXPECT_EQ(stages, chapters * Function::StageCount());
  // Luck is worth a little more than its least, which is all that is sure.
  EXPECT_NEAR(shares[Gold] / stages, 0.85, 0.1);
  EXPECT_NEAR(shares[Gem] / (stages - chapters), 0.7, 0.1);
}

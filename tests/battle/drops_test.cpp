// What monsters leave behind, and when it is the player's.
#include <numeric>

#include "battle/own_waves.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/stage.h"

namespace {
struct Drops : OwnWaves {
  static BigInteger Earned(CurrencyType type) {
    return UserDataManager::UserResourceData.GetInGameRewardCurrency(type);
  }
};

TEST_F(Drops, IfAllFallAllOfTheBudgetComes) {
  InGameStage& stage = Begin({.stageNo = 3});
  const InGameStageDropInfoData& budget = *Table_InGameStage::Instance()->GetStageDropInfoData(1, 3);
  stage.Wall->HP().ActiveState = false;
  const BigInteger before = Earned(budget.DropItemID_01);
  while (!stage.IsOver) {
    world.Step(1);
    stage.Spawner->AllMonsterDie(stage.Spawner->GetMonsters(), true);
  }
  EXPECT_EQ(Earned(budget.DropItemID_01) - before, budget.DropItemCount_01);
}

TEST_F(Drops, WhatRelicsAddComesToo) {
  Wear(UpgradeAbilityType::IG_Monster_Ingd, 50);
  const auto leave = [&](int count) {  // one after the other, of four who carry so many
    InGameStageDropInfoData& budget = Table_InGameStage::Instance()->StageDropInfo[0];
    budget.DropItemCount_01 = count;
    InGameStage& stage = BeginWith({{.Sec = 50, .No = 101, .SpawnCount = 3, .SpawnRepeat = 1}});
    std::vector<int> pieces;
    for (int i = 0; i < 4; ++i) {
      const BigInteger before = Earned(budget.DropItemID_01);
      stage.Drops->DropItem(Place(101, {0, 4}));
      stage.Drops->GrantAllDrops();
      pieces.push_back((Earned(budget.DropItemID_01) - before).ToInt());
    }
    return pieces;
  };
  EXPECT_THAT(leave(6), testing::ElementsAre(3, 2, 2, 2));
  EXPECT_THAT(leave(4), testing::ElementsAre(2, 2, 1, 1));
  const std::vector<int> few = leave(2);
  EXPECT_THAT(few, testing::Each(testing::Le(1)));
  EXPECT_EQ(std::accumulate(few.begin(), few.end(), 0), 3);
}

// A boss carries none: whoever counted him would wait in vain for the last ones.
TEST_F(Drops, AllHeroStonesComeFromThoseWhoCarryThem) {
  constexpr int carriers = 21;  // with the one who closes each schedule
  InGameStageInfoData& row = Table_InGameStage::Instance()->StageInfo[0];
  row.S_Min = row.S_Max = carriers;
  InGameStage& stage = BeginWith({{.Sec = 50, .No = 101, .SpawnCount = carriers - 1, .SpawnRepeat = 1},
                                  {.Sec = 50, .No = 501, .SpawnCount = 9, .SpawnRepeat = 1}});
  const auto stones = [] {
    BigInteger sum = 0;
    for (int kind = int(CurrencyType::HeroStone_Normal); kind <= int(CurrencyType::HeroStone_Grass); ++kind)
      sum += Earned(CurrencyType(kind));
    return sum;
  };
  const BigInteger before = stones();
  for (int i = 0; i < carriers; ++i) stage.Drops->DropItem(Place(101, {0, 4}));
  stage.SetStageFail();
  EXPECT_EQ(stones() - before, carriers);
}

TEST_F(Drops, WhatLiesThereAtTheEndIsBookedOnce) {
  InGameStage& stage = Begin({.stageNo = 3});
  const BigInteger gems = Earned(CurrencyType::Gem), gold = Earned(CurrencyType::Gold);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 5, {0, 0});
  stage.Drops->GenerateCurrency(CurrencyType::Gold, 100, {0, 1});
  stage.SetStageFail();
  EXPECT_EQ(Earned(CurrencyType::Gem), gems + 5);  // before a result can show
  world.Step(5);
  EXPECT_EQ(Earned(CurrencyType::Gem), gems + 5);
  EXPECT_EQ(Earned(CurrencyType::Gold), gold + 100);
}

TEST_F(Drops, OneRecipeLiesThereOfADishThatIsNew) {
  InGameStage& stage = Begin({.stageNo = 3});
  const CurrencyType ingredient =
      Table_Monster::Instance()->GetMonsterDropItem(stage.Spawner->GetGenerateMonsterType(101));
  const CurrencyType food = Function::GetFood(ingredient);
  const BigInteger before = Earned(food);
  for (int i = 0; i < 40; ++i) {
    MonsterController& monster = Place(101, {0, 4});
    stage.Drops->DropItem(monster);
    InGameMonsterManager::Instance()->Return(monster);
  }
  stage.SetStageFail();
  EXPECT_EQ(Earned(food) - before, before == 0 && UserDataManager::UserResourceData.GetCurrency(food) < 1 ? 1 : 0);
}

TEST_F(Drops, ATapSendsEverythingAndAutoCollectDoesSoByItself) {
  InGameStage& stage = Begin({.stageNo = 3});
  const BigInteger before = Earned(CurrencyType::Gem);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 1, {0, 0});
  world.Step(4);
  EXPECT_EQ(Earned(CurrencyType::Gem), before);
  stage.Collect->OnTouchDown({100, 100});
  world.Step(3);
  EXPECT_EQ(Earned(CurrencyType::Gem), before + 1);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 1, {0, 0});
  stage.Collect->AutoCollect = true;
  UserDataManager::SetAutoCollect(true);  // a choice may come meanwhile
  world.Step(5);
  EXPECT_EQ(Earned(CurrencyType::Gem), before + 2);
}
}  // namespace

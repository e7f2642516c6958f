// What monsters leave behind, and when it is the player's.
#include "battle/field.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/stage.h"

namespace {
struct Drops : Field {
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
  world.Step(5);
  EXPECT_EQ(Earned(CurrencyType::Gem), before + 2);
}
}  // namespace

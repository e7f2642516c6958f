// Tests which items monsters drop, and when they are granted to the player.
#include <numeric>

#include "battle/custom_waves_fixture.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/stage.h"

namespace {
// Fixture for the drop tests, which compare the rewards of the running battle before and after
// monsters drop something. Differences are used so that rewards already present don't matter.
struct Drops : CustomWavesTest {
  static BigInteger GetReward(CurrencyType type) {
    return UserDataManager::UserResourceData.GetInGameRewardCurrency(type);
  }
};

TEST_F(Drops, WholeBudgetDropsIfAllMonstersDie) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  const InGameStageDropInfoData& budget = *Table_InGameStage::Instance()->GetStageDropInfoData(1, 3);
  // A lost wall would end the battle, and so the loop below, before all waves have come.
  stage.Wall->HP().ActiveState = false;
  const BigInteger before = GetReward(budget.DropItemID_01);
  // Monsters arrive over time, so each second kills those that have spawned so far, until the
  // stage itself ends.
  while (!stage.IsOver) {
    world.PlayFor(1);
    stage.Spawner->AllMonsterDie(stage.Spawner->GetMonsters(), true);
  }
  EXPECT_EQ(GetReward(budget.DropItemID_01) - before, budget.DropItemCount_01);
}

TEST_F(Drops, BudgetIncludesTheBonusOfRelics) {
  EquipRelic(UpgradeAbilityType::IG_Monster_Ingd, 50);
  // The drops of four monsters, with a budget of `count` before the relic's bonus.
  const auto getDropCounts = [&](int count) {
    InGameStageDropInfoData& budget = Table_InGameStage::Instance()->StageDropInfo[0];
    budget.DropItemCount_01 = count;
    // Three scheduled monsters and the one that the fixture adds at the end make the four that
    // share the budget.
    InGameStage& stage = StartWithWaves({{.Sec = 50, .No = 101, .SpawnCount = 3, .SpawnRepeat = 1}});
    std::vector<int> counts;
    for (int i = 0; i < 4; ++i) {
      const BigInteger before = GetReward(budget.DropItemID_01);
      stage.Drops->DropItem(PlaceMonster(101, {0, 4}));
      // Granting after each single drop lets the difference be assigned to this monster.
      stage.Drops->GrantAllDrops();
      counts.push_back((GetReward(budget.DropItemID_01) - before).ToInt());
    }
    return counts;
  };
  // The relic adds 50 percent, so 6 becomes 9. Four monsters get 2 each, and the remaining 1 goes
  // to the first.
  EXPECT_THAT(getDropCounts(6), testing::ElementsAre(3, 2, 2, 2));
  // 4 becomes 6: each monster gets 1, and the first two get one more.
  EXPECT_THAT(getDropCounts(4), testing::ElementsAre(2, 2, 1, 1));
  // 2 becomes 3, which is less than one for each monster. Chance decides who drops nothing, so
  // only the limit and the sum are fixed.
  const std::vector<int> randomCounts = getDropCounts(2);
  EXPECT_THAT(randomCounts, testing::Each(testing::Le(1)));
  EXPECT_EQ(std::accumulate(randomCounts.begin(), randomCounts.end(), 0), 3);
}

// Bosses drop no hero stones. If they were counted, the last stones would never drop.
TEST_F(Drops, HeroStonesAreDividedAmongOrdinaryMonsters) {
  constexpr int carriers = 21;  // includes the monster that the fixture adds at the end of each schedule
  InGameStageInfoData& row = Table_InGameStage::Instance()->StageInfo[0];
  // Equal limits leave no room for chance: there is exactly one stone for each ordinary monster.
  row.S_Min = row.S_Max = carriers;
  InGameStage& stage = StartWithWaves({{.Sec = 50, .No = 101, .SpawnCount = carriers - 1, .SpawnRepeat = 1},
                                       {.Sec = 50, .No = 501, .SpawnCount = 9, .SpawnRepeat = 1}});
  const auto stones = [] {
    BigInteger sum = 0;
    // This needs the kinds of hero stones to follow each other without gaps in the enum.
    for (int kind = int(CurrencyType::HeroStone_Normal); kind <= int(CurrencyType::HeroStone_Grass); ++kind)
      sum += GetReward(CurrencyType(kind));
    return sum;
  };
  const BigInteger before = stones();
  // None of the nine bosses drops anything here, so the 21 ordinary monsters must account for all
  // 21 stones.
  for (int i = 0; i < carriers; ++i) stage.Drops->DropItem(PlaceMonster(101, {0, 4}));
  // The end of the battle grants what still lies on the field.
  stage.SetStageFail();
  EXPECT_EQ(stones() - before, carriers);
}

TEST_F(Drops, DropsOnTheFieldAreGrantedOnceAtTheEnd) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  const BigInteger gems = GetReward(CurrencyType::Gem), gold = GetReward(CurrencyType::Gold);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 5, {0, 0});
  stage.Drops->GenerateCurrency(CurrencyType::Gold, 100, {0, 1});
  stage.SetStageFail();
  EXPECT_EQ(GetReward(CurrencyType::Gem), gems + 5);  // granted before the result is shown
  // Drops that are still on their way after the end must not be granted a second time.
  world.PlayFor(5);
  EXPECT_EQ(GetReward(CurrencyType::Gem), gems + 5);
  EXPECT_EQ(GetReward(CurrencyType::Gold), gold + 100);
}

TEST_F(Drops, RecipeOfANewDishDropsOnce) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  const CurrencyType ingredient =
      Table_Monster::Instance()->GetMonsterDropItem(stage.Spawner->GetGenerateMonsterType(101));
  const CurrencyType food = Function::GetFood(ingredient);
  const BigInteger before = GetReward(food);
  // Many drops of the same ingredient give the recipe many chances to appear again.
  for (int i = 0; i < 40; ++i) {
    MonsterController& monster = PlaceMonster(101, {0, 4});
    stage.Drops->DropItem(monster);
    InGameMonsterManager::Instance()->Return(monster);
  }
  stage.SetStageFail();
  // The recipe is expected only if the player neither owns the dish nor had it among the rewards
  // before.
  EXPECT_EQ(GetReward(food) - before, before == 0 && UserDataManager::UserResourceData.GetCurrency(food) < 1 ? 1 : 0);
}

TEST_F(Drops, DropsAreCollectedByATapOrAutomatically) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  const BigInteger before = GetReward(CurrencyType::Gem);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 1, {0, 0});
  // Without a tap, the gem must still lie there after four seconds.
  world.PlayFor(4);
  EXPECT_EQ(GetReward(CurrencyType::Gem), before);
  stage.DropCollector->OnTouchDown({100, 100});
  // A collected gem counts only after it has had time to arrive.
  world.PlayFor(3);
  EXPECT_EQ(GetReward(CurrencyType::Gem), before + 1);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 1, {0, 0});
  stage.DropCollector->AutoCollect = true;
  UserDataManager::SetAutoCollect(true);  // each choice resets AutoCollect to this setting
  world.PlayFor(5);
  EXPECT_EQ(GetReward(CurrencyType::Gem), before + 2);
}
}  // namespace

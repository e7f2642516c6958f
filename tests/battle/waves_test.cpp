// Who comes when, how many at once, and what happens if the schedule is faulty.
#include "battle/own_waves.h"
#include "battle/stage/channels.h"

namespace {
using testing::ElementsAre;
using testing::HasSubstr;

struct Waves : OwnWaves {
  // The second at which each monster comes, as far as these seconds.
  std::vector<int> Arrivals(InGameStage& stage, int seconds) {
    std::vector<int> times;
    size_t before = 0;
    while (stage.Time->CurrentTime < float(seconds)) {
      world.Frame(1 / 60.);
      for (; before < stage.Spawner->GetMonsters().size(); ++before)
        times.push_back(int(stage.Time->CurrentTime + 0.01f));
    }
    return times;
  }
  void Kill(InGameStage& stage, bool includeBoss = false) {
    stage.Spawner->AllMonsterDie(stage.Spawner->GetMonsters(), includeBoss);
    world.Step(0.8);
  }
};

TEST_F(Waves, RowsRepeatByTheRunningTime) {
  InGameStage& stage = BeginWith({{.Sec = -1, .No = 102, .SpawnCount = 2, .SpawnRepeat = 1},
                                  {.Sec = 3, .No = 101, .SpawnCount = 3, .SpawnRepeat = 4, .SpawnInterval = 2}});
  EXPECT_EQ(stage.Spawner->AllMonsterCount, 2 + 12 + 1);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 2);  // on the field before the battle begins
  EXPECT_THAT(Arrivals(stage, 12), ElementsAre(0, 0, 3, 3, 3, 5, 5, 5, 7, 7, 7, 9, 9, 9));
}

TEST_F(Waves, ALongFrameLeavesNobodyOut) {
  InGameStage& stage = BeginWith({{.Sec = 3, .No = 101, .SpawnCount = 1, .SpawnRepeat = 3, .SpawnInterval = 2},
                                  {.Sec = 4, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true}});
  stage.Time->CurrentTime = 6.5f;
  world.Frame(1 / 60.);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 0);  // that clock was set, not run
  stage.Time->CurrentTime = 2.5f;
  world.time.scale = 50;
  world.Frame(0.1);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 4);
  EXPECT_EQ(stage.Spawner->RemainBossCount, 0);
}

TEST_F(Waves, WhoFindsNoRoomWaitsHidden) {
  GameConfigManager::Instance()->MaxGenerateMonsterCount = 5;
  InGameStage& stage = BeginWith({{.Sec = 1, .No = 101, .SpawnCount = 9, .SpawnRepeat = 1},
                                  {.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true}});
  const auto shown = [&] {
    int count = 0;
    for (const auto& monster : stage.Spawner->GetMonsters()) count += monster->Owner().IsShown();
    return count;
  };
  world.Step(1.1);
  EXPECT_EQ(shown(), 6 + 1);
  EXPECT_EQ(stage.Spawner->GenerateMonsterCount, 6);
  stage.Spawner->GetMonsters()[2]->State->SetState(UnitState::Dead);
  world.Step(0.8);
  EXPECT_EQ(shown(), 6 + 1);
  // A cleared field is clear: nobody moves up. Bosses stay.
  Kill(stage);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 1);
  EXPECT_EQ(stage.Spawner->KillCount, 9);
  EXPECT_EQ(stage.Exp->KillCount, 7);  // who was never seen leaves nothing
  EXPECT_EQ(stage.Spawner->GenerateMonsterCount, 0);
}

TEST_F(Waves, TheClockStopsUntilTheFieldIsEmpty) {
  InGameStage& stage = BeginWith({{.Sec = 1, .No = 101, .SpawnCount = 3, .SpawnRepeat = 1, .TimeStop = true}});
  stage.Wall->HP().ActiveState = false;
  std::vector<bool> told;
  const Subscription heard = stage.Events.clockStopped.Listen([&](bool isStopped) { told.push_back(isStopped); });
  world.Step(8);
  EXPECT_NEAR(stage.Time->CurrentTime, 1, 0.05);
  for (const auto& monster : stage.Spawner->GetMonsters()) EXPECT_LT(monster->Feet().y, 12);  // they are on their way
  stage.Spawner->GetMonsters()[0]->Owner().SetWorldPosition({-9, 3});                         // astray
  stage.Spawner->GetMonsters()[1]->State->SetState(UnitState::Dead);
  stage.Spawner->GetMonsters()[2]->State->SetState(UnitState::Dead);
  world.Step(1);
  ASSERT_EQ(stage.Spawner->GetMonsters().size(), 1);
  EXPECT_LT(std::abs(stage.Spawner->GetMonsters()[0]->Feet().x), 3);
  Kill(stage);
  world.Step(2);
  EXPECT_GT(stage.Time->CurrentTime, 2);
  EXPECT_THAT(told, ElementsAre(true, false));
}

TEST_F(Waves, ABossHourLastsFromTheFirstBossToTheLast) {
  InGameStage& stage =
      BeginWith({{.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 2, .SpawnInterval = 1, .Boss = true}});
  std::vector<std::string> told;
  const Subscription begins = stage.Events.bossHour.Listen([&](MonsterType type) { told.push_back(Name(type)); });
  const Subscription ends = stage.Events.bossHourOver.Listen([&] { told.push_back("over"); });
  EXPECT_EQ(stage.Spawner->RemainBossCount, 1);
  world.Step(2.5);
  EXPECT_EQ(stage.Spawner->GetBosses().size(), 2);
  EXPECT_EQ(stage.Spawner->RemainBossCount, -1);  // both have come
  stage.Spawner->GetBosses()[0]->State->SetState(UnitState::Dead);
  world.Step(3);
  EXPECT_TRUE(stage.Spawner->BossHour);
  Kill(stage, true);
  world.Step(3);
  EXPECT_FALSE(stage.Spawner->BossHour);
  EXPECT_THAT(told, ElementsAre("Boss_Slime_Yellow", "over"));
}

TEST_F(Waves, ARushHourComesBeforeItsWave) {
  InGameStage& stage = BeginWith({{.Sec = 32, .No = 101, .SpawnCount = 1, .SpawnRepeat = 1, .RushHour = true},
                                  {.Sec = 40, .No = 201, .SpawnCount = 1, .SpawnRepeat = 1},
                                  {.Sec = 41, .No = 103, .SpawnCount = 2, .SpawnRepeat = 1}});
  EXPECT_THAT(stage.Spawner->Horde(), ElementsAre(MonsterType::Normal_Slime_Green, MonsterType::Normal_Plant));
  int alarms = 0;
  const Subscription heard = stage.Events.rushHour.Listen([&] { ++alarms; });
  const MonsterController& monster = SpawnMonster({0, 9});
  const float usual = monster.Status->MoveSpeed();
  world.Step(2.1);
  EXPECT_EQ(alarms, 1);
  EXPECT_FLOAT_EQ(monster.Status->MoveSpeed(), usual * 1.25f);
  stage.Time->CurrentTime = 32;
  EXPECT_FLOAT_EQ(monster.Status->MoveSpeed(), usual);
}

// Its box stands at the end of its gauge: a countdown of its own would flash before the gauge comes.
TEST_F(Waves, ARushHourIsToldBeforeItsBox) {
  InGameStage& stage =
      BeginWith({{.Sec = 31, .SpawnCount = 1, .SpawnRepeat = 1, .RushHour = true, .BoxReward = "Box_102"}});
  bool isRush = false;
  int together = 0, alone = 0;
  Subscription rush, box;
  stage.Delegate->RushHourInfoChange.AddDelegate(
      rush, [&](float left, float) { isRush = left > 0; }, false);
  stage.Delegate->BoxTimerInfoChange.AddDelegate(
      box, [&](float) { ++(isRush ? together : alone); }, false);
  world.Step(2);
  EXPECT_EQ(alone, 0);
  EXPECT_GT(together, 30);
}

TEST_F(Waves, AtTheEndNobodyChoosesInVainNorLosesABox) {
  const int end = BeginEmpty().Info->Time;
  for (const bool isBossToCome : {true, false}) {
    std::vector<InGameStageSpawnInfoData> rows;
    if (isBossToCome) rows.push_back({.Sec = end - 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true});
    InGameStage& stage = BeginWith(rows);
    int choices = 0, boxes = 0;
    const Subscription choice = stage.Events.levelUp.Listen([&] { ++choices; });
    const Subscription box = stage.Events.box.Listen([&] { ++boxes; });
    stage.Time->CurrentTime = float(end) - 1.8f;
    stage.Exp->CurrentExp = stage.Exp->MaxExp;
    world.Step(0.1);
    EXPECT_EQ(choices, isBossToCome);
    if (isBossToCome) continue;
    stage.Exp->DelayChoices(2);
    stage.Spawner->SpawnHiddenBoxReward("Box_102", stage.Camera->GetCollectTargetPosition());
    stage.Spawner->CollectBox();
    world.Step(0.1);
    EXPECT_EQ(boxes, 1);
  }
}

TEST_F(Waves, FaultyRowsCostWhatTheyWouldHaveBrought) {
  const auto play = [&](std::vector<InGameStageSpawnInfoData> rows) {
    reports.clear();
    InGameStage& stage = BeginWith(std::move(rows));
    stage.Wall->HP().ActiveState = false;
    world.Step(3);
    stage.Time->CurrentTime = float(stage.Info->Time) - 0.1f;
    world.Step(1);
    return stage.IsOver;
  };
  EXPECT_TRUE(play({{.Sec = 1, .No = 777, .SpawnCount = 2, .SpawnRepeat = 2, .Boss = true, .TimeStop = true}}));
  EXPECT_THAT(reports, ElementsAre("waves 1, 0:01: there is no monster 777"));
  EXPECT_TRUE(play({{.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 0, .Boss = true}}));
  EXPECT_TRUE(play({{.Sec = 1, .No = 101, .SpawnCount = 1, .SpawnRepeat = 3, .BoxReward = "Nothing"},
                    {.Sec = 2, .BoxReward = "Nothing"}}));
  EXPECT_THAT(reports, ElementsAre(HasSubstr("no box \"Nothing\""), HasSubstr("no box \"Nothing\"")));

  reports.clear();
  Table_InGameStage_Wave::Instance()->StageSpawnInfo_Common.clear();
  Table_InGameStage_Wave::Instance()->Initialize();
  InGameStage& stage = Begin();
  EXPECT_THAT(reports, ElementsAre(HasSubstr("no waves")));
  world.Step(stage.Info->Time + 1);
  EXPECT_TRUE(stage.IsOver);
}

// Packs may bring one; the game then goes on without that row.
TEST_F(Waves, AStageWithoutItsRowIsPlayedLikeItsNeighbour) {
  Table_InGameStage& table = *Table_InGameStage::Instance();
  std::erase_if(table.StageInfo,
                [](const auto& row) { return row.Chapter == 1 && (row.StageNo == 1 || row.StageNo == 5); });
  table.Initialize();
  EXPECT_EQ(BeginEmpty({.stageNo = 1}).Info->StageNo, 2);
  EXPECT_EQ(BeginEmpty({.stageNo = 5}).Info->StageNo, 4);
}
}  // namespace

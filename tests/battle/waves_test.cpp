// Tests when monsters spawn, how many can be visible, and what happens with a faulty schedule.
#include "battle/custom_waves_fixture.h"
#include "battle/stage/display_values.h"

namespace {
using testing::ElementsAre;
using testing::HasSubstr;

// Both helpers rely on the spawner's list, which a dead monster leaves after a short time.
// GetSpawnTimes is therefore correct as long as no monster dies while it runs.
struct Waves : CustomWavesTest {
  // Runs the battle until this second. Returns the second at which each monster has spawned.
  std::vector<int> GetSpawnTimes(InGameStage& stage, int seconds) {
    std::vector<int> times;
    size_t countedMonsters = 0;
    while (stage.Time->CurrentTime < float(seconds)) {
      world.PlayFrame(1 / 60.);
      // New monsters are those past the number already counted. The 0.01 keeps a clock that stands
      // slightly below a full second, such as 2.995, from being cut down to 2.
      for (; countedMonsters < stage.Spawner->GetMonsters().size(); ++countedMonsters)
        times.push_back(int(stage.Time->CurrentTime + 0.01f));
    }
    return times;
  }
  void KillMonsters(InGameStage& stage, bool includeBoss = false) {
    stage.Spawner->AllMonsterDie(stage.Spawner->GetMonsters(), includeBoss);
    // The 0.8 seconds let the dead monsters disappear from the list, so callers can check its
    // size.
    world.PlayFor(0.8);
  }
};

TEST_F(Waves, RowsSpawnMonstersRepeatedly) {
  InGameStage& stage = StartWithWaves({{.Sec = -1, .No = 102, .SpawnCount = 2, .SpawnRepeat = 1},
                                       {.Sec = 3, .No = 101, .SpawnCount = 3, .SpawnRepeat = 4, .SpawnInterval = 2}});
  EXPECT_EQ(stage.Spawner->AllMonsterCount, 2 + 12 + 1);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 2);  // on the field from the start
  // The two monsters of second -1 are on the field when counting begins and are noted as 0. The
  // second row repeats at 3, 5, 7 and 9.
  EXPECT_THAT(GetSpawnTimes(stage, 12), ElementsAre(0, 0, 3, 3, 3, 5, 5, 5, 7, 7, 7, 9, 9, 9));
}

TEST_F(Waves, LongFrameSkipsNoMonster) {
  InGameStage& stage = StartWithWaves({{.Sec = 3, .No = 101, .SpawnCount = 1, .SpawnRepeat = 3, .SpawnInterval = 2},
                                       {.Sec = 4, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true}});
  stage.Time->CurrentTime = 6.5f;
  world.PlayFrame(1 / 60.);
  // Seconds that the clock has skipped because it was set don't spawn monsters.
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 0);
  // The clock goes back to 2.5, and one frame of 0.1 seconds at scale 50 carries it to 7.5. It
  // crosses 3, 5 and 7 of the first row and the boss at 4, so four monsters are due in one frame.
  stage.Time->CurrentTime = 2.5f;
  world.time.scale = 50;
  world.PlayFrame(0.1);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 4);
  EXPECT_EQ(stage.Spawner->RemainBossCount, 0);
}

TEST_F(Waves, MonstersWithoutRoomStayHidden) {
  GameConfigManager::Instance()->MaxGenerateMonsterCount = 5;
  InGameStage& stage = StartWithWaves({{.Sec = 1, .No = 101, .SpawnCount = 9, .SpawnRepeat = 1},
                                       {.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true}});
  const auto countVisible = [&] {
    int count = 0;
    for (const auto& monster : stage.Spawner->GetMonsters()) count += monster->Owner().IsShown();
    return count;
  };
  world.PlayFor(1.1);
  // A limit of 5 lets six ordinary monsters appear. The boss is shown in addition and isn't part
  // of GenerateMonsterCount.
  EXPECT_EQ(countVisible(), 6 + 1);
  EXPECT_EQ(stage.Spawner->GenerateMonsterCount, 6);
  stage.Spawner->GetMonsters()[2]->State->SetState(UnitState::Dead);
  world.PlayFor(0.8);
  EXPECT_EQ(countVisible(), 6 + 1);
  // When the field is cleared, hidden monsters are removed, too. Bosses stay.
  KillMonsters(stage);
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 1);
  // All 9 ordinary monsters count as killed here, but the next check expects 7: the one that died
  // before and the six visible ones. Two were still hidden.
  EXPECT_EQ(stage.Spawner->KillCount, 9);
  EXPECT_EQ(stage.Exp->KillCount, 7);  // hidden monsters give no rewards
  EXPECT_EQ(stage.Spawner->GenerateMonsterCount, 0);
}

TEST_F(Waves, ClockStopsUntilTheFieldIsEmpty) {
  InGameStage& stage = StartWithWaves({{.Sec = 1, .No = 101, .SpawnCount = 3, .SpawnRepeat = 1, .TimeStop = true}});
  // The monsters stay for more than 8 seconds, so the wall's health is deactivated to keep the
  // battle from ending.
  stage.Wall->HP().ActiveState = false;
  std::vector<bool> stopEvents;
  const Subscription subscription =
      stage.Events.clockStoppedChanged.Listen([&](bool isStopped) { stopEvents.push_back(isStopped); });
  world.PlayFor(8);
  EXPECT_NEAR(stage.Time->CurrentTime, 1, 0.05);
  // The monsters have walked since they spawned.
  for (const auto& monster : stage.Spawner->GetMonsters()) EXPECT_LT(monster->GetFeetPosition().y, 12);
  // A monster outside of the field.
  stage.Spawner->GetMonsters()[0]->Owner().SetWorldPosition({-9, 3});
  stage.Spawner->GetMonsters()[1]->State->SetState(UnitState::Dead);
  stage.Spawner->GetMonsters()[2]->State->SetState(UnitState::Dead);
  world.PlayFor(1);
  ASSERT_EQ(stage.Spawner->GetMonsters().size(), 1);
  // The monster was put at -9, outside. Unless it comes back, it could hold the clock for good.
  EXPECT_LT(std::abs(stage.Spawner->GetMonsters()[0]->GetFeetPosition().x), 3);
  KillMonsters(stage);
  world.PlayFor(2);
  EXPECT_GT(stage.Time->CurrentTime, 2);
  EXPECT_THAT(stopEvents, ElementsAre(true, false));
}

TEST_F(Waves, BossHourLastsFromTheFirstToTheLastBoss) {
  InGameStage& stage =
      StartWithWaves({{.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 2, .SpawnInterval = 1, .Boss = true}});
  std::vector<std::string> events;
  const Subscription beginSubscription =
      stage.Events.bossHourStarted.Listen([&](MonsterType type) { events.push_back(Name(type)); });
  const Subscription endSubscription = stage.Events.bossHourEnded.Listen([&] { events.push_back("over"); });
  // The count goes by rows and not by repeats: it starts at 1 for this row, and the two bosses
  // lower it to -1. A check for exactly zero would therefore miss that all bosses have appeared.
  EXPECT_EQ(stage.Spawner->RemainBossCount, 1);
  world.PlayFor(2.5);
  EXPECT_EQ(stage.Spawner->GetBosses().size(), 2);
  EXPECT_EQ(stage.Spawner->RemainBossCount, -1);  // both bosses have appeared
  stage.Spawner->GetBosses()[0]->State->SetState(UnitState::Dead);
  world.PlayFor(3);
  EXPECT_TRUE(stage.Spawner->BossHour);
  KillMonsters(stage, true);
  world.PlayFor(3);
  EXPECT_FALSE(stage.Spawner->BossHour);
  EXPECT_THAT(events, ElementsAre("Boss_Slime_Yellow", "over"));
}

TEST_F(Waves, RushHourStartsBeforeItsWave) {
  InGameStage& stage = StartWithWaves({{.Sec = 32, .No = 101, .SpawnCount = 1, .SpawnRepeat = 1, .RushHour = true},
                                       {.Sec = 40, .No = 201, .SpawnCount = 1, .SpawnRepeat = 1},
                                       {.Sec = 41, .No = 103, .SpawnCount = 2, .SpawnRepeat = 1}});
  EXPECT_THAT(stage.Spawner->GetOrdinaryMonsterTypes(),
              ElementsAre(MonsterType::Normal_Slime_Green, MonsterType::Normal_Plant));
  int alarms = 0;
  const Subscription subscription = stage.Events.rushHourStarted.Listen([&] { ++alarms; });
  const MonsterController& monster = SpawnMonster({0, 9});
  const float normalSpeed = monster.Status->MoveSpeed();
  // After 2.1 seconds the wave of second 32 is still about 30 seconds away, but the alarm has
  // sounded and monsters already on the field walk faster.
  world.PlayFor(2.1);
  EXPECT_EQ(alarms, 1);
  EXPECT_FLOAT_EQ(monster.Status->MoveSpeed(), normalSpeed * 1.25f);
  stage.Time->CurrentTime = 32;
  // No frame is played in between, so the speed follows from the clock at the moment it is asked
  // for.
  EXPECT_FLOAT_EQ(monster.Status->MoveSpeed(), normalSpeed);
}

// The rush hour's gauge shows its box. A countdown for the same box would be visible for a moment before the gauge.
TEST_F(Waves, RushHourIsReportedBeforeItsBox) {
  InGameStage& stage =
      StartWithWaves({{.Sec = 31, .SpawnCount = 1, .SpawnRepeat = 1, .RushHour = true, .BoxReward = "Box_102"}});
  bool isRushHour = false;
  // The counters tell whether a box countdown arrived while the rush hour was reported. With the
  // wrong order, the first countdown would land in countdownsAlone.
  int countdownsInRushHour = 0, countdownsAlone = 0;
  Subscription rushHourSubscription, boxSubscription;
  stage.Delegate->RushHourInfoChange.AddDelegate(
      rushHourSubscription, [&](float remaining, float) { isRushHour = remaining > 0; }, false);
  stage.Delegate->BoxTimerInfoChange.AddDelegate(
      boxSubscription, [&](float) { ++(isRushHour ? countdownsInRushHour : countdownsAlone); }, false);
  world.PlayFor(2);
  EXPECT_EQ(countdownsAlone, 0);
  EXPECT_GT(countdownsInRushHour, 30);
}

TEST_F(Waves, NoUselessChoiceOpensAtTheEnd) {
  const int end = StartWithoutWaves().Info->Time;
  // A missing boss keeps the battle going past its end, so a choice is still useful; without one,
  // it would open less than 2 seconds before the end.
  for (const bool isBossMissing : {true, false}) {
    std::vector<InGameStageSpawnInfoData> rows;
    if (isBossMissing) rows.push_back({.Sec = end - 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 1, .Boss = true});
    InGameStage& stage = StartWithWaves(rows);
    int choices = 0, boxes = 0;
    const Subscription choiceSubscription = stage.Events.levelUpChoiceOpened.Listen([&] { ++choices; });
    const Subscription boxSubscription = stage.Events.boxOpened.Listen([&] { ++boxes; });
    stage.Time->CurrentTime = float(end) - 1.8f;
    stage.Exp->CurrentExp = stage.Exp->MaxExp;
    world.PlayFor(0.1);
    EXPECT_EQ(choices, isBossMissing);
    if (isBossMissing) continue;
    // The delay of 2 seconds would outlast the battle, which has about 1.7 left. The collected box
    // must open at once, or it would not open in time.
    stage.Exp->DelayLevelUpChoicesAndBoxes(2);
    stage.Spawner->SpawnHiddenBoxReward("Box_102", stage.Camera->GetCollectTargetPosition());
    stage.Spawner->CollectBox();
    world.PlayFor(0.1);
    EXPECT_EQ(boxes, 1);
  }
}

TEST_F(Waves, FaultyRowsAreSkippedWithAnError) {
  const auto playToTheEnd = [&](std::vector<InGameStageSpawnInfoData> rows) {
    reports.clear();
    InGameStage& stage = StartWithWaves(std::move(rows));
    stage.Wall->HP().ActiveState = false;
    world.PlayFor(3);
    stage.Time->CurrentTime = float(stage.Info->Time) - 0.1f;
    world.PlayFor(1);
    return stage.IsOver;
  };
  // The skipped row would have stopped the clock and announced a boss. Neither may remain, or the
  // battle would wait forever.
  EXPECT_TRUE(playToTheEnd({{.Sec = 1, .No = 777, .SpawnCount = 2, .SpawnRepeat = 2, .Boss = true, .TimeStop = true}}));
  EXPECT_THAT(reports, ElementsAre("waves 1, 0:01: there is no monster 777"));
  // A boss row without repeats spawns nothing, so it must not delay the end.
  EXPECT_TRUE(playToTheEnd({{.Sec = 1, .No = 501, .SpawnCount = 1, .SpawnRepeat = 0, .Boss = true}}));
  EXPECT_TRUE(playToTheEnd({{.Sec = 1, .No = 101, .SpawnCount = 1, .SpawnRepeat = 3, .BoxReward = "Nothing"},
                            {.Sec = 2, .BoxReward = "Nothing"}}));
  // There is one report per row, although the first row repeats three times.
  EXPECT_THAT(reports, ElementsAre(HasSubstr("no box \"Nothing\""), HasSubstr("no box \"Nothing\"")));

  reports.clear();
  Table_InGameStage_Wave::Instance()->StageSpawnInfo_Common.clear();
  Table_InGameStage_Wave::Instance()->Initialize();
  InGameStage& stage = StartBattle();
  EXPECT_THAT(reports, ElementsAre(HasSubstr("no waves")));
  world.PlayFor(stage.Info->Time + 1);
  EXPECT_TRUE(stage.IsOver);
}

// A downloaded pack of tables may lack a row. The game must work without it.
TEST_F(Waves, StageWithoutARowUsesTheNearestRow) {
  Table_InGameStage& table = *Table_InGameStage::Instance();
  std::erase_if(table.StageInfo,
                [](const auto& row) { return row.Chapter == 1 && (row.StageNo == 1 || row.StageNo == 5); });
  // The table is prepared again after its rows have changed. Without stage 1 the next higher row
  // answers, and without stage 5 the lower one, 4.
  table.Initialize();
  EXPECT_EQ(StartWithoutWaves({.stageNo = 1}).Info->StageNo, 2);
  EXPECT_EQ(StartWithoutWaves({.stageNo = 5}).Info->StageNo, 4);
}
}  // namespace

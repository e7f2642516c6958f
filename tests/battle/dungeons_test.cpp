// Tests the five dungeons: their monsters, their rewards, and how results are saved and sent.
#include <numeric>
#include <optional>

#include "battle/actors/debuffs.h"
#include "battle/battle_fixture.h"
#include "battle/board/level_up_offers.h"
#include "battle/dungeons/miners.h"
#include "battle/dungeons/placed_monsters.h"
#include "battle/dungeons/portions.h"
#include "battle/dungeons/resource_dungeon.h"
#include "battle/dungeons/send_score.h"
#include "engine/view/visual.h"
#include "foundation/runtime/popups.h"
#include "logged_errors.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

namespace {
using enum StageType;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

struct Dungeons : BattleTest {
  static constexpr DamageSource knight{CharacterType::Knight, 1, DamageType::Normal};
  Dungeons() {
    // The tower and the rift send their scores through this manager.
    world.Root().Add<RankDataManager>();
    // Clears the first 20 levels, ten in each chapter: level 10 is stage 1-10, and level 11 is
    // stage 2-1.
    for (int level = 1; level <= 20; ++level)
      UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  }

  // Starts a dungeon with an empty list of rewards, so tests can compare rewards with absolute
  // amounts. The results are emptied only after the start, so nothing that the previous battle
  // reported until then remains. The new subscription replaces the one to the previous battle.
  InGameStage& StartDungeon(StageType type, int level, CurrencyType stone = CurrencyType::None) {
    UserDataManager::UserResourceData.InGameRewardListDictionary2.clear();
    InGameStage& stage = StartBattle({.stageType = type, .stageNo = level, .stone = stone});
    results.clear();
    endSubscription_ =
        stage.Events.battleEnded.Listen([this](bool isClear, float delay) { results.emplace_back(isClear, delay); });
    return stage;
  }
  // The monster whose health decides the battle in the vault and the mine. The cast throws if the
  // current battle isn't a dungeon with this kind of spawner.
  static MonsterController& Target() {
    return *dynamic_cast<InGameMonsterSpawnController_Dungeon&>(*InGameStage::Instance()->Spawner).Target();
  }
  static BigInteger GetReward(CurrencyType type) {
    return UserDataManager::UserResourceData.GetInGameRewardCurrency(type);
  }
  // Returns only the first entry of the row, which is enough for dungeons that pay one kind of
  // reward. The kitchen pays four kinds, so its test adds them up itself.
  static BigInteger GetTableReward(StageType type, int level) {
    return Table_Dungeon::Instance()->GetTableDungeonData(type, level)->RewardCurrencyDictionary.begin()->second;
  }

  // One entry for each reported end: whether the battle was won, and the delay of the result.
  // Comparing the whole list therefore also detects an end that is reported twice.
  std::vector<std::pair<bool, float>> results;

 private:
  // The listener writes to the results, so this member is declared after them and is destroyed
  // first.
  Subscription endSubscription_;
};

// ---- the mine, the vault, the kitchen ----

TEST_F(Dungeons, LostVaultPaysByItsDamageAndNeverAll) {
  const int gold = GetTableReward(Dungeon_Gold, 1).ToInt();
  struct Case {
    float remainingHealth;  // as a ratio
    int expectedGold;
  };
  // An untouched vault pays nothing, and one with 40 percent health left pays 60 percent of the
  // gold. One that has almost no health left still keeps one piece back.
  for (const Case& c : {Case{1, 0}, {0.4f, gold * 6 / 10}, {1e-5f, gold - 1}}) {
    InGameStage& stage = StartDungeon(Dungeon_Gold, 1);
    Target().HP->TakeDamage(knight, Target().HP->MaxHP * (1 - c.remainingHealth));
    // The tolerance of 1 allows for rounding to whole pieces.
    EXPECT_NEAR(stage.GetRewardSoFar().second.ToInt(), c.expectedGold, 1);
    world.NotifyPaused(true);  // the player may never return, or continue the battle
    EXPECT_NEAR(GetReward(CurrencyType::Gold).ToInt(), c.expectedGold, 1);
    world.NotifyPaused(false);
    // Gold that the pause granted must neither vanish from the display nor be added to it again.
    EXPECT_NEAR(stage.GetRewardSoFar().second.ToInt(), c.expectedGold, 1);
    // Jumps to just before the limit of 60 seconds, so that the next 0.2 seconds end the battle.
    stage.Time->CurrentTime = 59.9f;
    world.PlayFor(0.2);
    EXPECT_THAT(results, ElementsAre(std::pair(false, 0.f)));
    EXPECT_NEAR(GetReward(CurrencyType::Gold).ToInt(), c.expectedGold, 1);
    // The tolerance above would also accept the full amount in the last case, so this is checked
    // separately.
    EXPECT_LT(GetReward(CurrencyType::Gold), gold);
    // A loss doesn't unlock the next level.
    EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 1);
  }
  InGameStage& stage = StartDungeon(Dungeon_Gold, 1);
  Target().HP->TakeDamage(knight, 1e9f);
  Target().HP->TakeDamage(knight, 1e9f);  // a hit that arrives after the death
  EXPECT_EQ(GetReward(CurrencyType::Gold), gold);
  EXPECT_THAT(results, ElementsAre(std::pair(true, 2.f)));  // seconds until the result is shown
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 2);
  StartDungeon(Dungeon_Gold, 1);
  Target().HP->TakeDamage(knight, 1e9f);
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 2);  // no new level, because this one was won before
  EXPECT_TRUE(stage.IsOver);

  InGameStage& pausedStage = StartDungeon(Dungeon_Gold, 1);
  // Half of the health is gone, so half of the gold must be granted when the game pauses.
  Target().HP->TakeDamage(knight, Target().HP->MaxHP / 2);
  pausedStage.SetGamePause();  // the pause page shows the rewards that were granted so far
  EXPECT_NEAR(GetReward(CurrencyType::Gold).ToInt(), gold / 2, 1);
}

// A won dungeon ends at once, and a lost one at the end of its time.
TEST_F(Dungeons, AnalyticsEventSaysWhetherTheDungeonWasWon) {
  Analytics& analytics = world.Root().Add<Analytics>();
  for (const StageType dungeon : {Dungeon_Stone, Dungeon_Gold, Dungeon_Ingredient})
    for (const bool isWon : {true, false}) {
      InGameStage& stage = StartDungeon(dungeon, 1);
      // The monsters are killed from a copy of the list, because deaths may change the original
      // during the loop.
      if (isWon)
        for (const auto& target : std::vector(stage.Spawner->GetMonsters())) target->HP->TakeDamage(knight, 1e9f);
      else
        stage.Time->CurrentTime = 59.9f;
      world.PlayFor(0.2);
      const std::string end = fmt::format("progress {} 0{} 0001", isWon ? "Complete" : "Fail", int(dungeon));
      // Each combination of dungeon and outcome has its own text. So events of earlier battles
      // can't be mistaken for this one, and an event sent twice fails.
      EXPECT_THAT(analytics.Events(), testing::Contains(end).Times(1));
    }
}

TEST_F(Dungeons, MinersHitTheStoneWithTheDamageThatTheyReceive) {
  InGameStage& stage = StartDungeon(Dungeon_Stone, 1, CurrencyType::HeroStone_Fire);
  // The chosen kind of hero stone also decides the picture of the ore.
  EXPECT_EQ(stage.Owner().Find<Sprite>("Ore_1")->picture, "battle/ore-1-Fire");
  MonsterController& miner = *stage.Owner().Find<MonsterController>("Miner1");
  const float minerHP = miner.HP->MaxHP, stoneHP = Target().HP->MaxHP;
  // A miner doesn't die. Each time its health is used up, it starts again at full health and owes
  // the stone one hit.
  miner.HP->TakeDamage(knight, minerHP * 0.7f);
  miner.HP->TakeDamage(knight, minerHP * 2.5f);
  // 0.7 and 2.5 make 3.2 times the full health. That is three hits, and 0.2 is missing from the
  // fourth bar, so 0.8 remains.
  EXPECT_NEAR(miner.HP->CurHP, minerHP * 0.8f, minerHP * 0.01f);
  miner.HP->TakeDamage(knight, 1e30f);  // more hits than an int can count
  EXPECT_GT(miner.HP->CurHP, 0);
  EXPECT_TRUE(miner.IsAlive());
  // The miner is put back with the same type, number and place. Hits that its previous life still
  // owed must be forgotten.
  miner.Clear();
  miner.Generate({miner.MonsterType, miner.MonsterNo, miner.GetFeetPosition()});
  // 2.5 times the full health makes two hits. Each takes as much from the stone as a miner's full
  // health.
  miner.HP->TakeDamage(knight, minerHP * 2.5f);
  // The hits aren't done at once, so the miner gets time to swing.
  world.PlayFor(1);
  EXPECT_NEAR(stoneHP - Target().HP->CurHP, minerHP * 2, minerHP * 0.01f) << "not every hit was done";
  Target().HP->TakeDamage({}, 1e9f);
  // The amount comes from the table, but it is paid in the kind of stone chosen at the start.
  EXPECT_EQ(GetReward(CurrencyType::HeroStone_Fire), GetTableReward(Dungeon_Stone, 1));
}

TEST_F(Dungeons, TenCooksDropEqualPortions) {
  using DungeonDrops = InGameDropItemController_Dungeon;
  // Returns the size of each portion, counting both ingredients together, because a portion may
  // mix them.
  const auto getPortionSizes = [](int first, int second) {
    std::vector<int> sizes;
    for (const DungeonDrops::Loot& portion :
         DungeonDrops::SplitIntoRandomPortions({{CurrencyType::Ingd_1001, first}, {CurrencyType::Ingd_1003, second}})) {
      BigInteger sum;
      for (const auto& [type, count] : portion) sum += count;
      sizes.push_back(sum.ToInt());
    }
    return sizes;
  };
  // 30 pieces for ten cooks make 3 each.
  EXPECT_THAT(getPortionSizes(20, 10), testing::Each(3));
  // 25 pieces can't be divided evenly by ten. The sum must still be right, and the portions before
  // the last one have 2 or 3 pieces.
  const std::vector<int> unequalSizes = getPortionSizes(13, 12);
  EXPECT_EQ(std::accumulate(unequalSizes.begin(), unequalSizes.end(), 0), 25);
  // The last portion is left out of this check. Its size follows from the others and the sum.
  EXPECT_THAT(std::vector(unequalSizes.begin(), unequalSizes.end() - 1), testing::Each(testing::AnyOf(2, 3)));

  InGameStage& stage = StartDungeon(Dungeon_Ingredient, 1);
  const PathGrid& floor = *stage.Owner().Find<PathGrid>("Floor");
  // This is a copy, so the indexes below stay valid when cooks die.
  const std::vector<Handle<MonsterController>> cooks = stage.Spawner->GetMonsters();
  ASSERT_EQ(cooks.size(), 10);
  std::vector<Vec2> startPositions;
  for (const auto& cook : cooks) startPositions.push_back(cook->GetFeetPosition());
  int movedCooks = 0;
  for (int second = 0; second < 8; ++second) {
    // Positions are checked after each second, not only at the end, to notice a cook who leaves
    // the floor and returns.
    world.PlayFor(1);
    for (const auto& cook : cooks) EXPECT_TRUE(floor.area.Contains(cook->GetFeetPosition()));
  }
  for (size_t i = 0; i < cooks.size(); ++i)
    movedCooks += (cooks[i]->GetFeetPosition() - startPositions[i]).Length() > 0.5f;
  // Cooks also pause between walks or may return to where they began, so only more than half of
  // them must have moved.
  EXPECT_GT(movedCooks, 5);

  // Adds up all kinds of rewards. This works because the list was emptied when the dungeon
  // started.
  const auto getRewardCount = [&] {
    int sum = 0;
    for (const CurrencyType type : UserDataManager::UserResourceData.InGameRewardListDictionary2.Keys())
      sum += GetReward(type).ToInt();
    return sum;
  };
  // One cook survives, so the battle must go on.
  for (int i = 0; i < 9; ++i) cooks[size_t(i)]->HP->TakeDamage(knight, 1e9f);
  // The dungeon has four kinds of ingredients, so the display shows their common icon.
  EXPECT_EQ(stage.GetRewardSoFar().first, CurrencyType::Ingredient);
  // Gives the dead cooks time to disappear.
  world.PlayFor(3);
  EXPECT_FALSE(cooks[0]->Owner().IsActive()) << "a dead cook is still visible";
  EXPECT_THAT(results, ElementsAre());
  cooks[9]->HP->TakeDamage(knight, 1e9f);
  EXPECT_THAT(results, ElementsAre(std::pair(true, 1.5f)));
  // All portions together must equal the table's amounts, so nothing is lost when they are divided
  // among the cooks.
  int tableCount = 0;
  for (const auto& [type, count] :
       Table_Dungeon::Instance()->GetTableDungeonData(Dungeon_Ingredient, 1)->RewardCurrencyDictionary)
    tableCount += count.ToInt();
  EXPECT_EQ(getRewardCount(), tableCount);
}

// A recipe drops with the first piece of its ingredient, which only stages drop. So the kitchen must not pay
// ingredients of later stages.
TEST_F(Dungeons, KitchenOnlyPaysIngredientsOfEarlierStages) {
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  // With an empty table, the loop below would check nothing and the test would pass.
  ASSERT_FALSE(Table_Dungeon::Instance()->DungeonData_Ingredient.empty());
  for (const TableDungeonData& row : Table_Dungeon::Instance()->DungeonData_Ingredient) {
    EXPECT_EQ(row.RewardCurrencyDictionary.size(), 4) << "level " << row.Level;
    // Converts chapter and stage to one running number, so that stages can be compared across
    // chapters.
    const int unlockLevel = Function::GetStageLevel(row.UnlockChapterNo, row.UnlockStageNo);
    for (const auto& [ingredient, count] : row.RewardCurrencyDictionary) {
      // Searches for the first level that drops the ingredient. If none up to the unlock level
      // does, the search stops one level after it, and the check below fails. With an unlock level
      // of 5, that would be 6.
      int firstLevel = 1;
      while (firstLevel <= unlockLevel && stages.GetStageDropInfoData(firstLevel)->GetDropCount(ingredient) < 1)
        ++firstLevel;
      EXPECT_LE(firstLevel, unlockLevel) << "level " << row.Level << ": " << Name(ingredient);
    }
  }
}

TEST_F(Dungeons, StoppedCooksStandAndThenWalkOn) {
  for (const DebuffType stop : {DebuffType::Stun, DebuffType::Freeze, DebuffType::Charm}) {
    const InGameStage& stage = StartDungeon(Dungeon_Ingredient, 1);
    const std::vector<Handle<MonsterController>> cooks = stage.Spawner->GetMonsters();
    world.PlayFor(1);  // some cooks walk, and others wait
    std::vector<Vec2> startPositions;
    // The position is recorded in the same step as the debuff, so no cook can move in between. The
    // debuff lasts 10 seconds.
    for (const auto& cook : cooks)
      startPositions.push_back(cook->GetFeetPosition()), cook->Buff->RegistDebuff(stop, knight, 1, 0, 10);
    // The limit is much smaller than in the test of walking cooks, because here even a small step
    // counts as movement.
    const auto countMoved = [&] {
      int count = 0;
      for (size_t i = 0; i < cooks.size(); ++i)
        count += (cooks[i]->GetFeetPosition() - startPositions[i]).Length() > 0.01f;
      return count;
    };
    // The debuff is still active after 4 seconds.
    world.PlayFor(4);
    EXPECT_EQ(countMoved(), 0) << Name(stop);
    // 16 seconds have now passed, 6 of them without the debuff. All ten cooks must walk again,
    // also those who were waiting when they were stopped.
    world.PlayFor(12);
    EXPECT_EQ(countMoved(), 10) << Name(stop);
  }
}

TEST_F(Dungeons, BattleEndsAlsoWithoutAGridOrATableRow) {
  InGameStage& stage = StartDungeon(Dungeon_Ingredient, 1);
  PathGrid& floor = *stage.Owner().Find<PathGrid>("Floor");
  // With an empty floor there is no place to walk to. The spawner must cope with that until the
  // time is over.
  floor.area = {};
  floor.MarkDirty();
  // Without a walkable cell, the position falls back to the origin.
  EXPECT_EQ(dynamic_cast<InGameStage_Dungeon&>(stage).GetRandomWalkablePosition(), Vec2());
  // Longer than the dungeon's 60 seconds, so the battle must have ended by itself as a loss.
  world.PlayFor(70);
  EXPECT_THAT(results, ElementsAre(std::pair(false, 0.f)));
  StartBattle({.stageType = Dungeon_Gold, .stageNo = 34});  // the row of the nearest level is used
  EXPECT_TRUE(InGameStage::IsInstance());
}

// ---- the tower ----

TEST_F(Dungeons, TowerFloorIsSavedAtOnceAndPaysOnce) {
  // Makes floor 15 the next one to be won, so that a victory counts as new.
  UserDataManager::SetDungeonLv(Dungeon_InfinityTower, 15);
  const TableDungeonData_Tower& floor = *Table_Dungeon::Instance()->GetTowerData(15);
  InGameStage& stage = StartDungeon(Dungeon_InfinityTower, 15);
  EXPECT_TRUE(stage.IsImmuneDebuff(floor.Immune1));
  // The table holds a percentage and the stage a factor: a resistance of 20 leaves 0.8 of the
  // damage.
  EXPECT_FLOAT_EQ(stage.GetResistReduceDamageRatio(floor.ResistType1), (100 - floor.ResistValue1) / 100);
  EXPECT_EQ(stage.Owner().Find<TextVisual>("Number")->text, "15");
  // The tower borrows its waves from an ordinary stage. So the monster's row is looked up by that
  // stage's chapter and number, and the floor only multiplies the health.
  const MonsterData& row =
      *Table_Monster::Instance()->GetMonsterData(stage.WaveSourceStage->Chapter, stage.WaveSourceStage->StageNo, 101);
  EXPECT_FLOAT_EQ(InGameMonsterManager::Instance()->GetMonsterData(101).Hp, row.Hp * floor.HPRatio);

  EXPECT_EQ(LevelUpOffers::GetAverageGold(stage), 8 + 14 * 20);
  const CurrencyType ingredient =
      Table_Monster::Instance()->GetMonsterDropItem(stage.Spawner->GetGenerateMonsterType(101));
  // The tower's own drops are a lower limit, because other sources may add to them.
  EXPECT_GE(stage.GetIngredientDropCount(ingredient),
            Table_Dungeon::Instance()->GetTowerIngredient(15)->DropItemCount_01);

  stage.SetStageClear();
  // No time has passed since the victory, so the new level doesn't depend on the leaderboard.
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
  const TableDungeonData_TowerReward& reward = *Table_Dungeon::Instance()->GetTowerRewardData(15);
  EXPECT_GE(GetReward(reward.NormalType1), reward.NormalReward1);
  EXPECT_THAT(results, ElementsAre());  // the result waits for the leaderboard's response
  world.PlayFor(0.1);
  EXPECT_THAT(results, ElementsAre(std::pair(true, 1.4f)));  // the heroes celebrate for this time
  // The response must not raise the level a second time.
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
  EXPECT_GT(UserDataManager::UserInfinityData.Rank, 0);

  // Wins the same floor again. The result comes without any delay, as there is no response to wait
  // for.
  StartDungeon(Dungeon_InfinityTower, 15).SetStageClear();
  EXPECT_THAT(results, ElementsAre(std::pair(true, 1.4f)));  // no score is sent, because the floor was won before
  // The list of rewards was emptied at the start, so 0 means that the second victory paid nothing.
  EXPECT_EQ(GetReward(reward.NormalType1), 0);
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
}

// ---- the rift ----

TEST_F(Dungeons, RiftPointsAreKeptHoweverTheBattleEnds) {
  UserRiftData& rift = UserDataManager::UserRiftData;
  // The state of the week must have arrived before the battle, and the response takes a moment.
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world.PlayFor(0.1);
  const BigInteger levelPoints = Table_Dungeon::Instance()->GetDungeonRiftPoint(4);
  InGameStage& stage = StartDungeon(Dungeon_Rift, 4);
  // The time limit is that of the stage that lends its waves.
  EXPECT_EQ(stage.Info->Time, stage.WaveSourceStage->Time);
  stage.Drops->GenerateCurrency(CurrencyType::RiftPoint, 7, {0, 0});
  // Collected points need time to arrive before they are saved.
  stage.Drops->CollectIngredient();
  world.PlayFor(3);
  EXPECT_EQ(rift.UnsentPoint, 7);  // if the program ends now, the points aren't lost
  // These points are still on the field when the battle is left. They must be added to the 7 that
  // are already saved, which makes 12.
  stage.Drops->GenerateCurrency(CurrencyType::RiftPoint, 5, {0, 0});
  InGameManager::Instance()->Clear();  // the player leaves the battle
  EXPECT_EQ(rift.UnsentPoint, 12);
  // Sending moves the points from the unsent ones to the player's total for the week.
  RankDataManager::Instance()->SendPointsAndRefreshRiftRank();
  world.PlayFor(0.1);
  EXPECT_EQ(rift.UnsentPoint, 0);
  EXPECT_EQ(rift.RiftPoint, 12);

  StartDungeon(Dungeon_Rift, 4).SetStageClear();
  EXPECT_EQ(GetReward(CurrencyType::RiftPoint), levelPoints);  // a victory grants the remaining points
  // As in the tower, the result waits for the response.
  EXPECT_THAT(results, ElementsAre());
  world.PlayFor(0.1);
  EXPECT_EQ(results.size(), 1);
  // The points of the victory are added to the 12 of the battle that was left.
  EXPECT_EQ(rift.RiftPoint, levelPoints + 12);
  EXPECT_EQ(rift.RiftLevel, 4);

  InGameStage& lateStage = StartDungeon(Dungeon_Rift, 4);
  // These points belong to a week that is over when the battle ends. They are neither paid nor
  // kept for sending, but the battle still reports its result.
  lateStage.Drops->AddCurrency(CurrencyType::RiftPoint, 9);
  rift.EndWeek();  // the week ends during the battle
  lateStage.SetStageFail();
  world.PlayFor(0.1);
  EXPECT_EQ(results.size(), 1);
  EXPECT_EQ(GetReward(CurrencyType::RiftPoint), 0);
  EXPECT_EQ(rift.UnsentPoint, 0);
}

TEST_F(Dungeons, RiftMonstersGetStrongerWithEachLevel) {
  // The unscaled row, with which each level is compared.
  const MonsterData& base = *Table_Monster::Instance()->GetMonsterData(2, 2, 101);
  for (const int level : {1, 3}) {
    StartDungeon(Dungeon_Rift, level);
    const MonsterData row = InGameMonsterManager::Instance()->GetMonsterData(101);
    // Health grows by a factor for each level and damage by a fixed share. At level 3, health is
    // multiplied by 1.18 * 1.18 = 1.39, and damage by 1 + 0.04 * 2 = 1.08.
    EXPECT_NEAR(row.Hp, base.Hp * std::pow(1.18f, float(level - 1)), base.Hp * 0.01f);
    EXPECT_NEAR(row.Damage, base.Damage * (1 + 0.04f * float(level - 1)), 0.01f);
    const InGameStageInfoData& waveInfo = *InGameStage::Instance()->WaveSourceStage;
    // Experience doesn't grow with the level. It stays that of the stage that lends its waves.
    EXPECT_EQ(row.Exp, Table_Monster::Instance()->GetMonsterData(waveInfo.Chapter, waveInfo.StageNo, 101)->Exp);
  }
}

// ---- sending scores ----

// Replaces the popup that asks whether to send the score again. Gives the next of `responses` each time.
struct FakeScreen {
  // Installs a global handler that refers to this object, so the object must stay where it is
  // while the handler is in place.
  explicit FakeScreen(std::vector<std::optional<bool>> responses) : responses(std::move(responses)) {
    Popups::Get().open = [this](std::string_view popup, const std::any& arguments) {
      // Other popups are ignored and don't use up a response.
      if (popup != "UIPopup_GeneralConfirm") return;
      ++popupCount;
      // The lambda needs the member, since the plain name would mean the constructor's parameter.
      // There must be a response for each popup that opens.
      if (const auto response = this->responses[size_t(popupCount - 1)])
        std::get<1>(std::any_cast<PopupArguments<UIPopup_GeneralConfirm>>(arguments))(*response);
    };
  }
  // Restores the default popups, because the handler must not outlive this object.
  ~FakeScreen() { Popups::Get() = Popups(); }
  std::vector<std::optional<bool>> responses;  // std::nullopt: the popup is closed without a response
  int popupCount = 0;
};

TEST_F(Dungeons, FailedScoreIsSentAgainIfThePlayerWants) {
  struct Case {
    // The response code of each attempt, in order.
    std::vector<int> codes;
    std::vector<std::optional<bool>> responses;
    ScoreResult result;
  };
  // Code -1 is refused, but it counts as sent and the player isn't asked. After 0 or 7, the player
  // is asked: agreeing sends the score again, refusing ends with RetryDeclined, and closing the
  // popup ends with Dismissed.
  const std::vector<Case> cases{{{1}, {}, ScoreResult::Sent},
                                {{-1}, {}, ScoreResult::Sent},
                                {{0, 7, 1}, {true, true}, ScoreResult::Sent},
                                {{0, 0}, {true, false}, ScoreResult::RetryDeclined},
                                {{0}, {std::nullopt}, ScoreResult::Dismissed}};
  for (const Case& c : cases) {
    const FakeScreen screen(c.responses);
    size_t sendCount = 0;
    // Hides the fixture's list of the same name, which records the ends of battles.
    std::vector<ScoreResult> results;
    // Stands in for the server and responds at once, with the next code of the case.
    const std::function<void(std::function<void(RankScore)>)> send = [&](auto onResponse) {
      const int code = c.codes[sendCount++];
      onResponse({code == 1 ? Outcome::Done : code ? Outcome::Refused : Outcome::NoResponse, code});
    };
    const std::function<void(ScoreResult, RankScore)> onDone = [&](ScoreResult result, const RankScore&) {
      results.push_back(result);
    };
    RankDataManager::Instance()->Start(SendScoreWithRetries(send, onDone));
    world.PlayFor(0.5);
    EXPECT_THAT(results, ElementsAre(c.result));
    // All codes must be used, so the score was sent neither too rarely nor too often.
    EXPECT_EQ(sendCount, c.codes.size());
    EXPECT_EQ(screen.popupCount, int(c.responses.size()));
  }
}

// ---- bots ----

// The tutorials lead each player into the first three dungeons. So a player must win them who has upgraded no hero and
// chooses any offer.
TEST(Bots, WinTheFirstLevelOfEachDungeonWithBeginnersTeams) {
  LoggedErrors reports;
  using enum CharacterType;
  const std::vector<CharacterType> startTeam{Knight, Chef, ElectricalScientist, Thief, Archer},
      laterTeam{Gladiator, Shinobi, Chef, Sweetie, Blacksmith};
  struct Case {
    StageType type;
    BattlePlayer player;
    int minWins;  // the least number of wins in five battles
  };
  // The first three dungeons must be won with each seed, even by a careless bot. The other two
  // allow two losses.
  for (const Case& c : {Case{Dungeon_Gold, {.deck = startTeam, .bot = BotSkill::Careless}, 5},
                        {Dungeon_Stone, {.deck = startTeam, .bot = BotSkill::Careless}, 5},
                        {Dungeon_Ingredient, {.deck = startTeam, .bot = BotSkill::Careless}, 5},
                        // The talent levels are higher than usual, to make up for missing relics.
                        {Dungeon_InfinityTower, {.deck = laterTeam, .level = 4, .talentLevel = 37}, 3},
                        {Dungeon_Rift, {.deck = laterTeam, .level = 8, .talentLevel = 130}, 3}}) {
    int winCount = 0;
    for (uint64_t seed = 1; seed <= 5; ++seed) {
      // Each battle gets its own world, so nothing carries over from the previous one. The fixed
      // seeds make the battles repeatable.
      World world;
      world.random.Seed(seed);
      world.Root().Add<TableDataManager>().Load();
      for (int level = 1; level <= 8; ++level) UserDataManager::AddClearStage(1, level);
      BuildBattle(world, c.player, {.stageType = c.type, .stageNo = 1});
      InGameStage& stage = *InGameStage::Instance();
      // Declared after the world, so the subscription ends before the world is destroyed.
      const Subscription subscription =
          stage.Events.battleEnded.Listen([&](bool isClear, float) { winCount += isClear; });
      while (!stage.IsOver && world.time.game < 400) world.PlayFrame(1 / 60.);
      // The tower and the rift report a victory only after the leaderboard has responded, which is
      // a moment after the stage is over. Without this time, such a victory wouldn't be counted.
      world.PlayFor(0.1);
    }
    EXPECT_GE(winCount, c.minWins) << Name(c.type);
  }
}
}  // namespace

// The five dungeons: who falls how, what that pays, and which way results take.
#include <numeric>
#include <optional>

#include "battle/actors/debuffs.h"
#include "battle/board/offers.h"
#include "battle/dungeons/miners.h"
#include "battle/dungeons/placed.h"
#include "battle/dungeons/resource_dungeon.h"
#include "battle/dungeons/score_post.h"
#include "battle/dungeons/shares.h"
#include "battle/field.h"
#include "engine/view/visual.h"
#include "foundation/runtime/popups.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "reports.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

namespace {
using enum StageType;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

struct Dungeons : Field {
  static constexpr DamageSource knight{CharacterType::Knight, 1, DamageType::Normal};
  Dungeons() {
    world.Root().Add<RankDataManager>();
    for (int level = 1; level <= 20; ++level)
      UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  }

  InGameStage& Enter(StageType type, int level, CurrencyType stone = CurrencyType::None) {
    UserDataManager::UserResourceData.InGameRewardListDictionary2.clear();
    InGameStage& stage = Begin({.stageType = type, .stageNo = level, .stone = stone});
    ended.clear();
    heard_ = stage.Events.ended.Listen([this](bool isClear, float delay) { ended.emplace_back(isClear, delay); });
    return stage;
  }
  static MonsterController& Target() {
    return *dynamic_cast<InGameMonsterSpawnController_Dungeon&>(*InGameStage::Instance()->Spawner).Target();
  }
  static BigInteger Earned(CurrencyType type) {
    return UserDataManager::UserResourceData.GetInGameRewardCurrency(type);
  }
  static BigInteger Pays(StageType type, int level) {
    return Table_Dungeon::Instance()->GetTableDungeonData(type, level)->RewardCurrencyDictionary.begin()->second;
  }

  std::vector<std::pair<bool, float>> ended;

 private:
  Subscription heard_;
};

// ---- the mine, the vault, the kitchen ----

TEST_F(Dungeons, ALostMinuteOfTheVaultPaysByDamageAndNeverAll) {
  const int gold = Pays(Dungeon_Gold, 1).ToInt();
  struct Case {
    float left;  // of its health
    int paid;
  };
  for (const Case& c : {Case{1, 0}, {0.4f, gold * 6 / 10}, {1e-5f, gold - 1}}) {
    InGameStage& stage = Enter(Dungeon_Gold, 1);
    Target().HP->TakeDamage(knight, Target().HP->MaxHP * (1 - c.left));
    EXPECT_NEAR(stage.GetRewardSoFar().second.ToInt(), c.paid, 1);
    world.Pause(true);  // he may never come back, or go on
    EXPECT_NEAR(Earned(CurrencyType::Gold).ToInt(), c.paid, 1);
    world.Pause(false);
    EXPECT_NEAR(stage.GetRewardSoFar().second.ToInt(), c.paid, 1);
    stage.Time->CurrentTime = 59.9f;
    world.Step(0.2);
    EXPECT_THAT(ended, ElementsAre(std::pair(false, 0.f)));
    EXPECT_NEAR(Earned(CurrencyType::Gold).ToInt(), c.paid, 1);
    EXPECT_LT(Earned(CurrencyType::Gold), gold);
    EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 1);
  }
  InGameStage& stage = Enter(Dungeon_Gold, 1);
  Target().HP->TakeDamage(knight, 1e9f);
  Target().HP->TakeDamage(knight, 1e9f);  // what still flew
  EXPECT_EQ(Earned(CurrencyType::Gold), gold);
  EXPECT_THAT(ended, ElementsAre(std::pair(true, 2.f)));  // it is watched first
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 2);
  Enter(Dungeon_Gold, 1);
  Target().HP->TakeDamage(knight, 1e9f);
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_Gold), 2);  // a level that was won before
  EXPECT_TRUE(stage.IsOver);

  InGameStage& paused = Enter(Dungeon_Gold, 1);
  Target().HP->TakeDamage(knight, Target().HP->MaxHP / 2);
  paused.SetGamePause();  // its page shows at once what the counter does
  EXPECT_NEAR(Earned(CurrencyType::Gold).ToInt(), gold / 2, 1);
}

// Whoever has won leaves early, and whoever has lost stays until the end.
TEST_F(Dungeons, ReportsTellWhoHasWon) {
  Analytics& analytics = world.Root().Add<Analytics>();
  for (const StageType dungeon : {Dungeon_Stone, Dungeon_Gold, Dungeon_Ingredient})
    for (const bool isWon : {true, false}) {
      InGameStage& stage = Enter(dungeon, 1);
      if (isWon)
        for (const auto& target : std::vector(stage.Spawner->GetMonsters())) target->HP->TakeDamage(knight, 1e9f);
      else
        stage.Time->CurrentTime = 59.9f;
      world.Step(0.2);
      const std::string end = fmt::format("progress {} 0{} 0001", isWon ? "Complete" : "Fail", int(dungeon));
      EXPECT_THAT(analytics.Events(), testing::Contains(end).Times(1));
    }
}

TEST_F(Dungeons, MinersStrikeTheStoneForWhatTheyTake) {
  InGameStage& stage = Enter(Dungeon_Stone, 1, CurrencyType::HeroStone_Fire);
  EXPECT_EQ(stage.Owner().Find<Sprite>("Ore_1")->picture, "battle/ore-1-Fire");
  MonsterController& miner = *stage.Owner().Find<MonsterController>("Miner1");
  const float most = miner.HP->MaxHP, stone = Target().HP->MaxHP;
  miner.HP->TakeDamage(knight, most * 0.7f);
  miner.HP->TakeDamage(knight, most * 2.5f);
  EXPECT_NEAR(miner.HP->CurHP, most * 0.8f, most * 0.01f);
  miner.HP->TakeDamage(knight, 1e30f);  // more than can be counted
  EXPECT_GT(miner.HP->CurHP, 0);
  EXPECT_TRUE(miner.IsLive());
  miner.Clear();
  miner.Generate({miner.MonsterType, miner.MonsterNo, miner.Feet()});
  miner.HP->TakeDamage(knight, most * 2.5f);
  world.Step(1);
  EXPECT_NEAR(stone - Target().HP->CurHP, most * 2, most * 0.01f) << "not every strike has landed";
  Target().HP->TakeDamage({}, 1e9f);
  EXPECT_EQ(Earned(CurrencyType::HeroStone_Fire), Pays(Dungeon_Stone, 1));
}

TEST_F(Dungeons, TenCooksShareTheGroceries) {
  using Drops = InGameDropItemController_Dungeon;
  const auto sizes = [](int first, int second) {
    std::vector<int> sizes;
    for (const Drops::Portion& share :
         Drops::Split({{CurrencyType::Ingd_1001, first}, {CurrencyType::Ingd_1003, second}})) {
      BigInteger sum;
      for (const auto& [type, count] : share) sum += count;
      sizes.push_back(sum.ToInt());
    }
    return sizes;
  };
  EXPECT_THAT(sizes(20, 10), testing::Each(3));
  const std::vector<int> uneven = sizes(13, 12);
  EXPECT_EQ(std::accumulate(uneven.begin(), uneven.end(), 0), 25);
  EXPECT_THAT(std::vector(uneven.begin(), uneven.end() - 1), testing::Each(testing::AnyOf(2, 3)));

  InGameStage& stage = Enter(Dungeon_Ingredient, 1);
  const PathGrid& floor = *stage.Owner().Find<PathGrid>("Floor");
  const std::vector<Handle<MonsterController>> cooks = stage.Spawner->GetMonsters();
  ASSERT_EQ(cooks.size(), 10);
  std::vector<Vec2> before;
  for (const auto& cook : cooks) before.push_back(cook->Feet());
  int moved = 0;
  for (int second = 0; second < 8; ++second) {
    world.Step(1);
    for (const auto& cook : cooks) EXPECT_TRUE(floor.area.Contains(cook->Feet()));
  }
  for (size_t i = 0; i < cooks.size(); ++i) moved += (cooks[i]->Feet() - before[i]).Length() > 0.5f;
  EXPECT_GT(moved, 5);

  const auto collected = [&] {
    int sum = 0;
    for (const CurrencyType type : UserDataManager::UserResourceData.InGameRewardListDictionary2.Keys())
      sum += Earned(type).ToInt();
    return sum;
  };
  for (int i = 0; i < 9; ++i) cooks[size_t(i)]->HP->TakeDamage(knight, 1e9f);
  EXPECT_EQ(stage.GetRewardSoFar().first, CurrencyType::Ingredient);  // of four kinds, so no kind's name fits
  world.Step(3);
  EXPECT_FALSE(cooks[0]->Owner().IsActive()) << "who has fallen is still seen";
  EXPECT_THAT(ended, ElementsAre());
  cooks[9]->HP->TakeDamage(knight, 1e9f);
  EXPECT_THAT(ended, ElementsAre(std::pair(true, 1.5f)));
  int all = 0;
  for (const auto& [type, count] :
       Table_Dungeon::Instance()->GetTableDungeonData(Dungeon_Ingredient, 1)->RewardCurrencyDictionary)
    all += count.ToInt();
  EXPECT_EQ(collected(), all);
}

// A recipe comes with the first piece of its ingredient, which only stages drop.
TEST_F(Dungeons, TheKitchenPaysWhatItsPlayerCanCook) {
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  ASSERT_FALSE(Table_Dungeon::Instance()->DungeonData_Ingredient.empty());
  for (const TableDungeonData& row : Table_Dungeon::Instance()->DungeonData_Ingredient) {
    EXPECT_EQ(row.RewardCurrencyDictionary.size(), 4) << "level " << row.Level;
    const int opens = Function::GetStageLevel(row.UnlockChapterNo, row.UnlockStageNo);
    for (const auto& [ingredient, count] : row.RewardCurrencyDictionary) {
      int first = 1;
      while (first <= opens && stages.GetStageDropInfoData(first)->GetDropCount(ingredient) < 1) ++first;
      EXPECT_LE(first, opens) << "level " << row.Level << ": " << Name(ingredient);
    }
  }
}

TEST_F(Dungeons, AStoppedCookStandsAndThenStrollsOn) {
  for (const DebuffType stop : {DebuffType::Stun, DebuffType::Freeze, DebuffType::Charm}) {
    const InGameStage& stage = Enter(Dungeon_Ingredient, 1);
    const std::vector<Handle<MonsterController>> cooks = stage.Spawner->GetMonsters();
    world.Step(1);  // some walk, and some rest
    std::vector<Vec2> before;
    for (const auto& cook : cooks) before.push_back(cook->Feet()), cook->Buff->RegistDebuff(stop, knight, 1, 0, 10);
    const auto moved = [&] {
      int moved = 0;
      for (size_t i = 0; i < cooks.size(); ++i) moved += (cooks[i]->Feet() - before[i]).Length() > 0.01f;
      return moved;
    };
    world.Step(4);
    EXPECT_EQ(moved(), 0) << Name(stop);
    world.Step(12);
    EXPECT_EQ(moved(), 10) << Name(stop);
  }
}

TEST_F(Dungeons, WithoutGroundOrRowsTheBattleStillHasAnEnd) {
  InGameStage& stage = Enter(Dungeon_Ingredient, 1);
  PathGrid& floor = *stage.Owner().Find<PathGrid>("Floor");
  floor.area = {};
  floor.Refresh();
  EXPECT_EQ(dynamic_cast<InGameStage_Dungeon&>(stage).GetRandomWalkablePosition(), Vec2());
  world.Step(70);
  EXPECT_THAT(ended, ElementsAre(std::pair(false, 0.f)));
  Begin({.stageType = Dungeon_Gold, .stageNo = 34});  // the nearest level stands in for it
  EXPECT_TRUE(InGameStage::IsInstance());
}

// ---- the tower ----

TEST_F(Dungeons, AFloorCountsAtOnceAndPaysOnce) {
  UserDataManager::SetDungeonLv(Dungeon_InfinityTower, 15);
  const TableDungeonData_Tower& floor = *Table_Dungeon::Instance()->GetTowerData(15);
  InGameStage& stage = Enter(Dungeon_InfinityTower, 15);
  EXPECT_TRUE(stage.IsImmuneDebuff(floor.Immune1));
  EXPECT_FLOAT_EQ(stage.GetResistReduceDamageRatio(floor.ResistType1), (100 - floor.ResistValue1) / 100);
  EXPECT_EQ(stage.Owner().Find<TextVisual>("Number")->text, "15");
  const MonsterData& row =
      *Table_Monster::Instance()->GetMonsterData(stage.Layout->Chapter, stage.Layout->StageNo, 101);
  EXPECT_FLOAT_EQ(InGameMonsterManager::Instance()->GetMonsterData(101).Hp, row.Hp * floor.HPRatio);

  EXPECT_EQ(LevelUpOffers::GoldBase(stage), 8 + 14 * 20);
  const CurrencyType carried =
      Table_Monster::Instance()->GetMonsterDropItem(stage.Spawner->GetGenerateMonsterType(101));
  EXPECT_GE(stage.IngredientCount(carried), Table_Dungeon::Instance()->GetTowerIngredient(15)->DropItemCount_01);

  stage.SetStageClear();
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
  const TableDungeonData_TowerReward& reward = *Table_Dungeon::Instance()->GetTowerRewardData(15);
  EXPECT_GE(Earned(reward.NormalType1), reward.NormalReward1);
  EXPECT_THAT(ended, ElementsAre());  // the board is asked first
  world.Step(0.1);
  EXPECT_THAT(ended, ElementsAre(std::pair(true, 1.4f)));  // the heroes cheer
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
  EXPECT_GT(UserDataManager::UserInfinityData.Rank, 0);

  Enter(Dungeon_InfinityTower, 15).SetStageClear();
  EXPECT_THAT(ended, ElementsAre(std::pair(true, 1.4f)));  // nothing new to tell
  EXPECT_EQ(Earned(reward.NormalType1), 0);
  EXPECT_EQ(UserDataManager::GetDungeonLv(Dungeon_InfinityTower), 16);
}

// ---- the rift ----

TEST_F(Dungeons, PointsAreKeptForTheBoardHoweverTheRiftEnds) {
  UserRiftData& rift = UserDataManager::UserRiftData;
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world.Step(0.1);
  const BigInteger all = Table_Dungeon::Instance()->GetDungeonRiftPoint(4);
  InGameStage& stage = Enter(Dungeon_Rift, 4);
  EXPECT_EQ(stage.Info->Time, stage.Layout->Time);
  stage.Drops->GenerateCurrency(CurrencyType::RiftPoint, 7, {0, 0});
  stage.Drops->CollectIngredient();
  world.Step(3);
  EXPECT_EQ(rift.UnsentPoint, 7);  // whoever is cut off now loses nothing
  stage.Drops->GenerateCurrency(CurrencyType::RiftPoint, 5, {0, 0});
  InGameManager::Instance()->Clear();  // he is on his way home
  EXPECT_EQ(rift.UnsentPoint, 12);
  RankDataManager::Instance()->RefreshRiftRank();
  world.Step(0.1);
  EXPECT_EQ(rift.UnsentPoint, 0);
  EXPECT_EQ(rift.RiftPoint, 12);

  Enter(Dungeon_Rift, 4).SetStageClear();
  EXPECT_EQ(Earned(CurrencyType::RiftPoint), all);  // a victory gives the rest
  EXPECT_THAT(ended, ElementsAre());
  world.Step(0.1);
  EXPECT_EQ(ended.size(), 1);
  EXPECT_EQ(rift.RiftPoint, all + 12);
  EXPECT_EQ(rift.RiftLevel, 4);

  InGameStage& late = Enter(Dungeon_Rift, 4);
  late.Drops->AddCurrency(CurrencyType::RiftPoint, 9);
  rift.EndWeek();  // meanwhile
  late.SetStageFail();
  world.Step(0.1);
  EXPECT_EQ(ended.size(), 1);
  EXPECT_EQ(Earned(CurrencyType::RiftPoint), 0);
  EXPECT_EQ(rift.UnsentPoint, 0);
}

TEST_F(Dungeons, MonstersOfTheRiftGrowFromOneStage) {
  const MonsterData& base = *Table_Monster::Instance()->GetMonsterData(2, 2, 101);
  for (const int level : {1, 3}) {
    Enter(Dungeon_Rift, level);
    const MonsterData row = InGameMonsterManager::Instance()->GetMonsterData(101);
    EXPECT_NEAR(row.Hp, base.Hp * std::pow(1.18f, float(level - 1)), base.Hp * 0.01f);
    EXPECT_NEAR(row.Damage, base.Damage * (1 + 0.04f * float(level - 1)), 0.01f);
    const InGameStageInfoData& borrowed = *InGameStage::Instance()->Layout;
    EXPECT_EQ(row.Exp, Table_Monster::Instance()->GetMonsterData(borrowed.Chapter, borrowed.StageNo, 101)->Exp);
  }
}

// ---- the way to a board ----

// Answers the question, if there is one.
struct FakeScreen {
  explicit FakeScreen(std::vector<std::optional<bool>> answers) : answers(std::move(answers)) {
    Popups::Get().open = [this](std::string_view popup, PopupArguments arguments) {
      if (popup != "UIPopup_GeneralConfirm") return;
      ++questions;
      if (const auto answer = this->answers[size_t(questions - 1)])
        std::any_cast<std::function<void(bool)>>(arguments[1])(*answer);
    };
  }
  ~FakeScreen() { Popups::Get() = Popups(); }
  std::vector<std::optional<bool>> answers;  // none: closed without a word
  int questions = 0;
};

TEST_F(Dungeons, AScoreThatFailsIsSentAgainAsOftenAsThePlayerWants) {
  struct Case {
    std::vector<int> codes;
    std::vector<std::optional<bool>> answers;
    ScorePost end;
  };
  const std::vector<Case> cases{{{1}, {}, ScorePost::Answered},
                                {{-1}, {}, ScorePost::Answered},
                                {{0, 7, 1}, {true, true}, ScorePost::Answered},
                                {{0, 0}, {true, false}, ScorePost::GivenUp},
                                {{0}, {std::nullopt}, ScorePost::Unheard}};
  for (const Case& c : cases) {
    const FakeScreen screen(c.answers);
    size_t sent = 0;
    std::vector<ScorePost> ends;
    const std::function<void(std::function<void(RankScore)>)> send = [&](auto answered) {
      const int code = c.codes[sent++];
      answered({code == 1 ? Outcome::Done : code ? Outcome::Refused : Outcome::NoResponse, code});
    };
    const std::function<void(ScorePost, RankScore)> done = [&](ScorePost end, const RankScore&) {
      ends.push_back(end);
    };
    RankDataManager::Instance()->Start(PostScore(send, done));
    world.Step(0.5);
    EXPECT_THAT(ends, ElementsAre(c.end));
    EXPECT_EQ(sent, c.codes.size());
    EXPECT_EQ(screen.questions, int(c.answers.size()));
  }
}

// ---- played ----

// Lessons lead everybody into the first three, also who has never let a hero grow and takes any card.
TEST(Bots, WinTheFirstLevelOfEachDungeonWithABeginnersTeam) {
  Reports quiet;
  using enum CharacterType;
  const std::vector<CharacterType> first{Knight, Chef, ElectricalScientist, Thief, Archer},
      later{Gladiator, Shinobi, Chef, Sweetie, Blacksmith};
  struct Case {
    StageType type;
    BattlePlayer player;
    int wins;  // of five
  };
  for (const Case& c :
       {Case{Dungeon_Gold, {.deck = first, .bot = BotSkill::Careless}, 5},
        {Dungeon_Stone, {.deck = first, .bot = BotSkill::Careless}, 5},
        {Dungeon_Ingredient, {.deck = first, .bot = BotSkill::Careless}, 5},
        {Dungeon_InfinityTower, {.deck = later, .level = 4, .talents = 37}, 3},  // some stand for relics
        {Dungeon_Rift, {.deck = later, .level = 8, .talents = 130}, 3}}) {
    int won = 0;
    for (uint64_t seed = 1; seed <= 5; ++seed) {
      World world;
      world.random.Seed(seed);
      world.Root().Add<TableDataManager>().Load();
      for (int level = 1; level <= 8; ++level) UserDataManager::AddClearStage(1, level);
      BuildBattle(world, c.player, {.stageType = c.type, .stageNo = 1});
      InGameStage& stage = *InGameStage::Instance();
      const Subscription heard = stage.Events.ended.Listen([&](bool isClear, float) { won += isClear; });
      while (!stage.IsOver && world.time.game < 400) world.Frame(1 / 60.);
      world.Step(0.1);
    }
    EXPECT_GE(won, c.wins) << Name(c.type);
  }
}
}  // namespace

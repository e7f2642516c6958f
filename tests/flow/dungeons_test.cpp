// Each dungeon, from its door to the diner.
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tables/dungeon.h"
#include "tables/skill.h"

namespace {
using enum StageType;

// "Closed" is the window, "dead" a program that nobody could tell; asked is whether to rebuild the wall.
#define ENDS(X)          \
  X(Won, 0)              \
  X(Lost, 1)             \
  X(Left, 2)             \
  X(Reloaded, 3)         \
  X(Closed, 4)           \
  X(AskedThenClosed, 5)  \
  X(ResultThenClosed, 6) \
  X(PausedThenDead, 7)   \
  X(WonThenDead, 8)      \
  X(PonderedThenDead, 9) \
  X(BoxThenDead, 10)
ENUM(End, int, ENDS)

struct DungeonWays : Program {
  // What counts as its gain; the rift's is its board's score.
  static BigInteger Owned(StageType type) {
    if (type == Dungeon_Rift)
      return UserDataManager::UserRiftData.RiftPoint + UserDataManager::UserRiftData.UnsentPoint;
    if (type == Dungeon_Ingredient) {
      BigInteger sum;
      for (const auto& [kind, count] :
           Table_Dungeon::Instance()->GetTableDungeonData(type, 1)->RewardCurrencyDictionary)
        sum += Program::Owned().GetRealCurrency(kind);
      return sum;
    }
    return Program::Owned().GetRealCurrency(type == Dungeon_Stone ? CurrencyType::HeroStone_Water : CurrencyType::Gold);
  }

  void Play(StageType type) {
    Travel::Get().ToBattle({.stageType = type, .stageNo = 1, .stone = CurrencyType::HeroStone_Water});
    Travel::Get().ToBattle({.stageNo = 1});  // a second finger
    ASSERT_TRUE(Arrive(GameStep::InGame));
    for (int i = 0; i < 12; ++i) ClosePopup("UIPopup_SkillSelect"), world->Step(0.1);
    ASSERT_EQ(InGameStage::Instance()->Setup.stageType, type);
  }
  void FellAll() {
    InGameStage& stage = *InGameStage::Instance();
    for (const Handle<MonsterController>& monster :
         std::vector(stage.Spawner->GetMonsters().begin(), stage.Spawner->GetMonsters().end()))
      if (monster && (stage.IsResourceDungeon())) monster->HP->TakeDamage({}, 1e9f);
    if (!stage.IsResourceDungeon()) stage.SetStageClear();
  }
  // Tells what the screen promises from then on.
  BigInteger Earn(StageType type) {
    InGameStage& stage = *InGameStage::Instance();
    if (type == Dungeon_Ingredient) {
      stage.Spawner->GetMonsters()[0]->HP->TakeDamage({}, 1e9f);
    } else if (stage.IsResourceDungeon()) {
      HPController& target = *stage.Spawner->GetBosses()[0]->HP;
      target.TakeDamage({}, target.MaxHP * 0.5f);
    } else {
      constexpr int lying = 3;
      stage.Drops->GenerateCurrency(type == Dungeon_Rift ? CurrencyType::RiftPoint : CurrencyType::Gold, lying, {0, 0});
      return lying;
    }
    return stage.GetRewardSoFar().second;
  }
  void Die() {
    now += world->time.real;
    world = nullptr;
    Store::Get().Close();
    Start();
  }
};

TEST_F(DungeonWays, PayWhatWasShownHoweverTheyEnd) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  for (const StageType type :
       {Normal, Dungeon_Stone, Dungeon_Gold, Dungeon_Ingredient, Dungeon_InfinityTower, Dungeon_Rift})
    for (const End end : members<End>) {
      SCOPED_TRACE(Name(type) + " " + Name(end));
      const bool isWon = end == End::Won || end == End::WonThenDead, isDungeon = type != Normal;
      if (isDungeon) UserDataManager::SetDungeonLv(type, 1);
      UserDataManager::UserInfinityData.ReceivedNormalRewardList.clear();
      const bool isResource = type == Dungeon_Stone || type == Dungeon_Gold || type == Dungeon_Ingredient;
      // There nobody attacks the wall, and there are no boxes.
      if (isResource && (end == End::AskedThenClosed || end == End::BoxThenDead)) continue;
      const BigInteger before = Owned(type);
      Play(type);
      InGameStage& stage = *InGameStage::Instance();
      BigInteger shown = Earn(type);
      if (isWon) FellAll(), shown = stage.GetRewardSoFar().second;
      const auto fall = [&] { isResource ? stage.SetStageFail() : stage.Wall->HP().TakeDamage({}, 1e9f); };
      const auto confirm = [&] { world->Step(5), Tap("Confirm/In"); };
      switch (end) {
        case End::Won: confirm(); break;
        case End::Lost:
          fall();
          ClosePopup("UIPopup_UseItem_Revive");
          confirm();
          break;
        case End::Left:
          Back();
          world->Step(0.5);
          Tap("Buttons/Leave");
          break;
        case End::Reloaded: Travel::Get().Reload(); break;
        case End::Closed: Close(), Start(); break;
        case End::AskedThenClosed:
          fall();
          EXPECT_TRUE(IsPopupOpen("UIPopup_UseItem_Revive"));
          Close(), Start();
          break;
        case End::ResultThenClosed:
          stage.SetStageFail();
          world->Step(5);
          Close(), Start();
          break;
        case End::PausedThenDead:
          world->Pause(true);
          Die();
          break;
        case End::WonThenDead:
          world->Frame(1 / 60.0);
          Die();
          break;
        case End::PonderedThenDead:  // whether to leave
          if (!isResource) stage.Drops->CollectIngredient();
          world->Step(2);
          Back();
          shown = stage.GetRewardSoFar().second;
          Die();
          break;
        case End::BoxThenDead:
          stage.Drops->CollectIngredient();
          world->Step(2);
          stage.Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
          shown = stage.GetRewardSoFar().second;
          world->Step(1);
          Die();
          break;
      }
      ASSERT_TRUE(Arrive(GameStep::OutGame));
      if (isDungeon) {
        EXPECT_EQ(UserDataManager::GetDungeonLv(type), type != Dungeon_Rift && isWon ? 2 : 1);
      }
      const BigInteger gained = Owned(type) - before;
      EXPECT_GT(gained, 0);
      if (type != Dungeon_InfinityTower || !isWon) {
        EXPECT_EQ(gained, shown);
      }
      world->Step(3);
      Close(), Start();
      ASSERT_TRUE(Arrive(GameStep::OutGame));
      EXPECT_EQ(Owned(type) - before, gained) << "lost, or paid twice";
    }
  EXPECT_THAT(errors, testing::IsEmpty());
  EXPECT_THAT(warnings, testing::IsEmpty());
}

// Who fights as the week ends, or while no board answers, hears what becomes of his points.
TEST_F(DungeonWays, RiftPointsCountOrTheScreenSaysWhyNot) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  for (int level = 1; level <= 20; ++level) UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  RankDataManager& ranks = *RankDataManager::Instance();
  UserRiftData& rift = UserDataManager::UserRiftData;
  ranks.RequestRiftGetWeekState(0);
  world->Step(0.1);
  const int week = rift.WeekNo;
  Play(Dungeon_Rift);
  const auto win = [](int points) { InGameStage::Instance()->Drops->AddCurrency(CurrencyType::RiftPoint, points); };
  const auto notice = [&] {
    const Object* shown = world->Root().Find("UIPopup_GeneralNotify");
    std::string text;
    for (const Label* label : shown ? shown->All<Label>() : std::vector<Label*>()) text += label->text;
    return text;
  };
  win(83);
  now += ranks.currentState.GetRemainTime() + 5;
  world->Step(2);
  win(89);
  InGameStage::Instance()->SetStageFail();
  world->Step(0.2);
  EXPECT_THAT(notice(), testing::HasSubstr("172"));
  EXPECT_EQ(InGameStage::Instance()->GetRewardSoFar().second, 0);
  world->Step(5);
  Tap("Confirm/In");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  world->Step(0.1);
  EXPECT_EQ(rift.WeekNo, week + 1);
  EXPECT_EQ(rift.RiftPoint + rift.UnsentPoint, 0);

  // A board that was silent has them as soon as he comes home, or looks at the rift.
  const auto board =
      std::exchange(ranks.server, [](auto&&, auto&&, auto&& answered) { answered(ServerResponse("0")); });
  Play(Dungeon_Rift);
  win(40);
  InGameStage::Instance()->Abandon();
  Travel::Get().ToRestaurant();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  world->Step(0.1);
  EXPECT_EQ(rift.UnsentPoint, 40);
  ranks.server = board;
  ranks.RefreshRiftRank();
  world->Step(0.1);
  EXPECT_EQ(rift.RiftPoint, 40);
  Play(Dungeon_Rift);
  win(2);
  Travel::Get().ToRestaurant();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  world->Step(0.1);
  EXPECT_EQ(rift.RiftPoint, 42);
}
}  // namespace

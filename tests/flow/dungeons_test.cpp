// Each type of battle, from its start to the return to the restaurant.
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tables/dungeon.h"
#include "tables/skill.h"

namespace {
using enum StageType;

// The ways in which a battle can end. "Closed" means that the player closes the window, and "Killed" that the program
// gets no chance to react.
#define ENDS(X)               \
  X(Won, 0)                   \
  X(Lost, 1)                  \
  X(Abandoned, 2)             \
  X(Reloaded, 3)              \
  X(Closed, 4)                \
  X(ReviveOfferThenClosed, 5) \
  X(ResultThenClosed, 6)      \
  X(PausedThenKilled, 7)      \
  X(WonThenKilled, 8)         \
  X(ExitPopupThenKilled, 9)   \
  X(BoxThenKilled, 10)
ENUM(End, int, ENDS)

struct Dungeons : ProgramTest {
  // Returns the player's amount of the battle's reward; for the rift, his points on the leaderboard.
  static BigInteger GetRewardAmount(StageType type) {
    if (type == Dungeon_Rift)
      return UserDataManager::UserRiftData.RiftPoint + UserDataManager::UserRiftData.UnsentPoint;
    if (type == Dungeon_Ingredient) {
      BigInteger sum;
      for (const auto& [currencyType, count] :
           Table_Dungeon::Instance()->GetTableDungeonData(type, 1)->RewardCurrencyDictionary)
        sum += ProgramTest::ResourceData().GetRealCurrency(currencyType);
      return sum;
    }
    return ProgramTest::ResourceData().GetRealCurrency(type == Dungeon_Stone ? CurrencyType::HeroStone_Water
                                                                             : CurrencyType::Gold);
  }

  void StartBattle(StageType type) {
    SceneChanger::Get().ChangeToBattle({.stageType = type, .stageNo = 1, .stone = CurrencyType::HeroStone_Water});
    SceneChanger::Get().ChangeToBattle({.stageNo = 1});  // a second call is ignored
    ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
    for (int i = 0; i < 12; ++i) ClosePopup("UIPopup_SkillSelect"), world->PlayFor(0.1);
    ASSERT_EQ(InGameStage::Instance()->Setup.stageType, type);
  }
  void KillAllMonsters() {
    InGameStage& stage = *InGameStage::Instance();
    for (const Handle<MonsterController>& monster :
         std::vector(stage.Spawner->GetMonsters().begin(), stage.Spawner->GetMonsters().end()))
      if (monster && (stage.IsResourceDungeon())) monster->HP->TakeDamage({}, 1e9f);
    if (!stage.IsResourceDungeon()) stage.SetStageClear();
  }
  // Earns a part of the reward. Returns the amount that the screen shows.
  BigInteger EarnPart(StageType type) {
    InGameStage& stage = *InGameStage::Instance();
    if (type == Dungeon_Ingredient) {
      stage.Spawner->GetMonsters()[0]->HP->TakeDamage({}, 1e9f);
    } else if (stage.IsResourceDungeon()) {
      HPController& target = *stage.Spawner->GetBosses()[0]->HP;
      target.TakeDamage({}, target.MaxHP * 0.5f);
    } else {
      constexpr int droppedAmount = 3;
      stage.Drops->GenerateCurrency(type == Dungeon_Rift ? CurrencyType::RiftPoint : CurrencyType::Gold, droppedAmount,
                                    {0, 0});
      return droppedAmount;
    }
    return stage.GetRewardSoFar().second;
  }
  void KillAndRestart() {
    clockOffset += world->time.real;
    world = nullptr;
    KeyValueStore::Get().Close();
    Start();
  }
};

TEST_F(Dungeons, PayTheShownRewardHoweverTheyEnd) {
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  for (const StageType type :
       {Normal, Dungeon_Stone, Dungeon_Gold, Dungeon_Ingredient, Dungeon_InfinityTower, Dungeon_Rift})
    for (const End end : enumValues<End>) {
      SCOPED_TRACE(Name(type) + " " + Name(end));
      const bool isWon = end == End::Won || end == End::WonThenKilled, isDungeon = type != Normal;
      if (isDungeon) UserDataManager::SetDungeonLv(type, 1);
      UserDataManager::UserInfinityData.ReceivedNormalRewardList.clear();
      const bool isResourceDungeon = type == Dungeon_Stone || type == Dungeon_Gold || type == Dungeon_Ingredient;
      // In these dungeons, the wall isn't attacked, and there are no boxes.
      if (isResourceDungeon && (end == End::ReviveOfferThenClosed || end == End::BoxThenKilled)) continue;
      const BigInteger previousAmount = GetRewardAmount(type);
      StartBattle(type);
      InGameStage& stage = *InGameStage::Instance();
      BigInteger shownReward = EarnPart(type);
      if (isWon) KillAllMonsters(), shownReward = stage.GetRewardSoFar().second;
      const auto loseBattle = [&] { isResourceDungeon ? stage.SetStageFail() : stage.Wall->HP().TakeDamage({}, 1e9f); };
      const auto confirmResult = [&] { world->PlayFor(5), Tap("Confirm/In"); };
      switch (end) {
        case End::Won: confirmResult(); break;
        case End::Lost:
          loseBattle();
          ClosePopup("UIPopup_UseItem_Revive");
          confirmResult();
          break;
        case End::Abandoned:
          PressBackKey();
          world->PlayFor(0.5);
          Tap("Buttons/Leave");
          break;
        case End::Reloaded: SceneChanger::Get().ReloadGame(); break;
        case End::Closed: CloseProgram(), Start(); break;
        case End::ReviveOfferThenClosed:
          loseBattle();
          EXPECT_TRUE(IsPopupOpen("UIPopup_UseItem_Revive"));
          CloseProgram(), Start();
          break;
        case End::ResultThenClosed:
          stage.SetStageFail();
          world->PlayFor(5);
          CloseProgram(), Start();
          break;
        case End::PausedThenKilled:
          world->NotifyPaused(true);
          KillAndRestart();
          break;
        case End::WonThenKilled:
          world->PlayFrame(1 / 60.0);
          KillAndRestart();
          break;
        case End::ExitPopupThenKilled:  // killed while the popup is open that asks whether to leave the battle
          if (!isResourceDungeon) stage.Drops->CollectIngredient();
          world->PlayFor(2);
          PressBackKey();
          shownReward = stage.GetRewardSoFar().second;
          KillAndRestart();
          break;
        case End::BoxThenKilled:
          stage.Drops->CollectIngredient();
          world->PlayFor(2);
          stage.Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
          shownReward = stage.GetRewardSoFar().second;
          world->PlayFor(1);
          KillAndRestart();
          break;
      }
      ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
      if (isDungeon) {
        EXPECT_EQ(UserDataManager::GetDungeonLv(type), type != Dungeon_Rift && isWon ? 2 : 1);
      }
      const BigInteger receivedReward = GetRewardAmount(type) - previousAmount;
      EXPECT_GT(receivedReward, 0);
      if (type != Dungeon_InfinityTower || !isWon) {
        EXPECT_EQ(receivedReward, shownReward);
      }
      world->PlayFor(3);
      CloseProgram(), Start();
      ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
      EXPECT_EQ(GetRewardAmount(type) - previousAmount, receivedReward) << "the reward was lost or paid twice";
    }
  EXPECT_THAT(errors, testing::IsEmpty());
  EXPECT_THAT(warnings, testing::IsEmpty());
}

// If the week ends during a battle, or no leaderboard responds, the player is told what happens to his points.
TEST_F(Dungeons, RiftPointsAreCountedOrTheirLossIsExplained) {
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  for (int level = 1; level <= 20; ++level) UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  RankDataManager& rankManager = *RankDataManager::Instance();
  UserRiftData& rift = UserDataManager::UserRiftData;
  rankManager.RequestRiftGetWeekState(0);
  world->PlayFor(0.1);
  const int week = rift.WeekNo;
  StartBattle(Dungeon_Rift);
  const auto addRiftPoints = [](int points) {
    InGameStage::Instance()->Drops->AddCurrency(CurrencyType::RiftPoint, points);
  };
  const auto getNotificationText = [&] {
    const Object* notification = world->Root().Find("UIPopup_GeneralNotify");
    std::string text;
    for (const Label* label : notification ? notification->GetAllInTree<Label>() : std::vector<Label*>())
      text += label->text;
    return text;
  };
  addRiftPoints(83);
  clockOffset += rankManager.currentState.GetRemainTime() + 5;
  world->PlayFor(2);
  addRiftPoints(89);
  InGameStage::Instance()->SetStageFail();
  world->PlayFor(0.2);
  EXPECT_THAT(getNotificationText(), testing::HasSubstr("172"));
  EXPECT_EQ(InGameStage::Instance()->GetRewardSoFar().second, 0);
  world->PlayFor(5);
  Tap("Confirm/In");
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  world->PlayFor(0.1);
  EXPECT_EQ(rift.WeekNo, week + 1);
  EXPECT_EQ(rift.RiftPoint + rift.UnsentPoint, 0);

  // Points that a leaderboard hasn't received are sent again when the player returns to the restaurant, or opens the
  // page of the rift.
  const auto originalServer = std::exchange(rankManager.sendToServer,
                                            [](auto&&, auto&&, auto&& onResponse) { onResponse(ServerResponse("0")); });
  StartBattle(Dungeon_Rift);
  addRiftPoints(40);
  InGameStage::Instance()->Abandon();
  SceneChanger::Get().ChangeToRestaurant();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  world->PlayFor(0.1);
  EXPECT_EQ(rift.UnsentPoint, 40);
  rankManager.sendToServer = originalServer;
  rankManager.SendPointsAndRefreshRiftRank();
  world->PlayFor(0.1);
  EXPECT_EQ(rift.RiftPoint, 40);
  StartBattle(Dungeon_Rift);
  addRiftPoints(2);
  SceneChanger::Get().ChangeToRestaurant();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  world->PlayFor(0.1);
  EXPECT_EQ(rift.RiftPoint, 42);
}
}  // namespace

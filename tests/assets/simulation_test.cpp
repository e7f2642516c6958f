// Tests the bots with which tools/balance simulates players: they progress by the rules of the game, and their saves
// can be loaded in another process.
#include <gmock/gmock.h>

#include "net/rank_data_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/balance/player_simulation.h"
#include "tools/balance/processes.h"
#include "tools/balance/team_upgrades.h"

using Player = UserDataManager;
using enum CurrencyType;

TEST(Simulation, ContinuesFromASnapshotInAnyProcess) {
  const BotEnvironment environment;
  const SimulationResult result = SimulatePlayer(3, BotSkill::Sensible, {.playHours = {12}, .minutes = 14, .days = 1});
  ASSERT_GE(result.reachedStages.size(), 3);
  EXPECT_EQ(result.battles, int(result.reachedStages.size()));  // the player has won all battles
  const ReachedStage &first = result.reachedStages.front(), &last = result.reachedStages.back();

  const auto getStrength = [](const Snapshot& player) {
    const BotGame game(1, player);
    EXPECT_NEAR(game.GetDay(), player.day, 1e-4);
    return GetPlayerStrength();
  };
  EXPECT_GT(getStrength(last.snapshot), getStrength(first.snapshot) * 1.1);

  {
    const BotGame game(1, last.snapshot);  // the simulated player also reaches the goals of the restaurant
    EXPECT_GT(
        Player::UserAchievementData.GetTotalAchievementCount(QuestType::Chapter, 1, UserEventType::RestaurantRevenue),
        0);
    EXPECT_FALSE(Player::IsClearTutorial(TutorialType::Tutorial_InfinityTower));  // the tower is still locked
  }

  std::vector<BattleResult> fights;
  RunApart<BattleResult>(
      2, [&](size_t) { return BotGame(5, last.snapshot).Battle({.stageNo = last.level}, BotSkill::Expert); },
      [&](size_t, const BattleResult& fight) { fights.push_back(fight); });
  ASSERT_EQ(fights.size(), 2);
  EXPECT_TRUE(fights[0].isWon);
  EXPECT_GT(fights[0].choices, 10);
  EXPECT_EQ(ToJson(fights[0]), ToJson(fights[1]));
}

TEST(Simulation, NewPlayersCanEnterTheRift) {
  const BotEnvironment environment;
  BotGame game(1);
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  for (int frame = 0; frame < 3; ++frame) game.world.PlayFrame(0.1);
  EXPECT_TRUE(RankDataManager::Instance()->currentState.IsOpen());
}

// A player who has won the last stage continues with the other parts of the game: he upgrades his heroes and uses their
// spare cards.
TEST(Simulation, ContinuesAfterTheLastStage) {
  const BotEnvironment environment;
  SimulationResult result;
  {
    BotGame game(4);
    Player::SetLevel(30);
    for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
      for (int stage = 1; stage <= Function::GetStageCount(); ++stage) Player::AddClearStage(chapter, stage);
    UserHeroData& heroes = Player::UserHeroData;
    for (const CharacterType hero : heroes.HeroCardLevelDictionary.Keys())
      heroes.HeroCardLevelDictionary[hero] = 50, heroes.HeroCardAwakeDictionary[hero] = 4;
    for (const CurrencyType spirits : {HeroSoulStone_Normal, HeroSoulStone_Epic})
      Player::UserResourceData.AddCurrency(spirits, 5000);
    Player::UserResourceData.AddCurrency(Gold, BigInteger(1000000000));
    Player::UserResourceData.AddCurrency(HeroStone_Fire, 1000);
    result.finalSnapshot = game.TakeSnapshot();
  }
  result = SimulatePlayer(4, BotSkill::Sensible, {.playHours = {12, 21}, .minutes = 5, .days = 1}, 0, result);
  EXPECT_EQ(result.playSessions.size(), 2);
  EXPECT_GT(result.lastStageDay, 0);
  EXPECT_TRUE(result.reachedStages.empty());
  EXPECT_GE(result.playSessions.front().infusions, 1);
  EXPECT_GE(result.playSessions.front().gainedHeroLevels, 1);
  EXPECT_GT(result.playSessions.back().highestHeroLevel, 50);
  EXPECT_LT(result.playSessions.back().soulStones, 1000);

  const BotGame game(1, result.finalSnapshot);
  for (const CurrencyType passType : {RemoveAds, LevelUpPass01, InfinityTowerPass01})
    EXPECT_TRUE(Player::UserResourceData.IsObtainCurrency(passType)) << Name(passType);
  EXPECT_TRUE(Player::IsClearTutorial(TutorialType::Tutorial_Dungeon));  // the player has been in the dungeons
}

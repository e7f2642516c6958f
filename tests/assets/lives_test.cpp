// The bots that judge the game's numbers: they come forward by its rules, and what they have can be taken elsewhere.
#include <gmock/gmock.h>

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/balance/apart.h"
#include "tools/balance/life.h"
#include "tools/balance/team.h"

using Player = UserDataManager;
using enum CurrencyType;

// Lets bots play simulated days and checks that the snapshots they leave can be loaded and played
// on. Constructing a BotGame from a snapshot makes that player the one whom the global
// UserDataManager and Strength() read. Such reads therefore belong after the construction, within
// the scope of the game they are about.
TEST(Lives, GoOnFromASnapshotInAnyProcess) {
  const BotEnvironment house;
  const SimulationResult life = SimulatePlayer(3, BotSkill::Sensible, {.playHours = {12}, .minutes = 14, .days = 1});
  // Stops the test here if there are too few arrivals, as front() and back() need a vector that
  // isn't empty.
  ASSERT_GE(life.arrivals.size(), 3);
  EXPECT_EQ(life.battles, int(life.arrivals.size()));  // he won them all
  const Arrival &first = life.arrivals.front(), &last = life.arrivals.back();

  // Strength() takes no argument: it measures the player whom the local game has just loaded.
  const auto strength = [](const Snapshot& player) {
    const BotGame game(1, player);
    EXPECT_NEAR(game.Day(), player.day, 1e-4);
    return Strength();
  };
  EXPECT_GT(strength(last.player), strength(first.player) * 1.1);

  {
    const BotGame game(1, last.player);  // his diner's goals count, too
    EXPECT_GT(Player::UserAchievementData.GetTotalCount(QuestType::Chapter, 1, UserEventType::RestaurantRevenue), 0);
  }

  std::vector<Fight> fights;
  // Both runs ignore their index and start from equal arguments, so their fights must come out the
  // same.
  RunApart<Fight>(
      2, [&](size_t) { return BotGame(5, last.player).Battle({.stageNo = last.level}, BotSkill::Expert); },
      [&](size_t, const Fight& fight) { fights.push_back(fight); });
  ASSERT_EQ(fights.size(), 2);
  EXPECT_TRUE(fights[0].isWon);
  EXPECT_GT(fights[0].choices, 10);
  EXPECT_EQ(WriteText(fights[0]), WriteText(fights[1]));
}

// Who has won the last stage has all stages, a team that is as far as awakenings bring it, and what comes of its cards.
TEST(Lives, GoOnBehindTheLastStage) {
  const BotEnvironment house;
  SimulationResult life;
  {
    // This game ends with the block, so only the snapshot in life.end carries the prepared player
    // into the simulation.
    BotGame game(4);
    Player::SetLevel(30);
    for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
      for (int stage = 1; stage <= Function::StageCount(); ++stage) Player::AddClearStage(chapter, stage);
    UserHeroData& heroes = Player::UserHeroData;
    for (const CharacterType hero : heroes.HeroCardLevelDictionary.Keys())
      heroes.HeroCardLevelDictionary[hero] = 50, heroes.HeroCardAwakeDictionary[hero] = 4;
    for (const CurrencyType spirits : {HeroSoulStone_Normal, HeroSoulStone_Epic})
      Player::UserResourceData.AddCurrency(spirits, 5000);
    Player::UserResourceData.AddCurrency(Gold, BigInteger(1000000000));
    Player::UserResourceData.AddCurrency(HeroStone_Fire, 1000);
    // Has to come after all the changes above, or the snapshot would lack them.
    life.end = game.Take();
  }
  life = SimulatePlayer(4, BotSkill::Sensible, {.playHours = {12, 21}, .minutes = 5, .days = 1}, 0, life);
  // Two play hours on one day make two sessions.
  EXPECT_EQ(life.playSessions.size(), 2);
  EXPECT_GT(life.through, 0);
  EXPECT_TRUE(life.arrivals.empty());
  EXPECT_GE(life.playSessions.front().infusions, 1);
  EXPECT_GE(life.playSessions.front().trainings, 1);
  // The heroes started at 50, so a higher best proves a gain.
  EXPECT_GT(life.playSessions.back().best, 50);
  EXPECT_LT(life.playSessions.back().soulStones, 1000);

  const BotGame game(1, life.end);
  for (const CurrencyType gift : {RemoveAds, LevelUpPass01, InfinityTowerPass01})
    EXPECT_TRUE(Player::UserResourceData.IsObtainCurrency(gift)) << Name(gift);
}

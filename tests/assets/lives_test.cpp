// The bots that judge the game's numbers: they come forward by its rules, and what they have can be taken elsewhere.
#include <gmock/gmock.h>

#include "tables/stage_number.h"
#include "tools/balance/apart.h"
#include "tools/balance/life.h"
#include "tools/balance/team.h"

TEST(Lives, GoOnFromASnapshotInAnyProcess) {
  const BotHouse house;
  const Life life = Live(3, BotSkill::Sensible, {.visits = {12}, .minutes = 14, .days = 1});
  ASSERT_GE(life.arrivals.size(), 3);
  EXPECT_EQ(life.battles, int(life.arrivals.size()));  // he won them all
  const Arrival &first = life.arrivals.front(), &last = life.arrivals.back();

  const auto strength = [](const Snapshot& player) {
    const BotGame game(1, player);
    EXPECT_NEAR(game.Day(), player.day, 1e-4);
    return Strength();
  };
  EXPECT_GT(strength(last.player), strength(first.player) * 1.1);

  std::vector<Fight> fights;
  RunApart<Fight>(
      2, [&](size_t) { return BotGame(5, last.player).Battle({.stageNo = last.level}, BotSkill::Expert); },
      [&](size_t, const Fight& fight) { fights.push_back(fight); });
  ASSERT_EQ(fights.size(), 2);
  EXPECT_TRUE(fights[0].isWon);
  EXPECT_GT(fights[0].choices, 10);
  EXPECT_EQ(WriteText(fights[0]), WriteText(fights[1]));
}

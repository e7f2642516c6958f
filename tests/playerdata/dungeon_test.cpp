/*
 * Checks the player's progress in the tower and the rift: cleared floors and passes unlock
 * rewards, stones merge into better ones, and only the best rift results stay. The fixture fills
 * the tables from JSON and then starts the game; the tests change the player's static data and
 * read currencies, stones and profile items back. Several calls are repeated to prove that a
 * reward comes only once. Profile items depend on the same tower, rift and pass data, so their
 * conditions are tested here too.
 */
#include "tables/dungeon.h"

#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "tables/profile.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using Manager = UserDataManager;
using enum CurrencyType;

namespace {
class DungeonTest : public testing::Test {
 protected:
  DungeonTest() {
    // Floor 3 has no row, so code that walks over the floors has to get past a gap before it
    // reaches floor 4.
    game.FillTable<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 4}], "DungeonData_TowerReward": [
      {"No": 1, "NormalType1": "Gem", "NormalValue1": "5", "PassType1": "Gold", "PassValue1": "10"},
      {"No": 2, "NormalType1": "Gem", "NormalValue1": "6", "NormalType2": "RiftStone", "NormalValue2": "3",
       "PassType1": "Gold", "PassValue1": "20", "PassType2": "Gem", "PassValue2": "100"},
      {"No": 4, "NormalType1": "RiftStone", "NormalValue1": "5", "PassType1": "Gold", "PassValue1": "40"}]})");
    game.FillTable<Table_Profile>(R"({"Frame": [
      {"ProfileID": "Frame_1", "Index": 1, "Condition01": "InfinityTower", "Condition02": "3"},
      {"ProfileID": "Frame_2", "Index": 2, "Condition01": "InfinityTower", "Condition02": "4"},
      {"ProfileID": "Frame_3", "Index": 3, "Condition01": "Rift", "Condition02": "3"},
      {"ProfileID": "Frame_4", "Index": 4, "Condition01": "Rift", "Condition02": "2"},
      {"ProfileID": "Frame_5", "Index": 5, "Condition01": "Pass", "Condition02": "LevelUp"},
      {"ProfileID": "Frame_6", "Index": 6, "Condition01": "Pass", "Condition02": "Summer"}],
      "Name": [{"ProfileID": "Name_3", "Index": 3, "Condition01": "Rift", "Condition02": "3"}]})");
    game.Start();
  }
  static int Get(CurrencyType type) { return Manager::UserResourceData.GetCurrency(type).ToInt(); }
  // The argument is the floor that the player stands on, so the floors below it are cleared: 3
  // means that floors 1 and 2 are.
  void SetFloor(int floor) { Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, floor); }

  GameFixture game;
  UserInfinityData& tower = Manager::UserInfinityData;
  UserRiftData& rift = Manager::UserRiftData;
};
}  // namespace

TEST_F(DungeonTest, FloorRewardsAreGrantedOnce) {
  EXPECT_FALSE(tower.IsExistNormalReward());
  SetFloor(5);  // the fourth floor is cleared. The third one has no rewards
  EXPECT_TRUE(tower.ReceiveNormalReward(1));
  EXPECT_FALSE(tower.ReceiveNormalReward(1));
  for (int i = 0; i < 2; ++i) tower.ReceiveNormalReward();
  // These are the 6 gems of floor 2. The 5 gems of floor 1 are missing because
  // ReceiveNormalReward(1) only marks the claim; the call without a floor is the one that pays.
  EXPECT_EQ(Get(Gem), 6);
  EXPECT_EQ(rift.GetRiftStoneCount(3), 1);  // there are two stones now, and not one of level 8
  EXPECT_EQ(rift.GetRiftStoneCount(5), 1);
  EXPECT_FALSE(tower.IsExistNormalReward());
  // Nothing here asks for a profile check: the progress in the tower has already unlocked both
  // frames.
  EXPECT_THAT(Manager::UserProfileData.ProfileFrameList, ElementsAre("Frame_Default", "Frame_1", "Frame_2"));
  SetFloor(2000000000);  // a leaderboard's server may send any number
  EXPECT_FALSE(tower.IsExistNormalReward());
}

TEST_F(DungeonTest, PassRewardsAreClaimedOnce) {
  SetFloor(3);
  EXPECT_FALSE(tower.ReceivePassReward(1, 1));
  // A pass is stored as a currency, and owning one of it unlocks the pass rewards.
  Manager::UserResourceData.AddCurrency(InfinityTowerPass01, 1);
  EXPECT_TRUE(tower.ReceivePassReward(1, 2));  // the reward without a type
  EXPECT_TRUE(tower.ReceivePassReward(1, 1));
  EXPECT_FALSE(tower.ReceivePassReward(1, 1));
  EXPECT_FALSE(tower.ReceivePassReward(3, 1));  // this floor isn't cleared yet
  // Despite its name, this is true while a pass reward is waiting to be claimed, here those of
  // floor 2.
  EXPECT_TRUE(tower.IsExistReceivedPassReward());
  for (int i = 0; i < 2; ++i) tower.ReceivePassRewardAll({});
  // Again only floor 2 pays, 20 gold and 100 gems; the claim for floor 1 was just marked.
  EXPECT_EQ(Get(Gold), 20);
  EXPECT_EQ(Get(Gem), 100);
  EXPECT_FALSE(tower.IsExistReceivedPassReward());
  // Two slots on each of two floors. The empty slot of floor 1 counts as well.
  EXPECT_EQ(tower.ReceivedPassRewardCount, 4);
}

TEST_F(DungeonTest, TwoRiftStonesCombineToTheNextLevel) {
  for (const int level : {2, 1, 1, 1}) rift.AddRiftStone(level);
  // Two stones of level 1 become one of level 2, which joins the existing one to make level 3. The
  // third stone of level 1 stays, and level 2 loses its key.
  EXPECT_THAT(rift.CombineAllRiftStone(), ElementsAre(2, 3));
  EXPECT_THAT(rift.RiftStoneDataDictionary.Keys(), testing::UnorderedElementsAre(1, 3));
  // A single stone has no partner, so it comes back unchanged.
  EXPECT_EQ(rift.CombineRiftStone({1}).Level, 1);
  rift.AddRiftStone(1);
  EXPECT_EQ(rift.CombineRiftStone({1}).Level, 2);
  EXPECT_FALSE(rift.UseRiftStone({1}));
  EXPECT_TRUE(rift.UseRiftStone(rift.RiftStoneDataDictionary[3][0]));
  EXPECT_EQ(rift.GetRiftStoneCount(3), 0);
}

TEST_F(DungeonTest, BestRiftResultsAreKept) {
  rift.SetRiftRankRecordFromServer(7, 500);
  rift.SetRiftLevel(4);
  // Removing more points than there are stops at 0.
  rift.RemoveRiftPoint(900);
  EXPECT_EQ(rift.RiftPoint, 0);
  // A new week clears the rank to -1, but the top points and the top level survive it.
  rift.ResetWeekInfo(12);
  rift.SetRiftPoint(30);
  rift.AddRiftPoint(5);
  EXPECT_EQ(rift.RiftPoint, 30);
  EXPECT_EQ(rift.UnsentPoint, 5);  // won points only count when the leaderboard has confirmed them
  EXPECT_EQ(rift.RiftRank, -1);
  EXPECT_EQ(rift.TopRiftPoint, 500);
  EXPECT_EQ(rift.TopRiftLevel, 4);

  UserProfileData& profile = Manager::UserProfileData;
  EXPECT_THAT(profile.CheckProfileReward(ProfileConditionType::Rift), IsEmpty());
  // A smaller rank is better, so 3 beats 5 and 4 doesn't replace it. -1 must not pass for the
  // smallest.
  for (const int rank : {5, 3, 4, -1}) rift.SetTopRiftRank(rank);  // -1: a week without a rank
  EXPECT_EQ(rift.TopRiftRank, 3);
  // Rank 3 fulfils a frame and a name effect at once. Frame_4 asks for rank 2 and stays locked.
  EXPECT_EQ(profile.CheckProfileReward(ProfileConditionType::Rift),
            (RewardLists{{ProfileFrame, {3}}, {ProfileNameEffect, {3}}}));
  EXPECT_THAT(profile.CheckProfileReward(ProfileConditionType::Rift), IsEmpty());
}

TEST_F(DungeonTest, ProfileItemsOfALostPassAreRemoved) {
  UserProfileData& profile = Manager::UserProfileData;
  Manager::UserResourceData.AddCurrency(LevelUpPass01, 1);
  EXPECT_THAT(profile.NewProfileFrameList, ElementsAre("Frame_5"));
  Manager::SetProfileFrameID("Frame_5");
  Manager::UserResourceData.ResetCurrency(LevelUpPass01);
  // This check takes the frame away, and because the player is wearing it, he gets the default one
  // back.
  profile.CheckProfileReward(ProfileConditionType::Pass);
  EXPECT_EQ(Manager::ProfileFrameID(), "Frame_Default");
  EXPECT_THAT(profile.NewProfileFrameList, IsEmpty());

  // Profile items of a pass that this build doesn't know come by mail, and aren't removed.
  profile.AddFrame("Frame_6");
  profile.CheckProfileReward();
  EXPECT_THAT(profile.NewProfileFrameList, ElementsAre("Frame_6"));
}

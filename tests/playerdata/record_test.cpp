/*
 * Checks the player's record of levels, cleared stages, dungeon levels and talents, and what the
 * tables derive from it. The tests fill small tables, change the record through UserDataManager
 * and read the results. Those about old saves stop the game, write a part of the save as JSON and
 * start again, so that loading has to repair it. A start without a stop before it gives a fresh
 * player, which keeps the cases of a list apart.
 */
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "tables/talent.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using Manager = UserDataManager;

namespace {
class RecordTest : public testing::Test {
 protected:
  RecordTest() {
    game.FillTable<Table_Level>(R"({
      "Level": [{"Level": 1, "Exp": 10}, {"Level": 2, "Exp": 20}, {"Level": 3, "Exp": 40}, {"Level": 4, "Exp": 80}],
      "LevelReward": [{"Level": 1},
                      {"Level": 2, "RewardType01": "Gem", "RewardCount01": "5"},
                      {"Level": 3, "RewardType01": "Gem", "RewardCount01": "7"}]})");
    // Earlier reports are dropped, so an empty list at the end of a test covers the time from the
    // start on.
    game.reports.clear();
    game.Start();
  }
  GameFixture game;
};
}  // namespace

TEST_F(RecordTest, ChapterAndStageFollowFromTheClearedStages) {
  struct Case {
    std::vector<std::pair<int, int>> cleared;  // a chapter, and its last cleared stage
    int highestChapter, chapter, stageNo, highestStageNo;
  };
  // After the tenth stage of chapter 1, Chapter moves on to 2 with StageNo 0, while HighestChapter
  // and HighestStageNo stay at 1 and 10, since nothing in chapter 2 is cleared. Stage 1 of chapter
  // 2 is then open, but stage 2 isn't.
  for (const Case& c : std::initializer_list<Case>{
           {{}, 1, 1, 0, 0}, {{{1, 4}}, 1, 1, 4, 4}, {{{1, 10}}, 1, 2, 0, 10}, {{{1, 10}, {2, 3}}, 2, 2, 3, 3}}) {
    game.Start();
    for (const auto& [chapter, last] : c.cleared)
      for (int stage = 1; stage <= last; ++stage) Manager::AddClearStage(chapter, stage);
    EXPECT_EQ(Manager::HighestChapter(), c.highestChapter);
    EXPECT_EQ(Manager::Chapter(), c.chapter);
    EXPECT_EQ(Manager::StageNo(), c.stageNo);
    EXPECT_EQ(Manager::HighestStageNo(), c.highestStageNo);
    EXPECT_TRUE(Manager::IsOpenStage(c.chapter, c.stageNo + 1));
    EXPECT_FALSE(Manager::IsOpenStage(c.chapter, c.stageNo + 2));
  }
}

TEST_F(RecordTest, ExperienceLeadsToLevels) {
  // The popups open one after another, each when the rewards of the previous level have arrived.
  bool isOpen = false;
  std::function<void()> closePopup;
  std::vector<int> shownLevels;
  Popups::Get().isOpen = [&](std::string_view) { return isOpen; };
  // The result tells the game that the popup was shown. onConfirm is kept, so that the test
  // decides when the rewards have arrived.
  GameCallbacks::Get().ShowLevelUp = [&](int level, const auto& onConfirm) {
    shownLevels.push_back(level);
    closePopup = onConfirm;
    return isOpen = true;
  };
  Session::Current().CurrentTutorial = TutorialType::Tutorial_Talent;
  Manager::SetExp(5);
  // 35 is enough for two levels (10 + 20), but no level is gained while a tutorial runs.
  // Afterwards the first popup takes 10 and leaves 25.
  Manager::SetExp(35);
  game.world->PlayFor(1);
  EXPECT_EQ(Manager::Level(), 1);
  Session::Current().CurrentTutorial = TutorialType::None;
  game.world->PlayFor(1);
  EXPECT_THAT(shownLevels, ElementsAre(2));
  EXPECT_FLOAT_EQ(Manager::Exp(), 25);
  // It isn't enough that the popup is gone: the next level waits for onConfirm.
  isOpen = false;
  game.world->PlayFor(1);
  EXPECT_THAT(shownLevels, ElementsAre(2));
  // The first confirmation brings up level 3 and takes 20, leaving 5. The second brings nothing,
  // since level 3 needs 40.
  for (int popup = 0; popup < 2; ++popup) {
    isOpen = false;
    closePopup();
    game.world->PlayFor(1);
  }
  EXPECT_THAT(shownLevels, ElementsAre(2, 3));
  EXPECT_FLOAT_EQ(Manager::Exp(), 5);
  EXPECT_THAT(game.callbackRecorder.calls, Contains("SendEvent(cf_user_lv_3)"));

  // Without a popup, all levels are granted at once. The last level stays.
  GameCallbacks::Get().ShowLevelUp = nullptr;
  Manager::SetExp(1000);
  EXPECT_EQ(Manager::Level(), 4);
  // Level 3 takes 40 of the 1000. The 80 of level 4 stay with the player, because no level
  // follows.
  EXPECT_FLOAT_EQ(Manager::Exp(), 960);
}

TEST_F(RecordTest, OldSavesAreRepaired) {
  game.Stop();
  game.WriteSavedPart("UserData", R"({"InstallVersion":null,"Level":{"Value":5},"SelectedStageNo":{"Value":0},
      "AdsRemove":true,"Exp":1.5,"ProfileFrameID":"Frame_7","DungeonLvDictionary":{"Dungeon_Rift":{"Value":8}}})");
  game.Start();
  EXPECT_EQ(Manager::Level(), 3);
  // Level 5 goes back to 3, the last level with a row in LevelReward. The experience for the two
  // lost levels, 40 and 80, is returned.
  EXPECT_FLOAT_EQ(Manager::Exp(), 1.5f + 40 + 80);
  // A saved stage of 0 becomes 1, and parts that the save lacks, such as the profile image, get
  // defaults. The saved frame is kept.
  EXPECT_EQ(Manager::SelectedStageNo(), 1);
  EXPECT_EQ(Manager::ProfileFrameID(), "Frame_7");
  EXPECT_EQ(Manager::ProfileImageID(), "Default_0001");
  EXPECT_EQ(Manager::InstallTime(), "2019-04-11 00:00:00 UTC");
  EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_Rift), 8);
  EXPECT_EQ(Manager::GetDungeonAdsCount(StageType::Dungeon_Gold), 2);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::RemoveAds), 1);
  EXPECT_THAT(game.reports, IsEmpty());
}

// The player continues with this build until this computer is updated.
TEST_F(RecordTest, LevelsOfNewerBuildsAreKept) {
  // The level table ends at 4 and this one has just chapter 1. The unknown level is kept, but the
  // unknown chapter is replaced.
  game.FillTable<Table_InGameStage>(R"({"StageInfo": [{"Chapter": 1, "StageNo": 1}]})");
  game.Stop();
  game.WriteSavedPart("UserData", R"({"Level":{"Value":9},"SelectedChapterNo":{"Value":7}})");
  game.Start();
  EXPECT_EQ(Manager::Level(), 9);
  EXPECT_EQ(Manager::SelectedChapterNo(), 1);  // this build doesn't have the seventh chapter yet
}

TEST_F(RecordTest, LowestTalentLimitsTheOthers) {
  // The limit is the next multiple of ten above the lowest talent: 9 gives 10, while 10 and 19
  // give 20. The 12 in the second case doesn't raise it.
  for (const auto& [damage, hp, food, expectedMax] :
       {std::array{0, 0, 0, 10}, {12, 10, 9, 10}, {10, 10, 10, 20}, {19, 10, 10, 20}, {20, 19, 19, 20}}) {
    game.Start();
    Manager::AddTalentLv(TalentUpgradeType::Damage, damage);
    Manager::AddTalentLv(TalentUpgradeType::HP, hp);
    Manager::AddTalentLv(TalentUpgradeType::FoodPrice, food);
    EXPECT_EQ(Manager::GetTalentMaxLv_OnlyTalent(), expectedMax);
  }
  // Levels for an unknown talent type are ignored.
  Manager::AddTalentLv(TalentUpgradeType(7), 5);
  EXPECT_EQ(Manager::GetTalentLv(TalentUpgradeType(7)), 0);
}

TEST_F(RecordTest, TablesUseThePlayersData) {
  game.FillTable<Table_Dungeon>(R"({"DungeonData_Gold": [{"Level": 1, "UnlockChapterNo": 1, "UnlockStageNo": 5},
                                                    {"Level": 2, "UnlockChapterNo": 1, "UnlockStageNo": 5},
                                                    {"Level": 3, "UnlockChapterNo": 2, "UnlockStageNo": 9}]})");
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  constexpr StageType gold = StageType::Dungeon_Gold;
  for (int stage = 1; stage <= 4; ++stage) Manager::AddClearStage(1, stage);
  EXPECT_FALSE(dungeons.IsOpenDungen(gold, 1));
  Manager::AddClearStage(1, 5);
  EXPECT_TRUE(dungeons.IsOpenDungen(gold, 1));
  // The stage condition of level 2 is met, but level 1 has to be beaten as well before level 2
  // opens.
  EXPECT_TRUE(dungeons.IsOpenDungeonCondition(gold, 2));
  EXPECT_FALSE(dungeons.IsOpenDungen(gold, 2));
  Manager::AddDungeonLv(gold, 9);
  // The level stops one beyond the last row, so adding 9 ends at 4. Level 3 stays closed even
  // then, because stage 9 of chapter 2 isn't cleared.
  EXPECT_EQ(Manager::GetDungeonLv(gold), 4);  // all levels are cleared
  EXPECT_TRUE(dungeons.IsOpenDungen(gold, 2));
  EXPECT_FALSE(dungeons.IsOpenDungen(gold, 3));

  TableTalentData talent;
  talent.Currency = 50;
  // The damage talent is free until its tutorial is cleared, while HP has its price from the
  // start.
  EXPECT_EQ(talent.GetCurrencyValue(TalentUpgradeType::Damage), 0);
  EXPECT_EQ(talent.GetCurrencyValue(TalentUpgradeType::HP), 50);
  Manager::AddClearTutorial(TutorialType::Tutorial_Talent);
  EXPECT_EQ(talent.GetCurrencyValue(TalentUpgradeType::Damage), 50);

  game.FillTable<Table_Relic>(R"({"RelicSlot": [{"SlotNo": 1, "UnlockLv": 1}, {"SlotNo": 2, "UnlockLv": 2}]})");
  EXPECT_TRUE(Table_Relic::Instance()->IsUnlockRelicSlot(1));
  EXPECT_FALSE(Table_Relic::Instance()->IsUnlockRelicSlot(2));
  // A slot without a row counts as locked. Slot 2 has a row, but the player is still at level 1.
  EXPECT_FALSE(Table_Relic::Instance()->IsUnlockRelicSlot(3));

  game.FillTable<Table_Restaurant>(R"({"Restaurant_Table": [{"Chapter": 1, "FacilityNo": 1, "Lv": 1, "UnlockStage": 5},
                                                       {"Chapter": 1, "FacilityNo": 1, "Lv": 2, "UnlockStage": 6}]})");
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  EXPECT_TRUE(restaurant.GetFacilityData(FacilityType::Table, 1, 1)->IsEnableUpgrade());
  EXPECT_FALSE(restaurant.GetFacilityData(FacilityType::Table, 1, 2)->IsEnableUpgrade());
  Manager::SetSelectedChapterNo(2);
  // Facilities are looked up in the selected chapter. Chapter 2 has no rows, which gives a maximum
  // of 0.
  EXPECT_EQ(restaurant.GetFacilityMaxLevel(FacilityType::Table, 1), 0);
}

TEST_F(RecordTest, PlayerIsToldIfNotificationsAreForbidden) {
  UserOptionData& options = Manager::UserOptionData;
  GameCallbacks::Get().CheckNotificationPermissionStatus = [](const std::function<void(bool)>& answer) {
    answer(false);
  };
  options.SetNoti(true);
  // The player's choice is kept although the permission is missing, and the popup tells him about
  // it.
  EXPECT_TRUE(options.Noti);
  EXPECT_THAT(game.callbackRecorder.calls, Contains("OpenPopup(UIPopup_GeneralNotify)"));
  options.SetNoti(false);
  EXPECT_EQ(game.callbackRecorder.calls.back(), "CancelAllNotification()");
  EXPECT_FALSE(options.GetAttributeNoti(AttributeType::Fire));
}

// A player from the time before the tutorials doesn't get those for features that he already uses.
TEST_F(RecordTest, OldSavesNeedNoTutorialsForUsedFeatures) {
  using enum TutorialType;
  const auto restartWith = [&](int level, int stages, const char* tutorials) {
    game.LoadComplete();
    Manager::SetLevel(level);
    for (int stage = 1; stage <= stages; ++stage) Manager::AddClearStage(1, stage);
    // Stop saves the level and the stages. The tutorials have to be written after it, or it would
    // save over them.
    game.Stop();
    game.WriteSavedPart("UserTutorialData", tutorials);
    game.Start();
  };
  restartWith(1, 0, R"({"ClearTutorialList":[2]})");  // the first tutorial was only interrupted
  EXPECT_FALSE(Manager::IsClearTutorial(Tutorial_FirstStage_Direct));
  // With level 3 and four cleared stages, the tutorials of the first list count as cleared, and
  // those of the second are still to come.
  restartWith(3, 4, R"({"ClearTutorialList":[1,7]})");
  for (const TutorialType tutorial : {Tutorial_FirstStage_Direct, Tutorial_Evolution, Tutorial_Restaurant_Welcome,
                                      Tutorial_HeroEquip, Tutorial_Talent, Tutorial_StageSweep})
    EXPECT_TRUE(Manager::IsClearTutorial(tutorial)) << Name(tutorial);
  for (const TutorialType tutorial : {Tutorial_Attendance, Tutorial_Dungeon, Tutorial_ChapterOpen})
    EXPECT_FALSE(Manager::IsClearTutorial(tutorial)) << Name(tutorial);
}

// Starting the game, switching between restaurant and battle, and reloading.
#include "battle/stage/managers.h"
#include "flow/game_scene_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "program.h"
#include "restaurant/out_game_manager.h"
#include "tables/language.h"
#include "tables/progress.h"

using testing::Contains;
using testing::IsEmpty;

namespace {
struct SceneSwitches : ProgramTest {
  SceneSwitches() {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  ~SceneSwitches() override {
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_THAT(warnings, IsEmpty());
  }
  void StartBattle() {
    world->PlayFor(1);
    ClosePopup("UIPopup_PackageRecommend");  // an offer that opens after the start
    Tap("GameStart");
    world->PlayFor(0.6);
    Tap("go_Start");
    EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
  }
  void LeaveBattle() {
    PressBackKey();
    world->PlayFor(0.1);
    Tap("Buttons/Leave");
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
};

TEST_F(SceneSwitches, TheGameStartsInTheRestaurant) {
  EXPECT_TRUE(IsShown("GameStart"));
  EXPECT_FALSE(IsShown("Loading/Screen"));
  EXPECT_FALSE(UserDataManager::IsFirstUser());
  ResourceData().AddCurrency(CurrencyType::Gold, 50);
  CloseProgram();
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(GetGold(), 50);
}

TEST_F(ProgramTest, ANewPlayerStartsInABattle) {
  areTutorialsDone = false;
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
  EXPECT_EQ(Session::Current().PrevGameStep, GameStep::None);
  EXPECT_EQ(Session::Current().LastStageNo, 0);
}

// The gold must reach its counter before the level-up popup covers it. The energy of the new level must arrive before
// the popup with the new dish opens.
TEST_F(SceneSwitches, PopupsWaitForRewardsThatFlyToTheirCounters) {
  StartBattle();
  UserDataManager::SetExp(Table_Level::Instance()->Level[0].Exp);  // as if a tutorial had delayed the level-up
  ResourceData().AddInGameRewardCurrency(CurrencyType::Exp, 5);
  ResourceData().AddInGameRewardCurrency(CurrencyType::Gold, 5000);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  LeaveBattle();
  for (int step = 0; step < 60 && !IsPopupOpen("UIPopup_LevelUp"); ++step) world->PlayFor(0.1);
  EXPECT_EQ(ResourceData().GetDelayedCurrency(CurrencyType::Gold), 0);
  world->PlayFor(1.5);
  ClosePopup("UIPopup_LevelUp");
  world->PlayFor(0.1);
  EXPECT_GT(ResourceData().GetDelayedCurrency(CurrencyType::Energy), 0);
  EXPECT_FALSE(IsPopupOpen("UIPopup_NewFood"));
  world->PlayFor(2.5);
  EXPECT_EQ(ResourceData().GetDelayedCurrency(CurrencyType::Energy), 0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewFood"));
}

TEST_F(SceneSwitches, RewardPopupsWaitWhileTheQuitPopupIsOpen) {
  StartBattle();
  ResourceData().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  LeaveBattle();
  for (const char* popup : {"UIPopup_LevelUp", "UIPopup_NewFood"}) {
    PressBackKey();
    ASSERT_TRUE(IsPopupOpen("UIPopup_Quit"));
    world->PlayFor(5);
    EXPECT_FALSE(IsPopupOpen(popup));
    ClosePopup("UIPopup_Quit");
    world->PlayFor(0.1);
    EXPECT_TRUE(IsPopupOpen(popup));
    ClosePopup(popup);
  }
}

TEST_F(SceneSwitches, OnlyTheLevelUpPopupCoversAnOpenPopup) {
  StartBattle();
  ResourceData().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  LeaveBattle();
  OpenPopup("UIPopup_QuestList");
  world->PlayFor(5);
  EXPECT_TRUE(IsPopupOpen("UIPopup_LevelUp"));
  ClosePopup("UIPopup_LevelUp");
  world->PlayFor(5);
  EXPECT_FALSE(IsPopupOpen("UIPopup_NewFood"));
  ClosePopup("UIPopup_QuestList");
  world->PlayFor(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewFood"));
}

TEST_F(SceneSwitches, TheBattleButtonWorksWhileRewardsAreFlying) {
  StartBattle();
  for (const int chapter : {1, 4})
    for (const char* popup : {"UIPopup_StageSelect", "UIPopup_NewFood", "UIPopup_LevelUp"}) {
      SCOPED_TRACE(testing::Message() << popup << " in chapter " << chapter);
      const std::string_view expected = popup;
      UserDataManager::SetLevel(1);
      ResourceData().AddInGameRewardCurrency(CurrencyType::Gold, 5000);
      ResourceData().AddInGameRewardCurrency(CurrencyType::Exp,
                                             expected.ends_with("LevelUp") ? Table_Level::Instance()->Level[0].Exp : 1);
      if (expected.ends_with("NewFood"))
        UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
      UserDataManager::SetSelectedChapterNo(chapter);
      SceneChanger::Get().ChangeToRestaurant();
      ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
      world->PlayFor(0.5);
      ASSERT_GT(ResourceData().GetDelayedCurrency(CurrencyType::Gold), 0);
      Tap("GameStart");
      for (int frame = 0; frame < 3; ++frame) world->PlayFrame(1 / 60.0);
      EXPECT_TRUE(IsPopupOpen(popup));
      world->PlayFor(5);
      EXPECT_EQ(OpenPopupCount(), 1);  // no other popup is opened later
      SceneChanger::Get().ChangeToBattle({.chapterNo = chapter, .stageNo = 1});
      ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
    }
}

// The experience of a sweep is still flying when the player closes the stage popup and opens it again.
TEST_F(SceneSwitches, TheLevelUpAfterASweepIsShownBeforeTheStagePopup) {
  StartBattle();
  LeaveBattle();
  world->PlayFor(5);
  UserDataManager::SetLevel(1);
  UserResourceManager::OnReward(
      {{CurrencyType::Exp, {Table_Level::Instance()->Level[0].Exp}}, {CurrencyType::Gold, {500}}}, "", {});
  world->PlayFor(0.3);
  Tap("GameStart");
  for (int frame = 0; frame < 3; ++frame) world->PlayFrame(1 / 60.0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_LevelUp"));
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageSelect"));
}

TEST_F(SceneSwitches, TheRewardOfABattleIsAddedOnce) {
  StartBattle();
  const Session& session = Session::Current();
  EXPECT_EQ(session.PrevGameStep, GameStep::OutGame);
  EXPECT_EQ(session.LastChapterNo, 1);
  ResourceData().AddInGameRewardCurrency(CurrencyType::Gold, 1000);
  LeaveBattle();
  EXPECT_EQ(session.PrevGameStep, GameStep::InGame);
  EXPECT_EQ(session.LastChapterNo, 1);
  const BigInteger gold = GetGold();
  EXPECT_GE(gold, 1000);
  world->PlayFor(5);
  EXPECT_EQ(GetGold(), gold);
  EXPECT_EQ(ResourceData().GetCurrency(CurrencyType::Gold), gold);
  CloseProgram();
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(ResourceData().GetCurrency(CurrencyType::Gold), gold);
}

TEST_F(SceneSwitches, ASwitchDuringAnotherOneIsIgnored) {
  SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 2});
  SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 3});
  world->PlayFor(0.3);
  SceneChanger::Get().ChangeToRestaurant();
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));
  world->PlayFor(3);
  EXPECT_EQ(Session::Current().GameStep, GameStep::InGame);
  EXPECT_EQ(InGameManager::Instance()->GetSetup().stageNo, 2);

  // A reload is never ignored, because another save may have to be loaded.
  for (const double delay : {0.1, 0.3, 0.5, 0.7, 0.9}) {
    SCOPED_TRACE(delay);
    SceneChanger::Get().ChangeToBattle({});
    world->PlayFor(delay);
    const Handle<Object> common = GameSceneManager::Instance()->GetScene(SceneType::Common);
    SceneChanger::Get().ReloadGame();
    SceneChanger::Get().ReloadGame();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_FALSE(common);
    world->PlayFor(3);
    EXPECT_FALSE(Session::Current().IsLoading);
    EXPECT_TRUE(world->Root().GetAllInTree<InGameManager>().empty());
    EXPECT_EQ(world->Root().GetAllInTree<OutGameManager>().size(), 1);
  }
}

TEST_F(SceneSwitches, AMissingStageLeadsBackToTheRestaurant) {
  SceneChanger::Get().ChangeToBattle({StageType::Normal, 99, 1});
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_TRUE(IsShown("GameStart"));
  EXPECT_THAT(errors, Contains("there is no battle 99-1"));
  errors.clear();
  StartBattle();
}

TEST_F(SceneSwitches, TheBackKeyPausesTheBattleAndOpensTheExitPopup) {
  StartBattle();
  PressBackKey();
  EXPECT_TRUE(IsShown("UIPopup_WarningExit"));
  const double previousTime = world->time.game;
  world->PlayFor(1);
  EXPECT_EQ(world->time.game, previousTime);
  PressBackKey();
  EXPECT_FALSE(IsShown("UIPopup_WarningExit"));
  EXPECT_GT(world->time.game, previousTime);
  LeaveBattle();
  EXPECT_EQ(world->time.scale, 1);
}

TEST_F(SceneSwitches, AVideoAlsoPlaysWhileTheBattleIsPaused) {
  StartBattle();
  PressBackKey();
  int watchedVideos = 0;
  AdsManager::Instance()->ShowRewardVideo([&](bool isWatched) { watchedVideos += isWatched; });
  world->PlayFor(AdsManager::Instance()->builtInAdvertSeconds - 0.5);
  EXPECT_EQ(watchedVideos, 0);
  world->PlayFor(1);
  EXPECT_EQ(watchedVideos, 1);
}

TEST_F(SceneSwitches, ALongAbsenceReloadsTheRestaurant) {
  const auto isReloadedAfter = [&](double seconds) {
    MinimizeFor(seconds);
    world->PlayFrame(1 / 60.0);
    return Session::Current().IsLoading;
  };
  EXPECT_FALSE(isReloadedAfter(600));
  EXPECT_TRUE(isReloadedAfter(601));
  EXPECT_FALSE(isReloadedAfter(601) && RunUntilLoaded(GameStep::OutGame) &&
               isReloadedAfter(0));  // the reload isn't repeated
  StartBattle();
  EXPECT_FALSE(isReloadedAfter(5000));
}

TEST_F(SceneSwitches, AReloadKeepsTheLatestChanges) {
  UserDataManager::UserOptionData.SetBGM(false);
  ResourceData().AddCurrency(CurrencyType::Gold, 20);
  ResourceData().AddDelayedCurrency(CurrencyType::Gold, 1, 3);  // a reward that is still flying to its counter
  const Handle<Object> common = GameSceneManager::Instance()->GetScene(SceneType::Common);
  SceneChanger::Get().ReloadGame();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_FALSE(common);
  EXPECT_FALSE(UserDataManager::UserOptionData.BGM);
  EXPECT_EQ(ResourceData().GetCurrency(CurrencyType::Gold), 23);
}

TEST_F(SceneSwitches, TheGameStartsInTheDevicesLanguage) {
  const std::string originalLocale = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
  for (const auto& [locale, language] :
       {std::pair{"ko_KR.UTF-8", LanguageType::KOR}, {"ja_JP.UTF-8", LanguageType::ENG}}) {
    CloseProgram();
    setenv("LC_ALL", locale, 1);
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_EQ(KeyValueStore::Get().GetText("LanguageType"), Name(language));
    std::vector<std::string> texts;
    for (const Label* label : world->Root().GetAllInTree<Label>()) texts.push_back(label->text);
    EXPECT_THAT(texts, testing::Contains(Table_Language::Instance()->GetLanguage("Menu_Main", language)));
  }
  setenv("LC_ALL", originalLocale.c_str(), 1);
}
}  // namespace

// From the start to the main page, into a battle and back, and the full reload.
#include "battle/stage/managers.h"
#include "flow/game_scene_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "program.h"
#include "restaurant/out_game_manager.h"
#include "tables/progress.h"

using testing::Contains;
using testing::IsEmpty;

namespace {
struct Halves : Program {
  Halves() {
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
  ~Halves() override {
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_THAT(warnings, IsEmpty());
  }
  void ToBattle() {
    world->Step(1);
    ClosePopup("UIPopup_PackageRecommend");  // what a start brings
    Tap("GameStart");
    world->Step(0.6);
    Tap("go_Start");
    EXPECT_TRUE(Arrive(GameStep::InGame));
  }
  void ToRestaurant() {
    Back();
    world->Step(0.1);
    Tap("Buttons/Leave");
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
};

TEST_F(Halves, ANewPlayerStandsInTheRestaurant) {
  EXPECT_TRUE(IsShown("GameStart"));
  EXPECT_FALSE(IsShown("Loading/Screen"));
  EXPECT_FALSE(UserDataManager::IsFirstUser());
  Owned().AddCurrency(CurrencyType::Gold, 50);
  Close();
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);
}

TEST_F(Program, ANewPlayerBeginsInTheBattle) {
  isTaught = false;
  Start();
  EXPECT_TRUE(Arrive(GameStep::InGame));
  EXPECT_EQ(Session::Current().PrevGameStep, GameStep::None);
  EXPECT_EQ(Session::Current().LastStageNo, 0);
}

// Gold is there before the new level covers its counter, and the level's energy before the new dish does.
TEST_F(Halves, PopupsWaitForWhatFlies) {
  ToBattle();
  UserDataManager::SetExp(Table_Level::Instance()->Level[0].Exp);  // as when a lesson held the level back
  Owned().AddInGameRewardCurrency(CurrencyType::Exp, 5);
  Owned().AddInGameRewardCurrency(CurrencyType::Gold, 5000);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  ToRestaurant();
  for (int tenth = 0; tenth < 60 && !IsPopupOpen("UIPopup_LevelUp"); ++tenth) world->Step(0.1);
  EXPECT_EQ(Owned().GetDelayedCurrency(CurrencyType::Gold), 0);
  world->Step(1.5);
  ClosePopup("UIPopup_LevelUp");
  world->Step(0.1);
  EXPECT_GT(Owned().GetDelayedCurrency(CurrencyType::Energy), 0);
  EXPECT_FALSE(IsPopupOpen("UIPopup_NewFood"));
  world->Step(2.5);
  EXPECT_EQ(Owned().GetDelayedCurrency(CurrencyType::Energy), 0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewFood"));
}

TEST_F(Halves, WhoIsAskedWhetherHeLeavesAnswersFirst) {
  ToBattle();
  Owned().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  ToRestaurant();
  for (const char* news : {"UIPopup_LevelUp", "UIPopup_NewFood"}) {
    Back();
    ASSERT_TRUE(IsPopupOpen("UIPopup_Quit"));
    world->Step(5);
    EXPECT_FALSE(IsPopupOpen(news));
    ClosePopup("UIPopup_Quit");
    world->Step(0.1);
    EXPECT_TRUE(IsPopupOpen(news));
    ClosePopup(news);
  }
}

TEST_F(Halves, OnlyANewLevelCoversWhatThePlayerHasOpened) {
  ToBattle();
  Owned().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  ToRestaurant();
  OpenPopup("UIPopup_QuestList");
  world->Step(5);
  EXPECT_TRUE(IsPopupOpen("UIPopup_LevelUp"));
  ClosePopup("UIPopup_LevelUp");
  world->Step(5);
  EXPECT_FALSE(IsPopupOpen("UIPopup_NewFood"));
  ClosePopup("UIPopup_QuestList");
  world->Step(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewFood"));
}

TEST_F(Halves, ATapOnBattleWaitsForNoAnimation) {
  ToBattle();
  for (const int chapter : {1, 4})
    for (const char* popup : {"UIPopup_StageSelect", "UIPopup_NewFood", "UIPopup_LevelUp"}) {
      SCOPED_TRACE(testing::Message() << popup << " in chapter " << chapter);
      const std::string_view expected = popup;
      UserDataManager::SetLevel(1);
      Owned().AddInGameRewardCurrency(CurrencyType::Gold, 5000);
      Owned().AddInGameRewardCurrency(CurrencyType::Exp,
                                      expected.ends_with("LevelUp") ? Table_Level::Instance()->Level[0].Exp : 1);
      if (expected.ends_with("NewFood"))
        UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
      UserDataManager::SetSelectedChapterNo(chapter);
      Travel::Get().ToRestaurant();
      ASSERT_TRUE(Arrive(GameStep::OutGame));
      world->Step(0.5);
      ASSERT_GT(Owned().GetDelayedCurrency(CurrencyType::Gold), 0);
      Tap("GameStart");
      for (int frame = 0; frame < 3; ++frame) world->Frame(1 / 60.0);
      EXPECT_TRUE(IsPopupOpen(popup));
      world->Step(5);
      EXPECT_EQ(OpenPopupCount(), 1);  // nothing covers it
      Travel::Get().ToBattle({.chapterNo = chapter, .stageNo = 1});
      ASSERT_TRUE(Arrive(GameStep::InGame));
    }
}

// The experience of a sweep still flies when the player has closed the stages and opens them again.
TEST_F(Halves, ALevelComesBeforeTheStagesAlsoAfterASweep) {
  ToBattle();
  ToRestaurant();
  world->Step(5);
  UserDataManager::SetLevel(1);
  UserResourceManager::OnReward(
      {{CurrencyType::Exp, {Table_Level::Instance()->Level[0].Exp}}, {CurrencyType::Gold, {500}}}, "", {});
  world->Step(0.3);
  Tap("GameStart");
  for (int frame = 0; frame < 3; ++frame) world->Frame(1 / 60.0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_LevelUp"));
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageSelect"));
}

TEST_F(Halves, ABattlePaysOnce) {
  ToBattle();
  const Session& session = Session::Current();
  EXPECT_EQ(session.PrevGameStep, GameStep::OutGame);
  EXPECT_EQ(session.LastChapterNo, 1);
  Owned().AddInGameRewardCurrency(CurrencyType::Gold, 1000);
  ToRestaurant();
  EXPECT_EQ(session.PrevGameStep, GameStep::InGame);
  EXPECT_EQ(session.LastChapterNo, 1);
  const BigInteger paid = Gold();
  EXPECT_GE(paid, 1000);
  world->Step(5);
  EXPECT_EQ(Gold(), paid);
  EXPECT_EQ(Owned().GetCurrency(CurrencyType::Gold), paid);
  Close();
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Owned().GetCurrency(CurrencyType::Gold), paid);
}

TEST_F(Halves, OnlyOneWayIsTakenAtATime) {
  Travel::Get().ToBattle({StageType::Normal, 1, 2});
  Travel::Get().ToBattle({StageType::Normal, 1, 3});
  world->Step(0.3);
  Travel::Get().ToRestaurant();
  EXPECT_TRUE(Arrive(GameStep::InGame));
  world->Step(3);
  EXPECT_EQ(Session::Current().GameStep, GameStep::InGame);
  EXPECT_EQ(InGameManager::Instance()->Stage().stageNo, 2);

  // Another save has to be loaded, though, whatever happens.
  for (const double moment : {0.1, 0.3, 0.5, 0.7, 0.9}) {
    SCOPED_TRACE(moment);
    Travel::Get().ToBattle({});
    world->Step(moment);
    const Handle<Object> common = GameSceneManager::Instance()->GetScene(SceneType::Common);
    Travel::Get().Reload();
    Travel::Get().Reload();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_FALSE(common);
    world->Step(3);
    EXPECT_FALSE(Session::Current().IsLoading);
    EXPECT_TRUE(world->Root().All<InGameManager>().empty());
    EXPECT_EQ(world->Root().All<OutGameManager>().size(), 1);
  }
}

TEST_F(Halves, WhoSetsOutForABattleThatIsMissingComesBack) {
  Travel::Get().ToBattle({StageType::Normal, 99, 1});
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_TRUE(IsShown("GameStart"));
  EXPECT_THAT(errors, Contains("there is no battle 99-1"));
  errors.clear();
  ToBattle();
}

TEST_F(Halves, TheBackKeyAsksBeforeABattleIsLeft) {
  ToBattle();
  Back();
  EXPECT_TRUE(IsShown("UIPopup_WarningExit"));
  const double before = world->time.game;
  world->Step(1);
  EXPECT_EQ(world->time.game, before);
  Back();
  EXPECT_FALSE(IsShown("UIPopup_WarningExit"));
  EXPECT_GT(world->time.game, before);
  ToRestaurant();
  EXPECT_EQ(world->time.scale, 1);
}

TEST_F(Halves, AVideoPlaysWhileTheBattleStandsStill) {
  ToBattle();
  Back();
  int answers = 0;
  AdsManager::Instance()->ShowRewardVideo([&](bool isWatched) { answers += isWatched; });
  world->Step(AdsManager::Instance()->seconds - 0.5);
  EXPECT_EQ(answers, 0);
  world->Step(1);
  EXPECT_EQ(answers, 1);
}

TEST_F(Halves, ALongAbsenceLoadsTheRestaurantAnew) {
  const auto reloads = [&](double seconds) {
    Leave(seconds);
    world->Frame(1 / 60.0);
    return Session::Current().IsLoading;
  };
  EXPECT_FALSE(reloads(600));
  EXPECT_TRUE(reloads(601));
  EXPECT_FALSE(reloads(601) && Arrive(GameStep::OutGame) && reloads(0));  // nor twice
  ToBattle();
  EXPECT_FALSE(reloads(5000));
}

TEST_F(Halves, AReloadKeepsWhatHasJustChanged) {
  UserDataManager::UserOptionData.SetBGM(false);
  Owned().AddCurrency(CurrencyType::Gold, 20);
  Owned().AddDelayedCurrency(CurrencyType::Gold, 1, 3);  // still flies to its counter
  const Handle<Object> common = GameSceneManager::Instance()->GetScene(SceneType::Common);
  Travel::Get().Reload();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_FALSE(common);
  EXPECT_FALSE(UserDataManager::UserOptionData.BGM);
  EXPECT_EQ(Owned().GetCurrency(CurrencyType::Gold), 23);
}

TEST_F(Halves, SpeakTheDevicesLanguage) {
  const std::string before = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
  for (const auto& [device, language, mainPage] :
       {std::tuple{"ko_KR.UTF-8", "KOR", "식당"}, {"ja_JP.UTF-8", "ENG", "Diner"}}) {
    Close();
    setenv("LC_ALL", device, 1);
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_EQ(Store::Get().GetText("LanguageType"), language);
    std::vector<std::string> texts;
    for (const Label* label : world->Root().All<Label>()) texts.push_back(label->text);
    EXPECT_THAT(texts, testing::Contains(mainPage));
  }
  setenv("LC_ALL", before.c_str(), 1);
}
}  // namespace

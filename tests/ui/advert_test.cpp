// The game's own adverts, in the running game.
#include "ui/screens/shop/advert.h"

#include "foundation/runtime/scene_changer.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "screen.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct AdvertTest : ScreenTest {
  AdvertTest() { StartGame(); }
  void ShowAdvert() {
    AdsManager::Instance()->ShowRewardVideo([this](bool isEarned) { results.push_back(isEarned); });
    world.PlayFor(0.3);
  }
  std::vector<bool> results;
};

TEST_F(AdvertTest, PausesTheGameAndCanBeClosedEarly) {
  ShowAdvert();
  ShowAdvert();
  EXPECT_THAT(results, ElementsAre(false));  // a second advert can't start while the first one is open
  const double gameTime = world.time.game;
  Tap("Leave");
  world.PlayFor(60);
  EXPECT_TRUE(IsShown("Question"));
  Input::Get().backPressed.Emit();
  EXPECT_FALSE(IsShown("Question"));
  EXPECT_EQ(world.time.game, gameTime);  // the restaurant is paused
  Tap("Leave");                          // the warning appears only once
  EXPECT_THAT(results, ElementsAre(false, false));
  EXPECT_GT(world.time.game, gameTime);
  EXPECT_EQ(UserDataManager::UserStatData.showRVCount, 0);

  ShowAdvert();
  SceneChanger::Get().ReloadGame();  // a restart of the game must not cost the player his reward
  world.PlayFor(0.1);
  EXPECT_THAT(results, ElementsAre(false, false, true));
  FinishLoading();
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(AdvertTest, PlaysAllVideosInTurn) {
  std::vector<std::string> captions, dishPictures;
  for (int number = 1; number <= 8; ++number) {
    ShowAdvert();
    captions.push_back(Text("Caption"));
    if (number % 2 == 0) {
      world.PlayFor(AdsManager::Instance()->builtInAdvertSeconds / 2);
      dishPictures.push_back(UIPopup_Advert::Instance()->Owner().Find<Image>("Dish")->picture);
    }
    world.PlayFor(AdsManager::Instance()->builtInAdvertSeconds);
    EXPECT_EQ(UserDataManager::UserStatData.showRVCount, number);
  }
  EXPECT_THAT(results, testing::Each(true));
  EXPECT_EQ(results.size(), 8u);
  EXPECT_THAT(dishPictures, ElementsAre("icon/Food_1001", "icon/Food_1002", "icon/Food_1003", "icon/Food_1004"));
  EXPECT_NE(captions[0], captions[2]);
  EXPECT_EQ(captions[0], captions[6]);
}
}  // namespace

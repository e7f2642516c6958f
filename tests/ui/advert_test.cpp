// The diner's own films, in the running game.
#include "ui/screens/shop/advert.h"

#include "foundation/runtime/travel.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "screen.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct Films : ScreenTest {
  Films() { StartGame(); }
  void Ask() {
    AdsManager::Instance()->ShowRewardVideo([this](bool isEarned) { answers.push_back(isEarned); });
    world.Step(0.3);
  }
  std::vector<bool> answers;
};

TEST_F(Films, PlayAloneAndCanBeLeft) {
  Ask();
  Ask();
  EXPECT_THAT(answers, ElementsAre(false));  // one at a time
  const double game = world.time.game;
  Tap("Leave");
  world.Step(60);
  EXPECT_TRUE(IsShown("Question"));
  Input::Get().back.Emit();
  EXPECT_FALSE(IsShown("Question"));
  EXPECT_EQ(world.time.game, game);  // the diner waits, too
  Tap("Leave");                      // he knows by now
  EXPECT_THAT(answers, ElementsAre(false, false));
  EXPECT_GT(world.time.game, game);
  EXPECT_EQ(UserDataManager::UserStatData.showRVCount, 0);

  Ask();
  Travel::Get().Reload();  // which isn't his fault
  world.Step(0.1);
  EXPECT_THAT(answers, ElementsAre(false, false, true));
  Arrive();
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(Films, AllComeInTurnToTheirEnd) {
  std::vector<std::string> texts, dishes;
  for (int film = 1; film <= 8; ++film) {
    Ask();
    texts.push_back(Text("Caption"));
    if (film % 2 == 0) {
      world.Step(AdsManager::Instance()->seconds / 2);
      dishes.push_back(UIPopup_Advert::Instance()->Owner().Find<Image>("Dish")->picture);
    }
    world.Step(AdsManager::Instance()->seconds);
    EXPECT_EQ(UserDataManager::UserStatData.showRVCount, film);
  }
  EXPECT_THAT(answers, testing::Each(true));
  EXPECT_EQ(answers.size(), 8u);
  EXPECT_THAT(dishes, ElementsAre("icon/Food_1001", "icon/Food_1002", "icon/Food_1003", "icon/Food_1004"));
  EXPECT_NE(texts[0], texts[2]);
  EXPECT_EQ(texts[0], texts[6]);
}
}  // namespace

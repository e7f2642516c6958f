// Rewarded videos: each request gets one result, whatever the advertising network does, and the revenue is logged.
#include <gmock/gmock.h>

#include "net/network.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// Plays the part of the advertising network. Each shown video leaves its listener in `videos`, and
// a test calls it with the events in any order it likes. A request that shows no video adds no
// listener.
struct RewardedVideos : testing::Test {
  RewardedVideos() {
    AdNetwork::Get().show = [this](auto onEvent) { videos.push_back(std::move(onEvent)); };
    game.Start();
    game.world->Root().Add<Analytics>().Load();
  }
  // The network and the connection are global. Without the reset, the next test would call a
  // lambda that points to this destroyed fixture.
  ~RewardedVideos() override { AdNetwork::Get() = {}, Network::isConnected = true; }
  AdsManager& AddManager() { return game.world->Root().Add<AdsManager>(); }
  void ShowVideo(std::string name) {
    AdsManager::Instance()->ShowRewardVideo(
        [this, name](bool isEarned) { results.push_back(name + (isEarned ? " earned" : " nothing")); });
  }

  GameFixture game;
  std::vector<std::function<void(const AdEvent&)>> videos;
  std::vector<std::string> results;
};

TEST_F(RewardedVideos, GetOneResultForEachRequest) {
  AddManager();
  // Its callback requests another video, to prove that a new request is possible while the result
  // of the last one is being delivered.
  AdsManager::Instance()->ShowRewardVideo([this](bool) { ShowVideo("next"); });
  // Refused at once, because a video is already requested. So `videos[1]` belongs to "next".
  ShowVideo("meanwhile");
  videos[0]({AdEvent::Displayed});
  videos[0]({AdEvent::Rewarded});  // starts the next video in its callback
  videos[0]({AdEvent::Hidden});    // still belongs to the first video
  EXPECT_THAT(results, ElementsAre("meanwhile nothing"));
  // Closing the video settles the result, and the reward that follows is too late.
  videos[1]({AdEvent::Hidden});
  videos[1]({AdEvent::Rewarded});

  ShowVideo("failed");
  videos[2]({AdEvent::DisplayFailed});
  ShowVideo("no response");
  // A video that reports nothing is given up within 31 seconds. One that was displayed is given up
  // too, below, within 331 seconds.
  game.world->PlayFor(31);
  videos[3]({AdEvent::Rewarded});
  ShowVideo("endless");
  videos[4]({AdEvent::Displayed});
  game.world->PlayFor(331);
  Network::isConnected = false;
  ShowVideo("offline");
  EXPECT_THAT(results, ElementsAre("meanwhile nothing", "next nothing", "failed nothing", "no response nothing",
                                   "endless nothing", "offline nothing"));
  EXPECT_THAT(game.callbackRecorder.calls, Contains("OpenPopup(UIPopup_GeneralNotify)"));
  // Of the seven requests so far, only the very first earned its reward.
  EXPECT_EQ(UserDataManager::UserShopData.ViewAdsCount, 1);
  EXPECT_EQ(UserDataManager::UserStatData.showRVCount, 1);

  // The owner of RemoveAds gets the reward without a video, even offline as here, and it doesn't
  // count as a watched one.
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
  ShowVideo("owner");
  EXPECT_EQ(results.back(), "owner earned");
  EXPECT_EQ(UserDataManager::UserShopData.ViewAdsCount, 1);
}

// The player must not be able to repeat a bad random reward by closing the game.
TEST_F(RewardedVideos, SaveTheirRewardAtOnce) {
  // The owner comes second, since the currency is saved and would remain in the next round.
  for (const bool isOwner : {false, true}) {
    AddManager();
    if (isOwner) UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
    AdsManager::Instance()->ShowRewardVideo([](bool) { UserDataManager::SetLevel(UserDataManager::Level() + 1); });
    if (!isOwner) videos.back()({AdEvent::Rewarded});
    // A single frame has to be enough to store the reward, because Kill follows directly.
    game.world->PlayFrame(0.01);
    const int level = UserDataManager::Level();
    game.Kill();
    game.Start();
    EXPECT_EQ(UserDataManager::Level(), level) << isOwner;
  }
}

TEST_F(RewardedVideos, AreLoadedAgainWithGrowingDelays) {
  std::vector<double> requestTimes;
  std::function<void(const std::string&)> onLoaded;
  AdNetwork::Get().unit = "u1";
  AdNetwork::Get().load = [&](auto callback) {
    requestTimes.push_back(game.world->time.real), onLoaded = std::move(callback);
  };
  AdsManager& ads = AddManager();
  EXPECT_FALSE(ads.ReadyRewardedAdVideo);
  ads.LoadComplete();
  ShowVideo("early");
  EXPECT_EQ(results.back(), "early nothing");
  // Replaces the earlier requests by one entry with the present time, so the first delay is the
  // difference of entries 1 and 0.
  requestTimes = {game.world->time.real};
  std::vector<int> delays;
  for (int failure = 0; failure < 7; ++failure) {
    onLoaded("NoFill - nobody pays for this player");
    while (requestTimes.size() == size_t(failure + 1)) game.world->PlayFrame(0.1);
    delays.push_back(int(std::lround(requestTimes[size_t(failure + 1)] - requestTimes[size_t(failure)])));
  }
  // The delay doubles after each failure, up to 64 seconds.
  EXPECT_THAT(delays, ElementsAre(2, 4, 8, 16, 32, 64, 64));
  EXPECT_EQ(game.reports.size(), 7u);
  EXPECT_THAT(Analytics::Instance()->Events(), Contains(HasSubstr("no_network u1")));
  // An empty text means that loading has succeeded.
  onLoaded("");
  EXPECT_TRUE(ads.ReadyRewardedAdVideo);
  ShowVideo("late");
  EXPECT_FALSE(ads.IsRewardedAdReady());  // a video can be shown only once
  videos[0]({AdEvent::Hidden});
  // Eight entries came from the start time and seven failures. Closing the video requests the
  // ninth, and giving up the silent one requests the tenth.
  EXPECT_EQ(requestTimes.size(), 9u);
  onLoaded("");
  ShowVideo("silent");
  game.world->PlayFor(31);
  EXPECT_EQ(requestTimes.size(), 10u);
}

TEST_F(RewardedVideos, LogTheirRevenue) {
  AdNetwork::Get().platform = "Market";
  AddManager();
  ShowVideo("");
  const auto& events = Analytics::Instance()->Events();
  // A payment of 0 is logged as an impression, but not as revenue. Only the 0.25 below reaches the
  // attribution service.
  videos[0]({AdEvent::Paid, "Soup Ltd", "u1", "Rewarded", 0});
  EXPECT_THAT(events, ElementsAre("app ad_impression Market Soup Ltd u1 Rewarded 0 USD"));
  videos[0]({AdEvent::Paid, "Soup Ltd", "u1", "Rewarded", 0.25});
  EXPECT_THAT(events, Contains("attribution ad_revenue Market USD 0.25"));
}
}  // namespace

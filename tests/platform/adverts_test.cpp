// Whoever asks for a video is answered once, whatever an advertising network does, and it is told what it earned.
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
struct Adverts : testing::Test {
  Adverts() {
    AdNetwork::Get().show = [this](auto tell) { videos.push_back(std::move(tell)); };
    game.Start();
    game.world->Root().Add<Analytics>().Load();
  }
  ~Adverts() override { AdNetwork::Get() = {}, Network::isConnected = true; }
  AdsManager& Add() { return game.world->Root().Add<AdsManager>(); }
  void Ask(std::string name) {
    AdsManager::Instance()->ShowRewardVideo(
        [this, name](bool isEarned) { answers.push_back(name + (isEarned ? " earned" : " nothing")); });
  }

  Game game;
  std::vector<std::function<void(const AdEvent&)>> videos;
  std::vector<std::string> answers;
};

TEST_F(Adverts, AreAnsweredOnce) {
  Add();
  AdsManager::Instance()->ShowRewardVideo([this](bool) { Ask("next"); });
  Ask("meanwhile");
  videos[0]({AdEvent::Displayed});
  videos[0]({AdEvent::Rewarded});  // which leads to the next one,
  videos[0]({AdEvent::Hidden});    // and this is still about the first
  EXPECT_THAT(answers, ElementsAre("meanwhile nothing"));
  videos[1]({AdEvent::Hidden});
  videos[1]({AdEvent::Rewarded});

  Ask("broken");
  videos[2]({AdEvent::DisplayFailed});
  Ask("silent");
  game.world->Step(31);
  videos[3]({AdEvent::Rewarded});
  Ask("endless");
  videos[4]({AdEvent::Displayed});
  game.world->Step(331);
  Network::isConnected = false;
  Ask("offline");
  EXPECT_THAT(answers, ElementsAre("meanwhile nothing", "next nothing", "broken nothing", "silent nothing",
                                   "endless nothing", "offline nothing"));
  EXPECT_THAT(game.hooks.calls, Contains("OpenPopup(UIPopup_GeneralNotify)"));
  EXPECT_EQ(UserDataManager::UserShopData.ViewAdsCount, 1);
  EXPECT_EQ(UserDataManager::UserStatData.showRVCount, 1);

  UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
  Ask("owner");
  EXPECT_EQ(answers.back(), "owner earned");
  EXPECT_EQ(UserDataManager::UserShopData.ViewAdsCount, 1);
}

// Or whoever doesn't like what was drawn for one ends the program, and draws again.
TEST_F(Adverts, WhatTheyPayIsKeptAtOnce) {
  for (const bool isOwner : {false, true}) {
    Add();
    if (isOwner) UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
    AdsManager::Instance()->ShowRewardVideo([](bool) { UserDataManager::SetLevel(UserDataManager::Level() + 1); });
    if (!isOwner) videos.back()({AdEvent::Rewarded});
    game.world->Frame(0.01);
    const int level = UserDataManager::Level();
    game.Kill();
    game.Start();
    EXPECT_EQ(UserDataManager::Level(), level) << isOwner;
  }
}

TEST_F(Adverts, AreFetchedAgainEverLater) {
  std::vector<double> times;
  std::function<void(const std::string&)> answer;
  AdNetwork::Get().unit = "u1";
  AdNetwork::Get().load = [&](auto loaded) { times.push_back(game.world->time.real), answer = std::move(loaded); };
  AdsManager& ads = Add();
  EXPECT_FALSE(ads.ReadyRewardedAdVideo);
  ads.LoadComplete();
  Ask("early");
  EXPECT_EQ(answers.back(), "early nothing");
  times = {game.world->time.real};
  std::vector<int> waits;
  for (int failure = 0; failure < 7; ++failure) {
    answer("NoFill - nobody pays for this player");
    while (times.size() == size_t(failure + 1)) game.world->Frame(0.1);
    waits.push_back(int(std::lround(times[size_t(failure + 1)] - times[size_t(failure)])));
  }
  EXPECT_THAT(waits, ElementsAre(2, 4, 8, 16, 32, 64, 64));
  EXPECT_EQ(game.reports.size(), 7u);
  EXPECT_THAT(Analytics::Instance()->Events(), Contains(HasSubstr("no_network u1")));
  answer("");
  EXPECT_TRUE(ads.ReadyRewardedAdVideo);
  Ask("late");
  EXPECT_FALSE(ads.IsRewardedAdReady());  // each is shown once
  videos[0]({AdEvent::Hidden});
  EXPECT_EQ(times.size(), 9u);
  answer("");
  Ask("silent");
  game.world->Step(31);
  EXPECT_EQ(times.size(), 10u);
}

TEST_F(Adverts, TellWhatTheyEarned) {
  AdNetwork::Get().platform = "Market";
  Add();
  Ask("");
  const auto& events = Analytics::Instance()->Events();
  videos[0]({AdEvent::Paid, "Soup Ltd", "u1", "Rewarded", 0});
  EXPECT_THAT(events, ElementsAre("app ad_impression Market Soup Ltd u1 Rewarded 0 USD"));
  videos[0]({AdEvent::Paid, "Soup Ltd", "u1", "Rewarded", 0.25});
  EXPECT_THAT(events, Contains("attribution ad_revenue Market USD 0.25"));
}
}  // namespace

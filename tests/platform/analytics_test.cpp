// What the services that measure hear, and when.
#include "platform/analytics.h"

#include <gmock/gmock.h>

#include "engine/files/settings.h"
#include "net/norvane_service.h"
#include "playerdata/game.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct Measured : testing::Test {
  Measured() {
    AnalyticsService::events.send = [this](const AnalyticsEvent& event) { heard.push_back(event.Text()); };
    AnalyticsService::attribution.setPlayer = [this](const std::string& key) { players.push_back(key); };
    game.Start();
  }
  ~Measured() override {
    AnalyticsService::events = AnalyticsService::app = AnalyticsService::attribution = {};
    Settings::Get().Open("");
  }
  Game game;
  std::vector<std::string> heard, players;
};

TEST_F(Measured, GroupsOfPlayersComeFromTheService) {
  struct Case {
    int polls;  // until the service knows; 0: never
    const char* group;
    Mode mode;
    double seconds;
  };
  for (const Case& tried :
       {Case{3, "C", Mode::C, 4}, {1, "B", Mode::B, 2}, {1, "E", Mode::A, 2}, {0, "C", Mode::A, 6.5}}) {
    SCOPED_TRACE(tried.group + std::to_string(tried.polls));
    UserDataManager::SetMode(Mode::A);
    int polls = 0;
    AnalyticsService::events.configuration = [&](auto) {
      return ++polls < tried.polls || tried.polls == 0 ? std::nullopt : std::optional<std::string>(tried.group);
    };
    Object& scene = game.world->Root().AddChild("Scene");
    const double start = game.world->time.real;
    players.clear();
    Analytics& analytics = scene.Add<Analytics>();
    analytics.Load();
    while (!analytics.IsLoaded() && game.world->time.real < start + 7) game.world->Step(0.05);
    EXPECT_NEAR(game.world->time.real - start, tried.seconds, 0.1);
    EXPECT_EQ(UserDataManager::Mode(), tried.mode);
    EXPECT_THAT(players, ElementsAre(NorvaneService::PlayerID()));
    scene.Destroy();
    game.world->Step(0.1);
  }
}

TEST_F(Measured, HearsOfPlayersAndNotOfMakers) {
  Analytics& analytics = game.world->Root().Add<Analytics>();
  analytics.LogDesignEvent("Early");
  analytics.Load();
  EXPECT_TRUE(analytics.IsLoaded());  // nobody has to be waited for
  analytics.LogProgressEvent(ProgressionStatus::Start, 3, 12);
  NorvaneService::SetUserIndex("OTHER");
  NorvaneService::SetUserIndex("OTHER");
  EXPECT_EQ(players.size(), 2u);
  EXPECT_EQ(players.back(), NorvaneService::PlayerID());  // his key is nobody's business

  ReplaceFile(DataFolder("settings.json"), R"({"developmentBuild": true})");
  Settings::Get().Open(DataFolder("settings.json"));
  analytics.LogErrorEvent("Soup is cold");
  EXPECT_THAT(heard, ElementsAre("progress Start 0003 0012"));
  EXPECT_EQ(analytics.Events().size(), 3u);
}
}  // namespace

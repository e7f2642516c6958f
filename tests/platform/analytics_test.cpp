// The events that analytics services receive, and the start of the services.
#include "platform/analytics.h"

#include <gmock/gmock.h>

#include "engine/files/settings.h"
#include "net/norvane_service.h"
#include "playerdata/game.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Notes what the services receive. The handlers are set before the game starts, so they miss
// nothing.
struct AnalyticsServices : testing::Test {
  AnalyticsServices() {
    AnalyticsService::gameEvents.send = [this](const AnalyticsEvent& event) { sentEvents.push_back(event.Text()); };
    AnalyticsService::attribution.setPlayer = [this](const std::string& key) { players.push_back(key); };
    game.Start();
  }
  ~AnalyticsServices() override {
    // These services are static, and their handlers point to this fixture, so they must not
    // outlive it.
    AnalyticsService::gameEvents = AnalyticsService::advertRevenue = AnalyticsService::attribution = {};
    Settings::Get().Open("");
  }
  GameFixture game;
  std::vector<std::string> sentEvents, players;
};

TEST_F(AnalyticsServices, SetTheTestGroupOfNewPlayers) {
  struct Case {
    int requestCount;  // the number of requests until the service has the configuration; 0: never
    const char* group;
    Mode mode;
    double seconds;
  };
  // An available configuration takes 2 seconds, and each further request adds one: the third
  // succeeds after 4. Without an answer, loading ends after 6.5 seconds. The unknown group "E" and
  // the missing answer both leave mode A.
  for (const Case& testCase :
       {Case{3, "C", Mode::C, 4}, {1, "B", Mode::B, 2}, {1, "E", Mode::A, 2}, {0, "C", Mode::A, 6.5}}) {
    SCOPED_TRACE(testCase.group + std::to_string(testCase.requestCount));
    UserDataManager::SetMode(Mode::A);
    int requestCount = 0;
    AnalyticsService::gameEvents.getRemoteSetting = [&](auto) {
      return ++requestCount < testCase.requestCount || testCase.requestCount == 0
                 ? std::nullopt
                 : std::optional<std::string>(testCase.group);
    };
    // A scene for each case, so that its Analytics can be destroyed before the next one starts.
    Object& scene = game.world->Root().AddChild("Scene");
    const double start = game.world->time.real;
    players.clear();
    Analytics& analytics = scene.Add<Analytics>();
    analytics.Load();
    while (!analytics.IsLoaded() && game.world->time.real < start + 7) game.world->PlayFor(0.05);
    EXPECT_NEAR(game.world->time.real - start, testCase.seconds, 0.1);
    EXPECT_EQ(UserDataManager::Mode(), testCase.mode);
    EXPECT_THAT(players, ElementsAre(NorvaneService::GetPlayerId()));
    scene.Destroy();
    game.world->PlayFor(0.1);
  }
}

TEST_F(AnalyticsServices, GetEventsAfterTheStartAndNotInDevelopmentBuilds) {
  Analytics& analytics = game.world->Root().Add<Analytics>();
  analytics.LogDesignEvent("Early");
  analytics.Load();
  EXPECT_TRUE(analytics.IsLoaded());  // no service has a configuration to wait for
  analytics.LogProgressEvent(ProgressionStatus::Start, 3, 12);
  NorvaneService::SetUserIndex("OTHER");
  NorvaneService::SetUserIndex("OTHER");
  // One call comes from Load and one from the new key. Setting the same key again sends nothing.
  EXPECT_EQ(players.size(), 2u);
  EXPECT_EQ(players.back(), NorvaneService::GetPlayerId());  // the player's secret key must not be sent

  ReplaceFile(GetDataPath("settings.json"), R"({"developmentBuild": true})");
  Settings::Get().Open(GetDataPath("settings.json"));
  analytics.LogErrorEvent("Soup is cold");
  // "Early" came before Load, and the error came in a development build, so neither was sent.
  // Events still keeps all three.
  EXPECT_THAT(sentEvents, ElementsAre("progress Start 0003 0012"));
  EXPECT_EQ(analytics.Events().size(), 3u);
}
}  // namespace

// Tests of leaderboards: without a server, with a working server, and with servers that fail.
#include <gmock/gmock.h>

#include <random>

#include "engine/base/encoding.h"
#include "net/norvane_service.h"
#include "net/rank_data_manager.h"
#include "net/servers_in_memory.h"
#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/rules/rift_result.h"
#include "tables/dungeon.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Manager = UserDataManager;

namespace {
// Week 1 of the rift begins at this moment, and week n begins (n - 1) * TimeManager::Week seconds
// later. SetWeek and the expected week numbers both rest on this.
constexpr double monday = 221270400;  // 5 January 2026

// Each test starts with a running game in week 10 and no servers, so requests are answered by the
// local leaderboards until a test creates ServersInMemory or replaces sendToServer. Tests move the
// clock with SetWeek, but the game notices a new week only through a request such as RequestWeek.
// Responses need played frames to arrive, so the helpers play a short time after they send
// something.
struct LeaderboardTest : testing::Test {
  LeaderboardTest() {
    // The two rows make the reward show which rank was used: ranks 1 to 1000 give 100 crystals,
    // ranks from 1001 on give 10.
    game.FillTable<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 60}], "DungeonData_RiftRankReward": [
      {"RankMin": 1, "RankMax": 1000, "RewardType01": "Crystal", "RewardCount01": "100"},
      {"RankMin": 1001, "RewardType01": "Crystal", "RewardCount01": "10"}]})");
    SetWeek(10);
    Start();
  }
  // Sets the clock to 1000 seconds after the start of a week. Fractions work too: 10.9 is 6.3 days
  // into week 10, so less than a day is left.
  void SetWeek(double no) {
    // The time that a running world has already played is subtracted, so that it isn't counted
    // twice. Before the first Start there is no world and nothing to subtract.
    game.now = monday + (no - 1) * TimeManager::Week + 1000 - (game.world ? game.world->time.real : 0);
  }
  // Also used after game.Kill(), to load what the killed game had saved. The manager has to be
  // added again, because it belongs to the world.
  void Start() {
    game.Start();
    game.LoadComplete();
    game.world->Root().Add<RankDataManager>();
    RequestWeek();
  }
  void RequestWeek() {
    ranks().RequestRiftGetWeekState(Rift().WeekNo);
    game.world->PlayFor(0.1);
  }
  // Plays a whole battle as far as the rift is concerned. BeginBattle comes first, because points
  // belong to the week in which their battle began.
  void WinPoints(int points) {
    Rift().BeginBattle(), Rift().AddUnsentPoint(points);
    ranks().SendRiftPoints([](RankScore) {});
    game.world->PlayFor(0.1);
  }
  void WaitForServer() {  // long enough to write the save to the disk and send a request
    for (int frame = 0; frame < 12; ++frame) {
      game.world->PlayFrame(0.02);
      // Played time doesn't make the disk faster, so each frame waits for the writes that it
      // caused. What depends on a finished write can then go on in the next frame.
      KeyValueStore::Get().FlushAndWait();
    }
  }
  // Claims the result of the last week, as the player would do it. Returns whether there was one.
  bool ClaimWeekResult() {
    // A copy, because a successful claim changes currentState, and the claim needs the numbers of
    // the week that ended.
    const RiftRankState week = ranks().currentState;
    if (week.prevWeekNo < 1) return false;
    bool isClaimed = false;
    ranks().RequestRiftCompleteRankReward(week.prevWeekNo, [&](Outcome outcome) {
      // The reward is granted only after the request was confirmed. After any other outcome the
      // result stays unclaimed, and the player can try again.
      if (outcome != Outcome::Done) return;
      RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo);
      isClaimed = true;
    });
    WaitForServer();
    return isClaimed;
  }
  static RankDataManager& ranks() { return *RankDataManager::Instance(); }
  static UserRiftData& Rift() { return Manager::UserRiftData; }
  static int GetCrystals() { return Manager::UserResourceData.GetRealCurrency(CurrencyType::Crystal).ToInt(); }
  // Counts crystals in the mails as well, so that a reward is found whichever way it was
  // delivered, and a reward that arrived both ways is counted twice.
  static int GetCrystalsWithMails() {
    int crystals = GetCrystals();
    for (const MailRewardInfoData& mail : Manager::UserMailData.LocalRewardInfoList)
      for (const MailRewardItemInfo& item : mail.RewardList)
        if (item.RewardNo == int(CurrencyType::Crystal)) crystals += item.RewardAmount;
    return crystals;
  }
  GameFixture game;
};

TEST_F(LeaderboardTest, AWeekEndsOnlyOnceEvenIfTheClockIsSetBack) {
  // A reference, so the later checks see each change of the state.
  const RiftRankState& week = ranks().currentState;
  EXPECT_EQ(week.weekNo, 10);
  EXPECT_TRUE(week.IsOpen());
  EXPECT_NEAR(week.GetRemainTime(), TimeManager::Week - 1000, 2);
  WinPoints(1500), WinPoints(500);
  EXPECT_EQ(Rift().RiftPoint, 2000);
  EXPECT_EQ(Rift().RiftRank, 1001);  // the player is alone, but too few points give a worse rank than 1
  // Without a server, the game doesn't try to upload a save after a battle.
  EXPECT_THAT(game.callbackRecorder.calls, testing::Each(testing::Not(testing::StartsWith("CheckSaveInterval"))));

  SetWeek(11);
  // Once week 10 is over, setting the clock back to 10 or even 9 must not reopen it. The state
  // stays at "week 10 to claim, week 11 next", and it is closed until the claim.
  for (const double shownWeek : {11, 10, 9}) {
    SetWeek(shownWeek), RequestWeek();
    EXPECT_EQ(week.prevWeekNo, 10) << shownWeek;
    EXPECT_EQ(week.weekNo, 11) << shownWeek;
    EXPECT_FALSE(week.IsOpen());
  }
  int code = 0;
  Rift().AddUnsentPoint(700);  // from a battle that ended in the new week
  ranks().SendRiftPoints([&](RankScore score) { code = score.code; });
  game.world->PlayFor(0.1);
  // No points can be sent between the end of a week and the claim of its result. They are dropped,
  // not kept for week 11.
  EXPECT_EQ(code, -1);
  EXPECT_EQ(Rift().UnsentPoint, 0);

  EXPECT_TRUE(ClaimWeekResult());
  EXPECT_FALSE(ClaimWeekResult());
  // 2000 points gave rank 1001, which is in the second row of the rewards: 10 crystals. The second
  // claim found no result and added nothing.
  EXPECT_EQ(GetCrystals(), 10);
  EXPECT_TRUE(week.IsOpen());
  EXPECT_EQ(Rift().WeekNo, 11);
  EXPECT_EQ(Rift().RiftPoint, 0);
  RequestWeek();
  EXPECT_EQ(week.weekNo, 11);

  SetWeek(14), RequestWeek();  // the player has won nothing since week 11
  // Weeks without points leave no result, so the game goes from week 11 to week 14 without a
  // claim.
  EXPECT_EQ(week.prevWeekNo, 0);
  EXPECT_EQ(Rift().WeekNo, 14);
  WinPoints(300);
  SetWeek(12), RequestWeek();  // the clock was wrong and ahead
  EXPECT_EQ(week.weekNo, 12);
  // The week went back from 14 to 12 while it was still running, so its points move along with it.
  EXPECT_EQ(Rift().RiftPoint, 300);
}

// The clock was eight weeks ahead. From the next day on, the rift uses the week of the calendar again, with all points
// whose reward was not claimed yet.
TEST_F(LeaderboardTest, UseTheCalendarWeekAgainAfterAWrongClock) {
  const RiftRankState& week = ranks().currentState;
  int calendarWeek = 10;
  for (const bool isClaimed : {false, true})
    for (const int weeksAhead : {8, 9}) {  // the clock is corrected in the week of the last battle, or later
      SCOPED_TRACE(testing::Message() << isClaimed << weeksAhead);
      SetWeek(calendarWeek), RequestWeek(), WinPoints(500);
      SetWeek(calendarWeek + 8), RequestWeek();
      EXPECT_EQ(week.prevWeekNo, calendarWeek);
      // With a claim, the 500 points are used up and 300 new ones are won in the week that the
      // wrong clock shows. If the claim failed, the 300 points would be missing and the score
      // below would be 600 instead of 400.
      if (isClaimed && ClaimWeekResult()) WinPoints(300);
      SetWeek(calendarWeek + weeksAhead), RequestWeek();
      SetWeek(calendarWeek), RequestWeek();
      // One day later (1/7 of a week), because the return to the calendar week happens only from
      // the next day on.
      SetWeek(calendarWeek + 1. / 7), RequestWeek();
      EXPECT_EQ(week.weekNo, calendarWeek);
      EXPECT_TRUE(week.IsOpen());
      // The end of the week must be corrected together with its number, or the week would stay
      // open for eight weeks too long.
      EXPECT_LE(week.GetRemainTime(), TimeManager::Week);
      WinPoints(100);
      SetWeek(++calendarWeek), RequestWeek();
      EXPECT_EQ(week.prevWeekNo, calendarWeek - 1);
      // Without a claim 500 + 100 = 600, with a claim 300 + 100 = 400. The points that were won
      // under the wrong clock are kept in both cases.
      EXPECT_EQ(week.prevWeekScore, isClaimed ? 400 : 600);
      EXPECT_TRUE(ClaimWeekResult());
      EXPECT_TRUE(week.IsOpen());
    }
}

// The game requests the week before the battle, and the response arrives during it.
TEST_F(LeaderboardTest, PointsBelongToTheWeekInWhichTheBattleBegan) {
  std::function<void()> sendResponse;
  // Keeps the usual handler, to put it back after the battle. Its replacement answers nothing by
  // itself: it holds back the response of the latest request until the test calls sendResponse.
  const auto defaultServer =
      std::exchange(ranks().sendToServer, [&](const auto& name, const auto& form, const auto& onResponse) {
        // The name and the form are copied, because the references end with the call, long before
        // the response is made.
        sendResponse = [=] { onResponse(ServerResponse(LocalLeaderboards::HandleRequest(name, form))); };
      });
  SetWeek(11), RequestWeek();
  Session::Current().GameStep = GameStep::InGame;
  Rift().AddUnsentPoint(83);
  sendResponse();
  game.world->PlayFor(0.1);
  Rift().AddUnsentPoint(89);
  // The response about week 11 arrived between the two additions. It must not clear the 83 points
  // or start the new week while the battle is running: 83 + 89 = 172.
  EXPECT_EQ(Rift().UnsentPoint, 172);
  Session::Current().GameStep = GameStep::OutGame;
  ranks().sendToServer = defaultServer;
  RequestWeek();  // the response tells that the week of these points is over
  EXPECT_EQ(Rift().UnsentPoint, 0);
  EXPECT_EQ(Rift().WeekNo, 11);
}

// Plays random rounds of battles, claims, new weeks and kills, and compares the loaded game with
// totals that the test keeps itself. A kill can hit before, during or after a request.
TEST_F(LeaderboardTest, LoseAndRepeatNothingIfTheProgramIsKilled) {
  // The fixed seed repeats the same rounds in each run. The modulo in roll is used because the
  // standard distributions may give other numbers with another library.
  std::mt19937 random(7);
  const auto roll = [&](int sides) { return int(random() % unsigned(sides)); };
  int expectedPoints = 0, expectedCrystals = 0;
  double week = 10;
  for (int i = 0; i < 150; ++i) {
    game.world->PlayFor(0.1);
    if (roll(6) == 0) SetWeek(++week);
    RequestWeek();
    if (const RiftRankState state = ranks().currentState; state.prevWeekNo > 0) {
      ASSERT_EQ(state.prevWeekScore, expectedPoints);
      // The state is copied, because the response may arrive after the block that declares it has
      // ended. The totals are captured by reference and live until the end of the test.
      ranks().RequestRiftCompleteRankReward(state.prevWeekNo, [&, state](Outcome outcome) {
        if (outcome != Outcome::Done) return;
        const int crystalsBefore = GetCrystals();
        RiftResult::Claim(state.prevWeekNo, state.prevWeekRank, state.prevWeekScore, state.weekNo);
        // The gain is measured, not computed from the rank. What counts here is that crystals and
        // points change together: a kill before the response changes neither, and the claim comes
        // again in a later round.
        expectedCrystals += GetCrystals() - crystalsBefore;
        expectedPoints = 0;
      });
      // Zero to two frames, so that a following kill finds the request unanswered in some rounds
      // and finished in others.
      for (int frames = roll(3); frames > 0; --frames) game.world->PlayFrame(0.02);
    } else {
      const int won = 1 + roll(900);
      Rift().BeginBattle(), Rift().AddUnsentPoint(won);
      game.world->PlayFrame(0.02);  // the last frame of the battle
      expectedPoints += won;
      ranks().SendRiftPoints([](RankScore) {});
      for (int frames = roll(3); frames > 0; --frames) game.world->PlayFrame(0.02);
    }
    if (roll(2)) {
      // Must be read before the kill, because the points may be sent as soon as the game runs
      // again.
      const int unsent = BigInteger(Rift().UnsentPoint).ToInt();
      game.Kill();
      // Points that were sent stay in the result of the old week, but unsent ones can't be added
      // to it any more and are lost.
      if (roll(6) == 0) SetWeek(++week), expectedPoints -= unsent;  // the week of these points is over
      Start();
    }
    // Only the sum is certain: sending moves points from UnsentPoint to RiftPoint, and the kill
    // may come before or after that.
    ASSERT_EQ(Rift().RiftPoint + Rift().UnsentPoint, expectedPoints) << i;
    ASSERT_EQ(GetCrystals(), expectedCrystals) << i;
  }
  // One claim gives at most 100 crystals, so this proves that the random rounds contained at least
  // two successful claims.
  EXPECT_GT(expectedCrystals, 100);
}

TEST_F(LeaderboardTest, InvalidResponsesTakeNothingAway) {
  WinPoints(2000);
  // The level is one above the number of cleared floors, so 20 floors are cleared here.
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 21);
  const std::string playerKey = NorvaneService::GetUserIndex();
  using OnResponse = RankDataManager::ResponseCallback;
  const auto respondWith = [](const std::string& text) {
    return [text](const OnResponse& onResponse) { onResponse(ServerResponse(text)); };
  };
  // Among these are no response at all, an empty one, two for one request, cut off JSON, numbers
  // too large for an integer, a list that announces two billion entries but holds part of one, and
  // a list in which the player has only 5 floors instead of 20.
  const std::function<void(const OnResponse&)> responses[] = {[](const OnResponse&) {},
                                                              [](const OnResponse& onResponse) { onResponse({}); },
                                                              [](const OnResponse& onResponse) {
                                                                onResponse(ServerResponse("1&5&40")),
                                                                    onResponse(ServerResponse("1&6&99999"));
                                                              },
                                                              respondWith(""),
                                                              respondWith("1"),
                                                              respondWith("1&"),
                                                              respondWith("1&x&y"),
                                                              respondWith("0&1&1"),
                                                              respondWith("1&1&" + std::string(100000, '9')),
                                                              respondWith("1&&{\"weekNo\": "),
                                                              respondWith("1&&{\"weekNo\": -3, \"endTime\": 1e300}"),
                                                              respondWith("1&0&2000000000&" + playerKey + "&3"),
                                                              respondWith("1&0&1&" + playerKey + "&7&5&"),
                                                              respondWith(std::string(3 << 20, '&'))};
  for (size_t i = 0; i < std::size(responses); ++i) {
    ranks().sendToServer = [&](const std::string&, const Http::Form&, const OnResponse& onResponse) {
      responses[i](onResponse);
    };
    int callCount = 0;
    const auto onScore = [&](RankScore) { ++callCount; };
    const auto onList = [&](const RankList& ranks) {
      ++callCount;
      EXPECT_LE(ranks.entries.size(), 1u);
    };
    Rift().AddUnsentPoint(100);
    ranks().SendRiftPoints(onScore);
    ranks().RequestRiftGetMyRank(onScore);
    ranks().RequestGetMyRank(RankType::infinityTower, onScore);
    // The page number differs in each round, so a page from an earlier round can't answer this
    // request.
    ranks().RequestRiftGetRankListPage(int(i), onList);
    ranks().RequestGetRankListPage(RankType::infinityTower, int(i), onList);
    ranks().RequestRiftGetWeekState(10, [&](Outcome) { ++callCount; });
    // No result of week 9 is waiting, so Done would mean that a reward is granted for nothing.
    ranks().RequestRiftCompleteRankReward(9, [&](Outcome outcome) {
      ++callCount;
      EXPECT_NE(outcome, Outcome::Done);
    });
    // Long enough for requests without a response to be given up, which must call their callbacks
    // too.
    game.world->PlayFor(25);
    // One call for each of the seven requests. A second response to the same request must not call
    // again, and a missing one must not leave the caller waiting.
    EXPECT_EQ(callCount, 7) << i;
    EXPECT_GE(Rift().RiftPoint, 2000) << i;
    EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_InfinityTower), 21) << i;
  }
  EXPECT_EQ(GetCrystals(), 0);
}

// Each response takes eight seconds, and the second request is sent while the first one waits for its response.
TEST_F(LeaderboardTest, AcceptResponsesOfSlowServers) {
  ServersInMemory servers;
  // The responses arrive after 8 and 5 + 8 = 13 seconds, and 13.1 seconds are played. If the
  // second request waited for the first one to finish, its response would come only after 16
  // seconds.
  servers.responseSeconds = 8;
  Outcome weekOutcome = Outcome::NoResponse, listOutcome = Outcome::NoResponse;
  ranks().RequestRiftGetWeekState(10, [&](Outcome outcome) { weekOutcome = outcome; });
  game.world->PlayFor(5);
  ranks().RequestRiftGetRankListPage(0, [&](const RankList& page) { listOutcome = page.outcome; });
  game.world->PlayFor(8.1);
  EXPECT_EQ(weekOutcome, Outcome::Done);
  EXPECT_EQ(listOutcome, Outcome::Done);
}

// The notification about the rank comes first, because the last one stays visible.
TEST_F(LeaderboardTest, NotifyOnTheLastDayOnceAWeek) {
  std::vector<RiftNotification> notifications;
  const Subscription subscription =
      ranks().riftNotification.Listen([&](RiftNotification notification) { notifications.push_back(notification); });
  WinPoints(500);
  // The battle may cause notifications of its own, which don't matter here.
  notifications.clear();
  // This differs from the rank that the leaderboard gives for 500 points, so the next refresh
  // finds a change.
  Rift().SetRiftRank(7);
  game.world->PlayFor(130);  // long enough for the cached rank to expire
  // Less than a day of week 10 is left. The second request must not repeat the notifications.
  SetWeek(10.9), RequestWeek(), RequestWeek();
  EXPECT_THAT(notifications, ElementsAre(RiftNotification::ChangeRank, RiftNotification::TimeLeft));
  // The last day of week 11, but the result of week 10 is still unclaimed. The claim opens week
  // 11, and only then is its remaining time announced.
  SetWeek(11.9), RequestWeek();
  notifications.clear();
  EXPECT_TRUE(ClaimWeekResult());
  EXPECT_THAT(notifications, ElementsAre(RiftNotification::TimeLeft));
}

// Some servers refuse the request for the total until a player has points. They respond in the same way if they have a
// problem.
TEST_F(LeaderboardTest, SendTheFirstPointsOnlyOnceIfTheTotalIsUnknown) {
  Manager::UserInfinityData.SetInfinityTowerRank(1201);  // from the local leaderboard
  int scoreRequests = 0;
  // A server that accepts scores with rank 12 and a total of 40, but refuses everything else with
  // "2".
  ranks().sendToServer = [&](const std::string& name, auto&&, const RankDataManager::ResponseCallback& onResponse) {
    const bool isScore = name == "riftUpdateScore" || name == "updateRankScore";
    scoreRequests += isScore;
    onResponse(ServerResponse(isScore ? "1&12&40" : "2"));
  };
  const ServersInMemory servers;  // the game must not use the local leaderboards
  for (int i = 0; i < 2; ++i) {
    Rift().AddUnsentPoint(40);
    ranks().SendRiftPoints([](const RankScore&) {});
    Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 5 + i);
    ranks().SendTowerFloors([](const RankScore& board) {
      if (board.outcome == Outcome::Done) Manager::UserInfinityData.SetInfinityTowerRank(board.rank);
    });
    WaitForServer();
    // The first round sends one score for the rift and one for the tower. The second round must
    // send neither, because the server still hasn't told a total, so the count stays at 2.
    EXPECT_EQ(scoreRequests, 2);
  }
  EXPECT_EQ(Rift().RiftPoint, 40);
  EXPECT_EQ(Rift().UnsentPoint, 40);  // these points wait until the server tells the total
}

// The player claims the result twice, the second time before the first request has failed. Each request can fail in
// another way.
TEST_F(LeaderboardTest, AWeekResultIsGrantedOnceHoweverItsClaimsFail) {
  using enum ServersInMemory::Fault;
  ServersInMemory servers;
  int week = 10;
  for (const auto firstFault : {None, RequestLost, ResponseLost, ServerError, ResponseCutOff, ResponseRepeated,
                                ResponseDelayed, RequestDelayed})
    for (const auto secondFault : {None, RequestLost, ResponseLost, ServerError, RequestDelayed}) {
      SCOPED_TRACE(testing::Message() << firstFault << " " << secondFault);
      SetWeek(week), RequestWeek(), WinPoints(500), WaitForServer();
      SetWeek(++week), RequestWeek();
      ASSERT_EQ(ranks().currentState.prevWeekNo, week - 1);
      const int crystalsBefore = GetCrystalsWithMails();
      int claims = 0;
      // Only claims fail. The first claim request gets the first fault, and all later ones get the
      // second, including those that the game repeats by itself.
      servers.getFault = [&](const std::string& name) {
        return name != "riftCompleteRankReward" ? None : claims++ == 0 ? firstFault : secondFault;
      };
      ClaimWeekResult(), ClaimWeekResult();
      // Gives the game time to give up requests whose response was lost.
      game.world->PlayFor(11);
      RequestWeek();
      // Must come before the delayed calls: a delayed request asks for its fault again when it is
      // delivered, and would otherwise be delayed once more. The function also refers to `claims`,
      // which ends with this round.
      servers.getFault = {};
      // The list is emptied before the calls, so that a call can add to it without disturbing this
      // loop, and the next round starts with none.
      for (const auto& deliver : std::exchange(servers.delayedCalls, {})) deliver();
      game.world->PlayFor(11);
      // The first pass collects a reward that all faults have prevented so far, the second one
      // must find nothing more.
      for (int i = 0; i < 2; ++i) RequestWeek(), ClaimWeekResult(), RequestWeek();
      // The player is alone on the server and has rank 1, so the reward is 100. A result of 0
      // would be a lost reward, and 200 a repeated one.
      EXPECT_EQ(GetCrystalsWithMails() - crystalsBefore, 100);
      EXPECT_TRUE(ranks().currentState.IsOpen());
      EXPECT_THAT(Rift().ClaimList, IsEmpty());
    }
}

TEST_F(LeaderboardTest, ANewServerGetsThePointsThatWereWonWithoutIt) {
  // Creates a server while the game is running, then restarts the game. The caller must keep the
  // returned object as long as the server is needed, because its destructor disconnects the game.
  // It is held by pointer, since it can't be copied and its transport refers to its address.
  const auto startToUseServer = [this](const char* lostResponse) {
    auto servers = std::make_unique<ServersInMemory>();
    servers->getFault = [lostResponse, isFirst = true](const std::string& name) mutable {
      // The name is compared first, so that other requests don't use up isFirst. An empty
      // lostResponse matches no request, and nothing is lost.
      return name == lostResponse && std::exchange(isFirst, false) ? ServersInMemory::ResponseLost
                                                                   : ServersInMemory::None;
    };
    RequestWeek(), WaitForServer();
    game.world->PlayFor(11);
    game.Kill(), Start(), WaitForServer();
    return servers;
  };
  // The player has won points without a server, and now sends them in the same week. The server accepts only a limited
  // number of points at once. The first case: three battles of level 50.
  int week = 10;
  for (const auto& [localPoints, acceptedPoints] : {std::pair(2'280'000, 2'280'000), {35'000'000, 30'000'000}})
    for (const char* lostResponse : {"", "riftGetRankState", "riftGetMyRank", "riftUpdateScore"}) {
      SCOPED_TRACE(lostResponse);
      SetWeek(++week), RequestWeek();
      WinPoints(localPoints / 2), WinPoints(localPoints / 2);
      // Ends with each round, so the next round begins with local leaderboards again.
      const auto servers = startToUseServer(lostResponse);
      EXPECT_EQ(Rift().RiftPoint, acceptedPoints);
      EXPECT_EQ(Rift().RiftRank, 1);
      game.world->PlayFor(301);
      WinPoints(300), WaitForServer();
      // The 5,000,000 points above the limit are not sent later: the new battle adds exactly 300.
      EXPECT_EQ(Rift().RiftPoint, acceptedPoints + 300);
      SetWeek(++week), RequestWeek();
      EXPECT_TRUE(ClaimWeekResult());
    }
  // The week is over before the player uses the server, which knows nothing about it.
  SetWeek(++week), RequestWeek(), WinPoints(500);
  SetWeek(++week);
  const int crystalsBefore = GetCrystalsWithMails();
  const auto servers = startToUseServer("riftGetRankState");
  RequestWeek();
  // The reward comes without a claim by the player. It is that of the local rank, 1001 or worse,
  // and thus 10; rank 1 on the new server would have given 100.
  EXPECT_EQ(GetCrystalsWithMails() - crystalsBefore, 10);
  EXPECT_EQ(Rift().WeekNo, week);
  EXPECT_EQ(Rift().RiftPoint, 0);
  EXPECT_TRUE(ranks().currentState.IsOpen());
}

// One week on a server with another player, from the first battle to the reward.
TEST_F(LeaderboardTest, CountPointsAndFloorsOnAServer) {
  ServersInMemory servers;
  const std::string otherPlayer = ToBase64(std::string(22, 'B'));
  // Goes directly to the server, so it doesn't pass through the game or getFault. User IDs in
  // requests are in Base64.
  servers.server.HandleRequest("riftUpdateScore", {{"userID", otherPlayer}, {"weekNo", "0"}, {"score", "700"}});
  RequestWeek();
  EXPECT_EQ(ranks().currentState.weekNo, 10);
  EXPECT_TRUE(ranks().currentState.IsOpen());
  WinPoints(600), WaitForServer();
  // 600 points are fewer than the 700 of the other player. The next battle makes it 800, and the
  // ranks change places.
  EXPECT_EQ(Rift().RiftRank, 2);
  game.world->PlayFor(1);
  WinPoints(200), WaitForServer();
  EXPECT_EQ(Rift().RiftPoint, 800);
  EXPECT_EQ(Rift().RiftRank, 1);
  std::vector<int> totals;
  for (const int cleared : {4, 4, 6}) {  // the first response is lost
    // Only the first update fails, because `totals` is empty until its callback has run. A failed
    // update reports a score of 0, which gives the totals 0, 4 and 6.
    servers.getFault = [&](const std::string& name) {
      return totals.empty() && name == "updateRankScore" ? ServersInMemory::ServerError : ServersInMemory::None;
    };
    Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, cleared + 1);
    ranks().SendTowerFloors([&](const RankScore& score) { totals.push_back(score.score.ToInt()); });
    game.world->PlayFor(0.1);
  }
  EXPECT_THAT(totals, ElementsAre(0, 4, 6));
  // Sets the fault, lets the game repeat a failed update, and returns what the server itself has
  // stored. The query goes directly to the server, so the fault doesn't affect it.
  const auto sendMissedFloors = [&](bool hasServerError) {  // as after each battle
    servers.getFault = [=](const std::string&) {
      return hasServerError ? ServersInMemory::ServerError : ServersInMemory::None;
    };
    ranks().SendTowerFloorsIfNeeded();
    game.world->PlayFor(0.1);
    const std::string playerKey = ToBase64(NorvaneService::GetUserIndex());
    return servers.server.HandleRequest("getMyRank", {{"userID", playerKey}, {"rankBoard", "infinityTower"}})
        .value_or("");
  };
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 8);
  servers.getFault = [](const std::string&) { return ServersInMemory::ServerError; };
  ranks().SendTowerFloors([](const RankScore&) {});
  game.world->PlayFor(0.1);
  // Seven floors are cleared, but the server still has 6. A repetition that fails must leave the
  // update due, so that the next one brings 7.
  EXPECT_THAT(sendMissedFloors(true), testing::EndsWith("&6"));
  EXPECT_THAT(sendMissedFloors(false), testing::EndsWith("&7"));
  // Stores a response with rank 1, which is out of date as soon as the other player gets more
  // points.
  ranks().SendPointsAndRefreshRiftRank();
  game.world->PlayFor(0.1);
  // Scores are added up: 700 + 300 = 1000 is more than 800, so the player falls to rank 2.
  servers.server.HandleRequest("riftUpdateScore", {{"userID", otherPlayer}, {"weekNo", "0"}, {"score", "300"}});
  int entryCount = 0;
  ranks().RequestRiftGetRankListPage(0, [&](const RankList& list) { entryCount = int(list.entries.size()); });
  game.world->PlayFor(0.1);
  EXPECT_EQ(entryCount, 2);
  ranks().SendPointsAndRefreshRiftRank();  // uses the cached response, which is older than the list
  game.world->PlayFor(0.1);
  // The list has already told rank 2, and the older response with rank 1 must not replace it.
  EXPECT_EQ(Rift().RiftRank, 2);

  SetWeek(11.1);
  RequestWeek();
  EXPECT_EQ(ranks().currentState.prevWeekNo, 10);
  EXPECT_EQ(ranks().currentState.prevWeekRank, 2);
  EXPECT_TRUE(ClaimWeekResult());
  RequestWeek();
  EXPECT_FALSE(ClaimWeekResult());
  // Rank 2 gives 100 crystals, and the second claim adds nothing.
  EXPECT_EQ(GetCrystals(), 100);
  EXPECT_EQ(Rift().WeekNo, 11);
}

// Other servers expect the fields in this order.
TEST_F(LeaderboardTest, RequestsKeepTheOrderOfTheirFields) {
  const ServersInMemory servers;
  std::vector<std::string> fields;
  // Replaces the transport that the constructor of `servers` has set, so `servers` must be created
  // first. It only records the fields and never responds.
  transport = [&](const ServerRequest& request, const auto&) {
    fields.emplace_back(request.endpoint.name);
    for (const auto& [field, value] : request.form) fields.push_back(field);
  };
  ranks().RequestRiftSendScore(10, 5, [](const RankScore&) {});
  ranks().RequestGetRankListCount(RankType::infinityTower, 5, [](const RankList&) {});
  EXPECT_THAT(fields, ElementsAre("riftUpdateScore", "userID", "weekNo", "score", "Won:",  //
                                  "getRankListCount", "userID", "rankBoard", "count"));
}

TEST_F(LeaderboardTest, ListsContainTheProfilesOfOtherPlayers) {
  const auto encodeProfile = [](const std::string& json) { return ToBase64(Gzip(json)); };
  const std::string playerKey = NorvaneService::GetUserIndex();
  Manager::SetName("Mina");
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 5);
  // Four entries, each with a key, rank, score and profile: a valid profile, an unreadable one,
  // one with a name of 5000 characters, and the player without a profile.
  const std::string list = "4&a&1&90&" + encodeProfile(R"({"name": "Juno", "level": 46})") + "&b&2&80&rubbish&c&3&70&" +
                           encodeProfile("{\"name\": \"" + std::string(5000, 'x') + "\", \"level\": 9}") + "&" +
                           playerKey + "&4&12&";
  ranks().sendToServer = [&](const std::string&, const Http::Form& form,
                             const RankDataManager::ResponseCallback& onResponse) {
    // The last field of the form is the requested page, and the response repeats it before the
    // list.
    onResponse(ServerResponse("1&" + form.back().second + "&" + list));
  };
  std::vector<std::string> names;
  ranks().RequestGetRankListPage(RankType::infinityTower, 0, [&](const RankList& ranks) {
    for (const UserRankInfo& entry : ranks.entries) names.push_back(entry.userInfo ? entry.userInfo->name : "(none)");
  });
  game.world->PlayFor(0.1);
  // An unreadable profile gives no user info, a name that is too long becomes empty, and the
  // player's own entry uses the local name. One bad entry must not spoil the others.
  EXPECT_THAT(names, ElementsAre("Juno", "(none)", "", "Mina"));
  // The player has cleared these floors on another device.
  EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_InfinityTower), 13);
  EXPECT_EQ(Manager::UserInfinityData.Rank, 4);
}
}  // namespace

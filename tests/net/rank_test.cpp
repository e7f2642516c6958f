// The ranking boards, without a server and with bad ones.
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
constexpr double monday = 221270400;  // 5 January 2026

struct Ranks : testing::Test {
  Ranks() {
    game.Fill<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 60}], "DungeonData_RiftRankReward": [
      {"RankMin": 1, "RankMax": 1000, "RewardType01": "Crystal", "RewardCount01": "100"},
      {"RankMin": 1001, "RewardType01": "Crystal", "RewardCount01": "10"}]})");
    SetWeek(10);
    Start();
  }
  void SetWeek(double no) {
    game.now = monday + (no - 1) * TimeManager::Week + 1000 - (game.world ? game.world->time.real : 0);
  }
  void Start() {
    game.Start();
    game.LoadComplete();
    game.world->Root().Add<RankDataManager>();
    AskWeek();
  }
  void AskWeek() {
    ranks().RequestRiftGetWeekState(Rift().WeekNo);
    game.world->Step(0.1);
  }
  void Fight(int points) {
    Rift().AddUnsentPoint(points);
    ranks().SendRiftPoints([](RankScore) {});
    game.world->Step(0.1);
  }
  void Play() {  // until a server has heard, which waits for the disk
    for (int frame = 0; frame < 12; ++frame) {
      game.world->Frame(0.02);
      Store::Get().FlushAndWait();
    }
  }
  // As the player does it, if there is one.
  bool TakeResult() {
    const RiftRankState week = ranks().currentState;
    if (week.prevWeekNo < 1) return false;
    bool isTaken = false;
    ranks().RequestRiftCompleteRankReward(week.prevWeekNo, [&](Outcome how) {
      if (how != Outcome::Done) return;
      RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo);
      isTaken = true;
    });
    Play();
    return isTaken;
  }
  static RankDataManager& ranks() { return *RankDataManager::Instance(); }
  static UserRiftData& Rift() { return Manager::UserRiftData; }
  static int Crystals() { return Manager::UserResourceData.GetRealCurrency(CurrencyType::Crystal).ToInt(); }
  static int Rewarded() {  // with what has come by mail
    int crystals = Crystals();
    for (const MailRewardInfoData& mail : Manager::UserMailData.LocalRewardInfoList)
      for (const MailRewardItemInfo& item : mail.RewardList)
        if (item.RewardNo == int(CurrencyType::Crystal)) crystals += item.RewardAmount;
    return crystals;
  }
  Game game;
};

TEST_F(Ranks, AWeekEndsOnceWhateverTheClockSays) {
  const RiftRankState& week = ranks().currentState;
  EXPECT_EQ(week.weekNo, 10);
  EXPECT_TRUE(week.IsOpen());
  EXPECT_NEAR(week.GetRemainTime(), TimeManager::Week - 1000, 2);
  Fight(1500), Fight(500);
  EXPECT_EQ(Rift().RiftPoint, 2000);
  EXPECT_EQ(Rift().RiftRank, 1001);  // alone, but not the first

  SetWeek(11);
  for (const double clock : {11, 10, 9}) {
    SetWeek(clock), AskWeek();
    EXPECT_EQ(week.prevWeekNo, 10) << clock;
    EXPECT_EQ(week.weekNo, 11) << clock;
    EXPECT_FALSE(week.IsOpen());
  }
  int code = 0;
  Rift().AddUnsentPoint(700);  // of a battle that lasted into the new week
  ranks().SendRiftPoints([&](RankScore score) { code = score.code; });
  game.world->Step(0.1);
  EXPECT_EQ(code, -1);
  EXPECT_EQ(Rift().UnsentPoint, 0);

  EXPECT_TRUE(TakeResult());
  EXPECT_FALSE(TakeResult());
  EXPECT_EQ(Crystals(), 10);
  EXPECT_TRUE(week.IsOpen());
  EXPECT_EQ(Rift().WeekNo, 11);
  EXPECT_EQ(Rift().RiftPoint, 0);
  AskWeek();
  EXPECT_EQ(week.weekNo, 11);

  SetWeek(14), AskWeek();  // nothing was won in between
  EXPECT_EQ(week.prevWeekNo, 0);
  EXPECT_EQ(Rift().WeekNo, 14);
  Fight(300);
  SetWeek(12), AskWeek();  // the clock had run ahead
  EXPECT_EQ(week.weekNo, 12);
  EXPECT_EQ(Rift().RiftPoint, 300);
}

// It ran eight weeks ahead. From the next day on the week is that of the calendar, with all that was won and not paid.
TEST_F(Ranks, AFarTripOfTheClockIsForgotten) {
  const RiftRankState& week = ranks().currentState;
  int now = 10;
  for (const bool isPaid : {false, true})
    for (const int trip : {8, 9}) {  // it ended in the week of the last battle, or later
      SCOPED_TRACE(testing::Message() << isPaid << trip);
      SetWeek(now), AskWeek(), Fight(500);
      SetWeek(now + 8), AskWeek();
      EXPECT_EQ(week.prevWeekNo, now);
      if (isPaid && TakeResult()) Fight(300);
      SetWeek(now + trip), AskWeek();
      SetWeek(now), AskWeek();
      SetWeek(now + 1. / 7), AskWeek();
      EXPECT_EQ(week.weekNo, now);
      EXPECT_TRUE(week.IsOpen());
      EXPECT_LE(week.GetRemainTime(), TimeManager::Week);
      Fight(100);
      SetWeek(++now), AskWeek();
      EXPECT_EQ(week.prevWeekNo, now - 1);
      EXPECT_EQ(week.prevWeekScore, isPaid ? 400 : 600);
      EXPECT_TRUE(TakeResult());
      EXPECT_TRUE(week.IsOpen());
    }
}

// He asked at home which week runs, and is told while he fights.
TEST_F(Ranks, ABattleBelongsToTheWeekInWhichItBegan) {
  std::function<void()> answer;
  const auto board = std::exchange(ranks().server, [&](const auto& question, const auto& form, const auto& answered) {
    answer = [=] { answered(ServerResponse(LocalLeaderboards::HandleRequest(question, form))); };
  });
  SetWeek(11), AskWeek();
  Session::Current().GameStep = GameStep::InGame;
  Rift().AddUnsentPoint(83);
  answer();
  game.world->Step(0.1);
  Rift().AddUnsentPoint(89);
  EXPECT_EQ(Rift().UnsentPoint, 172);
  Session::Current().GameStep = GameStep::OutGame;
  ranks().server = board;
  AskWeek();  // says that they come too late
  EXPECT_EQ(Rift().UnsentPoint, 0);
  EXPECT_EQ(Rift().WeekNo, 11);
}

TEST_F(Ranks, NothingIsLostOrPaidTwiceByAKilledProgram) {
  std::mt19937 chance(7);
  const auto roll = [&](int sides) { return int(chance() % unsigned(sides)); };
  int points = 0, crystals = 0;
  double week = 10;
  for (int i = 0; i < 150; ++i) {
    game.world->Step(0.1);
    if (roll(6) == 0) SetWeek(++week);
    AskWeek();
    if (const RiftRankState state = ranks().currentState; state.prevWeekNo > 0) {
      ASSERT_EQ(state.prevWeekScore, points);
      ranks().RequestRiftCompleteRankReward(state.prevWeekNo, [&, state](Outcome how) {
        if (how != Outcome::Done) return;
        const int before = Crystals();
        RiftResult::Claim(state.prevWeekNo, state.prevWeekRank, state.prevWeekScore, state.weekNo);
        crystals += Crystals() - before;
        points = 0;
      });
      for (int frames = roll(3); frames > 0; --frames) game.world->Frame(0.02);
    } else {
      const int won = 1 + roll(900);
      Rift().AddUnsentPoint(won);
      game.world->Frame(0.02);  // the battle's last one
      points += won;
      ranks().SendRiftPoints([](RankScore) {});
      for (int frames = roll(3); frames > 0; --frames) game.world->Frame(0.02);
    }
    if (roll(2)) {
      const int unsent = BigInteger(Rift().UnsentPoint).ToInt();
      game.Kill();
      if (roll(6) == 0) SetWeek(++week), points -= unsent;  // they come too late
      Start();
    }
    ASSERT_EQ(Rift().RiftPoint + Rift().UnsentPoint, points) << i;
    ASSERT_EQ(Crystals(), crystals) << i;
  }
  EXPECT_GT(crystals, 100);
}

TEST_F(Ranks, BadAnswersTakeNothingAway) {
  Fight(2000);
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 21);
  const std::string me = NorvaneService::GetUserIndex();
  using Answered = RankDataManager::ResponseCallback;
  const auto say = [](const std::string& text) {
    return [text](const Answered& answered) { answered(ServerResponse(text)); };
  };
  const std::function<void(const Answered&)> answers[] = {
      [](const Answered&) {},
      [](const Answered& answered) { answered({}); },
      [](const Answered& answered) { answered(ServerResponse("1&5&40")), answered(ServerResponse("1&6&99999")); },
      say(""),
      say("1"),
      say("1&"),
      say("1&x&y"),
      say("0&1&1"),
      say("1&1&" + std::string(100000, '9')),
      say("1&&{\"weekNo\": "),
      say("1&&{\"weekNo\": -3, \"endTime\": 1e300}"),
      say("1&0&2000000000&" + me + "&3"),
      say("1&0&1&" + me + "&7&5&"),
      say(std::string(3 << 20, '&'))};
  for (size_t i = 0; i < std::size(answers); ++i) {
    ranks().server = [&](const std::string&, const Http::Form&, const Answered& answered) { answers[i](answered); };
    int heard = 0;
    const auto score = [&](RankScore) { ++heard; };
    const auto list = [&](const RankList& answer) {
      ++heard;
      EXPECT_LE(answer.entries.size(), 1u);
    };
    Rift().AddUnsentPoint(100);
    ranks().SendRiftPoints(score);
    ranks().RequestRiftGetMyRank(score);
    ranks().RequestGetMyRank(RankType::infinityTower, score);
    ranks().RequestRiftGetRankListPage(int(i), list);
    ranks().RequestGetRankListPage(RankType::infinityTower, int(i), list);
    ranks().RequestRiftGetWeekState(10, [&](Outcome) { ++heard; });
    ranks().RequestRiftCompleteRankReward(9, [&](Outcome how) {
      ++heard;
      EXPECT_NE(how, Outcome::Done);
    });
    game.world->Step(25);
    EXPECT_EQ(heard, 7) << i;
    EXPECT_GE(Rift().RiftPoint, 2000) << i;
    EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_InfinityTower), 21) << i;
  }
  EXPECT_EQ(Crystals(), 0);
}

// Each answer takes eight seconds, and the second question comes while the first one is on its way.
TEST_F(Ranks, OfSlowBoardsAreHeard) {
  ServersInMemory servers;
  servers.seconds = 8;
  Outcome week = Outcome::NoResponse, list = Outcome::NoResponse;
  ranks().RequestRiftGetWeekState(10, [&](Outcome how) { week = how; });
  game.world->Step(5);
  ranks().RequestRiftGetRankListPage(0, [&](const RankList& page) { list = page.how; });
  game.world->Step(8.1);
  EXPECT_EQ(week, Outcome::Done);
  EXPECT_EQ(list, Outcome::Done);
}

// What changed since is told first: the bubble shows the latest news.
TEST_F(Ranks, TheLastDayIsToldOnceAWeekWhateverElseIsNew) {
  std::vector<RiftNotice> told;
  const Subscription heard = ranks().riftNotification.Listen([&](RiftNotice notice) { told.push_back(notice); });
  Fight(500);
  told.clear();
  Rift().SetRiftRank(7);
  game.world->Step(130);  // else the rank is that of a moment ago
  SetWeek(10.9), AskWeek(), AskWeek();
  EXPECT_THAT(told, ElementsAre(RiftNotice::ChangeRank, RiftNotice::TimeLeft));
  SetWeek(11.9), AskWeek();
  told.clear();
  EXPECT_TRUE(TakeResult());
  EXPECT_THAT(told, ElementsAre(RiftNotice::TimeLeft));
}

// They answer with another code until somebody has points, as they do when they are in trouble.
TEST_F(Ranks, BoardsThatKnowNoNewcomersGetHisFirstPointsOnce) {
  Manager::UserInfinityData.SetInfinityTowerRank(1201);  // on his own board
  int sent = 0;
  ranks().server = [&](const std::string& question, auto&&, const RankDataManager::ResponseCallback& answered) {
    const bool isScore = question == "riftUpdateScore" || question == "updateRankScore";
    sent += isScore;
    answered(ServerResponse(isScore ? "1&12&40" : "2"));
  };
  const ServersInMemory servers;  // so that the player's own boards don't count
  for (int i = 0; i < 2; ++i) {
    Rift().AddUnsentPoint(40);
    ranks().SendRiftPoints([](const RankScore&) {});
    Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 5 + i);
    ranks().SendTowerFloors([](const RankScore& board) {
      if (board.how == Outcome::Done) Manager::UserInfinityData.SetInfinityTowerRank(board.rank);
    });
    Play();
    EXPECT_EQ(sent, 2);
  }
  EXPECT_EQ(Rift().RiftPoint, 40);
  EXPECT_EQ(Rift().UnsentPoint, 40);  // wait for better times
}

// The player taps twice, the second time before the first try was given up; each goes its own way.
TEST_F(Ranks, AResultComesOnceHoweverItsClaimsFare) {
  using enum ServersInMemory::Fault;
  ServersInMemory servers;
  int week = 10;
  for (const auto first : {None, NotHeard, AnswerLost, Trouble, Cut, Twice, Late, HeardLate})
    for (const auto second : {None, NotHeard, AnswerLost, Trouble, HeardLate}) {
      SCOPED_TRACE(testing::Message() << first << " " << second);
      SetWeek(week), AskWeek(), Fight(500), Play();
      SetWeek(++week), AskWeek();
      ASSERT_EQ(ranks().currentState.prevWeekNo, week - 1);
      const int before = Rewarded();
      int claims = 0;
      servers.fault = [&](const std::string& question) {
        return question != "riftCompleteRankReward" ? None : claims++ == 0 ? first : second;
      };
      TakeResult(), TakeResult();
      game.world->Step(11);
      AskWeek();
      servers.fault = {};
      for (const auto& arrive : std::exchange(servers.late, {})) arrive();
      game.world->Step(11);
      for (int i = 0; i < 2; ++i) AskWeek(), TakeResult(), AskWeek();
      EXPECT_EQ(Rewarded() - before, 100);
      EXPECT_TRUE(ranks().currentState.IsOpen());
      EXPECT_THAT(Rift().ClaimList, IsEmpty());
    }
}

TEST_F(Ranks, WhoJoinsAServerBringsWhatHeWonAlone) {
  const auto join = [this](const char* lost) {
    auto servers = std::make_unique<ServersInMemory>();
    servers->fault = [lost, isFirst = true](const std::string& question) mutable {
      return question == lost && std::exchange(isFirst, false) ? ServersInMemory::AnswerLost : ServersInMemory::None;
    };
    AskWeek(), Play();
    game.world->Step(11);
    game.Kill(), Start(), Play();
    return servers;
  };
  // The week goes on there, with no more than a server takes at once.
  int week = 10;
  for (const auto& [alone, counted] : {std::pair(5000, 5000), {700'000, 600'000}})
    for (const char* lost : {"", "riftGetRankState", "riftGetMyRank", "riftUpdateScore"}) {
      SCOPED_TRACE(lost);
      SetWeek(++week), AskWeek();
      Fight(alone / 2), Fight(alone / 2);
      const auto servers = join(lost);
      EXPECT_EQ(Rift().RiftPoint, counted);
      EXPECT_EQ(Rift().RiftRank, 1);
      game.world->Step(301);
      Fight(300), Play();
      EXPECT_EQ(Rift().RiftPoint, counted + 300);
      SetWeek(++week), AskWeek();
      EXPECT_TRUE(TakeResult());
    }
  // It is over, and no server knows of it.
  SetWeek(++week), AskWeek(), Fight(500);
  SetWeek(++week);
  const int before = Rewarded();
  const auto servers = join("riftGetRankState");
  AskWeek();
  EXPECT_EQ(Rewarded() - before, 10);
  EXPECT_EQ(Rift().WeekNo, week);
  EXPECT_EQ(Rift().RiftPoint, 0);
  EXPECT_TRUE(ranks().currentState.IsOpen());
}

// A week on a server that others share, from its first battle to its reward.
TEST_F(Ranks, CountOnServers) {
  ServersInMemory servers;
  const std::string other = ToBase64(std::string(22, 'B'));
  servers.server.HandleRequest("riftUpdateScore", {{"userID", other}, {"weekNo", "0"}, {"score", "700"}});
  AskWeek();
  EXPECT_EQ(ranks().currentState.weekNo, 10);
  EXPECT_TRUE(ranks().currentState.IsOpen());
  Fight(600), Play();
  EXPECT_EQ(Rift().RiftRank, 2);
  game.world->Step(1);
  Fight(200), Play();
  EXPECT_EQ(Rift().RiftPoint, 800);
  EXPECT_EQ(Rift().RiftRank, 1);
  std::vector<int> told;
  for (const int cleared : {4, 4, 6}) {  // the first answer is lost
    servers.fault = [&](const std::string& question) {
      return told.empty() && question == "updateRankScore" ? ServersInMemory::Trouble : ServersInMemory::None;
    };
    Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, cleared + 1);
    ranks().SendTowerFloors([&](const RankScore& score) { told.push_back(score.score.ToInt()); });
    game.world->Step(0.1);
  }
  EXPECT_THAT(told, ElementsAre(0, 4, 6));
  const auto missed = [&](bool isSilent) {  // as he comes home
    servers.fault = [=](const std::string&) { return isSilent ? ServersInMemory::Trouble : ServersInMemory::None; };
    ranks().SendMissedFloors();
    game.world->Step(0.1);
    const std::string me = ToBase64(NorvaneService::GetUserIndex());
    return servers.server.HandleRequest("getMyRank", {{"userID", me}, {"rankBoard", "infinityTower"}}).value_or("");
  };
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 8);
  servers.fault = [](const std::string&) { return ServersInMemory::Trouble; };
  ranks().SendTowerFloors([](const RankScore&) {});
  game.world->Step(0.1);
  EXPECT_THAT(missed(true), testing::EndsWith("&6"));
  EXPECT_THAT(missed(false), testing::EndsWith("&7"));
  ranks().RefreshRiftRank();
  game.world->Step(0.1);
  servers.server.HandleRequest("riftUpdateScore", {{"userID", other}, {"weekNo", "0"}, {"score", "300"}});
  int places = 0;
  ranks().RequestRiftGetRankListPage(0, [&](const RankList& list) { places = int(list.entries.size()); });
  game.world->Step(0.1);
  EXPECT_EQ(places, 2);
  ranks().RefreshRiftRank();  // knows only what was said before
  game.world->Step(0.1);
  EXPECT_EQ(Rift().RiftRank, 2);

  SetWeek(11.1);
  AskWeek();
  EXPECT_EQ(ranks().currentState.prevWeekNo, 10);
  EXPECT_EQ(ranks().currentState.prevWeekRank, 2);
  EXPECT_TRUE(TakeResult());
  AskWeek();
  EXPECT_FALSE(TakeResult());
  EXPECT_EQ(Crystals(), 100);
  EXPECT_EQ(Rift().WeekNo, 11);
}

// Other servers want the fields in this order.
TEST_F(Ranks, QuestionsLeaveAsTheyAreAsked) {
  const ServersInMemory servers;
  std::vector<std::string> fields;
  transport = [&](const ServerRequest& letter, const auto&) {
    fields.emplace_back(letter.question.name);
    for (const auto& [field, value] : letter.form) fields.push_back(field);
  };
  ranks().RequestRiftSendScore(10, 5, [](const RankScore&) {});
  ranks().RequestGetRankListCount(RankType::infinityTower, 5, [](const RankList&) {});
  EXPECT_THAT(fields, ElementsAre("riftUpdateScore", "userID", "weekNo", "score", "Won:",  //
                                  "getRankListCount", "userID", "rankBoard", "count"));
}

TEST_F(Ranks, OthersComeWithTheirProfiles) {
  const auto blob = [](const std::string& json) { return ToBase64(Gzip(json)); };
  const std::string me = NorvaneService::GetUserIndex();
  Manager::SetName("Mina");
  Manager::SetDungeonLv(StageType::Dungeon_InfinityTower, 5);
  const std::string list = "4&a&1&90&" + blob(R"({"name": "Juno", "level": 46})") + "&b&2&80&rubbish&c&3&70&" +
                           blob("{\"name\": \"" + std::string(5000, 'x') + "\", \"level\": 9}") + "&" + me + "&4&12&";
  ranks().server = [&](const std::string&, const Http::Form& form, const RankDataManager::ResponseCallback& answered) {
    answered(ServerResponse("1&" + form.back().second + "&" + list));
  };
  std::vector<std::string> names;
  ranks().RequestGetRankListPage(RankType::infinityTower, 0, [&](const RankList& answer) {
    for (const UserRankInfo& entry : answer.entries) names.push_back(entry.userInfo ? entry.userInfo->name : "(none)");
  });
  game.world->Step(0.1);
  EXPECT_THAT(names, ElementsAre("Juno", "(none)", "", "Mina"));
  EXPECT_EQ(Manager::GetDungeonLv(StageType::Dungeon_InfinityTower), 13);  // cleared on another device
  EXPECT_EQ(Manager::UserInfinityData.Rank, 4);
}
}  // namespace

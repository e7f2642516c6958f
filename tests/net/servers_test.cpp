// Questions to the game's servers, whatever happens to them on the way, and what the first one of a start brings.
#include "net/servers.h"

#include <gmock/gmock.h>

#include <set>

#include "engine/base/encoding.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/servers_in_memory.h"
#include "playerdata/game.h"
#include "tools/server/door.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
using Fault = ServersInMemory::Fault;

struct Servers : testing::Test, Game {
  Servers() { Begin(); }

  void Begin() {  // the program starts
    Start();
    world->Root().Add<NorvaneServiceInfo>();
    service = &world->Root().Add<NorvaneService>();
  }

  void Check() {
    service->RequestInitGameInfo(
        false,
        [this](const NorvaneInitCheckInfo* info) {
          ++checks;
          checked = info ? std::optional(*info) : std::nullopt;
        },
        0);
  }
  // What the game makes of a start check that is answered like this.
  std::optional<NorvaneInitCheckInfo> CheckWith(const std::string& text) {
    checks = 0;
    transport = [text](const ServerRequest&, auto answered) { answered({.text = text}); };
    Check();
    world->Step(0.2);
    EXPECT_EQ(checks, 1) << text;
    return checked;
  }
  int CountCalls(const std::string& call) const { return int(std::ranges::count(hooks.calls, call)); }

  ServersInMemory servers;
  NorvaneService* service = nullptr;
  std::optional<NorvaneInitCheckInfo> checked;
  int checks = 0;
};

TEST(Reply, ReadsFieldsUntilOneIsMissing) {
  ServerResponse reply("1&&x&37&99999999999.5&");
  EXPECT_TRUE(reply.IsGood());
  EXPECT_EQ(reply.Text(), "");
  EXPECT_EQ(reply.Text(), "x");
  EXPECT_EQ(reply.Int(), 37);
  EXPECT_EQ(reply.Time().milliseconds, 99999999999);
  EXPECT_EQ(reply.Time(), DateTime());
  EXPECT_TRUE(reply.IsWhole());
  EXPECT_EQ(reply.Text(), "");
  EXPECT_FALSE(reply.IsWhole());

  const struct {
    std::string text;
    int code;
    bool isWhole;
  } cases[] = {{"1", 1, true},
               {"-1", -1, true},
               {"", 0, false},
               {"&1", 0, false},
               {"<html>", 0, false},
               {std::string(61, '1'), 0, false},
               {"1&" + std::string(11 << 20, '9'), 0, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(ServerResponse(c.text).Code(), c.code) << c.text.substr(0, 70);
    EXPECT_EQ(ServerResponse(c.text).IsWhole(), c.isWhole) << c.text.substr(0, 70);
  }
}

TEST_F(Servers, AnswerOnceInALaterFrameWhateverHappens) {
  for (int kind = 0; kind < Fault::faultCount; ++kind) {
    SCOPED_TRACE(kind);
    servers.fault = [kind](const auto&) { return Fault(kind); };
    int answers = 0;
    bool isGood = false;
    SendRequest("getMyRank", {{"userID", NorvaneService::GetEncodedUserKey()}, {"rankBoard", "infinityTower"}},
                [&](ServerResponse reply) {
                  ++answers;
                  reply.Int(), reply.Int();
                  isGood = reply.IsGood();
                });
    EXPECT_EQ(answers, 0);
    world->Step(9.9);
    const bool isSilent =
        kind == Fault::NotHeard || kind == Fault::AnswerLost || kind == Fault::Late || kind == Fault::HeardLate;
    EXPECT_EQ(answers, !isSilent);
    world->Step(0.2);
    for (const auto& arrive : std::exchange(servers.late, {})) arrive();
    world->Step(20);
    EXPECT_EQ(answers, 1);
    if (kind == Fault::Damaged) continue;  // another digit can't be seen in it
    EXPECT_EQ(isGood, kind == Fault::None || kind == Fault::Twice);
  }
}

TEST_F(Servers, DontAnswerAfterTheEndOfTheWorld) {
  servers.fault = [](const auto&) { return Fault::Late; };
  int answers = 0;
  SendRequest("sendLog", {}, [&](ServerResponse) { ++answers; });
  Stop();
  for (const auto& arrive : servers.late) arrive();
  Begin();
  world->Step(20);
  EXPECT_EQ(answers, 0);
}

TEST_F(Servers, AreAskedOnlyWhereSettingsSaySo) {
  const struct {
    const char* address;
    const char* asked;
  } cases[] = {{"https://game.example/", "https://game.example/sendLog"},
               {"https://game.example/a", "https://game.example/a/sendLog"},
               {"http://127.0.0.1:80/", "http://127.0.0.1:80/sendLog"},
               {"http://game.example/", ""},
               {"http://127.0.0.1.game.example/", ""},
               {"http://127.0.0.1@game.example/", ""},
               {"", ""}};
  for (const auto& c : cases) {
    WriteFile(DataFolder("other.json"), "{\"address\": \"" + std::string(c.address) + "\"}");
    Settings::Get().Open(DataFolder("other.json"));
    std::string asked;
    transport = [&](const ServerRequest& letter, const auto&) { asked = letter.address; };
    SendRequest("sendLog", {});
    EXPECT_EQ(asked, c.asked) << c.address;
    EXPECT_EQ(HasServer(Server::Game), *c.asked != 0);
    EXPECT_FALSE(HasServer(Server::Save));
  }
  for (const std::string& report : reports) EXPECT_THAT(report, testing::Not(HasSubstr("example")));
}

// Else a new question would be missed only when the game asks it.
TEST_F(Servers, KnowAllThatTheGameMayAsk) {
#define NAME(question) #question,
  const std::set<std::string_view> known{SERVER_QUESTIONS(NAME)};
#undef NAME
  for (const Endpoint& question : Endpoints()) {
    EXPECT_TRUE(known.contains(question.name)) << question.name;
    const bool isOfBoards = question.server == Server::Rift || question.server == Server::Board;
    // Whoever plays alone answers himself, and needn't be told who he is.
    if (isOfBoards && question.name != "updateuserinfo") localLeaderboards(question.name, {});
  }
  EXPECT_EQ(known.size(), Endpoints().size());
  EXPECT_THAT(reports, IsEmpty());
}

// Nobody signs in then, and who wonders why finds the reason in the log.
TEST_F(Servers, AreAnnouncedWithWhatTheirSettingsLack) {
  const struct {
    const char* settings;
    std::vector<const char*> warnings;
  } cases[] = {{R"({"developmentBuild": true})", {}},
               {R"({"adress": "https://secret.example"})", {"nobody reads \"adress\""}},
               {R"({"supportMail": "secret", "supportMail": "secret"})", {"\"supportMail\" stands twice"}},
               {R"({"testMode": true, "encryptKey": "secret"})", {"\"encryptKey\"", "\"saveServerKey\""}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    WriteFile(DataFolder("settings.json"), c.settings);
    reports.clear();
    GameSettings::Open();
    ASSERT_EQ(reports.size(), c.warnings.size());
    for (size_t i = 0; i < reports.size(); ++i) {
      EXPECT_THAT(reports[i], HasSubstr(c.warnings[i]));
      EXPECT_THAT(reports[i], testing::Not(HasSubstr("secret")));
    }
  }
}

TEST_F(Servers, AreReachedThroughTheWeb) {
  const HttpServer door(servers.server, 0);
  transport = {};
  WriteFile(DataFolder("other.json"),
            "{\"addressData\": \"" + door.Address() + "\", \"serverAddress\": \"" + door.Address() + "\"}");
  Settings::Get().Open(DataFolder("other.json"));
  const std::string save("a\0b&\r\n\xff", 7), key = NorvaneService::GetEncodedUserKey();
  std::string loaded;
  const Http::Form form{{"userKey", key},
                        {"saveOption", "0"},
                        {"fileLength", std::to_string(save.size())},
                        {"crc", std::to_string(Crc16(save))}};
  const auto load = [&](ServerResponse reply) {
    EXPECT_TRUE(reply.IsGood());
    SendRequest("loadUserData", {{"userKey", key}}, [&](ServerResponse reply) { loaded = reply.Text(); });
  };
  SendRequest("saveUserData", form, load, HttpFile{"saveFile2", key, save});
  for (int i = 0; i < 100'000 && loaded.empty(); ++i) world->Frame(0.0001);
  EXPECT_EQ(FromBase64(loaded), save);

  servers.server.database.Run("UPDATE players SET changed = 2");
  int code = -1;  // the header also goes with a file, and tells that it comes late
  Http::Form late = form;
  late.emplace_back("Turn:", "1");
  SendRequest(
      "saveUserData", late, [&](ServerResponse reply) { code = reply.Code(); }, HttpFile{"saveFile2", key, save});
  for (int i = 0; i < 100'000 && code < 0; ++i) world->Frame(0.0001);
  EXPECT_EQ(code, 0);

  servers.server.clock = [now = 1.8e9]() mutable { return now += 10; };
  std::string scores;  // the header tells the server what it has counted before
  for (const char* won : {"0 7 40", "0 7 40", "0 7 45 8 5"}) {
    const size_t before = scores.size();
    SendRequest("riftUpdateScore", {{"userID", key}, {"weekNo", "0"}, {"score", "40"}, {"Won:", won}},
                [&](ServerResponse reply) { reply.Int(), scores += reply.Text() + " "; });
    for (int i = 0; i < 100'000 && scores.size() == before; ++i) world->Frame(0.0001);
  }
  EXPECT_EQ(scores, "40 40 50 ");
}

// ---- the start check ----

TEST_F(Servers, StartCheckBringsWhatTheServerKnows) {
  const std::string me = NorvaneService::GetUserIndex();
  servers.server.clock = [] { return 1'800'000'000.0; };
  servers.server.database.Run(
      "INSERT INTO mails (id, title, items, until) VALUES (1, 'You & me', '1 2 100, 2 10001 3', 1900000000);"
      "INSERT INTO mails (id, player, items, gift, until) VALUES (2, '" +
      me +
      "', '1 2 5', 1, 1900000000);"
      "INSERT INTO mails (player, until) VALUES ('somebody else', 1900000000);"
      "INSERT INTO mails (title, until) VALUES ('too old', 1700000000);"
      "INSERT INTO orders (id, player, itemNo, amount) VALUES (1, '" +
      me +
      "', 2, 7);"
      "INSERT INTO switches VALUES ('BigQLog', 30), ('SaveData', 0), ('Unknown', 1);"
      "INSERT INTO versions VALUES ('" +
      std::string(appVersion) + "', 2)");
  Check();
  world->Step(0.1);
  ASSERT_TRUE(checked);
  EXPECT_EQ(checked->needUpdate, 2);
  EXPECT_TRUE(TimeManager::Instance()->EnableServerTime());
  NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  NorvaneServiceInfo::Mails mails = news.arrivedMails.value();
  ASSERT_EQ(mails[MailRewardType::Common].size(), 1);
  const MailRewardInfoData mail = mails[MailRewardType::Common][1];
  EXPECT_EQ(mail.Title, "You ＆ me");
  EXPECT_EQ(mail.EndTime.milliseconds, 1'900'000'000'000);
  ASSERT_EQ(mail.RewardList.size(), 2);
  EXPECT_EQ(mail.RewardList[1].RewardNo, 10001);
  EXPECT_EQ(news.DirectRewardDictionary[2].RewardAmount, 5);
  EXPECT_EQ(news.RemoveDataDictionary[1].Amount, 7);
  EXPECT_EQ(news.UseBigQueryLog, 30);
  EXPECT_FALSE(news.GameDataSaveServer);
  EXPECT_TRUE(news.GameDataSaveAuto);
  EXPECT_THAT(reports, IsEmpty());
}

TEST_F(Servers, StartCheckIsWholeOrNothing) {
  const std::string time = "1800000000000";
  const std::string whole = "1&0&KR&" + time + "&1&SaveData&abc&2&0&7&A&B&&1&1&2&100&0&7&C&D&&0&0&1&OTHER&0";
  for (size_t length = 0; length < whole.size() - 1; ++length) CheckWith(whole.substr(0, length));
  NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  EXPECT_FALSE(news.arrivedMails);
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "");
  EXPECT_EQ(CheckWith("2")->userState, 2);
  EXPECT_EQ(CheckWith(whole)->country, "KR");
  EXPECT_EQ(news.arrivedMails.value()[MailRewardType::Common][7].Title, "A");  // the first stays
  EXPECT_EQ(news.changeUserID, "OTHER");
  EXPECT_TRUE(news.GameDataSaveServer);
}

TEST_F(Servers, DamagedStartChecksDoNoHarm) {
  const std::string whole = "1&0&KR&1800000000000&1&SaveData&1&1&0&7&A&B&&2&1&2&100&1&2&100&1&4&1&2&9&0&1&5&1&2&5";
  for (int i = 0; i < 20'000; ++i) {
    std::string text = whole;
    for (int bytes = world->random.Int(1, 4); bytes > 0; --bytes)
      text[size_t(world->random.Int(0, int(text.size())))] = "&0123456789-x\0\xff"[world->random.Int(0, 15)];
    checks = 0;
    transport = [&](const ServerRequest&, auto answered) { answered({.text = text}); };
    Check();
    for (int frame = 0; frame < 6; ++frame) world->Frame(0.1);
    ASSERT_EQ(checks, 1) << text;
  }
}

TEST_F(Servers, SilentOnesAreAskedFourTimes) {
  servers.fault = [](const auto&) { return Fault::Late; };
  Check();
  std::vector<size_t> asked;
  for (int second = 0; second < 25; second += 5) {
    asked.push_back(servers.asked.size());
    EXPECT_EQ(checks, 0);
    world->Step(5.05);
  }
  EXPECT_THAT(asked, ElementsAre(1, 1, 2, 3, 4));
  EXPECT_EQ(checks, 1);
  EXPECT_FALSE(checked);
  EXPECT_EQ(CountCalls("LogDesignEvent(InitCheckTimeout, 0.0)"), 4);
  for (const auto& arrive : servers.late) arrive();
  world->Step(20);
  EXPECT_EQ(checks, 1);
}

TEST_F(Servers, ThatAreMissingCostNoTime) {
  servers.fault = [](const auto&) { return Fault::Trouble; };
  Check();
  world->Step(0.2);
  EXPECT_EQ(checks, 1);
  EXPECT_EQ(CountCalls("LogDesignEvent(InitCheckError, 0.0)"), 4);
  servers.asked.clear();
  Settings::Get().Open("");  // none at all
  Check();
  EXPECT_EQ(checks, 1);
  world->Step(0.1);
  EXPECT_EQ(checks, 2);
  EXPECT_THAT(servers.asked, IsEmpty());
}

// ---- the player ----

TEST_F(Servers, KnowThePlayerByAKeyThatStays) {
  const std::string key = NorvaneService::GetUserIndex();
  EXPECT_EQ(key.size(), 22);
  service->SetCountryInfo("KR");
  service->SetCountryInfo("US");
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "US");
  NorvaneService::SetUserIndex("");
  Stop();
  Begin();
  EXPECT_EQ(NorvaneService::GetUserIndex(), key);
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "KR");
  NorvaneService::ClearUserIndex();
  EXPECT_NE(NorvaneService::GetUserIndex(), key);
  EXPECT_NE(NorvaneService::GetEncryptedAccountId("one"), NorvaneService::GetEncryptedAccountId("other"));
  Settings::Get().Open("");
  EXPECT_FALSE(NorvaneService::GetEncryptedAccountId("one"));  // there is no key to hide it with
}
}  // namespace

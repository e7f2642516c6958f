// Tests of requests to the game's servers, also if they fail in any way, and of the start check.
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
#include "tools/server/http_server.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
using Fault = ServersInMemory::Fault;

// Starts a whole game whose requests go through the global `transport` to servers in the same
// process. Tests make these servers fail with `getFault`, or replace `transport` to answer with a
// text of their own.
struct ServersTest : testing::Test, GameFixture {
  ServersTest() { StartServices(); }

  // Each start makes a new world, so the services must be added again and `service` must point to
  // the new one. A test that has called Stop has to call this, not only Start.
  void StartServices() {  // after each start of the program
    Start();
    world->Root().Add<NorvaneServiceInfo>();
    service = &world->Root().Add<NorvaneService>();
  }

  // Counts the calls and copies the result, so tests can check it after the callback has returned.
  // A null pointer, which means a failed check, becomes an empty optional.
  void SendStartCheck() {
    service->RequestInitGameInfo(
        false,
        [this](const NorvaneInitCheckInfo* info) {
          ++checkCount;
          checkResult = info ? std::optional(*info) : std::nullopt;
        },
        0);
  }
  // Sends a start check to which the server responds with this text. Returns the result that the game gets.
  std::optional<NorvaneInitCheckInfo> GetCheckResult(const std::string& text) {
    checkCount = 0;
    // The lambda holds its own copy of the text, because it stays the transport after this method
    // has returned. It answers during the request itself.
    transport = [text](const ServerRequest&, auto onResponse) { onResponse({.text = text}); };
    SendStartCheck();
    world->PlayFor(0.2);
    EXPECT_EQ(checkCount, 1) << text;
    return checkResult;
  }
  int CountCallbackCalls(const std::string& call) const {
    return int(std::ranges::count(callbackRecorder.calls, call));
  }

  ServersInMemory servers;
  NorvaneService* service = nullptr;
  std::optional<NorvaneInitCheckInfo> checkResult;
  int checkCount = 0;
};

TEST(ServerResponseTest, IsInvalidIfAFieldIsMissingOrWrong) {
  // The ampersands separate six fields: the code 1, an empty text, x, 37, a time, and an empty
  // field after the last ampersand.
  ServerResponse response("1&&x&37&99999999999.5&");
  EXPECT_TRUE(response.IsSuccess());
  EXPECT_EQ(response.ReadText(), "");
  EXPECT_EQ(response.ReadText(), "x");
  EXPECT_EQ(response.ReadInt(), 37);
  // The fraction .5 is cut off. The number is too large for 32 bits.
  EXPECT_EQ(response.ReadTime().milliseconds, 99999999999);
  // The sixth field exists but is empty, so it gives a default time and the response stays valid.
  EXPECT_EQ(response.ReadTime(), DateTime());
  EXPECT_TRUE(response.IsValid());
  // This seventh read goes past the end. It still returns an empty text, but from now on the
  // response is invalid.
  EXPECT_EQ(response.ReadText(), "");
  EXPECT_FALSE(response.IsValid());

  // An unreadable code becomes 0, while -1 is a valid code. The last two cases are a code of 61
  // digits and a text of more than 11 MiB (11 << 20 = 11,534,336 digits), and both must be
  // refused.
  const struct {
    std::string text;
    int code;
    bool isValid;
  } cases[] = {{"1", 1, true},
               {"-1", -1, true},
               {"", 0, false},
               {"&1", 0, false},
               {"<html>", 0, false},
               {std::string(61, '1'), 0, false},
               {"1&" + std::string(11 << 20, '9'), 0, false}};
  for (const auto& c : cases) {
    // Only 70 characters are printed, or a failure of the last case would fill the log with
    // millions of digits.
    EXPECT_EQ(ServerResponse(c.text).GetCode(), c.code) << c.text.substr(0, 70);
    EXPECT_EQ(ServerResponse(c.text).IsValid(), c.isValid) << c.text.substr(0, 70);
  }
}

TEST_F(ServersTest, CallTheCallbackOnceInALaterFrameWhateverFails) {
  for (int kind = 0; kind < Fault::faultCount; ++kind) {
    SCOPED_TRACE(kind);
    servers.getFault = [kind](const auto&) { return Fault(kind); };
    int callCount = 0;
    bool isGood = false;
    SendRequest("getMyRank", {{"userID", NorvaneService::GetEncodedUserKey()}, {"rankBoard", "infinityTower"}},
                [&](ServerResponse response) {
                  ++callCount;
                  // Reading both numbers matters: a response that was cut off is only noticed when
                  // a field is missing, and IsSuccess is asked after that.
                  response.ReadInt(), response.ReadInt();
                  isGood = response.IsSuccess();
                });
    // Callers can rely on this order: the callback never runs inside SendRequest here, not even if
    // the response is there at once.
    EXPECT_EQ(callCount, 0);
    // The timeout must lie between 9.9 and 9.9 + 0.2 = 10.1 seconds. If it came later, the delayed
    // response delivered below would still be accepted, and `isGood` would be true for
    // ResponseDelayed.
    world->PlayFor(9.9);
    const bool hasNoResponse = kind == Fault::RequestLost || kind == Fault::ResponseLost ||
                               kind == Fault::ResponseDelayed || kind == Fault::RequestDelayed;
    EXPECT_EQ(callCount, !hasNoResponse);
    world->PlayFor(0.2);
    // The exchange empties the list, so no call of this round is delivered in the next one, when
    // the variables captured by its callback no longer exist.
    for (const auto& deliver : std::exchange(servers.delayedCalls, {})) deliver();
    world->PlayFor(20);
    EXPECT_EQ(callCount, 1);
    if (kind == Fault::ResponseDamaged) continue;  // the game can't notice that a digit has changed
    EXPECT_EQ(isGood, kind == Fault::None || kind == Fault::ResponseRepeated);
  }
}

TEST_F(ServersTest, DontCallTheCallbackAfterTheEndOfTheWorld) {
  servers.getFault = [](const auto&) { return Fault::ResponseDelayed; };
  int callCount = 0;
  SendRequest("sendLog", {}, [&](ServerResponse) { ++callCount; });
  // The request is still waiting when its world ends. Its response is then delivered twice over to
  // the wrong time: first no world exists, and later a new one that never sent the request.
  Stop();
  for (const auto& deliver : servers.delayedCalls) deliver();
  StartServices();
  // 20 seconds are longer than the timeout of a request, so a timeout left over from the old world
  // would show up too.
  world->PlayFor(20);
  EXPECT_EQ(callCount, 0);
}

TEST_F(ServersTest, GetRequestsOnlyAtTheAddressesOfTheSettings) {
  const struct {
    const char* address;
    const char* expectedUrl;
  } cases[] = {{"https://game.example/", "https://game.example/sendLog"},
               {"https://game.example/a", "https://game.example/a/sendLog"},
               {"http://127.0.0.1:80/", "http://127.0.0.1:80/sendLog"},
               {"http://game.example/", ""},
               {"http://127.0.0.1.game.example/", ""},
               {"http://127.0.0.1@game.example/", ""},
               {"", ""}};
  for (const auto& c : cases) {
    WriteFile(GetDataPath("other.json"), "{\"address\": \"" + std::string(c.address) + "\"}");
    Settings::Get().Open(GetDataPath("other.json"));
    std::string usedUrl;
    // Only notes the address and never answers. If the game sends nothing, `usedUrl` stays empty.
    transport = [&](const ServerRequest& request, const auto&) { usedUrl = request.address; };
    SendRequest("sendLog", {});
    EXPECT_EQ(usedUrl, c.expectedUrl) << c.address;
    EXPECT_EQ(HasServer(Server::Game), *c.expectedUrl != 0);
    // The file sets only "address", which must not be used for the saves as well.
    EXPECT_FALSE(HasServer(Server::Save));
  }
  // A refused address may be reported, but the report must not contain it.
  for (const std::string& report : reports) EXPECT_THAT(report, testing::Not(HasSubstr("example")));
}

// Finds endpoints that were added to the game but not to the servers, or not to the local leaderboards.
TEST_F(ServersTest, HandleAllEndpointsOfTheGame) {
// SERVER_ENDPOINTS applies this macro to each endpoint of the servers, which turns their list into
// a set of names.
#define NAME(name) #name,
  const std::set<std::string_view> serverEndpoints{SERVER_ENDPOINTS(NAME)};
#undef NAME
  for (const Endpoint& endpoint : Endpoints()) {
    EXPECT_TRUE(serverEndpoints.contains(endpoint.name)) << endpoint.name;
    const bool isOfLeaderboards = endpoint.server == Server::Rift || endpoint.server == Server::TowerLeaderboard;
    // Without a server, the game sends no profile.
    if (isOfLeaderboards && endpoint.name != "updateuserinfo") localLeaderboardServer(endpoint.name, {});
  }
  // The loop has found each name of the game in the set. With equal sizes, the servers have no
  // further endpoint that the game lacks.
  EXPECT_EQ(serverEndpoints.size(), Endpoints().size());
  EXPECT_THAT(reports, IsEmpty());
}

// Players can't sign in if these settings are missing, so the log must tell the reason.
TEST_F(ServersTest, WarnOfMissingAndUnknownSettings) {
  // The warnings are expected in this order. The values contain the word "secret" so that the loop
  // below can prove that a warning names the setting but never its value.
  const struct {
    const char* settings;
    std::vector<const char*> warnings;
  } cases[] = {{R"({"developmentBuild": true})", {}},
               {R"({"adress": "https://secret.example"})", {"there is no setting \"adress\""}},
               {R"({"supportMail": "secret", "supportMail": "secret"})", {"\"supportMail\" occurs twice"}},
               {R"({"testMode": true, "encryptKey": "secret"})", {"\"encryptKey\"", "\"saveServerKey\""}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    WriteFile(GetDataPath("settings.json"), c.settings);
    reports.clear();
    GameSettings::OpenSettingsFile();
    // Must stop the test if it fails, because the loop uses the index of a report for the warnings
    // too.
    ASSERT_EQ(reports.size(), c.warnings.size());
    for (size_t i = 0; i < reports.size(); ++i) {
      EXPECT_THAT(reports[i], HasSubstr(c.warnings[i]));
      EXPECT_THAT(reports[i], testing::Not(HasSubstr("secret")));
    }
  }
}

TEST_F(ServersTest, GetRequestsByHttp) {
  const HttpServer httpServer(servers.server, 0);
  // Without a transport, requests take the real way over HTTP.
  transport = {};
  WriteFile(GetDataPath("other.json"),
            "{\"addressData\": \"" + httpServer.Address() + "\", \"serverAddress\": \"" + httpServer.Address() + "\"}");
  Settings::Get().Open(GetDataPath("other.json"));
  // The length 7 is needed because the text would otherwise end at its zero byte, after "a". The
  // other bytes could be mistaken for a separator, a line end or invalid text.
  const std::string save("a\0b&\r\n\xff", 7), key = NorvaneService::GetEncodedUserKey();
  std::string loaded;
  const Http::Form form{{"userKey", key},
                        {"saveOption", "0"},
                        {"fileLength", std::to_string(save.size())},
                        {"crc", std::to_string(Crc16(save))}};
  // The save is requested only in the callback of the upload, when the server has certainly stored
  // it.
  const auto loadSave = [&](ServerResponse response) {
    EXPECT_TRUE(response.IsSuccess());
    SendRequest("loadUserData", {{"userKey", key}}, [&](ServerResponse response) { loaded = response.ReadText(); });
  };
  SendRequest("saveUserData", form, loadSave, HttpFile{"saveFile2", key, save});
  // The response arrives in real time, so the number of frames is unknown. 100,000 frames of
  // 0.0001 seconds give it at most 10 seconds of game time.
  for (int i = 0; i < 100'000 && loaded.empty(); ++i) world->PlayFrame(0.0001);
  EXPECT_EQ(FromBase64(loaded), save);

  // The stored save now has the change number 2, so the upload below with turn 1 is older. The
  // expected code 0 is a real answer, as `code` would stay -1 without one.
  servers.server.database.Run("UPDATE players SET changed = 2");
  int code = -1;  // the header "Turn" is also sent with a file, and the server refuses this late request
  Http::Form lateForm = form;
  // The colon at the end of the name makes this a header instead of a form field.
  lateForm.emplace_back("Turn:", "1");
  SendRequest(
      "saveUserData", lateForm, [&](ServerResponse response) { code = response.GetCode(); },
      HttpFile{"saveFile2", key, save});
  for (int i = 0; i < 100'000 && code < 0; ++i) world->PlayFrame(0.0001);
  EXPECT_EQ(code, 0);

  // Each look at this clock is 10 seconds later, so that the server doesn't refuse the points as
  // coming too fast.
  servers.server.clock = [now = 1.8e9]() mutable { return now += 10; };
  std::string scores;  // the header "Won" tells the server which points it has counted already
  // After the first number come pairs of a battle and its points. Battle 7 counts 40 once,
  // although it is sent twice. Then 45 replaces the 40 and battle 8 adds 5, which gives 50.
  for (const char* won : {"0 7 40", "0 7 40", "0 7 45 8 5"}) {
    // Each response adds at least a space, so a longer text shows that it has arrived.
    const size_t lengthBefore = scores.size();
    SendRequest("riftUpdateScore", {{"userID", key}, {"weekNo", "0"}, {"score", "40"}, {"Won:", won}},
                [&](ServerResponse response) { response.ReadInt(), scores += response.ReadText() + " "; });
    for (int i = 0; i < 100'000 && scores.size() == lengthBefore; ++i) world->PlayFrame(0.0001);
  }
  EXPECT_EQ(scores, "40 40 50 ");
}

// ---- the start check ----

TEST_F(ServersTest, StartCheckDeliversTheDataOfTheServer) {
  const std::string playerKey = NorvaneService::GetUserIndex();
  // This time lies between the two end times used below, 1,700,000,000 and 1,900,000,000, so only
  // the mail "too old" has expired.
  servers.server.clock = [] { return 1'800'000'000.0; };
  servers.server.database.Run(
      "INSERT INTO mails (id, title, items, until) VALUES (1, 'You & me', '1 2 100, 2 10001 3', 1900000000);"
      "INSERT INTO mails (id, player, items, gift, until) VALUES (2, '" +
      playerKey +
      "', '1 2 5', 1, 1900000000);"
      "INSERT INTO mails (player, until) VALUES ('somebody else', 1900000000);"
      "INSERT INTO mails (title, until) VALUES ('too old', 1700000000);"
      "INSERT INTO orders (id, player, itemNo, amount) VALUES (1, '" +
      playerKey +
      "', 2, 7);"
      "INSERT INTO switches VALUES ('BigQLog', 30), ('SaveData', 0), ('Unknown', 1);"
      "INSERT INTO versions VALUES ('" +
      std::string(appVersion) + "', 2)");
  SendStartCheck();
  world->PlayFor(0.1);
  ASSERT_TRUE(checkResult);
  EXPECT_EQ(checkResult->needUpdate, 2);
  EXPECT_TRUE(TimeManager::Instance()->EnableServerTime());
  NorvaneServiceInfo& serverData = *NorvaneServiceInfo::Instance();
  NorvaneServiceInfo::Mails mails = serverData.receivedMailbox.value();
  // Of the four mails, one belongs to somebody else, one is too old, and the gift is delivered in
  // DirectRewardDictionary instead.
  ASSERT_EQ(mails[MailRewardType::Common].size(), 1);
  const MailRewardInfoData mail = mails[MailRewardType::Common][1];
  // An ampersand would separate two fields of the response, so the title arrives with the
  // full-width character.
  EXPECT_EQ(mail.Title, "You ＆ me");
  // The database stores seconds, the game milliseconds.
  EXPECT_EQ(mail.EndTime.milliseconds, 1'900'000'000'000);
  ASSERT_EQ(mail.RewardList.size(), 2);
  EXPECT_EQ(mail.RewardList[1].RewardNo, 10001);
  EXPECT_EQ(serverData.DirectRewardDictionary[2].RewardAmount, 5);
  EXPECT_EQ(serverData.RemoveDataDictionary[1].Amount, 7);
  EXPECT_EQ(serverData.UseBigQueryLog, 30);
  // The switch SaveData is 0. No row mentions GameDataSaveAuto, which therefore stays on, and the
  // switch "Unknown" is ignored without a report.
  EXPECT_FALSE(serverData.GameDataSaveServer);
  EXPECT_TRUE(serverData.GameDataSaveAuto);
  EXPECT_THAT(reports, IsEmpty());
}

// If the server accepted mistyped items, players would claim the mail without its reward.
TEST_F(ServersTest, RefuseMistypedItems) {
  Database& database = servers.server.database;
  // Becomes a list of 20 items, the longest that is accepted. The case with one more is refused.
  std::string mostItems = "1 2 1";
  for (int i = 1; i < 20; ++i) mostItems += ", 1 2 1";
  // Accepted items arrive with uniform spaces, whatever the spacing in the database. 2147483647 is
  // the largest amount, and one more is refused.
  const struct {
    std::string items;
    const char* receivedItems;  // null if the server refuses the items
  } cases[] = {{"", ""},
               {"1 2 100", "1 2 100"},
               {"1 2 100, 2 10001 3", "1 2 100, 2 10001 3"},
               {" 1  2 100,2 10001 2147483647 ", "1 2 100, 2 10001 2147483647"},
               {"4 -1 0", "4 -1 0"},
               {"9 99999 1", "9 99999 1"},  // only a newer version of the game knows this item
               {mostItems, mostItems.c_str()},
               {mostItems + ", 1 2 1", nullptr},
               {"Gem 100", nullptr},
               {"1 Gem 100", nullptr},
               {"1,2,100", nullptr},
               {"1 2", nullptr},
               {"1 2 100 gems", nullptr},
               {"1 2 100 2 10001 3", nullptr},
               {"1 2 100,, 2 10001 3", nullptr},
               {"1 2 100, 2 10001", nullptr},
               {"1 2 1.5", nullptr},
               {"1 2 2147483648", nullptr}};
  // A refusal is an exception with the explanation for the person who writes the mail. Any other
  // runtime error fails the expectation.
  const auto isRefused = [&database](const char* sql, const std::string& value) {
    try {
      return database.Query(sql, value), false;
    } catch (const std::runtime_error& error) {
      EXPECT_THAT(error.what(), HasSubstr("Write three whole numbers for each item"));
      return true;
    }
  };
  // Builds the texts from what the game has received, so a case covers the whole way from the
  // database to the reward list.
  const auto getItemsOfReceivedMails = [this] {
    SendStartCheck();
    world->PlayFor(0.1);
    std::vector<std::string> itemsOfMails;
    for (const auto& [index, mail] : NorvaneServiceInfo::Instance()->receivedMailbox.value()[MailRewardType::Common]) {
      std::string& text = itemsOfMails.emplace_back();
      for (const auto& [type, no, amount] : mail.RewardList)
        text += fmt::format("{}{} {} {}", text.empty() ? "" : ", ", int(type), no, amount);
    }
    return itemsOfMails;
  };
  for (const auto& [items, receivedItems] : cases) {
    SCOPED_TRACE(items);
    // The default mail gives the UPDATE a row to change, and the INSERT adds a second one. So
    // accepted items are received twice.
    database.Run("DELETE FROM mails; INSERT INTO mails DEFAULT VALUES");
    for (const char* sql : {"UPDATE mails SET items = ?", "INSERT INTO mails (items) VALUES (?)"})
      EXPECT_EQ(isRefused(sql, items), !receivedItems) << sql;
    if (receivedItems) {
      EXPECT_THAT(getItemsOfReceivedMails(), ElementsAre(receivedItems, receivedItems));
    }
  }
  // Without an order in the table, the UPDATE below would change no row and succeed unchecked.
  database.Run("INSERT INTO orders (player, itemNo, amount) VALUES ('', 2, 7)");
  for (const char* sql :
       {"UPDATE orders SET itemNo = ?", "INSERT INTO orders (player, itemNo, amount) VALUES ('', ?, 7)"})
    EXPECT_TRUE(isRefused(sql, "Gem")) << sql;

  // An older server has stored this mail. Players get it when its items are corrected.
  database.Run("DELETE FROM mails; DROP TRIGGER newMail; INSERT INTO mails (items) VALUES ('Gem 100')");
  // The damaged mail is held back as a whole, rather than delivered without its reward.
  EXPECT_THAT(getItemsOfReceivedMails(), IsEmpty());
  database.Run("UPDATE mails SET items = '1 2 100'");
  EXPECT_THAT(getItemsOfReceivedMails(), ElementsAre("1 2 100"));
}

TEST_F(ServersTest, IncompleteStartCheckChangesNothing) {
  const std::string time = "1800000000000";
  const std::string completeText = "1&0&KR&" + time + "&1&SaveData&abc&2&0&7&A&B&&1&1&2&100&0&7&C&D&&0&0&1&OTHER&0";
  // The longest text here lacks the last two characters, "&0". With only the 0 missing, the last
  // field would be empty but present, so that length is left out.
  for (size_t length = 0; length < completeText.size() - 1; ++length) GetCheckResult(completeText.substr(0, length));
  NorvaneServiceInfo& serverData = *NorvaneServiceInfo::Instance();
  // Many of the shortened texts contain a complete first mail. Nothing may be stored before the
  // whole text has been read.
  EXPECT_FALSE(serverData.receivedMailbox);
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "");
  // This code needs no further fields.
  EXPECT_EQ(GetCheckResult("2")->userState, 2);
  EXPECT_EQ(GetCheckResult(completeText)->country, "KR");
  // If two mails have the same number, the first one is kept.
  EXPECT_EQ(serverData.receivedMailbox.value()[MailRewardType::Common][7].Title, "A");
  EXPECT_EQ(serverData.changeUserID, "OTHER");
  // The value of SaveData in the text is "abc". It must not be read as 0, which would switch this
  // off.
  EXPECT_TRUE(serverData.GameDataSaveServer);
}

TEST_F(ServersTest, DamagedStartCheckDoesNoHarm) {
  const std::string completeText =
      "1&0&KR&1800000000000&1&SaveData&1&1&0&7&A&B&&2&1&2&100&1&2&100&1&4&1&2&9&0&1&5&1&2&5";
  for (int i = 0; i < 20'000; ++i) {
    std::string text = completeText;
    // The upper bounds of Int are excluded, so 1 to 3 bytes change. The 15 characters include
    // digits, which falsify counts and numbers, and the ampersand, which moves all later fields.
    for (int bytes = world->random.Int(1, 4); bytes > 0; --bytes)
      text[size_t(world->random.Int(0, int(text.size())))] = "&0123456789-x\0\xff"[world->random.Int(0, 15)];
    checkCount = 0;
    transport = [&](const ServerRequest&, auto onResponse) { onResponse({.text = text}); };
    SendStartCheck();
    for (int frame = 0; frame < 6; ++frame) world->PlayFrame(0.1);
    // The result itself isn't checked, because a text with a changed digit can still be valid.
    ASSERT_EQ(checkCount, 1) << text;
  }
}

TEST_F(ServersTest, GetTheStartCheckFourTimesIfTheyDontRespond) {
  servers.getFault = [](const auto&) { return Fault::ResponseDelayed; };
  SendStartCheck();
  std::vector<size_t> requestCounts;
  for (int second = 0; second < 25; second += 5) {
    requestCounts.push_back(servers.requestNames.size());
    EXPECT_EQ(checkCount, 0);
    world->PlayFor(5.05);
  }
  // The counts are taken after 0, 5.05, 10.1, 15.15 and 20.2 seconds. So the first request gets
  // more than 5 seconds before the second one follows.
  EXPECT_THAT(requestCounts, ElementsAre(1, 1, 2, 3, 4));
  EXPECT_EQ(checkCount, 1);
  EXPECT_FALSE(checkResult);
  EXPECT_EQ(CountCallbackCalls("LogDesignEvent(InitCheckTimeout, 0.0)"), 4);
  // Now all the late responses arrive. The game has already been told of the failure, and must not
  // be called again.
  for (const auto& deliver : servers.delayedCalls) deliver();
  world->PlayFor(20);
  EXPECT_EQ(checkCount, 1);
}

TEST_F(ServersTest, CauseNoDelayIfTheyAreMissing) {
  servers.getFault = [](const auto&) { return Fault::ServerError; };
  SendStartCheck();
  world->PlayFor(0.2);
  EXPECT_EQ(checkCount, 1);
  // Errors are also answered with four attempts, but without waiting between them: all fit into
  // 0.2 seconds.
  EXPECT_EQ(CountCallbackCalls("LogDesignEvent(InitCheckError, 0.0)"), 4);
  servers.requestNames.clear();
  Settings::Get().Open("");  // no servers
  SendStartCheck();
  // Even without servers, the callback waits for a later frame, so callers don't need to handle a
  // call during the request.
  EXPECT_EQ(checkCount, 1);
  world->PlayFor(0.1);
  EXPECT_EQ(checkCount, 2);
  EXPECT_THAT(servers.requestNames, IsEmpty());
}

// ---- the player ----

TEST_F(ServersTest, RecognizeThePlayerByAPermanentKey) {
  const std::string key = NorvaneService::GetUserIndex();
  EXPECT_EQ(key.size(), 22);
  // Only the first country is stored. "US" replaces it for this session, and "KR" is back after
  // the restart.
  service->SetCountryInfo("KR");
  service->SetCountryInfo("US");
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "US");
  // An empty key must be ignored. The restart shows that it hasn't replaced the stored one either.
  NorvaneService::SetUserIndex("");
  Stop();
  StartServices();
  EXPECT_EQ(NorvaneService::GetUserIndex(), key);
  EXPECT_EQ(NorvaneService::GetCountryInfo(), "KR");
  NorvaneService::ClearUserIndex();
  EXPECT_NE(NorvaneService::GetUserIndex(), key);
  EXPECT_NE(NorvaneService::GetEncryptedAccountId("one"), NorvaneService::GetEncryptedAccountId("other"));
  Settings::Get().Open("");
  EXPECT_FALSE(NorvaneService::GetEncryptedAccountId("one"));  // the setting "encryptKey" is missing
}
}  // namespace

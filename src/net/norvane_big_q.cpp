/*
 * Turns game events into rows for the tables of the analytics server. The public functions first
 * ask ShouldSendLog, then build the columns of their own table and pass them to SendLogRow, which
 * adds the columns that all these tables share and sends the request. Four of the functions are
 * also registered in GameCallbacks, for code that knows only the callbacks. No state is kept here:
 * the values are read from the player's data at the moment of the event.
 */
#include "net/norvane_big_q.h"

#include <utility>

#include "engine/base/log.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/values/game_random.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/servers.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"

namespace {
// The initializer runs once during static initialization, so no setup call is needed. The value of
// the constant has no meaning. SendEventLog and SendLoginLog aren't registered, so their callers
// must use NorvaneBigQ itself.
const bool areCallbacksSet = [] {
  GameCallbacks& callbacks = GameCallbacks::Get();
  callbacks.SendLvUpLog = NorvaneBigQ::SendLvUpLog;
  callbacks.SendStageLog = NorvaneBigQ::SendStageLog;
  callbacks.SendCrystalLog = NorvaneBigQ::SendCrystalLog;
  callbacks.SendResLog = NorvaneBigQ::SendResLog;
  return true;
}();

// Decides whether an event is sent. The server sets how many percent of all events it wants to receive.
bool ShouldSendLog() {
  // NorvaneServiceInfo holds the percentage, so its existence must be checked before Instance() is
  // used below.
  if (!NorvaneServiceInfo::IsInstance() || !Network::isConnected || !HasServer(Server::Analytics)) return false;
  const int percentOfLogsToSend = NorvaneServiceInfo::Instance()->UseBigQueryLog;
  // With 30 percent, an event is sent if the random number is below 30. At 100 and above, or at 0
  // and below, the answer is fixed and no number is drawn. The draw is repeated for each event, so
  // the rows of one player can have gaps.
  const bool isChosenAtRandom =
      percentOfLogsToSend >= 100 || (percentOfLogsToSend > 0 && GetRandom().Int(0, 100) < percentOfLogsToSend);
  const bool hasKey = !Settings::Get().Value(GameSettings::warehouseKey).empty();
  return isChosenAtRandom && hasKey;
}

// Sends a row for a table of the analytics server. If the server refuses the row, logs an error with `callerName`.
void SendLogRow(const char* callerName, const char* tableName, Http::Form columns) {
  const UserStatData& stats = UserDataManager::UserStatData;
  // The shared columns follow those of the caller. GetPlayerId creates and saves a user key if the
  // player has none yet.
  columns.insert(columns.end(), {{"credential", Settings::Get().Value(GameSettings::warehouseKey)},
                                 {"table", tableName},
                                 {"UserKey", NorvaneService::GetPlayerId()},
                                 {"Platform", "and"},
                                 {"Version", std::string(appVersion)},
                                 {"Country", NorvaneService::GetCountryInfo()},
                                 {"InstallVersion", UserDataManager::InstallVersion()},
                                 {"InstallTime", UserDataManager::InstallTime()},
                                 {"Playday", std::to_string(stats.playDay)},
                                 {"BuyInApp", stats.buyInApp ? "True" : "False"},
                                 {"ShowRV", std::to_string(stats.showRVCount)},
                                 {"ABType", Name(UserDataManager::Mode())}});
  // The callback keeps only the pointer `callerName`, not a copy of the text. So callers must pass
  // a string literal, or a text that lives until the response arrives. A response that isn't valid
  // is dropped without a log entry.
  SendRequest("insertRow", std::move(columns), [callerName](ServerResponse response) {
    if (response.IsValid() && !response.IsSuccess())
      LogError("NorvaneBigQ {} Error {}", callerName, response.GetCode());
  });
}

// The names become parts of column names in the level, stage and login tables, so a change here
// changes the columns of all three.
constexpr std::pair<const char*, CurrencyType> loggedCurrencies[] = {
    {"Energy", CurrencyType::Energy},
    {"Crystal", CurrencyType::Crystal},
    {"Gem", CurrencyType::Gem},
    {"Gold", CurrencyType::Gold},
    {"CrystalTicket", CurrencyType::HeroTicket_Crystal}};

// Returns columns with the player's level, and with the total amounts of currencies that he has spent and received.
Http::Form MakeLevelAndCurrencyTotalColumns() {
  const UserStatData& stats = UserDataManager::UserStatData;
  Http::Form columns{{"Lv", std::to_string(UserDataManager::Level())}};
  // For example, "Gem" gives the columns "UseGem" and "GetGem".
  for (const auto& [name, type] : loggedCurrencies) {
    columns.emplace_back(std::string("Use") + name, stats.GetUseCurrency(type).ToString());
    columns.emplace_back(std::string("Get") + name, stats.GetGetCurrency(type).ToString());
  }
  return columns;
}
}  // namespace

void NorvaneBigQ::SendEventLog(const std::string& eventName, const std::string& param01, const std::string& param02,
                               const std::string& param03, const std::string& param04, const std::string& param05,
                               const std::string& param06) {
  // The check comes first, so that no columns are built for an event that isn't sent. Parameters
  // that the caller omits are still sent, as empty columns.
  if (!ShouldSendLog()) return;
  SendLogRow("SendEventLog", "Log_GameEvent",
             {{"EventName", eventName},
              {"Param01", param01},
              {"Param02", param02},
              {"Param03", param03},
              {"Param04", param04},
              {"Param05", param05},
              {"Param06", param06}});
}

void NorvaneBigQ::SendLvUpLog() {
  if (ShouldSendLog()) SendLogRow("SendLvUpLog", "Log_LevelInfo", MakeLevelAndCurrencyTotalColumns());
}

void NorvaneBigQ::SendStageLog(const std::string& stageNo, const std::string& stageType, const std::string& state) {
  if (!ShouldSendLog()) return;
  Http::Form columns = MakeLevelAndCurrencyTotalColumns();
  columns.insert(columns.end(), {{"StageNo", stageNo}, {"StageType", stageType}, {"State", state}});
  SendLogRow("SendStageLog", "Log_StageInfo", std::move(columns));
}

void NorvaneBigQ::SendCrystalLog(const std::string& eventName, const BigInteger& prevAmount,
                                 const BigInteger& afterAmount) {
  if (!ShouldSendLog()) return;
  SendLogRow(
      "SendGemLog", "Log_GemEvent",
      {{"EventName", eventName}, {"PrevAmount", prevAmount.ToString()}, {"AfterAmount", afterAmount.ToString()}});
}

void NorvaneBigQ::SendResLog(CurrencyType resType, const std::string& eventName, const BigInteger& prevAmount,
                             const BigInteger& afterAmount) {
  if (!ShouldSendLog()) return;
  SendLogRow("SendResLog", "Log_ResEvent",
             {{"ResType", Name(resType)},
              {"EventName", eventName},
              {"PrevAmount", prevAmount.ToString()},
              {"AfterAmount", afterAmount.ToString()}});
}

void NorvaneBigQ::SendLoginLog() {
  if (!ShouldSendLog()) return;
  Http::Form columns = MakeLevelAndCurrencyTotalColumns();
  // Here the names have no prefix: "Gold" is the amount in the player's resources, beside the
  // totals "UseGold" and "GetGold".
  for (const auto& [name, type] : loggedCurrencies)
    columns.emplace_back(name, UserDataManager::UserResourceData.GetCurrency(type).ToString());
  SendLogRow("SendLoginLog", "Log_LoginInfo", std::move(columns));
}

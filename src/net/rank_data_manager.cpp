#include "net/rank_data_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "net/norvane_service.h"
#include "net/rift_limits.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/player_profile.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/language.h"

COMPONENT(RankDataManager)

namespace {
constexpr float listCacheSeconds = 60, ownRankCacheSeconds = 120;  // real seconds for which a response is used again
constexpr StageType tower = StageType::Dungeon_InfinityTower;
constexpr bool mustSendByMail = true;                // for RiftResult::Claim
constexpr int successCode = 1, weekIsOverCode = -1;  // codes of the server's responses
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

const bool areCallbacksSet = [] {
  localLeaderboardServer = LocalLeaderboards::HandleRequest;
  GameCallbacks::Get().RequestRiftGetWeekState = [](int weekNo) {
    if (RankDataManager::IsInstance()) RankDataManager::Instance()->RequestRiftGetWeekState(weekNo);
  };
  GameCallbacks::Get().RequestUpdateUserInfo = [] {
    if (RankDataManager::IsInstance()) RankDataManager::Instance()->RequestUpdateUserInfo();
  };
  GameCallbacks::Get().HasRiftServer = [] { return HasServer(Server::Rift); };
  GameCallbacks::Get().GetRiftRemainTime = [] {
    return RankDataManager::IsInstance() ? RankDataManager::Instance()->currentState.GetRemainTime() : 0;
  };
  return true;
}();

template <class Record>
std::optional<Record> ParseJsonObject(std::string json) {
  const auto file = DataFile::Parse(std::move(json), "", DataSource::Save);
  const bool isMap = file->Root() && file->Root()->IsMap();
  Record record;
  if (!isMap || !Read(record, *file->Root(), DataSource::Save)) return {};
  return record;
}

std::optional<RiftRankState> ReadWeekAndSyncServerTime(ServerResponse& response) {
  const DateTime serverTime = response.ReadTime();
  const std::optional<RiftWeekRecord> record = ParseJsonObject<RiftWeekRecord>(response.ReadText());
  if (!record || record->weekNo < 1) {
    LogError("RequestRiftGetWeekState: The response contains no week");
    return {};
  }
  if (serverTime != DateTime()) {
    TimeManager::Instance()->SetServerTime(double(serverTime.milliseconds));
    UserScheduleManager::ActiveDailyReset();  // the rift's tickets may have waited for the server's time
  }
  constexpr double maxEndTime = 8e9;
  const bool isPossibleTime = record->endTime >= 0 && record->endTime <= maxEndTime;
  const DateTime endTime{isPossibleTime ? int64_t(record->endTime * 1000) : 0, true};
  return RiftRankState{.weekNo = record->weekNo,
                       .weekState = record->weekState,
                       .endTime = TimeManager::GetTimeFromDateTime(endTime) + TimeManager::Instance()->AddTime(),
                       .prevWeekNo = record->prevWeekNo,
                       .prevWeekRank = record->prevWeekRank,
                       .prevWeekGrade = record->prevWeekGrade,
                       .prevWeekScore = record->prevWeekScore};
}

// Reads the profile of another player. The limits protect this game from huge profiles.
std::optional<UserProfile> ReadProfile(const std::string& encodedProfile) {
  constexpr size_t maxProfileBytes = 16 << 10, maxNameBytes = 64;
  if (encodedProfile.size() > maxProfileBytes) return {};
  const std::optional<std::string> zipped = FromBase64(encodedProfile);
  std::optional<std::string> json = zipped ? Ungzip(*zipped, maxProfileBytes) : std::nullopt;
  std::optional<UserProfile> profile = json ? ParseJsonObject<UserProfile>(std::move(*json)) : std::nullopt;
  if (profile && profile->name.size() > maxNameBytes) profile->name.clear();
  return profile;
}

// Copies the player's points and rank from the leaderboard to his save. Ignores scores of other weeks, and scores that
// are lower than in the save.
void UpdateRiftRankFromScore(int weekNo, const RankScore& serverScore) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || serverScore.score < rift.RiftPoint) return;
  const bool hasStillNoRank = rift.RiftRank < 0 && serverScore.rank == 0;
  const bool hasRankChanged = serverScore.rank != rift.RiftRank && !hasStillNoRank;
  rift.SetRiftRankRecordFromServer(serverScore.rank, serverScore.score);
  if (hasRankChanged) RankDataManager::Instance()->riftNotification.Emit(RiftNotification::ChangeRank);
}

// Updates the player's rank from a page of the leaderboard. If the page contains his old rank but not the player
// himself, he was overtaken. Then he gets the first rank after this page.
void UpdateRiftRankFromPage(int weekNo, const std::vector<UserRankInfo>& pageEntries) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || pageEntries.empty()) return;
  const auto playerEntry = std::ranges::find(pageEntries, NorvaneService::GetUserIndex(), &UserRankInfo::userID);
  const bool isPlayerOnPage = playerEntry != pageEntries.end();
  const bool isLastKnownRankOnPage =
      rift.RiftRank >= pageEntries.front().rank && rift.RiftRank <= pageEntries.back().rank;
  if (isPlayerOnPage && playerEntry->score >= rift.RiftPoint)
    rift.SetRiftRankRecordFromServer(playerEntry->rank, playerEntry->score);
  const bool wasPlayerOvertaken = isLastKnownRankOnPage && !isPlayerOnPage;
  if (wasPlayerOvertaken) rift.SetRiftRankRecordFromServer(pageEntries.back().rank + 1, rift.RiftPoint);
}

// If the server has received a claim for rewards, but its response was lost, grants the rewards by mail.
void GrantClaimedRiftRewards(const RiftRankState& week) {
  const std::vector<PendingRiftClaim> claims = Rift().ClaimList;  // a copy, because RiftResult::Claim changes the list
  for (const PendingRiftClaim& claim : claims) {
    const bool hasServerReceivedClaim = claim.WeekNo > week.prevWeekNo;
    if (hasServerReceivedClaim) RiftResult::Claim(claim.WeekNo, claim.Rank, claim.Score, week.weekNo, mustSendByMail);
  }
}

// Local points are points that the player has won without a server. If their week is over, he gets its rewards by mail.
// Otherwise, the game sends the points to the server.
void MailRewardsOrQueueLocalPoints(const RiftRankState& week) {
  UserRiftData& rift = Rift();
  if (rift.AlonePoint == 0 || rift.WeekNo == week.prevWeekNo) return;
  const bool isWeekOfPointsOver = rift.WeekNo > 0 && rift.WeekNo < week.weekNo,
             isNewWeekRunning = week.weekState == RiftWeekState::Running;
  if (isWeekOfPointsOver)
    RiftResult::Claim(rift.WeekNo, rift.RiftRank, rift.RiftPoint, week.weekNo, mustSendByMail);
  else if (isNewWeekRunning)
    rift.MoveAlonePointToUnsentPoint(week.weekNo, RiftLimits::maxPointsPerRequest);
}

// Returns the HTTP header "Won": the number of the rift week, and the points that the player won in each battle.
std::string ListPointsWonInEachBattle() {
  std::string pointsByBattle = std::to_string(Rift().UnsentWeekNo);
  BigInteger maxRemainingPoints = RiftLimits::maxPointsPerRequest;
  for (const RiftBattlePoints& battle : Rift().GainList) {
    const BigInteger points = std::min(battle.Point, maxRemainingPoints);
    pointsByBattle += fmt::format(" {} {}", battle.No, points.ToString());
    maxRemainingPoints -= points;
  }
  return pointsByBattle;
}

// Whether the response tells the player's total score. Some servers refuse the request if the player has no points.
// Then the total is 0.
bool IsServerTotalKnown(const RankScore& response, bool isPlayerOnLeaderboard) {
  const bool isRefusalForMissingPoints = response.outcome == Outcome::Refused && !isPlayerOnLeaderboard;
  return response.outcome == Outcome::Done || isRefusalForMissingPoints;
}

std::string EncodeProfile() { return ToBase64(Gzip(ToJson(GetPlayerProfile()))); }

int GetClearedFloors() { return UserDataManager::GetDungeonLv(tower) - 1; }

bool HasField(const Http::Form& form, std::string_view fieldName) {
  return std::ranges::find(form, fieldName, &Http::Form::value_type::first) != form.end();
}
bool IsTowerRequest(const Http::Form& form) { return HasField(form, "rankBoard"); }

// Raises the player's level in the tower to the level on the leaderboard. He may have cleared floors on another device.
void RaiseTowerLevel(const BigInteger& clearedFloors) {
  const int maxLevel = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  const int nextLevel = std::min(clearedFloors, BigInteger(maxLevel)).ToInt() + 1;
  if (nextLevel > UserDataManager::GetDungeonLv(tower)) UserDataManager::SetDungeonLv(tower, nextLevel);
}
}  // namespace

int RiftRankState::GetRemainTime() const { return endTime - TimeManager::GetCurrentTime(inUtc); }

// ---- requests ----

ResultRoutine<RankDataManager::RankResponse> RankDataManager::SendRankRequest(std::string endpointName, Http::Form form,
                                                                              float maxCacheSeconds) {
  form.insert(form.begin(), {"userID", ToBase64(NorvaneService::GetUserIndex())});
  std::string key = endpointName;
  for (const auto& [field, value] : form) key += "&" + value;
  const auto cached = responseCache_.find(key);
  if (cached != responseCache_.end() && GetWorld().time.real - cached->second.receivedAt < maxCacheSeconds) {
    const RankResponse cachedResponse{cached->second.response};
    co_await NextFrame();
    co_return cachedResponse;
  }

  // While the game reloads, no save is loaded that could store the response. The old save's points must also not be
  // sent for a new player.
  if (!UserDataManager::IsSaveLoaded()) {
    co_await NextFrame();
    co_return {ServerResponse(), true};
  }
  const Handle<UserDataManager> userData = UserDataManager::Instance();  // becomes null if another save is loaded
  // The timeout is only one second if the server hasn't responded to earlier requests for a long time.
  const double timeoutAt = GetWorld().time.real +
                           GetTimeout(IsTowerRequest(form) ? Server::TowerLeaderboard : Server::Rift, timeout, timeout);
  Future<ServerResponse> result;
  sendToServer(endpointName, form, result);
  co_await NextFrame();
  while (!result.HasValue() && GetWorld().time.real < timeoutAt) co_await NextFrame();
  const ServerResponse response = result.HasValue() && userData ? result.Get() : ServerResponse();
  if (maxCacheSeconds == 0) responseCache_.clear();  // the request may have changed the leaderboards
  if (maxCacheSeconds > 0) {
    // A failed request doesn't replace the last successful response.
    CachedResponse& cachedResponse = responseCache_[key];
    cachedResponse.receivedAt = GetWorld().time.real;
    if (response.GetCode() == 1 || cachedResponse.response.GetCode() != 1) cachedResponse.response = response;
  }
  co_return {response, true};
}

ResultRoutine<RankScore> RankDataManager::RequestScore(std::string endpointName, Http::Form form,
                                                       float maxCacheSeconds) {
  auto [response, isFromServer] = co_await SendRankRequest(endpointName, form, maxCacheSeconds);
  RankScore rankScore{.code = response.GetCode(), .isFromServer = isFromServer};
  if (rankScore.code == successCode) {
    rankScore.rank = response.ReadInt();
    rankScore.score = response.ReadBigInteger();
  }
  rankScore.outcome = response.GetOutcome();
  co_return rankScore.outcome == Outcome::NoResponse ? RankScore() : rankScore;
}

// ---- the rift's week ----

void RankDataManager::RequestRiftGetWeekState(int weekNo, std::function<void(Outcome)> onResponse) {
  if (Rift().UnsentPoint == 0) return (void)Start(RequestAndApplyRiftWeek(weekNo), std::move(onResponse));
  SendRiftPoints([this, weekNo, onResponse = std::move(onResponse)](const RankScore&) {
    Start(RequestAndApplyRiftWeek(weekNo), onResponse);
  });
}

ResultRoutine<Outcome> RankDataManager::RequestAndApplyRiftWeek(int weekNo) {
  const int claimCountAtRequest = rewardClaimCount_;
  const Http::Form form{{"weekNo", std::to_string(weekNo)}};
  ServerResponse response = (co_await SendRankRequest("riftGetRankState", form)).response;
  // The response is out of date if the player has claimed rewards since the request.
  if (rewardClaimCount_ != claimCountAtRequest) co_return co_await RequestAndApplyRiftWeek(weekNo);
  std::optional<RiftRankState> week =
      response.GetCode() == successCode ? ReadWeekAndSyncServerTime(response) : std::nullopt;
  // Ignores a new week during a battle, because the battle belongs to the old week.
  const bool isInBattle = Session::Current().GameStep == GameStep::InGame;
  const bool isOtherWeek = week && week->weekNo != Rift().WeekNo;
  const bool mustIgnoreWeek = isOtherWeek && isInBattle;
  if (mustIgnoreWeek) week.reset();
  if (week) {
    ApplyRiftWeek(*week);
    co_return Outcome::Done;
  }
  // If the server hasn't responded and the week that the game knows is still running, the game keeps this week. In all
  // other cases, the game requests the week again after a minute.
  const bool keepsKnownWeek = !response.IsValid() && currentState.IsOpen() && currentState.weekNo == Rift().WeekNo;
  if (!keepsKnownWeek) currentState = {.endTime = TimeManager::GetCurrentTime(inUtc) + TimeManager::Minute};
  riftStateUpdateNotification.Emit();
  UserScheduleManager::ActiveRiftRankingReset();
  co_return response.IsValid() ? Outcome::Refused : Outcome::NoResponse;
}

void RankDataManager::ApplyRiftWeek(const RiftRankState& week) {
  const auto hasEndedWeek = [](const RiftRankState& state) {
    return state.prevWeekNo >= 1 || state.weekState == RiftWeekState::Ranking;
  };
  const bool hadWeekEnded = hasEndedWeek(currentState);
  currentState = week;
  // If this week has already ended on the game clock, the game waits a minute, and then asks the server for the new
  // week.
  if (week.GetRemainTime() < 0) currentState.endTime = TimeManager::GetCurrentTime(inUtc) + TimeManager::Minute;
  GrantClaimedRiftRewards(week);
  if (HasServer(Server::Rift)) MailRewardsOrQueueLocalPoints(week);
  UserRiftData& rift = Rift();
  if (rift.WeekNo != week.weekNo && week.prevWeekNo < 1) rift.ResetWeekInfo(week.weekNo);
  riftStateUpdateNotification.Emit();
  UserScheduleManager::ActiveRiftRankingReset();

  if (hasEndedWeek(week) && !hadWeekEnded) riftNotification.Emit(RiftNotification::Finish);
  // The player first gets the notification about his rank, and then the notification about the last day of the week.
  if (currentState.IsOpen()) SendPointsAndRefreshRiftRank([this] { NotifyLastDayOfRiftWeek(); });
}

void RankDataManager::NotifyLastDayOfRiftWeek() {
  UserRiftData& rift = Rift();
  const bool isLastDay = currentState.IsOpen() && currentState.GetRemainTime() < TimeManager::Day;
  const bool wasNotified = rift.NotifyTime;
  if (!isLastDay || wasNotified) return;
  rift.NotifyTime = true;
  rift.Save(soon);
  riftNotification.Emit(RiftNotification::TimeLeft);
}

void RankDataManager::RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome)> onResponse) {
  isClaiming_ = true;
  Start(SendRewardClaim(weekNo, std::move(onResponse)));
}

Routine RankDataManager::SendRewardClaim(int weekNo, std::function<void(Outcome)> onResponse) {
  const bool wasClaimAlreadyPending = Rift().HasPendingClaim(weekNo);
  if (HasServer(Server::Rift) && currentState.prevWeekNo == weekNo) {
    Rift().AddPendingClaim({weekNo, currentState.prevWeekRank, currentState.prevWeekScore});
    co_await SaveAndWait();
  }
  const auto onClaimResponse = [this, weekNo, wasClaimAlreadyPending, onResponse](const RankResponse& claimResponse) {
    isClaiming_ = false;
    const Outcome serverOutcome = claimResponse.response.GetOutcome();
    Outcome outcome = serverOutcome;
    // While the game waited for the response, GrantClaimedRiftRewards may have granted the rewards by mail. Then the
    // caller must not grant them again.
    const bool wereRewardsAlreadyMailed = currentState.prevWeekNo != weekNo;
    if (outcome == Outcome::Done && wereRewardsAlreadyMailed) outcome = Outcome::Refused;
    if (outcome == Outcome::Done) {
      currentState.prevWeekNo = currentState.prevWeekRank = currentState.prevWeekGrade = 0;
      ++rewardClaimCount_;
    }
    // Removes a refused claim from the save. A claim that was sent twice stays, because the server may have accepted
    // the first request.
    if (serverOutcome == Outcome::Refused && !wasClaimAlreadyPending) Rift().RemovePendingClaim(weekNo);
    onResponse(outcome);
    if (outcome == Outcome::Done) NotifyLastDayOfRiftWeek();  // after a claim, the player can enter the next week
  };
  Start(SendRankRequest("riftCompleteRankReward", {{"weekNo", std::to_string(weekNo)}}), onClaimResponse);
}

// ---- scores ----

void RankDataManager::RequestRiftSendScore(int weekNo, const BigInteger& score,
                                           std::function<void(RankScore)> onResponse) {
  Http::Form form{
      {"weekNo", std::to_string(weekNo)}, {"score", score.ToString()}, {"Won:", ListPointsWonInEachBattle()}};
  Start(RequestScore("riftUpdateScore", std::move(form)), std::move(onResponse));
}

void RankDataManager::SendRiftPoints(std::function<void(RankScore)> onResponse) {
  scoreCallbacks_.push_back(std::move(onResponse));
  if (scoreCallbacks_.size() > 1) return;  // the points are already being sent
  Start(SendUnsentPoints(), [this](const RankScore& score) {
    for (const auto& callback : std::exchange(scoreCallbacks_, {})) callback(score);
    // The server must get a save from after the battle. Otherwise, the player could load an older one to get his
    // tickets back.
    const bool hasServerCountedPoints = score.outcome == Outcome::Done && HasServer(Server::Rift);
    if (hasServerCountedPoints) UploadSaveAtOnce();
  });
}

// Sends points until none are left. A battle that ends during a request can add new points.
ResultRoutine<RankScore> RankDataManager::SendUnsentPoints() {
  UserRiftData& rift = Rift();
  while (true) {
    const bool hasServer = HasServer(Server::Rift);
    if (hasServer) {
      const Http::Form form{{"Won:", ListPointsWonInEachBattle()}};
      const RankScore serverTotal = co_await RequestScore("riftGetMyRank", form);
      const bool isPlayerOnLeaderboard = rift.RiftRank >= 1;
      if (!IsServerTotalKnown(serverTotal, isPlayerOnLeaderboard)) co_return {};
      // Points that were sent earlier may have arrived, although their response was lost.
      const bool haveSentPointsArrived = rift.SentPoint > 0 && serverTotal.score >= rift.SentFrom + rift.SentPoint;
      if (haveSentPointsArrived) {
        UpdateRiftRankFromScore(rift.UnsentWeekNo, serverTotal);
        rift.SubtractConfirmedPoints(rift.SentPoint);
      }
      if (rift.UnsentPoint == 0) co_return serverTotal;
      rift.MarkPointsAsSent(serverTotal.score);
    }
    const BigInteger sentPoints = rift.UnsentPoint;
    const int weekNo = rift.UnsentWeekNo;
    if (hasServer) co_await SaveAndWait();
    const Future<RankScore> response;
    RequestRiftSendScore(weekNo, sentPoints, response);
    const RankScore score = co_await response;
    const bool werePointsAccepted = score.outcome == Outcome::Done, isWeekOver = score.code == weekIsOverCode;
    if (!werePointsAccepted && !isWeekOver) co_return score;
    if (werePointsAccepted) UpdateRiftRankFromScore(weekNo, score);
    if (werePointsAccepted && !hasServer && weekNo == rift.WeekNo) rift.AddAlonePoint(sentPoints);
    if (weekNo == rift.UnsentWeekNo)
      werePointsAccepted ? rift.SubtractConfirmedPoints(sentPoints) : DiscardRiftPoints(sentPoints);
    if (rift.UnsentPoint == 0) co_return score;
  }
}

void RankDataManager::DiscardRiftPoints(const BigInteger& points) {
  Rift().SubtractConfirmedPoints(points);
  ShowToast(FormatText(Translate("Desc_Rift_TimeOverPointReset"),
                       Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint)));
}

Routine RankDataManager::SaveAndWait() {
  const std::function<bool()> isOnDisk = UserDataManager::StartSavingToDisk();
  const double timeoutAt = GetWorld().time.real + timeout;
  while (!isOnDisk() && GetWorld().time.real < timeoutAt) co_await NextFrame();
}

void RankDataManager::RequestRiftGetMyRank(std::function<void(RankScore)> onResponse) {
  Start(RequestScore("riftGetMyRank", {}, ownRankCacheSeconds), std::move(onResponse));
}

void RankDataManager::SendPointsAndRefreshRiftRank(std::function<void()> onDone) {
  if (Rift().UnsentPoint > 0) return SendRiftPoints([onDone = std::move(onDone)](const RankScore&) { onDone(); });
  RequestRiftGetMyRank([weekNo = Rift().WeekNo, onDone = std::move(onDone)](const RankScore& score) {
    if (score.isFromServer && score.outcome == Outcome::Done) UpdateRiftRankFromScore(weekNo, score);
    onDone();
  });
}

void RankDataManager::SendTowerFloors(std::function<void(RankScore)> onResponse) {
  floorsCallbacks_.push_back(std::move(onResponse));
  if (floorsCallbacks_.size() > 1) return;  // the floors are already being sent
  Start(SendUnsentFloors(), [this](const RankScore& score) {
    for (const auto& callback : std::exchange(floorsCallbacks_, {})) callback(score);
  });
}

ResultRoutine<RankScore> RankDataManager::SendUnsentFloors() {
  const Http::Form form{{"rankBoard", Name(RankType::infinityTower)}};
  RankScore score = co_await RequestScore("getMyRank", form);
  const BigInteger unsentFloors = GetClearedFloors() - score.score;
  const bool isPlayerOnLeaderboard = UserDataManager::UserInfinityData.IsOnServer;
  if (IsServerTotalKnown(score, isPlayerOnLeaderboard) && unsentFloors > 0) {
    const Future<RankScore> response;
    RequestRankSendScore(RankType::infinityTower, unsentFloors, response);
    score = co_await response;
  }
  isTowerLeaderboardUpToDate_ = score.outcome == Outcome::Done;
  if (isTowerLeaderboardUpToDate_ && HasServer(Server::TowerLeaderboard))
    UserDataManager::UserInfinityData.MarkFloorsAsOnServer();
  co_return score;
}

void RankDataManager::SendTowerFloorsIfNeeded() {
  if (isTowerLeaderboardUpToDate_ || !HasServer(Server::TowerLeaderboard) || GetClearedFloors() < 1 ||
      UserDataManager::IsCheater() == 1)
    return;
  SendTowerFloors([](const RankScore& score) {
    if (score.outcome == Outcome::Done) UserDataManager::UserInfinityData.SetInfinityTowerRank(score.rank);
  });
}

void RankDataManager::LoadComplete() {
  isTowerLeaderboardUpToDate_ = false;  // another save may have been loaded
  SendTowerFloorsIfNeeded();
  RequestUpdateUserInfo();  // the profile may have changed while there was no server, or before the game was closed
  SceneSingleton::LoadComplete();
}

void RankDataManager::RequestRankSendScore(RankType rankBoard, const BigInteger& score,
                                           std::function<void(RankScore)> onResponse) {
  Http::Form form{
      {"rankBoard", Name(rankBoard)}, {"score", score.ToString()}, {"Won:", std::to_string(GetClearedFloors())}};
  Start(RequestScore("updateRankScore", std::move(form)), std::move(onResponse));
}

void RankDataManager::RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> onResponse) {
  Start(RequestScore("getMyRank", {{"rankBoard", Name(rankBoard)}}, ownRankCacheSeconds), std::move(onResponse));
}

// ---- the player's profile ----

void RankDataManager::RequestUpdateUserInfo() {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  const bool hasLeaderboard = table.IsOpenDungen(tower, 1) || table.IsOpenDungen(StageType::Dungeon_Rift, 1);
  if (hasLeaderboard && HasServer(Server::Rift) && !delayedProfileUpload_.IsRunning())
    delayedProfileUpload_ = Start(UploadProfileWhenAllowed());
}

void RankDataManager::OnQuitting() {
  constexpr float timeoutSeconds = 1;
  const bool isUploadWaiting = delayedProfileUpload_.IsRunning();
  // While the game reloads, the profile is empty, so it isn't uploaded now, but at the next start of the game.
  if (isUploadWaiting && UserDataManager::IsSaveLoaded())
    SendRequestAndWait("updateuserinfo",
                       {{"userID", NorvaneService::GetEncodedUserKey()}, {"userInfo", EncodeProfile()}},
                       timeoutSeconds);
}

Routine RankDataManager::UploadProfileWhenAllowed() {
  const double nextUploadAt = lastProfileUploadTime_ + profileUploadIntervalSeconds;
  co_await RealSeconds(float(std::max(0.0, nextUploadAt - GetWorld().time.real)));
  // While the game reloads, the profile is empty. LoadComplete then requests the upload again.
  if (!UserDataManager::IsSaveLoaded()) co_return;
  lastProfileUploadTime_ = GetWorld().time.real;
  Start(SendRankRequest("updateuserinfo", {{"userInfo", EncodeProfile()}}), [](const RankResponse&) {});
}

// ---- lists ----

// Reads the entries of a leaderboard. If it is the tower's leaderboard and the player is on it, also saves his rank and
// his cleared floors.
std::vector<UserRankInfo> RankDataManager::ReadEntriesAndSaveTowerProgress(ServerResponse& response, bool isTower) {
  constexpr int maxEntries = 200;
  std::vector<UserRankInfo> entries;
  const std::string playerKey = NorvaneService::GetUserIndex();
  for (int count = std::min(response.ReadInt(), maxEntries); count > 0; --count) {
    UserRankInfo entry{.userID = response.ReadText()};
    entry.rank = response.ReadInt();
    entry.score = response.ReadBigInteger();
    const std::string profile = response.ReadText();
    if (!response.IsValid()) break;
    const bool isPlayer = entry.userID == playerKey;
    entry.userInfo = isPlayer ? GetPlayerProfile() : ReadProfile(profile);
    if (isTower && isPlayer) {
      const BigInteger& clearedFloors = entry.score;
      RaiseTowerLevel(clearedFloors);
      UserDataManager::UserInfinityData.SetInfinityTowerRank(entry.rank);
    }
    entries.push_back(std::move(entry));
  }
  return entries;
}

ResultRoutine<RankList> RankDataManager::RequestRankList(std::string endpointName, Http::Form form) {
  auto [response, isFromServer] = co_await SendRankRequest(endpointName, form, listCacheSeconds);
  RankList list{.outcome = response.GetOutcome(), .isFromServer = isFromServer};
  if (HasField(form, "page")) response.ReadInt();  // skips the number of the page
  if (list.outcome == Outcome::Done) list.entries = ReadEntriesAndSaveTowerProgress(response, IsTowerRequest(form));
  co_return list;
}

void RankDataManager::RequestRiftGetRankListPage(int page, std::function<void(RankList)> onResponse) {
  const auto onListResponse = [weekNo = Rift().WeekNo, onResponse = std::move(onResponse)](RankList list) {
    if (list.isFromServer) UpdateRiftRankFromPage(weekNo, list.entries);
    onResponse(std::move(list));
  };
  Start(RequestRankList("riftGetRankListPage", {{"page", std::to_string(page)}}), onListResponse);
}
void RankDataManager::RequestRiftGetRankListCount(int count, std::function<void(RankList)> onResponse) {
  Start(RequestRankList("riftGetRankListCount", {{"count", std::to_string(count)}}), std::move(onResponse));
}
void RankDataManager::RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> onResponse) {
  Start(RequestRankList("getRankListPage", {{"rankBoard", Name(rankBoard)}, {"page", std::to_string(page)}}),
        std::move(onResponse));
}
void RankDataManager::RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> onResponse) {
  Start(RequestRankList("getRankListCount", {{"rankBoard", Name(rankBoard)}, {"count", std::to_string(count)}}),
        std::move(onResponse));
}

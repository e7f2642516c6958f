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
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/player_profile.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/hooks.h"
#include "tables/dungeon.h"
#include "tables/language.h"

COMPONENT(RankDataManager)

namespace {
constexpr float listCacheSeconds = 60, ownRankCacheSeconds = 120;  // real seconds for which a response is used again
constexpr int maxPointsPerRequest = 600'000;                       // rift points that a server accepts in one request
constexpr StageType tower = StageType::Dungeon_InfinityTower;
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

const bool areHooksSet = [] {
  localLeaderboards = LocalLeaderboards::HandleRequest;
  Hooks::Get().RequestRiftGetWeekState = [](int weekNo) {
    if (RankDataManager::IsInstance()) RankDataManager::Instance()->RequestRiftGetWeekState(weekNo);
  };
  Hooks::Get().RequestUpdateUserInfo = [] {
    if (RankDataManager::IsInstance()) RankDataManager::Instance()->RequestUpdateUserInfo();
  };
  Hooks::Get().GetRiftRemainTime = [] {
    return RankDataManager::IsInstance() ? RankDataManager::Instance()->currentState.GetRemainTime() : 0;
  };
  return true;
}();

template <class Record>
std::optional<Record> ReadRecord(std::string json) {
  const auto file = DataFile::Parse(std::move(json), "", DataStyle::Save);
  Record record;
  if (!file->Root() || !file->Root()->IsMap() || !Read(record, *file->Root(), DataStyle::Save)) return {};
  return record;
}

std::optional<RiftRankState> ReadWeek(ServerResponse& response) {
  const DateTime serverTime = response.ReadTime();
  const std::optional<RiftWeekRecord> record = ReadRecord<RiftWeekRecord>(response.ReadText());
  if (!record || record->weekNo < 1) {
    LogError("RequestRiftGetWeekState: The response contains no week");
    return {};
  }
  if (serverTime != DateTime()) TimeManager::Instance()->SetServerTime(double(serverTime.milliseconds));
  constexpr double maxTime = 8e9;
  const double end = record->endTime >= 0 && record->endTime <= maxTime ? record->endTime : 0;
  return RiftRankState{
      .weekNo = record->weekNo,
      .weekState = record->weekState,
      .endTime = TimeManager::GetTimeFromDateTime({int64_t(end * 1000), true}) + TimeManager::Instance()->AddTime(),
      .prevWeekNo = record->prevWeekNo,
      .prevWeekRank = record->prevWeekRank,
      .prevWeekGrade = record->prevWeekGrade,
      .prevWeekScore = record->prevWeekScore};
}

// Reads a profile that the game of another player has sent. A real one has some hundred bytes, so the limits only
// protect this game.
std::optional<UserProfile> ReadProfile(const std::string& encodedProfile) {
  constexpr size_t maxProfileBytes = 16 << 10, maxNameBytes = 64;
  if (encodedProfile.size() > maxProfileBytes) return {};
  const std::optional<std::string> zipped = FromBase64(encodedProfile);
  std::optional<std::string> json = zipped ? Ungzip(*zipped, maxProfileBytes) : std::nullopt;
  std::optional<UserProfile> profile = json ? ReadRecord<UserProfile>(std::move(*json)) : std::nullopt;
  if (profile && profile->name.size() > maxNameBytes) profile->name.clear();
  return profile;
}

// Stores the points and the rank of a week, unless another week has begun, or the leaderboard has fewer points than the
// player.
void ApplyRiftScore(int weekNo, const RankScore& score) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || score.score < rift.RiftPoint) return;
  const bool hasRankChanged = score.rank != rift.RiftRank && (rift.RiftRank >= 0 || score.rank != 0);
  rift.SetRiftRankRecordFromServer(score.rank, score.score);
  if (hasRankChanged) RankDataManager::Instance()->riftNotification.Emit(RiftNotification::ChangeRank);
}

// Updates the player's rank from a page of this week's leaderboard. If his last known rank is on this page, but he
// isn't, other players have overtaken him: his new rank is then at best the one after this page.
void ApplyRiftRank(int weekNo, const std::vector<UserRankInfo>& page) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || page.empty()) return;
  const auto playerEntry = std::ranges::find(page, NorvaneService::GetUserIndex(), &UserRankInfo::userID);
  if (playerEntry != page.end() && playerEntry->score >= rift.RiftPoint)
    rift.SetRiftRankRecordFromServer(playerEntry->rank, playerEntry->score);
  if (playerEntry == page.end() && rift.RiftRank >= page.front().rank && rift.RiftRank <= page.back().rank)
    rift.SetRiftRankRecordFromServer(page.back().rank + 1, rift.RiftPoint);
}

// Grants results by mail whose claim reached the server although the response was lost. The server reports the latest
// unclaimed week, so claims of later weeks have arrived. Claims of earlier weeks may still be on their way.
void ResolveLostClaims(const RiftRankState& week) {
  for (const RiftClaim& claim : std::vector(Rift().ClaimList))
    if (claim.WeekNo > week.prevWeekNo) RiftResult::Claim(claim.WeekNo, claim.Rank, claim.Score, week.weekNo, true);
}

// Handles points that the player won without a server, which the server lacks. If their week is over, the rewards come
// by mail. Points of the running week are sent to the server.
void MoveLocalPointsToServer(const RiftRankState& week) {
  UserRiftData& rift = Rift();
  if (rift.AlonePoint == 0 || rift.WeekNo == week.prevWeekNo) return;
  if (rift.WeekNo > 0 && rift.WeekNo < week.weekNo)
    RiftResult::Claim(rift.WeekNo, rift.RiftRank, rift.RiftPoint, week.weekNo, true);
  else if (week.weekState == 1)
    rift.MoveLocalPointToUnsent(week.weekNo, maxPointsPerRequest);
}

// The header "Won" of rift requests: the number of the week, then the number and the points of each session whose
// points the leaderboard may lack.
std::string GetWonPoints() {
  std::string header = std::to_string(Rift().UnsentWeekNo);
  BigInteger remainingPoints = maxPointsPerRequest;
  for (const RiftSessionPoints& session : Rift().GainList) {
    const BigInteger points = std::min(session.Point, remainingPoints);
    header += fmt::format(" {} {}", session.No, points.ToString());
    remainingPoints -= points;
  }
  return header;
}

// Whether the response contains the player's total. If the server refuses, and the player has no rank there, the total
// is 0.
bool IsTotalKnown(const RankScore& score, bool hasRank) {
  return score.outcome == Outcome::Done || (score.outcome == Outcome::Refused && !hasRank);
}

std::string EncodeProfile() { return ToBase64(Gzip(ToJson(GetPlayerProfile()))); }

int GetClearedFloors() { return UserDataManager::GetDungeonLv(tower) - 1; }

bool HasField(const Http::Form& form, std::string_view fieldName) {
  return std::ranges::find(form, fieldName, &Http::Form::value_type::first) != form.end();
}
bool IsTowerRequest(const Http::Form& form) { return HasField(form, "rankBoard"); }

// Raises the player's level in the tower if the leaderboard has more floors, which he has cleared on another device.
void ApplyClearedFloors(const BigInteger& floors) {
  const int maxLevel = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  const int level = std::min(floors, BigInteger(maxLevel)).ToInt() + 1;
  if (level > UserDataManager::GetDungeonLv(tower)) UserDataManager::SetDungeonLv(tower, level);
}
}  // namespace

int RiftRankState::GetRemainTime() const { return endTime - TimeManager::GetCurrentTime(true); }

// ---- requests ----

Routine RankDataManager::GetResponse(std::string name, Http::Form form, float maxAge, RankResponseCallback onResponse) {
  std::string key = name;
  for (const auto& [field, value] : form) key += "&" + value;
  const auto cached = responseCache_.find(key);
  if (cached != responseCache_.end() && GetWorld().time.real - cached->second.receivedAt < maxAge) {
    const ServerResponse response = cached->second.response;
    co_await NextFrame();
    onResponse(response, false);
    co_return;
  }

  const Handle<UserDataManager> userData = UserDataManager::Instance();  // becomes null if another save is loaded
  // A slow server gets its full time, even if it hasn't responded to another request for a while.
  const double timeoutAt =
      GetWorld().time.real + GetTimeout(IsTowerRequest(form) ? Server::Board : Server::Rift, timeout, timeout);
  Future<ServerResponse> result;
  sendToServer(name, form, result);
  co_await NextFrame();
  while (!result.HasValue() && GetWorld().time.real < timeoutAt) co_await NextFrame();
  const ServerResponse response = result.HasValue() && userData ? result.Get() : ServerResponse();
  if (maxAge == 0) responseCache_.clear();  // the request may have changed the leaderboards
  if (maxAge > 0) {
    // A failed response doesn't replace the last good one.
    CachedResponse& cachedResponse = responseCache_[key];
    cachedResponse.receivedAt = GetWorld().time.real;
    if (response.GetCode() == 1 || cachedResponse.response.GetCode() != 1) cachedResponse.response = response;
  }
  onResponse(response, true);
}

void RankDataManager::SendRankRequest(const std::string& name, Http::Form form, RankResponseCallback onResponse,
                                      float maxAge) {
  form.insert(form.begin(), {"userID", ToBase64(NorvaneService::GetUserIndex())});
  Start(GetResponse(name, std::move(form), maxAge, std::move(onResponse)));
}

void RankDataManager::RequestScore(const std::string& name, Http::Form form, std::function<void(RankScore)> onResponse,
                                   float maxAge) {
  const auto onScoreResponse = [onResponse = std::move(onResponse)](ServerResponse response, bool isFresh) {
    RankScore score{.code = response.GetCode(), .isFresh = isFresh};
    if (score.code == 1) score.rank = response.ReadInt(), score.score = response.ReadBigInteger();
    score.outcome = response.GetOutcome();
    onResponse(score.outcome == Outcome::NoResponse ? RankScore() : score);
  };
  SendRankRequest(name, std::move(form), onScoreResponse, maxAge);
}

// ---- the rift's week ----

void RankDataManager::RequestRiftGetWeekState(int weekNo, std::function<void(Outcome)> onResponse) {
  if (Rift().UnsentPoint == 0) return RequestWeek(weekNo, std::move(onResponse));
  SendRiftPoints([this, weekNo, onResponse = std::move(onResponse)](RankScore) { RequestWeek(weekNo, onResponse); });
}

void RankDataManager::RequestWeek(int weekNo, std::function<void(Outcome)> onResponse) {
  const auto onWeekResponse = [this, weekNo, claims = claimCount_, onResponse = std::move(onResponse)](
                                  ServerResponse response, bool) {
    // This response still offers a result that was claimed meanwhile.
    if (claims != claimCount_) return RequestWeek(weekNo, onResponse);
    std::optional<RiftRankState> week = response.GetCode() == 1 ? ReadWeek(response) : std::nullopt;
    // A battle belongs to the week in which it began. So the new week is ignored until the player leaves the battle,
    // which requests the week again.
    if (week && week->weekNo != Rift().WeekNo && Session::Current().GameStep == GameStep::InGame) week.reset();
    if (week) {
      SetWeek(*week);
    } else {
      // A running week continues if no response came. Otherwise the week is unknown, and the game tries again in a
      // minute.
      const bool weekContinues = !response.IsValid() && currentState.IsOpen() && currentState.weekNo == Rift().WeekNo;
      if (!weekContinues) currentState = {.endTime = TimeManager::GetCurrentTime(true) + TimeManager::Minute};
      riftStateUpdateNotification.Emit();
      UserScheduleManager::ActiveRiftRankingReset();
    }
    if (onResponse) onResponse(week ? Outcome::Done : response.IsValid() ? Outcome::Refused : Outcome::NoResponse);
  };
  SendRankRequest("riftGetRankState", {{"weekNo", std::to_string(weekNo)}}, onWeekResponse);
}

void RankDataManager::SetWeek(const RiftRankState& week) {
  const bool hadEndedBefore = currentState.prevWeekNo >= 1 || currentState.weekState == 2;
  currentState = week;
  // If the server still reports a week that is over by the game clock, the game asks again in a minute.
  if (week.GetRemainTime() < 0) currentState.endTime = TimeManager::GetCurrentTime(true) + TimeManager::Minute;
  ResolveLostClaims(week);
  if (HasServer(Server::Rift)) MoveLocalPointsToServer(week);
  UserRiftData& rift = Rift();
  if (rift.WeekNo != week.weekNo && week.prevWeekNo < 1) rift.ResetWeekInfo(week.weekNo);
  riftStateUpdateNotification.Emit();
  UserScheduleManager::ActiveRiftRankingReset();

  const bool hasEnded = week.prevWeekNo >= 1 || week.weekState == 2;
  if (hasEnded && !hadEndedBefore) riftNotification.Emit(RiftNotification::Finish);
  // The last-day notification is shown after the one about the rank.
  if (currentState.IsOpen()) RefreshRiftRank([this] { NotifyLastDay(); });
}

void RankDataManager::NotifyLastDay() {
  UserRiftData& rift = Rift();
  if (rift.NotifyTime || !currentState.IsOpen() || currentState.GetRemainTime() >= TimeManager::Day) return;
  rift.NotifyTime = true;
  rift.Save(false);
  riftNotification.Emit(RiftNotification::TimeLeft);
}

void RankDataManager::RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome)> onResponse) {
  isClaiming_ = true;
  Start(SendClaim(weekNo, std::move(onResponse)));
}

Routine RankDataManager::SendClaim(int weekNo, std::function<void(Outcome)> onResponse) {
  const bool isRepeated = Rift().IsClaimed(weekNo);
  if (HasServer(Server::Rift) && currentState.prevWeekNo == weekNo) {
    Rift().AddClaim({weekNo, currentState.prevWeekRank, currentState.prevWeekScore});
    co_await WaitForSave();
  }
  const auto onClaimResponse = [this, weekNo, isRepeated, onResponse](const ServerResponse& response, bool) {
    isClaiming_ = false;
    Outcome outcome = response.GetOutcome();
    // The result comes by mail.
    if (outcome == Outcome::Done && currentState.prevWeekNo != weekNo) outcome = Outcome::Refused;
    if (outcome == Outcome::Done) {
      currentState.prevWeekNo = currentState.prevWeekRank = currentState.prevWeekGrade = 0;
      ++claimCount_;
    }
    // If there was an earlier claim without a response, the server may refuse this one because it has received that.
    // The next response about the week tells whether it has.
    if (response.GetOutcome() == Outcome::Refused && !isRepeated) Rift().RemoveClaim(weekNo);
    onResponse(outcome);
    if (outcome == Outcome::Done) NotifyLastDay();  // of the week that opens with this claim
  };
  SendRankRequest("riftCompleteRankReward", {{"weekNo", std::to_string(weekNo)}}, onClaimResponse);
}

// ---- scores ----

void RankDataManager::RequestRiftSendScore(int weekNo, const BigInteger& score,
                                           std::function<void(RankScore)> onResponse) {
  RequestScore("riftUpdateScore",
               {{"weekNo", std::to_string(weekNo)}, {"score", score.ToString()}, {"Won:", GetWonPoints()}},
               std::move(onResponse));
}

void RankDataManager::SendRiftPoints(std::function<void(RankScore)> onResponse) {
  unsentCallbacks_.push_back(std::move(onResponse));
  if (unsentCallbacks_.size() == 1) CheckTotalAndSendPoints();  // otherwise they are being sent already
}

void RankDataManager::CheckTotalAndSendPoints() {
  if (!HasServer(Server::Rift)) return (void)Start(SendUnsentPoints());
  const auto onTotalResponse = [this](RankScore total) {
    UserRiftData& rift = Rift();
    if (!IsTotalKnown(total, rift.RiftRank >= 1)) return CallUnsentCallbacks(RankScore());
    // The points have arrived, only the response was lost.
    if (rift.SentPoint > 0 && total.score >= rift.SentFrom + rift.SentPoint) {
      ApplyRiftScore(rift.UnsentWeekNo, total);
      rift.RemoveUnsentPoint(rift.SentPoint);
    }
    if (rift.UnsentPoint == 0) return CallUnsentCallbacks(total);
    rift.SetSentPoint(total.score);
    Start(SendUnsentPoints());
  };
  RequestScore("riftGetMyRank", {{"Won:", GetWonPoints()}}, onTotalResponse);
}

Routine RankDataManager::SendUnsentPoints() {
  const BigInteger sentPoints = Rift().UnsentPoint;
  const int weekNo = Rift().UnsentWeekNo;
  const bool isLocal = !HasServer(Server::Rift);
  if (!isLocal) co_await WaitForSave();
  const auto onScoreResponse = [this, weekNo, sentPoints, isLocal](RankScore score) {
    const bool isCounted = score.outcome == Outcome::Done;
    if (isCounted) ApplyRiftScore(weekNo, score);
    if (isCounted || score.code == -1) {
      if (isCounted && isLocal && weekNo == Rift().WeekNo) Rift().AddLocalPoint(sentPoints);
      if (weekNo == Rift().UnsentWeekNo)
        isCounted ? Rift().RemoveUnsentPoint(sentPoints) : DiscardRiftPoints(sentPoints);
      if (Rift().UnsentPoint > 0) return CheckTotalAndSendPoints();  // a battle has ended meanwhile
    }
    CallUnsentCallbacks(score);
  };
  RequestRiftSendScore(weekNo, sentPoints, onScoreResponse);
}

void RankDataManager::DiscardRiftPoints(const BigInteger& points) {
  Rift().RemoveUnsentPoint(points);
  ShowToast(FormatText(Translate("Desc_Rift_TimeOverPointReset"),
                       Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint)));
}

void RankDataManager::CallUnsentCallbacks(const RankScore& score) {
  for (const auto& callback : std::exchange(unsentCallbacks_, {})) callback(score);
}

Routine RankDataManager::WaitForSave() {
  const std::function<bool()> isOnDisk = UserDataManager::SaveToDisk();
  for (const double timeoutAt = GetWorld().time.real + timeout; !isOnDisk() && GetWorld().time.real < timeoutAt;)
    co_await NextFrame();
}

void RankDataManager::RequestRiftGetMyRank(std::function<void(RankScore)> onResponse) {
  RequestScore("riftGetMyRank", {}, std::move(onResponse), ownRankCacheSeconds);
}

void RankDataManager::RefreshRiftRank(std::function<void()> onDone) {
  if (Rift().UnsentPoint > 0) return SendRiftPoints([onDone = std::move(onDone)](const RankScore&) { onDone(); });
  RequestRiftGetMyRank([weekNo = Rift().WeekNo, onDone = std::move(onDone)](const RankScore& score) {
    if (score.isFresh && score.outcome == Outcome::Done) ApplyRiftScore(weekNo, score);
    onDone();
  });
}

void RankDataManager::SendTowerFloors(std::function<void(RankScore)> onResponse) {
  floorsCallbacks_.push_back(std::move(onResponse));
  if (floorsCallbacks_.size() > 1) return;  // they are being sent already
  const auto endRequest = [this](RankScore score) {
    areFloorsConfirmed_ = score.outcome == Outcome::Done;
    if (areFloorsConfirmed_ && HasServer(Server::Board)) UserDataManager::UserInfinityData.SetOnServer();
    for (const auto& callback : std::exchange(floorsCallbacks_, {})) callback(score);
  };
  const auto onTotalResponse = [this, endRequest](RankScore total) {
    const BigInteger missing = GetClearedFloors() - total.score;
    if (!IsTotalKnown(total, UserDataManager::UserInfinityData.IsOnServer) || missing <= 0) return endRequest(total);
    RequestRankSendScore(RankType::infinityTower, missing, endRequest);
  };
  RequestScore("getMyRank", {{"rankBoard", Name(RankType::infinityTower)}}, onTotalResponse);
}

void RankDataManager::SendMissingFloors() {
  if (areFloorsConfirmed_ || !HasServer(Server::Board) || GetClearedFloors() < 1 || UserDataManager::IsCheater() == 1)
    return;
  SendTowerFloors([](const RankScore& score) {
    if (score.outcome == Outcome::Done) UserDataManager::UserInfinityData.SetInfinityTowerRank(score.rank);
  });
}

void RankDataManager::LoadComplete() {
  areFloorsConfirmed_ = false;  // another save may have been loaded
  SendMissingFloors();
  RequestUpdateUserInfo();  // the profile may have changed while there was no server, or before the game was closed
  SceneSingleton::LoadComplete();
}

void RankDataManager::RequestRankSendScore(RankType rankBoard, const BigInteger& score,
                                           std::function<void(RankScore)> onResponse) {
  RequestScore(
      "updateRankScore",
      {{"rankBoard", Name(rankBoard)}, {"score", score.ToString()}, {"Won:", std::to_string(GetClearedFloors())}},
      std::move(onResponse));
}

void RankDataManager::RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> onResponse) {
  RequestScore("getMyRank", {{"rankBoard", Name(rankBoard)}}, std::move(onResponse), ownRankCacheSeconds);
}

// ---- the player's profile ----

void RankDataManager::RequestUpdateUserInfo() {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  const bool hasLeaderboard = table.IsOpenDungen(tower, 1) || table.IsOpenDungen(StageType::Dungeon_Rift, 1);
  if (hasLeaderboard && HasServer(Server::Rift) && !profileUpload_.IsRunning()) profileUpload_ = Start(UploadProfile());
}

void RankDataManager::OnQuitting() {
  constexpr float timeout = 1;  // seconds
  if (profileUpload_.IsRunning())
    SendRequestAndWait("updateuserinfo",
                       {{"userID", NorvaneService::GetEncodedUserKey()}, {"userInfo", EncodeProfile()}}, timeout);
}

Routine RankDataManager::UploadProfile() {
  co_await RealSeconds(float(std::max(0.0, profileUploadedAt_ + profileUploadInterval - GetWorld().time.real)));
  profileUploadedAt_ = GetWorld().time.real;
  SendRankRequest("updateuserinfo", {{"userInfo", EncodeProfile()}}, [](const ServerResponse&, bool) {});
}

// ---- lists ----

// If a response is cut off, the entries before that point are used.
std::vector<UserRankInfo> RankDataManager::ReadEntries(ServerResponse& response, bool isTower) {
  constexpr int maxEntries = 200;
  std::vector<UserRankInfo> entries;
  const std::string playerKey = NorvaneService::GetUserIndex();
  for (int count = std::min(response.ReadInt(), maxEntries); count > 0; --count) {
    UserRankInfo entry{.userID = response.ReadText()};
    entry.rank = response.ReadInt();
    entry.score = response.ReadBigInteger();
    const std::string profile = response.ReadText();
    if (!response.IsValid()) break;
    entry.userInfo = entry.userID == playerKey ? GetPlayerProfile() : ReadProfile(profile);
    if (isTower && entry.userID == playerKey) {
      ApplyClearedFloors(entry.score);
      UserDataManager::UserInfinityData.SetInfinityTowerRank(entry.rank);
    }
    entries.push_back(std::move(entry));
  }
  return entries;
}

void RankDataManager::RequestList(const std::string& name, Http::Form form, std::function<void(RankList)> onResponse) {
  const bool isTower = IsTowerRequest(form), hasPage = HasField(form, "page");
  const auto onListResponse = [isTower, hasPage, onResponse = std::move(onResponse)](ServerResponse response,
                                                                                     bool isFresh) {
    RankList list{.outcome = response.GetOutcome(), .isFresh = isFresh};
    if (hasPage) response.ReadInt();
    if (list.outcome == Outcome::Done) list.entries = ReadEntries(response, isTower);
    onResponse(std::move(list));
  };
  SendRankRequest(name, std::move(form), onListResponse, listCacheSeconds);
}

void RankDataManager::RequestRiftGetRankListPage(int page, std::function<void(RankList)> onResponse) {
  const auto onListResponse = [this, weekNo = Rift().WeekNo, onResponse = std::move(onResponse)](RankList list) {
    if (list.isFresh) ApplyRiftRank(weekNo, list.entries);
    onResponse(std::move(list));
  };
  RequestList("riftGetRankListPage", {{"page", std::to_string(page)}}, onListResponse);
}
void RankDataManager::RequestRiftGetRankListCount(int count, std::function<void(RankList)> onResponse) {
  RequestList("riftGetRankListCount", {{"count", std::to_string(count)}}, std::move(onResponse));
}
void RankDataManager::RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> onResponse) {
  RequestList("getRankListPage", {{"rankBoard", Name(rankBoard)}, {"page", std::to_string(page)}},
              std::move(onResponse));
}
void RankDataManager::RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> onResponse) {
  RequestList("getRankListCount", {{"rankBoard", Name(rankBoard)}, {"count", std::to_string(count)}},
              std::move(onResponse));
}

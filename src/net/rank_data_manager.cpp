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
#include "playerdata/rules/own_profile.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/hooks.h"
#include "tables/dungeon.h"
#include "tables/language.h"

COMPONENT(RankDataManager)

namespace {
constexpr float listCacheSeconds = 60, ownRankCacheSeconds = 120;  // real seconds in which an answer still holds
constexpr int mostAtOnce = 600'000;                                // points that a server takes
constexpr StageType tower = StageType::Dungeon_InfinityTower;
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

const bool hooked = [] {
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

std::optional<RiftRankState> ReadWeek(ServerResponse& reply) {
  const DateTime serverTime = reply.Time();
  const std::optional<RiftWeekRecord> record = ReadRecord<RiftWeekRecord>(reply.Text());
  if (!record || record->weekNo < 1) {
    LogError("RequestRiftGetWeekState: There is no week where one should be");
    return {};
  }
  if (serverTime != DateTime()) TimeManager::Instance()->SetServerTime(double(serverTime.milliseconds));
  constexpr double lastSecond = 8e9;
  const double end = record->endTime >= 0 && record->endTime <= lastSecond ? record->endTime : 0;
  return RiftRankState{
      .weekNo = record->weekNo,
      .weekState = record->weekState,
      .endTime = TimeManager::GetTimeFromDateTime({int64_t(end * 1000), true}) + TimeManager::Instance()->AddTime(),
      .prevWeekNo = record->prevWeekNo,
      .prevWeekRank = record->prevWeekRank,
      .prevWeekGrade = record->prevWeekGrade,
      .prevWeekScore = record->prevWeekScore};
}

// As other players' games have sent it. It holds some hundred bytes.
std::optional<UserProfile> ReadProfile(const std::string& blob) {
  constexpr size_t largest = 16 << 10, longestName = 64;
  if (blob.size() > largest) return {};
  const std::optional<std::string> zipped = FromBase64(blob);
  std::optional<std::string> json = zipped ? Ungzip(*zipped, largest) : std::nullopt;
  std::optional<UserProfile> profile = json ? ReadRecord<UserProfile>(std::move(*json)) : std::nullopt;
  if (profile && profile->name.size() > longestName) profile->name.clear();
  return profile;
}

// The points of a week, unless it is over meanwhile, or the board knows fewer.
void ApplyRiftScore(int weekNo, const RankScore& score) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || score.score < rift.RiftPoint) return;
  const bool isNews = score.rank != rift.RiftRank && (rift.RiftRank >= 0 || score.rank != 0);
  rift.SetRiftRankRecordFromServer(score.rank, score.score);
  if (isNews) RankDataManager::Instance()->riftNotification.Emit(RiftNotice::ChangeRank);
}

// The player's place as a page of this week's board shows it: on the page, or at best right behind it.
void ApplyRiftRank(int weekNo, const std::vector<UserRankInfo>& page) {
  UserRiftData& rift = Rift();
  if (weekNo != rift.WeekNo || page.empty()) return;
  const auto own = std::ranges::find(page, NorvaneService::GetUserIndex(), &UserRankInfo::userID);
  if (own != page.end() && own->score >= rift.RiftPoint) rift.SetRiftRankRecordFromServer(own->rank, own->score);
  if (own == page.end() && rift.RiftRank >= page.front().rank && rift.RiftRank <= page.back().rank)
    rift.SetRiftRankRecordFromServer(page.back().rank + 1, rift.RiftPoint);
}

// Results whose claim a server has heard, though its answer was lost. It offers the latest one that wasn't claimed:
// what is newer than that has been heard. The others can't be told yet: a claim may still be on its way.
void ResolveLostClaims(const RiftRankState& week) {
  for (const RiftClaim& claim : std::vector(Rift().ClaimList))
    if (claim.WeekNo > week.prevWeekNo) RiftResult::Claim(claim.WeekNo, claim.Rank, claim.Score, week.weekNo, true);
}

// What was won before there was a server, which knows nothing of it: a week that is over pays by mail, the running one
// goes on there.
void BringToServer(const RiftRankState& week) {
  UserRiftData& rift = Rift();
  if (rift.AlonePoint == 0 || rift.WeekNo == week.prevWeekNo) return;
  if (rift.WeekNo > 0 && rift.WeekNo < week.weekNo)
    RiftResult::Claim(rift.WeekNo, rift.RiftRank, rift.RiftPoint, week.weekNo, true);
  else if (week.weekState == 1)
    rift.MoveLocalPointToUnsent(week.weekNo, mostAtOnce);
}

// What the rift's board may not know yet: the week, then each gain with its points.
std::string WonInRift() {
  std::string won = std::to_string(Rift().UnsentWeekNo);
  BigInteger room = mostAtOnce;
  for (const RiftSessionPoints& gain : Rift().GainList) {
    const BigInteger points = std::min(gain.Point, room);
    won += fmt::format(" {} {}", gain.No, points.ToString());
    room -= points;
  }
  return won;
}

// Whether a board has told how many points it holds: none for who has no rank there, if it refuses.
bool IsTotal(const RankScore& board, bool hasRank) {
  return board.how == Outcome::Done || (board.how == Outcome::Refused && !hasRank);
}

std::string ProfileText() { return ToBase64(Gzip(WriteText(GetPlayerProfile()))); }

int ClearedFloors() { return UserDataManager::GetDungeonLv(tower) - 1; }

bool Has(const Http::Form& form, std::string_view field) {
  return std::ranges::find(form, field, &Http::Form::value_type::first) != form.end();
}
bool IsOfTower(const Http::Form& form) { return Has(form, "rankBoard"); }

// A board may know of floors that were cleared elsewhere.
void ApplyClearedFloors(const BigInteger& floors) {
  const int last = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  const int level = std::min(floors, BigInteger(last)).ToInt() + 1;
  if (level > UserDataManager::GetDungeonLv(tower)) UserDataManager::SetDungeonLv(tower, level);
}
}  // namespace

int RiftRankState::GetRemainTime() const { return endTime - TimeManager::GetCurrentTime(true); }

// ---- questions ----

Routine RankDataManager::Exchange(std::string question, Http::Form form, float window, RankResponseCallback heard) {
  std::string key = question;
  for (const auto& [field, value] : form) key += "&" + value;
  const auto known = known_.find(key);
  if (known != known_.end() && GetWorld().time.real - known->second.at < window) {
    const ServerResponse reply = known->second.reply;
    co_await NextFrame();
    heard(reply, false);
    co_return;
  }

  const Handle<UserDataManager> diner = UserDataManager::Instance();  // another save comes with another one
  // A slow board may take all of its time, also while it answers somebody else.
  const double until =
      GetWorld().time.real + GetTimeout(IsOfTower(form) ? Server::Board : Server::Rift, patience, patience);
  Future<ServerResponse> answer;
  server(question, form, answer);
  co_await NextFrame();
  while (!answer.HasValue() && GetWorld().time.real < until) co_await NextFrame();
  const ServerResponse reply = answer.HasValue() && diner ? answer.Get() : ServerResponse();
  if (window == 0) known_.clear();  // it may have changed what the others say
  if (window > 0) {
    // One that failed doesn't hide the last good one.
    CachedResponse& last = known_[key];
    last.at = GetWorld().time.real;
    if (reply.Code() == 1 || last.reply.Code() != 1) last.reply = reply;
  }
  heard(reply, true);
}

void RankDataManager::SendRankRequest(const std::string& question, Http::Form form, RankResponseCallback heard,
                                      float window) {
  form.insert(form.begin(), {"userID", ToBase64(NorvaneService::GetUserIndex())});
  Start(Exchange(question, std::move(form), window, std::move(heard)));
}

void RankDataManager::RequestScore(const std::string& question, Http::Form form,
                                   std::function<void(RankScore)> answered, float window) {
  const auto heard = [answered = std::move(answered)](ServerResponse reply, bool isNews) {
    RankScore score{.code = reply.Code(), .isFresh = isNews};
    if (score.code == 1) score.rank = reply.Int(), score.score = reply.Big();
    score.how = reply.How();
    answered(score.how == Outcome::NoResponse ? RankScore() : score);
  };
  SendRankRequest(question, std::move(form), heard, window);
}

// ---- the rift's week ----

void RankDataManager::RequestRiftGetWeekState(int weekNo, std::function<void(Outcome)> answered) {
  if (Rift().UnsentPoint == 0) return AskWeek(weekNo, std::move(answered));
  SendRiftPoints([this, weekNo, answered = std::move(answered)](RankScore) { AskWeek(weekNo, answered); });
}

void RankDataManager::AskWeek(int weekNo, std::function<void(Outcome)> answered) {
  const auto heard = [this, weekNo, claims = claims_, answered = std::move(answered)](ServerResponse reply, bool) {
    if (claims != claims_) return AskWeek(weekNo, answered);  // it still offers what was taken meanwhile
    std::optional<RiftRankState> week = reply.Code() == 1 ? ReadWeek(reply) : std::nullopt;
    // A battle belongs to the week in which it began: whoever comes home from it asks for the next one.
    if (week && week->weekNo != Rift().WeekNo && Session::Current().GameStep == GameStep::InGame) week.reset();
    if (week) {
      SetWeek(*week);
    } else {
      // Silence ends no week that runs. Else somebody may know more in a minute.
      const bool isKnown = !reply.IsWhole() && currentState.IsOpen() && currentState.weekNo == Rift().WeekNo;
      if (!isKnown) currentState = {.endTime = TimeManager::GetCurrentTime(true) + TimeManager::Minute};
      riftStateUpdateNotification.Emit();
      UserScheduleManager::ActiveRiftRankingReset();
    }
    if (answered) answered(week ? Outcome::Done : reply.IsWhole() ? Outcome::Refused : Outcome::NoResponse);
  };
  SendRankRequest("riftGetRankState", {{"weekNo", std::to_string(weekNo)}}, heard);
}

void RankDataManager::SetWeek(const RiftRankState& week) {
  const bool hadEnded = currentState.prevWeekNo >= 1 || currentState.weekState == 2;
  currentState = week;
  // A board that is slower than the clock is asked again in a minute.
  if (week.GetRemainTime() < 0) currentState.endTime = TimeManager::GetCurrentTime(true) + TimeManager::Minute;
  ResolveLostClaims(week);
  if (HasServer(Server::Rift)) BringToServer(week);
  UserRiftData& rift = Rift();
  if (rift.WeekNo != week.weekNo && week.prevWeekNo < 1) rift.ResetWeekInfo(week.weekNo);
  riftStateUpdateNotification.Emit();
  UserScheduleManager::ActiveRiftRankingReset();

  const bool hasEnded = week.prevWeekNo >= 1 || week.weekState == 2;
  if (hasEnded && !hadEnded) riftNotification.Emit(RiftNotice::Finish);
  if (currentState.IsOpen()) RefreshRiftRank([this] { NotifyLastDay(); });  // the greater news come last
}

void RankDataManager::NotifyLastDay() {
  UserRiftData& rift = Rift();
  if (rift.NotifyTime || !currentState.IsOpen() || currentState.GetRemainTime() >= TimeManager::Day) return;
  rift.NotifyTime = true;
  rift.Save(false);
  riftNotification.Emit(RiftNotice::TimeLeft);
}

void RankDataManager::RequestRiftCompleteRankReward(int weekNo, std::function<void(Outcome)> answered) {
  isClaiming_ = true;
  Start(Claim(weekNo, std::move(answered)));
}

Routine RankDataManager::Claim(int weekNo, std::function<void(Outcome)> answered) {
  const bool isRepeated = Rift().IsClaimed(weekNo);
  if (HasServer(Server::Rift) && currentState.prevWeekNo == weekNo) {
    Rift().AddClaim({weekNo, currentState.prevWeekRank, currentState.prevWeekScore});
    co_await OnDisk();
  }
  const auto heard = [this, weekNo, isRepeated, answered](const ServerResponse& reply, bool) {
    isClaiming_ = false;
    Outcome how = reply.How();
    if (how == Outcome::Done && currentState.prevWeekNo != weekNo) how = Outcome::Refused;  // it comes by mail
    if (how == Outcome::Done) {
      currentState.prevWeekNo = currentState.prevWeekRank = currentState.prevWeekGrade = 0;
      ++claims_;
    }
    // An earlier try that nobody answered may have been heard. Then the week tells.
    if (reply.How() == Outcome::Refused && !isRepeated) Rift().RemoveClaim(weekNo);
    answered(how);
    if (how == Outcome::Done) NotifyLastDay();  // of the week that opens with it
  };
  SendRankRequest("riftCompleteRankReward", {{"weekNo", std::to_string(weekNo)}}, heard);
}

// ---- scores ----

void RankDataManager::RequestRiftSendScore(int weekNo, const BigInteger& score,
                                           std::function<void(RankScore)> answered) {
  RequestScore("riftUpdateScore",
               {{"weekNo", std::to_string(weekNo)}, {"score", score.ToString()}, {"Won:", WonInRift()}},
               std::move(answered));
}

void RankDataManager::SendRiftPoints(std::function<void(RankScore)> answered) {
  unsentCallbacks_.push_back(std::move(answered));
  if (unsentCallbacks_.size() == 1) SendUnsent();  // else they are on their way
}

void RankDataManager::SendUnsent() {
  if (!HasServer(Server::Rift)) return (void)Start(PostUnsent());
  const auto heard = [this](RankScore board) {
    UserRiftData& rift = Rift();
    if (!IsTotal(board, rift.RiftRank >= 1)) return EndUnsent(RankScore());
    if (rift.SentPoint > 0 && board.score >= rift.SentFrom + rift.SentPoint) {  // only the answer was lost
      ApplyRiftScore(rift.UnsentWeekNo, board);
      rift.RemoveUnsentPoint(rift.SentPoint);
    }
    if (rift.UnsentPoint == 0) return EndUnsent(board);
    rift.SetSentPoint(board.score);
    Start(PostUnsent());
  };
  RequestScore("riftGetMyRank", {{"Won:", WonInRift()}}, heard);
}

Routine RankDataManager::PostUnsent() {
  const BigInteger sent = Rift().UnsentPoint;
  const int weekNo = Rift().UnsentWeekNo;
  const bool isAlone = !HasServer(Server::Rift);
  if (!isAlone) co_await OnDisk();
  const auto heard = [this, weekNo, sent, isAlone](RankScore score) {
    const bool isCounted = score.how == Outcome::Done;
    if (isCounted) ApplyRiftScore(weekNo, score);
    if (isCounted || score.code == -1) {
      if (isCounted && isAlone && weekNo == Rift().WeekNo) Rift().AddLocalPoint(sent);
      if (weekNo == Rift().UnsentWeekNo) isCounted ? Rift().RemoveUnsentPoint(sent) : LoseRiftPoints(sent);
      if (Rift().UnsentPoint > 0) return SendUnsent();  // a battle has ended meanwhile
    }
    EndUnsent(score);
  };
  RequestRiftSendScore(weekNo, sent, heard);
}

void RankDataManager::LoseRiftPoints(const BigInteger& points) {
  Rift().RemoveUnsentPoint(points);
  ShowToast(FormatText(Translate("Desc_Rift_TimeOverPointReset"),
                       Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint)));
}

void RankDataManager::EndUnsent(const RankScore& score) {
  for (const auto& ask : std::exchange(unsentCallbacks_, {})) ask(score);
}

Routine RankDataManager::OnDisk() {
  const std::function<bool()> isOnDisk = UserDataManager::OnDisk();
  for (const double until = GetWorld().time.real + patience; !isOnDisk() && GetWorld().time.real < until;)
    co_await NextFrame();
}

void RankDataManager::RequestRiftGetMyRank(std::function<void(RankScore)> answered) {
  RequestScore("riftGetMyRank", {}, std::move(answered), ownRankCacheSeconds);
}

void RankDataManager::RefreshRiftRank(std::function<void()> done) {
  if (Rift().UnsentPoint > 0) return SendRiftPoints([done = std::move(done)](const RankScore&) { done(); });
  RequestRiftGetMyRank([weekNo = Rift().WeekNo, done = std::move(done)](const RankScore& score) {
    if (score.isFresh && score.how == Outcome::Done) ApplyRiftScore(weekNo, score);
    done();
  });
}

void RankDataManager::SendTowerFloors(std::function<void(RankScore)> answered) {
  floorsCallbacks_.push_back(std::move(answered));
  if (floorsCallbacks_.size() > 1) return;  // they are on their way
  const auto tell = [this](RankScore score) {
    areFloorsKnown_ = score.how == Outcome::Done;
    if (areFloorsKnown_ && HasServer(Server::Board)) UserDataManager::UserInfinityData.SetOnServer();
    for (const auto& ask : std::exchange(floorsCallbacks_, {})) ask(score);
  };
  const auto heard = [this, tell](RankScore board) {
    const BigInteger missing = ClearedFloors() - board.score;
    if (!IsTotal(board, UserDataManager::UserInfinityData.IsOnServer) || missing <= 0) return tell(board);
    RequestRankSendScore(RankType::infinityTower, missing, tell);
  };
  RequestScore("getMyRank", {{"rankBoard", Name(RankType::infinityTower)}}, heard);
}

void RankDataManager::SendMissedFloors() {
  if (areFloorsKnown_ || !HasServer(Server::Board) || ClearedFloors() < 1 || UserDataManager::IsCheater() == 1) return;
  SendTowerFloors([](const RankScore& board) {
    if (board.how == Outcome::Done) UserDataManager::UserInfinityData.SetInfinityTowerRank(board.rank);
  });
}

void RankDataManager::LoadComplete() {
  areFloorsKnown_ = false;  // another diner may have come
  SendMissedFloors();
  RequestUpdateUserInfo();  // he may have played alone until now, or left before the last change went out
  SceneSingleton::LoadComplete();
}

void RankDataManager::RequestRankSendScore(RankType rankBoard, const BigInteger& score,
                                           std::function<void(RankScore)> answered) {
  RequestScore("updateRankScore",
               {{"rankBoard", Name(rankBoard)}, {"score", score.ToString()}, {"Won:", std::to_string(ClearedFloors())}},
               std::move(answered));
}

void RankDataManager::RequestGetMyRank(RankType rankBoard, std::function<void(RankScore)> answered) {
  RequestScore("getMyRank", {{"rankBoard", Name(rankBoard)}}, std::move(answered), ownRankCacheSeconds);
}

// ---- the player's profile ----

void RankDataManager::RequestUpdateUserInfo() {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  const bool isSeen = table.IsOpenDungen(tower, 1) || table.IsOpenDungen(StageType::Dungeon_Rift, 1);
  if (isSeen && HasServer(Server::Rift) && !upload_.IsRunning()) upload_ = Start(Upload());
}

void RankDataManager::OnQuitting() {
  constexpr float patience = 1;  // seconds
  if (upload_.IsRunning())
    SendRequestAndWait("updateuserinfo", {{"userID", NorvaneService::GetEncodedUserKey()}, {"userInfo", ProfileText()}},
                       patience);
}

Routine RankDataManager::Upload() {
  co_await RealSeconds(float(std::max(0.0, uploadedAt_ + uploadWindow - GetWorld().time.real)));
  uploadedAt_ = GetWorld().time.real;
  SendRankRequest("updateuserinfo", {{"userInfo", ProfileText()}}, [](const ServerResponse&, bool) {});
}

// ---- lists ----

// Entries are kept up to where an answer breaks off.
std::vector<UserRankInfo> RankDataManager::ReadEntries(ServerResponse& reply, bool isTower) {
  constexpr int most = 200;
  std::vector<UserRankInfo> entries;
  const std::string me = NorvaneService::GetUserIndex();
  for (int count = std::min(reply.Int(), most); count > 0; --count) {
    UserRankInfo entry{.userID = reply.Text()};
    entry.rank = reply.Int();
    entry.score = reply.Big();
    const std::string profile = reply.Text();
    if (!reply.IsWhole()) break;
    entry.userInfo = entry.userID == me ? GetPlayerProfile() : ReadProfile(profile);
    if (isTower && entry.userID == me) {
      ApplyClearedFloors(entry.score);
      UserDataManager::UserInfinityData.SetInfinityTowerRank(entry.rank);
    }
    entries.push_back(std::move(entry));
  }
  return entries;
}

void RankDataManager::AskList(const std::string& question, Http::Form form, std::function<void(RankList)> answered) {
  const bool isTower = IsOfTower(form), hasPage = Has(form, "page");
  const auto heard = [isTower, hasPage, answered = std::move(answered)](ServerResponse reply, bool isNews) {
    RankList list{.how = reply.How(), .isFresh = isNews};
    if (hasPage) reply.Int();
    if (list.how == Outcome::Done) list.entries = ReadEntries(reply, isTower);
    answered(std::move(list));
  };
  SendRankRequest(question, std::move(form), heard, listCacheSeconds);
}

void RankDataManager::RequestRiftGetRankListPage(int page, std::function<void(RankList)> answered) {
  const auto heard = [this, weekNo = Rift().WeekNo, answered = std::move(answered)](RankList list) {
    if (list.isFresh) ApplyRiftRank(weekNo, list.entries);
    answered(std::move(list));
  };
  AskList("riftGetRankListPage", {{"page", std::to_string(page)}}, heard);
}
void RankDataManager::RequestRiftGetRankListCount(int count, std::function<void(RankList)> answered) {
  AskList("riftGetRankListCount", {{"count", std::to_string(count)}}, std::move(answered));
}
void RankDataManager::RequestGetRankListPage(RankType rankBoard, int page, std::function<void(RankList)> answered) {
  AskList("getRankListPage", {{"rankBoard", Name(rankBoard)}, {"page", std::to_string(page)}}, std::move(answered));
}
void RankDataManager::RequestGetRankListCount(RankType rankBoard, int count, std::function<void(RankList)> answered) {
  AskList("getRankListCount", {{"rankBoard", Name(rankBoard)}, {"count", std::to_string(count)}}, std::move(answered));
}

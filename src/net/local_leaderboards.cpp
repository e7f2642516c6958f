#include "net/local_leaderboards.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdint>

#include "engine/base/log.h"
#include "foundation/runtime/time_manager.h"
#include "net/norvane_service.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "tables/dungeon.h"

namespace {
constexpr int firstWeekStart = 221'270'400;  // 5 January 2026, in seconds of the game clock

UserRiftData& Rift() { return UserDataManager::UserRiftData; }
int GetWeekStart(int week) {
  return int(std::min<int64_t>(firstWeekStart + int64_t(week - 1) * TimeManager::Week, INT32_MAX));
}
int GetWeekAt(int time) { return time < firstWeekStart ? 0 : (time - firstWeekStart) / TimeManager::Week + 1; }
// Returns the latest rift week that the player has reached. Setting the device's clock back doesn't change this week.
int GetLatestWeek() {
  const int zoneOffset = TimeManager::GetCurrentTime(inLocalTime) - TimeManager::GetCurrentTime(inUtc);
  return GetWeekAt((UserDataManager::GetLatestResetDay() + 1) * TimeManager::Day - 1 - zoneOffset);
}
double ToSecondsSince1970(int gameTime) {
  return double(TimeManager::GetTimeToDateTime(gameTime - TimeManager::Instance()->AddTime()).milliseconds) / 1000;
}

// The local leaderboards have no other players, so the rank depends only on the player's score. For example, 2,000
// points in the rift give rank 1001, and 20,000 points give rank 101.
constexpr int worstRiftRank = 2'000'000, worstTowerRank = 30'000;
int EstimateRiftRank(const BigInteger& points) {
  return points > 0 ? (BigInteger(worstRiftRank) / points).ToInt() + 1 : 0;
}
int EstimateTowerRank(const BigInteger& clearedFloors) {
  if (clearedFloors <= 0) return 0;
  const bool hasClearedAll = clearedFloors >= Table_Dungeon::Instance()->DungeonTowerMaxLevel;
  return hasClearedAll ? 1 : (BigInteger(worstTowerRank) / (clearedFloors * clearedFloors)).ToInt() + 1;
}

BigInteger GetClearedFloors() { return UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1; }

BigInteger ReadNumber(const Http::Form& form, std::string_view field) {
  const auto found = std::ranges::find(form, field, &Http::Form::value_type::first);
  return found == form.end() ? 0 : BigInteger::Parse(found->second).value_or(0);
}

std::string MakeScoreResponse(int rank, const BigInteger& score) {
  return fmt::format("1&{}&{}", rank, score.ToString());
}

// Returns a text with the number of entries on the leaderboard, followed by the entries. If the player has a rank, he
// is the only entry. Otherwise there are no entries.
std::string MakeRankEntries(int rank, const BigInteger& score) {
  if (rank < 1) return "0";
  return fmt::format("1&{}&{}&{}&", NorvaneService::GetUserIndex(), rank, score.ToString());
}

// Whether the player can still claim the rewards of his last week in the rift.
bool HasUnclaimedResult() { return Rift().RiftPoint > 0 && Rift().WeekNo > 0 && Rift().WeekNo == Rift().EndedWeekNo; }

// Updates the week of the rift in the player's save, and returns it in the format of a server's response.
std::string UpdateWeekAndMakeResponse() {
  const int now = TimeManager::GetCurrentTime(inUtc);
  if (now == 0) return "0";  // the clock isn't set
  UserRiftData& rift = Rift();
  const bool hasPoints = rift.RiftPoint > 0;
  const int calendarWeek = GetWeekAt(now);
  UserScheduleManager::ActiveDailyReset();  // also detects that a wrong clock has been corrected
  rift.ReopenWeeksFrom(std::max({calendarWeek, GetLatestWeek(), 1}));
  if (hasPoints && rift.WeekNo > 0 && rift.WeekNo < calendarWeek) rift.EndWeek();
  RiftWeekRecord record{.weekNo = std::max(calendarWeek, rift.EndedWeekNo + 1), .weekState = RiftWeekState::Running};
  const bool isBeforeFirstWeek = calendarWeek == 0 && record.weekNo == 1;
  if (isBeforeFirstWeek) record.weekState = RiftWeekState::Pause;
  const int nextWeekNo = isBeforeFirstWeek ? record.weekNo : record.weekNo + 1;
  record.endTime = ToSecondsSince1970(GetWeekStart(nextWeekNo));
  if (HasUnclaimedResult()) {
    record.prevWeekNo = rift.WeekNo;
    record.prevWeekRank = EstimateRiftRank(rift.RiftPoint);
    record.prevWeekScore = rift.RiftPoint;
  } else if (hasPoints && rift.WeekNo != record.weekNo) {
    // The points were won while the clock was ahead, or before any week was known.
    rift.RenumberCurrentWeek(record.weekNo);
  }
  return "1&&" + ToJson(record);
}

std::string RespondToSubmittedScore(int weekOfScore, const BigInteger& score) {
  constexpr const char* weekIsOverCode = "-1";
  const UserRiftData& rift = Rift();
  // `weekOfScore` is the week in which the player won the points. It may be over by now. If it is 0, the week is
  // unknown, and its end can't be checked.
  const bool isWeekOver = weekOfScore > 0 && (weekOfScore <= rift.EndedWeekNo ||
                                              TimeManager::GetCurrentTime(inUtc) >= GetWeekStart(weekOfScore + 1));
  if (weekOfScore != rift.WeekNo || isWeekOver) return weekIsOverCode;
  const BigInteger totalScore = rift.RiftPoint + score;
  return MakeScoreResponse(EstimateRiftRank(totalScore), totalScore);
}
}  // namespace

BigInteger LocalLeaderboards::GetRiftPointsForRank(int rank) { return worstRiftRank / rank + 1; }

int LocalLeaderboards::GetMinFloorsForRank(int rank) {
  int floors = 1;
  while (EstimateTowerRank(floors) > rank) ++floors;
  return floors;
}

std::string LocalLeaderboards::HandleRequest(std::string_view endpoint, const Http::Form& form) {
  const BigInteger riftPoints = Rift().RiftPoint, page = ReadNumber(form, "page");
  const bool isFirstPage = page == 0;
  const std::string riftEntries = isFirstPage ? MakeRankEntries(EstimateRiftRank(riftPoints), riftPoints) : "0";
  const std::string towerEntries =
      isFirstPage ? MakeRankEntries(EstimateTowerRank(GetClearedFloors()), GetClearedFloors()) : "0";
  if (endpoint == "riftGetRankState") return UpdateWeekAndMakeResponse();
  if (endpoint == "riftCompleteRankReward") return HasUnclaimedResult() ? "1" : "0";
  if (endpoint == "riftUpdateScore")
    return RespondToSubmittedScore(ReadNumber(form, "weekNo").ToInt(), ReadNumber(form, "score"));
  if (endpoint == "riftGetMyRank") return MakeScoreResponse(EstimateRiftRank(riftPoints), riftPoints);
  if (endpoint == "riftGetRankListPage") return fmt::format("1&{}&{}", page.ToInt(), riftEntries);
  if (endpoint == "riftGetRankListCount") return "1&" + riftEntries;
  const BigInteger totalFloors = GetClearedFloors() + ReadNumber(form, "score");
  if (endpoint == "updateRankScore" || endpoint == "getMyRank")
    return MakeScoreResponse(EstimateTowerRank(totalFloors), totalFloors);
  if (endpoint == "getRankListPage") return fmt::format("1&{}&{}", page.ToInt(), towerEntries);
  if (endpoint == "getRankListCount") return "1&" + towerEntries;
  LogError("The local leaderboards have no endpoint {}", endpoint);
  return "0";
}

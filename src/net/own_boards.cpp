#include "net/own_boards.h"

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
constexpr int firstWeekStart = 221'270'400;  // 5 January 2026, on the game clock

UserRiftData& Rift() { return UserDataManager::UserRiftData; }
int StartOf(int week) {
  return int(std::min<int64_t>(firstWeekStart + int64_t(week - 1) * TimeManager::Week, INT32_MAX));
}
int WeekAt(int time) { return time < firstWeekStart ? 0 : (time - firstWeekStart) / TimeManager::Week + 1; }
// The latest that the clock has shown, unless it came back from far and that is forgotten.
int LatestWeek() {
  const int ahead = TimeManager::GetCurrentTime(false) - TimeManager::GetCurrentTime(true);
  return WeekAt((UserDataManager::LatestDay() + 1) * TimeManager::Day - 1 - ahead);
}
double SecondsSince1970(int time) {
  return double(TimeManager::GetTimeToDateTime(time - TimeManager::Instance()->AddTime()).milliseconds) / 1000;
}

// A newcomer's first weeks in the rift bring about 2,000 points, the strongest players' 20,000.
constexpr int riftScale = 2'000'000, towerScale = 30'000;
int GetRankInRift(const BigInteger& points) { return points > 0 ? (BigInteger(riftScale) / points).ToInt() + 1 : 0; }
int GetRankInTower(const BigInteger& floors) {
  if (floors > 0 && floors >= Table_Dungeon::Instance()->DungeonTowerMaxLevel) return 1;  // nobody can have more
  return floors > 0 ? (BigInteger(towerScale) / (floors * floors)).ToInt() + 1 : 0;
}

BigInteger ClearedFloors() { return UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1; }

BigInteger Number(const Http::Form& form, std::string_view field) {
  const auto found = std::ranges::find(form, field, &Http::Form::value_type::first);
  return found == form.end() ? 0 : BigInteger::Parse(found->second).value_or(0);
}

std::string Score(int place, const BigInteger& score) { return fmt::format("1&{}&{}", place, score.ToString()); }

// The player, if he has any points. His profile is known without asking.
std::string Entries(int place, const BigInteger& score) {
  if (place < 1) return "0";
  return fmt::format("1&{}&{}&{}&", NorvaneService::GetUserIndex(), place, score.ToString());
}

// An ended week keeps its points until its result is taken.
bool HasResult() { return Rift().RiftPoint > 0 && Rift().WeekNo > 0 && Rift().WeekNo == Rift().EndedWeekNo; }

std::string Week() {
  const int now = TimeManager::GetCurrentTime(true);
  if (now == 0) return "0";  // the clock isn't set
  UserRiftData& rift = Rift();
  const bool hasPoints = rift.RiftPoint > 0;
  const int calendar = WeekAt(now);
  UserScheduleManager::ActiveDailyReset();  // a new day comes first: it tells whether the clock is right again
  rift.ReopenWeeks(std::max({calendar, LatestWeek(), 1}));
  if (hasPoints && rift.WeekNo > 0 && rift.WeekNo < calendar) rift.EndWeek();
  RiftWeekRecord record{.weekNo = std::max(calendar, rift.EndedWeekNo + 1), .weekState = 1};
  const bool isFirstAwaited = calendar == 0 && record.weekNo == 1;
  if (isFirstAwaited) record.weekState = 3;
  record.endTime = SecondsSince1970(StartOf(record.weekNo + !isFirstAwaited));
  if (HasResult()) {
    record.prevWeekNo = rift.WeekNo;
    record.prevWeekRank = GetRankInRift(rift.RiftPoint);
    record.prevWeekScore = rift.RiftPoint;
  } else if (hasPoints && rift.WeekNo != record.weekNo) {
    rift.MoveWeek(record.weekNo);  // the clock ran ahead when they were won, or no week was known
  }
  return "1&&" + WriteText(record);
}

std::string AddScore(int week, const BigInteger& score) {
  const UserRiftData& rift = Rift();
  // It may have ended without anybody having asked yet. Week 0 is the present one of who has never asked.
  const bool isOver = week > 0 && (week <= rift.EndedWeekNo || TimeManager::GetCurrentTime(true) >= StartOf(week + 1));
  if (week != rift.WeekNo || isOver) return "-1";
  const BigInteger total = rift.RiftPoint + score;
  return Score(GetRankInRift(total), total);
}
}  // namespace

BigInteger LocalLeaderboards::RiftPointsFor(int place) { return riftScale / place + 1; }

int LocalLeaderboards::FloorsFor(int place) {
  int floors = 1;
  while (GetRankInTower(floors) > place) ++floors;
  return floors;
}

std::string LocalLeaderboards::HandleRequest(std::string_view question, const Http::Form& form) {
  const BigInteger points = Rift().RiftPoint, page = Number(form, "page");
  const std::string entries = page == 0 ? Entries(GetRankInRift(points), points) : "0";
  const std::string floors = page == 0 ? Entries(GetRankInTower(ClearedFloors()), ClearedFloors()) : "0";
  if (question == "riftGetRankState") return Week();
  if (question == "riftCompleteRankReward") return HasResult() ? "1" : "0";
  if (question == "riftUpdateScore") return AddScore(Number(form, "weekNo").ToInt(), Number(form, "score"));
  if (question == "riftGetMyRank") return Score(GetRankInRift(points), points);
  if (question == "riftGetRankListPage") return fmt::format("1&{}&{}", page.ToInt(), entries);
  if (question == "riftGetRankListCount") return "1&" + entries;
  const BigInteger cleared = ClearedFloors() + Number(form, "score");
  if (question == "updateRankScore" || question == "getMyRank") return Score(GetRankInTower(cleared), cleared);
  if (question == "getRankListPage") return fmt::format("1&{}&{}", page.ToInt(), floors);
  if (question == "getRankListCount") return "1&" + floors;
  LogError("The player's own boards don't know the question {}", question);
  return "0";
}

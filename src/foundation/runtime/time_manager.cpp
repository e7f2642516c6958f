/*
 * Computes the game clock from the device's clock, the time zone, the testers' shift and an offset
 * to the server's clock. SetServerTime ties the server's time to the steady clock, which doesn't
 * jump when the user sets the device's clock. UpdateServerOffset derives the correction of the
 * device's clock from that, and runs again in the first frame after a pause. Without a manager,
 * GetCurrentTime returns 0.
 */
#include "foundation/runtime/time_manager.h"

#include <time.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <utility>

#include "engine/base/log.h"
#include "engine/files/key_value_store.h"

COMPONENT(TimeManager)

namespace {
constexpr double gameClockEpoch = 1546300800;  // 2019-01-01, in seconds since 1970
constexpr int gameClockEpochWeekday = 2;       // Tuesday
constexpr int maxTime = std::numeric_limits<int>::max() - 365 * TimeManager::Day;
constexpr const char* addTimeKey = "AddTime";
}  // namespace

WallClock WallClock::MakeDeviceClock() {
  const auto readUtc = [] {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
  };
  // Reads the time zone only once a second, because reading it in every frame would take too long.
  const auto readZoneOffset = [lastReadTime = time_t(-1), offset = 0.0]() mutable {
    const time_t now = time(nullptr);
    // The exchange stores the new second and returns the old one. The start value -1 makes the
    // first call read the zone.
    const bool wasReadThisSecond = std::exchange(lastReadTime, now) == now;
    if (wasReadThisSecond) return offset;
    tm localTime{};
    // localtime_r need not check for a changed time zone itself, so tzset comes first.
    tzset();
    localtime_r(&now, &localTime);
    return offset = double(localTime.tm_gmtoff);
  };
  const auto readSteadyTime = [] {
    // CLOCK_MONOTONIC would stand still while the device sleeps, and the server's time would then
    // fall behind.
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
  };
  return {readUtc, readZoneOffset, readSteadyTime};
}

int TimeManager::GetCurrentTime(bool isUtc) {
  const TimeManager* manager = Instance();
  if (!manager) return 0;
  const double deviceTime = manager->clock.getUtc() + (isUtc ? 0 : manager->clock.getZoneOffset());
  const double gameTime =
      deviceTime - gameClockEpoch + manager->secondsAddedByTester_ + manager->serverOffsetToDeviceClock_;
  // The clamp works on doubles, because converting a double outside the int range to int is
  // undefined.
  return int(std::clamp<double>(gameTime, 0, maxTime));
}

int TimeManager::GetZoneOffset() { return Instance() ? int(Instance()->clock.getZoneOffset()) : 0; }

int TimeManager::GetNextDayofWeek(int dayOfWeek, bool isUtc) {
  const int now = GetCurrentTime(isUtc), currentDay = now / Day;
  const int currentWeekday = (gameClockEpochWeekday + currentDay) % 7;
  // Day 0 is a Tuesday (2). For Sunday (0) this gives (0 + 7 - 2) % 7 = 5, so day 5, 2019-01-06.
  // Adding 7 keeps the left side of % from becoming negative.
  const int daysUntilWeekday = (dayOfWeek + 7 - currentWeekday) % 7;
  const int weekdayStart = (currentDay + daysUntilWeekday) * Day;
  // If the weekday is today, its start has passed or is exactly now, so the result is a week
  // later. The result is always later than now.
  return weekdayStart > now ? weekdayStart : weekdayStart + Week;
}

int TimeManager::GetTimeFromDateTime(const DateTime& date) {
  // Unlike the game clock, this may be negative: 2018-12-31 00:00 gives -86400.
  return int(std::clamp<double>(double(date.milliseconds) / 1000 - gameClockEpoch, -maxTime, maxTime));
}

DateTime TimeManager::GetTimeToDateTime(int time) { return {(int64_t(gameClockEpoch) + time) * 1000, false}; }

void TimeManager::SetServerTime(double milliseconds) {
  const double gameTime = milliseconds / 1000 - gameClockEpoch;
  const bool isPossible = gameTime >= 0 && gameTime <= maxTime;  // false for NaN
  if (!isPossible) return LogWarning("The server's time can't be right: {} ms", milliseconds);
  isServerTimeKnown_ = true;
  serverOffsetToSteadyClock_ = milliseconds / 1000 - clock.getSteadyTime();
  UpdateServerOffset();
}

void TimeManager::UpdateServerOffset() {
  // If the server's time was 1000 at steady time 100, the offset is 900. At steady time 150 the
  // server's time is 1050, whatever the device's clock shows. If that shows 2000, the correction
  // becomes -950.
  const double serverTime = serverOffsetToSteadyClock_ + clock.getSteadyTime();
  serverOffsetToDeviceClock_ = serverTime - clock.getUtc();
}

void TimeManager::SetAddTime(int seconds) {
  secondsAddedByTester_ = seconds;
  KeyValueStore::Get().SetInt(addTimeKey, seconds);
}

// The user may change the device's clock during a pause. So serverOffsetToDeviceClock_ is updated in the first frame
// after the pause. The OnPaused functions of other components run earlier, and still use the old offset.
void TimeManager::OnPaused(bool paused) { isServerOffsetOutdated_ = !paused && isServerTimeKnown_; }
void TimeManager::OnUpdate(float) {
  if (!isServerOffsetOutdated_) return;
  isServerOffsetOutdated_ = false;
  UpdateServerOffset();
}

// The callback is taken by value, because the coroutine must keep its own copy while it waits.
Routine TimeManager::Delay(float seconds, std::function<void()> callback) {
  co_await Seconds(seconds);
  callback();
}

RoutineHandle TimeManager::DelayAction(float seconds, std::function<void()> callback) {
  return Start(Delay(seconds, std::move(callback)));
}

RoutineHandle TimeManager::DelayAction(const HandleTarget& owner, float seconds, std::function<void()> callback) {
  // The timer keeps running when the owner is destroyed. The handle is checked only when the time
  // is up, so the callback can't touch a destroyed owner.
  return DelayAction(seconds, [owner = Handle<const HandleTarget>(owner), callback = std::move(callback)] {
    if (owner) callback();
  });
}

void TimeManager::Load() {
  // Restores the shift from the last run. Until then, the clock runs without it.
  SetAddTime(int(KeyValueStore::Get().GetInt(addTimeKey)));
  SceneSingleton::Load();
}

#include "foundation/runtime/time_manager.h"

#include <time.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <utility>

#include "engine/base/log.h"
#include "engine/files/store.h"

COMPONENT(TimeManager)

namespace {
constexpr double baseTime = 1546300800;  // 2019-01-01, in seconds since 1970
constexpr int baseWeekday = 2;           // Tuesday
constexpr int maxTime = std::numeric_limits<int>::max() - 365 * TimeManager::Day;
constexpr const char* addTimeKey = "AddTime";
}  // namespace

WallClock WallClock::MakeDeviceClock() {
  const auto utc = [] {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
  };
  // The time zone may change while the game runs. Reading it takes too long for every frame, so it is read once a
  // second.
  const auto zone = [lastRead = time_t(-1), offset = 0.0]() mutable {
    const time_t now = time(nullptr);
    if (std::exchange(lastRead, now) == now) return offset;
    tm local{};
    tzset();
    localtime_r(&now, &local);
    return offset = double(local.tm_gmtoff);
  };
  const auto running = [] {
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
  };
  return {utc, zone, running};
}

int TimeManager::GetCurrentTime(bool utc) {
  const TimeManager* manager = Instance();
  if (!manager) return 0;
  const double now = manager->clock.getUtc() + (utc ? 0 : manager->clock.getZoneOffset());
  return int(std::clamp<double>(now - baseTime + manager->addTime_ + manager->timeDiffServer_, 0, maxTime));
}

int TimeManager::GetZoneOffset() { return Instance() ? int(Instance()->clock.getZoneOffset()) : 0; }

int TimeManager::GetNextDayofWeek(int dayOfWeek, bool utc) {
  const int now = GetCurrentTime(utc), today = now / Day;
  const int daysUntil = (dayOfWeek + 7 - (baseWeekday + today) % 7) % 7;
  const int start = (today + daysUntil) * Day;
  return now < start ? start : start + Week;
}

int TimeManager::GetTimeFromDateTime(const DateTime& date) {
  return int(std::clamp<double>(double(date.milliseconds) / 1000 - baseTime, -maxTime, maxTime));
}

DateTime TimeManager::GetTimeToDateTime(int time) { return {(int64_t(baseTime) + time) * 1000, false}; }

void TimeManager::SetServerTime(double milliseconds) {
  const double time = milliseconds / 1000 - baseTime;
  if (!(time >= 0 && time <= maxTime))  // this condition is also true for NaN
    return LogWarning("The server's time can't be right: {} ms", milliseconds);
  enableServerTime_ = true;
  serverStart_ = milliseconds / 1000 - clock.getSteadyTime();
  UpdateServerTimeOffset();
}

void TimeManager::UpdateServerTimeOffset() { timeDiffServer_ = serverStart_ + clock.getSteadyTime() - clock.getUtc(); }

void TimeManager::SetAddTime(int seconds) {
  addTime_ = seconds;
  Store::Get().SetInt(addTimeKey, seconds);
}

// The user may have changed the device's clock while the game was paused. The offset to the server's time is updated in
// the next frame, because the OnPaused hooks of other components still need the time with the old offset.
void TimeManager::OnPaused(bool paused) { needsClockUpdate_ = !paused && enableServerTime_; }
void TimeManager::Frame(float) {
  if (!needsClockUpdate_) return;
  needsClockUpdate_ = false;
  UpdateServerTimeOffset();
}

Routine TimeManager::Delay(float seconds, std::function<void()> callback) {
  co_await Seconds(seconds);
  callback();
}

RoutineHandle TimeManager::DelayAction(float seconds, std::function<void()> callback) {
  return Start(Delay(seconds, std::move(callback)));
}

RoutineHandle TimeManager::DelayAction(const HandleTarget& owner, float seconds, std::function<void()> callback) {
  return DelayAction(seconds, [owner = Handle<const HandleTarget>(owner), callback = std::move(callback)] {
    if (owner) callback();
  });
}

void TimeManager::Load() {
  SetAddTime(int(Store::Get().GetInt(addTimeKey)));
  SceneSingleton::Load();
}

// The game clock. Times are whole seconds since the beginning of 2019. The clock follows the device's clock until the
// server's time is known. From then on, it follows the server's clock. A day begins at each multiple of `Day`. The game
// clock stops one year before the int range ends, so that times can be added without overflow. If the device's clock
// shows a time before 2019, the game clock shows 0.
//
// Functions with the parameter `isUtc` take one of these values:
//   inUtc         for deadlines, because UTC doesn't depend on the time zone
//   inLocalTime   for days, and for times that players read
#pragma once

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

inline constexpr bool inUtc = true, inLocalTime = false;

// The clocks that TimeManager reads. Tests replace them.
struct WallClock {
  std::function<double()> getUtc;         // seconds since 1970-01-01 00:00 UTC; the user may set this clock to any time
  std::function<double()> getZoneOffset;  // the seconds by which local time is ahead of UTC
  std::function<double()> getSteadyTime;  // seconds of a steady clock, which also runs while the device sleeps
  static WallClock MakeDeviceClock();
  // Creates the WallClock of each new TimeManager. Tests replace this function, to simulate years in seconds.
  static inline WallClock (*makeClock)() = MakeDeviceClock;
};

class TimeManager : public SceneSingleton<TimeManager> {
 public:
  static constexpr int Minute = 60, Hour = 60 * Minute, Day = 24 * Hour, Week = 7 * Day, Month = 30 * Day;
  static constexpr int RoundUpToDays(int seconds) { return (seconds + Day - 1) / Day; }

  WallClock clock = WallClock::makeClock();

  // Returns the time of the game clock: seconds since the beginning of 2019, not since 1970.
  static int GetCurrentTime(bool isUtc);
  static int GetZoneOffset();  // the seconds by which local time is ahead of UTC
  static int GetCurrentDay(bool isUtc) { return GetCurrentTime(isUtc) / Day; }
  static int GetTimeUntilNextDay(bool isUtc) { return Day - GetCurrentTime(isUtc) % Day; }
  static int GetNextDayofWeek(int dayOfWeek, bool isUtc);  // when this weekday begins next; Sunday is 0
  static int GetTimeFromDateTime(const DateTime& date);    // both conversions ignore time zones
  static DateTime GetTimeToDateTime(int time);

  void SetServerTime(double milliseconds);  // since 1970-01-01 00:00 UTC; a time that can't be right is ignored
  bool EnableServerTime() const { return isServerTimeKnown_; }  // whether the server's time is known

  // The seconds by which testers of the game have shifted the game clock. The value is saved on this device.
  int AddTime() const { return secondsAddedByTester_; }
  void SetAddTime(int seconds);

  // Calls `callback` after this many seconds of game time. If `owner` is destroyed earlier, `callback` isn't called.
  RoutineHandle DelayAction(float seconds, std::function<void()> callback);
  RoutineHandle DelayAction(const HandleTarget& owner, float seconds, std::function<void()> callback);
  void StopDelayAction(RoutineHandle action) { action.Stop(); }

  void Load() override;

 protected:
  void OnPaused(bool paused) override;
  void OnUpdate(float seconds) override;

 private:
  Routine Delay(float seconds, std::function<void()> callback);
  void UpdateServerOffset();

  int secondsAddedByTester_ = 0;
  bool isServerTimeKnown_ = false, isServerOffsetOutdated_ = false;
  double serverOffsetToSteadyClock_ = 0;  // the server's time since 1970 minus the steady clock's time, in seconds
  double serverOffsetToDeviceClock_ = 0;  // the server's time minus the device's time, in seconds
};

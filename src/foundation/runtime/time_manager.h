// The game clock: whole seconds since the beginning of 2019. It follows the device's clock, and the server's as soon as
// that is known. Days begin at multiples of `Day`. The clock never shows the last year of the int range, so that times
// can be added without overflow. It shows 0 if the device's clock is earlier than 2019.
//
// With `utc` true, functions use UTC, which does not depend on where the device is. Use it for moments that something
// waits for. With false they use the device's local time. Use that for days, and for times that players read.
#pragma once

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

// The sources of the time.
struct WallClock {
  std::function<double()> utc;      // seconds since 1970-01-01 00:00 UTC; may be set to anything by the user
  std::function<double()> zone;     // how many seconds the local time is ahead of it
  std::function<double()> running;  // a steady clock in seconds, which also runs while the device sleeps
  static WallClock OfDevice();
  static inline WallClock (*ofNewGames)() = OfDevice;  // tests replace it, to play years in seconds
};

class TimeManager : public SceneSingleton<TimeManager> {
 public:
  static constexpr int Minute = 60, Hour = 60 * Minute, Day = 24 * Hour, Week = 7 * Day, Month = 30 * Day;
  static constexpr int DaysIn(int seconds) { return (seconds + Day - 1) / Day; }  // rounded up

  WallClock clock = WallClock::ofNewGames();

  static int GetCurrentTime(bool utc);
  static int GetZone();  // how many seconds the local time is ahead of UTC
  static int GetCurrentDay(bool utc) { return GetCurrentTime(utc) / Day; }
  static int GetTimeUntilNextDay(bool utc) { return Day - GetCurrentTime(utc) % Day; }
  static int GetNextDayofWeek(int dayOfWeek, bool utc);  // its next beginning; Sunday is 0. Nothing uses it yet
  static int GetTimeFromDateTime(const DateTime& date);  // both ignore time zones
  static DateTime GetTimeToDateTime(int time);

  void SetServerTime(double milliseconds);  // since 1970-01-01 00:00 UTC; a time out of range is ignored
  bool EnableServerTime() const { return enableServerTime_; }  // nothing uses it yet

  // Shifts the clock, for people who test the game. Kept in the store.
  int AddTime() const { return addTime_; }
  void SetAddTime(int seconds);

  // Calls back after this game time. With an owner, only if that still exists then.
  RoutineHandle DelayAction(float seconds, std::function<void()> callback);
  RoutineHandle DelayAction(const HandleTarget& owner, float seconds, std::function<void()> callback);
  void StopDelayAction(RoutineHandle action) { action.Stop(); }  // nothing uses it yet

  void Load() override;

 protected:
  void OnPaused(bool paused) override;
  void Frame(float seconds) override;

 private:
  Routine Delay(float seconds, std::function<void()> callback);
  void UpdateServerTimeOffset();

  int addTime_ = 0;
  bool enableServerTime_ = false, isBack_ = false;
  double serverStart_ = 0;     // the server's time when clock.running was 0
  double timeDiffServer_ = 0;  // how far the server is ahead of the device
};

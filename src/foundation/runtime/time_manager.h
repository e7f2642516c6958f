// The game clock: whole seconds since the beginning of 2019. It follows the device's clock, and the server's once that
// is known. Days begin at multiples of `Day`. It ends a year before an int does, so that sums fit, and stands at 0
// where the device's clock is not set.
//
// `utc` true counts what passes, wherever the device is: for moments that are waited for. False counts the device's
// local time: for days, and for what people read.
#pragma once

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

// What the outside knows of time.
struct WallClock {
  std::function<double()> utc;      // seconds since 1970-01-01 00:00 UTC; may be set to anything by the user
  std::function<double()> zone;     // how many seconds the local time is ahead of it
  std::function<double()> running;  // seconds that only ever go on, also while the device sleeps
  static WallClock OfDevice();
  static inline WallClock (*ofNewGames)() = OfDevice;  // tests set their own, and play years
};

class TimeManager : public SceneSingleton<TimeManager> {
 public:
  static constexpr int Minute = 60, Hour = 60 * Minute, Day = 24 * Hour, Week = 7 * Day, Month = 30 * Day;
  static constexpr int DaysIn(int seconds) { return (seconds + Day - 1) / Day; }  // the last one may be a part

  WallClock clock = WallClock::ofNewGames();

  static int GetCurrentTime(bool utc);
  static int GetZone();  // how many seconds the local time is ahead of UTC
  static int GetCurrentDay(bool utc) { return GetCurrentTime(utc) / Day; }
  static int GetTimeUntilNextDay(bool utc) { return Day - GetCurrentTime(utc) % Day; }
  static int GetNextDayofWeek(int dayOfWeek, bool utc);  // when it begins next; Sunday is 0
  static int GetTimeFromDateTime(const DateTime& date);  // neither looks at zones
  static DateTime GetTimeToDateTime(int time);

  void SetServerTime(double milliseconds);  // since 1970-01-01 00:00 UTC; one that the clock can't show is refused
  bool EnableServerTime() const { return enableServerTime_; }

  // A shift for those who test the game; kept in the store.
  int AddTime() const { return addTime_; }
  void SetAddTime(int seconds);

  // Calls back after some game time; with an owner only if that still lives.
  RoutineHandle DelayAction(float seconds, std::function<void()> callback);
  RoutineHandle DelayAction(const Mortal& owner, float seconds, std::function<void()> callback);
  void StopDelayAction(RoutineHandle action) { action.Stop(); }

  void Load() override;

 protected:
  void Paused(bool paused) override;
  void Frame(float seconds) override;

 private:
  Routine Delay(float seconds, std::function<void()> callback);
  void FollowServer();

  int addTime_ = 0;
  bool enableServerTime_ = false, isBack_ = false;
  double serverStart_ = 0;     // the server's time when clock.running was 0
  double timeDiffServer_ = 0;  // how far the server is ahead of the device
};

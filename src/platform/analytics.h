// Records events that tell the developers how the game is played. The latest 1000 events are stored for tests and
// tools, and all are sent to the services of analytics_service.h, if there are any.
//
//   Analytics::LogDesignEvent("UseItem:" + Name(itemType));
//
// Modules that can't include this file call Hooks::Get().LogDesignEvent instead.
#pragma once

#include <deque>
#include <string>

#include "foundation/runtime/singleton.h"
#include "platform/analytics_service.h"

#define PROGRESSION_STATUSES(X) X(Start, 1) X(Complete, 2) X(Fail, 3)
ENUM(ProgressionStatus, int, PROGRESSION_STATUSES)

class Analytics : public SceneSingleton<Analytics> {
 public:
  // Starts the services. If a service has a remote configuration, the game's start waits for it, but at most 6.5
  // seconds.
  void Load() override;
  bool IsLoaded() const override { return isLoaded_; }
  bool IsSendLog() const;  // false before the services have started, and in development builds

  // Without an instance, for example in samples, these functions do nothing.
  static void LogDesignEvent(const std::string& eventName) { Log({"design", eventName}); }
  static void LogDesignEvent(const std::string& eventName, float value);
  static void LogProgressEvent(ProgressionStatus status, int chapterNo, int stageNo);
  static void LogErrorEvent(const std::string& message) { Log({"error", message}); }
  static void Log(AnalyticsEvent event);

  // These two functions use their own services, and also send events before Load.
  // Sends an event to AnalyticsService::attribution.
  static void SendEvent(const std::string& name, decltype(AnalyticsEvent::values) values = {});
  static void SendAppEvent(const std::string& name, decltype(AnalyticsEvent::values) values);

  const std::deque<std::string>& Events() const { return events_; }  // the oldest first

 private:
  Routine StartServices();
  void LoadABTest();
  static bool Record(const AnalyticsEvent& event);  // false if there is no instance
  std::deque<std::string> events_;
  bool isStarted_ = false, isLoaded_ = false;
};

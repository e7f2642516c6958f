// Sends events to analytics services (analytics_service.h). The events tell the developers how the game is played.
// Tests and tools can read the latest 1000 events from Events().
//
//   Analytics::LogDesignEvent("UseItem:" + Name(itemType));
//
// Modules that can't include this file call GameCallbacks::Get().LogDesignEvent instead.
#pragma once

#include <deque>
#include <string>

#include "foundation/runtime/singleton.h"
#include "platform/analytics_service.h"

#define PROGRESSION_STATUSES(X) X(Start, 1) X(Complete, 2) X(Fail, 3)
ENUM(ProgressionStatus, int, PROGRESSION_STATUSES)

class Analytics : public SceneSingleton<Analytics> {
 public:
  // Starts the services, and waits for their configuration for at most 7 seconds.
  void Load() override;
  bool IsLoaded() const override { return isLoaded_; }
  bool IsSendLog() const;  // false before the services have started, and in development builds

  // These functions do nothing if the scene has no Analytics component.
  static void LogDesignEvent(const std::string& eventName) { Log({"design", eventName}); }
  static void LogDesignEvent(const std::string& eventName, float value);
  static void LogProgressEvent(ProgressionStatus status, int chapterNo, int stageNo);
  static void LogErrorEvent(const std::string& message) { Log({"error", message}); }
  static void Log(AnalyticsEvent event);

  // Sends an event to AnalyticsService::attribution, even in development builds.
  static void SendEvent(const std::string& name, decltype(AnalyticsEvent::values) values = {});
  // Sends an event to AnalyticsService::advertRevenue, even in development builds.
  static void SendAdvertRevenueEvent(const std::string& name, decltype(AnalyticsEvent::values) values);

  const std::deque<std::string>& Events() const { return eventTexts_; }  // the oldest first

 private:
  Routine LoadABTestAndStartAttribution();
  void LoadABTest();
  static bool TryAddToHistory(const AnalyticsEvent& event);  // false if the scene has no Analytics component
  std::deque<std::string> eventTexts_;
  bool areServicesStarted_ = false, isLoaded_ = false;
};

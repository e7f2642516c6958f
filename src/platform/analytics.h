// What the makers of the game want to know about how it is played. The latest thousand events are kept, and handed to
// the services of measuring.h, if there are any.
//
//   Analytics::LogDesignEvent("UseItem:" + Name(itemType));
//
// Lower rooms can't include this file: they call Hooks::Get().LogDesignEvent.
#pragma once

#include <deque>
#include <string>

#include "foundation/runtime/singleton.h"
#include "platform/measuring.h"

#define PROGRESSION_STATUSES(X) X(Start, 1) X(Complete, 2) X(Fail, 3)
ENUM(ProgressionStatus, int, PROGRESSION_STATUSES)

class Analytics : public SceneSingleton<Analytics> {
 public:
  // Waits up to 6.5 seconds for what the makers have set, but only if a service can know it.
  void Load() override;
  bool IsLoaded() const override { return isLoaded_; }
  bool IsSendLog() const;  // nobody is told before the start, nor by builds of the makers themselves

  // Without an instance, as in samples, these do nothing.
  static void LogDesignEvent(const std::string& eventName) { Log({"design", eventName}); }
  static void LogDesignEvent(const std::string& eventName, float value);
  static void LogProgressEvent(ProgressionStatus status, int chapterNo, int stageNo);
  static void LogErrorEvent(const std::string& message) { Log({"error", message}); }
  static void Log(AnalyticsEvent event);

  // Each of these two has a service of its own, and doesn't wait for the start.
  static void SendEvent(const std::string& name, decltype(AnalyticsEvent::values) values = {});  // to the attribution
  static void SendAppEvent(const std::string& name, decltype(AnalyticsEvent::values) values);

  const std::deque<std::string>& Events() const { return events_; }  // oldest first

 private:
  Routine StartUp();
  void LoadABTest();
  static bool Keep(const AnalyticsEvent& event);  // false if there is no instance
  std::deque<std::string> events_;
  bool isStarted_ = false, isLoaded_ = false;
};

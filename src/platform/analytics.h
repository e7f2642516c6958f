// What the makers of the game want to know about how it is played. The latest thousand events are kept, and handed to
// the services of measuring.h, if there are any.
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

  void LogDesignEvent(const std::string& eventName) { Log({"design", eventName}); }
  void LogDesignEvent(const std::string& eventName, float value);
  void LogProgressEvent(ProgressionStatus status, int chapterNo, int stageNo);
  void LogErrorEvent(const std::string& message) { Log({"error", message}); }
  void Log(MeasuredEvent event);

  // These two are for a service of their own, and don't wait for the start.
  void SendEvent(const std::string& name, decltype(MeasuredEvent::values) values = {});  // to the attribution
  void SendAppEvent(const std::string& name, decltype(MeasuredEvent::values) values);

  const std::deque<std::string>& Events() const { return events_; }  // oldest first

 private:
  Routine StartUp();
  void LoadABTest();
  void Keep(const MeasuredEvent& event);
  std::deque<std::string> events_;
  bool isStarted_ = false, isLoaded_ = false;
};

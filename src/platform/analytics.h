// What the makers of the game want to know about how it is played. Nobody listens in this build: events are only kept
// for tests, the latest thousand of them.
#pragma once

#include <deque>
#include <string>

#include "foundation/runtime/singleton.h"

#define PROGRESSION_STATUSES(X) X(Start, 1) X(Complete, 2) X(Fail, 3)
ENUM(ProgressionStatus, int, PROGRESSION_STATUSES)

class Analytics : public SceneSingleton<Analytics> {
 public:
  void LogDesignEvent(const std::string& eventName) { Keep("design " + eventName); }
  void LogDesignEvent(const std::string& eventName, float value);
  void LogProgressEvent(ProgressionStatus status, int stageNo, int chapterNo);
  void SendEvent(const std::string& name) { Keep("attribution " + name); }

  const std::deque<std::string>& Events() const { return events_; }  // oldest first

 private:
  void Keep(std::string event);
  std::deque<std::string> events_;
};

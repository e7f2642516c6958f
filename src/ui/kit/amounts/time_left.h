// Shows the time that is left until a given time, in the Label of the same object.
//
//   {"name": "Refill", "Label": {}, "UITimeLeft": {"family": "mm:ss"}}
//   Refill->Until(UserDataManager::EnergyRefillTime());
//   Listen(Refill->over, [this] { Refresh(); });
#pragma once

#include "ui/frame/ui_part.h"

// Returns a text for a number of seconds. `family` is the format: "mm:ss" (62:05), "hh:mm:ss", "hh:mm" (minutes and
// seconds below one hour), or the keys of several texts, such as "Desc_Time_*_Left2". The * is replaced by Day, Hour or
// Min, depending on the time left. The text gets numbers from this unit down: for Day the days, hours and minutes.
std::string FormatTimeLeft(int seconds, std::string_view family);

class UITimeLeft : public UIPart {
 public:
  void CountDownTo(int time);  // starts to count down to `time`, a time of the game clock (UTC)
  Signal<> ended;              // emitted once when the time is reached; if it has passed already, in the next frame

  std::string family = "mm:ss";
  FIELDS(family)

 protected:
  void Frame(float seconds) override;

 private:
  void UpdateText();
  int endTime_ = 0, shownSeconds_ = -1;
  bool isRunning_ = false;
};

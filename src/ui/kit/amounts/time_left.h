// Shows the time that is left until a given time, in the Label of the same object.
//
//   {"name": "Refill", "Label": {}, "UITimeLeft": {"format": "mm:ss"}}
//   Refill->CountDownTo(UserDataManager::EnergyRefillTime());
//   Listen(Refill->ended, [this] { Refresh(); });
#pragma once

#include "ui/frame/ui_part.h"

// Returns a text for a number of seconds. `format` can be:
// - "mm:ss", for example 62:05
// - "hh:mm:ss"
// - "hh:mm"; a time below one hour is shown as mm:ss
// - the key of a text, with a * for the unit, such as "Desc_Time_*_Left2". The * is replaced by Day, Hour or Min, the
//   largest unit of the time that isn't 0. The text gets the number of this unit and of the smaller units.
std::string FormatTimeLeft(int seconds, std::string_view format);

class UITimeLeft : public UIPart {
 public:
  void CountDownTo(int endTime);  // in seconds of the game clock (UTC)
  Signal<> ended;                 // emitted once after each call of CountDownTo, when `endTime` is reached

  std::string format = "mm:ss";  // the format, see FormatTimeLeft
  FIELDS(format)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void UpdateText();
  int endTime_ = 0, shownSeconds_ = -1;
  bool isCountingDown_ = false;
};

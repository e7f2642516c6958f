// Counts down to a time, in the Label beside it.
//
//   {"name": "Refill", "Label": {}, "UITimeLeft": {"family": "mm:ss"}}
//   Refill->Until(UserDataManager::EnergyRefillTime());
//   Listen(Refill->over, [this] { Refresh(); });
#pragma once

#include "ui/frame/ui_part.h"

// The text for a number of seconds. `family` is "mm:ss" (62:05), "hh:mm:ss", "hh:mm" (minutes and seconds if there are
// no hours), or a family of texts such as "Desc_Time_*_Left2". For a family, * becomes Day, Hour or Min, by what is
// left, and the text gets three numbers, from that unit down.
std::string TimeText(int seconds, std::string_view family);

class UITimeLeft : public UIPart {
 public:
  void Until(int time);  // a time of the game clock, in UTC
  Signal<> over;         // sent once, when the time is reached; in the next frame if it has passed already

  std::string family = "mm:ss";
  FIELDS(family)

 protected:
  void Frame(float seconds) override;

 private:
  void Draw();
  int until_ = 0, shown_ = -1;
  bool isRunning_ = false;
};

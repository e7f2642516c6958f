// Counts down to a moment, in a Label beside it.
//
//   {"name": "Refill", "Label": {}, "UITimeLeft": {"family": "mm:ss"}}
//   Refill->Until(UserDataManager::EnergyRefillTime());
//   Listen(Refill->over, [this] { Refresh(); });
#pragma once

#include "ui/frame/ui_part.h"

// Minutes and seconds ("mm:ss", 62:05), hours too ("hh:mm:ss") or instead ("hh:mm", as long as there are any), or the
// texts of a family: of "Desc_Time_*_Left2" that of Day, Hour or Min, by what is left. It gets three numbers from its
// own unit down.
std::string TimeText(int seconds, std::string_view family);

class UITimeLeft : public UIPart {
 public:
  void Until(int time);  // of the game clock, in UTC
  Signal<> over;         // once, when it is reached; at the next frame if it was already

  std::string family = "mm:ss";
  FIELDS(family)

 protected:
  void Frame(float seconds) override;

 private:
  void Draw();
  int until_ = 0, shown_ = -1;
  bool isRunning_ = false;
};

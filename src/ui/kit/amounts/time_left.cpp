#include "ui/kit/amounts/time_left.h"

#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "tables/language.h"

COMPONENT(UITimeLeft)

std::string FormatTimeLeft(int seconds, std::string_view family) {
  seconds = std::max(seconds, 0);
  int day = 0, hour = 0, min = 0, sec = 0;
  if (family == "hh:mm" && seconds >= 3600)
    return Function::GetTime(float(seconds), hour, min, sec), FormatText("{0:D2}:{1:D2}", hour, min);
  if (family == "mm:ss" || family == "hh:mm")
    return Function::GetTime(float(seconds), min, sec), FormatText("{0:D2}:{1:D2}", min, sec);
  if (family == "hh:mm:ss")
    return Function::GetTime(float(seconds), hour, min, sec), FormatText("{0:D2}:{1:D2}:{2:D2}", hour, min, sec);
  Function::GetTime(float(seconds), day, hour, min, sec);
  const auto keyForUnit = [&](std::string_view unit) {
    const size_t star = std::min(family.find('*'), family.size());
    return std::string(family.substr(0, star)) + std::string(unit) +
           std::string(family.substr(std::min(star + 1, family.size())));
  };
  if (day > 0) return FormatText(Translate(keyForUnit("Day")), day, hour, min);
  if (hour > 0 || !Table_Language::Instance()->HasLanguage(keyForUnit("Min")))
    return FormatText(Translate(keyForUnit("Hour")), hour, min, sec);
  return FormatText(Translate(keyForUnit("Min")), min, sec);
}

void UITimeLeft::CountDownTo(int time) {
  endTime_ = std::max(time, 0);
  isRunning_ = true;
  UpdateText();
}

void UITimeLeft::UpdateText() {
  shownSeconds_ = std::max(endTime_ - TimeManager::GetCurrentTime(true), 0);
  if (Label* label = Owner().Get<Label>()) label->SetText(FormatTimeLeft(shownSeconds_, family));
}

void UITimeLeft::Frame(float) {
  if (!isRunning_) return;
  const int secondsLeft = endTime_ - TimeManager::GetCurrentTime(true);
  if (secondsLeft != shownSeconds_) UpdateText();
  if (secondsLeft > 0) return;
  isRunning_ = false;  // set before the signal, because a listener may start the next countdown
  ended.Emit();
}

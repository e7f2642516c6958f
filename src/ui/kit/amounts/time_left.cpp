#include "ui/kit/amounts/time_left.h"

#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "tables/language.h"

COMPONENT(UITimeLeft)

std::string TimeText(int seconds, std::string_view family) {
  seconds = std::max(seconds, 0);
  int day = 0, hour = 0, min = 0, sec = 0;
  if (family == "hh:mm" && seconds >= 3600)
    return Function::GetTime(float(seconds), hour, min, sec), FormatText("{0:D2}:{1:D2}", hour, min);
  if (family == "mm:ss" || family == "hh:mm")
    return Function::GetTime(float(seconds), min, sec), FormatText("{0:D2}:{1:D2}", min, sec);
  if (family == "hh:mm:ss")
    return Function::GetTime(float(seconds), hour, min, sec), FormatText("{0:D2}:{1:D2}:{2:D2}", hour, min, sec);
  Function::GetTime(float(seconds), day, hour, min, sec);
  const Table_Language& texts = *Table_Language::Instance();
  const auto key = [&](std::string_view unit) {
    const size_t star = std::min(family.find('*'), family.size());
    return std::string(family.substr(0, star)) + std::string(unit) +
           std::string(family.substr(std::min(star + 1, family.size())));
  };
  if (day > 0) return FormatText(texts.GetLanguage(key("Day")), day, hour, min);
  if (hour > 0 || !texts.HasLanguage(key("Min"))) return FormatText(texts.GetLanguage(key("Hour")), hour, min, sec);
  return FormatText(texts.GetLanguage(key("Min")), min, sec);
}

void UITimeLeft::Until(int time) {
  until_ = std::max(time, 0);
  isRunning_ = true;
  Draw();
}

void UITimeLeft::Draw() {
  shown_ = std::max(until_ - TimeManager::GetCurrentTime(true), 0);
  if (Label* label = Owner().Get<Label>()) label->SetText(TimeText(shown_, family));
}

void UITimeLeft::Frame(float) {
  if (!isRunning_) return;
  const int left = until_ - TimeManager::GetCurrentTime(true);
  if (left != shown_) Draw();
  if (left > 0) return;
  isRunning_ = false;  // who hears it may begin the next one
  over.Emit();
}

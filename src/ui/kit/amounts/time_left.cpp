/*
 * Turns a number of seconds into text, and keeps a label counting down to an end time. CountDownTo
 * stores the end time and draws the first text. Each update then reads the clock again instead of
 * adding up frame times, and redraws only when the number of seconds differs from the shown one.
 */
#include "ui/kit/amounts/time_left.h"

#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "tables/language.h"

COMPONENT(UITimeLeft)

std::string FormatTimeLeft(int seconds, std::string_view format) {
  seconds = std::max(seconds, 0);
  int day = 0, hour = 0, min = 0, sec = 0;
  // With "hh:mm", 3600 seconds give 01:00, but 3599 seconds give 59:59.
  const bool showsHoursAndMinutes = format == "hh:mm" && seconds >= 3600;
  const bool showsMinutesAndSeconds = format == "mm:ss" || (format == "hh:mm" && !showsHoursAndMinutes);
  if (showsMinutesAndSeconds) {
    Function::GetTime(float(seconds), min, sec);
    return FormatText("{0:D2}:{1:D2}", min, sec);
  }
  if (showsHoursAndMinutes || format == "hh:mm:ss") {
    Function::GetTime(float(seconds), hour, min, sec);
    return showsHoursAndMinutes ? FormatText("{0:D2}:{1:D2}", hour, min)
                                : FormatText("{0:D2}:{1:D2}:{2:D2}", hour, min, sec);
  }

  Function::GetTime(float(seconds), day, hour, min, sec);
  // "Desc_Time_*_Left2" becomes "Desc_Time_Day_Left2". A key without a star gets the unit at its
  // end.
  const auto getTextKey = [format](std::string_view unit) {
    std::string key(format);
    if (const size_t star = key.find('*'); star != std::string::npos) return key.replace(star, 1, unit);
    return key.append(unit);
  };
  if (day > 0) return FormatText(Translate(getTextKey("Day")), day, hour, min);
  // If there is no text for minutes, a time below one hour uses the text for hours, with 0 as the
  // hour.
  const bool hasTextForMinutes = Table_Language::Instance()->HasLanguage(getTextKey("Min"));
  if (hour > 0 || !hasTextForMinutes) return FormatText(Translate(getTextKey("Hour")), hour, min, sec);
  return FormatText(Translate(getTextKey("Min")), min, sec);
}

void UITimeLeft::CountDownTo(int endTime) {
  endTime_ = std::max(endTime, 0);
  isCountingDown_ = true;
  UpdateText();
}

void UITimeLeft::UpdateText() {
  shownSeconds_ = std::max(endTime_ - TimeManager::GetCurrentTime(inUtc), 0);
  if (Label* label = Owner().Get<Label>()) label->SetText(FormatTimeLeft(shownSeconds_, format));
}

void UITimeLeft::OnUpdate(float) {
  if (!isCountingDown_) return;
  const int secondsLeft = endTime_ - TimeManager::GetCurrentTime(inUtc);
  if (secondsLeft != shownSeconds_) UpdateText();
  // If the end time was already past when CountDownTo was called, the signal still comes from
  // here, in the next update.
  if (secondsLeft > 0) return;
  isCountingDown_ = false;  // must be set before Emit, because a listener may start the next countdown
  ended.Emit();
}

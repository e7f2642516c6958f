/*
 * Animates bars and amounts by moving a shown value towards a target on each update, with the
 * component enabled only while a change is running. GaugeFillAnimation keeps its values in the
 * caller's units and turns them into a ratio just before drawing, so the slider variant only has
 * to override SetFillAmount. UITextLerp instead interpolates in whole percents between a start and
 * a target amount. An immediate change disables the component and shows the value within the same
 * call.
 */
#include "ui/kit/amounts/gauges.h"

#include <algorithm>

#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"

COMPONENT(GaugeFillAnimation)
COMPONENT(SliderFillAnimation)
COMPONENT(UITextLerp)

void GaugeFillAnimation::Initialize(float value, float maxValue, std::function<void(float)> onValueShown,
                                    std::function<void()> onTargetReached) {
  MaxFillAmount = maxValue;
  onValueShown_ = std::move(onValueShown);
  onTargetReached_ = std::move(onTargetReached);
  // Calls onValueShown once right away, but not onTargetReached, which only OnUpdate calls.
  // MaxFillAmount must be set before this, because the ratio is computed from it.
  SetTarget(value, withoutAnimation);
}

void GaugeFillAnimation::SetFillAmount(float ratio) {
  if (gauge) gauge->fillRatio = ratio;
}

void GaugeFillAnimation::ShowValueAndNotify() {
  // A maximum of 0 gives an empty bar instead of a division by zero.
  SetFillAmount(MaxFillAmount > 0 ? PrevFillAmount / MaxFillAmount : 0);
  if (onValueShown_) onValueShown_(PrevFillAmount);
}

void GaugeFillAnimation::SetTarget(float target, bool isImmediate) {
  TargetFillAmount = target;
  if (isImmediate) {
    PrevFillAmount = target;
    SetEnabled(false);
    return ShowValueAndNotify();
  }
  // With the default settings, a rise of more than 5 * 2 = 10 units is too slow. A rise from 0 to
  // 40 is then spread over 2 seconds and shows 20 after 1 second.
  const float reachableRise = speed * maxRiseSeconds;
  const bool isSpeedTooSlow = target - PrevFillAmount > reachableRise;
  mustSpeedUp_ = isSpeedTooSlow && hasTimeLimit_;
  startValue_ = PrevFillAmount;
  elapsedSeconds_ = 0;
  SetEnabled(true);
}

void GaugeFillAnimation::OnUpdate(float seconds) {
  elapsedSeconds_ += seconds;
  float value = PrevFillAmount + speed * seconds;
  if (mustSpeedUp_) {
    const float progress = std::min(elapsedSeconds_ / maxRiseSeconds, 1.f);
    value = startValue_ + (TargetFillAmount - startValue_) * progress;
  }
  // A target below the shown value passes this test in the first update, which is why a falling
  // bar jumps.
  const bool hasReachedTarget = value >= TargetFillAmount;
  PrevFillAmount = hasReachedTarget ? TargetFillAmount : value;
  // Must come before ShowValueAndNotify. If a callback starts a new animation, disabling the
  // component afterwards would stop it.
  if (hasReachedTarget) SetEnabled(false);
  ShowValueAndNotify();
  const bool hasNewTarget = IsEnabled();  // onValueShown_ may have called SetTarget
  if (hasReachedTarget && !hasNewTarget && onTargetReached_) onTargetReached_();
}

void SliderFillAnimation::SetFillAmount(float ratio) {
  if (slider) slider->SetValue(ratio);
}

void UITextLerp::Initialize(CurrencyType currencyType, std::string format) {
  currencyType_ = currencyType;
  format_ = std::move(format);
  SetValue(targetAmount_, withoutAnimation);
}

void UITextLerp::SetText(const BigInteger& amount) {
  shownAmount_ = amount;
  if (Label* label = Owner().Get<Label>())
    label->SetText(FormatText(format_, Function::MoneyFormatter::GetMoneyString(amount, currencyType_)));
}

void UITextLerp::SetValue(const BigInteger& targetAmount, bool isImmediate) {
  targetAmount_ = targetAmount;
  // After a count from 100 to 200, startAmount_ is still 100. A new target of 150 is then counted
  // down to, but 80 is shown at once.
  const bool isBelowLastStartAmount = targetAmount < startAmount_;
  if (!isImmediate && !isBelowLastStartAmount) {
    startAmount_ = shownAmount_;
    const BigInteger difference =
        shownAmount_ > targetAmount ? shownAmount_ - targetAmount : targetAmount - shownAmount_;
    if (difference > 1) {
      constexpr float minSeconds = 0.1f, secondsPerUnit = 0.04f, maxSeconds = 0.5f;
      elapsedSeconds_ = 0;
      // A difference of 5 takes 0.1 + 0.04 * 5 = 0.3 seconds. From 10 on, the duration is 0.5
      // seconds.
      animationSeconds_ = difference >= 10 ? maxSeconds : minSeconds + secondsPerUnit * difference.ToFloat();
      return SetEnabled(true);
    }
  }
  startAmount_ = targetAmount;
  SetEnabled(false);
  SetText(targetAmount);
}

void UITextLerp::OnUpdate(float seconds) {
  if (elapsedSeconds_ >= animationSeconds_) return SetEnabled(false);
  elapsedSeconds_ += seconds;
  const bool hasEnded = elapsedSeconds_ >= animationSeconds_;
  const int percent = hasEnded ? 100 : std::min(100, Function::RoundToInt(elapsedSeconds_ / animationSeconds_ * 100));
  SetText(Function::MoneyFormatter::Lerp(startAmount_, targetAmount_, percent));
}

#include "ui/kit/amounts/gauges.h"

#include <algorithm>

#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"

COMPONENT(GaugeFillAnimation)
COMPONENT(SliderFillAnimation)
COMPONENT(UITextLerp)

void GaugeFillAnimation::Initialize(float init, float max, std::function<void(float)> fillCallback,
                                    std::function<void()> fillEndCallback) {
  MaxFillAmount = max;
  onFill_ = std::move(fillCallback);
  onEnd_ = std::move(fillEndCallback);
  SetTarget(init, true);
}

void GaugeFillAnimation::SetFillAmount(float amount) {
  if (gauge) gauge->fillRatio = amount;
}

void GaugeFillAnimation::ShowValue() {
  SetFillAmount(MaxFillAmount > 0 ? PrevFillAmount / MaxFillAmount : 0);
  if (onFill_) onFill_(PrevFillAmount);
}

void GaugeFillAnimation::SetTarget(float target, bool direct) {
  TargetFillAmount = target;
  if (direct) {
    PrevFillAmount = target;
    SetEnabled(false);
    return ShowValue();
  }
  usesMaxDuration_ = hasMaxDuration_ && target - PrevFillAmount > speed * lerpingTime;
  startValue_ = PrevFillAmount;
  elapsed_ = 0;
  SetEnabled(true);
}

void GaugeFillAnimation::Frame(float seconds) {
  elapsed_ += seconds;
  const float value = usesMaxDuration_
                          ? startValue_ + (TargetFillAmount - startValue_) * std::min(elapsed_ / lerpingTime, 1.f)
                          : PrevFillAmount + speed * seconds;
  const bool hasReachedTarget = value >= TargetFillAmount;
  PrevFillAmount = hasReachedTarget ? TargetFillAmount : value;
  if (hasReachedTarget) SetEnabled(false);
  ShowValue();
  if (hasReachedTarget && !IsEnabled() && onEnd_) onEnd_();
}

void SliderFillAnimation::SetFillAmount(float amount) {
  if (slider) slider->SetValue(amount);
}

void UITextLerp::Initialize(CurrencyType currencyType, std::string format) {
  currencyType_ = currencyType;
  format_ = std::move(format);
  SetValue(target_, true);
}

void UITextLerp::SetText(const BigInteger& cur) {
  cur_ = cur;
  if (Label* label = Owner().Get<Label>())
    label->SetText(FormatText(format_, Function::MoneyFormatter::GetMoneyString(cur, currencyType_)));
}

void UITextLerp::SetValue(const BigInteger& target, bool direct) {
  target_ = target;
  if (!direct && prev_ <= target) {
    prev_ = cur_;
    const BigInteger distance = cur_ > target ? cur_ - target : target - cur_;
    if (distance > 1) {
      curTime_ = 0;
      maxTime_ = distance >= 10 ? 0.5f : 0.1f + 0.04f * distance.ToFloat();
      return SetEnabled(true);
    }
  }
  prev_ = target;
  SetEnabled(false);
  SetText(target);
}

void UITextLerp::Frame(float seconds) {
  if (curTime_ >= maxTime_) return SetEnabled(false);
  curTime_ += seconds;
  const int percent = std::min(100, Function::RoundToInt(curTime_ / maxTime_ * 100));
  SetText(Function::MoneyFormatter::Lerp(prev_, target_, curTime_ >= maxTime_ ? 100 : percent));
}

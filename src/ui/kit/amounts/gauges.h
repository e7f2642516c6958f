// Components that move a shown value smoothly to a new one, in game seconds. A component is disabled when it has
// reached the new value.
#pragma once

#include <functional>

#include "engine/view/widgets/slider.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

// Fills an image up to a value. A rising value moves at `speed`, but takes at most `lerpingTime`. A falling value
// changes at once.
class GaugeFillAnimation : public Component {
 public:
  void Initialize(float init, float max, std::function<void(float)> fillCallback = {},
                  std::function<void()> fillEndCallback = {});
  void SetTarget(float target, bool direct);  // `direct`: without an animation
  virtual void SetFillAmount(float amount);   // fills the image from 0 to 1 at once, without changing the values below

  float PrevFillAmount = 0;  // the shown value, in the units of the caller
  float TargetFillAmount = 0, MaxFillAmount = 0;

  // settings
  Ref<Image> gauge;
  float speed = 5;        // units of the caller per second
  float lerpingTime = 2;  // the maximum duration of a rise, in seconds
  FIELDS(gauge, speed, lerpingTime)

 protected:
  void Frame(float seconds) override;
  bool hasMaxDuration_ = true;  // whether a rise is limited to `lerpingTime`

 private:
  void ShowValue();
  std::function<void(float)> onFill_;
  std::function<void()> onEnd_;
  float startValue_ = 0, elapsed_ = 0;
  bool usesMaxDuration_ = false;
};

// Moves a slider instead of filling an image. It always moves at `speed`, also if that takes longer than `lerpingTime`.
class SliderFillAnimation : public GaugeFillAnimation {
 public:
  SliderFillAnimation() { hasMaxDuration_ = false; }
  void SetFillAmount(float amount) override;

  Ref<Slider> slider;
  FIELDS_AFTER(GaugeFillAnimation, slider)
};

// Counts an amount up or down in the Label of the same object.
class UITextLerp : public Component {
 public:
  void Initialize(CurrencyType currencyType, std::string format = "{0}");
  void SetValue(const BigInteger& target, bool direct);
  void SetText(const BigInteger& cur);

 protected:
  void Frame(float seconds) override;

 private:
  CurrencyType currencyType_ = CurrencyType::None;
  std::string format_ = "{0}";
  BigInteger cur_, prev_, target_;  // the shown value, and the start and end of the animation
  float curTime_ = 0, maxTime_ = 0;
};

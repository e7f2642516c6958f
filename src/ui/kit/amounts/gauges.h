// Components that change a shown value smoothly to a new value. All times are game seconds. A component disables itself
// when it shows the new value.
#pragma once

#include <functional>

#include "engine/view/widgets/slider.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

constexpr bool withoutAnimation = true, withAnimation = false;  // values for the parameter `isImmediate`

// Fills an image up to a value. The gauge rises smoothly, but falls at once. A rise takes at most `lerpingTime`
// seconds.
class GaugeFillAnimation : public Component {
 public:
  // `onValueShown` is called with each value that the gauge shows, and `onTargetReached` at the end of an animation.
  void Initialize(float value, float maxValue, std::function<void(float)> onValueShown = {},
                  std::function<void()> onTargetReached = {});
  void SetTarget(float target, bool isImmediate);
  virtual void SetFillAmount(float ratio);  // fills the image at once; doesn't change the values below

  float PrevFillAmount = 0;  // the shown value, in the units of the caller
  float TargetFillAmount = 0, MaxFillAmount = 0;

  // settings
  Ref<Image> gauge;
  float speed = 5;        // units of the caller per second
  float lerpingTime = 2;  // the maximum duration of a rise, in seconds
  FIELDS(gauge, speed, lerpingTime)

 protected:
  void Frame(float seconds) override;
  bool isDurationLimited_ = true;  // whether an animation takes at most `lerpingTime`

 private:
  void ShowValue();
  std::function<void(float)> onValueShown_;
  std::function<void()> onTargetReached_;
  float startValue_ = 0, elapsedSeconds_ = 0;
  bool takesLerpingTime_ = false;  // whether the animation takes `lerpingTime`, because `speed` is too slow
};

// Moves a slider instead of filling an image. `lerpingTime` isn't used.
class SliderFillAnimation : public GaugeFillAnimation {
 public:
  SliderFillAnimation() { isDurationLimited_ = false; }
  void SetFillAmount(float ratio) override;

  Ref<Slider> slider;
  FIELDS_AFTER(GaugeFillAnimation, slider)
};

// Shows an amount in the Label of the same object. When the amount changes, the label counts to the new amount.
class UITextLerp : public Component {
 public:
  void Initialize(CurrencyType currencyType, std::string format = "{0}");
  void SetValue(const BigInteger& target, bool isImmediate);
  void SetText(const BigInteger& amount);

 protected:
  void Frame(float seconds) override;

 private:
  CurrencyType currencyType_ = CurrencyType::None;
  std::string format_ = "{0}";
  BigInteger shownAmount_;
  BigInteger startAmount_, target_;  // the first and the last amount of the animation
  float elapsedSeconds_ = 0, duration_ = 0;
};

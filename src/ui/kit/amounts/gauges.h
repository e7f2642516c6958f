// Progress bars and numbers that change smoothly to a new value. All times are game seconds. A component disables
// itself when it has reached the new value.
#pragma once

#include <functional>

#include "engine/view/widgets/slider.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

constexpr bool withoutAnimation = true, withAnimation = false;  // values for the parameter `isImmediate`
constexpr float emptyGauge = 0, fullGauge = 1;                  // values of a progress bar that shows a ratio

// Animates a progress bar. The bar rises smoothly, within at most `maxRiseSeconds`, but falls at once.
class GaugeFillAnimation : public Component {
 public:
  // `onValueShown` is called with each value that the progress bar shows, and `onTargetReached` at the end of an
  // animation.
  void Initialize(float value, float maxValue, std::function<void(float)> onValueShown = {},
                  std::function<void()> onTargetReached = {});
  void SetTarget(float target, bool isImmediate);
  virtual void SetFillAmount(float ratio);  // only changes the picture, not PrevFillAmount or TargetFillAmount

  float PrevFillAmount = 0;  // the shown value, in the units of the caller
  float TargetFillAmount = 0, MaxFillAmount = 0;

  // settings
  Ref<Image> gauge;
  float speed = 5;           // units of the caller per second
  float maxRiseSeconds = 2;  // the maximum duration of a rise, in seconds
  FIELDS(gauge, speed, maxRiseSeconds)

 protected:
  void OnUpdate(float seconds) override;
  bool hasTimeLimit_ = true;  // whether an animation takes at most `maxRiseSeconds`

 private:
  void ShowValueAndNotify();
  std::function<void(float)> onValueShown_;
  std::function<void()> onTargetReached_;
  float startValue_ = 0, elapsedSeconds_ = 0;
  bool mustSpeedUp_ = false;  // whether the animation takes `maxRiseSeconds`, because `speed` is too slow
};

// Like GaugeFillAnimation, but animates a Slider instead of an Image. Ignores `maxRiseSeconds`.
class SliderFillAnimation : public GaugeFillAnimation {
 public:
  SliderFillAnimation() { hasTimeLimit_ = false; }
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
  void OnUpdate(float seconds) override;

 private:
  CurrencyType currencyType_ = CurrencyType::None;
  std::string format_ = "{0}";
  BigInteger shownAmount_;
  BigInteger startAmount_, targetAmount_;  // the first and the last amount of the animation
  float elapsedSeconds_ = 0, animationSeconds_ = 0;
};

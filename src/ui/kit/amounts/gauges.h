// Values that move smoothly to a new one. They count game seconds. When they have reached it, the component is switched
// off.
#pragma once

#include <functional>

#include "engine/view/widgets/slider.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

// Fills an image. It rises at `speed`, but never takes longer than `lerpingTime`. It falls at once.
class GaugeFillAnimation : public Component {
 public:
  void Initialize(float init, float max, std::function<void(float)> fillCallback = {},
                  std::function<void()> fillEndCallback = {});
  void SetTarget(float target, bool direct);
  virtual void SetFillAmount(float amount);  // sets a share from 0 to 1 at once, without changing the values below

  float PrevFillAmount = 0;  // the value that is shown, in the caller's units
  float TargetFillAmount = 0, MaxFillAmount = 0;

  // settings
  Ref<Image> gauge;
  float speed = 5;        // in the caller's units per second
  float lerpingTime = 2;  // seconds; a rise never takes longer
  FIELDS(gauge, speed, lerpingTime)

 protected:
  void Frame(float seconds) override;
  bool isTimed_ = true;  // whether lerpingTime is used

 private:
  void Tell();
  std::function<void(float)> fill_;
  std::function<void()> end_;
  float start_ = 0, time_ = 0;
  bool lerping_ = false;
};

// Nothing uses it yet. Moves a slider, always at `speed`.
class SliderFillAnimation : public GaugeFillAnimation {
 public:
  SliderFillAnimation() { isTimed_ = false; }
  void SetFillAmount(float amount) override;

  Ref<Slider> slider;
  FIELDS_AFTER(GaugeFillAnimation, slider)
};

// Counts an amount up or down in the label beside it.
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
  BigInteger cur_, prev_, target_;  // the shown value, the first and the last one
  float curTime_ = 0, maxTime_ = 0;
};

// Values that move to a new one instead of jumping. They count game seconds, and rest (switched off) once they are
// there.
#pragma once

#include <functional>

#include "engine/view/widgets/slider.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

// Fills an image. It rises at a constant speed, or within a time where that would take longer; it falls at once.
class GaugeFillAnimation : public Component {
 public:
  void Initialize(float init, float max, std::function<void(float)> fillCallback = {},
                  std::function<void()> fillEndCallback = {});
  void SetTarget(float target, bool direct);
  virtual void SetFillAmount(float amount);  // a share from 0 to 1, at once; what it counts stays as it is

  float PrevFillAmount = 0;  // what it shows, in the caller's units
  float TargetFillAmount = 0, MaxFillAmount = 0;

  // settings
  Ref<Image> gauge;
  float speed = 5;        // of the caller's units, in a second
  float lerpingTime = 2;  // seconds; a rise never takes longer
  FIELDS(gauge, speed, lerpingTime)

 protected:
  void Frame(float seconds) override;
  bool isTimed_ = true;  // whether a rise keeps to lerpingTime

 private:
  void Tell();
  std::function<void(float)> fill_;
  std::function<void()> end_;
  float start_ = 0, time_ = 0;
  bool lerping_ = false;
};

// Moves a slider, always at the constant speed.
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
  BigInteger cur_, prev_, target_;  // what it shows, where the count began, where it ends
  float curTime_ = 0, maxTime_ = 0;
};

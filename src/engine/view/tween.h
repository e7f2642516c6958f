// A tween moves one property of an object from a start value to an end value: a button grows, or an arrow bounces. The
// property follows a curve, which may overshoot the end value. The tween is a component of the object:
//
//   "TweenScale": {"playsOnStart": true, "secondsPerRun": 0.3, "easingCurve": "overshoot",
//                  "startScale": [0, 0], "endScale": [1, 1]}
//
// A tween runs while its component is enabled: Play enables the component, Stop and the end of a single run disable it.
#pragma once

#include <cmath>
#include <functional>
#include <memory>

#include "engine/base/curve.h"
#include "engine/world/object.h"
#include "engine/world/template.h"

#define TWEEN_PLAY_TYPES(X) X(Once, 0) X(PingPong, 1) X(Loop, 2)
ENUM(TweenPlayType, int32_t, TWEEN_PLAY_TYPES)

class Tween : public Component {
 public:
  Tween() { SetEnabled(false); }

  void Initialize();                        // plays if playsOnStart is set; only the first call has an effect
  virtual void Process(float /*ratio*/) {}  // sets the property for a ratio: 0 is the start value, 1 the end value
  void Play(bool reverse = false);          // if the tween is already running, only the direction changes
  // Continues where the tween was stopped. If `reverse` is true, the tween changes its direction.
  void PlayContinue(bool reverse = false);
  void Stop() { SetEnabled(false); }                 // keeps the current value; the callback isn't called
  void SetCallback(std::function<void()> callback);  // called at the end of each run
  void SetPlayType(TweenPlayType tweenPlayType) { repeatMode = tweenPlayType; }

  float curTime = 0;  // seconds since the start of the run

  // These settings are read from data files.
  bool playsOnStart = false;
  float secondsPerRun = 1;  // seconds of one run
  TweenPlayType repeatMode = TweenPlayType::Once;
  Curve easingCurve;
  float startDelay = 0;
  float repeatDelay = 0;  // in seconds, before each change of direction and each new loop
  bool randomStart = false;
  bool usesRealTime = false;  // uses real seconds, also while the game is paused
  int startSoundType = -1;    // the number of a sound that is played at the start; -1: none
  FIELDS(playsOnStart, secondsPerRun, repeatMode, easingCurve, startDelay, repeatDelay, randomStart, usesRealTime,
         startSoundType)

  // Plays the sound with the given number. Set by the game.
  static std::function<void(int)> playStartSound;

 protected:
  void OnCreated() override;
  void OnTweenUpdate(float seconds) override;

 private:
  float Ratio() const;
  bool skipsAutomaticStart_ = false, isReversed_ = false, wasSoundPlayed_ = false;
  float remainingDelay_ = 0;                                  // in seconds
  std::shared_ptr<const std::function<void()>> endCallback_;  // shared, so that the callback can replace itself
};

// Changes the colour of a visual of the world or an image of the user interface.
class TweenColor : public Tween {
 public:
  void Process(float ratio) override;
  void SetStartColor(Color color) { startColor = color; }
  void SetEndColor(Color color) { endColor = color; }
  void SetTarget(Object& object) { target = &object; }

  Color startColor, endColor;
  Ref<Object> target;  // if empty, the tween's own object
  FIELDS_AFTER(Tween, startColor, endColor, target)

 protected:
  Object& Target() const { return target ? *target : Owner(); }
  Color GetColorAt(float ratio) const { return Lerp(startColor, endColor, ratio); }
};
// Layouts use the names TweenColor_Sprite and TweenColor_UIImage for a TweenColor.
class TweenColor_Sprite : public TweenColor {};
class TweenColor_UIImage : public TweenColor {};
class TweenColor_Text : public TweenColor {
 public:
  void Process(float ratio) override;
};

class TweenPosition : public Tween {
 public:
  virtual void SetTarget(Object& object) { target = &object; }
  void SetPosition(Vec2 start, Vec2 end) { startPosition = start, endPosition = end; }

  Vec2 startPosition, endPosition;
  Ref<Object> target;  // if empty, the tween's own object
  FIELDS_AFTER(Tween, startPosition, endPosition, target)

 protected:
  Object& Target() const { return target ? *target : Owner(); }
  Vec2 GetPositionAt(float ratio) const { return Lerp(startPosition, endPosition, ratio); }
};
class TweenPosition_Local : public TweenPosition {
 public:
  void Process(float ratio) override { Target().SetPosition(GetPositionAt(ratio)); }
};
// Moves an object from one position in the world to another.
class TweenPosition_World : public TweenPosition {
 public:
  void Process(float ratio) override { Target().SetWorldPosition(GetPositionAt(ratio)); }
};
// Moves a widget by changing its layout. TweenPosition_Local needs less computing time.
class TweenPosition_UI : public TweenPosition {
 public:
  void SetTarget(Object& object) override;  // ignored if the object isn't a widget
  void Process(float ratio) override;
};

// Rotates an object in steps of 0.2 degrees, so that a slowly rotating background needn't be drawn again in each frame.
class TweenRotation : public Tween {
 public:
  void Process(float ratio) override {
    Owner().SetRotation(std::round(Lerp(startEulerAngle, endEulerAngle, ratio) * 5) / 5);
  }

  float startEulerAngle = 0, endEulerAngle = 0;
  FIELDS_AFTER(Tween, startEulerAngle, endEulerAngle)
};
class TweenRotation_Local : public TweenRotation {};

class TweenScale : public Tween {
 public:
  void Process(float ratio) override { Owner().SetScale(Lerp(startScale, endScale, ratio)); }
  void SetScale(Vec2 start, Vec2 end) { startScale = start, endScale = end; }

  Vec2 startScale{1, 1}, endScale{1, 1};
  FIELDS_AFTER(Tween, startScale, endScale)
};

// Moves the lower left and upper right corners of a widget, relative to the corners of its anchor.
class TweenUGUI_Size_Anchor : public Tween {
 public:
  void Process(float ratio) override;

  Rect startCornerOffsets, endCornerOffsets;
  FIELDS_AFTER(Tween, startCornerOffsets, endCornerOffsets)
};

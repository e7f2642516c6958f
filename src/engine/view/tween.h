// Tweens move one property from a start to an end value along a curve, which may overshoot: a button that grows, a
// bubble that pops open, an arrow that bounces. Each tween is a component beside what it moves:
//
//   "TweenScale": {"onPlayStart": true, "onPlayTime": 0.3, "onPlayAnimation": "overshoot",
//                  "startScale": [0, 0], "endScale": [1, 1]}
//
// A tween runs while its component is enabled: Play enables it, Stop and the end of a single run switch it off.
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

  void Initialize();                        // called by Created: plays if onPlayStart is set; only once
  virtual void Process(float /*ratio*/) {}  // applies a ratio at once: 0 is the start, 1 the end
  void Play(bool reverse = false);          // if it is running, only the direction changes
  void PlayContinue(bool reverse = false);  // from where it stopped; true: in the other direction. Nothing uses it yet
  void Stop() { SetEnabled(false); }        // stays where it is; the callback isn't called
  void SetCallback(std::function<void()> callback);                              // called at the end of each run
  void SetPlayType(TweenPlayType tweenPlayType) { onPlayType = tweenPlayType; }  // nothing uses it yet

  float curTime = 0;  // seconds into the run

  // settings
  bool onPlayStart = false;
  float onPlayTime = 1;  // seconds of one run
  TweenPlayType onPlayType = TweenPlayType::Once;
  Curve onPlayAnimation;
  float onPlayStartDelay = 0;
  float onPlayRepeatDelay = 0;  // at each change of direction and each new loop
  bool randomStart = false;
  bool unTimeScale = false;  // counts real seconds, also in a pause
  int startSoundType = -1;   // -1: none
  FIELDS(onPlayStart, onPlayTime, onPlayType, onPlayAnimation, onPlayStartDelay, onPlayRepeatDelay, randomStart,
         unTimeScale, startSoundType)

  // Set by the game: plays a sound by its number.
  static std::function<void(int)> playStartSound;

 protected:
  void OnCreated() override;
  void TweenFrame(float seconds) override;

 private:
  float Ratio() const;
  bool initialize_ = false, reverse_ = false, activeSound_ = false;
  float waitTime_ = 0;
  std::shared_ptr<const std::function<void()>> endCallback_;  // shared, so that the callback can set another one
};

// Colours a picture of the world or an image of the interface.
class TweenColor : public Tween {
 public:
  void Process(float ratio) override;
  // Nothing uses these two yet.
  void SetStartColor(Color color) { startColor = color; }
  void SetEndColor(Color color) { endColor = color; }
  void SetTarget(Object& object) { target = &object; }

  Color startColor, endColor;
  Ref<Object> target;  // if empty, the own object
  FIELDS_AFTER(Tween, startColor, endColor, target)

 protected:
  Object& Target() const { return target ? *target : Owner(); }
  Color At(float ratio) const { return Lerp(startColor, endColor, ratio); }
};
// Nothing uses it yet.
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
  Ref<Object> target;  // if empty, the own object
  FIELDS_AFTER(Tween, startPosition, endPosition, target)

 protected:
  Object& Target() const { return target ? *target : Owner(); }
  Vec2 At(float ratio) const { return Lerp(startPosition, endPosition, ratio); }
};
class TweenPosition_Local : public TweenPosition {
 public:
  void Process(float ratio) override { Target().SetPosition(At(ratio)); }
};
// Nothing uses it yet.
class TweenPosition_World : public TweenPosition {
 public:
  void Process(float ratio) override { Target().SetWorldPosition(At(ratio)); }
};
// Nothing uses it yet. Moves a widget within its layout. To let a widget slide in, TweenPosition_Local is cheaper.
class TweenPosition_UI : public TweenPosition {
 public:
  void SetTarget(Object& object) override;  // ignored if it isn't a widget
  void Process(float ratio) override;
};

// Rotates in steps of a fifth of a degree. The steps can't be seen, but a slowly turning background is drawn only half
// as often.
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

// Moves the corners of a widget, given by their distance from the corners of its anchor.
class TweenUGUI_Size_Anchor : public Tween {
 public:
  void Process(float ratio) override;

  Rect startAnchorSize, endAnchorSize;
  FIELDS_AFTER(Tween, startAnchorSize, endAnchorSize)
};

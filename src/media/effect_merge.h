// The effects of a merge: two heroes leave, and a third one grows. Each leaving hero sends a spark along an arc to a
// marker above the third one. When both have arrived, the marker bursts. The hero changes at the event "Callback" of
// its clip. So the rules depend on this effect: the code that makes a marker passes functions for what happens then.
//
// Marker and sparks go on during a pause, since merges begin below popups that pause the game. Otherwise they count
// game seconds, so that a merge takes as long in a fast battle as in a slow one.
#pragma once

#include <functional>

#include "engine/base/curve.h"
#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "media/effect.h"

// Flies along an arc. Returns to the pool at its end.
class Effect_BezierFly : public Effect {
 public:
  float maxSpeed = 10;  // units per second where the curve is 1
  Curve speedCurve;     // by the seconds of the flight
  Curve scaleCurve;     // by the share of the way, 0..1
  FIELDS_AFTER(Effect, maxSpeed, speedCurve, scaleCurve)

  using Effect::Generate;
  void Generate(Vec2 start, Vec2 target);
  void Clear() override;

 protected:
  void Frame(float seconds) override;
  void MoveStart();
  virtual void SetTween(float ratio);
  virtual void SetMiddlePosition() {}  // sets where the arc bends
  virtual void EndBezierFly() { ReturnEffect(); }

  Vec2 startPosition_, middlePosition_, targetPosition_;
  float moveLength_ = 0;

 private:
  bool move_ = false;
  float curTime_ = 0, curMoveLength_ = 0;
};

// What a marker needs from the place on the board where it is.
struct MergeSlot {
  std::function<Object*()> hero;  // returns the hero at this place; the marker disappears with him
  std::function<void()> merge;    // changes the hero; empty if he has just appeared
  std::function<bool()> isQuick;  // called when the sparks have arrived; true: he changes at once, without the clip
};

class Effect_MergeTarget : public Effect {
 public:
  Ref<Object> starObject, effectObject;  // visible from the burst on
  std::vector<Ref<Object>> stars;        // one is shown for each step of the hero, after the merge
  FIELDS_AFTER(Effect, starObject, effectObject, stars)

  void Initialize() override;
  using Effect::Generate;
  void Generate(MergeSlot place, int step);
  void Clear() override;
  void ArriveMergeEffect();

 protected:
  void Frame(float seconds) override;

 private:
  void Play();
  void Callback();

  MergeSlot slot_;
  Handle<Object> targetCharacter_;
  int mergeCount_ = 0;  // sparks that are still flying
  ClipPlayer* animation_ = nullptr;
};

// The spark of a leaving hero. It points in the direction of flight.
class Effect_Merge : public Effect_BezierFly {
 public:
  float height = 2;  // height of the arc above the middle of the way
  FIELDS_AFTER(Effect_BezierFly, height)

  using Effect::Generate;
  void Generate(Vec2 start, Vec2 target, Effect_MergeTarget* marker);
  void Clear() override;

 protected:
  void SetTween(float ratio) override;
  void SetMiddlePosition() override;
  void EndBezierFly() override;

 private:
  Handle<Effect_MergeTarget> target_;
};

// Two heroes leave, and a third one grows: each sends a spark along an arc to a marker over the one who stays. When
// both have arrived, the marker bursts, and at the event "Callback" of its clip he changes. The game hangs on that:
// whoever makes a marker hands in what is to happen then, and asks nothing more of it.
//
// Both go on in a pause, for merges begin under popups that pause; otherwise they count the game's seconds, so that a
// merge takes as long in a fast battle as in a slow one.
#pragma once

#include <functional>

#include "engine/base/curve.h"
#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "media/effect.h"

// Flies along an arc, and goes back where that ends.
class Effect_BezierFly : public Effect {
 public:
  float maxSpeed = 10;  // units a second, where the curve says 1
  Curve speedCurve;     // by the seconds of the flight
  Curve scaleCurve;     // by the share of the way
  FIELDS_AFTER(Effect, maxSpeed, speedCurve, scaleCurve)

  using Effect::Generate;
  void Generate(Vec2 start, Vec2 target);
  void Clear() override;

 protected:
  void Frame(float seconds) override;
  void MoveStart();
  virtual void SetTween(float ratio);
  virtual void SetMiddlePosition() {}  // where the arc bends, and how long it is
  virtual void EndBezierFly() { ReturnEffect(); }

  Vec2 startPosition_, middlePosition_, targetPosition_;
  float moveLength_ = 0;

 private:
  bool move_ = false;
  float curTime_ = 0, curMoveLength_ = 0;
};

// What a marker asks of the place where it stands.
struct MergePlace {
  std::function<Object*()> hero;  // who stands there now: the marker leaves with him
  std::function<void()> merge;    // lets him grow; none: he has just come
  std::function<bool()> isQuick;  // asked when the sparks have arrived: he grows at once, without a show
};

class Effect_MergeTarget : public Effect {
 public:
  Ref<Object> starObject, effectObject;  // seen from the burst on
  std::vector<Ref<Object>> stars;        // as many as his step, or the one that comes, in the middle
  FIELDS_AFTER(Effect, starObject, effectObject, stars)

  void Initialize() override;
  using Effect::Generate;
  void Generate(MergePlace place, int step);
  void Clear() override;
  void ArriveMergeEffect();

 protected:
  void Frame(float seconds) override;

 private:
  void Play();
  void Callback();

  MergePlace place_;
  Handle<Object> targetCharacter_;
  int mergeCount_ = 0;  // sparks on their way
  ClipPlayer* animation_ = nullptr;
};

// The spark of a hero who leaves. Its tip leads.
class Effect_Merge : public Effect_BezierFly {
 public:
  float height = 2;  // of the arc above the middle of the way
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

// The effects of a merge, in which two heroes disappear and a third one reaches the next step. Each disappearing hero
// sends a spark (Effect_Merge) to a marker (Effect_MergeTarget) above the third hero. When both sparks have arrived,
// the marker plays its clip. The event "Callback" of this clip calls MergeSlotCallbacks::finishMerge, which changes the
// hero.
//
// Markers and sparks also move while the game is paused, because merges can begin while a popup pauses the game.
// Otherwise they use game time, so that merges are faster in a fast battle.
#pragma once

#include <functional>

#include "engine/base/curve.h"
#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "media/effect.h"

// An effect that flies along an arc, and then returns to the pool.
class Effect_BezierFly : public Effect {
 public:
  float maxSpeed = 10;  // units per second where `speedCurve` is 1
  Curve speedCurve;     // speed over the seconds of the flight
  Curve scaleCurve;     // size over the progress of the flight, from 0 to 1
  FIELDS_AFTER(Effect, maxSpeed, speedCurve, scaleCurve)

  using Effect::Generate;
  void Generate(Vec2 start, Vec2 target);
  void Clear() override;

 protected:
  void OnUpdate(float seconds) override;
  void MoveStart();
  virtual void SetTween(float progress);
  virtual void SetMiddlePosition() {}  // sets the control point of the arc
  virtual void EndBezierFly() { ReturnEffect(); }

  Vec2 startPosition_, middlePosition_, targetPosition_;
  float totalDistance_ = 0;

 private:
  bool isMoving_ = false;
  float flightTime_ = 0, flownDistance_ = 0;
};

// Effect_MergeTarget calls these functions to find and change the hero that it marks. The battle provides the
// functions.
struct MergeSlotCallbacks {
  std::function<Object*()> getHeroInSlot;  // returns the hero; if the hero was replaced, the marker disappears
  std::function<void()> finishMerge;       // changes the hero to the next step; empty if the hero has just appeared
  // Whether the hero changes at once, without waiting for the marker's animation.
  std::function<bool()> skipsMergeAnimation;
};

// Marks a hero that is about to be upgraded by a merge. The stars show the step after the merge.
class Effect_MergeTarget : public Effect {
 public:
  Ref<Object> starRow, lightBurst;  // hidden until the clip shows them
  std::vector<Ref<Object>> stars;   // a hero of step 2 shows the first two of them
  FIELDS_AFTER(Effect, starRow, lightBurst, stars)

  void Initialize() override;
  using Effect::Generate;
  void Generate(MergeSlotCallbacks slotCallbacks, int currentStarCount);
  void Clear() override;
  void ArriveMergeEffect();

 protected:
  void OnUpdate(float seconds) override;

 private:
  void Play();
  void Callback();

  MergeSlotCallbacks slotCallbacks_;
  Handle<Object> targetHero_;
  int flyingSparkCount_ = 0;
  ClipPlayer* animationPlayer_ = nullptr;
};

// When heroes merge, a spark flies from each hero that disappears to the hero that stays. The spark always points in
// the direction of its flight.
class Effect_Merge : public Effect_BezierFly {
 public:
  float height = 2;  // height of the arc above the center between start and target
  FIELDS_AFTER(Effect_BezierFly, height)

  using Effect::Generate;
  void Generate(Vec2 start, Vec2 target, Effect_MergeTarget* marker);
  void Clear() override;

 protected:
  void SetTween(float progress) override;
  void SetMiddlePosition() override;
  void EndBezierFly() override;

 private:
  Handle<Effect_MergeTarget> targetMarker_;
};

// The battle's camera, and components that depend on the visible area.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"

class InGameCameraController : public InGameStageObject {
 public:
  void SetGameState(InGameState newState) override;
  Vec2 GetCollectTargetPosition() const;  // the point in the world to which collected items fly
  Vec2 ToWorld(Vec2 pixel) const { return stageCamera->ScreenToWorld(pixel); }
  const Rect& GetVisibleField() const { return field; }
  void SetActiveTutorialCover(bool active);      // darkens everything except the layer "Tutorial"
  void Shake(float maxDistance, float seconds);  // shakes the view, but not the camera's own position

  // Returns the point to which collected items fly. The battle screen sets this function.
  std::function<Vec2()> getCollectedItemTarget;

  Ref<::Camera> stageCamera;
  Rect field{{-5, -11}, {5, 7.6f}};  // the part of the world that is visible on screens of any shape
  FIELDS(stageCamera, field)

 private:
  Handle<Object> cover_;
};

// Shakes the camera's view when the object that has this component appears. Used in the templates of skills and
// effects.
class StageShake : public Component {
 public:
  float delay = 0;      // seconds until the shaking starts
  float amount = 0.2f;  // the largest distance, in units
  float time = 0.3f;    // seconds
  FIELDS(delay, amount, time)

 protected:
  void OnShown() override;
  void OnUpdate(float seconds) override;

 private:
  float remainingDelay_ = 0;
};

// Keeps the colliders "Top", "Bottom", "Left" and "Right" at the edges of the screen. Projectiles end when they touch
// one of these colliders.
class InGameColliderController : public InGameStageObject {
 public:
  void Initialize() override;

 protected:
  void OnUpdate(float seconds) override;

 private:
  Rect previousVisibleArea_;
};

// Keeps its object at the left or right edge of the screen, however wide the screen is.
class AtScreenEdge : public Component {
 protected:
  void OnCreated() override;
  void OnShown() override { OnUpdate(0); }
  void OnUpdate(float seconds) override;

 private:
  float narrowScreenX_ = 0;  // the x coordinate in the template
};

// Keeps its object at `position` in the world, even if the parent object moves. Used in the templates of skills.
class FixedFieldPosition : public Component {
 public:
  Vec2 position;
  FIELDS(position)

 protected:
  void OnShown() override { OnUpdate(0); }
  void OnUpdate(float) override { Owner().SetWorldPosition(position); }
};

// Makes the sprites of a projectile smaller over the board, so that they don't hide the heroes.
class ShrinkWhileOverBoard : public Component {
 public:
  float scaleOverBoard = 0.42f;  // the scale over the board; the scale over the field is 1
  // The y coordinates where the sprites start to grow, and where they have their full size.
  Vec2 scalingRangeY{-5.2f, -3.6f};
  FIELDS(scaleOverBoard, scalingRangeY)

 protected:
  void OnShown() override;
  void OnUpdate(float seconds) override;

 private:
  void UpdateScale();
};

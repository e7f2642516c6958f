// The battle's camera, and components for objects whose position or size depends on the visible area.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"

class InGameCameraController : public InGameStageObject {
 public:
  void SetGameState(InGameState command) override;
  Vec2 GetCollectTargetPosition() const;  // the point in the world to which collected drops fly
  Vec2 ToWorld(Vec2 pixel) const { return stageCamera->ScreenToWorld(pixel); }
  const Rect& GetVisibleField() const { return field; }
  void SetActiveTutorialCover(bool active);  // darkens everything except the layer "Tutorial"
  void Shake(float amount, float seconds);   // moves only the camera's view, by `amount` units at most

  // Set by the display. Returns the point in the world to which collected drops fly.
  std::function<Vec2()> getCollectTarget;

  Ref<::Camera> stageCamera;
  Rect field{{-5, -11}, {5, 7.6f}};  // the part of the world that is visible on every screen
  FIELDS(stageCamera, field)

 private:
  Handle<Object> cover_;
};

// Shakes the camera's view `delay` game seconds after this component's object was shown. Used in the templates of
// skills and effects.
class StageShake : public Component {
 public:
  float delay = 0;
  float amount = 0.2f;  // the largest distance, in units
  float time = 0.3f;
  FIELDS(delay, amount, time)

 protected:
  void OnShown() override;
  void Frame(float seconds) override;

 private:
  float remainingDelay_ = 0;
};

// Keeps the colliders "Top", "Bottom", "Left" and "Right" at the edges of the visible area, also when the window is
// resized. Projectiles end when they touch them.
class InGameColliderController : public InGameStageObject {
 public:
  void Initialize() override;

 protected:
  void Frame(float seconds) override;

 private:
  Rect visibleArea_;
};

// Keeps its object at the left or right edge of the visible area. The template gives the position for the narrowest
// screen; on wider screens, this component moves the object outwards.
class AtScreenEdge : public Component {
 protected:
  void OnCreated() override;
  void OnShown() override { Frame(0); }
  void Frame(float seconds) override;

 private:
  float templateX_ = 0;
};

// Keeps its object at `position` in the world, although the object belongs to a skill that starts at its hero.
class FixedFieldPosition : public Component {
 public:
  Vec2 position;
  FIELDS(position)

 protected:
  void OnShown() override { Frame(0); }
  void Frame(float) override { Owner().SetWorldPosition(position); }
};

// Draws a projectile smaller while it is over the board, so that it doesn't hide the heroes there. Only the sprites
// below this object are scaled; the projectile's collider keeps its size.
class SmallOverBoard : public Component {
 public:
  float size = 0.42f;          // the scale over the board; over the field it is 1
  Vec2 heights{-5.2f, -3.6f};  // the heights at which the projectile begins to grow and has its full size
  FIELDS(size, heights)

 protected:
  void OnShown() override;
  void Frame(float seconds) override;

 private:
  void UpdateScale();
};

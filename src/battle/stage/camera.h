// What of the field is seen, and what lies just outside of it.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"

class InGameCameraController : public InGameStageObject {
 public:
  void SetGameState(InGameState command) override;
  Vec2 GetCollectTargetPosition() const;  // where pickups fly to
  Vec2 ToWorld(Vec2 pixel) const { return stageCamera->ScreenToWorld(pixel); }
  const Rect& Field() const { return field; }
  void SetActiveTutorialCover(bool active);  // darkens all but what stands on the layer "Tutorial"
  void Shake(float amount, float seconds);   // only the picture: everything stays where it is

  // Set by the display: where pickups fly to, as a place of the world.
  std::function<Vec2()> collectTarget;

  Ref<::Camera> stageCamera;
  Rect field{{-5, -11}, {5, 7.6f}};  // what is always seen
  FIELDS(stageCamera, field)

 private:
  Handle<Object> cover_;
};

// Shakes the picture so many game seconds after its object was shown: a part of any skill or effect.
class StageShake : public Component {
 public:
  float after = 0;
  float amount = 0.2f;  // how far, in units
  float time = 0.3f;
  FIELDS(after, amount, time)

 protected:
  void OnShown() override;
  void Frame(float seconds) override;

 private:
  float left_ = 0;
};

// The edges of what is seen end the flight of shots. They follow the window.
class InGameColliderController : public InGameStageObject {
 public:
  void Initialize() override;

 protected:
  void Frame(float seconds) override;

 private:
  Rect seen_;
};

// Stands at the left or right edge of what is seen: its place is written for the narrowest screen, and moves out on
// wider ones.
class AtScreenEdge : public Component {
 protected:
  void OnCreated() override;
  void OnShown() override { Frame(0); }
  void Frame(float seconds) override;

 private:
  float x_ = 0;
};

// Keeps its object at a place of the field, wherever the hero is that cast the skill.
class OnTheField : public Component {
 public:
  Vec2 position;
  FIELDS(position)

 protected:
  void OnShown() override { Frame(0); }
  void Frame(float) override { Owner().SetWorldPosition(position); }
};

// Makes a shot look small while it is over the board, so that it doesn't cover the heroes there. Over the field it has
// its full size. Only the pictures below this object change: the shot hits as ever.
class SmallOverBoard : public Component {
 public:
  float size = 0.42f;          // over the board
  Vec2 heights{-5.2f, -3.6f};  // where it begins to grow, and is whole
  FIELDS(size, heights)

 protected:
  void OnShown() override;
  void Frame(float seconds) override;

 private:
  void Fit();
};

// A hero, monster or customer: the layers of a recipe (art.h), posed by the ClipPlayer or Animator of the same object.
//
//   {"name": "Hero", "Figure": {"art": "figure/Knight"}, "Animator": {"clipSet": "figure/hero-swing"}}
//
// The tracks of a clip move the layers by name ("head", "armR"), with x and y in units of art. Poses are calculated
// only when the figure is drawn, so that a game without a window saves this time. No rule depends on a pose.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

class ClipPlayer;
struct FigureArt;

// Calculates and draws the pose of a Figure or a FigureImage. The pose blends smoothly from clip to clip.
class FigurePose {
 public:
  void Reset() { art_ = nullptr, drawnPose_.clear(); }  // must be called when the figure's name has changed
  void OnShown(const Component& owner);
  void CopyPose(const FigurePose& other) { drawnPose_ = other.drawnPose_; }
  // Draws the figure with its feet at the origin of `transform`.
  void Draw(const Component& owner, std::string_view name, const Matrix& transform, const PaintStyle& style,
            Painter& painter) const;
  float GetTop(std::string_view name) const;  // the height of the figure while no clip moves it, in units of art
  // Returns the outer end of a layer, such as the head of a hammer, relative to the figure's feet. Uses the last drawn
  // pose.
  Vec2 GetLayerTipPosition(std::string_view figureName, std::string_view layerName) const;

 private:
  struct Layer {
    Vec2 shift, scale{1, 1};
    float rotation = 0, alpha = 1;
  };
  friend struct FigureArt;
  const FigureArt& GetArt(std::string_view name) const;
  mutable const FigureArt* art_ = nullptr;
  mutable const ClipPlayer* player_ = nullptr;
  mutable std::vector<Layer> drawnPose_;     // the pose that was drawn last
  mutable std::vector<Layer> previousPose_;  // the last pose before the current clip began
  mutable int startCount_ = 0;               // the player's GetStartCount() when the figure was last drawn
  mutable bool isFirstDraw_ = true;          // whether the figure hasn't been drawn since it was shown
  // The point at which looping clips begin, from 0 (the start of the clip) to 1 (its end). It differs between figures,
  // so that a crowd doesn't move in step.
  float initialLoopProgress_ = 0;
};

class Figure : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetArt(std::string_view name) { art = name, pose_.Reset(); }
  void CopyPicture(const Figure& other) { pose_.CopyPose(other.pose_); }
  // These functions return positions in the world.
  Vec2 GetTop() const { return GetTransform().TransformPoint({0, pose_.GetTop(art)}); }
  Vec2 GetLayerTipPosition(std::string_view layerName) const {
    return GetTransform().TransformPoint(pose_.GetLayerTipPosition(art, layerName));
  }

  std::string art;        // the name of its art recipe, such as "figure/Knight"
  float size = 1;         // a hero of size 1 is two world units high
  bool mirrored = false;  // true: the figure faces left
  FIELDS_AFTER(Visual, art, size, mirrored)

 protected:
  void OnShown() override { pose_.OnShown(*this); }

 private:
  Matrix GetTransform() const;
  FigurePose pose_;
};

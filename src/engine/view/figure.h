// A hero, monster or customer: the layers of a recipe (art.h), posed by the ClipPlayer or Animator of the same object.
//
//   {"name": "Hero", "Figure": {"figure": "figure/Knight"}, "Animator": {"map": "figure/hero-swing"}}
//
// The tracks of a clip move the layers by name ("head", "armR"), with x and y in units of art. Poses are calculated
// only when the figure is drawn, so that a game without a window saves this time. No rule depends on a pose.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

class ClipPlayer;
struct FigureArt;

// The common part of Figure and FigureImage (widgets/figure_image.h). When another clip begins, it blends from the pose
// that was drawn last.
class FigurePose {
 public:
  void Reset() { art_ = nullptr, drawnPose_.clear(); }  // must be called when the figure's name has changed
  void OnShown(const Component& owner);
  // The copied pose is shown until a clip changes it.
  void CopyPose(const FigurePose& other) { drawnPose_ = other.drawnPose_; }
  // Draws a figure with its feet at the origin of `transform`. One unit of art is one unit of `transform`.
  void Draw(const Component& owner, std::string_view name, const Matrix& transform, const PaintStyle& style,
            Painter& painter) const;
  float GetTop(std::string_view name) const;  // the height of the figure without a clip, in units of art
  // Returns the outer end of a layer, such as the head of a hammer, at the position where the layer was last drawn.
  Vec2 GetLayerEnd(std::string_view name, std::string_view layer) const;

 private:
  struct Layer {
    Vec2 shift, scale{1, 1};
    float rotation = 0, alpha = 1;
  };
  friend struct FigureArt;
  const FigureArt& Art(std::string_view name) const;
  mutable const FigureArt* art_ = nullptr;
  mutable const ClipPlayer* player_ = nullptr;
  // The last drawn pose, and the last pose before the present clip.
  mutable std::vector<Layer> drawnPose_, previousPose_;
  mutable int startCount_ = 0;       // the player's GetStartCount() when the figure was last drawn
  mutable bool isFirstDraw_ = true;  // whether the figure hasn't been drawn since it was shown
  // How far looping clips are ahead, as a ratio of their length. It is different for each figure, so that a crowd
  // doesn't move in step.
  float phaseRatio_ = 0;
};

class Figure : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetFigure(std::string_view name) { figure = name, pose_.Reset(); }
  void CopyPicture(const Figure& other) { pose_.CopyPose(other.pose_); }
  // These positions are in the world.
  Vec2 GetTop() const { return GetTransform().TransformPoint({0, pose_.GetTop(figure)}); }
  Vec2 GetLayerEnd(std::string_view layer) const {
    return GetTransform().TransformPoint(pose_.GetLayerEnd(figure, layer));
  }

  std::string figure;     // the name of its art, such as "figure/Knight"
  float size = 1;         // a hero of size 1 is two world units high
  bool mirrored = false;  // true: the figure faces left
  FIELDS_AFTER(Visual, figure, size, mirrored)

 protected:
  void OnShown() override { pose_.OnShown(*this); }

 private:
  Matrix GetTransform() const;
  FigurePose pose_;
};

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
  void Reset() { art_ = nullptr, seen_.clear(); }  // call it when the name has changed
  void Begin(const Component& owner);
  void CopyPose(const FigurePose& other) { seen_ = other.seen_; }  // until a clip moves it
  // One unit of art is one unit of `place`. The feet are at its origin.
  void Draw(const Component& owner, std::string_view name, const Matrix& place, const PaintStyle& style,
            Painter& painter) const;
  float Top(std::string_view name) const;                           // its height at rest
  Vec2 EndOf(std::string_view name, std::string_view layer) const;  // of a layer as it was last drawn: a hammer's head

 private:
  struct Layer {
    Vec2 shift, scale{1, 1};
    float rotation = 0, alpha = 1;
  };
  friend struct FigureArt;
  const FigureArt& Art(std::string_view name) const;
  mutable const FigureArt* art_ = nullptr;
  mutable const ClipPlayer* player_ = nullptr;
  mutable std::vector<Layer> seen_, previousPose_;  // the last drawn pose, and the one when the present clip began
  mutable int starts_ = 0;                          // the player's Starts() when it was last drawn
  mutable bool isNew_ = true;                       // not drawn yet since it was shown
  float phase_ = 0;  // how far its loops are ahead, as a share of their length, so that a crowd doesn't move in step
};

class Figure : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetFigure(std::string_view name) { figure = name, pose_.Reset(); }
  void CopyPicture(const Figure& other) { pose_.CopyPose(other.pose_); }
  // In the world.
  Vec2 Top() const { return GetTransform().Point({0, pose_.Top(figure)}); }
  Vec2 EndOf(std::string_view layer) const { return GetTransform().Point(pose_.EndOf(figure, layer)); }

  std::string figure;     // "figure/Knight"
  float size = 1;         // a hero of size 1 is two units of the world high
  bool mirrored = false;  // faces left
  FIELDS_AFTER(Visual, figure, size, mirrored)

 protected:
  void OnShown() override { pose_.Begin(*this); }

 private:
  Matrix GetTransform() const;
  FigurePose pose_;
};

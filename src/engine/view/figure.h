// A hero, monster or customer: the layers of a recipe (art.h), posed by the ClipPlayer or Animator of the same object.
//
//   {"name": "Hero", "Figure": {"figure": "figure/Knight"}, "Animator": {"map": "figure/hero-swing"}}
//
// The tracks of a clip move the layers by name ("head", "armR"); x and y count in units of art. Poses are worked out
// only when the figure is drawn, so that a game without a window pays nothing for them. What cannot be seen changes no
// rule.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

class ClipPlayer;
struct FigureArt;

// What a figure in the world and one in a widget share. From one clip to the next it goes over softly, beginning with
// the pose that was seen last.
class FigurePose {
 public:
  void Forget() { art_ = nullptr, seen_.clear(); }  // its name has changed
  void Begin(const Component& owner);
  void StandAs(const FigurePose& other) { seen_ = other.seen_; }  // as long as no clip moves it
  // One unit of art is one unit of `place`; the feet stand at its origin.
  void Draw(const Component& owner, std::string_view name, const Matrix& place, const PaintStyle& style,
            Painter& painter) const;

 private:
  struct Layer {
    Vec2 shift, scale{1, 1};
    float rotation = 0, alpha = 1;
  };
  friend struct FigureArt;
  mutable const FigureArt* art_ = nullptr;
  mutable const ClipPlayer* player_ = nullptr;
  mutable std::vector<Layer> seen_, before_;  // last, and when the present clip began
  mutable int starts_ = 0;                    // of clips, when it was seen last
  mutable bool isNew_ = true;                 // nobody has seen it since it was shown
  float phase_ = 0;  // how far its loops run ahead, as a share of their length: a crowd doesn't breathe in step
};

class Figure : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetFigure(std::string_view name) { figure = name, pose_.Forget(); }
  void LookLike(const Figure& other) { pose_.StandAs(other.pose_); }

  std::string figure;     // "figure/Knight"
  float size = 1;         // a hero of size 1 is two units of the world high
  bool mirrored = false;  // looks to the left
  FIELDS_AFTER(Visual, figure, size, mirrored)

 protected:
  void Shown() override { pose_.Begin(*this); }

 private:
  FigurePose pose_;
};

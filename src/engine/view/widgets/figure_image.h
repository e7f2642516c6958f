// A figure in the user interface, as large as its box allows. Clips move it as in the world.
#pragma once

#include "engine/view/figure.h"
#include "engine/view/widgets/widget.h"

class FigureImage : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  void SetFigure(std::string_view name) { figure = name, pose_.Reset(); }
  void CopyPicture(const FigureImage& other) { pose_.CopyPose(other.pose_); }

  std::string figure;
  Rect view;  // the part that fills the box, in units of art from the feet: [left, bottom, right, top]; or all
  Vec2 align{0.5f, 0.5f};  // its place in the free space of the box, as for an Image
  bool mirrored = false;
  FIELDS_AFTER(WidgetVisual, figure, view, align, mirrored)

 protected:
  void OnShown() override { pose_.Begin(*this); }

 private:
  FigurePose pose_;
};

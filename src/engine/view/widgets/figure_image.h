// A figure in the user interface. It is as large as possible within its box.
#pragma once

#include "engine/view/figure.h"
#include "engine/view/widgets/widget.h"

class FigureImage : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  void SetArt(std::string_view name) { art = name, pose_.Reset(); }
  void CopyPicture(const FigureImage& other) { pose_.CopyPose(other.pose_); }

  std::string art;
  // The part of the figure that fills the widget: [left, bottom, right, top], relative to the feet, in the units of the
  // art recipe. An empty rectangle means the whole figure.
  Rect view;
  Vec2 align{0.5f, 0.5f};  // position of the figure in the free space of the box, as for an Image
  bool mirrored = false;
  FIELDS_AFTER(WidgetVisual, art, view, align, mirrored)

 protected:
  void OnShown() override { pose_.OnShown(*this); }

 private:
  FigurePose pose_;
};

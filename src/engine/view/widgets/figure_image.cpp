#include "engine/view/widgets/figure_image.h"

COMPONENT(FigureImage)

void FigureImage::Draw(Painter& painter, const PaintStyle& style) const {
  Rect visibleArea = view;
  if (visibleArea == Rect()) {  // Uses the size of the figure's flat picture.
    const Picture& wholeFigurePicture = Picture::Load(art);
    const float width = wholeFigurePicture.Size().x, height = wholeFigurePicture.Size().y,
                bottom = -wholeFigurePicture.Pivot().y * height;
    // The centre of `visibleArea` is the centre of the body, even if the figure holds something on one side.
    visibleArea = {{-width / 2, bottom}, {width / 2, bottom + height}};
  }
  const Rect boxArea = GetBox().Area();
  const float scale = std::min(boxArea.Size().x / visibleArea.Size().x, boxArea.Size().y / visibleArea.Size().y);
  Vec2 feetPosition =
      boxArea.min + (boxArea.Size() - visibleArea.Size() * scale).Times(align) - visibleArea.min * scale;
  if (mirrored) feetPosition.x = boxArea.min.x + boxArea.max.x - feetPosition.x;
  const Matrix transform = Owner().WorldMatrix() * Matrix::Compose(feetPosition, 0, {mirrored ? -scale : scale, scale});
  pose_.Draw(*this, art, transform, style, painter);
}

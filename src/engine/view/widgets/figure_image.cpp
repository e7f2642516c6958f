#include "engine/view/widgets/figure_image.h"

COMPONENT(FigureImage)

void FigureImage::Draw(Painter& painter, const PaintStyle& style) const {
  Rect seen = view;
  if (seen == Rect()) {  // the flat picture knows how much room the figure takes
    const Picture& whole = Picture::Load(figure);
    const float width = whole.Size().x, height = whole.Size().y, low = -whole.Pivot().y * height;
    seen = {{-width / 2, low}, {width / 2, low + height}};  // the body stands in the middle, whatever it holds
  }
  const Rect area = GetBox().Area();
  const float unit = std::min(area.Size().x / seen.Size().x, area.Size().y / seen.Size().y);
  Vec2 feet = area.min + (area.Size() - seen.Size() * unit).Times(align) - seen.min * unit;
  if (mirrored) feet.x = area.min.x + area.max.x - feet.x;
  const Matrix place = Owner().WorldMatrix() * Matrix::Compose(feet, 0, {mirrored ? -unit : unit, unit});
  pose_.Draw(*this, figure, place, style, painter);
}

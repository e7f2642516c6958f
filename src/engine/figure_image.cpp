/*
 * Draws a posed figure as large as its box allows without distortion, by using the smaller of the
 * two scales.
 */
#include "engine/figure_image.h"

COMPONENT(FigureImage)

void FigureImage::Draw(Painter& painter, const PaintStyle& style) const {
  // The flat picture knows how much room the figure takes.
  const Picture& whole = Picture::Load(figure);
  const Rect area = GetBox().Area();
  const float unit = std::min(area.Size().x / whole.Size().x, area.Size().y / whole.Size().y);
  // With a pivot y of 0.5, the feet are at the box's center; with 0, they are half the drawn
  // height away.
  const Vec2 feet = area.Center() + Vec2{0, (whole.Pivot().y - 0.5f) * whole.Size().y * unit};
  const Matrix place = Owner().WorldMatrix() * Matrix::Place(feet, 0, {mirrored ? -unit : unit, unit});
  pose_.Draw(*this, figure, place, style, painter);
}

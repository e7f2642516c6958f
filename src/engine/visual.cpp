#include "engine/visual.h"

COMPONENT(Sprite)
COMPONENT(TextVisual)

void Visual::Shown() {}
void Visual::Hidden() {}

void Sprite::Replace(std::string_view name) {
  if (replacement_ == name) return;
  replacement_ = name;
  loaded_ = nullptr;
}

void Sprite::Draw(Painter& painter) const {
  const std::string& shown = replacement_.empty() ? picture : replacement_;
  if (shown.empty()) return;
  if (!loaded_) loaded_ = &Picture::Load(shown);
  const Matrix place = mirrored ? Owner().WorldMatrix() * Matrix{-1, 0, 0, 1, {}} : Owner().WorldMatrix();
  if (size == Vec2()) return painter.Draw(*loaded_, place, Style());
  const Vec2 corner = -size.Times(loaded_->Pivot());
  painter.DrawStretched(*loaded_, {corner, corner + size}, place, Style());
}

void TextVisual::Draw(Painter& painter) const {
  if (std::exchange(stale_, false)) layout_ = LayOutText(text, style);
  const Matrix corner{1, 0, 0, 1, {-layout_.size.x / 2, layout_.size.y / 2}};
  painter.DrawText(layout_, style, Owner().WorldMatrix() * corner, layout_.size.x, Style());
}

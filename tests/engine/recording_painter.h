#pragma once

#include <vector>

#include "engine/draw/painter.h"

// A painter that draws nothing, but records the transform of each picture.
struct RecordingPainter : Painter {
  std::vector<Matrix> transforms;
  void Draw(const Picture&, const Matrix& place, const PaintStyle&) override { transforms.push_back(place); }

  Vec2 ScreenSize() const override { return {}; }
  void SetView(const Matrix&) override {}
  const Matrix& View() const override { return view; }
  void DrawPicturePart(const Picture&, std::span<const Vec2>, const Matrix&, const PaintStyle&) override {}
  void DrawStretched(const Picture&, const Rect&, const Matrix&, const PaintStyle&) override {}
  void DrawText(const TextLayout&, const TextStyle&, const Matrix&, float, const PaintStyle&) override {}
  void FillPolygon(std::span<const Vec2>, const Matrix&, Color) override {}
  void DrawLine(std::span<const Vec2>, float, const Matrix&, Color, bool) override {}
  void PushClip(const Rect&, const Matrix&) override {}
  void PopClip() override {}
  void BeginOpacityGroup(float) override {}
  void EndOpacityGroup() override {}
  Matrix view;
};

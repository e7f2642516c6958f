// Fills convex shapes with pixels, in the same way as a graphics card: a pixel belongs to a shape if its centre is
// inside, and pictures are filtered between their pixels.
#pragma once

#include <SDL2/SDL_render.h>

#include <optional>
#include <span>

#include "engine/draw/picture_pixels.h"

// A picture prepared for drawing. Blue is the first byte, and colours are multiplied by alpha. Empty edges are removed,
// but two pixels are added on each side, because filtering also reads beyond the edge.
struct FillPicture {
  FillPicture() = default;
  explicit FillPicture(const Pixels& from);
  size_t Bytes() const { return pixels.size() * 4; }
  bool IsOpaque() const { return margin == 0; }

  std::vector<uint32_t> pixels;
  int width = 0, height = 0;
  Vec2 corner;          // where `pixels` begin in the whole picture
  int margin = 0;       // pixels further than this from the edges are opaque
  uint32_t number = 0;  // a number that no other picture has had

  // Large pictures store which parts have only one colour. These parts are filled fast, and needn't be drawn again
  // while the picture rotates.
  static constexpr int partSide = 4;
  int partColumns = 0;
  std::vector<bool> uniformParts;

 private:
  void FindUniformParts();
};

// A small part of the screen. It is drawn separately, so that its pixels stay in the processor's cache.
struct FillArea {
  static constexpr int side = 64, pitch = side + 8;  // code that draws eight pixels at once may write zeros
  int left, top, right, bottom;
  uint32_t* pixels;  // the upper left pixel

  uint32_t* At(int x, int y) const { return pixels + (y - top) * pitch + (x - left); }
};

void Fill(const FillArea& area, uint32_t color);
// Without a picture, only the colours of the corners are used.
void Fill(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

// Mixes the earlier pixels `before` into the area. `share` is their weight, 0..1.
void Return(const FillArea& area, std::span<const uint32_t> before, float share);

// If a rotated shape has only one colour in the whole area, that colour. 0 if it is empty there.
std::optional<uint32_t> UniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                     const FillPicture& picture);

// The part of the screen where the shape hides everything behind it. Only for shapes that aren't rotated.
Rect HiddenBy(std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

uint32_t ToFillColor(SDL_Color color);

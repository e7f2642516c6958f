// Fills convex shapes with pixels, as a graphics card does: a pixel belongs to a shape if its middle lies inside, and
// pictures are smoothed between their pixels.
#pragma once

#include <SDL2/SDL_render.h>

#include <span>

#include "engine/draw/picture_pixels.h"

// A picture as it is drawn from: blue first, colours multiplied by alpha, without its empty edges but with one more
// pixel on each side.
struct FillPicture {
  FillPicture() = default;
  explicit FillPicture(const Pixels& from);
  size_t Bytes() const { return pixels.size() * 4; }
  bool Holds(SDL_FPoint point) const {  // of the whole picture
    const Vec2 inside = Vec2{point.x, point.y} - corner;
    return inside.x > 0.9f && inside.y > 0.9f && inside.x < float(width) - 0.9f && inside.y < float(height) - 0.9f;
  }

  std::vector<uint32_t> pixels;
  int width = 0, height = 0;
  Vec2 corner;  // where they begin in the whole picture
  bool isOpaque = false;
  uint32_t number = 0;  // that no other picture has had
};

// A small part of the screen. It is drawn by itself, so that it stays near to the processor.
struct FillArea {
  static constexpr int side = 64, pitch = side + 8;  // what is drawn eight by eight may write zeros beyond the edge
  int left, top, right, bottom;
  uint32_t* pixels;  // from the upper left

  uint32_t* At(int x, int y) const { return pixels + (y - top) * pitch + (x - left); }
};

void Fill(const FillArea& area, uint32_t color);
// A null picture: the corners' colours alone.
void Fill(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

// Whether nothing behind the shape can be seen in the area.
bool Hides(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

uint32_t ToFillColor(SDL_Color color);

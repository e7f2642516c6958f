// Fills convex shapes with pixels, as a graphics card does: a pixel belongs to a shape if its middle lies inside, and
// pictures are smoothed between their pixels.
#pragma once

#include <SDL2/SDL_render.h>

#include <optional>
#include <span>

#include "engine/draw/picture_pixels.h"

// A picture as it is drawn from: blue first, colours multiplied by alpha, without its empty edges but with two more
// pixels on each side, as smoothing looks beyond its edge, and so do grounds that stand pixel on pixel.
struct FillPicture {
  FillPicture() = default;
  explicit FillPicture(const Pixels& from);
  size_t Bytes() const { return pixels.size() * 4; }
  bool IsOpaque() const { return margin == 0; }

  std::vector<uint32_t> pixels;
  int width = 0, height = 0;
  Vec2 corner;          // where they begin in the whole picture
  int margin = 0;       // so far from its edges one may see through it; further inside all is opaque
  uint32_t number = 0;  // that no other picture has had

  // Large pictures know where they have one colour: those parts are filled fast, and stay as they are while it turns.
  static constexpr int partSide = 4;
  int partColumns = 0;
  std::vector<bool> evenParts;

 private:
  void FindEvenParts();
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

// What the area looked like before comes back over it, so much of 1.
void Return(const FillArea& area, std::span<const uint32_t> before, float share);

// The one colour of its picture that a turned shape shows all over the area, if it is only one: 0 where it shows
// nothing.
std::optional<uint32_t> EvenColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                  const FillPicture& picture);

// The part of the screen where nothing behind the shape can be seen. Only upright ones have it.
Rect HiddenBy(std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

uint32_t ToFillColor(SDL_Color color);

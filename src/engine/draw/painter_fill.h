// Fills convex shapes with pixels, in the same way as a graphics card: a pixel belongs to a shape if the pixel's centre
// is inside, and pictures are filtered between their pixels.
#pragma once

#include <SDL2/SDL_render.h>

#include <optional>
#include <span>

#include "engine/draw/picture_pixels.h"

// A picture prepared for drawing. Blue is the first byte of each pixel, and colours are multiplied by alpha.
// Transparent edges are removed, but two pixels are added on each side, because filtering also reads beyond the edge.
struct FillPicture {
  FillPicture() = default;
  explicit FillPicture(const Pixels& from);
  size_t Bytes() const { return pixels.size() * 4; }
  bool IsOpaque() const { return opaqueMargin == 0; }

  std::vector<uint32_t> pixels;
  int width = 0, height = 0;
  Vec2 corner;            // the position of `pixels` in the whole picture
  int opaqueMargin = 0;   // all pixels that are at least this far from the edges are opaque
  uint32_t uniqueId = 0;  // an id that no other picture has had

  // Large pictures store which of their parts have only one colour. These parts are filled fast, and aren't drawn again
  // while the picture rotates.
  static constexpr int partSide = 4;
  int partColumns = 0;
  std::vector<bool> uniformParts;

 private:
  void FindUniformParts();
};

// A small part of the screen. Each area is drawn separately, so that its pixels stay in the processor's cache.
struct FillArea {
  // Some code draws eight pixels at once, and may write zeros into the last eight columns.
  static constexpr int side = 64, pitch = side + 8;
  int left, top, right, bottom;
  uint32_t* pixels;  // points to the upper left pixel

  uint32_t* At(int x, int y) const { return pixels + (y - top) * pitch + (x - left); }
};

void FillWhole(const FillArea& area, uint32_t color);
// Fills a shape with a picture, or only with the colours of its corners if `picture` is null.
void FillShape(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture,
               SDL_BlendMode blend);

// Mixes earlier pixels into the area. `ratio` is their weight, from 0 to 1.
void BlendEarlierPixels(const FillArea& area, std::span<const uint32_t> earlierPixels, float ratio);

// Returns the colour of the shape if it is rotated and has only one colour in the whole area, and 0 if the shape is
// empty there. Returns nothing if there are several colours, or if the shape isn't rotated: such shapes are drawn fast
// anyway.
std::optional<uint32_t> FindUniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                         const FillPicture& picture);

// Returns the part of the screen where the shape hides everything behind it. Empty for rotated shapes.
Rect FindOpaqueArea(std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend);

uint32_t ToFillColor(SDL_Color color);

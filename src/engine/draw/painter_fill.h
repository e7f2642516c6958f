// Fills convex shapes with a colour or a picture, in the same way as a graphics card. A pixel of the screen belongs to
// a shape if the pixel's centre is inside of the shape. If the shape shows a picture, each pixel of the screen gets a
// blend of the nearest pixels of the picture.
#pragma once

#include <SDL2/SDL_render.h>

#include <optional>
#include <span>

#include "engine/draw/picture_pixels.h"

// A picture in the format that FillShape needs: blue is the first byte, and the colours are multiplied by alpha.
// Transparent edges are cut off.
struct SourcePicture {
  SourcePicture() = default;
  explicit SourcePicture(const Pixels& from);
  size_t GetByteCount() const { return pixels.size() * 4; }
  bool IsOpaque() const { return opaqueMargin == 0; }

  std::vector<uint32_t> pixels;
  int width = 0, height = 0;
  Vec2 corner;            // the position of `pixels` in the whole picture
  int opaqueMargin = 0;   // all pixels that are at least this far from the edges are opaque
  uint32_t uniqueId = 0;  // an id that no other picture has had

  // Large pictures are divided into blocks of blockSide x blockSide pixels. areBlocksUniform[i] is true if block i has
  // only one colour.
  static constexpr int blockSide = 4;
  int blockColumnCount = 0;
  std::vector<bool> areBlocksUniform;

 private:
  void FindUniformBlocks();
};

// A small part of the screen. Each area is drawn separately, so that its pixels stay in the processor's cache.
struct FillArea {
  // Each row has eight unused pixels at its end, because eight pixels are written at once.
  static constexpr int tileSize = 64, pitch = tileSize + 8;
  int left, top, right, bottom;
  uint32_t* pixels;  // points to the upper left pixel

  uint32_t* PixelAt(int x, int y) const { return pixels + (y - top) * pitch + (x - left); }
};

void FillWhole(const FillArea& area, uint32_t color);
// Fills a shape with a picture, or only with the colours of its corners if `picture` is null.
void FillShape(const FillArea& area, std::span<const SDL_Vertex> corners, const SourcePicture* picture,
               SDL_BlendMode blend);

// Blends the area with `savedPixels`, a copy of its pixels from before an opacity group was drawn. `savedPixelsRatio`
// is the weight of this copy, from 0 to 1.
void BlendWithSavedPixels(const FillArea& area, std::span<const uint32_t> savedPixels, float savedPixelsRatio);

// Returns the colour of a rotated shape if the shape has only one colour in the area. The colour 0 is transparent.
std::optional<uint32_t> FindUniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                         const SourcePicture& picture);

// Returns the rectangle in which the shape hides everything behind it. For rotated shapes, returns an empty rectangle.
Rect FindOpaqueArea(std::span<const SDL_Vertex> corners, const SourcePicture* picture, SDL_BlendMode blend);

// Converts a colour to the pixel format of SourcePicture.
uint32_t ToPackedColor(SDL_Color color);

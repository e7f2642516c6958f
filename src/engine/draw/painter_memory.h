// Frames drawn by the processor into plain memory (software rendering), where there is no graphics card, and for tools
// and tests. The screen is cut into tiles. All cores share in those that don't look as in the last frame; the others
// stay as they are (dirty rectangles). What nobody sees, as something covers the whole tile, counts for neither. Where
// something moves again and again, what lies still below it is kept and not drawn anew.
#pragma once

#include <memory>

#include "engine/draw/painter_crew.h"
#include "engine/draw/painter_fill.h"
#include "engine/draw/painter_target.h"

class MemoryTarget final : public PaintTarget {
 public:
  // Pixels with blue first, as windows have them; so many from one row to the next.
  void SetScreen(uint32_t* pixels, int width, int height, int pitch);

  Vec2 Size() const override { return {float(width_), float(height_)}; }
  int LargestSide() const override { return 8192; }
  Place Add(const Pixels& pixels) override;
  size_t Room() const override { return 96 << 20; }
  size_t Bytes() const override { return bytes_; }
  bool Remove(int picture) override;
  void Clear() override;
  bool Show(const PaintedFrame& frame) override;
  void Renew() override;

  const std::vector<SDL_Rect>& Changed() const { return changed_; }  // by the last frame

 private:
  struct Layer {
    int shape;
    uint64_t looks;  // of the tile up to this shape
  };
  struct Tile {
    uint64_t looks = 0, shown = 0;
    bool isCovered = false;             // by the first of its layers
    std::vector<Layer> layers, before;  // that may touch it, now and when it was last drawn
    std::vector<uint32_t> kept;         // its pixels when so many layers were drawn
    size_t keptCount = 0;
    uint64_t keptLooks = 0;
    size_t still = SIZE_MAX;  // so many layers stayed the same the last times
    int drawn = 0;
  };
  FillArea AreaOf(int tile) const;
  void Sort(const PaintedFrame& frame);
  void Draw(const PaintedFrame& frame, const SDL_Rect& area, Tile& tile) const;

  uint32_t* pixels_ = nullptr;
  int width_ = 0, height_ = 0, pitch_ = 0, columns_ = 0;
  std::vector<Tile> tiles_;
  std::vector<SDL_Rect> changed_;
  std::vector<int> changedTiles_;
  std::vector<FillPicture> pictures_;
  std::vector<int> free_;  // numbers of pictures that are gone
  size_t bytes_ = 0;
  uint32_t added_ = 0;
  Crew crew_;
};

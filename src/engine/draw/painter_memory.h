// Draws frames with the processor into memory (software rendering). For computers without a graphics card, and for
// tools and tests. The screen is divided into tiles. Only tiles that have changed since the last frame are drawn (dirty
// rectangles), on all cores. Shapes that are hidden behind something that covers the whole tile are ignored. If only
// the front of a tile keeps changing, the layers behind it are kept as pixels and not drawn again.
#pragma once

#include <memory>

#include "engine/draw/painter_crew.h"
#include "engine/draw/painter_fill.h"
#include "engine/draw/painter_target.h"

class MemoryTarget final : public PaintTarget {
 public:
  // Pixels with blue first, as windows have them. `pitch` is the number of pixels from one row to the next.
  void SetScreen(uint32_t* pixels, int width, int height, int pitch);

  Vec2 Size() const override { return {float(width_), float(height_)}; }
  int LargestSide() const override { return 8192; }
  TextureRegion Add(const Pixels& pixels) override;
  size_t MemoryLimit() const override { return 96 << 20; }
  size_t Bytes() const override { return bytes_; }
  bool Remove(int picture) override;
  void Clear() override;
  bool Show(const PaintedFrame& frame) override;
  void Renew() override;

  const std::vector<SDL_Rect>& Changed() const { return changed_; }  // the areas that the last frame changed

 private:
  struct Layer {
    int shape;
    uint64_t hash;  // hash of the tile's content up to this shape
  };
  struct Tile {
    uint64_t hash = 0, shown = 0;
    bool isCovered = false;              // its first layer covers it completely
    std::vector<Layer> layers, before;   // the shapes that may touch it, now and when it was last drawn
    std::vector<uint32_t> cachedPixels;  // its pixels after the first keptCount layers
    size_t cachedLayerCount = 0;
    uint64_t cachedHash = 0;
    size_t still = SIZE_MAX;  // how many layers have stayed the same in the last frames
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
  std::vector<int> free_;  // numbers of removed pictures, for new ones
  size_t bytes_ = 0;
  uint32_t added_ = 0;
  ThreadPool crew_;
};

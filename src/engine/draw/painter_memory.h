// Draws frames with the processor into memory (software rendering), for computers without a graphics card, and for
// tools and tests. The screen is divided into tiles. All cores share the work. To save time:
// - Tiles that haven't changed since the last frame aren't drawn.
// - If an opaque shape covers a whole tile, the shapes behind it aren't drawn.
// - If only the front layers of a tile change, the pixels of the layers behind them are cached.
#pragma once

#include <memory>

#include "engine/draw/painter_fill.h"
#include "engine/draw/painter_target.h"
#include "engine/draw/thread_pool.h"

class MemoryTarget final : public PaintTarget {
 public:
  // Sets the memory to draw into. Blue is the first byte of each pixel. `pixelsPerRow` includes unused pixels at the
  // end of each row.
  void SetScreenMemory(uint32_t* pixels, int width, int height, int pixelsPerRow);

  Vec2 Size() const override { return {float(width_), float(height_)}; }
  int MaxPictureSide() const override { return 8192; }
  TextureRegion AddPicture(const Pixels& pixels) override;
  size_t MemoryLimit() const override { return 96 << 20; }
  size_t GetPictureBytes() const override { return pictureBytes_; }
  bool TryRemovePicture(int pictureIndex) override;
  void RemoveAllPictures() override;
  bool Show(const PaintedFrame& frame) override;
  void RedrawAll() override;

  // Returns the areas that the last frame has changed.
  const std::vector<SDL_Rect>& GetChangedAreas() const { return changedAreas_; }

 private:
  struct Layer {
    int shape;
    uint64_t hash;  // a hash of the tile's content up to this shape
  };
  struct Tile {
    uint64_t hash = 0, shownHash = 0;
    bool isCovered = false;  // whether the first layer covers the whole tile
    // `layers` are the tile's shapes in this frame, `previousLayers` its shapes when it was last drawn.
    std::vector<Layer> layers, previousLayers;
    std::vector<uint32_t> cachedPixels;  // the tile's pixels after the first cachedLayerCount layers
    size_t cachedLayerCount = 0;
    uint64_t cachedHash = 0;
    size_t unchangedLayerCount = SIZE_MAX;  // the number of layers that have stayed the same since the last check
    int drawCount = 0;
  };
  FillArea GetTileArea(int tileIndex) const;
  void AssignShapesToTiles(const PaintedFrame& frame);
  void Draw(const PaintedFrame& frame, const SDL_Rect& area, Tile& tile) const;

  uint32_t* screenPixels_ = nullptr;
  int width_ = 0, height_ = 0, pixelsPerRow_ = 0, tileColumnCount_ = 0;
  std::vector<Tile> tiles_;
  std::vector<SDL_Rect> changedAreas_;
  std::vector<int> changedTileIndices_;
  std::vector<SourcePicture> pictures_;
  std::vector<int> freePictureIndices_;  // indices of removed pictures, which new pictures use again
  size_t pictureBytes_ = 0;
  uint32_t lastPictureId_ = 0;
  ThreadPool threadPool_;
};

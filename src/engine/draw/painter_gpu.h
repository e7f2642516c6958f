// Draws frames with the graphics card, through SDL. Many pictures share one large texture (an atlas), so that most
// shapes of a screen are drawn in one call.
#pragma once

#include "engine/draw/painter_target.h"

class GpuTarget final : public PaintTarget {
 public:
  explicit GpuTarget(SDL_Renderer* renderer);
  ~GpuTarget() override;
  GpuTarget(const GpuTarget&) = delete;

  Vec2 Size() const override;
  int MaxPictureSide() const override { return maxPictureSide_; }
  TextureRegion Add(const Pixels& pixels) override;
  size_t MemoryLimit() const override { return 128 << 20; }
  size_t Bytes() const override;
  bool Remove(int) override { return false; }
  void Clear() override;
  bool Show(const PaintedFrame& frame) override;
  void RedrawAll() override { shownHash_ = 0; }

 private:
  struct Page {
    SDL_Texture* texture;
    // A texture with many pictures, which are placed on shelves. The shelves use the first `usedHeight` rows.
    int width, height, usedHeight;
  };
  struct Shelf {
    int page, top, height, usedWidth;
  };
  int AddPage(int width, int height);
  void DrawBatch(const PaintedShape& batchStyle);
  SDL_Texture* GetScreenTexture(size_t number);

  SDL_Renderer* renderer_;
  int maxPictureSide_ = 0;
  std::vector<Page> pages_;
  std::vector<Shelf> shelves_;
  std::vector<SDL_Vertex> corners_;
  std::vector<int> indices_;
  // textures of the screen's size: the frame, and for each open fade the pixels from before it
  std::vector<SDL_Texture*> screenTextures_;
  Vec2 screenTextureSize_;
  uint64_t shownHash_ = 0;  // the hash of the last frame
};

// Draws frames with the graphics card, through SDL. Pictures share a few large textures (atlases), so that most of a
// screen is drawn in one call.
#pragma once

#include "engine/draw/painter_target.h"

class GpuTarget final : public PaintTarget {
 public:
  explicit GpuTarget(SDL_Renderer* renderer);
  ~GpuTarget() override;
  GpuTarget(const GpuTarget&) = delete;

  Vec2 Size() const override;
  int LargestSide() const override { return largest_; }
  TextureRegion Add(const Pixels& pixels) override;
  size_t MemoryLimit() const override { return 128 << 20; }
  size_t Bytes() const override;
  bool Remove(int) override { return false; }
  void Clear() override;
  bool Show(const PaintedFrame& frame) override;
  void Renew() override { shown_ = 0; }

 private:
  struct Page {
    SDL_Texture* texture;
    int width, height, taken;  // `taken`: the height used by shelves, from the top
  };
  struct Shelf {
    int page, top, height, used;
  };
  int AddPage(int width, int height);
  void Flush(const PaintedShape& look);
  SDL_Texture* Sheet(size_t number);

  SDL_Renderer* renderer_;
  int largest_ = 0;
  std::vector<Page> pages_;
  std::vector<Shelf> shelves_;
  std::vector<SDL_Vertex> corners_;
  std::vector<int> indices_;
  std::vector<SDL_Texture*> sheets_;  // textures of screen size: the frame, and what was behind each fade
  Vec2 sheetSize_;
  uint64_t shown_ = 0;  // a hash of the last frame
};

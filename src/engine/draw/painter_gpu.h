// Draws frames with the graphics card, through SDL. Many pictures share one large texture (an atlas), so that most
// shapes of a frame are drawn in one call.
#pragma once

#include "engine/draw/painter_target.h"

class GpuTarget final : public PaintTarget {
 public:
  explicit GpuTarget(SDL_Renderer* renderer);
  ~GpuTarget() override;
  GpuTarget(const GpuTarget&) = delete;

  Vec2 Size() const override;
  int MaxPictureSide() const override { return maxPictureSide_; }
  TextureRegion AddPicture(const Pixels& pixels) override;
  size_t MemoryLimit() const override { return 128 << 20; }
  size_t GetPictureBytes() const override;
  bool TryRemovePicture(int) override { return false; }
  void RemoveAllPictures() override;
  bool Show(const PaintedFrame& frame) override;
  void RedrawAll() override { shownFrameHash_ = 0; }

 private:
  // A texture that contains many pictures. The pictures stand side by side on shelves, as books do. A white square at
  // the top is used to draw shapes without a picture.
  struct Page {
    SDL_Texture* texture;
    int width, height;
    int usedHeight;  // the height of the white square and all shelves together
  };
  struct Shelf {
    int page, top, height, usedWidth;
  };
  int AddAtlasPage(int width, int height);
  // Draws all collected shapes at once, with the texture, blend mode and sharpness of `lastShapeInBatch`.
  void DrawBatch(const PaintedShape& lastShapeInBatch);
  SDL_Texture* GetOrAddScreenSizedTexture(size_t textureIndex);

  SDL_Renderer* renderer_;
  int maxPictureSide_ = 0;
  std::vector<Page> atlasPages_;
  std::vector<Shelf> atlasShelves_;
  std::vector<SDL_Vertex> batchCorners_;
  std::vector<int> batchIndices_;  // indices in batchCorners_, three for each triangle
  // The first texture contains the picture of the whole screen. While an opacity group is being drawn, another texture
  // keeps a copy of what is behind the group.
  std::vector<SDL_Texture*> screenTextures_;
  Vec2 screenTextureSize_;
  uint64_t shownFrameHash_ = 0;  // the hash of the last frame
};

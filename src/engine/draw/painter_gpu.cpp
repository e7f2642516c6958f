/*
 * Packs pictures into atlas textures and draws a frame as batches of triangles. The page index and
 * position that AddPicture returns come back in the frame's shapes, so they are valid only until
 * RemoveAllPictures. Show collects corners and indices, and DrawBatch hands them to SDL whenever
 * the texture, blend mode or sharpness changes. Frames with opacity groups are first drawn into a
 * screen-sized texture, because the pixels behind a group must be copied and later blended back.
 */
#include "engine/draw/painter_gpu.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/base/log.h"

namespace {
constexpr int atlasPageSide = 2048;
// The side of the white square in each texture, in pixels. Shapes without a picture are drawn with this square.
constexpr int plainColorSquareSide = 8;
}  // namespace

GpuTarget::GpuTarget(SDL_Renderer* renderer) : renderer_(renderer) {
  SDL_RendererInfo info;
  SDL_GetRendererInfo(renderer, &info);
  // A renderer that reports 0 names no limit, so 8192 is used.
  maxPictureSide_ = info.max_texture_width > 0 ? std::min(info.max_texture_width, info.max_texture_height) : 8192;
  // Leaves space for the border that AddPicture adds and for the white square: a limit of 16384
  // gives 16374.
  maxPictureSide_ -= 2 + plainColorSquareSide;
}

GpuTarget::~GpuTarget() {
  // The renderer must still exist here, because SDL destroys a renderer's textures together with
  // it.
  RemoveAllPictures();
  for (SDL_Texture* texture : screenTextures_) SDL_DestroyTexture(texture);
}

Vec2 GpuTarget::Size() const {
  int width = 0, height = 0;
  SDL_GetRendererOutputSize(renderer_, &width, &height);
  return {float(width), float(height)};
}

// ---- pictures ----

void GpuTarget::RemoveAllPictures() {
  for (const Page& page : atlasPages_) SDL_DestroyTexture(page.texture);
  atlasPages_.clear();
  atlasShelves_.clear();
  // Makes Show draw the next frame even if its hash is the same, since equal texture indices may
  // then mean other pictures.
  shownFrameHash_ = 0;
}

size_t GpuTarget::GetPictureBytes() const {
  size_t bytes = 0;
  // Counts whole pages, however empty they are: a page of 2048 x 2048 pixels counts as 16 MB.
  for (const Page& page : atlasPages_) bytes += size_t(page.width) * size_t(page.height) * 4;
  return bytes;
}

int GpuTarget::AddAtlasPage(int width, int height) {
  SDL_Texture* texture = SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, width, height);
  if (!texture) LogError("no texture of {} x {}: {}", width, height, SDL_GetError());
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  const std::vector<uint32_t> whitePixels(plainColorSquareSide * plainColorSquareSide, 0xffffffff);
  const SDL_Rect plainColorSquare{0, 0, plainColorSquareSide, plainColorSquareSide};
  SDL_UpdateTexture(texture, &plainColorSquare, whitePixels.data(), plainColorSquareSide * 4);
  // usedHeight starts below the white square, so that no shelf overwrites it.
  atlasPages_.push_back({.texture = texture, .width = width, .height = height, .usedHeight = plainColorSquareSide});
  return int(atlasPages_.size()) - 1;
}

PaintTarget::TextureRegion GpuTarget::AddPicture(const Pixels& pixels) {
  // Repeats the outermost pixels on each side, because filtering reads beyond the edge.
  const int width = pixels.width + 2, height = pixels.height + 2;
  // Rows 0 and 1 of the copy both come from row 0 of the picture. The picture must have at least
  // one pixel in each direction.
  std::vector<uint32_t> padded(size_t(width) * size_t(height));
  for (int y = 0; y < height; ++y) {
    const uint32_t* from = &pixels.data[size_t(std::clamp(y - 1, 0, pixels.height - 1)) * size_t(pixels.width)];
    uint32_t* to = &padded[size_t(y) * size_t(width)];
    to[0] = from[0];
    std::copy_n(from, pixels.width, to + 1);
    to[width - 1] = from[pixels.width - 1];
  }

  // Chooses the shelf with the smallest height among all shelves that have space for the picture. Shelves that are much
  // taller than the picture would waste space.
  Shelf* best = nullptr;
  // A shelf of height 100 takes pictures whose height, with the border, is from 75 to 100.
  for (Shelf& shelf : atlasShelves_)
    if (height <= shelf.height && height * 4 >= shelf.height * 3 && shelf.usedWidth + width <= atlasPageSide &&
        (!best || shelf.height < best->height))
      best = &shelf;
  if (!best) {
    int page = -1;
    // Adds an eighth so that slightly taller pictures fit later: 80 becomes 90. The limit is the
    // space below the white square, 2040 pixels, unless the picture itself is taller.
    const int shelfHeight = std::max(height, std::min(height + height / 8, atlasPageSide - plainColorSquareSide));
    if (width <= atlasPageSide)
      for (size_t i = 0; i < atlasPages_.size() && page < 0; ++i)
        if (atlasPages_[i].usedHeight + shelfHeight <= atlasPageSide) page = int(i);
    if (page < 0)
      page = AddAtlasPage(std::max(atlasPageSide, width), std::max(atlasPageSide, height + plainColorSquareSide));
    // The shelf starts where the used part of the page ends, so usedHeight may grow only
    // afterwards.
    best = &atlasShelves_.emplace_back(Shelf{page, atlasPages_[size_t(page)].usedHeight, shelfHeight, 0});
    atlasPages_[size_t(page)].usedHeight += shelfHeight;
  }
  const SDL_Rect area{best->usedWidth, best->top, width, height};
  best->usedWidth += width;
  const Page& page = atlasPages_[size_t(best->page)];
  SDL_UpdateTexture(page.texture, &area, padded.data(), width * 4);
  // Skips the border: a picture placed at (100, 8) is reported at (101, 9). texelSize converts
  // pixels to SDL's texture coordinates, which go from 0 to 1.
  return {best->page, {float(area.x + 1), float(area.y + 1)}, {1 / float(page.width), 1 / float(page.height)}};
}

// ---- frames ----

bool GpuTarget::Show(const PaintedFrame& frame) {
  // Adds 1 so that a frame with only a background can't have the hash 0, which forces a redraw.
  uint64_t hash = 1 + uint64_t(std::bit_cast<uint32_t>(frame.background));
  for (const PaintedShape& shape : frame.shapes) hash = std::rotl(hash, 5) * 31 ^ HashOf(shape, frame);
  for (const OpacityGroup& group : frame.opacityGroups)
    hash = std::rotl(hash, 5) * 31 ^ std::bit_cast<uint32_t>(group.alpha) ^
           uint64_t(group.endShape - group.firstShape) << 32;
  if (std::exchange(shownFrameHash_, hash) == hash) return false;

  const bool hasOpacityGroups = !frame.opacityGroups.empty();
  // Textures of the old size are useless after a resize. GetOrAddScreenSizedTexture creates new
  // ones when they are needed.
  if (screenTextureSize_ != Size()) {
    for (SDL_Texture* texture : screenTextures_) SDL_DestroyTexture(texture);
    screenTextures_.clear();
    screenTextureSize_ = Size();
  }
  if (hasOpacityGroups) SDL_SetRenderTarget(renderer_, GetOrAddScreenSizedTexture(0));
  SDL_SetRenderDrawColor(renderer_, frame.background.r, frame.background.g, frame.background.b, frame.background.a);
  SDL_RenderClear(renderer_);
  PaintedShape lastShapeInBatch{.textureIndex = 0};
  // Even a frame without pictures needs a page, for its white square.
  if (atlasPages_.empty()) AddAtlasPage(atlasPageSide, atlasPageSide);
  OpacityGroupTracker groupTracker(frame);
  const auto copyArea = [&](SDL_Texture* from, const OpacityGroup& group, SDL_BlendMode blend, float alpha) {
    const Vec2 low = group.box.min, high = group.box.max;
    const int left = std::max(0, int(low.x)), top = std::max(0, int(low.y));
    // Rounds outwards but stays on the screen: a box from 10.5 to 20.2 covers the pixels 10 to 20.
    const SDL_Rect area{left, top, std::min(int(high.x) + 1, int(screenTextureSize_.x)) - left,
                        std::min(int(high.y) + 1, int(screenTextureSize_.y)) - top};
    SDL_SetTextureBlendMode(from, blend);
    SDL_SetTextureAlphaMod(from, uint8_t(std::lround(alpha * 255)));
    SDL_RenderCopy(renderer_, from, &area, &area);
  };
  const auto moveTo = [&](int shape) {
    groupTracker.MoveTo(
        shape,
        [&](const OpacityGroup& group, size_t depth) {
          // The collected shapes lie behind the group, so they must be in texture 0 before it is
          // copied.
          DrawBatch(lastShapeInBatch);
          SDL_Texture* textureBehind = GetOrAddScreenSizedTexture(depth + 1);
          SDL_SetRenderTarget(renderer_, textureBehind);
          copyArea(GetOrAddScreenSizedTexture(0), group, SDL_BLENDMODE_NONE, 1);
          SDL_SetRenderTarget(renderer_, GetOrAddScreenSizedTexture(0));
        },
        [&](const OpacityGroup& group, size_t depth) {
          // Draws the rest of the group, then lays the old pixels over it: with an alpha of 0.25,
          // the copy gets a weight of 0.75.
          DrawBatch(lastShapeInBatch);
          copyArea(GetOrAddScreenSizedTexture(depth + 1), group, SDL_BLENDMODE_BLEND, 1 - group.alpha);
        });
  };
  for (const PaintedShape& shape : frame.shapes) {
    // Must come before the shape joins the batch, or the shape would be drawn on the wrong side of
    // a group's border.
    if (hasOpacityGroups) moveTo(int(&shape - frame.shapes.data()));
    PaintedShape next = shape;
    if (shape.textureIndex < 0) next.textureIndex = lastShapeInBatch.textureIndex;  // Every page contains white pixels.
    if (next.textureIndex != lastShapeInBatch.textureIndex || next.blend != lastShapeInBatch.blend ||
        next.isUnfiltered != lastShapeInBatch.isUnfiltered)
      DrawBatch(lastShapeInBatch);
    lastShapeInBatch = next;
    const int first = int(batchCorners_.size());
    batchCorners_.insert(batchCorners_.end(), frame.corners.begin() + shape.firstCorner,
                         frame.corners.begin() + shape.firstCorner + shape.cornerCount);
    const Page& page = atlasPages_[size_t(lastShapeInBatch.textureIndex)];
    // All corners get the same point in the middle of the white square, 4 pixels from its edges.
    // Filtering thus reads only white, and the corners' own colours remain.
    if (shape.textureIndex < 0)
      for (size_t i = size_t(first); i < batchCorners_.size(); ++i)
        batchCorners_[i].tex_coord = {plainColorSquareSide / 2.f / float(page.width),
                                      plainColorSquareSide / 2.f / float(page.height)};
    // Builds a fan, which works because shapes are convex: four corners from index 10 on give the
    // triangles 10, 11, 12 and 10, 12, 13.
    for (int i = 2; i < shape.cornerCount; ++i)
      batchIndices_.insert(batchIndices_.end(), {first, first + i - 1, first + i});
  }
  // Ends the groups that last until the final shape.
  moveTo(int(frame.shapes.size()));
  DrawBatch(lastShapeInBatch);
  if (!hasOpacityGroups) return true;
  SDL_SetRenderTarget(renderer_, nullptr);
  copyArea(GetOrAddScreenSizedTexture(0), {.box = {{}, screenTextureSize_}}, SDL_BLENDMODE_NONE, 1);
  return true;
}

SDL_Texture* GpuTarget::GetOrAddScreenSizedTexture(size_t textureIndex) {
  while (screenTextures_.size() <= textureIndex) {
    const int width = int(screenTextureSize_.x), height = int(screenTextureSize_.y);
    screenTextures_.push_back(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_TARGET, width, height));
    if (!screenTextures_.back()) LogError("no texture of {} x {}: {}", width, height, SDL_GetError());
  }
  return screenTextures_[textureIndex];
}

void GpuTarget::DrawBatch(const PaintedShape& lastShapeInBatch) {
  if (!batchIndices_.empty()) {
    SDL_Texture* texture = atlasPages_[size_t(lastShapeInBatch.textureIndex)].texture;
    SDL_SetTextureBlendMode(texture, lastShapeInBatch.blend);
    const SDL_ScaleMode neededMode = lastShapeInBatch.isUnfiltered ? SDL_ScaleModeNearest : SDL_ScaleModeLinear;
    if (SDL_ScaleMode mode; SDL_GetTextureScaleMode(texture, &mode) == 0 && mode != neededMode) {
      SDL_RenderFlush(renderer_);  // otherwise earlier shapes would also use the new mode
      SDL_SetTextureScaleMode(texture, neededMode);
    }
    SDL_RenderGeometry(renderer_, texture, batchCorners_.data(), int(batchCorners_.size()), batchIndices_.data(),
                       int(batchIndices_.size()));
  }
  // The vectors keep their memory for the next batch.
  batchCorners_.clear();
  batchIndices_.clear();
}

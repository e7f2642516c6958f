#include "engine/draw/painter_gpu.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/base/log.h"

namespace {
constexpr int pageSide = 2048;
// The side of the white square in each texture, in pixels. Shapes without a picture are drawn with this square.
constexpr int whiteSide = 8;
}  // namespace

GpuTarget::GpuTarget(SDL_Renderer* renderer) : renderer_(renderer) {
  SDL_RendererInfo info;
  SDL_GetRendererInfo(renderer, &info);
  maxPictureSide_ = info.max_texture_width > 0 ? std::min(info.max_texture_width, info.max_texture_height) : 8192;
  maxPictureSide_ -= 2 + whiteSide;
}

GpuTarget::~GpuTarget() {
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
  for (const Page& page : pages_) SDL_DestroyTexture(page.texture);
  pages_.clear();
  shelves_.clear();
  shownHash_ = 0;
}

size_t GpuTarget::Bytes() const {
  size_t bytes = 0;
  for (const Page& page : pages_) bytes += size_t(page.width) * size_t(page.height) * 4;
  return bytes;
}

int GpuTarget::AddPage(int width, int height) {
  SDL_Texture* texture = SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, width, height);
  if (!texture) LogError("no texture of {} x {}: {}", width, height, SDL_GetError());
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  const std::vector<uint32_t> whitePixels(whiteSide * whiteSide, 0xffffffff);
  const SDL_Rect whiteSquare{0, 0, whiteSide, whiteSide};
  SDL_UpdateTexture(texture, &whiteSquare, whitePixels.data(), whiteSide * 4);
  pages_.push_back({texture, width, height, whiteSide});
  return int(pages_.size()) - 1;
}

PaintTarget::TextureRegion GpuTarget::AddPicture(const Pixels& pixels) {
  // Repeats the outermost pixels on each side, because filtering reads beyond the edge.
  const int width = pixels.width + 2, height = pixels.height + 2;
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
  for (Shelf& shelf : shelves_)
    if (height <= shelf.height && height * 4 >= shelf.height * 3 && shelf.usedWidth + width <= pageSide &&
        (!best || shelf.height < best->height))
      best = &shelf;
  if (!best) {
    int page = -1;
    const int shelfHeight = std::max(height, std::min(height + height / 8, pageSide - whiteSide));
    if (width <= pageSide)
      for (size_t i = 0; i < pages_.size() && page < 0; ++i)
        if (pages_[i].usedHeight + shelfHeight <= pageSide) page = int(i);
    if (page < 0) page = AddPage(std::max(pageSide, width), std::max(pageSide, height + whiteSide));
    best = &shelves_.emplace_back(Shelf{page, pages_[size_t(page)].usedHeight, shelfHeight, 0});
    pages_[size_t(page)].usedHeight += shelfHeight;
  }
  const SDL_Rect area{best->usedWidth, best->top, width, height};
  best->usedWidth += width;
  const Page& page = pages_[size_t(best->page)];
  SDL_UpdateTexture(page.texture, &area, padded.data(), width * 4);
  return {best->page, {float(area.x + 1), float(area.y + 1)}, {1 / float(page.width), 1 / float(page.height)}};
}

// ---- frames ----

bool GpuTarget::Show(const PaintedFrame& frame) {
  uint64_t hash = 1 + uint64_t(std::bit_cast<uint32_t>(frame.background));
  for (const PaintedShape& shape : frame.shapes) hash = std::rotl(hash, 5) * 31 ^ HashOf(shape, frame);
  for (const PaintedFade& fade : frame.fades)
    hash =
        std::rotl(hash, 5) * 31 ^ std::bit_cast<uint32_t>(fade.alpha) ^ uint64_t(fade.endShape - fade.firstShape) << 32;
  if (std::exchange(shownHash_, hash) == hash) return false;

  const bool hasFades = !frame.fades.empty();
  if (screenTextureSize_ != Size()) {
    for (SDL_Texture* texture : screenTextures_) SDL_DestroyTexture(texture);
    screenTextures_.clear();
    screenTextureSize_ = Size();
  }
  if (hasFades) SDL_SetRenderTarget(renderer_, GetOrAddScreenTexture(0));
  SDL_SetRenderDrawColor(renderer_, frame.background.r, frame.background.g, frame.background.b, frame.background.a);
  SDL_RenderClear(renderer_);
  PaintedShape batchStyle{.picture = 0};
  if (pages_.empty()) AddPage(pageSide, pageSide);
  FadeTracker fades(frame);
  const auto copyArea = [&](SDL_Texture* from, const PaintedFade& fade, SDL_BlendMode blend, float alpha) {
    const Vec2 low = fade.box.min, high = fade.box.max;
    const int left = std::max(0, int(low.x)), top = std::max(0, int(low.y));
    const SDL_Rect area{left, top, std::min(int(high.x) + 1, int(screenTextureSize_.x)) - left,
                        std::min(int(high.y) + 1, int(screenTextureSize_.y)) - top};
    SDL_SetTextureBlendMode(from, blend);
    SDL_SetTextureAlphaMod(from, uint8_t(std::lround(alpha * 255)));
    SDL_RenderCopy(renderer_, from, &area, &area);
  };
  const auto moveTo = [&](int shape) {
    fades.MoveTo(
        shape,
        [&](const PaintedFade& fade, size_t depth) {
          DrawBatch(batchStyle);
          SDL_Texture* textureBehind = GetOrAddScreenTexture(depth + 1);
          SDL_SetRenderTarget(renderer_, textureBehind);
          copyArea(GetOrAddScreenTexture(0), fade, SDL_BLENDMODE_NONE, 1);
          SDL_SetRenderTarget(renderer_, GetOrAddScreenTexture(0));
        },
        [&](const PaintedFade& fade, size_t depth) {
          DrawBatch(batchStyle);
          copyArea(GetOrAddScreenTexture(depth + 1), fade, SDL_BLENDMODE_BLEND, 1 - fade.alpha);
        });
  };
  for (const PaintedShape& shape : frame.shapes) {
    if (hasFades) moveTo(int(&shape - frame.shapes.data()));
    PaintedShape next = shape;
    if (shape.picture < 0) next.picture = batchStyle.picture;  // Every page contains white pixels.
    if (next.picture != batchStyle.picture || next.blend != batchStyle.blend ||
        next.isUnfiltered != batchStyle.isUnfiltered)
      DrawBatch(batchStyle);
    batchStyle = next;
    const int first = int(batchCorners_.size());
    batchCorners_.insert(batchCorners_.end(), frame.corners.begin() + shape.firstCorner,
                         frame.corners.begin() + shape.firstCorner + shape.cornerCount);
    const Page& page = pages_[size_t(batchStyle.picture)];
    if (shape.picture < 0)
      for (size_t i = size_t(first); i < batchCorners_.size(); ++i)
        batchCorners_[i].tex_coord = {whiteSide / 2.f / float(page.width), whiteSide / 2.f / float(page.height)};
    for (int i = 2; i < shape.cornerCount; ++i)
      batchIndices_.insert(batchIndices_.end(), {first, first + i - 1, first + i});
  }
  moveTo(int(frame.shapes.size()));
  DrawBatch(batchStyle);
  if (!hasFades) return true;
  SDL_SetRenderTarget(renderer_, nullptr);
  copyArea(GetOrAddScreenTexture(0), {.box = {{}, screenTextureSize_}}, SDL_BLENDMODE_NONE, 1);
  return true;
}

SDL_Texture* GpuTarget::GetOrAddScreenTexture(size_t index) {
  while (screenTextures_.size() <= index) {
    const int width = int(screenTextureSize_.x), height = int(screenTextureSize_.y);
    screenTextures_.push_back(
        SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_TARGET, width, height));
    if (!screenTextures_.back()) LogError("no texture of {} x {}: {}", width, height, SDL_GetError());
  }
  return screenTextures_[index];
}

void GpuTarget::DrawBatch(const PaintedShape& batchStyle) {
  if (!batchIndices_.empty()) {
    SDL_Texture* texture = pages_[size_t(batchStyle.picture)].texture;
    SDL_SetTextureBlendMode(texture, batchStyle.blend);
    const SDL_ScaleMode neededMode = batchStyle.isUnfiltered ? SDL_ScaleModeNearest : SDL_ScaleModeLinear;
    if (SDL_ScaleMode mode; SDL_GetTextureScaleMode(texture, &mode) == 0 && mode != neededMode) {
      SDL_RenderFlush(renderer_);  // otherwise earlier shapes would also use the new mode
      SDL_SetTextureScaleMode(texture, neededMode);
    }
    SDL_RenderGeometry(renderer_, texture, batchCorners_.data(), int(batchCorners_.size()), batchIndices_.data(),
                       int(batchIndices_.size()));
  }
  batchCorners_.clear();
  batchIndices_.clear();
}

/*
 * Packs pictures into a few large textures, the pages. A page is filled from the top with shelves,
 * and a shelf from left to right with pictures of similar height. Add looks for a shelf, then for
 * a page with room for a new shelf, then makes a page. Room is given back only by Clear, which
 * also makes earlier places invalid.
 */
#include "engine/draw/painter_atlas.h"

#include <algorithm>

#include "engine/base/log.h"

namespace {
constexpr int pageSide = 2048;
}

Atlas::Atlas(SDL_Renderer* renderer) : renderer_(renderer) {
  SDL_RendererInfo info;
  SDL_GetRendererInfo(renderer, &info);
  largest_ = info.max_texture_width > 0 ? std::min(info.max_texture_width, info.max_texture_height) : 8192;
}

void Atlas::Clear() {
  for (const Page& page : pages_) SDL_DestroyTexture(page.texture);
  pages_.clear();
  shelves_.clear();
  heights_.clear();
}

int Atlas::AddPage(int width, int height) {
  SDL_Texture* texture = SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, width, height);
  if (!texture) LogError("no texture of {} x {}: {}", width, height, SDL_GetError());
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  const std::vector<uint32_t> filled(white * white, 0xffffffff);
  const SDL_Rect corner{0, 0, white, white};
  SDL_UpdateTexture(texture, &corner, filled.data(), white * 4);
  pages_.push_back({texture, {1 / float(width), 1 / float(height)}});
  // The first shelf begins below the white square in the corner.
  heights_.push_back(white);
  return int(pages_.size()) - 1;
}

Atlas::Place Atlas::Add(const Pixels& pixels) {
  // The outermost pixels are doubled: smooth drawing reads half a pixel beyond the edge.
  const int width = pixels.width + 2, height = pixels.height + 2;
  padded_.resize(size_t(width) * size_t(height));
  for (int y = 0; y < height; ++y) {
    // The clamp repeats the first and last row: three rows are read as 0, 0, 1, 2, 2. The picture
    // must have at least one pixel.
    const uint32_t* from = &pixels.data[size_t(std::clamp(y - 1, 0, pixels.height - 1)) * size_t(pixels.width)];
    uint32_t* to = &padded_[size_t(y) * size_t(width)];
    to[0] = from[0];
    std::copy_n(from, pixels.width, to + 1);
    to[width - 1] = from[pixels.width - 1];
  }

  // The lowest shelf that is high enough without wasting much, else a new one.
  Shelf* best = nullptr;
  // A shelf of height 40 takes heights from 30 to 40.
  for (Shelf& shelf : shelves_)
    if (height <= shelf.height && height * 4 >= shelf.height * 3 && shelf.used + width <= pageSide &&
        (!best || shelf.height < best->height))
      best = &shelf;
  if (!best) {
    int page = -1;
    // The spare eighth lets slightly higher pictures share the shelf later: height 80 opens a
    // shelf of 90.
    const int room = std::min(height + height / 8, pageSide);
    if (width <= pageSide)
      for (size_t i = 0; i < pages_.size() && page < 0; ++i)
        if (heights_[i] + room <= pageSide) page = int(i);
    // A picture that is too large for a normal page gets a page that is just large enough.
    if (page < 0) page = AddPage(std::max(pageSide, width), std::max(pageSide, height + white));
    best = &shelves_.emplace_back(Shelf{page, heights_[size_t(page)], room, 0});
    heights_[size_t(page)] += room;
  }
  const SDL_Rect area{best->used, best->top, width, height};
  best->used += width;
  SDL_UpdateTexture(pages_[size_t(best->page)].texture, &area, padded_.data(), width * 4);
  // The place leaves out the doubled border.
  return {best->page, {area.x + 1, area.y + 1, pixels.width, pixels.height}};
}

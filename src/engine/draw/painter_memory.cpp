#include "engine/draw/painter_memory.h"

#include <algorithm>
#include <bit>
#include <utility>

// ---- pictures ----

PaintTarget::TextureRegion MemoryTarget::Add(const Pixels& pixels) {
  if (free_.empty()) {
    free_.push_back(int(pictures_.size()));
    pictures_.emplace_back();
  }
  const int number = free_.back();
  free_.pop_back();
  FillPicture& picture = pictures_[size_t(number)] = FillPicture(pixels);
  picture.number = ++added_;
  bytes_ += picture.Bytes();
  return {number, {}, {1, 1}};
}

bool MemoryTarget::Remove(int picture) {
  bytes_ -= pictures_[size_t(picture)].Bytes();
  pictures_[size_t(picture)] = {};
  free_.push_back(picture);
  return true;
}

void MemoryTarget::Clear() {
  pictures_.clear();
  free_.clear();
  bytes_ = 0;
}

// ---- the screen ----

void MemoryTarget::SetScreen(uint32_t* pixels, int width, int height, int pitch) {
  if (pixels == pixels_ && width == width_ && height == height_ && pitch == pitch_) return;
  pixels_ = pixels;
  width_ = width, height_ = height, pitch_ = pitch;
  columns_ = (width + FillArea::side - 1) / FillArea::side;
  tiles_.assign(size_t(columns_ * ((height + FillArea::side - 1) / FillArea::side)), {});
}

void MemoryTarget::Renew() {
  for (Tile& tile : tiles_) tile.shown = 0, tile.cachedLayerCount = 0;
}

FillArea MemoryTarget::AreaOf(int tile) const {
  const int x = tile % columns_ * FillArea::side, y = tile / columns_ * FillArea::side;
  return {x, y, std::min(x + FillArea::side, width_), std::min(y + FillArea::side, height_), nullptr};
}

// Tells each tile what lies on it.
void MemoryTarget::Sort(const PaintedFrame& frame) {
  const auto clear = [](Tile& tile, uint64_t looks) {
    tile.hash = looks;
    tile.isCovered = looks == 0;
    tile.layers.clear();
  };
  for (Tile& tile : tiles_) clear(tile, 1 + uint64_t(std::bit_cast<uint32_t>(frame.background)));
  const int rows = int(tiles_.size()) / std::max(columns_, 1);
  FadeWalk fades(frame);
  uint64_t faded = 0;  // how the shape fades
  for (size_t i = 0; i < frame.shapes.size(); ++i) {
    fades.Reach(
        int(i),
        [&](const PaintedFade& fade, size_t) {
          faded = (faded ^ std::bit_cast<uint32_t>(fade.alpha) ^ uint64_t(fade.last - fade.first) << 32) *
                  0x9e3779b97f4a7c15;
        },
        [&](const PaintedFade&, size_t depth) { faded = depth ? faded + 1 : 0; });
    const PaintedShape& shape = frame.shapes[i];
    const FillPicture* picture = shape.picture < 0 ? nullptr : &pictures_[size_t(shape.picture)];
    const auto corners = std::span(frame.corners).subspan(size_t(shape.first), size_t(shape.count));
    uint64_t looks = HashOf(shape, frame);
    if (picture) looks += picture->number * 0x9e3779b97f4a7c15;
    const Vec2 size = shape.box.Size();
    const bool isSmall = std::min(size.x, size.y) < FillArea::side / 2;
    const Rect hidden = isSmall || fades.IsOpen() ? Rect() : HiddenBy(corners, picture, shape.blend);
    const auto covers = [&](const FillArea& area) {  // the middles of all pixels
      return hidden.min.x < float(area.left) + 0.4f && hidden.max.x > float(area.right) - 0.4f &&
             hidden.min.y < float(area.top) + 0.4f && hidden.max.y > float(area.bottom) - 0.4f;
    };
    const auto tile = [](float place, int count) {
      return int(std::clamp(place / FillArea::side, 0.f, float(count - 1)));
    };
    for (int row = tile(shape.box.min.y, rows); row <= tile(shape.box.max.y, rows); ++row)
      for (int column = tile(shape.box.min.x, columns_); column <= tile(shape.box.max.x, columns_); ++column) {
        Tile& touched = tiles_[size_t(row * columns_ + column)];
        uint64_t seen = looks;
        if (covers(AreaOf(row * columns_ + column))) clear(touched, 0);
        if (picture && !picture->uniformParts.empty())
          if (const auto color = UniformColor(AreaOf(row * columns_ + column), corners, *picture)) {
            if (*color == 0) continue;
            seen = (uint64_t(*color) << 32 | std::bit_cast<uint32_t>(corners[0].color)) * 31 + uint64_t(shape.blend);
          }
        touched.hash = (std::rotl(touched.hash, 7) ^ seen ^ faded) * 0x2545f4914f6cdd1d;
        touched.layers.push_back({int(i), touched.hash});
      }
  }
}

bool MemoryTarget::Show(const PaintedFrame& frame) {
  Sort(frame);
  changed_.clear();
  changedTiles_.clear();
  for (size_t i = 0; i < tiles_.size(); ++i) {
    if (std::exchange(tiles_[i].shown, tiles_[i].hash) == tiles_[i].hash) continue;
    const FillArea area = AreaOf(int(i));
    changed_.push_back({area.left, area.top, area.right - area.left, area.bottom - area.top});
    changedTiles_.push_back(int(i));
  }
  crew_.Run(int(changed_.size()),
            [&](int i) { Draw(frame, changed_[size_t(i)], tiles_[size_t(changedTiles_[size_t(i)])]); });
  return !changed_.empty();
}

void MemoryTarget::Draw(const PaintedFrame& frame, const SDL_Rect& place, Tile& tile) const {
  alignas(64) uint32_t pixels[FillArea::side * FillArea::pitch + 8];
  const FillArea area{place.x, place.y, place.x + place.w, place.y + place.h, pixels};
  const std::vector<Layer>& layers = tile.layers;
  const auto corners = [&](const PaintedShape& shape) {
    return std::span(frame.corners).subspan(size_t(shape.first), size_t(shape.count));
  };
  const auto picture = [&](const PaintedShape& shape) {
    return shape.picture < 0 ? nullptr : &pictures_[size_t(shape.picture)];
  };

  // Every few times it finds out how much lies still.
  const auto isSame = [](const Layer& a, const Layer& b) { return a.hash == b.hash; };
  const size_t same = size_t(std::ranges::mismatch(layers, tile.before, isSame).in1 - layers.begin());
  tile.still = std::min(tile.still, same);
  constexpr int often = 6;
  const size_t keeps = ++tile.drawn % often == 0 ? std::exchange(tile.still, SIZE_MAX) : 0;
  if (tile.cachedLayerCount > layers.size() ||
      (tile.cachedLayerCount && layers[tile.cachedLayerCount - 1].hash != tile.cachedHash))
    tile.cachedLayerCount = 0;

  const Color& back = frame.background;
  if (tile.cachedLayerCount)
    std::ranges::copy(tile.cachedPixels, pixels);
  else if (!tile.isCovered)
    Fill(area, ToFillColor({back.r, back.g, back.b, back.a}));
  FadeWalk fades(frame);
  std::vector<std::vector<uint32_t>> behind;  // each open fade
  const auto reach = [&](int shape) {
    fades.Reach(
        shape, [&](const PaintedFade&, size_t) { behind.emplace_back(pixels, area.At(area.left, area.bottom)); },
        [&](const PaintedFade& fade, size_t) {
          Return(area, behind.back(), 1 - fade.alpha);
          behind.pop_back();
        });
  };
  for (size_t i = tile.cachedLayerCount; i < layers.size(); ++i) {
    const PaintedShape& shape = frame.shapes[size_t(layers[i].shape)];
    if (!frame.fades.empty()) reach(layers[i].shape);
    Fill(area, corners(shape), picture(shape), shape.blend);
    if (i + 1 != keeps || fades.IsOpen()) continue;
    tile.cachedPixels.assign(pixels, area.At(area.left, area.bottom));
    tile.cachedLayerCount = keeps;
    tile.cachedHash = layers[i].hash;
  }
  reach(int(frame.shapes.size()));
  tile.before = layers;
  for (int y = 0; y < place.h; ++y)
    std::copy_n(area.At(place.x, place.y + y), place.w, pixels_ + (place.y + y) * pitch_ + place.x);
}

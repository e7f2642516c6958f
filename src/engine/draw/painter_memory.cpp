/*
 * Draws frames with the processor, in tiles of 64 x 64 pixels. Show lets AssignShapesToTiles list
 * and hash the layers of each tile, then runs Draw for the tiles whose hash differs from the shown
 * one. The hashes build up from back to front, so an equal hash at one layer also stands for the
 * layers behind it. Both the skipping of tiles and the caching of rear layers rest on this.
 * SetScreenMemory must come before Show, because it creates the tiles.
 */
#include "engine/draw/painter_memory.h"

#include <algorithm>
#include <bit>
#include <utility>

// ---- pictures ----

PaintTarget::TextureRegion MemoryTarget::AddPicture(const Pixels& pixels) {
  if (freePictureIndices_.empty()) {
    // A new slot goes through the list of free slots too, so that the code below treats new and
    // reused slots alike.
    freePictureIndices_.push_back(int(pictures_.size()));
    pictures_.emplace_back();
  }
  const int pictureIndex = freePictureIndices_.back();
  freePictureIndices_.pop_back();
  SourcePicture& picture = pictures_[size_t(pictureIndex)] = SourcePicture(pixels);
  // Indices are used again, but ids aren't. Without a new id, a tile could keep showing the
  // picture that had this index before.
  picture.uniqueId = ++lastPictureId_;
  pictureBytes_ += picture.GetByteCount();
  return {.textureIndex = pictureIndex, .corner = {}, .texelSize = {1, 1}};
}

bool MemoryTarget::TryRemovePicture(int pictureIndex) {
  // Must be read before the slot is emptied. The slot itself stays, so that the indices of other
  // pictures remain valid. Removing an index twice would give two later pictures the same slot.
  pictureBytes_ -= pictures_[size_t(pictureIndex)].GetByteCount();
  pictures_[size_t(pictureIndex)] = {};
  freePictureIndices_.push_back(pictureIndex);
  return true;
}

void MemoryTarget::RemoveAllPictures() {
  pictures_.clear();
  freePictureIndices_.clear();
  pictureBytes_ = 0;
}

// ---- the screen ----

void MemoryTarget::SetScreenMemory(uint32_t* pixels, int width, int height, int pixelsPerRow) {
  // Keeps the tiles and their caches if nothing is different. Otherwise, all tiles start anew and
  // are drawn again.
  if (pixels == screenPixels_ && width == width_ && height == height_ && pixelsPerRow == pixelsPerRow_) return;
  screenPixels_ = pixels;
  width_ = width, height_ = height, pixelsPerRow_ = pixelsPerRow;
  // Rounds up, so that a width of 130 gives 3 columns. GetTileArea cuts the last one off at the
  // screen's edge, from 128 to 130.
  tileColumnCount_ = (width + FillArea::tileSize - 1) / FillArea::tileSize;
  tiles_.assign(size_t(tileColumnCount_ * ((height + FillArea::tileSize - 1) / FillArea::tileSize)), {});
}

void MemoryTarget::RedrawAll() {
  for (Tile& tile : tiles_) tile.shownHash = 0, tile.cachedLayerCount = 0;
}

FillArea MemoryTarget::GetTileArea(int tileIndex) const {
  const int x = tileIndex % tileColumnCount_ * FillArea::tileSize,
            y = tileIndex / tileColumnCount_ * FillArea::tileSize;
  return {x, y, std::min(x + FillArea::tileSize, width_), std::min(y + FillArea::tileSize, height_), nullptr};
}

// Adds each shape to the tiles in which it may be visible, and computes a hash of each tile's content.
void MemoryTarget::AssignShapesToTiles(const PaintedFrame& frame) {
  // A hash of 0 marks a tile whose first layer will hide everything, so Draw needn't paint the
  // background. The background's own start value is at least 1.
  const auto resetTile = [](Tile& tile, uint64_t shapeHash) {
    tile.hash = shapeHash;
    tile.isCovered = shapeHash == 0;
    tile.layers.clear();
  };
  for (Tile& tile : tiles_) resetTile(tile, 1 + uint64_t(std::bit_cast<uint32_t>(frame.background)));
  const int tileRowCount = int(tiles_.size()) / std::max(tileColumnCount_, 1);
  OpacityGroupTracker groupTracker(frame);
  uint64_t groupHash = 0;  // a hash of the opacity groups around the shape
  for (size_t i = 0; i < frame.shapes.size(); ++i) {
    groupTracker.MoveTo(
        int(i),
        [&](const OpacityGroup& group, size_t) {
          // A different alpha or length of a group changes the hash of the tiles that its shapes
          // touch. After the outermost group, the value is 0 again.
          groupHash =
              (groupHash ^ std::bit_cast<uint32_t>(group.alpha) ^ uint64_t(group.endShape - group.firstShape) << 32) *
              0x9e3779b97f4a7c15;
        },
        [&](const OpacityGroup&, size_t depth) { groupHash = depth ? groupHash + 1 : 0; });
    const PaintedShape& shape = frame.shapes[i];
    const SourcePicture* picture = shape.textureIndex < 0 ? nullptr : &pictures_[size_t(shape.textureIndex)];
    const auto corners = std::span(frame.corners).subspan(size_t(shape.firstCorner), size_t(shape.cornerCount));
    uint64_t shapeHash = HashOf(shape, frame);
    if (picture) shapeHash += picture->uniqueId * 0x9e3779b97f4a7c15;
    const Vec2 size = shape.box.Size();
    // Such a shape can't cover a full tile, so the search for its opaque area is skipped.
    const bool isSmall = std::min(size.x, size.y) < FillArea::tileSize / 2;
    // Shapes in an opacity group never count as covering, because the pixels behind them may shine
    // through.
    const Rect opaqueArea = isSmall || groupTracker.IsOpen() ? Rect() : FindOpaqueArea(corners, picture, shape.blend);
    const auto covers = [&](const FillArea& area) {  // whether the shape hides the centres of all pixels
      // Pixel centres lie at .5, so a tile from 64 to 128 needs cover from 64.5 to 127.5. The
      // limits 64.4 and 127.6 leave a little room for rounding.
      return opaqueArea.min.x < float(area.left) + 0.4f && opaqueArea.max.x > float(area.right) - 0.4f &&
             opaqueArea.min.y < float(area.top) + 0.4f && opaqueArea.max.y > float(area.bottom) - 0.4f;
    };
    const auto findTileRowOrColumn = [](float position, int count) {
      // Limits the value before the conversion to int. A shape beyond the screen's edge lands in
      // the outermost row or column.
      return int(std::clamp(position / FillArea::tileSize, 0.f, float(count - 1)));
    };
    for (int row = findTileRowOrColumn(shape.box.min.y, tileRowCount);
         row <= findTileRowOrColumn(shape.box.max.y, tileRowCount); ++row)
      for (int column = findTileRowOrColumn(shape.box.min.x, tileColumnCount_);
           column <= findTileRowOrColumn(shape.box.max.x, tileColumnCount_); ++column) {
        Tile& tile = tiles_[size_t(row * tileColumnCount_ + column)];
        uint64_t layerHash = shapeHash;
        // Drops the layers behind the shape along with their hash, so that changes behind it don't
        // cause drawing.
        if (covers(GetTileArea(row * tileColumnCount_ + column))) resetTile(tile, 0);
        if (picture && !picture->areBlocksUniform.empty())
          if (const auto color = FindUniformColor(GetTileArea(row * tileColumnCount_ + column), corners, *picture)) {
            if (*color == 0) continue;
            // Hashes the colour instead of the shape's position. If a plain part of a picture
            // moves across the tile, the tile stays the same.
            layerHash =
                (uint64_t(*color) << 32 | std::bit_cast<uint32_t>(corners[0].color)) * 31 + uint64_t(shape.blend);
          }
        tile.hash = (std::rotl(tile.hash, 7) ^ layerHash ^ groupHash) * 0x2545f4914f6cdd1d;
        tile.layers.push_back({int(i), tile.hash});
      }
  }
}

bool MemoryTarget::Show(const PaintedFrame& frame) {
  AssignShapesToTiles(frame);
  changedAreas_.clear();
  changedTileIndices_.clear();
  for (size_t i = 0; i < tiles_.size(); ++i) {
    const bool hasChanged = tiles_[i].shownHash != tiles_[i].hash;
    if (!hasChanged) continue;
    tiles_[i].shownHash = tiles_[i].hash;
    const FillArea area = GetTileArea(int(i));
    changedAreas_.push_back({area.left, area.top, area.right - area.left, area.bottom - area.top});
    changedTileIndices_.push_back(int(i));
  }
  // The jobs need no locks: each writes only to its own tile and its own part of the screen, and
  // the frame and the pictures are only read.
  threadPool_.RunAndWait(int(changedAreas_.size()), [&](int i) {
    Draw(frame, changedAreas_[size_t(i)], tiles_[size_t(changedTileIndices_[size_t(i)])]);
  });
  return !changedAreas_.empty();
}

void MemoryTarget::Draw(const PaintedFrame& frame, const SDL_Rect& tileArea, Tile& tile) const {
  alignas(64) uint32_t pixels[FillArea::tileSize * FillArea::pitch + 8];
  const FillArea area{tileArea.x, tileArea.y, tileArea.x + tileArea.w, tileArea.y + tileArea.h, pixels};
  const std::vector<Layer>& layers = tile.layers;
  const auto getCorners = [&](const PaintedShape& shape) {
    return std::span(frame.corners).subspan(size_t(shape.firstCorner), size_t(shape.cornerCount));
  };
  const auto getPicture = [&](const PaintedShape& shape) {
    return shape.textureIndex < 0 ? nullptr : &pictures_[size_t(shape.textureIndex)];
  };

  // Every sixth time that the tile is drawn, caches the pixels of its rearmost layers: all layers behind the first one
  // that has changed during these six times.
  const auto isSame = [](const Layer& a, const Layer& b) { return a.hash == b.hash; };
  // Counts the rearmost layers that are the same as when the tile was last drawn.
  const size_t unchanged = size_t(std::ranges::mismatch(layers, tile.previousLayers, isSame).in1 - layers.begin());
  tile.unchangedLayerCount = std::min(tile.unchangedLayerCount, unchanged);
  constexpr int checkInterval = 6;
  // If only the last of 5 layers keeps changing, 4 layers are cached. The first drawing has
  // nothing to compare with and counts 0, so the twelfth is the earliest that can fill the cache.
  const size_t layersToCache =
      ++tile.drawCount % checkInterval == 0 ? std::exchange(tile.unchangedLayerCount, SIZE_MAX) : 0;
  // The hash of the last cached layer also covers the background and the layers behind it, so this
  // one comparison is enough.
  if (tile.cachedLayerCount > layers.size() ||
      (tile.cachedLayerCount && layers[tile.cachedLayerCount - 1].hash != tile.cachedHash))
    tile.cachedLayerCount = 0;

  const Color& background = frame.background;
  if (tile.cachedLayerCount)
    std::ranges::copy(tile.cachedPixels, pixels);
  else if (!tile.isCovered)
    FillWhole(area, ToPackedColor({background.r, background.g, background.b, background.a}));
  OpacityGroupTracker groupTracker(frame);
  std::vector<std::vector<uint32_t>> pixelsBeforeGroups;  // for each open group
  const auto moveTo = [&](int shape) {
    groupTracker.MoveTo(
        shape,
        [&](const OpacityGroup&, size_t) {
          // Copies whole rows, including the unused pixels at their ends. Groups can be nested,
          // and the innermost one ends first, so the last copy is the one to blend.
          pixelsBeforeGroups.emplace_back(pixels, area.PixelAt(area.left, area.bottom));
        },
        [&](const OpacityGroup& group, size_t) {
          BlendWithSavedPixels(area, pixelsBeforeGroups.back(), 1 - group.alpha);
          pixelsBeforeGroups.pop_back();
        });
  };
  for (size_t i = tile.cachedLayerCount; i < layers.size(); ++i) {
    const PaintedShape& shape = frame.shapes[size_t(layers[i].shape)];
    if (!frame.opacityGroups.empty()) moveTo(layers[i].shape);
    FillShape(area, getCorners(shape), getPicture(shape), shape.blend);
    // Caches only outside of groups. A later drawing that starts from the cache would otherwise
    // lack the pixels from before the open group.
    if (i + 1 != layersToCache || groupTracker.IsOpen()) continue;
    tile.cachedPixels.assign(pixels, area.PixelAt(area.left, area.bottom));
    tile.cachedLayerCount = layersToCache;
    tile.cachedHash = layers[i].hash;
  }
  // Blends the groups that are still open after the tile's last layer.
  moveTo(int(frame.shapes.size()));
  tile.previousLayers = layers;
  // Copies only the visible pixels, because filling may write past the right edge of the tile,
  // which on the screen would hit its neighbour.
  for (int y = 0; y < tileArea.h; ++y)
    std::copy_n(area.PixelAt(tileArea.x, tileArea.y + y), tileArea.w,
                screenPixels_ + (tileArea.y + y) * pixelsPerRow_ + tileArea.x);
}

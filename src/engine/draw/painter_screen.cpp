/*
 * Turns drawing calls into a list of textured or plain polygons in screen pixels, which the paint
 * target shows later. A drawing call joins its transform with the view, finds or requests an image
 * in a fitting size, sets the style of the next shape and hands corners to AddShape, which clips
 * them and appends them to the frame. BeginFrame has to run first in a frame, because the other
 * methods rely on the screen size, layout scale and base clip area that it sets. Picture pixels
 * come from jobs and are collected between or during frames, while glyphs are rendered on the
 * spot. Opacity groups are ranges of indices in the shape list, so they depend on shapes being
 * appended in drawing order.
 */
#include "engine/draw/painter_screen.h"

#include <algorithm>
#include <chrono>

#include "engine/draw/picture_store.h"
#include "engine/draw/text_font.h"

namespace {
// Pictures with at least this many pixels are drawn without filtering if possible, which is faster.
constexpr int minLargePixels = 256 * 256;

SDL_Color ToSdl(Color c) { return {c.r, c.g, c.b, c.a}; }
SDL_FPoint ToSdl(Vec2 v) { return {v.x, v.y}; }

// Takes the larger scale of the two axes, so a picture stretched by 3 in one direction and 1 in
// the other gets enough pixels for 3.
float GetScale(const Matrix& m) { return std::max(Vec2{m.a, m.b}.Length(), Vec2{m.c, m.d}.Length()); }

// Rounds the size of a glyph, in pixels. Otherwise a growing text would need new glyphs in each frame.
int RoundGlyphSize(float pixelSize) {
  constexpr int minPixelSize = 6, maxPixelSize = 360;
  const int rounded = std::clamp(int(std::lround(pixelSize)), minPixelSize, maxPixelSize);
  // The step grows with the size and the result is rounded up to a multiple of it: 45.3 becomes
  // 46, 70 becomes 72 and 130 becomes 140. The maximum of 360 is itself a multiple of 20, so no
  // result exceeds it.
  const int step = rounded <= 32 ? 1 : rounded <= 64 ? 2 : rounded <= 128 ? 6 : 20;
  return (rounded + step - 1) / step * step;
}
}  // namespace

ScreenPainter::ScreenPainter(PaintTarget& target) : paintTarget_(target), evictionThreshold_(target.MemoryLimit()) {}

// ---- frames ----

void ScreenPainter::BeginFrame(Color background) {
  screenSize_ = paintTarget_.Size();
  // Uses the tighter of the two ratios, so a layout of 1080 x 1920 fits: a screen of 540 x 1200
  // gives min(0.5, 0.625) = 0.5. The lower bound keeps the division by this scale in
  // GetOrRequestImage valid even if the screen has no size.
  layoutScale_ = std::max(0.05f, std::min(screenSize_.x / 1080, screenSize_.y / 1920));
  // Has to follow the update of screenSize_, because the flip of the y axis in SetView uses the
  // height.
  SetView({});
  // Leaves one area that covers the screen, and so drops any clip areas still open from the last
  // frame.
  clipAreas_.assign(1, {{}, screenSize_});
  // Eviction runs before shapes are collected, so no shape of the new frame can refer to a texture
  // that is removed here. frameNumber_ still has the value of the last frame at this point.
  if (paintTarget_.GetPictureBytes() > evictionThreshold_) EvictUnusedPictures();
  constexpr double withoutWaiting = 0;
  FetchRequestedPictures(withoutWaiting);
  ++frameNumber_;
  arePicturesMissing_ = false;
  missingPictureArea_ = 0;
  frame_.background = background;
  frame_.shapes.clear();
  frame_.corners.clear();
  frame_.opacityGroups.clear();
  openGroupIndices_.clear();
}

// The result is also false if a picture was shown in a substitute size, whereas GetMissingRatio
// counts just the pictures for which no size was ready.
bool ScreenPainter::IsFrameComplete() const { return !arePicturesMissing_; }

void ScreenPainter::FetchRequestedPictures(double maxSeconds) {
  using Clock = std::chrono::steady_clock;
  const auto startTime = Clock::now();
  const auto getRemainingSeconds = [&] {
    return maxSeconds - std::chrono::duration<double>(Clock::now() - startTime).count();
  };
  int requestId;
  // The remaining time is computed again before each result, so maxSeconds limits the whole loop
  // and not a single wait. After 0.5 of 2 seconds, the next call may wait 1.5 seconds. The request
  // id is an index into pictureRequests_, so entries of that list must keep their positions.
  for (Pixels pixels; pixelMaker_.FetchResult(requestId, pixels, getRemainingSeconds());)
    AddRequestedImage(pictureRequests_[size_t(requestId)], pixels);
}

// If memory is short, removes the pictures that haven't been drawn for about a minute. If this isn't enough, also
// removes pictures that were drawn more recently.
void ScreenPainter::EvictUnusedPictures() {
  // Each round accepts a shorter time without use. In frame 5000, the first round keeps what was
  // drawn in frame 1400 or later; the last round still keeps what was drawn in frames 4999 and
  // 5000.
  for (const int64_t maxUnusedFrames : {3600, 600, 60, 1}) {
    // Memory is measured again in each round, so younger pictures stay as soon as the use is down
    // to three quarters of the limit. The free quarter delays the next eviction.
    const bool needsMoreSpace = paintTarget_.GetPictureBytes() > paintTarget_.MemoryLimit() / 4 * 3;
    if (needsMoreSpace) EvictPicturesNotDrawnSince(frameNumber_ - maxUnusedFrames);
  }
  // If the pictures in use need more than the limit, the threshold rises above their size.
  // Otherwise eviction would run in each frame without success. With a limit of 100 MB and 120 MB
  // left, the next eviction starts above 150 MB; with 60 MB left, it starts above 100 MB.
  evictionThreshold_ = std::max(paintTarget_.MemoryLimit(), paintTarget_.GetPictureBytes() / 4 * 5);
}

// Removes single pictures as long as the target can do that. Once the target refuses one, all
// pictures and glyphs are dropped, including those in use, and are made again when they are next
// drawn.
void ScreenPainter::EvictPicturesNotDrawnSince(int64_t oldestKeptFrame) {
  bool mustRemoveAll = false;
  const auto removeIfUnused = [&](const auto& image) {
    // Entries without a texture stay. For a picture such an entry marks a request whose result is
    // still to come, and for a glyph it records that there is nothing to draw.
    if (image.region.textureIndex < 0 || image.lastUsedFrame >= oldestKeptFrame) return false;
    // After the first refusal, the short circuit stops further removals, and the remaining entries
    // stay in their lists until everything is cleared below.
    mustRemoveAll = mustRemoveAll || !paintTarget_.TryRemovePicture(image.region.textureIndex);
    return !mustRemoveAll;
  };
  for (Images& images : images_)
    std::erase_if(images.normal, removeIfUnused), std::erase_if(images.whiteSilhouettes, removeIfUnused);
  std::erase_if(glyphs_, [&](const auto& glyph) { return removeIfUnused(glyph.second); });
  if (!mustRemoveAll) return;
  // This also deletes the entries of pending requests. Their results are then ignored by
  // AddRequestedImage, unless the same size has been requested again in the meantime.
  for (Images& images : images_) images.normal.clear(), images.whiteSilhouettes.clear();
  glyphs_.clear();
  paintTarget_.RemoveAllPictures();
}

void ScreenPainter::SetView(const Matrix& view) {
  view_ = view;
  // Positions in the view count y upwards from the lower edge, and the flip turns y into height -
  // y: on a screen 800 pixels high, 100 becomes 700. Shapes are stored in screen positions, so a
  // new view affects just the calls that follow.
  screenView_ = Matrix{1, 0, 0, -1, {0, screenSize_.y}} * view;
}

// ---- pictures and glyphs of the target ----

ScreenPainter::Image ScreenPainter::GetOrRequestImage(const Picture& picture, float scale, bool isWhiteSilhouette) {
  const size_t index = size_t(PictureStore::Index(picture));
  // Grows to at least twice the length, so that rising indices don't cause a resize for each new
  // picture. References into images_ may be taken only after this line.
  if (index >= images_.size()) images_.resize(std::max(index + 1, images_.size() * 2));
  std::vector<Image>& images = isWhiteSilhouette ? images_[index].whiteSilhouettes : images_[index].normal;
  Image* nearest = nullptr;
  // Returns a copy, because a later push_back can move the elements of the list. Without an image
  // the result is a default Image, which callers recognise by its negative textureIndex.
  const auto markUsed = [&](Image* image) {
    if (!image) return Image();
    image->lastUsedFrame = frameNumber_;
    return *image;
  };
  for (Image& image : images) {
    if (image.region.textureIndex < 0) continue;
    // An image may be up to 8% too small or 60% too large, and the first match is taken. For a
    // scale of 1, an image of 1.5 is used but one of 0.9 isn't. The sizes chosen below fall in
    // this range unless a limit applies, so a new image is found here once it is ready.
    if (image.scale >= scale * 0.92f && image.scale <= scale * 1.6f) return markUsed(&image);
    if (!nearest || std::abs(image.scale - scale) < std::abs(nearest->scale - scale)) nearest = &image;
  }

  // Pictures are only rendered in certain sizes, each 1.4 times as large as the next smaller one. So a growing picture
  // isn't rendered again in each frame.
  const float steps = std::clamp(std::ceil(2 * std::log2(std::max(scale, 1e-6f) / layoutScale_) - 0.2f), -7.f, 6.f);
  // With a layout scale of 0.5 and a needed scale of 0.8, 2 * log2(1.6) - 0.2 is about 1.16, which
  // rounds up to 2 steps and gives a scale of 1. The subtracted 0.2 lets an image be slightly too
  // small instead of taking the next size. The clamp allows scales from about 1/11 to 8 times the
  // layout scale.
  float imageScale = layoutScale_ * std::exp2(steps / 2);
  // Pictures aren't rendered larger than half the screen's height, unless their size in layouts is larger.
  const float longestSide = std::max(picture.Size().x, picture.Size().y);
  // On a screen 1920 pixels high, a picture whose longest side is 600 units is limited to a scale
  // of 960 / 600 = 1.6, or to the layout scale if that is larger.
  const float maxScale = std::max(layoutScale_, std::max(screenSize_.y / 2, 512.f) / longestSide);
  // The largest side that the target accepts comes last and also overrides the layout scale.
  imageScale = std::min({imageScale, maxScale, float(paintTarget_.MaxPictureSide()) / longestSide});
  // Comparing floats exactly works because the same inputs give the same scale again. This finds a
  // ready image that a limit keeps outside the range above, and also a pending one, which must not
  // be requested twice. While it is pending, the nearest other size is shown.
  for (Image& image : images)
    if (image.scale == imageScale) {
      arePicturesMissing_ |= image.region.textureIndex < 0;
      return markUsed(image.region.textureIndex < 0 ? nearest : &image);
    }
  arePicturesMissing_ = true;
  // The position in this list becomes the request id, so the entry is added before the job. The
  // job doesn't capture the painter and so doesn't touch its lists.
  pictureRequests_.push_back({int(index), imageScale, isWhiteSilhouette});
  pixelMaker_.AddJob(int(pictureRequests_.size()) - 1,
                     [name = picture.Name(), source = PictureStore::Source(picture), imageScale, isWhiteSilhouette] {
                       return MakePixels(name, source, imageScale, isWhiteSilhouette);
                     });
  // The copy has to be made before push_back, which can move the images and leave `nearest`
  // dangling.
  const Image fallback = markUsed(nearest);
  // An entry with a scale but no texture marks the request as pending.
  images.push_back({imageScale});
  return fallback;
}

void ScreenPainter::AddRequestedImage(const PictureRequest& request, const Pixels& pixels) {
  Images& images = images_[size_t(request.pictureIndex)];
  for (Image& image : request.isWhiteSilhouette ? images.whiteSilhouettes : images.normal) {
    // Skips images that are already filled, so a second result for the same size changes nothing.
    // If the entry was deleted in the meantime, no image matches and the pixels are dropped.
    const bool isRequested = image.scale == request.scale && image.region.textureIndex < 0;
    if (!isRequested) continue;
    image.region = paintTarget_.AddPicture(pixels);
    // Counts as a use, so that the image isn't evicted before it is drawn for the first time.
    image.lastUsedFrame = frameNumber_;
    // Makes positions in the art match whole pixels: if 33 units became 47 pixels, this is 47 /
    // 33, about 1.424, whatever scale was requested.
    image.pixelsPerUnit = float(pixels.width) / PictureStore::Source(request.pictureIndex).size.x;
    image.size = {float(pixels.width), float(pixels.height)};
    image.isLarge = pixels.width * pixels.height >= minLargePixels;
    // Small pictures aren't searched for transparent pixels, so they count as not opaque and are
    // drawn with blending.
    image.isOpaque = image.isLarge && IsOpaque(pixels);
  }
}

const ScreenPainter::CachedGlyph& ScreenPainter::GetOrAddGlyph(char32_t codePoint, int fontPixels, int outlinePixels) {
  // The code point takes the upper 32 bits, the font size the next 16 and the outline the lowest
  // 16. The size is at most 360 after RoundGlyphSize, and the outline has to stay below 65536 or
  // it would change the size.
  const uint64_t glyphKey = uint64_t(codePoint) << 32 | uint64_t(fontPixels) << 16 | uint64_t(outlinePixels);
  const auto [entry, isNew] = glyphs_.try_emplace(glyphKey);
  // A glyph without pixels keeps its default entry, so it isn't rendered again at the next use.
  if (isNew)
    if (const GlyphPixels rendered = RenderGlyph(codePoint, fontPixels, outlinePixels); rendered.pixels.width > 0)
      entry->second = {paintTarget_.AddPicture(rendered.pixels),
                       {float(rendered.pixels.width), float(rendered.pixels.height)},
                       rendered.penPosition};
  entry->second.lastUsedFrame = frameNumber_;
  // References into an unordered_map survive later insertions, so the result stays valid until the
  // glyph is evicted.
  return entry->second;
}

// ---- shapes ----

void ScreenPainter::SetNextShapeStyle(int textureIndex, SDL_BlendMode blend, bool isUnfiltered) {
  // The style stays in nextShape_ until the next call, so a polygon or line sets it once for all
  // its parts. A textureIndex of -1 stands for a plain colour.
  nextShape_.textureIndex = textureIndex;
  nextShape_.blend = blend;
  nextShape_.isUnfiltered = isUnfiltered;
}

// Adds a shape to the frame, without the parts that are outside of the clip area.
void ScreenPainter::AddShape(std::span<const SDL_Vertex> corners) {
  // The corners have to form a convex polygon in order around its edge, with at least one corner,
  // since corners[0] is read right away.
  const Rect& clip = clipAreas_.back();
  const auto at = [](const SDL_Vertex& corner) { return Vec2{corner.position.x, corner.position.y}; };
  Rect box{at(corners[0]), at(corners[0])};
  for (const SDL_Vertex& corner : corners) box = box.ExpandedTo(at(corner));
  if (!box.Overlaps(clip)) return;

  const Rect visibleBounds = clip.Intersection(box);
  // While the base area is the only one, shapes that cross the edge of the screen are stored
  // whole, which saves the cutting. Just their box is reduced.
  const bool isInsideClip = clipAreas_.size() == 1 || visibleBounds == box;
  if (!isInsideClip) {
    clippedCorners_[0].assign(corners.begin(), corners.end());
    // Cuts the polygon along one side of the clip area at a time. The two lists swap roles after
    // each side, so the fourth side writes into clippedCorners_[0]. A convex polygon gains at most
    // one corner per side, so four corners become at most eight.
    for (int side = 0; side < 4; ++side) {
      const auto getDistanceInside = [&](const SDL_Vertex& v) {
        return side == 0   ? v.position.x - clip.min.x
               : side == 1 ? clip.max.x - v.position.x
               : side == 2 ? v.position.y - clip.min.y
                           : clip.max.y - v.position.y;
      };
      const std::vector<SDL_Vertex>& from = clippedCorners_[side % 2];
      std::vector<SDL_Vertex>& to = clippedCorners_[1 - side % 2];
      to.clear();
      for (size_t i = 0; i < from.size(); ++i) {
        const SDL_Vertex &a = from[i], &b = from[(i + 1) % from.size()];
        const float insideA = getDistanceInside(a), insideB = getDistanceInside(b);
        if (insideA >= 0) to.push_back(a);
        // A new corner is needed only where the edge from a to b crosses the side. Here exactly
        // one of the distances is negative, so the divisor below can't be zero.
        if ((insideA >= 0) == (insideB >= 0)) continue;
        // If a is 3 pixels inside and b is 1 pixel outside, the ratio is 3 / 4, and the new corner
        // lies three quarters of the way to b.
        const float ratio = insideA / (insideA - insideB);
        const auto mix = [&](float x, float y) { return x + (y - x) * ratio; };
        // Only the alpha is mixed, because the corners of one shape share the same red, green and
        // blue. The mixed alpha keeps the soft edges of polygons and lines intact.
        to.push_back({{mix(a.position.x, b.position.x), mix(a.position.y, b.position.y)},
                      {a.color.r, a.color.g, a.color.b, uint8_t(std::lround(mix(a.color.a, b.color.a)))},
                      {mix(a.tex_coord.x, b.tex_coord.x), mix(a.tex_coord.y, b.tex_coord.y)}});
      }
    }
    corners = clippedCorners_[0];
  }

  if (corners.size() < 3) return;
  nextShape_.firstCorner = int(frame_.corners.size());
  nextShape_.cornerCount = int(corners.size());
  nextShape_.box = visibleBounds;
  frame_.corners.insert(frame_.corners.end(), corners.begin(), corners.end());
  frame_.shapes.push_back(nextShape_);
}

void ScreenPainter::PushClip(const Rect& area, const Matrix& transform) {
  // A rotated area is replaced by its upright bounds. The intersection with the current area means
  // that an inner clip can't show more than the outer one.
  clipAreas_.push_back(VisibleBounds(ToScreen(transform), area));
}

// Returns the bounds of an area on the screen, without the parts that are outside of the clip area.
Rect ScreenPainter::VisibleBounds(const Matrix& toScreen, const Rect& area) const {
  return clipAreas_.back().Intersection(toScreen.TransformBounds(area));
}

void ScreenPainter::PopClip() {
  // The base area has to stay, because AddShape and VisibleBounds read the last element without a
  // check.
  if (clipAreas_.size() > 1) clipAreas_.pop_back();
}

// ---- opacity groups ----

namespace {
// Returns true only if it is certain that no two shapes overlap. To save time, returns false without a check if there
// are more than `maxCheckedShapes` shapes.
bool AreKnownNotToOverlap(std::span<const PaintedShape> shapes) {
  // The check compares all pairs, which makes at most 66 comparisons for 12 shapes. It compares
  // boxes, so two rotated shapes can count as overlapping without touching.
  constexpr size_t maxCheckedShapes = 12;
  if (shapes.size() > maxCheckedShapes) return false;
  for (size_t i = 1; i < shapes.size(); ++i)
    for (size_t j = 0; j < i; ++j)
      if (shapes[i].box.Overlaps(shapes[j].box)) return false;
  return true;
}
}  // namespace

void ScreenPainter::BeginOpacityGroup(float alpha) {
  // Stores an index and not a pointer, because inner groups can make the list grow and move its
  // elements.
  openGroupIndices_.push_back(frame_.opacityGroups.size());
  frame_.opacityGroups.push_back({.firstShape = int(frame_.shapes.size()), .alpha = std::clamp(alpha, 0.f, 1.f)});
}

void ScreenPainter::EndOpacityGroup() {
  // There has to be an open group. Groups end in reverse order, so the last index belongs to the
  // innermost one.
  const size_t groupIndex = openGroupIndices_.back();
  openGroupIndices_.pop_back();
  OpacityGroup& group = frame_.opacityGroups[groupIndex];
  const std::span shapes = std::span(frame_.shapes).subspan(size_t(group.firstShape));
  // Inner groups that were faded directly have already been removed from the list and don't count.
  // So nested groups of 0.5 can both fade the corners, taking an alpha of 255 to 128 and then to
  // 64.
  const bool containsOtherGroups = groupIndex + 1 < frame_.opacityGroups.size();
  // Shapes that don't overlap can fade separately, which is faster.
  const bool canFadeShapesSeparately = !containsOtherGroups && (shapes.empty() || AreKnownNotToOverlap(shapes));
  if (canFadeShapesSeparately) {
    for (PaintedShape& shape : shapes) {
      // Without blending the alpha has no effect, so an opaque picture couldn't fade.
      if (shape.blend == SDL_BLENDMODE_NONE) shape.blend = SDL_BLENDMODE_BLEND;
      for (SDL_Vertex& corner : std::span(frame_.corners).subspan(size_t(shape.firstCorner), size_t(shape.cornerCount)))
        corner.color.a = uint8_t(std::lround(float(corner.color.a) * group.alpha));
    }
    // No other group follows this one in the list, so the last element is this group.
    return frame_.opacityGroups.pop_back();
  }
  // endShape is the index after the last shape of the group.
  group.endShape = int(frame_.shapes.size());
  if (!shapes.empty()) group.box = shapes[0].box;
  for (const PaintedShape& shape : shapes) group.box = group.box.ExpandedTo(shape.box.min).ExpandedTo(shape.box.max);
}

// ---- pictures ----

// Calls `addFilledShape` with the picture, and during a flash also with a copy in the flash colour.
template <class AddFilledShape>
void ScreenPainter::AddPictureAndFlashOverlay(const Picture& picture, const Matrix& toScreen, const Rect& area,
                                              float scale, const PaintStyle& style, AddFilledShape addFilledShape) {
  // Written as a negation so that a scale that isn't a number is also rejected.
  if (style.tint.a == 0 || !(scale > 0)) return;
  const float flashRatio = std::clamp(style.flash, 0.f, 1.f);
  for (const bool isWhiteSilhouette : {false, true}) {
    // The opacity only decides whether a pass is needed. At a flash of 0.25 the picture is drawn
    // with its full tint and the silhouette covers it with a quarter of the tint's alpha, which
    // mixes them 3 to 1. At 1 the picture is skipped.
    const float opacity = isWhiteSilhouette ? flashRatio : 1 - flashRatio;
    if (opacity <= 0) continue;
    const Image image = GetOrRequestImage(picture, scale, isWhiteSilhouette);
    if (image.region.textureIndex < 0) {
      const Vec2 missingSize = VisibleBounds(toScreen, area).Size();
      missingPictureArea_ += missingSize.x * missingSize.y;
      continue;
    }
    const Color color =
        isWhiteSilhouette ? style.flashColor.WithAlpha(float(style.tint.a) * flashRatio / 255) : style.tint;
    // Drawing without blending is correct only if neither the pixels nor the tint let the
    // background through.
    const bool isFullyOpaque = image.isOpaque && color.a == 255;
    const SDL_BlendMode blend = style.additive  ? SDL_BLENDMODE_ADD
                                : isFullyOpaque ? SDL_BLENDMODE_NONE
                                                : SDL_BLENDMODE_BLEND;
    addFilledShape({image, ToSdl(color), blend});
  }
}

// Adds a shape that shows the whole picture, stretched to `area`.
void ScreenPainter::AddWholePicture(const Brush& brush, const Matrix& toScreen, const Rect& area) {
  const Image& image = brush.image;
  // In the area y grows upwards, so the upper left corner of the picture is at max.y, and `down`
  // points to smaller y.
  Vec2 corner = toScreen.TransformPoint({area.min.x, area.max.y});
  Vec2 right = toScreen.TransformVector({area.Size().x, 0}), down = toScreen.TransformVector({0, -area.Size().y});
  Vec2 low, high = image.size;
  // A large picture that is drawn in its original size needs no filtering, which saves time. For this, the pixels of
  // the picture are aligned with the pixels of the screen.
  const bool isUpright = image.isLarge && std::max(std::abs(right.y), std::abs(down.x)) < 0.5f;
  // Compares lengths without their sign, so mirrored pictures can be drawn unfiltered too.
  const auto isNear = [](float length, float expected) { return std::abs(std::abs(length) - expected) < 0.5f; };
  const bool isUnfiltered = isUpright && isNear(right.x, image.size.x) && isNear(down.y, image.size.y);
  if (isUpright) {
    // Both edges are rounded to 1/64 pixel, rather than one edge and the length. So pictures that
    // share an edge also meet after rounding, even if their positions differ by a tiny float
    // error.
    const auto roundEdge = [](float transform) { return std::round(transform * 64) / 64; };
    const Vec2 end{roundEdge(corner.x + right.x), roundEdge(corner.y + down.y)};
    corner = {roundEdge(corner.x), roundEdge(corner.y)};
    right = {end.x - corner.x, 0}, down = {0, end.y - corner.y};
  }
  if (isUnfiltered) {
    const auto align = [](float from, float length, float size, float& textureLow, float& textureHigh) {
      const float direction = length < 0 ? -1 : 1;
      // The rounded value is the whole pixel where the picture would start if it were centred in
      // the area at its original size. With from = 10.25, length = 100.25 and size = 100, this is
      // 10, so the texture runs from 0.25 to 100.5 and each pixel of the screen meets one pixel of
      // the picture. The range can leave the picture by less than a pixel.
      textureLow = (from - std::round(from + (length - direction * size) / 2)) * direction;
      textureHigh = textureLow + length * direction;
    };
    align(corner.x, right.x, image.size.x, low.x, high.x);
    align(corner.y, down.y, image.size.y, low.y, high.y);
  }
  SetNextShapeStyle(image.region.textureIndex, brush.blend, isUnfiltered);
  const Vec2 texelSize = image.region.texelSize;
  // Converts pixels within the picture to texture coordinates, after adding the place of the
  // picture in its texture.
  low = (image.region.corner + low).Times(texelSize), high = (image.region.corner + high).Times(texelSize);
  const SDL_Vertex corners[] = {{ToSdl(corner), brush.color, {low.x, low.y}},
                                {ToSdl(corner + right), brush.color, {high.x, low.y}},
                                {ToSdl(corner + right + down), brush.color, {high.x, high.y}},
                                {ToSdl(corner + down), brush.color, {low.x, high.y}}};
  AddShape(corners);
}

// Adds a shape that shows a part of the picture, stretched to `targetArea`. `sourceArea` is the position of this part
// in the picture, in units of art from the upper left.
void ScreenPainter::AddPicturePart(const Brush& brush, const Matrix& toScreen, const Rect& targetArea,
                                   const Rect& sourceArea) {
  const Image& image = brush.image;
  SetNextShapeStyle(image.region.textureIndex, brush.blend);
  const Vec2 texelSize = image.region.texelSize;
  // Uses pixelsPerUnit instead of the scale, so that the full width of the art ends exactly at the
  // last pixel.
  const Vec2 textureMin = (image.region.corner + sourceArea.min * image.pixelsPerUnit).Times(texelSize);
  const Vec2 textureMax = (image.region.corner + sourceArea.max * image.pixelsPerUnit).Times(texelSize);
  const SDL_Vertex corners[] = {
      {ToSdl(toScreen.TransformPoint({targetArea.min.x, targetArea.max.y})), brush.color, {textureMin.x, textureMin.y}},
      {ToSdl(toScreen.TransformPoint(targetArea.max)), brush.color, {textureMax.x, textureMin.y}},
      {ToSdl(toScreen.TransformPoint({targetArea.max.x, targetArea.min.y})), brush.color, {textureMax.x, textureMax.y}},
      {ToSdl(toScreen.TransformPoint(targetArea.min)), brush.color, {textureMin.x, textureMax.y}}};
  AddShape(corners);
}

void ScreenPainter::Draw(const Picture& picture, const Matrix& transform, const PaintStyle& style) {
  const Matrix toScreen = ToScreen(transform);
  // Puts the pivot at the origin of the transform: a size of 100 x 50 with a pivot of (0.5, 0.5)
  // starts at (-50, -25).
  const Vec2 lowerLeft = -picture.Size().Times(picture.Pivot());
  const Rect area{lowerLeft, lowerLeft + picture.Size()};
  AddPictureAndFlashOverlay(picture, toScreen, area, GetScale(toScreen), style,
                            [&](const Brush& brush) { AddWholePicture(brush, toScreen, area); });
}

void ScreenPainter::DrawPicturePart(const Picture& picture, std::span<const Vec2> cornerRatios, const Matrix& transform,
                                    const PaintStyle& style) {
  if (cornerRatios.size() < 3) return;
  const Matrix toScreen = ToScreen(transform);
  const Vec2 size = picture.Size(), lowerLeft = -size.Times(picture.Pivot());
  AddPictureAndFlashOverlay(
      picture, toScreen, {lowerLeft, lowerLeft + size}, GetScale(toScreen), style, [&](const Brush& brush) {
        const Image& image = brush.image;
        // Set within the callback, because the flash pass uses a different texture and blend mode.
        SetNextShapeStyle(image.region.textureIndex, brush.blend);
        const Vec2 texelSize = image.region.texelSize;
        constexpr size_t maxCorners = 16;
        SDL_Vertex corners[maxCorners];
        const size_t cornerCount = std::min(cornerRatios.size(), maxCorners);
        for (size_t i = 0; i < cornerCount; ++i) {
          // Ratios count from the lower left but textures from the upper left. In a picture of 100
          // x 100, the ratio (0.25, 0.75) is drawn 75 units above the lower edge and reads the art
          // 25 units below the upper edge.
          const Vec2 positionInPicture = Vec2{cornerRatios[i].x, 1 - cornerRatios[i].y}.Times(size);
          corners[i] = {ToSdl(toScreen.TransformPoint(lowerLeft + cornerRatios[i].Times(size))), brush.color,
                        ToSdl((image.region.corner + positionInPicture * image.pixelsPerUnit).Times(texelSize))};
        }
        AddShape({corners, cornerCount});
      });
}

void ScreenPainter::DrawStretched(const Picture& picture, const Rect& area, const Matrix& transform,
                                  const PaintStyle& style) {
  const Matrix toScreen = ToScreen(transform);
  const Vec2 size = picture.Size(), areaSize = area.Size();
  const Rect& border = picture.Border();
  if (border == Rect()) {
    // The image has to suit the direction that is stretched most: 100 x 100 units drawn at 300 x
    // 150 need three times the scale.
    const float stretch = std::max(areaSize.x / size.x, areaSize.y / size.y);
    return AddPictureAndFlashOverlay(picture, toScreen, area, GetScale(toScreen) * stretch, style,
                                     [&](const Brush& brush) { AddWholePicture(brush, toScreen, area); });
  }

  // If the area is too small for the borders on opposite sides, all borders get smaller by the same ratio.
  const Vec2 borderSize = border.min + border.max;
  // Borders of 20 and 20 in a width of 30 give 0.75, so each becomes 15 wide. Without this the
  // columns would overlap.
  const float shrink = std::min(
      {1.f, borderSize.x > 0 ? areaSize.x / borderSize.x : 1, borderSize.y > 0 ? areaSize.y / borderSize.y : 1});
  // The y values run from top to bottom, so that rows have the same index here and in the art,
  // where v grows downwards. Only the target positions shrink; the source positions keep the full
  // borders.
  const float x[] = {area.min.x, area.min.x + border.min.x * shrink, area.max.x - border.max.x * shrink, area.max.x};
  const float y[] = {area.max.y, area.max.y - border.max.y * shrink, area.min.y + border.min.y * shrink, area.min.y};
  const float u[] = {0, border.min.x, size.x - border.max.x, size.x};
  const float v[] = {0, border.max.y, size.y - border.min.y, size.y};
  AddPictureAndFlashOverlay(picture, toScreen, area, GetScale(toScreen), style, [&](const Brush& brush) {
    // Corners keep their proportions, while edges and the middle are stretched. Parts without
    // width or height are skipped, such as the middle column after the borders have shrunk to fit.
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column)
        if (x[column + 1] > x[column] && y[row] > y[row + 1])
          AddPicturePart(brush, toScreen, {{x[column], y[row + 1]}, {x[column + 1], y[row]}},
                         {{u[column], v[row]}, {u[column + 1], v[row + 1]}});
  });
}

// ---- texts ----

void ScreenPainter::DrawText(const TextLayout& text, const TextStyle& style, const Matrix& transform, float width,
                             const PaintStyle& paint) {
  const Matrix toScreen = ToScreen(transform);
  // The square root of the determinant is the mean scale of both axes, so a stretch by 2 and 0.5
  // gives 1. A transform that flattens the text gives 0 and draws nothing.
  const float scale = std::sqrt(std::abs(toScreen.Determinant()));
  if (!(scale > 0) || paint.tint.a == 0) return;
  // Without a positive width there is nothing to align to, so the text stays at the left.
  const float alignment = width <= 0 || style.align == TextAlign::Left ? 0 : style.align == TextAlign::Right ? 1 : 0.5f;
  const auto getShift = [&](const TextLayout::Glyph& glyph) {
    // A line of 200 in a width of 300 moves by 50 when centred. A line that is wider than the
    // width gets a negative shift and sticks out on both sides.
    return (width - text.lineWidths[size_t(glyph.line)]) * alignment;
  };
  const auto getColor = [&](Color glyphColor) {
    const Color tinted = glyphColor.Times(paint.tint);
    // The flash changes the colour but keeps the alpha of the tinted glyph, so faded text stays
    // faded.
    return ToSdl(Lerp(tinted, paint.flashColor.WithAlpha(float(tinted.a) / 255), paint.flash));
  };

  // All outlines come before all fills. Otherwise the outline of a glyph could cover the glyph
  // before it.
  if (style.outline > 0)
    for (const TextLayout::Glyph& glyph : text.glyphs)
      if (glyph.codePoint)
        DrawGlyph(glyph, toScreen, getShift(glyph), scale, style.outline, getColor(style.outlineColor));
  for (const TextLayout::Glyph& glyph : text.glyphs) {
    if (glyph.codePoint) {
      DrawGlyph(glyph, toScreen, getShift(glyph), scale, 0, getColor(glyph.color));
    } else if (glyph.picture) {
      // The picture gets the height of the text and keeps its proportions: 40 x 20 units at a
      // glyph size of 30 become 60 x 30. DrawStretched receives `transform` and not toScreen,
      // because it applies the view itself.
      const Vec2 size = glyph.picture->Size(), low = glyph.position + Vec2{getShift(glyph), 0};
      DrawStretched(*glyph.picture, {low, low + size * (glyph.size / size.y)}, transform, paint);
    }
  }
}

void ScreenPainter::DrawGlyph(const TextLayout::Glyph& glyph, const Matrix& toScreen, float shift, float scale,
                              float outline, SDL_Color color) {
  if (glyph.codePoint == ' ') return;
  const float screenSize = glyph.size * scale;
  if (screenSize < 1) return;
  const int size = RoundGlyphSize(screenSize);
  // A size of 45.3 uses the glyph of 46 pixels with a ratio of about 0.985. Above the largest
  // cached size the ratio exceeds 1 and the glyph is enlarged.
  const float ratio = screenSize / float(size);  // pixels of the screen per pixel of the cached glyph
  const CachedGlyph& cachedGlyph =
      GetOrAddGlyph(glyph.codePoint, size, outline > 0 ? std::max(1, int(std::lround(outline * scale / ratio))) : 0);
  if (cachedGlyph.region.textureIndex < 0) return;
  SetNextShapeStyle(cachedGlyph.region.textureIndex);

  const Vec2 glyphSize = cachedGlyph.size;
  // The pen is raised so that a height of capHeight is centred in the glyph's size, with equal
  // space above and below.
  const Vec2 penPosition = toScreen.TransformPoint(glyph.position + Vec2{shift, glyph.size * (1 - capHeight) / 2});
  Vec2 corner, right, down;
  // If the size differs by less than 3%, the glyph is drawn in its cached size instead of being
  // scaled, because scaling would blur it.
  if (toScreen.b == 0 && toScreen.c == 0 && toScreen.a > 0 && std::abs(ratio - 1) < 0.03f) {
    // Glyphs that aren't rotated are placed on whole pixels, which makes them sharp.
    corner = Vec2{std::round(penPosition.x), std::round(penPosition.y)} - cachedGlyph.penPosition;
    right = {glyphSize.x, 0}, down = {0, glyphSize.y};
  } else {
    // This is the length in text units of one pixel of the cached glyph. The vectors x and y carry
    // such a pixel to the screen, including rotation, and the corner is found by going back from
    // the pen.
    const float unit = ratio / scale;
    const Vec2 x = toScreen.TransformVector({unit, 0}), y = toScreen.TransformVector({0, -unit});
    corner = penPosition - x * cachedGlyph.penPosition.x - y * cachedGlyph.penPosition.y;
    right = x * glyphSize.x, down = y * glyphSize.y;
  }
  const Vec2 texelSize = cachedGlyph.region.texelSize;
  const Vec2 low = cachedGlyph.region.corner.Times(texelSize), high = low + glyphSize.Times(texelSize);
  const SDL_Vertex corners[] = {{ToSdl(corner), color, {low.x, low.y}},
                                {ToSdl(corner + right), color, {high.x, low.y}},
                                {ToSdl(corner + right + down), color, {high.x, high.y}},
                                {ToSdl(corner + down), color, {low.x, high.y}}};
  AddShape(corners);
}

// ---- polygons and lines: the edge of a shape is a soft strip that is one pixel wide ----

void ScreenPainter::FillPolygon(std::span<const Vec2> convex, const Matrix& transform, Color color) {
  if (convex.size() < 3 || color.a == 0) return;
  const Matrix toScreen = ToScreen(transform);
  // The list holds the corners at indices 0 to count - 1 and then their offsets, so the offset of
  // corner i is at count + i.
  points_.clear();
  for (const Vec2 point : convex) points_.push_back(toScreen.TransformPoint(point));
  const size_t count = points_.size();
  float area = 0;
  for (size_t i = 0; i < count; ++i) area += points_[i].Cross(points_[(i + 1) % count]);
  // The sign of the area gives the direction of the corners. This way both directions work, also
  // when a transform mirrors the polygon.
  const float outwardSign = area > 0 ? 1.f : -1.f;
  // Appends an offset for each corner to `points_`. The offset would move the corner outwards by half a pixel.
  for (size_t i = 0; i < count; ++i) {
    const Vec2 edgeBefore = (points_[i] - points_[(i + count - 1) % count]).Normalized();
    const Vec2 edgeAfter = (points_[(i + 1) % count] - points_[i]).Normalized();
    const Vec2 sum = Vec2{edgeBefore.y, -edgeBefore.x} + Vec2{edgeAfter.y, -edgeAfter.x};
    // At a right angle the two normals add up to a diagonal that is multiplied by 0.5, which moves
    // both edges by exactly half a pixel. The lower bound of 0.5 limits the offset at sharp
    // corners, where it would grow without end.
    points_.push_back(sum * (outwardSign * 0.5f / std::max(0.5f, 1 + edgeBefore.Dot(edgeAfter))));
  }

  SetNextShapeStyle(-1);
  const SDL_Color full = ToSdl(color), none{color.r, color.g, color.b, 0};
  const auto inner = [&](size_t i) {
    return SDL_Vertex{ToSdl(points_[i % count] - points_[count + i % count]), full, {}};
  };
  const auto outer = [&](size_t i) {
    return SDL_Vertex{ToSdl(points_[i % count] + points_[count + i % count]), none, {}};
  };
  // Five corners give the shapes 0 1 2 3 and 0 3 4. In the second one, inner(i + 2) wraps around
  // to corner 0 and is left out.
  for (size_t i = 1; i + 1 < count; i += 2) {  // Fills the inside with a fan of shapes that have up to four corners.
    const SDL_Vertex corners[] = {inner(0), inner(i), inner(i + 1), inner(i + 2)};
    AddShape({corners, i + 2 < count ? 4u : 3u});
  }
  // The strips start where the fan ends, so the soft edge doesn't cover the inside a second time.
  for (size_t i = 0; i < count; ++i) {
    const SDL_Vertex corners[] = {inner(i), inner(i + 1), outer(i + 1), outer(i)};
    AddShape(corners);
  }
}

void ScreenPainter::DrawLine(std::span<const Vec2> points, float width, const Matrix& transform, Color color,
                             bool closed) {
  const Matrix toScreen = ToScreen(transform);
  points_.clear();
  // Points closer than 0.1 pixels to the previous one are dropped, because they give no reliable
  // direction for the line.
  for (const Vec2 point : points)
    if (const Vec2 next = toScreen.TransformPoint(point);
        points_.empty() || (next - points_.back()).SquaredLength() > 0.01f)
      points_.push_back(next);
  closed = closed && points_.size() > 2;
  // A closed line may repeat its first point at the end, which would leave an edge without length.
  if (closed && (points_.front() - points_.back()).SquaredLength() <= 0.01f) points_.pop_back();
  const size_t count = points_.size();
  if (count < 2 || color.a == 0) return;

  float half = width * std::sqrt(std::abs(toScreen.Determinant())) / 2;
  // A line that is thinner than a pixel is drawn one pixel wide, but more transparent.
  if (half < 0.5f) color.a = uint8_t(float(color.a) * half * 2), half = 0.5f;
  SetNextShapeStyle(-1);
  const SDL_Color full = ToSdl(color), none{color.r, color.g, color.b, 0};

  // A line consists of cross-sections with four points each: transparent, opaque, opaque, transparent.
  SDL_Vertex last[4];
  bool hasLast = false;
  const auto addCrossSection = [&](Vec2 center, Vec2 side, float halfWidth) {
    // With a half width of 2, the line is opaque up to 1.5 pixels from the centre and fades out at
    // 2.5. With 0.5 the opaque part has no width.
    const Vec2 edge = side * (halfWidth + 0.5f), solidEdge = side * std::max(halfWidth - 0.5f, 0.f);
    const SDL_Vertex next[] = {{ToSdl(center + edge), none, {}},
                               {ToSdl(center + solidEdge), full, {}},
                               {ToSdl(center - solidEdge), full, {}},
                               {ToSdl(center - edge), none, {}}};
    // Each cross-section is joined to the previous one by three shapes: a soft edge, the solid
    // middle and the other soft edge. The first one has no predecessor and is just stored.
    for (int i = 0; i < 3 && hasLast; ++i) {
      const SDL_Vertex corners[] = {last[i], next[i], next[i + 1], last[i + 1]};
      AddShape(corners);
    }
    std::copy_n(next, 4, last);
    hasLast = true;
  };
  const auto addRoundEnd = [&](Vec2 center, Vec2 direction, bool begins) {
    constexpr int steps = 4;
    for (int i = 0; i <= steps; ++i) {
      // The angle runs from 90 to 0 degrees at the beginning and from 0 to 90 at the end. So the
      // cross-sections start as a point half a width before the line, widen to its full width, and
      // close in the same way behind it.
      const float angle = pi / 2 * float(begins ? steps - i : i) / steps;
      addCrossSection(center + direction * ((begins ? -half : half) * std::sin(angle)), {-direction.y, direction.x},
                      half * std::cos(angle));
    }
  };

  // A closed line visits its first point a second time, which joins the last section to the first.
  for (size_t i = 0; i < count + (closed ? 1 : 0); ++i) {
    const Vec2 here = points_[i % count];
    const Vec2 in = (here - points_[(i + count - 1) % count]).Normalized();
    const Vec2 out = (points_[(i + 1) % count] - here).Normalized();
    if (!closed && i == 0) {
      addRoundEnd(here, out, true);
    } else if (!closed && i == count - 1) {
      addRoundEnd(here, in, false);
    } else if (const float cosine = in.Dot(out); cosine > -0.2f) {
      // The side is lengthened so that the line keeps its width through the bend: at a right angle
      // it is 1.41 times as long. The limit of -0.2 for the cosine keeps this below about 1.6.
      const Vec2 sum = Vec2{-in.y, in.x} + Vec2{-out.y, out.x};
      addCrossSection(here, sum / (1 + cosine), half);
    } else {  // A sharp corner is rounded by several cross-sections at the same point.
      // Both directions have length 1, so this is the signed angle of the turn. A turn of 120
      // degrees is made in six steps of 20 degrees.
      const float cornerAngle = std::atan2(in.Cross(out), cosine);
      for (int step = 0; step <= 6; ++step) {
        const float angle = cornerAngle * float(step) / 6;
        const Vec2 direction = in * std::cos(angle) + Vec2{-in.y, in.x} * std::sin(angle);
        addCrossSection(here, {-direction.y, direction.x}, half);
      }
    }
  }
}

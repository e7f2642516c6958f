#include "engine/draw/painter_screen.h"

#include <algorithm>
#include <chrono>

#include "engine/draw/picture_store.h"
#include "engine/draw/text_font.h"

namespace {
// Pixels from which on a picture is worth a batch of its own, if that can be filled faster.
constexpr int large = 256 * 256;

SDL_Color ToSdl(Color c) { return {c.r, c.g, c.b, c.a}; }
SDL_FPoint ToSdl(Vec2 v) { return {v.x, v.y}; }

float ScaleOf(const Matrix& m) { return std::max(Vec2{m.a, m.b}.Length(), Vec2{m.c, m.d}.Length()); }

// Letters in motion would need a new size each frame: beyond small ones there are steps.
int LetterSize(float wanted) {
  const int size = std::clamp(int(std::lround(wanted)), 6, 360);
  const int step = size <= 32 ? 1 : size <= 64 ? 2 : size <= 128 ? 6 : 20;
  return (size + step - 1) / step * step;
}
}  // namespace

ScreenPainter::ScreenPainter(PaintTarget& target) : target_(target), room_(target.MemoryLimit()) {}

// ---- frames ----

void ScreenPainter::Begin(Color background) {
  size_ = target_.Size();
  natural_ = std::max(0.05f, std::min(size_.x / 1080, size_.y / 1920));
  SetView({});
  clips_.assign(1, {{}, size_});
  if (target_.Bytes() > room_) EvictPictures();
  WaitForPictures(0);
  ++frames_;
  isMissing_ = false;
  gaps_ = 0;
  frame_.background = background;
  frame_.shapes.clear();
  frame_.corners.clear();
  frame_.fades.clear();
  openFades_.clear();
}

bool ScreenPainter::End() { return !isMissing_; }

void ScreenPainter::WaitForPictures(double seconds) {
  using Clock = std::chrono::steady_clock;
  const auto begin = Clock::now();
  const auto left = [&] { return seconds - std::chrono::duration<double>(Clock::now() - begin).count(); };
  int ticket;
  for (Pixels pixels; maker_.Fetch(ticket, pixels, left());) Take(pictureRequests_[size_t(ticket)], pixels);
}

// First those go that weren't seen for a minute.
void ScreenPainter::EvictPictures() {
  for (const int64_t frames : {3600, 600, 60, 1})
    if (target_.Bytes() > target_.MemoryLimit() / 4 * 3) EvictUnused(frames_ - frames);
  room_ = std::max(target_.MemoryLimit(), target_.Bytes() / 4 * 5);
}

void ScreenPainter::EvictUnused(int64_t before) {
  bool isAll = false;
  const auto isOld = [&](const auto& kept) {
    if (kept.region.picture < 0 || kept.used >= before) return false;
    isAll = isAll || !target_.Remove(kept.region.picture);
    return !isAll;
  };
  for (Images& images : images_) std::erase_if(images.normal, isOld), std::erase_if(images.white, isOld);
  std::erase_if(letters_, [&](const auto& letter) { return isOld(letter.second); });
  if (!isAll) return;
  for (Images& images : images_) images.normal.clear(), images.white.clear();
  letters_.clear();
  target_.Clear();
}

void ScreenPainter::SetView(const Matrix& view) {
  view_ = view;
  screenView_ = Matrix{1, 0, 0, -1, {0, size_.y}} * view;
}

// ---- what the target has ----

ScreenPainter::Image ScreenPainter::FindImage(const Picture& picture, float scale, bool white) {
  const size_t index = size_t(PictureStore::Index(picture));
  if (index >= images_.size()) images_.resize(std::max(index + 1, images_.size() * 2));
  std::vector<Image>& images = white ? images_[index].white : images_[index].normal;
  Image* nearest = nullptr;
  const auto use = [&](Image* image) {
    if (!image) return Image();
    image->used = frames_;
    return *image;
  };
  for (Image& image : images) {
    if (image.region.picture < 0) continue;
    if (image.scale >= scale * 0.92f && image.scale <= scale * 1.6f) return use(&image);
    if (!nearest || std::abs(image.scale - scale) < std::abs(nearest->scale - scale)) nearest = &image;
  }

  // Made in steps from the size that layouts have, so that what grows or shrinks is not made for every frame.
  const ArtSource& source = PictureStore::Source(picture);
  const float steps = std::clamp(std::ceil(2 * std::log2(std::max(scale, 1e-6f) / natural_) - 0.2f), -7.f, 6.f);
  float made = natural_ * std::exp2(steps / 2);
  // What is stretched over more than half a screen is soft light, or was drawn for it.
  const float longest = std::max(picture.Size().x, picture.Size().y);
  const float most = std::max(natural_, std::max(size_.y / 2, 512.f) / longest);
  made = std::min({made, most, float(target_.LargestSide()) / longest});
  if (source.svg.empty()) made = std::min(made, 1.f);  // the emoji font has no larger ones
  for (Image& image : images)
    if (image.scale == made) {
      isMissing_ |= image.region.picture < 0;
      return use(image.region.picture < 0 ? nearest : &image);
    }
  isMissing_ = true;
  pictureRequests_.push_back({int(index), made, white});
  maker_.AddJob(int(pictureRequests_.size()) - 1,
                [name = picture.Name(), source, made, white] { return MakePixels(name, source, made, white); });
  const Image standIn = use(nearest);
  images.push_back({made});
  return standIn;
}

void ScreenPainter::Take(const PictureRequest& ticket, const Pixels& pixels) {
  Images& images = images_[size_t(ticket.picture)];
  for (Image& image : ticket.white ? images.white : images.normal) {
    if (image.scale != ticket.scale || image.region.picture >= 0) continue;
    const ArtSource& source = PictureStore::Source(ticket.picture);
    image.region = target_.Add(pixels);
    image.used = frames_;
    image.perUnit.x = float(pixels.width) / source.size.x;
    image.perUnit.y = source.svg.empty() ? float(pixels.height) / source.size.y : image.perUnit.x;
    image.size = {float(pixels.width), float(pixels.height)};
    image.isLarge = pixels.width * pixels.height >= large;
    image.isOpaque = image.isLarge && IsOpaque(pixels);
  }
}

const ScreenPainter::CachedGlyph& ScreenPainter::GetOrAddGlyph(char32_t letter, int size, int outline) {
  const auto [entry, isNew] = letters_.try_emplace(uint64_t(letter) << 32 | uint64_t(size) << 16 | uint64_t(outline));
  if (isNew)
    if (const GlyphPixels made = RenderGlyph(letter, size, outline); made.pixels.width > 0)
      entry->second = {target_.Add(made.pixels), {float(made.pixels.width), float(made.pixels.height)}, made.pen};
  entry->second.used = frames_;
  return entry->second;
}

// ---- shapes ----

void ScreenPainter::Use(int picture, SDL_BlendMode blend, bool isSharp) {
  next_.picture = picture;
  next_.blend = blend;
  next_.isSharp = isSharp;
}

// Cuts away what lies outside of the clip area, so that no target has to know it.
void ScreenPainter::AddConvex(std::span<const SDL_Vertex> corners) {
  const Rect& clip = clips_.back();
  const auto at = [](const SDL_Vertex& corner) { return Vec2{corner.position.x, corner.position.y}; };
  Rect box{at(corners[0]), at(corners[0])};
  for (const SDL_Vertex& corner : corners) box = box.With(at(corner));
  if (!box.Overlaps(clip)) return;

  const Rect seen = clip.Intersection(box);
  const bool isWhole = clips_.size() == 1 || seen == box;
  if (!isWhole) {
    cut_[0].assign(corners.begin(), corners.end());
    for (int side = 0; side < 4; ++side) {
      const auto inside = [&](const SDL_Vertex& v) {
        return side == 0   ? v.position.x - clip.min.x
               : side == 1 ? clip.max.x - v.position.x
               : side == 2 ? v.position.y - clip.min.y
                           : clip.max.y - v.position.y;
      };
      const std::vector<SDL_Vertex>& from = cut_[side % 2];
      std::vector<SDL_Vertex>& to = cut_[1 - side % 2];
      to.clear();
      for (size_t i = 0; i < from.size(); ++i) {
        const SDL_Vertex &a = from[i], &b = from[(i + 1) % from.size()];
        const float insideA = inside(a), insideB = inside(b);
        if (insideA >= 0) to.push_back(a);
        if ((insideA >= 0) == (insideB >= 0)) continue;
        const float ratio = insideA / (insideA - insideB);
        const auto mix = [&](float x, float y) { return x + (y - x) * ratio; };
        to.push_back({{mix(a.position.x, b.position.x), mix(a.position.y, b.position.y)},
                      {a.color.r, a.color.g, a.color.b, uint8_t(std::lround(mix(a.color.a, b.color.a)))},
                      {mix(a.tex_coord.x, b.tex_coord.x), mix(a.tex_coord.y, b.tex_coord.y)}});
      }
    }
    corners = cut_[0];
  }

  if (corners.size() < 3) return;
  next_.first = int(frame_.corners.size());
  next_.count = int(corners.size());
  next_.box = seen;
  frame_.corners.insert(frame_.corners.end(), corners.begin(), corners.end());
  frame_.shapes.push_back(next_);
}

void ScreenPainter::PushClip(const Rect& area, const Matrix& place) {
  clips_.push_back(VisibleBounds(ToScreen(place), area));
}

// What holds the corners of an area, as far as it may be drawn on.
Rect ScreenPainter::VisibleBounds(const Matrix& toScreen, const Rect& area) const {
  return clips_.back().Intersection(toScreen.Around(area));
}

void ScreenPainter::PopClip() {
  if (clips_.size() > 1) clips_.pop_back();
}

// ---- fades ----

namespace {
// Whether nothing lies before anything else. Only asked of few.
bool AreApart(std::span<const PaintedShape> shapes) {
  constexpr size_t few = 12;
  if (shapes.size() > few) return false;
  for (size_t i = 1; i < shapes.size(); ++i)
    for (size_t j = 0; j < i; ++j)
      if (shapes[i].box.Overlaps(shapes[j].box)) return false;
  return true;
}
}  // namespace

void ScreenPainter::BeginFade(float alpha) {
  openFades_.push_back(frame_.fades.size());
  frame_.fades.push_back({.first = int(frame_.shapes.size()), .alpha = std::clamp(alpha, 0.f, 1.f)});
}

void ScreenPainter::EndFade() {
  const size_t number = openFades_.back();
  openFades_.pop_back();
  PaintedFade& fade = frame_.fades[number];
  const std::span shapes = std::span(frame_.shapes).subspan(size_t(fade.first));
  const bool isLast = number + 1 == frame_.fades.size();
  if (isLast && (shapes.empty() || AreApart(shapes))) {  // then each may fade by itself, which costs nothing
    for (PaintedShape& shape : shapes) {
      if (shape.blend == SDL_BLENDMODE_NONE) shape.blend = SDL_BLENDMODE_BLEND;
      for (SDL_Vertex& corner : std::span(frame_.corners).subspan(size_t(shape.first), size_t(shape.count)))
        corner.color.a = uint8_t(std::lround(float(corner.color.a) * fade.alpha));
    }
    return frame_.fades.pop_back();
  }
  fade.last = int(frame_.shapes.size());
  if (!shapes.empty()) fade.box = shapes[0].box;
  for (const PaintedShape& shape : shapes) fade.box = fade.box.With(shape.box.min).With(shape.box.max);
}

// ---- pictures ----

// Draws a shape filled with the picture, and over it its white twin, in the flash's colour, as far as it flashes.
template <class Shape>
void ScreenPainter::Paint(const Picture& picture, const Matrix& toScreen, const Rect& area, float scale,
                          const PaintStyle& style, Shape shape) {
  if (style.tint.a == 0 || !(scale > 0)) return;
  const float flash = std::clamp(style.flash, 0.f, 1.f);
  for (const bool white : {false, true}) {
    if (white ? flash <= 0 : flash >= 1) continue;
    const Image image = FindImage(picture, scale, white);
    if (image.region.picture < 0) {
      const Vec2 gap = VisibleBounds(toScreen, area).Size();
      gaps_ += gap.x * gap.y;
      continue;
    }
    const Color color = white ? style.flashColor.WithAlpha(float(style.tint.a) * flash / 255) : style.tint;
    const bool isGround = image.isOpaque && color.a == 255;
    shape({image, ToSdl(color),
           style.additive ? SDL_BLENDMODE_ADD
           : isGround     ? SDL_BLENDMODE_NONE
                          : SDL_BLENDMODE_BLEND});
  }
}

// The picture stretched over an area of the place.
void ScreenPainter::AddWhole(const Brush& brush, const Matrix& toScreen, const Rect& area) {
  const Image& image = brush.image;
  Vec2 corner = toScreen.Point({area.min.x, area.max.y});
  Vec2 right = toScreen.Vector({area.Size().x, 0}), down = toScreen.Vector({0, -area.Size().y});
  Vec2 low, high = image.size;
  // Pixel on pixel, grounds need no smoothing, which costs half of their time. Only the picture moves on to whole
  // pixels, its edges stay: those of neighbours must meet, also where sums of many numbers differ a little.
  const bool isUpright = image.isLarge && std::max(std::abs(right.y), std::abs(down.x)) < 0.5f;
  const auto isNear = [](float length, float wanted) { return std::abs(std::abs(length) - wanted) < 0.5f; };
  const bool isSharp = isUpright && isNear(right.x, image.size.x) && isNear(down.y, image.size.y);
  if (isUpright) {
    const auto edge = [](float place) { return std::round(place * 64) / 64; };
    const Vec2 end{edge(corner.x + right.x), edge(corner.y + down.y)};
    corner = {edge(corner.x), edge(corner.y)};
    right = {end.x - corner.x, 0}, down = {0, end.y - corner.y};
  }
  if (isSharp) {
    const auto align = [](float from, float length, float size, float& low, float& high) {
      const float way = length < 0 ? -1 : 1;
      low = (from - std::round(from + (length - way * size) / 2)) * way;
      high = low + length * way;
    };
    align(corner.x, right.x, image.size.x, low.x, high.x);
    align(corner.y, down.y, image.size.y, low.y, high.y);
  }
  Use(image.region.picture, brush.blend, isSharp);
  const Vec2 texel = image.region.texel;
  low = (image.region.corner + low).Times(texel), high = (image.region.corner + high).Times(texel);
  const SDL_Vertex corners[] = {{ToSdl(corner), brush.color, {low.x, low.y}},
                                {ToSdl(corner + right), brush.color, {high.x, low.y}},
                                {ToSdl(corner + right + down), brush.color, {high.x, high.y}},
                                {ToSdl(corner + down), brush.color, {low.x, high.y}}};
  AddConvex(corners);
}

// A rectangle of the picture (in units of art from its upper left, y downwards) stretched over an area of the place.
void ScreenPainter::AddPiece(const Brush& brush, const Matrix& toScreen, const Rect& area, const Rect& art) {
  const Image& image = brush.image;
  Use(image.region.picture, brush.blend);
  const Vec2 texel = image.region.texel;
  const Vec2 low = (image.region.corner + art.min.Times(image.perUnit)).Times(texel);
  const Vec2 high = (image.region.corner + art.max.Times(image.perUnit)).Times(texel);
  const SDL_Vertex corners[] = {{ToSdl(toScreen.Point({area.min.x, area.max.y})), brush.color, {low.x, low.y}},
                                {ToSdl(toScreen.Point(area.max)), brush.color, {high.x, low.y}},
                                {ToSdl(toScreen.Point({area.max.x, area.min.y})), brush.color, {high.x, high.y}},
                                {ToSdl(toScreen.Point(area.min)), brush.color, {low.x, high.y}}};
  AddConvex(corners);
}

void ScreenPainter::Draw(const Picture& picture, const Matrix& place, const PaintStyle& style) {
  const Matrix toScreen = ToScreen(place);
  const Vec2 corner = -picture.Size().Times(picture.Pivot());
  const Rect area{corner, corner + picture.Size()};
  Paint(picture, toScreen, area, ScaleOf(toScreen), style,
        [&](const Brush& brush) { AddWhole(brush, toScreen, area); });
}

void ScreenPainter::DrawPart(const Picture& picture, std::span<const Vec2> part, const Matrix& place,
                             const PaintStyle& style) {
  if (part.size() < 3) return;
  const Matrix toScreen = ToScreen(place);
  const Vec2 size = picture.Size(), corner = -size.Times(picture.Pivot());
  Paint(picture, toScreen, {corner, corner + size}, ScaleOf(toScreen), style, [&](const Brush& brush) {
    const Image& image = brush.image;
    Use(image.region.picture, brush.blend);
    const Vec2 texel = image.region.texel;
    SDL_Vertex corners[16];
    const size_t count = std::min(part.size(), std::size(corners));
    for (size_t i = 0; i < count; ++i) {
      const Vec2 art = Vec2{part[i].x, 1 - part[i].y}.Times(size);
      corners[i] = {ToSdl(toScreen.Point(corner + part[i].Times(size))), brush.color,
                    ToSdl((image.region.corner + art.Times(image.perUnit)).Times(texel))};
    }
    AddConvex({corners, count});
  });
}

void ScreenPainter::DrawStretched(const Picture& picture, const Rect& area, const Matrix& place,
                                  const PaintStyle& style) {
  const Matrix toScreen = ToScreen(place);
  const Vec2 size = picture.Size(), room = area.Size();
  const Rect& border = picture.Border();
  if (border == Rect()) {
    const float stretch = std::max(room.x / size.x, room.y / size.y);
    return Paint(picture, toScreen, area, ScaleOf(toScreen) * stretch, style,
                 [&](const Brush& brush) { AddWhole(brush, toScreen, area); });
  }

  // Where there is not enough room for both borders they shrink together.
  const Vec2 both = border.min + border.max;
  const float shrink = std::min({1.f, both.x > 0 ? room.x / both.x : 1, both.y > 0 ? room.y / both.y : 1});
  const float x[] = {area.min.x, area.min.x + border.min.x * shrink, area.max.x - border.max.x * shrink, area.max.x};
  const float y[] = {area.max.y, area.max.y - border.max.y * shrink, area.min.y + border.min.y * shrink, area.min.y};
  const float u[] = {0, border.min.x, size.x - border.max.x, size.x};
  const float v[] = {0, border.max.y, size.y - border.min.y, size.y};
  Paint(picture, toScreen, area, ScaleOf(toScreen), style, [&](const Brush& brush) {
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column)
        if (x[column + 1] > x[column] && y[row] > y[row + 1])
          AddPiece(brush, toScreen, {{x[column], y[row + 1]}, {x[column + 1], y[row]}},
                   {{u[column], v[row]}, {u[column + 1], v[row + 1]}});
  });
}

// ---- texts ----

void ScreenPainter::DrawText(const TextLayout& text, const TextStyle& style, const Matrix& place, float width,
                             const PaintStyle& paint) {
  const Matrix toScreen = ToScreen(place);
  const float scale = std::sqrt(std::abs(toScreen.Determinant()));
  if (!(scale > 0) || paint.tint.a == 0) return;
  const float aligned = width <= 0 || style.align == TextAlign::Left ? 0 : style.align == TextAlign::Right ? 1 : 0.5f;
  const auto shift = [&](const TextLayout::Glyph& glyph) {
    return (width - text.lineWidths[size_t(glyph.line)]) * aligned;
  };
  const auto color = [&](Color own) {
    const Color tinted = own.Times(paint.tint);
    return ToSdl(Lerp(tinted, paint.flashColor.WithAlpha(float(tinted.a) / 255), paint.flash));
  };

  if (style.outline > 0)
    for (const TextLayout::Glyph& glyph : text.glyphs)
      if (glyph.letter) DrawLetter(glyph, toScreen, shift(glyph), scale, style.outline, color(style.outlineColor));
  for (const TextLayout::Glyph& glyph : text.glyphs) {
    if (glyph.letter) {
      DrawLetter(glyph, toScreen, shift(glyph), scale, 0, color(glyph.color));
    } else if (glyph.picture) {
      const Vec2 size = glyph.picture->Size(), low = glyph.position + Vec2{shift(glyph), 0};
      DrawStretched(*glyph.picture, {low, low + size * (glyph.size / size.y)}, place, paint);
    }
  }
}

void ScreenPainter::DrawLetter(const TextLayout::Glyph& glyph, const Matrix& toScreen, float shift, float scale,
                               float outline, SDL_Color color) {
  if (glyph.letter == ' ') return;
  const float wanted = glyph.size * scale;
  if (wanted < 1) return;
  const int size = LetterSize(wanted);
  const float ratio = wanted / float(size);  // pixels of the screen for one of the letter
  const CachedGlyph& letter =
      GetOrAddGlyph(glyph.letter, size, outline > 0 ? std::max(1, int(std::lround(outline * scale / ratio))) : 0);
  if (letter.region.picture < 0) return;
  Use(letter.region.picture);

  const Vec2 area = letter.size;
  const Vec2 pen = toScreen.Point(glyph.position + Vec2{shift, glyph.size * (1 - letterHeight) / 2});
  Vec2 corner, right, down;
  if (toScreen.b == 0 && toScreen.c == 0 && toScreen.a > 0 && std::abs(ratio - 1) < 0.03f) {
    // Upright letters are sharp on whole pixels.
    corner = Vec2{std::round(pen.x), std::round(pen.y)} - letter.pen;
    right = {area.x, 0}, down = {0, area.y};
  } else {
    const float unit = ratio / scale;
    const Vec2 x = toScreen.Vector({unit, 0}), y = toScreen.Vector({0, -unit});
    corner = pen - x * letter.pen.x - y * letter.pen.y;
    right = x * area.x, down = y * area.y;
  }
  const Vec2 texel = letter.region.texel;
  const Vec2 low = letter.region.corner.Times(texel), high = low + area.Times(texel);
  const SDL_Vertex corners[] = {{ToSdl(corner), color, {low.x, low.y}},
                                {ToSdl(corner + right), color, {high.x, low.y}},
                                {ToSdl(corner + right + down), color, {high.x, high.y}},
                                {ToSdl(corner + down), color, {low.x, high.y}}};
  AddConvex(corners);
}

// ---- shapes: half a pixel inside of their edge they begin to fade, and half a pixel outside they end ----

void ScreenPainter::FillPolygon(std::span<const Vec2> convex, const Matrix& place, Color color) {
  if (convex.size() < 3 || color.a == 0) return;
  const Matrix toScreen = ToScreen(place);
  points_.clear();
  for (const Vec2 point : convex) points_.push_back(toScreen.Point(point));
  const size_t count = points_.size();
  float area = 0;
  for (size_t i = 0; i < count; ++i) area += points_[i].Cross(points_[(i + 1) % count]);
  const float outwards = area > 0 ? 1.f : -1.f;
  // To each corner the way outwards, by which all edges move half a pixel.
  for (size_t i = 0; i < count; ++i) {
    const Vec2 before = (points_[i] - points_[(i + count - 1) % count]).Normalized();
    const Vec2 after = (points_[(i + 1) % count] - points_[i]).Normalized();
    const Vec2 sum = Vec2{before.y, -before.x} + Vec2{after.y, -after.x};
    points_.push_back(sum * (outwards * 0.5f / std::max(0.5f, 1 + before.Dot(after))));
  }

  Use(-1);
  const SDL_Color full = ToSdl(color), none{color.r, color.g, color.b, 0};
  const auto inner = [&](size_t i) {
    return SDL_Vertex{ToSdl(points_[i % count] - points_[count + i % count]), full, {}};
  };
  const auto outer = [&](size_t i) {
    return SDL_Vertex{ToSdl(points_[i % count] + points_[count + i % count]), none, {}};
  };
  for (size_t i = 1; i + 1 < count; i += 2) {  // a fan of pieces with up to four corners
    const SDL_Vertex corners[] = {inner(0), inner(i), inner(i + 1), inner(i + 2)};
    AddConvex({corners, i + 2 < count ? 4u : 3u});
  }
  for (size_t i = 0; i < count; ++i) {
    const SDL_Vertex corners[] = {inner(i), inner(i + 1), outer(i + 1), outer(i)};
    AddConvex(corners);
  }
}

void ScreenPainter::DrawLine(std::span<const Vec2> points, float width, const Matrix& place, Color color, bool closed) {
  const Matrix toScreen = ToScreen(place);
  points_.clear();
  for (const Vec2 point : points)
    if (const Vec2 next = toScreen.Point(point); points_.empty() || (next - points_.back()).SquaredLength() > 0.01f)
      points_.push_back(next);
  closed = closed && points_.size() > 2;
  if (closed && (points_.front() - points_.back()).SquaredLength() <= 0.01f) points_.pop_back();
  const size_t count = points_.size();
  if (count < 2 || color.a == 0) return;

  float half = width * std::sqrt(std::abs(toScreen.Determinant())) / 2;
  if (half < 0.5f) color.a = uint8_t(float(color.a) * half * 2), half = 0.5f;  // thinner than a pixel: fainter
  Use(-1);
  const SDL_Color full = ToSdl(color), none{color.r, color.g, color.b, 0};

  // The line is a row of cross-sections: faded edge, full, full, faded edge.
  SDL_Vertex last[4];
  bool hasLast = false;
  const auto section = [&](Vec2 center, Vec2 side, float reach) {
    const Vec2 edge = side * (reach + 0.5f), core = side * std::max(reach - 0.5f, 0.f);
    const SDL_Vertex next[] = {{ToSdl(center + edge), none, {}},
                               {ToSdl(center + core), full, {}},
                               {ToSdl(center - core), full, {}},
                               {ToSdl(center - edge), none, {}}};
    for (int i = 0; i < 3 && hasLast; ++i) {
      const SDL_Vertex corners[] = {last[i], next[i], next[i + 1], last[i + 1]};
      AddConvex(corners);
    }
    std::copy_n(next, 4, last);
    hasLast = true;
  };
  const auto roundEnd = [&](Vec2 center, Vec2 direction, bool begins) {
    constexpr int steps = 4;
    for (int i = 0; i <= steps; ++i) {
      const float angle = pi / 2 * float(begins ? steps - i : i) / steps;
      section(center + direction * ((begins ? -half : half) * std::sin(angle)), {-direction.y, direction.x},
              half * std::cos(angle));
    }
  };

  for (size_t i = 0; i < count + (closed ? 1 : 0); ++i) {
    const Vec2 here = points_[i % count];
    const Vec2 in = (here - points_[(i + count - 1) % count]).Normalized();
    const Vec2 out = (points_[(i + 1) % count] - here).Normalized();
    if (!closed && i == 0) {
      roundEnd(here, out, true);
    } else if (!closed && i == count - 1) {
      roundEnd(here, in, false);
    } else if (const float cosine = in.Dot(out); cosine > -0.2f) {
      const Vec2 sum = Vec2{-in.y, in.x} + Vec2{-out.y, out.x};
      section(here, sum / (1 + cosine), half);
    } else {  // a sharp corner is rounded: the line turns on the spot
      const float turn = std::atan2(in.Cross(out), cosine);
      for (int step = 0; step <= 6; ++step) {
        const float angle = turn * float(step) / 6;
        const Vec2 way = in * std::cos(angle) + Vec2{-in.y, in.x} * std::sin(angle);
        section(here, {-way.y, way.x}, half);
      }
    }
  }
}

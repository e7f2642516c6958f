// The painter for a window or a picture file. It collects the shapes of a frame, which its target then shows. Pictures
// and letters are sent to the target when they are first drawn, at the size that the screen needs, and removed when
// they haven't been drawn for long. A frame that shows the same as before allocates no memory.
#pragma once

#include <unordered_map>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/draw/painter_target.h"
#include "engine/draw/picture_pixels.h"

class ScreenPainter final : public Painter {
 public:
  explicit ScreenPainter(PaintTarget& target);

  void Begin(Color background);
  // False if some pictures aren't ready yet. They appear in a later frame.
  bool End();
  float Gaps() const {
    return gaps_ / std::max(1.f, size_.x * size_.y);
  }                                             // the area of missing pictures, as a share of the screen
  bool Show() { return target_.Show(frame_); }  // false if nothing has changed
  void WaitForPictures(double seconds = 1e9);

  Vec2 ScreenSize() const override { return size_; }
  void SetView(const Matrix& view) override;
  const Matrix& View() const override { return view_; }
  void Draw(const Picture& picture, const Matrix& place, const PaintStyle& style) override;
  void DrawPart(const Picture& picture, std::span<const Vec2> part, const Matrix& place,
                const PaintStyle& style) override;
  void DrawStretched(const Picture& picture, const Rect& area, const Matrix& place, const PaintStyle& style) override;
  void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& place, float width,
                const PaintStyle& paint) override;
  void FillPolygon(std::span<const Vec2> convex, const Matrix& place, Color color) override;
  void DrawLine(std::span<const Vec2> points, float width, const Matrix& place, Color color, bool closed) override;
  void PushClip(const Rect& area, const Matrix& place) override;
  void PopClip() override;
  void BeginFade(float alpha) override;
  void EndFade() override;

 private:
  // A picture on the target, with its pixels per unit of art, and its size.
  struct Image {
    float scale = 0;                    // 0: none
    PaintTarget::TextureRegion region;  // without a picture: still being made
    Vec2 perUnit, size;
    bool isOpaque = false, isLarge = false;
    int64_t used = 0;  // the last frame that used it
  };
  // What a shape is filled with.
  struct Brush {
    const Image& image;
    SDL_Color color;
    SDL_BlendMode blend;
  };
  struct Images {
    std::vector<Image> normal, white;
  };
  struct CachedGlyph {
    PaintTarget::TextureRegion region;  // without a picture: the letter is empty
    Vec2 size, pen;
    int64_t used = 0;
  };
  struct PictureRequest {
    int picture;
    float scale;
    bool white;
  };

  Image FindImage(const Picture& picture, float scale, bool white);
  const CachedGlyph& GetOrAddGlyph(char32_t letter, int size, int outline);
  void Take(const PictureRequest& ticket, const Pixels& pixels);
  void EvictPictures();
  void EvictUnused(int64_t before);

  Rect VisibleBounds(const Matrix& toScreen, const Rect& area) const;
  template <class Shape>
  void Paint(const Picture& picture, const Matrix& toScreen, const Rect& area, float scale, const PaintStyle& style,
             Shape shape);
  void AddWhole(const Brush& brush, const Matrix& toScreen, const Rect& area);
  void AddPiece(const Brush& brush, const Matrix& toScreen, const Rect& area, const Rect& art);
  void AddConvex(std::span<const SDL_Vertex> corners);
  void DrawLetter(const TextLayout::Glyph& glyph, const Matrix& toScreen, float shift, float scale, float outline,
                  SDL_Color color);
  void Use(int picture, SDL_BlendMode blend = SDL_BLENDMODE_BLEND, bool isSharp = false);
  Matrix ToScreen(const Matrix& place) const { return screenView_ * place; }

  PaintTarget& target_;
  PaintedFrame frame_;
  PaintedShape next_;  // the shape that is being built
  PixelMaker maker_;
  std::vector<Images> images_;  // by the picture's index
  std::unordered_map<uint64_t, CachedGlyph> letters_;
  std::vector<PictureRequest> pictureRequests_;  // all requests to maker_

  Vec2 size_;
  float natural_ = 1;         // pixels per unit of layouts
  Matrix view_, screenView_;  // screenView_ has y downwards, as pictures do
  std::vector<Rect> clips_;   // the last one is in use
  std::vector<size_t> openFades_;
  std::vector<SDL_Vertex> cut_[2];
  std::vector<Vec2> points_;
  bool isMissing_ = false;
  float gaps_ = 0;  // in pixels
  int64_t frames_ = 0;
  size_t room_ = 0;  // limit for the bytes of all pictures
};

// The painter for a window, or for a picture file. Pictures and letters get onto textures when they are first drawn, at
// the size that the screen needs. Nothing is allocated in a frame that shows what was shown before.
#pragma once

#include <SDL2/SDL_render.h>

#include <unordered_map>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/draw/painter_atlas.h"
#include "engine/draw/picture_pixels.h"

class ScreenPainter final : public Painter {
 public:
  explicit ScreenPainter(SDL_Renderer* renderer);

  void Begin(Color background);
  // False if pictures were missing that are being made: they appear in a later frame.
  bool End();
  void WaitForPictures();
  bool IsFresh() const { return isFresh_; }  // no frame was complete yet since all textures were empty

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

 private:
  // A picture on a page, in pixels of it: where its upper left is, how many there are for a unit of art, and in all.
  struct Image {
    float scale = 0;  // 0: none
    int page = -1;    // -1: being made
    Vec2 corner, perUnit, size;
    bool isOpaque = false, isLarge = false;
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
  struct Letter {
    Atlas::Place place;  // no page: nothing to be seen
    Vec2 pen;
  };
  struct Ticket {
    int picture;
    float scale;
    bool white;
  };

  Image FindImage(const Picture& picture, float scale, bool white);
  const Letter& FindLetter(char32_t letter, int size, int outline);
  void Take(const Ticket& ticket, const Pixels& pixels);
  void Forget();

  template <class Shape>
  void Paint(const Picture& picture, float scale, const PaintStyle& style, Shape shape);
  void AddWhole(const Brush& brush, const Matrix& toScreen, const Rect& area);
  void AddPiece(const Brush& brush, const Matrix& toScreen, const Rect& area, const Rect& art);
  void AddConvex(std::span<const SDL_Vertex> corners);
  void DrawLetter(const TextLayout::Glyph& glyph, const Matrix& toScreen, float shift, float scale, float outline,
                  SDL_Color color);
  void Use(int page, SDL_BlendMode blend = SDL_BLENDMODE_BLEND, bool isSharp = false);
  void UseWhite();
  void Flush();
  Matrix ToScreen(const Matrix& place) const { return screenView_ * place; }

  SDL_Renderer* renderer_;
  Atlas atlas_;
  PixelMaker maker_;
  std::vector<Images> images_;  // by the picture's index
  std::unordered_map<uint64_t, Letter> letters_;
  std::vector<Ticket> tickets_;  // what was ever asked for

  Vec2 size_;
  float natural_ = 1;         // pixels for a unit of layouts
  Matrix view_, screenView_;  // the second with y downwards, as the textures have it
  std::vector<Rect> clips_;   // the last one holds
  std::vector<SDL_Vertex> vertices_;
  std::vector<int> indices_;
  std::vector<SDL_Vertex> cut_[2];
  std::vector<Vec2> points_;
  int page_ = -1;
  SDL_BlendMode blend_ = SDL_BLENDMODE_BLEND;
  bool isSharp_ = false, isMissing_ = false, isFresh_ = true;
  size_t pagesOfFrame_ = 0;  // that the first complete frame took
};

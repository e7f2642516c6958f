// The painter for a window or a picture file. It collects the shapes of a frame. Then its target shows the frame. When
// a picture or glyph is drawn for the first time, the painter makes its pixels in the size that the screen needs, and
// adds them to the target. Pictures that haven't been drawn for a long time are removed. A frame with the same content
// as the last frame allocates no memory.
#pragma once

#include <unordered_map>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/draw/painter_target.h"
#include "engine/draw/picture_pixels.h"

class ScreenPainter final : public Painter {
 public:
  explicit ScreenPainter(PaintTarget& target);

  void BeginFrame(Color background);
  // Returns false if pictures are missing in the frame, because their pixels aren't ready yet.
  bool IsFrameComplete() const;
  // Returns how much of the screen the missing pictures would cover, from 0 to 1.
  float GetMissingRatio() const { return missingPictureArea_ / std::max(1.f, screenSize_.x * screenSize_.y); }
  bool Show() { return paintTarget_.Show(frame_); }  // returns false if nothing has changed since the last frame
  // Waits until the pixels of all requested pictures are ready, but at most `maxSeconds`.
  void FetchRequestedPictures(double maxSeconds = 1e9);

  Vec2 ScreenSize() const override { return screenSize_; }
  void SetView(const Matrix& view) override;
  const Matrix& View() const override { return view_; }
  void Draw(const Picture& picture, const Matrix& transform, const PaintStyle& style) override;
  void DrawPicturePart(const Picture& picture, std::span<const Vec2> cornerRatios, const Matrix& transform,
                       const PaintStyle& style) override;
  void DrawStretched(const Picture& picture, const Rect& area, const Matrix& transform,
                     const PaintStyle& style) override;
  void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& transform, float width,
                const PaintStyle& paint) override;
  void FillPolygon(std::span<const Vec2> convex, const Matrix& transform, Color color) override;
  void DrawLine(std::span<const Vec2> points, float width, const Matrix& transform, Color color, bool closed) override;
  void PushClip(const Rect& area, const Matrix& transform) override;
  void PopClip() override;
  void BeginOpacityGroup(float alpha) override;
  void EndOpacityGroup() override;

 private:
  // The pixels of a picture in one size.
  struct Image {
    float scale = 0;                    // pixels per unit of art; 0: there is no picture
    PaintTarget::TextureRegion region;  // region.textureIndex is -1 until the pixels are ready
    float pixelsPerUnit = 0;            // `scale`, adjusted to the whole number of pixels in the width
    Vec2 size;
    bool isOpaque = false, isLarge = false;
    int64_t lastUsedFrame = 0;  // the last frame in which the picture was drawn
  };
  // The picture and colour with which a shape is filled.
  struct Brush {
    const Image& image;
    SDL_Color color;
    SDL_BlendMode blend;
  };
  struct Images {
    std::vector<Image> normal, whiteSilhouettes;
  };
  struct CachedGlyph {
    PaintTarget::TextureRegion region;  // region.textureIndex is -1 if the glyph is empty
    Vec2 size, penPosition;
    int64_t lastUsedFrame = 0;
  };
  struct PictureRequest {
    int pictureIndex;
    float scale;
    bool isWhiteSilhouette;
  };

  Image GetOrRequestImage(const Picture& picture, float scale, bool isWhiteSilhouette);
  const CachedGlyph& GetOrAddGlyph(char32_t codePoint, int fontPixels, int outlinePixels);
  void AddRequestedImage(const PictureRequest& request, const Pixels& pixels);
  void EvictUnusedPictures();
  void EvictPicturesNotDrawnSince(int64_t frame);

  Rect VisibleBounds(const Matrix& toScreen, const Rect& area) const;
  template <class AddFilledShape>
  void AddPictureAndFlashOverlay(const Picture& picture, const Matrix& toScreen, const Rect& area, float scale,
                                 const PaintStyle& style, AddFilledShape addFilledShape);
  void AddWholePicture(const Brush& brush, const Matrix& toScreen, const Rect& area);
  void AddPicturePart(const Brush& brush, const Matrix& toScreen, const Rect& targetArea, const Rect& sourceArea);
  void AddShape(std::span<const SDL_Vertex> corners);
  void DrawGlyph(const TextLayout::Glyph& glyph, const Matrix& toScreen, float shift, float scale, float outline,
                 SDL_Color color);
  void SetNextShapeStyle(int textureIndex, SDL_BlendMode blend = SDL_BLENDMODE_BLEND, bool isUnfiltered = false);
  Matrix ToScreen(const Matrix& transform) const { return screenView_ * transform; }

  PaintTarget& paintTarget_;
  PaintedFrame frame_;
  PaintedShape nextShape_;  // the shape that is added next
  PixelMaker pixelMaker_;
  std::vector<Images> images_;  // the index is PictureStore::Index(picture)
  std::unordered_map<uint64_t, CachedGlyph> glyphs_;
  std::vector<PictureRequest> pictureRequests_;  // all requests to pixelMaker_; the index is the request id

  Vec2 screenSize_;
  float layoutScale_ = 1;        // pixels per unit of layouts
  Matrix view_, screenView_;     // in screenView_, y grows downwards, as in pictures
  std::vector<Rect> clipAreas_;  // only the last clip area is active
  std::vector<size_t> openGroupIndices_;
  std::vector<SDL_Vertex> clippedCorners_[2];
  std::vector<Vec2> points_;
  bool arePicturesMissing_ = false;
  float missingPictureArea_ = 0;  // the area of the missing pictures
  int64_t frameNumber_ = 0;
  size_t evictionThreshold_ = 0;  // pictures are evicted if all pictures use more bytes than this
};

// Shows the frames of a painter. GpuTarget draws with the graphics card, MemoryTarget with the processor.
#pragma once

#include <SDL2/SDL_render.h>

#include <vector>

#include "engine/draw/picture_pixels.h"

// A convex shape, filled with a picture or with the colours of its corners.
struct PaintedShape {
  int picture = -1;  // -1: none
  SDL_BlendMode blend = SDL_BLENDMODE_BLEND;
  bool isUnfiltered = false;  // drawn pixel by pixel, without filtering
  int firstCorner = 0, cornerCount = 0;
  Rect box;  // contains all corners
};

// Shapes that become transparent together, like a single picture.
struct PaintedFade {
  int firstShape = 0, endShape = 0;  // indices of the shapes: firstShape <= index < endShape
  float alpha = 1;
  Rect box;  // contains all shapes of the fade
};

struct PaintedFrame {
  Color background;
  std::vector<PaintedShape> shapes;  // from back to front
  std::vector<SDL_Vertex> corners;
  std::vector<PaintedFade> fades;  // in the order in which they begin; fades may be nested
};

// Calls functions when fades begin and end, while a target draws the shapes of a frame.
class FadeTracker {
 public:
  explicit FadeTracker(const PaintedFrame& frame) : fades_(frame.fades) {}

  // Must be called with the index of each shape before the shape is drawn, and at the end with the number of shapes.
  // The second argument of `onBegin` and `onEnd` is the number of surrounding fades.
  template <class Begin, class End>
  void MoveTo(int shape, Begin onBegin, End onEnd) {
    for (; !openFades_.empty() && openFades_.back()->endShape <= shape; openFades_.pop_back())
      onEnd(*openFades_.back(), openFades_.size() - 1);
    for (; nextFade_ < fades_.size() && fades_[nextFade_].firstShape <= shape; ++nextFade_) {
      if (fades_[nextFade_].endShape <= shape) continue;
      onBegin(fades_[nextFade_], openFades_.size());
      openFades_.push_back(&fades_[nextFade_]);
    }
  }
  bool IsOpen() const { return !openFades_.empty(); }

 private:
  const std::vector<PaintedFade>& fades_;
  std::vector<const PaintedFade*> openFades_;
  size_t nextFade_ = 0;
};

class PaintTarget {
 public:
  struct TextureRegion {
    int picture = -1;
    // `corner` is the region's upper left, in pixels. `texelSize` is the size of a pixel in texture coordinates.
    Vec2 corner, texelSize;
  };

  virtual ~PaintTarget() = default;
  virtual Vec2 Size() const = 0;           // in pixels
  virtual int MaxPictureSide() const = 0;  // the maximum width and height of a picture, in pixels

  virtual TextureRegion AddPicture(const Pixels& pixels) = 0;
  virtual size_t MemoryLimit() const = 0;  // in bytes, for all pictures; a single frame may need more
  virtual size_t Bytes() const = 0;        // the memory that all pictures use now
  // Returns false if this target can't remove single pictures.
  virtual bool TryRemovePicture(int pictureIndex) = 0;
  virtual void RemoveAllPictures() = 0;

  // Draws what has changed since the last frame. Returns false if nothing has changed.
  virtual bool Show(const PaintedFrame& frame) = 0;
  // Makes the next call of Show draw the whole frame. Must be called when the content of the screen is lost.
  virtual void RedrawAll() = 0;
};

// Returns a hash of everything that decides how a shape is drawn.
uint64_t HashOf(const PaintedShape& shape, const PaintedFrame& frame);

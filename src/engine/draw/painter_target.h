// Shows the frames of a painter: with the graphics card (painter_card.h), or with the processor, in memory
// (painter_memory.h). Both give the same picture.
#pragma once

#include <SDL2/SDL_render.h>

#include <vector>

#include "engine/draw/picture_pixels.h"

// A convex shape, filled with a part of a picture, or only with the colours of its corners. If it has a picture, all
// corners have the same colour.
struct PaintedShape {
  int picture = -1;  // -1: none
  SDL_BlendMode blend = SDL_BLENDMODE_BLEND;
  bool isSharp = false;  // drawn pixel by pixel, without filtering
  int first = 0, count = 0;
  Rect box;  // bounds of its corners
};

// Shapes that become transparent as one picture. They are drawn opaque, and then the pixels from before are mixed over
// them.
struct PaintedFade {
  int first = 0, last = 0;  // indices of its shapes: first <= index < last
  float alpha = 1;
  Rect box;  // bounds of them all
};

struct PaintedFrame {
  Color background;
  std::vector<PaintedShape> shapes;  // from back to front
  std::vector<SDL_Vertex> corners;
  std::vector<PaintedFade> fades;  // in the order in which they begin; they may be nested
};

// Calls back when fades begin and end, while a frame's shapes are drawn in order.
class FadeWalk {
 public:
  explicit FadeWalk(const PaintedFrame& frame) : fades_(frame.fades) {}

  // Call it before each shape. The innermost fade ends first and begins last.
  template <class Begin, class End>
  void Reach(int shape, Begin begin, End end) {
    for (; !open_.empty() && open_.back()->last <= shape; open_.pop_back()) end(*open_.back(), open_.size() - 1);
    for (; next_ < fades_.size() && fades_[next_].first <= shape; ++next_) {
      if (fades_[next_].last <= shape) continue;
      begin(fades_[next_], open_.size());
      open_.push_back(&fades_[next_]);
    }
  }
  bool IsOpen() const { return !open_.empty(); }

 private:
  const std::vector<PaintedFade>& fades_;
  std::vector<const PaintedFade*> open_;
  size_t next_ = 0;
};

class PaintTarget {
 public:
  struct TextureRegion {
    int picture = -1;
    Vec2 corner, texel;  // the upper left in pixels, and the size of a pixel in texture coordinates
  };

  virtual ~PaintTarget() = default;
  virtual Vec2 Size() const = 0;        // in pixels
  virtual int LargestSide() const = 0;  // of a picture

  virtual TextureRegion Add(const Pixels& pixels) = 0;
  virtual size_t MemoryLimit() const = 0;  // limit for the bytes of pictures; one frame may need more
  virtual size_t Bytes() const = 0;        // bytes that pictures take now
  virtual bool Remove(int picture) = 0;    // false if only Clear can remove pictures
  virtual void Clear() = 0;

  // Draws what has changed since the last frame. False if nothing has.
  virtual bool Show(const PaintedFrame& frame) = 0;
  virtual void Renew() = 0;  // the screen's content is lost: the next frame is drawn completely
};

// A hash of how a shape looks. Equal shapes have equal hashes.
uint64_t HashOf(const PaintedShape& shape, const PaintedFrame& frame);

// Where a painter's frames end up: on a graphics card (painter_card.h), or in plain memory, filled by the processor
// (painter_memory.h). Both show the same.
#pragma once

#include <SDL2/SDL_render.h>

#include <vector>

#include "engine/draw/picture_pixels.h"

// Convex, and filled with a part of a picture, or with the colour of its corners alone. Within a picture all corners
// have the same colour.
struct PaintedShape {
  int picture = -1;  // -1: none
  SDL_BlendMode blend = SDL_BLENDMODE_BLEND;
  bool isSharp = false;  // stands pixel on pixel
  int first = 0, count = 0;
  Rect box;  // around its corners
};

// Shapes that fade as one picture: what lay there before them comes back over them, as far as they aren't seen.
struct PaintedFade {
  int first = 0, last = 0;  // from one to before another
  float alpha = 1;
  Rect box;  // around them
};

struct PaintedFrame {
  Color background;
  std::vector<PaintedShape> shapes;  // the last one in front
  std::vector<SDL_Vertex> corners;
  std::vector<PaintedFade> fades;  // in the order in which they begin; one may lie in another
};

// Finds, shape by shape, which fades begin and end.
class FadeWalk {
 public:
  explicit FadeWalk(const PaintedFrame& frame) : fades_(frame.fades) {}

  // Before a shape is drawn. The innermost ends first, and begins last.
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
  struct Place {
    int picture = -1;
    Vec2 corner, texel;  // the upper left in pixels, and what a pixel is in the corners of shapes
  };

  virtual ~PaintTarget() = default;
  virtual Vec2 Size() const = 0;        // in pixels
  virtual int LargestSide() const = 0;  // of a picture

  virtual Place Add(const Pixels& pixels) = 0;
  virtual size_t Room() const = 0;       // bytes that pictures may take, unless one frame alone needs more
  virtual size_t Bytes() const = 0;      // taken by pictures
  virtual bool Remove(int picture) = 0;  // false where only all can go at once
  virtual void Clear() = 0;

  // Draws no more than what has changed since the last one; false if that is nothing.
  virtual bool Show(const PaintedFrame& frame) = 0;
  virtual void Renew() = 0;  // the screen has lost what was shown: the next frame is drawn as a whole
};

// A number for what a shape looks like: equal shapes have equal ones.
uint64_t LooksOf(const PaintedShape& shape, const PaintedFrame& frame);

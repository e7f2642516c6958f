// Shows the frames of a painter. GpuTarget draws with the graphics card, MemoryTarget with the processor.
#pragma once

#include <SDL2/SDL_render.h>

#include <vector>

#include "engine/draw/picture_pixels.h"

// A convex shape, filled with a picture or with the colours of its corners.
struct PaintedShape {
  int textureIndex = -1;  // -1: none
  SDL_BlendMode blend = SDL_BLENDMODE_BLEND;
  bool isUnfiltered = false;  // drawn pixel by pixel, without filtering
  int firstCorner = 0, cornerCount = 0;
  Rect box;  // contains all corners
};

// Shapes that become transparent together, like a single picture.
struct OpacityGroup {
  int firstShape = 0, endShape = 0;  // indices of the shapes: firstShape <= index < endShape
  float alpha = 1;
  Rect box;  // contains all shapes of the group
};

struct PaintedFrame {
  Color background;
  std::vector<PaintedShape> shapes;  // from back to front
  std::vector<SDL_Vertex> corners;
  std::vector<OpacityGroup> opacityGroups;  // in the order in which they begin; groups may be nested
};

// Calls functions when opacity groups begin and end, while a target draws the shapes of a frame.
class OpacityGroupTracker {
 public:
  explicit OpacityGroupTracker(const PaintedFrame& frame) : groups_(frame.opacityGroups) {}

  // Calls `onEnd` for each group that ends before `shape`, and `onBegin` for each group that begins at `shape`. Both
  // also get the number of groups around this group. Must be called before each shape is drawn, and at the end with the
  // number of shapes.
  template <class Begin, class End>
  void MoveTo(int shape, Begin onBegin, End onEnd) {
    for (; !openGroups_.empty() && openGroups_.back()->endShape <= shape; openGroups_.pop_back())
      onEnd(*openGroups_.back(), openGroups_.size() - 1);
    for (; nextGroup_ < groups_.size() && groups_[nextGroup_].firstShape <= shape; ++nextGroup_) {
      if (groups_[nextGroup_].endShape <= shape) continue;
      onBegin(groups_[nextGroup_], openGroups_.size());
      openGroups_.push_back(&groups_[nextGroup_]);
    }
  }
  bool IsOpen() const { return !openGroups_.empty(); }

 private:
  const std::vector<OpacityGroup>& groups_;
  std::vector<const OpacityGroup*> openGroups_;
  size_t nextGroup_ = 0;
};

class PaintTarget {
 public:
  struct TextureRegion {
    int textureIndex = -1;
    // `corner` is the region's upper left, in pixels. `texelSize` is the size of a pixel in texture coordinates.
    Vec2 corner, texelSize;
  };

  virtual ~PaintTarget() = default;
  virtual Vec2 Size() const = 0;           // in pixels
  virtual int MaxPictureSide() const = 0;  // the maximum width and height of a picture, in pixels

  virtual TextureRegion AddPicture(const Pixels& pixels) = 0;
  virtual size_t MemoryLimit() const = 0;      // in bytes, for all pictures; a single frame may need more
  virtual size_t GetPictureBytes() const = 0;  // the memory that all pictures use now
  // Returns false if this target can't remove single pictures.
  virtual bool TryRemovePicture(int textureIndex) = 0;
  virtual void RemoveAllPictures() = 0;

  // Draws what has changed since the last frame. Returns false if nothing has changed.
  virtual bool Show(const PaintedFrame& frame) = 0;
  // Makes the next call of Show draw the whole frame. Must be called when the content of the screen is lost.
  virtual void RedrawAll() = 0;
};

// Returns a hash of everything that decides how a shape is drawn.
uint64_t HashOf(const PaintedShape& shape, const PaintedFrame& frame);

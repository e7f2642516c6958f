// Everything that is drawn comes from vector art, which is found by name. A picture is turned into pixels when it is
// first drawn, at the size that the screen needs. FindArt and ArtNames are defined in art.cpp.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// The vector source of a picture. One unit of art is one unit of a layout.
struct ArtSource {
  std::string svg;  // with a viewBox of `size`
  Vec2 size;
  Vec2 pivot{0.5f, 0.5f};  // the point that is drawn at the object's position
  Rect border;             // of a nine-slice: its border at the left, bottom, right and top (as min and max)
};

// Finds art by name. "folder/name" is a recipe in any file of that folder below assets/art. "folder/name#Layer" is one
// layer of a figure. "emoji/🍔" is a glyph of the emoji font with an ink outline.
std::optional<ArtSource> FindArt(std::string_view name);
std::vector<std::string> ArtNames();

class Picture {
 public:
  // Never freed. A missing picture is reported once and looks like a small question mark. Loading only reads the size;
  // pixels are made when it is first drawn.
  static const Picture& Load(std::string_view name);

  const std::string& Name() const { return name_; }
  Vec2 Size() const { return size_; }
  Vec2 Pivot() const { return pivot_; }
  const Rect& Border() const { return border_; }

 private:
  friend class PictureStore;
  std::string name_;
  Vec2 size_, pivot_;
  Rect border_;
  int index_ = -1;
};

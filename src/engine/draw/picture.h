// Everything that is drawn comes from vector art, which is found by name. A picture is turned into pixels when it is
// first drawn, at the size that the screen needs. FindArt and GetArtNames are defined in art.cpp.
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
  Rect border;             // the border of a nine-slice at the left, bottom, right and top; empty for other pictures
};

// Finds art by name. "folder/name" is a recipe in any file of that folder below assets/art. "folder/name#Layer" is one
// layer of a figure. "emoji/🍔" is a glyph of the emoji font with an ink outline.
std::optional<ArtSource> FindArt(std::string_view name);
std::vector<std::string> GetArtNames();

class Picture {
 public:
  // Loads a picture by its name. This only reads the size; the pixels are made when the picture is first drawn.
  // Pictures are never freed. If there is no such picture, reports it once and returns a small question mark.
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

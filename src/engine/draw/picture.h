// Pictures: everything drawn comes from vector art by name. A picture is rasterised once, at the size the screen needs,
// and kept with others on large textures.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// The vector source of a picture, in units: one unit of art is one unit of a layout.
struct ArtSource {
  std::string svg;  // with a viewBox of `size`
  Vec2 size;
  Vec2 pivot{0.5f, 0.5f};  // the point that stands at the object's place, from the lower left, 0..1
  Rect border;             // of a nine-slice: what is kept at the left, bottom, right and top (as min and max)
};

// Where art comes from. A name is "folder/name", the folder below assets/art and a recipe in any of its files,
// "folder/name#Layer" for one layer of a figure, or "emoji/🍔" for a glyph of the emoji font with the ink outline around
// it.
std::optional<ArtSource> FindArt(std::string_view name);
std::vector<std::string> ArtNames();

class Picture {
 public:
  // Lives as long as the program. A missing one is reported once and looks like a small question mark.
  // Costs nothing but its size until it is first drawn.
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

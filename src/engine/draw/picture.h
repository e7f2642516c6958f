// The game's pictures, as vector art. Their pixels are made when a picture is drawn for the first time.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// A picture as vector art. Its units are the same as those of layouts.
struct ArtSource {
  std::string svg;  // with a viewBox of `size`
  Vec2 size;
  Vec2 pivot{0.5f, 0.5f};  // the point that is drawn at the object's position
  Rect border;             // the border of a nine-slice at the left, bottom, right and top; empty for other pictures
};

// Finds vector art by its name. "folder/name" is a recipe in the folder assets/art/folder. "folder/name#Layer" is one
// layer of a figure.
std::optional<ArtSource> FindArt(std::string_view name);
std::vector<std::string> GetArtNames();  // the names of all recipes (defined in art.cpp)

class Picture {
 public:
  // Loads a picture by its name, such as "icon/gold". Returns a question mark if the picture is missing.
  // Pictures are never freed.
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

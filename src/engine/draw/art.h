// Vector art is data: recipes below assets/art combine shapes and parts, and name their colours (see README.md there).
// This code turns a recipe into pictures. FindArt (picture.h) returns the SVG text for a name: "folder/name" is a whole
// picture, and "folder/name#Layer" is one layer of a figure.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// The layers of a figure, in drawing order. Clips move the layers by name.
struct ArtFigure {
  struct Layer {
    std::string name;
    int parent = -1;      // index of the layer that this layer moves with; -1: the whole figure
    Vec2 pivot;           // the centre of rotation and scale, relative to the figure's feet, in units of art, y upwards
    bool hidden = false;  // hidden until a clip shows the layer
    std::string picture;  // "" if the layer is empty; equal layers of two figures have the same picture
  };
  std::vector<Layer> layers;
};

// Returns nothing if there is no such recipe. A recipe without layers gives a figure with a single layer.
std::optional<ArtFigure> FindFigure(std::string_view name);

// Returns the name of the clip set for a figure: the figure's own name, or the name of the nearest recipe that the
// figure uses. For example, a rabbit that uses "monster-leap" gets "figure/monster-leap". "" if there is none.
const std::string& FindFigureClips(std::string_view name);

// Adds recipes while this object exists. `text` has the format of a file in that folder. For tests.
class TemporaryArt {
 public:
  TemporaryArt(std::string text, const std::string& folder);
  ~TemporaryArt();
  TemporaryArt(const TemporaryArt&) = delete;
};

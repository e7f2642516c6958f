// Vector art is data: recipes below assets/art combine shapes and parts, and name their colours (see README.md there).
// This code turns a recipe into pictures. FindArt (picture.h) returns the SVG text for a name: "folder/name" is a whole
// picture, and "folder/name#Layer" is one layer of a figure.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// The layers of a figure, in the order of drawing. Clips move them by name.
struct ArtFigure {
  struct Layer {
    std::string name;
    int parent = -1;      // the layer that it moves with; -1: the whole figure
    Vec2 pivot;           // the centre of rotation and scale, relative to the figure's feet, in units of art, y upwards
    bool hidden = false;  // until a clip shows it
    std::string picture;  // "" if there is nothing to draw; equal layers of two figures have the same picture
  };
  std::vector<Layer> layers;
};

// For a recipe without layers, the figure has a single one.
std::optional<ArtFigure> FindFigure(std::string_view name);

// The set of clips for a figure: the one with its own name, or with the name of the nearest recipe that it uses. For
// example, a rabbit that uses "monster-leap" gets "figure/monster-leap". "" if there is none.
const std::string& FindFigureClips(std::string_view name);

// Adds recipes for as long as it exists, in the same form as a file of that folder. For tests.
class TemporaryArt {
 public:
  TemporaryArt(std::string text, const std::string& folder);
  ~TemporaryArt();
  TemporaryArt(const TemporaryArt&) = delete;
};

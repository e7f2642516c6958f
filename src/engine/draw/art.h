// Vector art is data: recipes below assets/art put shapes and parts together and name their colours (README.md there
// describes them). This is where a recipe becomes pictures: FindArt (picture.h) answers any name with its SVG text,
// "folder/name" being one whole picture and "folder/name#Layer" one layer of a figure.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// What a figure is made of, in the order of drawing. Clips move the layers by name.
struct ArtFigure {
  struct Layer {
    std::string name;
    int parent = -1;      // moves with this layer; -1: with the figure
    Vec2 pivot;           // where it turns and grows, from the figure's feet, in units of art, y upwards
    bool hidden = false;  // until a clip shows it
    std::string picture;  // "" if there is nothing to draw; equal layers of two figures have the same picture
  };
  std::vector<Layer> layers;
};

// Of a recipe without layers: a single one.
std::optional<ArtFigure> FindFigure(std::string_view name);

// The set of clips that a figure moves by: the one named like itself, or like the nearest recipe that it uses. A rabbit
// that uses "monster-leap" has "figure/monster-leap". "" if there is none.
const std::string& FindFigureClips(std::string_view name);

// More recipes, in the same form as a file of that folder: for tests and tools.
void AddArt(std::string text, std::string folder);

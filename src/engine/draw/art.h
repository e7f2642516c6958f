// Turns recipes into pictures. A recipe is an entry in a file below assets/art (see assets/art/README.md).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

// The layers of a figure, in drawing order. Animation clips refer to the layers by name.
struct ArtFigure {
  struct Layer {
    std::string name;
    int parent = -1;      // index of the layer that this layer moves with; -1: moves only with the whole figure
    Vec2 pivot;           // the centre of rotation and scale, relative to the figure's feet, in units of art, y upwards
    bool hidden = false;  // hidden until a clip shows the layer
    std::string picture;  // "" if the layer is empty; equal layers of two figures have the same picture
  };
  std::vector<Layer> layers;
};

// Returns nothing if there is no recipe with this name.
std::optional<ArtFigure> ComposeFigure(std::string_view name);

// Returns the name of the figure's clip set. A figure without its own clip set uses the clip set of the recipe in its
// key `use`. Returns "" if that recipe has none either.
const std::string& FindClipSetName(std::string_view figureName);

// Adds recipes for a test, and removes them in the destructor. `text` has the format of a file in assets/art/<folder>.
class TemporaryArt {
 public:
  TemporaryArt(std::string text, const std::string& folder);
  ~TemporaryArt();
  TemporaryArt(const TemporaryArt&) = delete;
};

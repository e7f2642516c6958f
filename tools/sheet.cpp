// Draws pictures side by side into a PNG, without a display; with a clip, figures in its poses, one row each.
//
//   sheet OUT.png [--scale 1] [--width 1200] [--back #8fbf6a] [--clip figure/monster#Move [--poses 8]] NAME...
//
// A name that ends in * means all that begin so.
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "engine/draw/art.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/window.h"
#include "engine/world/world.h"

namespace {
struct Options {
  std::string out, clip;
  float scale = 1, width = 1200;
  int poses = 8;
  Color back{0x8f, 0xbf, 0x6a, 255};
  std::vector<std::string> names;
};

bool ReadOptions(int count, char** arguments, Options& options) {
  for (int i = 1; i < count; ++i) {
    const std::string word = arguments[i];
    if (word.starts_with("--")) {
      if (++i == count) return false;
      const std::string value = arguments[i];
      if (word == "--scale")
        options.scale = float(std::atof(value.c_str()));
      else if (word == "--width")
        options.width = float(std::atof(value.c_str()));
      else if (word == "--poses")
        options.poses = std::max(1, std::atoi(value.c_str()));
      else if (word == "--clip")
        options.clip = value;
      else if (word != "--back" || !Color::Parse(value, options.back))
        return false;
    } else if (options.out.empty()) {
      options.out = word;
    } else if (word.ends_with('*')) {
      for (const std::string& name : ArtNames())
        if (name.starts_with(word.substr(0, word.size() - 1))) options.names.push_back(name);
    } else {
      options.names.push_back(word);
    }
  }
  return !options.names.empty() && options.scale > 0;
}

// What is drawn where, in units of art from the upper left.
struct Place {
  const Picture* picture;
  Vec2 corner;
  float time = 0;
};

std::vector<Place> Arrange(const Options& options, const Clip* clip, Vec2& size) {
  std::vector<Place> places;
  const float gap = 4;
  Vec2 at{gap, gap};
  float row = 0;
  const auto endRow = [&] { at = {gap, at.y + row + gap}, row = 0; };
  for (const std::string& name : options.names) {
    const Picture& picture = Picture::Load(name);
    if (clip) endRow();
    for (int pose = 0; pose < (clip ? options.poses : 1); ++pose) {
      if (!clip && at.x > gap && (at.x + picture.Size().x) * options.scale > options.width) endRow();
      places.push_back({&picture, at, clip ? clip->length * float(pose) / float(options.poses) : 0});
      at.x += picture.Size().x + gap;
      row = std::max(row, picture.Size().y);
      size.x = std::max(size.x, at.x);
    }
  }
  size.y = at.y + row + gap;
  return places;
}
}  // namespace

int main(int count, char** arguments) {
  Options options;
  if (!ReadOptions(count, arguments, options)) {
    std::puts("sheet OUT.png [--scale 1] [--width 1200] [--back #8fbf6a] [--clip CLIP [--poses 8]] NAME...");
    return 2;
  }
  const Clip* clip = options.clip.empty() ? nullptr : &Clip::Load(options.clip);
  Vec2 size;
  const std::vector<Place> places = Arrange(options, clip, size);
  size = {std::ceil(size.x * options.scale), std::ceil(size.y * options.scale)};

  World world;
  std::vector<Figure*> figures;
  for (const Place& place : places) {
    if (!clip) break;
    const Vec2 feet =
        place.corner + place.picture->Size().Times({place.picture->Pivot().x, 1 - place.picture->Pivot().y});
    Object& object = world.Root().AddChild(place.picture->Name());
    object.SetPosition(Vec2{feet.x, -feet.y} / 100);
    figures.push_back(&object.Add<Figure>([&](Figure& figure) { figure.figure = place.picture->Name(); }));
    ClipPlayer& player = object.Add<ClipPlayer>();
    player.Play(*clip);
    player.Sample(place.time);
  }
  MemoryScreen screen(size);
  const Pixels pixels = screen.Draw(
      [&](Painter& painter) {
        const float scale = options.scale * (clip ? 100 : 1);
        painter.SetView({scale, 0, 0, scale, {0, size.y}});
        for (const Figure* figure : figures) figure->Draw(painter);
        for (const Place& place : places) {
          if (clip) break;
          const Vec2 pivot = place.picture->Size().Times({place.picture->Pivot().x, 1 - place.picture->Pivot().y});
          painter.Draw(*place.picture, Matrix::Place({place.corner.x + pivot.x, -place.corner.y - pivot.y}, 0, {1, 1}));
        }
      },
      options.back);
  const std::string error = SavePicture(pixels, options.out);
  if (!error.empty()) std::puts(error.c_str());
  return !error.empty();
}

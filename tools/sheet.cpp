// Draws pictures side by side into a PNG, without a display. Run it without a name to learn its options.
#include <fmt/format.h>

#include <cmath>

#include "engine/base/spelling.h"
#include "engine/draw/art.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/window.h"
#include "engine/world/world.h"
#include "tools/shared/arguments.h"
#include "tools/shared/faults.h"

namespace {
constexpr const char* help = R"(sheet OUT.png [options] NAME ...    draws pictures side by side
A NAME is that of a picture (icon/Gold, figure/Knight); one that ends in * means all that begin so: 'ui/button*'.
  --clip NAME      draws figures in the poses of a clip, one row each (figure/monster#Move)
  --poses 8        so many of them
  --scale 1        how large; at 1 as in a layout of 1080 x 1920
  --width 1200     of a row, in pixels
  --back #8fbf6a   the ground behind
)";

struct Options {
  std::string out, clip;
  float scale = 1, width = 1200;
  int poses = 8;
  Color back{0x8f, 0xbf, 0x6a, 255};
  std::vector<std::string> names;
};

Options ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--help") fmt::print("{}", help), std::exit(0);
    if (word.starts_with("--")) {
      if (++i == count) Fail(fmt::format("{} needs a value", word));
      const std::string_view value = arguments[i];
      if (word == "--scale")
        options.scale = float(TakeNumber(word, value, 0.01, 100));
      else if (word == "--width")
        options.width = float(TakeNumber(word, value, 1, 10000));
      else if (word == "--poses")
        options.poses = int(TakeNumber(word, value, 1, 1000));
      else if (word == "--clip")
        options.clip = value;
      else if (word != "--back")
        Fail(fmt::format("there is no option {}\n{}", word, help));
      else if (!Color::Parse(value, options.back))
        Fail(fmt::format("{} is no colour", value));
    } else if (options.out.empty()) {
      options.out = word;
    } else if (word.ends_with('*')) {
      const size_t before = options.names.size();
      for (const std::string& name : ArtNames())
        if (name.starts_with(word.substr(0, word.size() - 1))) options.names.push_back(name);
      if (options.names.size() == before) Fail(fmt::format("no picture's name begins so: {}", word));
    } else {
      const std::vector<std::string> known = ArtNames();
      if (!word.starts_with("emoji/") && !FindArt(word))
        Fail(fmt::format("there is no picture \"{}\"{}", word, DidYouMean(word, {known.begin(), known.end()})));
      options.names.emplace_back(word);
    }
  }
  if (options.names.empty()) Fail(fmt::format("what should it draw?\n{}", help));
  if (!options.out.ends_with(".png"))
    Fail(fmt::format("first comes the file to write, as OUT.png, not {}", options.out));
  return options;
}

// What is drawn where, in units of art from the upper left.
struct Placed {
  const Picture* picture;
  Vec2 corner;
  float time = 0;
};

std::vector<Placed> Arrange(const Options& options, const Clip* clip, Vec2& size) {
  std::vector<Placed> places;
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
  const ErrorCollector faults(LogLevel::Error);
  const Options options = ReadOptions(count, arguments);
  const Clip* clip = options.clip.empty() ? nullptr : &Clip::Load(options.clip);
  Vec2 size;
  const std::vector<Placed> places = Arrange(options, clip, size);
  size = {std::ceil(size.x * options.scale), std::ceil(size.y * options.scale)};
  faults.ExitIfAny();
  CheckPictureSize(double(size.x), double(size.y));

  World world;
  std::vector<Figure*> figures;
  for (const Placed& place : places) {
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
        for (const Placed& place : places) {
          if (clip) break;
          const Vec2 pivot = place.picture->Size().Times({place.picture->Pivot().x, 1 - place.picture->Pivot().y});
          painter.Draw(*place.picture,
                       Matrix::Compose({place.corner.x + pivot.x, -place.corner.y - pivot.y}, 0, {1, 1}));
        }
      },
      options.back);
  faults.ExitIfAny();
  if (const std::string error = SavePicture(pixels, options.out); !error.empty())
    Fail(fmt::format("{} can't be written: {}", options.out, error));
}

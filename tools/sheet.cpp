// Draws pictures side by side into a PNG file, without a display. Run this tool without arguments to see its options.
#include <fmt/format.h>

#include <cmath>

#include "engine/base/spelling.h"
#include "engine/draw/art.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/window.h"
#include "engine/world/world.h"
#include "tools/shared/arguments.h"
#include "tools/shared/error_collector.h"

namespace {
constexpr const char* help = R"(sheet OUT.png [options] NAME ...    draws pictures side by side
A NAME is the name of a picture (icon/Gold, figure/Knight). A NAME that ends in * means all pictures whose names begin
with it: 'ui/button*'.
  --clip NAME      draws figures in the poses of a clip, one row for each figure (figure/monster#Move)
  --poses 8        number of poses
  --scale 1        size of the pictures; 1: as in a layout of 1080 x 1920
  --width 1200     maximum width of a row in pixels
  --back #8fbf6a   colour of the background
)";

struct Options {
  std::string out, clip;
  float scale = 1, width = 1200;
  int poses = 8;
  Color background{0x8f, 0xbf, 0x6a, 255};
  std::vector<std::string> names;
};

// The first word without leading dashes is the file to write, and each later one names a picture.
// Options may stand anywhere between them; one that is given twice keeps its last value.
Options ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--help") fmt::print("{}", help), std::exit(0);
    if (word.starts_with("--")) {
      // Takes the next word as the value even if it begins with dashes.
      if (++i == count) Fail(fmt::format("{} needs a value", word));
      const std::string_view value = arguments[i];
      if (word == "--scale")
        options.scale = float(ReadNumber(word, value, 0.01, 100));
      else if (word == "--width")
        options.width = float(ReadNumber(word, value, 1, 10000));
      else if (word == "--poses")
        options.poses = int(ReadNumber(word, value, 1, 1000));
      else if (word == "--clip")
        options.clip = value;
      else if (word != "--back")
        Fail(fmt::format("there is no option {}\n{}", word, help));
      else if (!Color::Parse(value, options.background))
        Fail(fmt::format("{} is no colour", value));
    } else if (options.out.empty()) {
      options.out = word;
    } else if (word.ends_with('*')) {
      // The old count shows whether the pattern added anything. A lone * has an empty beginning,
      // so it takes every picture.
      const size_t previousCount = options.names.size();
      for (const std::string& name : GetArtNames())
        if (name.starts_with(word.substr(0, word.size() - 1))) options.names.push_back(name);
      if (options.names.size() == previousCount) Fail(fmt::format("no name of a picture begins like this: {}", word));
    } else {
      // Both iterators below must belong to the same container, hence one local list instead of
      // two calls.
      const std::vector<std::string> artNames = GetArtNames();
      if (!FindArt(word))
        Fail(fmt::format("there is no picture \"{}\"{}", word,
                         GetSuggestionText(word, {artNames.begin(), artNames.end()})));
      options.names.emplace_back(word);
    }
  }
  // A call without arguments ends here, which is how it prints the help.
  if (options.names.empty()) Fail(fmt::format("a name is missing\n{}", help));
  // Catches a forgotten output file: in 'sheet icon/Gold icon/Gem', icon/Gold was taken as the
  // file to write.
  if (!options.out.ends_with(".png"))
    Fail(fmt::format("the first argument must be the file to write, such as OUT.png, not {}", options.out));
  return options;
}

// A picture and its upper left corner, in units of art from the upper left of the sheet.
struct PlacedPicture {
  const Picture* picture;
  Vec2 corner;
  float time = 0;
};

// Fills rows from left to right and sets `size` to the extent of the sheet, still in units of art.
// Only the test for the width of a row uses the scale. With a clip, each name starts its own row,
// and that row isn't broken, however long it gets.
std::vector<PlacedPicture> Arrange(const Options& options, const Clip* clip, Vec2& size) {
  std::vector<PlacedPicture> placedPictures;
  const float gap = 4;
  Vec2 corner{gap, gap};
  float rowHeight = 0;
  // The corner moves before the height is reset, because it needs the height of the row that ends.
  const auto endRow = [&] { corner = {gap, corner.y + rowHeight + gap}, rowHeight = 0; };
  for (const std::string& name : options.names) {
    const Picture& picture = Picture::Load(name);
    if (clip) endRow();
    for (int pose = 0; pose < (clip ? options.poses : 1); ++pose) {
      // The first picture of a row stays there even if it's wider than the limit, as a break would
      // only add empty space. At scale 1 and width 1200, a picture of width 100 at x = 1104 would
      // reach 1204, so it starts a new row.
      if (!clip && corner.x > gap && (corner.x + picture.Size().x) * options.scale > options.width) endRow();
      // Spreads the poses evenly and leaves out the end of the clip: 8 poses of a clip of 0.8
      // seconds are taken at 0, 0.1 and so on up to 0.7. In a loop, the end would show the first
      // pose again.
      placedPictures.push_back({&picture, corner, clip ? clip->length * float(pose) / float(options.poses) : 0});
      corner.x += picture.Size().x + gap;
      rowHeight = std::max(rowHeight, picture.Size().y);
      size.x = std::max(size.x, corner.x);
    }
  }
  size.y = corner.y + rowHeight + gap;
  return placedPictures;
}
}  // namespace

int main(int count, char** arguments) {
  const ErrorCollector errors(LogLevel::Error);
  const Options options = ReadOptions(count, arguments);
  const Clip* clip = options.clip.empty() ? nullptr : &Clip::Load(options.clip);
  Vec2 size;
  const std::vector<PlacedPicture> placedPictures = Arrange(options, clip, size);
  // From here on, `size` is in whole pixels, rounded up so that the last column and row aren't cut
  // off.
  size = {std::ceil(size.x * options.scale), std::ceil(size.y * options.scale)};
  errors.ExitIfAny();
  CheckPictureSize(double(size.x), double(size.y));

  World world;
  std::vector<Figure*> figures;
  for (const PlacedPicture& placed : placedPictures) {
    if (!clip) break;
    // The corner counts downwards from the top, but the pivot upwards from the bottom of the
    // picture, hence 1 - y. A picture of 100 x 200 with the pivot (0.5, 0) at the corner (4, 4)
    // has its feet at (54, 204), which becomes (0.54, -2.04) in the world.
    const Vec2 feet =
        placed.corner + placed.picture->Size().Times({placed.picture->Pivot().x, 1 - placed.picture->Pivot().y});
    Object& object = world.Root().AddChild(placed.picture->Name());
    object.SetPosition(Vec2{feet.x, -feet.y} / 100);
    figures.push_back(&object.Add<Figure>([&](Figure& figure) { figure.art = placed.picture->Name(); }));
    ClipPlayer& player = object.Add<ClipPlayer>();
    player.Play(*clip);
    player.JumpTo(placed.time);
  }
  MemoryScreen screen(size);
  const Pixels pixels = screen.ShowAndReadPixels(
      [&](Painter& painter) {
        // Figures stand in a world where 100 units of art are 1 unit, so the factor 100 undoes the
        // division above. The view puts the origin at the upper edge with y pointing up, which is
        // why everything is placed at negative y.
        const float scale = options.scale * (clip ? 100 : 1);
        painter.SetView({scale, 0, 0, scale, {0, size.y}});
        for (const Figure* figure : figures) figure->Draw(painter);
        for (const PlacedPicture& placed : placedPictures) {
          if (clip) break;
          const Vec2 pivot = placed.picture->Size().Times({placed.picture->Pivot().x, 1 - placed.picture->Pivot().y});
          painter.Draw(*placed.picture,
                       Matrix::Compose({placed.corner.x + pivot.x, -placed.corner.y - pivot.y}, 0, {1, 1}));
        }
      },
      options.background);
  errors.ExitIfAny();
  if (const std::string error = SavePictureOrGetError(pixels, options.out); !error.empty())
    Fail(fmt::format("{} can't be written: {}", options.out, error));
}

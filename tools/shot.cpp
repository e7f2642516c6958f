// Draws a scene into a PNG file, without a display. Run this tool without arguments to see its options.
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <csignal>
#include <filesystem>
#include <sstream>

#include "engine/base/data.h"
#include "engine/draw/art.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/particles.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/view/window.h"
#include "foundation/runtime/localize_manager.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "tables/table_data_manager.h"
#include "tools/shared/arguments.h"
#include "tools/shared/error_collector.h"
#include "tools/shot/scene_recorder.h"
#include "ui/frame/popup.h"
#include "ui/screens/home/menu.h"

namespace {
constexpr const char* help = R"(shot NAME [options]    draws NAME into a PNG file
NAME is a sample (Widgets), a template or particle effect below assets/ (ui/button-go, particles/hit), a figure or other
art (figure/Knight, battle/coin). `shot --list [WORD]` lists all names that contain WORD.
  -o FILE          the file to write; default: shot.png
  --size 540x960   size of the screen in pixels
  --after 2.5      seconds of play before the picture is taken; default: until a page or popup has completely appeared
  --at 0.1,0.5,1   takes several pictures at these times and puts them side by side
  --tap POSITION@2 taps after 2 seconds (default: 0.2); can be given several times. Many buttons, such as those
                   with a price, ignore taps in their first 0.3 seconds, some in their first second
  --drag FROM:TO@2 drags from one position to another within 0.4 seconds, and lifts the finger 0.1 seconds later
                   A position is the name of a widget, or a pixel of the picture such as 270,600. All times are in
                   seconds after the scene was built.
  --language KOR   or ENG
  --zoom 2         factor by which the camera enlarges the scene
  --clip NAME      plays a clip on a figure (figure/hero-swing#Attack)
  --back #8fbf6a   colour of the background behind art and templates
  --outlines       also draws invisible shapes: colliders (red), boxes of widgets (violet), touch targets (green), paths
                   (blue)
)";

constexpr double maxSeconds = 3600;

// What the command line asks for. If `pictureTimes` is empty, main chooses the time;
// LanguageType::NONE leaves the language as it is.
struct Options {
  std::string name, out = "shot.png", clip;
  Vec2 size{540, 960};
  std::vector<double> pictureTimes;
  std::vector<SimulatedTouch> touches;
  float zoom = 1;
  Color background{0x9b, 0xcc, 0x68, 255};
  LanguageType language = LanguageType::NONE;
  bool hasOutlines = false;
};

std::vector<std::string> GetNames() {
  std::vector<std::string> names;
  for (const Sample& sample : Sample::All()) names.emplace_back(sample.name);
  // The folders exclude each other as beginnings of a name, so no asset is added twice here.
  for (const std::string& name : FindAssetNames(""))
    for (const char* folder : {"samples/", "templates/", "layouts/", "ui/", "particles/"})
      if (name.starts_with(folder)) names.push_back(name);
  for (const std::string& name : GetArtNames()) names.push_back(name);
  return names;
}

// Returns all names that contain the word. Upper and lower case are the same.
std::vector<std::string> FindNames(std::string_view word) {
  // The parameters are unsigned because std::tolower is undefined for negative values, which a
  // plain char can have in texts beyond ASCII.
  const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
  std::vector<std::string> names = GetNames();
  // An empty word needs its own test: a search for nothing succeeds, but with an empty range,
  // which would look like a failure and remove every name.
  std::erase_if(
      names, [&](const std::string& name) { return !word.empty() && std::ranges::search(name, word, isSame).empty(); });
  return names;
}

Options ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--help") fmt::print("{}", help), std::exit(0);
    // Comes before the options that need a value, because the word after --list may be missing. It
    // ends the program at once, so later arguments aren't read.
    if (word == "--list")
      fmt::print("{}\n", fmt::join(FindNames(i + 1 < count ? arguments[i + 1] : ""), "\n")), std::exit(0);
    if (word == "--outlines") {
      options.hasOutlines = true;
      continue;
    }
    if (!word.starts_with('-')) {
      if (!options.name.empty()) Fail(fmt::format("only one name is possible: {} or {}?", options.name, word));
      options.name = word;
      continue;
    }
    // All options without a value have been dealt with above; from here on, each one takes the
    // next word.
    if (i + 1 == count) Fail(fmt::format("{} needs a value", word));
    const std::string_view value = arguments[++i];
    if (word == "-o") {
      options.out = value;
    } else if (word == "--size") {
      options.size = ReadSize(word, value);
    } else if (word == "--after" || word == "--at") {
      // Cuts the value at its commas. In '0.1,0.5,1' they are at 3 and 7; after the last piece
      // `comma` is the size 9, so `start` becomes 10 and the loop ends. Because of <=, an empty
      // piece after a final comma is read as well, not silently skipped. Times of several options
      // are added up.
      for (size_t start = 0; start <= value.size();) {
        const size_t comma = std::min(value.find(',', start), value.size());
        options.pictureTimes.push_back(ReadNumber(word, value.substr(start, comma - start), 0, maxSeconds));
        start = comma + 1;
      }
      // The recorder can only play forwards, and main takes the last element as the latest
      // picture.
      std::sort(options.pictureTimes.begin(), options.pictureTimes.end());
    } else if (word == "--tap" || word == "--drag") {
      options.touches.push_back(SimulatedTouch::Read(word, value));
    } else if (word == "--language") {
      const auto language = Parse<LanguageType>(value);
      if (!language) Fail(fmt::format("there is no language {}", value));
      options.language = *language;
    } else if (word == "--zoom") {
      // The lower limit matters: the heights of the cameras are divided by the zoom.
      options.zoom = float(ReadNumber(word, value, 0.01, 100));
    } else if (word == "--clip") {
      options.clip = value;
    } else if (word == "--back") {
      if (!Color::Parse(value, options.background)) Fail(fmt::format("{} is no colour", value));
    } else {
      Fail(fmt::format("there is no option {}\n{}", word, help));
    }
  }
  if (options.name.empty()) Fail(fmt::format("a name is missing\n{}", help));
  return options;
}

// Gives the scene a camera if it has none. `halfHeight` applies only to that new camera, so the
// zoom doesn't change the height of one that the scene brings along.
void AddCamera(World& world, float halfHeight) {
  if (world.Root().GetAllInTree<Camera>().empty())
    world.Root().AddChild("Camera").Add<Camera>([&](Camera& camera) { camera.halfHeight = halfHeight; });
  for (Camera* camera : world.Root().GetAllInTree<Camera>()) camera->Owner().SetScale(1);
}

// Whether the root of a template, or of a template that it uses, has this component.
bool HasComponent(const std::string& name, std::string_view component) {
  // Looks at the root's own entries first, then follows its \"use\" to the template below it, and
  // so on. A file that can't be loaded counts as having no component. `file` has to stay alive
  // while `root` and `base` are used, as they point into its data.
  const auto file = DataFile::Load(AssetPath(name + ".json"));
  const DataNode* root = file ? file->Root() : nullptr;
  const DataNode* base = root ? root->Find("use") : nullptr;
  return root && (root->Find(component) || (base && HasComponent(std::string(base->text), component)));
}

// Screens, popups and widgets are put into a canvas. Other templates are placed in the centre of the world.
void BuildTemplate(World& world, const Options& options) {
  Object* parent = &world.Root();
  const bool isScreen = options.name.starts_with("layouts/");
  if (isScreen) {  // the labels of layouts use texts of the tables
    world.Root().Add<TableDataManager>().Load();
    Label::translate = [](std::string_view key) { return Translate(key); };
  }
  // A template that brings its own Canvas isn't wrapped in a second one.
  if ((isScreen || options.name.starts_with("ui/") || HasComponent(options.name, "Box")) &&
      !HasComponent(options.name, "Canvas")) {
    parent = &world.Root().AddChild("Canvas");
    parent->Add<Canvas>();
  }
  CreateObject(options.name, *parent).SetActive(true);  // a popup is hidden until the game opens it
  // Half the height of the view: 3 at zoom 1 shows 6 world units from top to bottom, 1.5 at zoom 2
  // shows 3, so everything is twice as large.
  AddCamera(world, 3 / options.zoom);
}

void BuildParticles(World& world, const Options& options) {
  world.Root().AddChild("Particles").Add<Particles>([&](Particles& particles) {
    // The recipe is the name without its first folder: 'particles/hit' becomes 'hit'.
    particles.recipe = options.name.substr(options.name.find('/') + 1);
  });
  AddCamera(world, 3 / options.zoom);
}

// The art is as large as possible on the screen, but not larger than in a layout at zoom 1.
void BuildArt(World& world, const Options& options) {
  const Picture& picture = Picture::Load(options.name);
  Object& object = world.Root().AddChild("Art");
  const std::optional<ArtFigure> figure = ComposeFigure(options.name);
  // Only a whole figure with several layers becomes a Figure, and only that can play the clip. A
  // name with # or art with a single layer is shown as one Sprite.
  if (figure && figure->layers.size() > 1 && options.name.find('#') == std::string::npos) {
    object.Add<Figure>([&](Figure& part) { part.art = options.name; });
    if (!options.clip.empty()) object.Add<ClipPlayer>([&](ClipPlayer& player) { player.clip = options.clip; });
  } else {
    object.Add<Sprite>([&](Sprite& sprite) { sprite.picture = options.name; });
  }
  const Vec2 size = picture.Size() * Visual::worldUnitsPerArtUnit;
  // Puts the middle of the picture at the origin, where the object's position is that of the
  // pivot. With the pivot (0.5, 0) and a size of 1 x 2 the object is at (0, -1), so the picture
  // reaches from -1 to 1.
  object.SetPosition((picture.Pivot() - Vec2{0.5f, 0.5f}).Times(size));
  // The factor 0.6 instead of 0.5 leaves a margin: art 4 units high gets a view of 4.8. The width
  // is turned into a height with 16 / 9, as for the default screen of 540 x 960. The minimum of 1
  // keeps small art from being enlarged to fill the screen.
  AddCamera(world, std::max({size.y * 0.6f, size.x * 0.6f * 16 / 9, 1.f}) / options.zoom);
}

// Tries samples first, then files, then art, so a sample hides a template or picture of the same
// name. If nothing fits, the last part of the name is searched everywhere: for 'popups/button-go'
// the answer would list 'ui/button-go'. A name without a slash is searched as a whole.
void Build(World& world, const Options& options) {
  if (const Sample* sample = Sample::Find(options.name)) {
    sample->build(world);
    return AddCamera(world, 10 / options.zoom);
  }
  if (std::filesystem::is_regular_file(AssetPath(options.name + ".json")))
    return options.name.starts_with("particles/") ? BuildParticles(world, options) : BuildTemplate(world, options);
  if (FindArt(options.name)) return BuildArt(world, options);
  const std::string word = options.name.substr(options.name.rfind('/') + 1);
  std::string similar;
  for (const std::string& name : FindNames(word)) similar += "\n  " + name;
  Fail(fmt::format("there is no \"{}\"{}", options.name, similar.empty() ? "; see shot --list" : ", but:" + similar));
}

// Stores the data of the scene in a temporary folder, so that the player's own files don't change.
class TemporaryData {
 public:
  // Must exist before anything asks for the data folder. mkdtemp replaces the six X in place, so
  // `folder_` then holds the real name.
  TemporaryData() {
    if (mkdtemp(folder_.data())) setenv("XDG_DATA_HOME", folder_.c_str(), 1);
  }
  ~TemporaryData() {
    // With an error code, remove_all reports a failure there instead of throwing out of the
    // destructor.
    std::error_code error;
    std::filesystem::remove_all(folder_, error);
  }

 private:
  std::string folder_ = (std::filesystem::temp_directory_path() / "shot-XXXXXX").string();
};

// Some layouts and templates need other objects of a running game, and crash without them.
void ExplainCrash(int) {
  // After a segmentation fault the heap may be broken, and a signal handler may call only few
  // functions. So the message is a constant, `write` sends it without buffers, and _exit ends the
  // program without running destructors.
  constexpr std::string_view message =
      "shot: this can't be drawn alone, because it needs a running game. Try a sample: shot --list\n";
  [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, message.data(), message.size());
  _exit(1);
}

// Whether a page or a popup is still playing its opening animation. `seconds` is the time since the scene was built.
// After a few seconds, returns false in any case, because some popups never stop moving.
bool IsAppearing(World& world, const std::string& name, double seconds) {
  // Clips that loop don't count, since waiting for their end would be in vain.
  const auto isPlaying = [](const ClipPlayer* player) {
    return player && player->IsPlaying() && !player->GetCurrentClip()->loop;
  };
  const auto isMoving = [isPlaying](Object& object) {
    return std::ranges::any_of(object.GetAllInTree<ClipPlayer>(), isPlaying) ||
           std::ranges::any_of(object.GetAllInTree<Tween>(), [](auto* tween) {
             // Likewise, only tweens that run once are worth waiting for.
             return tween->IsEnabled() && tween->repeatMode == TweenPlayType::Once;
           });
  };
  // Some samples open a popup without the component IUIPopup. Others show short effects, which mustn't be over.
  const bool hasEffect = std::ranges::any_of(world.Root().GetAllInTree<Particles>(), &Particles::IsPlaying);
  // A sample gets half a second to settle, unless a particle effect is playing that could be over
  // by then.
  if (seconds < 0.5 && Sample::Find(name) && !hasEffect) return true;
  for (const IUIPopup* popup : world.Root().GetAllInTree<IUIPopup>())
    if (seconds < (popup->addOpenPopupList ? 4 : 1) && isMoving(popup->Owner())) return true;
  for (const IUIOutGame_MenuPage* page : world.Root().GetAllInTree<IUIOutGame_MenuPage>())
    if (seconds < 1 && isPlaying(page->Owner().Get<ClipPlayer>())) return true;
  // Covers popups that are recognized only by their name; here movement anywhere in the scene
  // counts.
  const bool isPopup = name.starts_with("layouts/popups/") || name == "ui/popup";
  return isPopup && seconds < 1 && isMoving(world.Root());
}
}  // namespace

int main(int count, char** arguments) {
  std::signal(SIGSEGV, ExplainCrash);
  Options options = ReadOptions(count, arguments);
  std::vector<SimulatedTouch>& touches = options.touches;
  // Touches with equal times keep the order of the command line. The sorting also makes back() the
  // latest touch below.
  std::stable_sort(touches.begin(), touches.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
  // Must be decided before the next line, which fills the empty list.
  const bool isTimeAutomatic = options.pictureTimes.empty() && touches.empty();
  // With touches, the picture is taken half a second after the last one has ended. Without any,
  // the 0 is only a placeholder: the loop below has already played on, so PlayUntil(0) adds no
  // time and the scene is drawn as it is then.
  if (options.pictureTimes.empty()) options.pictureTimes = {touches.empty() ? 0 : touches.back().End() + 0.5};
  if (!touches.empty() && touches.back().time > options.pictureTimes.back())
    Fail(fmt::format("{} would be touched after the last picture", touches.back().from));
  // Pictures are joined side by side, so the widths add up: three of 540 need 1620. The check is
  // made before the scene is built.
  CheckPictureSize(double(options.size.x) * double(options.pictureTimes.size()), double(options.size.y));
  // The recorder reads this size to turn positions into pixels, so it must be the one that the
  // recorder is made with.
  Screen::Get().size = options.size;

  // It's static because std::exit destroys static objects but not local ones, so the folder is
  // also removed when the program ends that way.
  static const TemporaryData temporaryData;
  const LogListener logListener([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
  const ErrorCollector errors = ErrorCollector::OnlyWithLocation();
  World world;
  if (options.language != LanguageType::NONE) {
    // The language of the game depends on that of the device.
    setenv("LC_ALL", LocalizeManager::GetLanguageCode(options.language), 1);
    world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(options.language);
  }
  if (!options.clip.empty()) {
    // A collector of its own, so that errors in the clip end the program before the scene is
    // built.
    const ErrorCollector clipErrors;
    Clip::Load(options.clip);
    clipErrors.ExitIfAny();
  }
  Build(world, options);

  // Made after the scene, because its time starts to count at its construction.
  SceneRecorder recorder(world, options.size, options.background);
  // Plays in steps of 0.1 seconds until nothing opens any more. No touches have been added yet, so
  // there is no error to look at.
  for (double seconds = 0; isTimeAutomatic && IsAppearing(world, options.name, seconds);)
    recorder.PlayUntil(seconds += 0.1);
  for (const SimulatedTouch& touch : touches) recorder.Add(touch);
  std::vector<Pixels> pictures;
  for (const double time : options.pictureTimes) {
    if (const std::string error = recorder.PlayUntil(time); !error.empty()) Fail(error);
    pictures.push_back(recorder.Draw(options.hasOutlines));
  }
  errors.ExitIfAny();
  // One picture is saved as it is; several are joined first.
  if (const std::string error =
          SavePictureOrGetError(pictures.size() == 1 ? pictures[0] : SceneRecorder::Join(pictures), options.out);
      !error.empty())
    Fail(fmt::format("{} can't be written: {}", options.out, error));
}

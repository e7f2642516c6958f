// Draws what a player would see into a PNG, without a display. Run it without a name to learn its options.
#include <fmt/format.h>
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
#include "tools/shared/faults.h"
#include "tools/shot/film.h"
#include "ui/frame/popup.h"
#include "ui/screens/home/menu.h"

namespace {
constexpr const char* help = R"(shot NAME [options]    draws it to a PNG
NAME is a sample (Widgets), a template or particles below assets/ (ui/button-go, particles/hit), a figure or any other
art (figure/Knight, battle/coin), or an emoji (emoji/🍔). `shot --list [WORD]` shows what there is.
  -o FILE          shot.png if not given
  --size 540x960   of the screen, in pixels
  --after 2.5      seconds of play before the picture; if not given, a page or popup gets as many as it needs to come
  --at 0.1,0.5,1   several moments, side by side
  --tap PLACE@2    taps at that time (else after 0.2 seconds); may be given again. A button that pays takes none in its
                   first half second
  --drag FROM:TO@2 drags something within 0.4 seconds, and lets go half a second after it began
                   A place is a widget or a pixel of the picture, as 270,600. All times count from the finished scene,
                   also if it played ahead.
  --language KOR   or ENG
  --zoom 2         how much nearer the camera is
  --clip NAME      moves a figure by this clip (figure/hero-swing#Attack)
  --back #8fbf6a   the ground behind art and templates
  --outlines       also what isn't drawn: shapes that meet (red), boxes (violet), what takes a finger (green), ways (blue)
)";

constexpr double longest = 3600;  // seconds

struct Order {
  std::string name, out = "shot.png", clip;
  Vec2 size{540, 960};
  std::vector<double> moments;
  std::vector<Touching> touches;
  float zoom = 1;
  Color back{0x9b, 0xcc, 0x68, 255};
  LanguageType language = LanguageType::NONE;
  bool hasOutlines = false;
};

std::vector<std::string> Names() {
  std::vector<std::string> names;
  for (const Sample& sample : Sample::All()) names.emplace_back(sample.name);
  for (const std::string& name : AssetNames(""))
    for (const char* folder : {"samples/", "templates/", "layouts/", "ui/", "particles/"})
      if (name.starts_with(folder)) names.push_back(name);
  for (const std::string& name : ArtNames()) names.push_back(name);
  return names;
}

// Large and small letters are the same.
std::vector<std::string> NamesWith(std::string_view word) {
  const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
  std::vector<std::string> names = Names();
  std::erase_if(
      names, [&](const std::string& name) { return !word.empty() && std::ranges::search(name, word, isSame).empty(); });
  return names;
}

Order Read(int count, char** arguments) {
  Order order;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--help") fmt::print("{}", help), std::exit(0);
    if (word == "--list")
      fmt::print("{}\n", fmt::join(NamesWith(i + 1 < count ? arguments[i + 1] : ""), "\n")), std::exit(0);
    if (word == "--outlines") {
      order.hasOutlines = true;
      continue;
    }
    if (!word.starts_with('-')) {
      if (!order.name.empty()) Fail(fmt::format("one name at a time: {} or {}?", order.name, word));
      order.name = word;
      continue;
    }
    if (i + 1 == count) Fail(fmt::format("{} needs a value", word));
    const std::string_view value = arguments[++i];
    if (word == "-o") {
      order.out = value;
    } else if (word == "--size") {
      order.size = TakeSize(word, value);
    } else if (word == "--after" || word == "--at") {
      for (size_t at = 0; at <= value.size();) {
        const size_t comma = std::min(value.find(',', at), value.size());
        order.moments.push_back(TakeNumber(word, value.substr(at, comma - at), 0, longest));
        at = comma + 1;
      }
      std::sort(order.moments.begin(), order.moments.end());
    } else if (word == "--tap" || word == "--drag") {
      order.touches.push_back(Touching::Read(word, value));
    } else if (word == "--language") {
      const auto language = Parse<LanguageType>(value);
      if (!language) Fail(fmt::format("there is no language {}", value));
      order.language = *language;
    } else if (word == "--zoom") {
      order.zoom = float(TakeNumber(word, value, 0.01, 100));
    } else if (word == "--clip") {
      order.clip = value;
    } else if (word == "--back") {
      if (!Color::Parse(value, order.back)) Fail(fmt::format("{} is no colour", value));
    } else {
      Fail(fmt::format("there is no option {}\n{}", word, help));
    }
  }
  if (order.name.empty()) Fail(fmt::format("what should it draw?\n{}", help));
  return order;
}

void AddCamera(World& world, float halfHeight) {
  if (world.Root().All<Camera>().empty())
    world.Root().AddChild("Camera").Add<Camera>([&](Camera& camera) { camera.halfHeight = halfHeight; });
  for (Camera* camera : world.Root().All<Camera>()) camera->Owner().SetScale(1);
}

// Whether the root of a template has this component.
bool Has(const std::string& name, std::string_view component) {
  const auto file = DataFile::Load(AssetPath(name + ".json"));
  const DataNode* root = file ? file->Root() : nullptr;
  const DataNode* base = root ? root->Find("use") : nullptr;
  return root && (root->Find(component) || (base && Has(std::string(base->text), component)));
}

// Screens, popups and widgets are put into a canvas, anything else stands in the middle of the world.
void BuildTemplate(World& world, const Order& order) {
  Object* parent = &world.Root();
  const bool isScreen = order.name.starts_with("layouts/");
  if (isScreen) {  // their labels name texts of the tables
    world.Root().Add<TableDataManager>().Load();
    Label::translate = [](std::string_view key) { return Translate(key); };
  }
  if ((isScreen || order.name.starts_with("ui/") || Has(order.name, "Box")) && !Has(order.name, "Canvas")) {
    parent = &world.Root().AddChild("Canvas");
    parent->Add<Canvas>();
  }
  Make(order.name, *parent).SetActive(true);  // a popup hides until the game opens it
  AddCamera(world, 3 / order.zoom);
}

void BuildParticles(World& world, const Order& order) {
  world.Root().AddChild("Particles").Add<Particles>([&](Particles& particles) {
    particles.recipe = order.name.substr(order.name.find('/') + 1);
  });
  AddCamera(world, 3 / order.zoom);
}

// Art is shown as large as the screen lets it, but not larger than a layout would show it at zoom 1.
void BuildArt(World& world, const Order& order) {
  const Picture& picture = Picture::Load(order.name);
  Object& object = world.Root().AddChild("Art");
  const std::optional<ArtFigure> figure = FindFigure(order.name);
  if (figure && figure->layers.size() > 1 && order.name.find('#') == std::string::npos) {
    object.Add<Figure>([&](Figure& part) { part.figure = order.name; });
    if (!order.clip.empty()) object.Add<ClipPlayer>([&](ClipPlayer& player) { player.clip = order.clip; });
  } else {
    object.Add<Sprite>([&](Sprite& sprite) { sprite.picture = order.name; });
  }
  const Vec2 size = picture.Size() * Visual::artUnit;
  object.SetPosition((picture.Pivot() - Vec2{0.5f, 0.5f}).Times(size));
  AddCamera(world, std::max({size.y * 0.6f, size.x * 0.6f * 16 / 9, 1.f}) / order.zoom);
}

void Build(World& world, const Order& order) {
  if (const Sample* sample = Sample::Find(order.name)) {
    sample->build(world);
    return AddCamera(world, 10 / order.zoom);
  }
  if (std::filesystem::is_regular_file(AssetPath(order.name + ".json")))
    return order.name.starts_with("particles/") ? BuildParticles(world, order) : BuildTemplate(world, order);
  if (order.name.starts_with("emoji/") || FindArt(order.name)) return BuildArt(world, order);
  const std::string word = order.name.substr(order.name.rfind('/') + 1);
  std::string similar;
  for (const std::string& name : NamesWith(word)) similar += "\n  " + name;
  Fail(fmt::format("there is no \"{}\"{}", order.name, similar.empty() ? "; see shot --list" : ", but:" + similar));
}

// What a scene stores must not get into the player's own files.
class OwnData {
 public:
  OwnData() {
    if (mkdtemp(folder_.data())) setenv("XDG_DATA_HOME", folder_.c_str(), 1);
  }
  ~OwnData() {
    std::error_code error;
    std::filesystem::remove_all(folder_, error);
  }

 private:
  std::string folder_ = (std::filesystem::temp_directory_path() / "shot-XXXXXX").string();
};

// Some pieces ask for what only a running game has.
void ExplainCrash(int) {
  constexpr std::string_view words =
      "shot: this can't be drawn alone, as it needs a running game. Try a sample that shows it: shot --list\n";
  [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, words.data(), words.size());
  _exit(1);
}

// Whether a page, a popup or a piece of one still comes so many seconds after the scene was finished. Popups that leave
// by themselves never rest.
bool IsComing(World& world, const std::string& name, double seconds) {
  const auto plays = [](const ClipPlayer* player) { return player && player->IsPlaying() && !player->Current()->loop; };
  const auto moves = [plays](Object& object) {
    return std::ranges::any_of(object.All<ClipPlayer>(), plays) ||
           std::ranges::any_of(object.All<Tween>(), [](auto* tween) {
             return tween->IsEnabled() && tween->onPlayType == TweenPlayType::Once;
           });
  };
  for (const IUIPopup* popup : world.Root().All<IUIPopup>())
    if (seconds < (popup->addOpenPopupList ? 4 : 1) && moves(popup->Owner())) return true;
  for (const IUIOutGame_MenuPage* page : world.Root().All<IUIOutGame_MenuPage>())
    if (seconds < 1 && plays(page->Owner().Get<ClipPlayer>())) return true;
  return name.starts_with("layouts/popups/") && seconds < 1 && moves(world.Root());
}
}  // namespace

int main(int count, char** arguments) {
  std::signal(SIGSEGV, ExplainCrash);
  Order order = Read(count, arguments);
  std::vector<Touching>& touches = order.touches;
  std::stable_sort(touches.begin(), touches.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
  const bool isFree = order.moments.empty() && touches.empty();
  if (order.moments.empty()) order.moments = {touches.empty() ? 0 : touches.back().End() + 0.5};
  if (!touches.empty() && touches.back().time > order.moments.back())
    Fail(fmt::format("the touch of {} comes after the last picture", touches.back().from));
  CheckPictureSize(double(order.size.x) * double(order.moments.size()), double(order.size.y));
  Screen::Get().size = order.size;

  static const OwnData data;
  const LogListener quiet([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
  const ErrorCollector faults = ErrorCollector::OfFiles();
  World world;
  if (order.language != LanguageType::NONE) {
    setenv("LC_ALL", LocalizeManager::CodeOf(order.language), 1);  // the game follows the device
    world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(order.language);
  }
  if (!order.clip.empty()) {
    const ErrorCollector ofClip;
    Clip::Load(order.clip);
    ofClip.ExitIfAny();
  }
  Build(world, order);

  SceneRecorder film(world, order.size, order.back);
  for (double seconds = 0; isFree && IsComing(world, order.name, seconds);) film.PlayUntil(seconds += 0.1);
  for (const Touching& touch : touches) film.Add(touch);
  std::vector<Pixels> pictures;
  for (const double moment : order.moments) {
    if (const std::string error = film.PlayUntil(moment); !error.empty()) Fail(error);
    pictures.push_back(film.Draw(order.hasOutlines));
  }
  faults.ExitIfAny();
  if (const std::string error =
          SavePicture(pictures.size() == 1 ? pictures[0] : SceneRecorder::Join(pictures), order.out);
      !error.empty())
    Fail(fmt::format("{} can't be written: {}", order.out, error));
}

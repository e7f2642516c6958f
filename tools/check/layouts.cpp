#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"
#include "ui/frame/popup.h"

namespace {
// The line of a layout, or of one that it takes in, where this stands; its first if nowhere.
Place FindLocation(const std::string& layout, const std::function<bool(const DataNode&)>& isIt) {
  const auto find = [&](auto& self, const std::string& name) -> std::pair<std::string, int> {
    const std::string path = PathOf(name);
    const auto file = DataFile::Load(path);
    std::vector<std::string> used;
    int line = 0;
    const auto walk = [&](auto& walkOn, const DataNode& node) -> void {
      if (!line && isIt(node)) line = node.line;
      if (node.key == "use") used.emplace_back(node.text);
      for (const DataNode& inner : node) walkOn(walkOn, inner);
    };
    if (file && file->Root()) walk(walk, *file->Root());
    for (size_t i = 0; i < used.size() && !line; ++i)
      if (const auto found = self(self, used[i]); found.second) return found;
    return {path, line};
  };
  const auto [path, line] = find(find, layout);
  return Place(path, std::max(line, 1));
}

// ---- clicks ----

bool IsKnownAbove(const Button& button) {
  for (Object* object = &button.Owner(); object; object = object->Parent())
    for (Component* component : object->Components())
      if (auto* part = dynamic_cast<UIPart*>(component); part && part->HasClickHandler(button.click)) return true;
  return false;
}

// Cells and other pieces may leave their clicks to whoever shows them.
bool IsKnownToAnyone(std::string_view click) {
  static const std::vector<std::unique_ptr<Component>> all = [] {
    std::vector<std::unique_ptr<Component>> made;
    for (const ComponentType* type : ComponentType::All()) made.emplace_back(type->create());
    return made;
  }();
  return std::any_of(all.begin(), all.end(), [&](const auto& component) {
    auto* part = dynamic_cast<UIPart*>(component.get());
    return part && part->HasClickHandler(click);
  });
}

// Otherwise a misspelt one would show when it is tapped.
void CheckClicks(const std::string& layout, const Object& made) {
  const bool isWhole = layout.find("/UI") != std::string::npos;  // a screen or popup, called by its class
  for (const Button* button : made.All<Button>(true)) {
    if (button->click.empty() || IsKnownAbove(*button) || (!isWhole && IsKnownToAnyone(button->click))) continue;
    const Place place =
        FindLocation(layout, [&](auto& node) { return node.key == "click" && node.text == button->click; });
    LogError("nobody above \"{}\" takes the click \"{}\"", button->Owner().Name(), button->click);
  }
}

// ---- widgets ----

const std::vector<RequiredWidget>& RequiredWidgetsOf(const ComponentType& type) {
  static std::map<const ComponentType*, std::vector<RequiredWidget>> known;
  const auto [wishes, isNew] = known.try_emplace(&type);
  if (isNew) {
    RequiredWidget::collected = &wishes->second;
    delete type.create();
    RequiredWidget::collected = nullptr;
  }
  return wishes->second;
}

// Otherwise it would show when somebody uses it.
void CheckWidgets(const std::string& layout, const Object& made) {
  for (const Component* part : made.All<Component>(true))
    for (const RequiredWidget& wish : RequiredWidgetsOf(part->Type())) {
      if (wish.exists(part->Owner(), wish.name)) continue;
      const Place place = FindLocation(layout, [&](auto& node) { return node.key == part->Type().name; });
      LogError("{} has no widget \"{}\" below it", part->Type().name, wish.name);
    }
}

// ---- buttons ----

// A button that stands outside of the screen can't be tapped.
void CheckButtons(const std::string& layout, const Object& made) {
  const Vec2 edge = Canvas::Size() / 2;
  for (const Button* button : made.All<Button>(true)) {
    const Rect area = button->GetBox().CanvasArea();
    const bool isSeen = area.min.x < edge.x && area.max.x > -edge.x && area.min.y < edge.y && area.max.y > -edge.y;
    if (isSeen || area.min == area.max) continue;  // some get their size from the game
    const std::string& name = button->Owner().Name();
    const Place place = FindLocation(layout, [&](auto& node) { return node.key == "name" && node.text == name; });
    LogError("the button \"{}\" stands outside of the screen", name);
  }
}

// One without a size is as small as its picture was drawn, whatever lies on it.
void CheckPanels(const std::string& layout, const Object& made) {
  for (const Image* image : made.All<Image>(true)) {
    const Box& box = image->GetBox();
    const bool hasSize = box.size != Vec2{} || !(box.anchor.min == box.anchor.max) || box.flexible > 0 ||
                         box.Owner().Get<Flow>() || box.Owner().Get<Label>();
    if (hasSize || image->picture.empty() || Picture::Load(image->picture).Border() == Rect{}) continue;
    const std::string& name = box.Owner().Name();
    const Place place = FindLocation(layout, [&](auto& node) { return node.key == "name" && node.text == name; });
    LogError("the panel \"{}\" has no size", name);
  }
}

// ---- clips ----

// A part that a clip moves and nobody has would stand still.
void CheckMoves(const std::string& layout, const Object& made) {
  for (const ClipPlayer* player : made.All<ClipPlayer>(true)) {
    if (player->clip.empty() || player->Owner().Get<Figure>() || player->Owner().Get<FigureImage>()) continue;
    for (const ClipTrack& track : Clip::Load(player->clip).tracks)
      if (!track.part.empty() && !player->Owner().Find(track.part)) {
        const Place place =
            FindLocation(layout, [&](auto& node) { return node.key == "clip" && node.text == player->clip; });
        LogError("{} moves \"{}\", which is not in \"{}\"", player->clip, track.part, player->Owner().Name());
      }
  }
}

// ---- popups ----

// Each has a layout that carries it, and whoever opens one means one of them.
void CheckPopups() {
  const std::vector<std::string_view> popups = PopupKind::Names();
  const std::vector<std::string> layouts = AssetNames("layouts/popups");
  const std::vector<SourceName> classes = NamesInSource("POPUP(");
  for (const std::string_view popup : popups) {
    const std::string path = PathOf(fmt::format("layouts/popups/{}", popup));
    if (std::ranges::binary_search(layouts, popup)) {
      if (const auto file = DataFile::Load(path); file && file->Root() && !file->Root()->Find(popup))
        file->Root()->ReportError(fmt::format("doesn't carry the component {}", popup));
    } else {
      const auto source = std::ranges::find(classes, popup, &SourceName::name);
      const Place place(source == classes.end() ? path : source->path, source == classes.end() ? 1 : source->line);
      LogError("the popup {} has no layout", popup);
    }
  }
  std::vector<SourceName> opened = NamesInSource("\"UIPopup_");
  for (SourceName& source : opened) source.name.insert(0, "UIPopup_");
  for (const char* call : {"OpenPopup(\"", "ClosePopup(\"", "IsPopupOpen(\""})
    for (SourceName& source : NamesInSource(call))
      if (!source.name.empty()) opened.push_back(std::move(source));
  for (const auto& [name, path, line] : opened) {
    const bool isBeginning = name.ends_with('_');  // the rest comes from an id
    const bool isThere = std::ranges::any_of(
        popups, [&](std::string_view popup) { return isBeginning ? popup.starts_with(name) : popup == name; });
    const Place place(path, line);
    if (!isThere) LogError("there is no popup \"{}\"", name);
  }
}
}  // namespace

void CheckLayouts() {
  World world;
  Object& hidden = world.Root().AddChild("Layouts");
  hidden.Add<Canvas>();
  hidden.SetActive(false);
  const auto make = [&](const std::string& name) -> const Object& {
    const Place place(PathOf(name), 1);
    return Make(name, hidden);
  };
  for (const std::string& name : AssetNames("layouts")) {
    const std::string layout = "layouts/" + name;
    const Object& made = make(layout);
    CheckClicks(layout, made);
    CheckWidgets(layout, made);
    CheckMoves(layout, made);
    CheckPanels(layout, made);
    if (layout.find("/UI") != std::string::npos) CheckButtons(layout, made);
  }
  for (const std::string& name : AssetNames("templates"))
    if (!name.starts_with("scenes/")) CheckMoves("templates/" + name, make("templates/" + name));
  CheckPopups();
}

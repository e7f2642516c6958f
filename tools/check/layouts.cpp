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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/check/source_code.h"
#include "ui/frame/components.h"
#include "ui/frame/popup.h"

namespace {
// Returns the line of the first node for which `isMatch` is true, in a layout or in the files that it uses. Returns the
// first line if there is none.
ErrorLocation FindLocation(const std::string& layout, const std::function<bool(const DataNode&)>& isMatch) {
  const auto find = [&](auto& self, const std::string& name) -> std::pair<std::string, int> {
    const std::string path = GetAssetPath(name);
    const auto file = DataFile::Load(path);
    std::vector<std::string> used;
    int line = 0;
    const auto search = [&](auto& searchAgain, const DataNode& node) -> void {
      if (!line && isMatch(node)) line = node.line;
      if (node.key == "use") used.emplace_back(node.text);
      for (const DataNode& child : node) searchAgain(searchAgain, child);
    };
    if (file && file->Root()) search(search, *file->Root());
    for (size_t i = 0; i < used.size() && !line; ++i)
      if (const auto found = self(self, used[i]); found.second) return found;
    return {path, line};
  };
  const auto [path, line] = find(find, layout);
  return ErrorLocation(path, std::max(line, 1));
}

// ---- clicks ----

bool HasHandlerAbove(const Button& button) {
  for (Object* object = &button.Owner(); object; object = object->Parent())
    for (Component* component : object->Components())
      if (auto* part = dynamic_cast<UIPart*>(component); part && part->HasClickHandler(button.clickName)) return true;
  return false;
}

// Cells and other small layouts may leave their clicks to the layout that contains them.
bool HasHandlerInAnyClass(std::string_view click) {
  static const std::vector<std::unique_ptr<Component>> components = [] {
    std::vector<std::unique_ptr<Component>> newComponents;
    for (const ComponentType* type : ComponentType::All()) newComponents.emplace_back(type->create());
    return newComponents;
  }();
  return std::any_of(components.begin(), components.end(), [&](const auto& component) {
    auto* part = dynamic_cast<UIPart*>(component.get());
    return part && part->HasClickHandler(click);
  });
}

// Reports clicks that no component handles. Otherwise a misspelt click would only be noticed when the button is tapped.
void CheckClicks(const std::string& layout, const Object& layoutRoot) {
  const bool isScreen = layout.find("/UI") != std::string::npos;  // a screen or popup, which has the name of its class
  for (const Button* button : layoutRoot.GetAllInTree<Button>(includeHidden)) {
    if (button->clickName.empty() || HasHandlerAbove(*button) || (!isScreen && HasHandlerInAnyClass(button->clickName)))
      continue;
    const ErrorLocation location =
        FindLocation(layout, [&](auto& node) { return node.key == "clickName" && node.text == button->clickName; });
    LogError("nothing above \"{}\" handles the click \"{}\"", button->Owner().Name(), button->clickName);
  }
}

// ---- widgets ----

const std::vector<RequiredWidget>& RequiredWidgetsOf(const ComponentType& type) {
  static std::map<const ComponentType*, std::vector<RequiredWidget>> widgetsByType;
  const auto [requiredWidgets, isNew] = widgetsByType.try_emplace(&type);
  if (isNew) {
    RequiredWidget::collected = &requiredWidgets->second;
    delete type.create();
    RequiredWidget::collected = nullptr;
  }
  return requiredWidgets->second;
}

// Reports widgets that a component needs and that the layout doesn't have. Otherwise this would only be noticed when
// the component uses them.
void CheckWidgets(const std::string& layout, const Object& layoutRoot) {
  for (const Component* part : layoutRoot.GetAllInTree<Component>(includeHidden))
    for (const RequiredWidget& widget : RequiredWidgetsOf(part->Type())) {
      if (widget.exists(part->Owner(), widget.name)) continue;
      const ErrorLocation location = FindLocation(layout, [&](auto& node) { return node.key == part->Type().name; });
      LogError("{} has no widget \"{}\" below it", part->Type().name, widget.name);
    }
}

// ---- buttons ----

// Reports buttons outside of the screen, because they can't be tapped.
void CheckButtons(const std::string& layout, const Object& layoutRoot) {
  const Vec2 edge = Canvas::Size() / 2;
  for (const Button* button : layoutRoot.GetAllInTree<Button>(includeHidden)) {
    const Rect area = button->GetBox().CanvasArea();
    const bool isSeen = area.min.x < edge.x && area.max.x > -edge.x && area.min.y < edge.y && area.max.y > -edge.y;
    if (isSeen || area.min == area.max) continue;  // the game sets the size of some buttons later
    const std::string& name = button->Owner().Name();
    const ErrorLocation location =
        FindLocation(layout, [&](auto& node) { return node.key == "name" && node.text == name; });
    LogError("the button \"{}\" is outside of the screen", name);
  }
}

// Reports panels without a size. They would be as small as their picture, whatever they contain.
void CheckPanels(const std::string& layout, const Object& layoutRoot) {
  for (const Image* image : layoutRoot.GetAllInTree<Image>(includeHidden)) {
    const Box& box = image->GetBox();
    const bool hasSize = box.size != Vec2{} || !(box.anchor.min == box.anchor.max) || box.flexible > 0 ||
                         box.Owner().Get<ChildArranger>() || box.Owner().Get<Label>();
    if (hasSize || image->picture.empty() || Picture::Load(image->picture).Border() == Rect{}) continue;
    const std::string& name = box.Owner().Name();
    const ErrorLocation location =
        FindLocation(layout, [&](auto& node) { return node.key == "name" && node.text == name; });
    LogError("the panel \"{}\" has no size", name);
  }
}

// ---- clips ----

// Reports clips that move an object which the layout doesn't have. Otherwise, nothing would move without an error.
void CheckClipParts(const std::string& layout, const Object& layoutRoot) {
  for (const ClipPlayer* player : layoutRoot.GetAllInTree<ClipPlayer>(includeHidden)) {
    if (player->clip.empty() || player->Owner().Get<Figure>() || player->Owner().Get<FigureImage>()) continue;
    for (const ClipTrack& track : Clip::Load(player->clip).tracks)
      if (!track.part.empty() && !player->Owner().Find(track.part)) {
        const ErrorLocation location =
            FindLocation(layout, [&](auto& node) { return node.key == "clip" && node.text == player->clip; });
        LogError("{} moves \"{}\", which is not in \"{}\"", player->clip, track.part, player->Owner().Name());
      }
  }
}

// ---- adverts ----

// Reports adverts that would only show their first scene.
void CheckAdvert(const std::string& layout, const Object& layoutRoot) {
  const bool isAdvert = layout.starts_with("layouts/adverts/") && layoutRoot.Find("Scene1");
  const ErrorLocation location(GetAssetPath(layout), 1);
  if (isAdvert && !layoutRoot.Get<UnscaledTimeAnimation>())
    LogError("nothing plays the scenes: copy the UnscaledTimeAnimation from the layout of another advert");
}

// ---- popups ----

// Checks that each popup has a layout with its component, that all names of popups in src/ exist, and that popups which
// need arguments aren't opened without them.
void CheckPopups() {
  const std::vector<std::string_view> popupNames = PopupKind::Names();
  const std::vector<std::string> layouts = FindAssetNames("layouts/popups");
  const std::vector<SourceName> classes = FindNamesInSource("POPUP(");
  for (const std::string_view popup : popupNames) {
    const std::string path = GetAssetPath(fmt::format("layouts/popups/{}", popup));
    if (std::ranges::binary_search(layouts, popup)) {
      if (const auto file = DataFile::Load(path); file && file->Root() && !file->Root()->Find(popup))
        file->Root()->ReportError(fmt::format("doesn't have the component {}", popup));
    } else {
      const auto source = std::ranges::find(classes, popup, &SourceName::name);
      const ErrorLocation location(source == classes.end() ? path : source->path,
                                   source == classes.end() ? 1 : source->line);
      LogError("the popup {} has no layout", popup);
    }
  }
  std::vector<SourceName> usedPopups = FindNamesInSource("\"UIPopup_");
  for (SourceName& source : usedPopups) source.name.insert(0, "UIPopup_");
  constexpr const char* listedPopup = "void OnEnter(class ";  // in foundation/runtime/popups.h
  for (const char* call : {"OpenPopup(\"", "ClosePopup(\"", "IsPopupOpen(\"", listedPopup})
    for (SourceName& source : FindNamesInSource(call))
      if (!source.name.empty()) usedPopups.push_back(std::move(source));
  for (const auto& [name, path, line] : usedPopups) {
    const bool isPrefix = name.ends_with('_');  // the code adds an id to this prefix
    const bool exists = std::ranges::any_of(
        popupNames, [&](std::string_view popup) { return isPrefix ? popup.starts_with(name) : popup == name; });
    const ErrorLocation location(path, line);
    if (!exists) LogError("there is no popup \"{}\"", name);
  }
  for (const auto& [name, path, line] : FindNamesInSource("OpenPopup(\"")) {
    const PopupKind* kind = PopupKind::Find(name);
    const ErrorLocation location(path, line);
    if (kind && kind->needsArguments) LogError("{0} needs arguments: use OpenPopup<{0}> or {0}::Open", name);
  }
}
}  // namespace

void CheckLayouts() {
  World world;
  Object& hidden = world.Root().AddChild("Layouts");
  hidden.Add<Canvas>();
  hidden.SetActive(false);
  const auto make = [&](const std::string& name) -> const Object& {
    const ErrorLocation location(GetAssetPath(name), 1);
    return CreateObject(name, hidden);
  };
  for (const std::string& name : FindAssetNames("layouts")) {
    const std::string layout = "layouts/" + name;
    const Object& layoutRoot = make(layout);
    CheckClicks(layout, layoutRoot);
    CheckWidgets(layout, layoutRoot);
    CheckClipParts(layout, layoutRoot);
    CheckPanels(layout, layoutRoot);
    CheckAdvert(layout, layoutRoot);
    if (layout.find("/UI") != std::string::npos) CheckButtons(layout, layoutRoot);
  }
  for (const std::string& name : FindAssetNames("templates"))
    if (name != "scenes/DontDestroyScene")  // it starts the game
      CheckClipParts("templates/" + name, make("templates/" + name));
  CheckPopups();
}

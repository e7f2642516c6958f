/*
 * Builds the layouts under a hidden object and reports buttons whose click no UIPart on the way up
 * to the root knows. IsKnownAbove asks the real parents of a button, and IsKnownToAnyone asks one
 * component of each registered type. FindClick runs only after both have failed, to turn the click
 * into a file and line for the error.
 */
#include <memory>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "ui/frame/ui_part.h"

namespace {
bool IsKnownAbove(const Button& button) {
  // Starts at the button's own object, so a part that sits beside the button counts as well.
  for (Object* object = &button.Owner(); object; object = object->Parent())
    for (Component* component : object->Components())
      if (auto* part = dynamic_cast<UIPart*>(component); part && part->KnowsClick(button.click)) return true;
  return false;
}

// Cells and other pieces may leave their clicks to whoever shows them.
bool IsKnownToAnyone(std::string_view click) {
  // Made on the first call and then kept, because each further button would otherwise create all
  // types again.
  static const std::vector<std::unique_ptr<Component>> all = [] {
    std::vector<std::unique_ptr<Component>> made;
    for (const ComponentType* type : ComponentType::All()) made.emplace_back(type->create());
    return made;
  }();
  return std::any_of(all.begin(), all.end(), [&](const auto& component) {
    auto* part = dynamic_cast<UIPart*>(component.get());
    return part && part->KnowsClick(click);
  });
}

// Where a layout, or one that it takes in, says so; line 0 if nowhere.
std::pair<std::string, int> FindClick(const std::string& layout, std::string_view click) {
  const std::string path = AssetPath(layout + ".json");
  const auto file = DataFile::Load(path);
  std::vector<std::string> used;
  // Keeps the first match, so two buttons with the same unknown click are both reported at the
  // first one's line.
  int line = 0;
  const auto walk = [&](auto& self, const DataNode& node) -> void {
    if (node.key == "click" && node.text == click && !line) line = node.line;
    if (node.key == "use") used.emplace_back(node.text);
    for (const DataNode& inner : node) self(self, inner);
  };
  if (file && file->Root()) walk(walk, *file->Root());
  if (line) return {path, line};
  // A click in the layout itself wins over one in the layouts it uses. These are searched depth
  // first, in the order of their `use` keys.
  for (const std::string& other : used)
    if (const auto found = FindClick(other, click); found.second) return found;
  return {path, 0};
}
}  // namespace

// Otherwise a misspelt one would show when it is tapped.
void CheckClicks() {
  World world;
  Object& hidden = world.Root().AddChild("Layouts");
  hidden.SetActive(false);
  for (const std::string& name : AssetNames("layouts")) {
    const std::string layout = "layouts/" + name;
    const bool isWhole = name.find("UI") != std::string::npos;  // a screen or popup, called by its class
    for (const Button* button : Make(layout, hidden).All<Button>(true)) {
      // A screen or popup has nobody above it to pass a click to, so only smaller pieces get the
      // second chance.
      if (button->click.empty() || IsKnownAbove(*button) || (!isWhole && IsKnownToAnyone(button->click))) continue;
      const auto [file, line] = FindClick(layout, button->click);
      const Place place(file, std::max(line, 1));
      LogError("nobody above \"{}\" takes the click \"{}\"", button->Owner().Name(), button->click);
    }
  }
}

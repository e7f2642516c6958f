#include "ui/frame/ui_part.h"

#include <set>

#include "engine/base/log.h"
#include "engine/world/world.h"

namespace {
// Is on the hidden object that replaces all missing widgets. It remembers which of them were reported.
class MissingWidgets : public Component {
 public:
  std::set<std::string> reportedErrors;
};
COMPONENT(MissingWidgets)
}  // namespace

Object& ReplaceMissingWidget(const Component& owner, std::string_view name) {
  Object& root = owner.GetWorld().Root();
  Object* replacement = root.Find("MissingWidgets");
  if (!replacement) {
    replacement = &root.AddChild("MissingWidgets");
    replacement->SetActive(false);
    replacement->Add<MissingWidgets>();
    replacement->AddChild("Content").AddChild("Row").Add<Box>();  // List looks for its rows there
  }
  // No error for a part that was destroyed in this frame, because it can still receive signals.
  if (owner.IsDestroyed()) return *replacement;
  const std::string error =
      fmt::format("{} \"{}\" has no widget \"{}\"", owner.Type().name, owner.Owner().Name(), name);
  if (replacement->Get<MissingWidgets>()->reportedErrors.insert(error).second) LogError("{}", error);
  return *replacement;
}

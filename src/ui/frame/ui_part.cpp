#include "ui/frame/ui_part.h"

#include <set>

#include "engine/base/log.h"
#include "engine/world/world.h"

namespace {
// Remembers which missing widgets were reported, so that each error is logged only once.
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
    replacement->AddChild("Content").AddChild("Row").Add<Box>();  // a List needs these children
  }
  // If the owner was destroyed in this frame, its widgets may be missing. This isn't an error.
  if (owner.IsDestroyed()) return *replacement;
  const std::string error =
      fmt::format("{} \"{}\" has no widget \"{}\"", owner.Type().name, owner.Owner().Name(), name);
  const bool isNewError = replacement->Get<MissingWidgets>()->reportedErrors.insert(error).second;
  if (isNewError) LogError("{}", error);
  return *replacement;
}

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

Object& GetPlaceholderForMissingWidget(const Component& owner, std::string_view widgetName) {
  Object& root = owner.GetWorld().Root();
  Object* placeholder = root.Find("MissingWidgets");
  if (!placeholder) {
    placeholder = &root.AddChild("MissingWidgets");
    placeholder->SetActive(false);
    placeholder->Add<MissingWidgets>();
    placeholder->AddChild("Content").AddChild("Row").Add<Box>();  // a List needs these children
  }
  // If the owner was destroyed in this frame, its widgets may be missing. This isn't an error.
  if (owner.IsDestroyed()) return *placeholder;
  const std::string error =
      fmt::format("{} \"{}\" has no widget \"{}\"", owner.Type().name, owner.Owner().Name(), widgetName);
  const bool isNewError = placeholder->Get<MissingWidgets>()->reportedErrors.insert(error).second;
  if (isNewError) LogError("{}", error);
  return *placeholder;
}

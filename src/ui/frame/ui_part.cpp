#include "ui/frame/ui_part.h"

#include <set>

#include "engine/base/log.h"
#include "engine/world/world.h"

namespace {
// Stands in for every widget that a layout lacks, so that the screens need not ask.
class MissingWidgets : public Component {
 public:
  std::set<std::string> reported;
};
COMPONENT(MissingWidgets)
}  // namespace

Object& MissingWidget(const Component& owner, std::string_view name) {
  Object& root = owner.GetWorld().Root();
  Object* standIn = root.Find("MissingWidgets");
  if (!standIn) {
    standIn = &root.AddChild("MissingWidgets");
    standIn->SetActive(false);
    standIn->Add<MissingWidgets>();
    standIn->AddChild("Content").AddChild("Row").Add<Box>();  // for lists
  }
  if (owner.IsGone()) return *standIn;  // destroyed in this frame, it may still hear news
  const std::string missing =
      fmt::format("{} \"{}\" has no widget \"{}\"", owner.Type().name, owner.Owner().Name(), name);
  if (standIn->Get<MissingWidgets>()->reported.insert(missing).second) LogError("{}", missing);
  return *standIn;
}

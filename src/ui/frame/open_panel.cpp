#include "ui/frame/open_panel.h"

#include "engine/world/world.h"

COMPONENT(UIOpenPanel)

void UIOpenPanel::OnShown() { openedAt_ = GetWorld().time.real; }

UIOpenPanel* UIOpenPanel::FindLatest(World& world) {
  UIOpenPanel* latest = nullptr;
  // A panel can contain another panel. If both were opened in the same frame, `>=` chooses the inner panel.
  for (UIOpenPanel* panel : world.Root().GetAllInTree<UIOpenPanel>())
    if (!latest || panel->openedAt_ >= latest->openedAt_) latest = panel;
  return latest;
}

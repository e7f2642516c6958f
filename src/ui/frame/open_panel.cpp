#include "ui/frame/open_panel.h"

#include "engine/world/world.h"

COMPONENT(UIOpenPanel)

void UIOpenPanel::OnShown() { openedAt_ = GetWorld().time.real; }

UIOpenPanel* UIOpenPanel::FindLatest(World& world) {
  UIOpenPanel* latest = nullptr;
  // If a panel contains another one, both open in the same frame. The inner one is later in the list, and closes first.
  for (UIOpenPanel* panel : world.Root().GetAllInTree<UIOpenPanel>())
    if (!latest || panel->openedAt_ >= latest->openedAt_) latest = panel;
  return latest;
}

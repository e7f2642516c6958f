#include "ui/frame/open_panel.h"

#include "engine/world/world.h"

COMPONENT(UIOpenPanel)

void UIOpenPanel::OnShown() { openedAt_ = GetWorld().time.real; }

UIOpenPanel* UIOpenPanel::FindLastOpened(World& world) {
  UIOpenPanel* lastOpened = nullptr;
  // A panel can contain another panel. If both were opened in the same frame, `>=` chooses the inner panel.
  for (UIOpenPanel* panel : world.Root().GetAllInTree<UIOpenPanel>())
    if (!lastOpened || panel->openedAt_ >= lastOpened->openedAt_) lastOpened = panel;
  return lastOpened;
}

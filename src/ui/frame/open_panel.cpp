#include "ui/frame/open_panel.h"

#include "engine/world/world.h"

COMPONENT(UIOpenPanel)

void UIOpenPanel::OnShown() { openedAt_ = GetWorld().time.real; }

UIOpenPanel* UIOpenPanel::Latest(World& world) {
  UIOpenPanel* latest = nullptr;
  for (UIOpenPanel* panel : world.Root().All<UIOpenPanel>())
    if (!latest || panel->openedAt_ >= latest->openedAt_) latest = panel;  // one inside of another comes later
  return latest;
}

// Small components for layouts. One plays animations while the game is paused. The others belong to buttons that play
// an advert.
#pragma once

#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

// A clip player that also plays while the game is paused. If a clip loops, the sounds of its "PlaySound" events are
// played only in the first loop.
class UnscaledTimeAnimation : public ClipPlayer {
 protected:
  void OnCreated() override;
};

// Disables a button while no advert is ready, and covers the button with the widgets `coverObjects`.
class UI_RVCover : public UIPart {
 public:
  Ref<Button> adsButton;  // if not set: the Button on the same object
  FIELDS(adsButton)
  void RvReady(bool isAdvertReady);

 protected:
  void OnCreated() override;

 private:
  OPTIONAL_WIDGETS(Object, coverObjects)
};

// The advert icon on a button. The icon is hidden if the player has bought the removal of adverts.
class UIAdvertIcon : public UIPart {
 protected:
  void OnCreated() override;

 private:
  void Refresh();
};

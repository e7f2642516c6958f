// Small components that layouts use. The engine has more of them, for example PassThrough, which closes a bubble and
// lets the same tap reach the widget behind it. A Label with a "key" shows a fixed text of the game.
#pragma once

#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

// A clip player that also plays while the game is paused. A clip's event "PlaySound" plays the sound with that number;
// if the clip loops, only in its first loop.
class UnscaledTimeAnimation : public ClipPlayer {
 protected:
  void OnCreated() override;
};

// Disables a button that offers an advert while no advert is ready, and shows all "coverObjects" below this object
// instead. The button is on the same object, or is set as `adsButton`.
class UI_RVCover : public UIPart {
 public:
  Ref<Button> adsButton;  // if empty: the Button of the same object
  FIELDS(adsButton)
  void RvReady(bool ready);

 protected:
  void OnCreated() override;

 private:
  OPTIONAL_WIDGETS(Object, coverObjects)
};

// Hides the advert icon of a button if the player has bought the removal of adverts. The layout then closes the gap.
class UIAdvertIcon : public UIPart {
 protected:
  void OnCreated() override;

 private:
  void Refresh();
};

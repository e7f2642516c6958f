// Small components for layouts. The engine has others: a Label with a "key" shows a fixed text, and a PassThrough
// closes a bubble while the same tap also presses what is behind it.
#pragma once

#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

// A clip player that goes on during a pause. Its events "PlaySound" play sounds, in a loop only the first time.
class UnscaledTimeAnimation : public ClipPlayer {
 protected:
  void OnCreated() override;
};

// For a button that offers an advert. It is beside the button or above it in the tree. While no advert is ready, the
// button is off, and all "coverObjects" below are shown.
class UI_RVCover : public UIPart {
 public:
  Ref<Button> adsButton;  // if empty, the one beside it
  FIELDS(adsButton)
  void RvReady(bool ready);

 protected:
  void OnCreated() override;

 private:
  OPTIONAL_WIDGETS(Object, coverObjects)
};

// For a picture that announces an advert. Who has paid for none sees none, and a row closes the gap.
class UIAdvertSign : public UIPart {
 protected:
  void OnCreated() override;

 private:
  void Refresh();
};

// Small parts for layouts. Others stand in the engine: fixed labels have a "key", and PassThrough closes a bubble with
// the tap that also presses what lies beneath.
#pragma once

#include "engine/view/clip.h"
#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

// A clip player that goes on in a pause, and whose events "PlaySound" sound, in a loop only the first time.
class UnscaledTimeAnimation : public ClipPlayer {
 protected:
  void Created() override;
};

// Beside a button that offers a video, or above it: while none is ready the button is off and all "coverObjects" below
// are shown.
class UI_RVCover : public UIPart {
 public:
  Ref<Button> adsButton;  // none: the one beside it
  FIELDS(adsButton)
  void RvReady(bool ready);

 protected:
  void Created() override;

 private:
  OPTIONAL_WIDGETS(Object, coverObjects)
};

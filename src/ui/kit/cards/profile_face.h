// A player's picture in its frame: {"use": "layouts/kit/profile-face", "name": "Face"}. It may have any size. The frame
// is larger than its box.
#pragma once

#include "ui/frame/ui_part.h"

class UIProfilePicture : public UIPart {
 public:
  void Show(const std::string& picture, const std::string& frame);  // the ids may come from other players

 private:
  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
};

// The progress to the player's next level.
struct ExpProgress {
  ExpProgress();  // of the player of this game
  ExpProgress(int level, float exp);
  float ratio = 1;
  std::string text;
};

// A player's profile picture with its frame: {"use": "layouts/kit/profile-face", "name": "Face"}. The widget can have
// any size. The frame is drawn outside of its box.
#pragma once

#include "ui/frame/ui_part.h"

class UIProfilePicture : public UIPart {
 public:
  // The ids of the picture and the frame, of any player.
  void Show(const std::string& picture, const std::string& frame);

 private:
  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
};

// The experience that a player has collected for the next level.
struct ExpProgress {
  ExpProgress();  // for the player of this device
  ExpProgress(int level, float exp);
  float ratio = 1;   // from 0 to 1; 1 at the highest level
  std::string text;  // such as "120/300"
};

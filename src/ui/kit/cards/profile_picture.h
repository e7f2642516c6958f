// A player's profile picture with its frame: {"use": "layouts/kit/profile-face", "name": "Face"}
#pragma once

#include "ui/frame/ui_part.h"

class UIProfilePicture : public UIPart {
 public:
  void Show(const std::string& picture, const std::string& frame);  // the ids of a player's picture and frame

 private:
  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
};

// A player's progress to his next level.
struct ExpProgress {
  ExpProgress(int level, float exp);
  static ExpProgress GetPlayerExpProgress();  // for the player of this device

  float ratio = 1;   // from 0 to 1; always 1 at the highest level
  std::string text;  // such as "120/300"
};

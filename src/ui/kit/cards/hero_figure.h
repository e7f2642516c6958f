// Shows heroes in the user interface. Most heroes are simple pictures. Heroes of the tier Legend are animated: they
// breathe, and wave from time to time.
//
//   ShowHero(*img_Icon, CharacterType::Rose, HeroCrop::Head);
//
// ShowHero adds an animated hero as a child of the image, and hides the image's own picture.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "media/sprite_manager.h"
#include "ui/frame/ui_part.h"

void ShowHero(Image& image, CharacterType hero, HeroCrop crop);

// An animated hero. ShowHero creates this component.
class UIItem_Character_SkeletonPosition : public Component {
 public:
  void SetHero(CharacterType hero);
  void SetImage(int cropNumber);       // the number of a HeroCrop; any other number means Whole
  void SetColorTarget(Image* target);  // the hero copies the colour of this image in each frame
  void PlayIdle1Loop();
  void PlayIdle2AndReturnToIdle1();

  // Settings: for each HeroCrop, the visible rectangle of the hero's picture. The position 0, 0 is at the hero's feet.
  Rect wholeCrop, headCrop, shopCrop, newHeroCrop;
  FIELDS(wholeCrop, headCrop, shopCrop, newHeroCrop)

 protected:
  void OnCreated() override;
  void OnUpdate(float seconds) override;

 private:
  void SetActionTime();  // chooses a random time until the hero waves
  void CopyTintToFigure();
  Widget<FigureImage> figure_{this, "Figure"};
  Widget<ClipPlayer> clipPlayer_{this, "Figure"};
  Handle<Image> tintSource_;
  float secondsUntilIdle2_ = 0;  // game seconds until the hero waves
};

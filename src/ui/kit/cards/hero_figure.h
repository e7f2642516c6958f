// Shows heroes in the user interface. Most heroes are simple pictures. Heroes of the tier Legend are animated: they
// breathe, and wave from time to time.
//
//   ShowHero(*img_Icon, CharacterType::Rose, HeroFrame::Head);
//
// ShowHero adds an animated hero as a child of the image, and hides the image's own picture.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "foundation/ids/character_type.h"
#include "ui/frame/ui_part.h"

// The part of a hero that is visible. SpriteManager::GetCharacterSprite uses the same numbers.
#define HERO_FRAMES(X) X(Whole, -1) X(Head, -2) X(Shop, -3) X(Full, -4)
ENUM(HeroFrame, int, HERO_FRAMES)

void ShowHero(Image& image, CharacterType hero, HeroFrame frame);

// An animated hero. ShowHero creates this component.
class UIItem_Character_SkeletonPosition : public Component {
 public:
  void SetHero(CharacterType hero);
  void SetImage(int frameNumber);      // the number of a HeroFrame; any other number means Whole
  void SetColorTarget(Image* target);  // the hero copies the colour of this image in each frame
  void PlayIdle1Loop();
  void PlayIdle2AndReturnToIdle1();

  // Settings: for each HeroFrame, the visible rectangle of the hero's picture. The position 0, 0 is at the hero's feet.
  Rect Ld, LdShort, LdShop, LdFull;
  FIELDS(Ld, LdShort, LdShop, LdFull)

 protected:
  void OnCreated() override;
  void OnUpdate(float seconds) override;

 private:
  void SetActionTime();  // chooses a random time until the hero waves
  void CopyColor();
  Widget<FigureImage> figure_{this, "Figure"};
  Widget<ClipPlayer> player_{this, "Figure"};
  Handle<Image> colorSource_;
  float secondsUntilIdle2_ = 0;  // game seconds until the hero waves
};

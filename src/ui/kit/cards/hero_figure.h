// Shows heroes in the user interface. Most heroes are pictures. Heroes of the tier Legend are animated: they breathe,
// and wave from time to time.
//
//   ShowHero(*img_Icon, CharacterType::Rose, HeroFrame::Head);
//
// An animated hero is a child of the image. It is drawn instead of the image's own picture, and has the same colour. It
// is removed when the image shows another hero.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "foundation/ids/character_type.h"
#include "ui/frame/ui_part.h"

// The visible part of the hero. The numbers are the same as in SpriteManager::GetCharacterSprite.
#define HERO_FRAMES(X) X(Whole, -1) X(Head, -2) X(Shop, -3) X(Full, -4)
ENUM(HeroFrame, int, HERO_FRAMES)

void ShowHero(Image& image, CharacterType hero, HeroFrame frame);

// An animated hero.
class UIItem_Character_SkeletonPosition : public Component {
 public:
  void SetHero(CharacterType hero);
  void SetImage(int step);             // `step` is the number of a HeroFrame; any other number means Whole
  void SetColorTarget(Image* target);  // the hero takes the colour of this image in each frame
  void PlayIdle1Loop();
  void PlayIdle2AndReturnToIdle1();

  // Settings: the visible rectangle of a hero for each HeroFrame, in units of the art, measured from the hero's feet.
  Rect Ld, LdShort, LdShop, LdFull;
  FIELDS(Ld, LdShort, LdShop, LdFull)

 protected:
  void OnCreated() override;
  void Frame(float seconds) override;

 private:
  void SetActionTime();
  void CopyColor();
  Widget<FigureImage> figure_{this, "Figure"};
  Widget<ClipPlayer> player_{this, "Figure"};
  Handle<Image> colorSource_;
  float timeUntilWave_ = 0;  // game seconds until the hero waves
};

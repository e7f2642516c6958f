// Heroes in the user interface. Most are pictures. Legends are animated: they breathe, and wave now and then.
//
//   ShowHero(*img_Icon, CharacterType::Rose, HeroFrame::Head);
//
// The figure replaces the picture of the image and takes its colour. It is removed when the image gets another hero.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "foundation/ids/character_type.h"
#include "ui/frame/ui_part.h"

// Which part of the hero is visible. The numbers are those of SpriteManager::GetCharacterSprite.
#define HERO_FRAMES(X) X(Whole, -1) X(Head, -2) X(Shop, -3) X(Full, -4)
ENUM(HeroFrame, int, HERO_FRAMES)

void ShowHero(Image& image, CharacterType hero, HeroFrame frame);

class UIItem_Character_SkeletonPosition : public Component {
 public:
  void SetHero(CharacterType hero);
  void SetImage(int step);  // a HeroFrame; any other number is Whole
  void SetColorTarget(Image* target);
  void PlayIdle1Loop();
  void PlayIdle2AndReturnToIdle1();

  // settings: the visible part of a hero for each HeroFrame, in units of art from the feet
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
  Handle<Image> target_;
  float actionTime_ = 0;  // game seconds until it waves
};

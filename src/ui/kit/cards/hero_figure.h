// Heroes in the interface. A legend is alive where the others have a picture: it breathes, and waves now and then.
//
//   ShowHero(*img_Icon, CharacterType::Rose, HeroFrame::Head);
//
// The figure stands in the place of the image, takes its colour, and goes when another hero is shown there.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "foundation/ids/character_type.h"
#include "ui/frame/ui_part.h"

// How much of the hero is seen, by the numbers that pictures of heroes are asked for with.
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

  // settings: the part of a hero that fills each frame, in units of art from its feet
  Rect Ld, LdShort, LdShop, LdFull;
  FIELDS(Ld, LdShort, LdShop, LdFull)

 protected:
  void Created() override;
  void Frame(float seconds) override;

 private:
  void SetActionTime();
  void CopyColor();
  Widget<FigureImage> figure_{this, "Figure"};
  Widget<ClipPlayer> player_{this, "Figure"};
  Handle<Image> target_;
  float actionTime_ = 0;  // game seconds until it waves
};

/*
 * Shows a hero as a still picture or, for the tier Legend, as an animated child of the image.
 * ShowHero can be called again for the same image: it finds an earlier child by its name, and
 * keeps, creates or destroys it as the new hero requires. The animated hero counts down a random
 * time to its second idle clip, and the end of that clip starts the first clip and a new
 * countdown.
 */
#include "ui/kit/cards/hero_figure.h"

#include "foundation/values/game_random.h"
#include "tables/character.h"

COMPONENT(UIItem_Character_SkeletonPosition)

void ShowHero(Image& image, CharacterType hero, HeroCrop crop) {
  using AnimatedHero = UIItem_Character_SkeletonPosition;
  constexpr std::string_view objectName = "Skeleton";
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(hero);
  // A hero without an entry in the table is shown as a still picture.
  const bool isAnimated = heroData && heroData->Tier == Tier::Legend;
  AnimatedHero* animatedHero = image.Owner().Find<AnimatedHero>(objectName);
  // The pointer is cleared because the code below uses it to tell whether there is an animated
  // hero.
  if (animatedHero && !isAnimated) animatedHero->Owner().Destroy(), animatedHero = nullptr;
  if (!animatedHero && isAnimated) {
    Object& object = CreateObject("layouts/cells/hero-figure", image.Owner());
    object.SetName(std::string(objectName));
    animatedHero = object.Get<AnimatedHero>();
  }
  image.SetPicture(SpriteManager::GetCharacterSprite(hero, int(crop)));
  // Only the Image is disabled, not its object, because the animated hero is a child of that
  // object.
  image.SetEnabled(!animatedHero);
  if (!animatedHero) return;
  animatedHero->SetHero(hero);
  animatedHero->SetImage(int(crop));
  animatedHero->SetColorTarget(&image);
}

void UIItem_Character_SkeletonPosition::OnCreated() {
  Listen(clipPlayer_->ended, [this] {  // only the clip "idle 2" ends, because "idle 1" loops
    PlayIdle1Loop();
    SetActionTime();
  });
  SetActionTime();
}

void UIItem_Character_SkeletonPosition::SetHero(CharacterType hero) {
  // Takes the whole picture for each crop, because SetImage only selects the visible rectangle of
  // it.
  figure_->SetArt(SpriteManager::GetCharacterSprite(hero, int(HeroCrop::Whole)));
}

void UIItem_Character_SkeletonPosition::SetImage(int cropNumber) {
  const HeroCrop crop{cropNumber};
  figure_->view = crop == HeroCrop::NewHero ? newHeroCrop
                  : crop == HeroCrop::Shop  ? shopCrop
                  : crop == HeroCrop::Head  ? headCrop
                                            : wholeCrop;
  Box& box = Box::GetOrAdd(Owner());
  box.clipsChildren = crop == HeroCrop::Head;  // hides the rest of the body
  box.MarkLayoutDirty();
}

void UIItem_Character_SkeletonPosition::SetColorTarget(Image* target) {
  tintSource_ = target;
  // Copied at once, so that the figure has the right colour before its first update.
  CopyTintToFigure();
}

void UIItem_Character_SkeletonPosition::CopyTintToFigure() {
  if (tintSource_) figure_->tint = tintSource_->tint;
}

void UIItem_Character_SkeletonPosition::PlayIdle1Loop() { clipPlayer_->Play("ui/hero#idle 1"); }
void UIItem_Character_SkeletonPosition::PlayIdle2AndReturnToIdle1() { clipPlayer_->Play("ui/hero#idle 2"); }

void UIItem_Character_SkeletonPosition::SetActionTime() {
  constexpr float minSeconds = 5, maxSeconds = 15;
  secondsUntilIdle2_ = GetRandom().Float(minSeconds, maxSeconds);
}

void UIItem_Character_SkeletonPosition::OnUpdate(float seconds) {
  CopyTintToFigure();
  secondsUntilIdle2_ -= seconds;
  if (secondsUntilIdle2_ >= 0) return;
  PlayIdle2AndReturnToIdle1();
  // Without a new waiting time, each following update would start "idle 2" again before it could
  // end.
  constexpr float secondsUntilNextIdle2 = 30;  // replaced by SetActionTime when "idle 2" ends
  secondsUntilIdle2_ = secondsUntilNextIdle2;
}

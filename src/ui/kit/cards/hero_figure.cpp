#include "ui/kit/cards/hero_figure.h"

#include "foundation/values/chance.h"
#include "media/sprite_manager.h"
#include "tables/character.h"

COMPONENT(UIItem_Character_SkeletonPosition)

void ShowHero(Image& image, CharacterType hero, HeroFrame frame) {
  using Alive = UIItem_Character_SkeletonPosition;
  constexpr std::string_view name = "Skeleton";
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
  const bool isAlive = row && row->Tier == Tier::Legend;
  Alive* figure = image.Owner().Find<Alive>(name);
  if (figure && !isAlive) figure->Owner().Destroy(), figure = nullptr;
  if (!figure && isAlive) {
    Object& made = Make("layouts/cells/hero-figure", image.Owner());
    made.SetName(std::string(name));
    figure = made.Get<Alive>();
  }
  image.SetPicture(SpriteManager::GetCharacterSprite(hero, int(frame)));
  image.SetEnabled(!figure);
  if (!figure) return;
  figure->SetHero(hero);
  figure->SetImage(int(frame));
  figure->SetColorTarget(&image);
}

void UIItem_Character_SkeletonPosition::OnCreated() {
  Listen(player_->ended, [this] {  // only the second idle ends
    PlayIdle1Loop();
    SetActionTime();
  });
  SetActionTime();
}

void UIItem_Character_SkeletonPosition::SetHero(CharacterType hero) {
  figure_->SetFigure(SpriteManager::GetCharacterSprite(hero, int(HeroFrame::Whole)));
}

void UIItem_Character_SkeletonPosition::SetImage(int step) {
  const HeroFrame frame{step};
  figure_->view = frame == HeroFrame::Full   ? LdFull
                  : frame == HeroFrame::Shop ? LdShop
                  : frame == HeroFrame::Head ? LdShort
                                             : Ld;
  // Where only the head is seen, the rest of the body must not look out below.
  Box& box = Box::GetOrAdd(Owner());
  box.clips = frame == HeroFrame::Head;
  box.MarkLayoutDirty();
}

void UIItem_Character_SkeletonPosition::SetColorTarget(Image* target) {
  target_ = target;
  CopyColor();
}

void UIItem_Character_SkeletonPosition::CopyColor() {
  if (target_) figure_->tint = target_->tint;
}

void UIItem_Character_SkeletonPosition::PlayIdle1Loop() { player_->Play("ui/hero#idle 1"); }
void UIItem_Character_SkeletonPosition::PlayIdle2AndReturnToIdle1() { player_->Play("ui/hero#idle 2"); }

void UIItem_Character_SkeletonPosition::SetActionTime() { actionTime_ = GetRandom().Float(5, 15); }

void UIItem_Character_SkeletonPosition::Frame(float seconds) {
  CopyColor();
  actionTime_ -= seconds;
  if (actionTime_ >= 0) return;
  PlayIdle2AndReturnToIdle1();
  actionTime_ = 30;  // until it has waved
}

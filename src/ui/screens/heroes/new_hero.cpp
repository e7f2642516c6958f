/*
 * Presents a hero that the player has received, in a layout chosen by the hero's tier. OpenFor
 * passes its arguments on to OnEnter, which fills the popup and keeps the callback until Destroy
 * runs it. A tap first skips a running animation, and only a tap without one closes the popup.
 */
#include "ui/screens/heroes/new_hero.h"

#include <fmt/format.h>

#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"

POPUP(UIPopup_NewHeroInfo_Normal)
POPUP(UIPopup_NewHeroInfo_Rare)
POPUP(UIPopup_NewHeroInfo_Epic)
POPUP(UIPopup_NewHeroInfo_Legend)

NewHeroPopup* NewHeroPopup::OpenFor(CharacterType hero, CurrencyType paidCurrency, std::function<void()> onClosed,
                                    int cardCount, bool isNew) {
  switch (GetHeroTier(hero)) {
    case Tier::Normal: return UIPopup_NewHeroInfo_Normal::Open(hero, paidCurrency, onClosed, cardCount, isNew);
    case Tier::Rare: return UIPopup_NewHeroInfo_Rare::Open(hero, paidCurrency, onClosed, cardCount, isNew);
    case Tier::Epic: return UIPopup_NewHeroInfo_Epic::Open(hero, paidCurrency, onClosed, cardCount, isNew);
    case Tier::Legend: return UIPopup_NewHeroInfo_Legend::Open(hero, paidCurrency, onClosed, cardCount, isNew);
  }
  // A tier without a layout opens nothing, and onClosed isn't called then.
  return nullptr;
}

void NewHeroPopup::OnEnter(CharacterType hero, CurrencyType paidCurrency, std::function<void()> onClosed, int cardCount,
                           bool isNew) {
  onClosed_ = std::move(onClosed);
  if (const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(hero)) {
    ApplyTierSkins(Owner(), heroData->Tier);
    txt_Name->SetText(heroData->Name());
    txt_Desc->SetText(heroData->Desc());
    img_Type->SetPicture(SpriteManager::GetTypeSprite(heroData->Type));
  }
  txt_Speech->SetText(Translate(fmt::format("Character_Comment_{}", int(hero))));
  img_Bell->SetPicture(SpriteManager::GetSprite(paidCurrency));
  ShowHero(*img_Character, hero, HeroCrop::NewHero);
  // A single card needs no count, so "x2" is the first one shown.
  go_Cards->SetActive(cardCount > 1);
  txt_Cards->SetText(fmt::format("x{}", cardCount));
  // The caller's flag alone isn't enough: the player's data must also list the hero as new.
  go_New->SetActive(isNew && UserDataManager::UserHeroData.IsNewHeroCard(hero));
}

void NewHeroPopup::Destroy() {
  // The callback moves to a local variable, so it stays valid even if the call changes onClosed_.
  // An empty callback is skipped.
  if (const std::function<void()> onClosed = std::move(onClosed_)) onClosed();
}

// Returns false if nothing was playing, which tells OnClick_SkipDelays to close the popup.
bool NewHeroPopup::TrySkipAnimations() {
  const ClipPlayer* clipPlayer = Owner().Get<ClipPlayer>();
  if (!clipPlayer || !clipPlayer->IsPlaying()) return false;
  SkipAnimations(Owner());
  return true;
}

void NewHeroPopup::OnClick_SkipDelays() {
  if (!TrySkipAnimations()) Close();
}

// The popup that introduces a hero whom the player has just got. Each tier has its own popup:
//
//   OpenPopup("UIPopup_NewHeroInfo_" + Name(row->Tier), hero, CurrencyType::HeroTicket_Gold,
//   std::function<void()>(next));
#pragma once

#include <functional>

#include "engine/view/clip.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "ui/frame/popup.h"

class NewHeroPopup : public IUIPopup {
 public:
  // `currency` is what the hero was recruited with. `onClosed` is called after the popup has closed. `cardCount` is the
  // number of cards of this hero that the player got at once. `isNew` allows the sign for new heroes.
  void OnEnter(CharacterType hero, CurrencyType currency, std::function<void()> onClosed = {}, int cardCount = 1,
               bool isNew = true);
  void Destroy() override;
  bool TrySkipAnimations() override;

 private:
  void OnClick_SkipDelays();  // ends the animation; if none is playing, closes the popup
  WIDGET(Object, go_New)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(Label, txt_Speech)
  WIDGET(Image, img_Type)
  WIDGET(Image, img_Character)
  WIDGET(Image, img_Bell)
  WIDGET(Object, go_Cards)
  WIDGET(Label, txt_Cards)
  CLICKS(OnClick_SkipDelays)
  std::function<void()> onClosed_;
};

class UIPopup_NewHeroInfo_Normal : public UIPopup<UIPopup_NewHeroInfo_Normal, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Rare : public UIPopup<UIPopup_NewHeroInfo_Rare, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Epic : public UIPopup<UIPopup_NewHeroInfo_Epic, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Legend : public UIPopup<UIPopup_NewHeroInfo_Legend, NewHeroPopup> {};

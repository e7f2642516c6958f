// A hero who just came to the player introduces himself. Each tier has a popup of its own name:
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
  // `currency` paid for him; `end` comes when the popup has closed. So many `cards` of him came, which are his first
  // ones if he `isNew`.
  void OnEnter(CharacterType hero, CurrencyType currency, std::function<void()> end = {}, int cards = 1,
               bool isNew = true);
  void Destroy() override;
  bool TrySkipAnimations() override;

 private:
  void OnClick_SkipDelays();  // shows all at once, then closes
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
  std::function<void()> end_;
};

class UIPopup_NewHeroInfo_Normal : public UIPopup<UIPopup_NewHeroInfo_Normal, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Rare : public UIPopup<UIPopup_NewHeroInfo_Rare, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Epic : public UIPopup<UIPopup_NewHeroInfo_Epic, NewHeroPopup> {};
class UIPopup_NewHeroInfo_Legend : public UIPopup<UIPopup_NewHeroInfo_Legend, NewHeroPopup> {};

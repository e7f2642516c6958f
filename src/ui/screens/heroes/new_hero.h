// The popup that introduces a hero whom the player has just recruited. Each tier has its own popup, which
// NewHeroPopup::OpenFor chooses.
#pragma once

#include <functional>

#include "engine/view/clip.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "ui/frame/popup.h"

class NewHeroPopup : public IUIPopup {
 public:
  // Opens the popup for the hero's tier. `paidCurrency` is the currency that the player has paid. `cardCount` is the
  // number of cards that he got. Returns null if the layout is missing.
  static NewHeroPopup* OpenFor(CharacterType hero, CurrencyType paidCurrency, std::function<void()> onClosed = {},
                               int cardCount = 1, bool isNew = true);
  void OnEnter(CharacterType hero, CurrencyType paidCurrency, std::function<void()> onClosed, int cardCount,
               bool isNew);
  void Destroy() override;
  bool TrySkipAnimations() override;

 private:
  void OnClick_SkipDelays();  // ends the animation; if no animation is playing, closes the popup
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

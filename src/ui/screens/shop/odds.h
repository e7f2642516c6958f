// The chances of a recruit: everybody and everything that may come, tier by tier.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/grouped_list.h"

struct GotchaTableData {
  CharacterType hero = CharacterType::None;
  int relic = 0;                               // if it is no hero
  CurrencyType currency = CurrencyType::None;  // if it is neither
  float ratio = 0;                             // in percent
};

// By tier, from Normal up; a tier that can't come is empty. Of legends come pieces.
std::vector<std::vector<GotchaTableData>> GetDropRates(CurrencyType recruit);

class UIPopup_HeroRecruit_GotchaTable_Item : public UIPart {
 public:
  void UpdateData(const GotchaTableData& data, Tier tier);

 private:
  WIDGET(Image, img_Ground)
  WIDGET(Image, img_Icon)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Ratio)
};

class UIPopup_HeroRecruit_GotchaTable : public UIPopup<UIPopup_HeroRecruit_GotchaTable> {
 public:
  void OnEnter(std::string title, CurrencyType recruit);

 private:
  WIDGET(Label, txt_Title)
  WIDGET(Image, img_Recruit)
  WIDGET(UIGroupedList, infiniteScroll)
};

// The popup with the chances of a recruitment. It lists all heroes, relics or currencies that the player can get.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/grouped_list.h"

// One possible result of a recruitment: a hero, a relic or a currency.
struct GotchaTableData {
  CharacterType hero = CharacterType::None;
  int relic = 0;  // ID in the table, or 0 if the result isn't a relic
  CurrencyType currency = CurrencyType::None;
  float ratio = 0;  // chance in percent
};

// Returns what the player can get from a recruitment of this type, with the chances. There is one list per tier, from
// Normal to Legend.
std::vector<std::vector<GotchaTableData>> GetDropsByTier(CurrencyType recruitType);

class UIPopup_HeroRecruit_GotchaTable_Item : public UIPart {
 public:
  void UpdateData(const GotchaTableData& drop, Tier tier);

 private:
  WIDGET(Image, img_Ground)
  WIDGET(Image, img_Icon)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Ratio)
};

class UIPopup_HeroRecruit_GotchaTable : public UIPopup<UIPopup_HeroRecruit_GotchaTable> {
 public:
  void OnEnter(std::string title, CurrencyType recruitType);

 private:
  WIDGET(Label, txt_Title)
  WIDGET(Image, img_Recruit)
  WIDGET(UIGroupedList, infiniteScroll)
};

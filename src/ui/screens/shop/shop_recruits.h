// The widgets of the shop that recruit heroes and relics: bells, relic boxes, the audition, and the button of the
// Miracle Box.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/shop/shop_items.h"

std::string GetRecruitTitleKey(CurrencyType recruit);  // for Translate
// Says after how many more draws a reward of a high tier is guaranteed. Empty if there is no such guarantee.
std::string MakePityText(CurrencyType recruit);
std::string FormatPercent(float percent);  // "14.5%", "2%"
// The key of the text that describes the random reward of the Miracle Box: a hero, or a soul stone if no hero needs
// cards any more.
std::string GetSurpriseTextKey();

// A bell or a relic box: its chances, the guarantee of a high tier, and a button. The button offers the largest number
// of draws that the player can pay with his tickets. Layouts may contain only the button.
class UIItem_Shop_Gotcha : public ShopItem {
 public:
  struct SetItem {
    int MinPrice = 0;  // offered if the player has at least this many tickets and can pay the price
    std::string ShopID;
    FIELDS(MinPrice, ShopID)
  };
  std::vector<SetItem> items;
  FIELDS(items)
  void Refresh() override;
  bool CanPay() const;  // whether the player can pay the offer that is shown

 protected:
  void OnCreated() override;
  void OnShown() override { Refresh(); }  // the number of tickets may have changed while this was hidden

 private:
  const SetItem& GetOffer() const;
  void ShowChances(CurrencyType recruit);
  void OnClick_Buy();
  void OnClick_Info();
  OPTIONAL_WIDGET(Label, txt_Title)
  OPTIONAL_WIDGET(Label, txt_PitySystem)
  OPTIONAL_WIDGETS(Object, go_Tiers)  // for each tier, beginning with Normal
  OPTIONAL_WIDGETS(Label, txt_Ratios)
  WIDGET(UIBuyButton, buy)
  OPTIONAL_WIDGET(Object, go_Noti)    // shown if the player can pay
  OPTIONAL_WIDGET(Object, go_Advert)  // button for a draw that costs an advert
  CLICKS(OnClick_Buy, OnClick_Info)
};

// One of the three places of the audition. Shows a hero, or pieces in place of a legendary hero. The place of a hero
// who was recruited is covered by a lid.
class UIAuditionHero : public UIPart {
 public:
  void Show(CharacterType hero, bool isAvailable);  // `isAvailable`: the hero wasn't recruited yet
  void ShowProgress();                              // shows the player's progress with this hero
  void ShowCurrency(CurrencyType type);             // in place of the hero
  void SetCover(bool isCovered);                    // closes or removes the lid with an animation
  void SetLight(bool isLit);
  void Cheer();
  void OnClick_Slot();  // opens the details of the hero or the pieces

 private:
  WIDGET(Object, Spotlight)
  WIDGET(FigureImage, Figure)
  WIDGET(Image, Piece)
  WIDGET(Object, go_LevelNew)  // shown if the player doesn't own the hero
  WIDGET(UIHeroProgress, Progress)
  WIDGET(Object, Sparks)
  WIDGET(Object, Cover)
  CLICKS(OnClick_Slot)
  CharacterType hero_ = CharacterType::None;
  bool isHeroVisible_ = false;  // false for legends and recruited heroes
};

// The audition on the page of the shop. When the time of its three heroes is over, the curtain closes and three others
// appear.
class UIItem_Shop_HeroRecruitList_Special : public ShopItem {
 public:
  void OnEnter() override {}
  void Refresh() override { Refresh(false); }
  void Refresh(bool onEnterPage);
  Object& RecruitButton() const { return *go_RecruitButton; }

 protected:
  void OnCreated() override;

 private:
  void SetNoti();
  void OnClick_OpenPopup();
  WIDGETS(UIAuditionHero, characterSlots)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, go_RecruitButton)
  WIDGET(Object, go_Noti)
  WIDGET(ClipPlayer, ani_Transition)
  CLICKS(OnClick_OpenPopup)
};

// Opens the Miracle Box.
class UIItem_Shop_Exchange : public ShopItem {
 public:
  void Refresh() override;

 protected:
  void OnCreated() override;
  void OnShown() override { Refresh(); }

 private:
  void OnClick_Button();
  WIDGET(Label, txt_Surprise)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Button)
};

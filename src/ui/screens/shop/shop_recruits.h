// Where the shop recruits: bells and boxes of relics, the audition's stage, and the way to the exchange.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/screens/shop/shop_items.h"

std::string RecruitTitle(CurrencyType recruit);  // the key of its text
std::string PityText(CurrencyType recruit);      // when a good one is due at the latest; "" if nothing is promised
std::string DropRateText(float percent);         // "14.5%", "2%"
std::string SurpriseKey();                       // what the Miracle Box's surprise is: a hero, or a spirit of his

// A bell or a box: its chances, when a good one is due, and the largest number of draws that the player's tickets pay.
// Where it stands beside what was drawn, the button is enough.
class UIItem_Shop_Gotcha : public ShopItem {
 public:
  struct SetItem {
    int MinPrice = 0;  // offered from so many tickets on, if they pay it
    std::string ShopID;
    FIELDS(MinPrice, ShopID)
  };
  std::vector<SetItem> items;
  FIELDS(items)
  void Refresh() override;
  bool CanPay() const;  // there are tickets for one more

 protected:
  void OnCreated() override;
  void OnShown() override { Refresh(); }  // he may have bought tickets elsewhere

 private:
  const SetItem& Offered() const;
  void ShowOdds(CurrencyType recruit);
  void OnClick_Buy();
  void OnClick_Info();
  OPTIONAL_WIDGET(Label, txt_Title)
  OPTIONAL_WIDGET(Label, txt_PitySystem)
  OPTIONAL_WIDGETS(Object, go_Tiers)  // one each, from Normal on
  OPTIONAL_WIDGETS(Label, txt_Ratios)
  WIDGET(UIBuyButton, buy)
  OPTIONAL_WIDGET(Object, go_Noti)    // there are tickets
  OPTIONAL_WIDGET(Object, go_Advert)  // the draw that an advert pays
  CLICKS(OnClick_Buy, OnClick_Info)
};

// A place on the stage: the hero, or the piece that a legend gives. Who was recruited has left an empty plate.
class UIShopPerformer : public UIPart {
 public:
  void Show(CharacterType hero, bool isGone);
  void ShowGrowth();                     // how far the player has brought him by now
  void ShowCurrency(CurrencyType type);  // that came instead
  void SetCover(bool isCovered);         // the lid falls, or flies off
  void SetLight(bool isLit);
  void Cheer();
  void OnClick_Slot();  // tells who, or what, stands there

 private:
  WIDGET(Object, Beam)
  WIDGET(FigureImage, Figure)
  WIDGET(Image, Piece)
  WIDGET(Object, go_LevelNew)  // whom the player hasn't met
  WIDGET(UIHeroProgress, Progress)
  WIDGET(Object, Sparks)
  WIDGET(Object, Cover)
  CLICKS(OnClick_Slot)
  CharacterType hero_ = CharacterType::None;
  bool isThere_ = false;  // in person
};

// The audition's three heroes. When their time is over the curtain falls, and others stand there.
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
  WIDGETS(UIShopPerformer, characterSlots)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, go_RecruitButton)
  WIDGET(Object, go_Noti)
  WIDGET(ClipPlayer, ani_Transition)
  CLICKS(OnClick_OpenPopup)
};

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

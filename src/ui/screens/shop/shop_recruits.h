// The widgets of the shop that recruit heroes and relics: bells, relic boxes, the audition, and the button of the
// Miracle Box.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/shop/shop_items.h"

std::string GetRecruitTitleKey(CurrencyType recruitType);  // for Translate
// Returns a text with the number of draws until a guaranteed reward. Without a guarantee, the text is empty.
std::string MakePityText(CurrencyType recruitType, bool isOnLightBackground);
std::string FormatPercent(float percent);  // "14.5%", "2%"
// Returns the translation key of the text about the random reward of the Miracle Box.
std::string GetSurpriseTextKey();

// Sells random heroes or relics. The button shows the largest offer that the player can pay for.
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
  bool CanPay() const;  // whether the player can pay for the offer of the button

 protected:
  void OnCreated() override;
  void OnShown() override { Refresh(); }  // hidden widgets don't notice that the number of tickets changes

 private:
  const SetItem& GetLargestAffordableSetItem() const;
  void ShowDropRates(CurrencyType recruitType);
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

// Shows one of the three heroes of the audition, or the currency that the player gets instead of the hero's cards. A
// cover hides a hero who was already recruited.
class UIAuditionHero : public UIPart {
 public:
  void Show(CharacterType hero, bool isAvailable);  // `isAvailable`: the player can still recruit the hero
  void ShowReward();                                // must be called when the player's progress has changed
  void SetCovered(bool isCovered);                  // closes or opens the cover with an animation
  void SetLight(bool isLit);
  void Cheer();
  void OnClick_Slot();  // opens the details of the hero or the currency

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
  bool isAvailable_ = false;
};

// If the audition gives a currency instead of this hero's cards, returns this currency. Otherwise returns None. Legends
// are given as pieces, and fully awakened heroes as soul stones.
CurrencyType GetAuditionCurrency(CharacterType hero);

// The audition on the shop page. It shows three heroes for a limited time, then three other heroes.
class UIItem_Shop_HeroRecruitList_Special : public ShopItem {
 public:
  void OnEnter() override {}
  void Refresh() override { Refresh(false); }
  void Refresh(bool onEnterPage);  // if `onEnterPage` is true and no heroes are on offer, offers three random heroes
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

// The button that opens the Miracle Box.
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

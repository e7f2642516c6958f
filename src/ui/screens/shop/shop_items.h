// What the shop offers: products, packages and the daily market. Each cell stands wherever a layout puts it, on the
// page or in a popup, and draws itself anew whenever an offer has changed.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"
#include "playerdata/saving/hooks.h"
#include "tables/shop.h"
#include "ui/kit/amounts/buy_button.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/cards/hero_progress.h"

class ShopItem : public UIPart {
 public:
  virtual void OnEnter() { Refresh(); }  // the player comes to see it
  virtual void Refresh() = 0;

 protected:
  void OnCreated() override;  // an override calls it
};
void EnterShopItems(const Object& screen);  // all below it

// One thing, or some of a kind: a hero's head, a relic, or a currency. A tap tells more about it. The cards of a hero
// who is fully awake are shown as the spirits that they become.
class UIItem_Shop_Reward : public UICurrency {
 public:
  void Show(CurrencyType type, const std::vector<BigInteger>& entries);  // as in RewardLists
  void OnClick_Currency() override;

 protected:
  void OnCreated() override;

 private:
  OPTIONAL_WIDGET(Image, img_Ground)    // takes the tier of a hero or relic
  OPTIONAL_WIDGET(Object, go_LevelNew)  // a hero whom the player hasn't met
  OPTIONAL_WIDGET(UIHeroProgress, Progress)
  WIDGET(Image, img_Currency)
  OPTIONAL_WIDGET(Label, txt_Currency)
  CurrencyType type_ = CurrencyType::None, kind_ = CurrencyType::None;  // what is offered, and what it brings
  int id_ = 0;                                                          // of a hero or relic
  std::vector<BigInteger> entries_;
};

// A product with a price: for money, tickets, an advert, or in the phone's store.
class UIItem_Shop_SlotItem : public ShopItem {
 public:
  std::string shopID;
  FIELDS(shopID)
  void Refresh() override;

 private:
  void OnClick_Buy();
  WIDGET(UIBuyButton, buy)
  OPTIONAL_WIDGET(Image, img_Reward)
  OPTIONAL_WIDGET(Label, txt_Reward)  // with both that follow
  OPTIONAL_WIDGET(Object, go_Discount)
  OPTIONAL_WIDGET(Label, txt_Discount)
  CLICKS(OnClick_Buy)
};

// Several things for one price. The package's row says whether it is sold once, again after a while, or only for some
// time; the settings say who gets to see it.
class UIItem_Shop_Package : public ShopItem {
 public:
  void OnEnter() override;
  void Refresh() override;

  std::string shopID;
  bool needsLevel = false;                         // of the player: its row's Condition
  StageType dungeonType = StageType::Normal;       // it has to be open
  CurrencyType mainItemType = CurrencyType::None;  // the player has had one
  TutorialType tutorial = TutorialType::None;      // it has been taught
  FIELDS(shopID, needsLevel, dungeonType, mainItemType, tutorial)

 protected:
  void OnCreated() override;

 private:
  bool IsOffered(const TableShopPackageData& package) const;
  void ShowRewards(const TableShopPackageData& package);
  void ShowCount(const TableShopPackageData& package, int left);
  void OnClick_Buy();
  WIDGET(UIBuyButton, buy)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Count)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, go_Time)
  OPTIONAL_WIDGET(Image, img_Character)
  OPTIONAL_WIDGET(Object, go_Effects)            // of a hero's tier
  OPTIONAL_WIDGET(UIItem_Shop_Reward, MainItem)  // what it is about, apart from the others
  OPTIONAL_WIDGETS(UIItem_Shop_Reward, items)
  CLICKS(OnClick_Buy)
};

// The offers of the moment: a package for each that runs only for a while, the newest last.
class UIOutGame_Shop_Content_HeroAllinone : public ShopItem {
 public:
  void Refresh() override;
};

// One of the six offers of the daily market.
class UIItem_Shop_SlotItem_DailyShop : public ShopItem {
 public:
  int ShopItemNo = 1;
  FIELDS(ShopItemNo)
  void Refresh() override;

 protected:
  void OnCreated() override;

 private:
  void OnClick_Buy();
  WIDGET(UIItem_Shop_Reward, reward)
  WIDGET(UIBuyButton, buy)
  WIDGET(Label, txt_Reward)
  WIDGET(Label, txt_Name)
  WIDGET(Object, go_Discount)
  WIDGET(Label, txt_Discount)
  CLICKS(OnClick_Buy)
};

// Below them: when the next day brings others, and how one gets others now.
class UIItem_Shop_DailySecretShop : public ShopItem {
 public:
  void Refresh() override;

 private:
  void OnClick_Reset_Ads();
  void OnClick_Reset_Currency();
  WIDGET(UITimeLeft, txt_ResetTimer)
  WIDGET(Label, txt_ResetCount_Ads)
  WIDGET(Label, txt_ResetCount_Currency)
  WIDGET(Button, ByAdvert)
  WIDGET(Button, ByMoney)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Reset_Ads, OnClick_Reset_Currency)
};

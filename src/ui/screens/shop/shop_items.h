// The widgets that sell something: products, packages and the offers of the daily shop.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/shop.h"
#include "ui/kit/amounts/buy_button.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/cards/hero_progress.h"

class ShopItem : public UIPart {
 public:
  virtual void OnEnter() { Refresh(); }  // called when the screen with this item is opened
  virtual void Refresh() = 0;

 protected:
  void OnCreated() override;  // an override must call this function
};
void CallOnEnterOfShopItems(const Object& screen);

// Shows a reward of an offer: a hero, a relic, or an amount of a currency. If a hero needs no more cards, shows soul
// stones instead.
class UIItem_Shop_Reward : public UICurrency {
 public:
  void Show(CurrencyType type, const std::vector<BigInteger>& entries);  // `entries` has the format of RewardLists
  void OnClick_Currency() override;

 protected:
  void OnCreated() override;

 private:
  OPTIONAL_WIDGET(Image, img_Ground)    // background in the colour of the hero's or relic's tier
  OPTIONAL_WIDGET(Object, go_LevelNew)  // shown if the player doesn't own the hero
  OPTIONAL_WIDGET(UIHeroProgress, Progress)
  WIDGET(Image, img_Currency)
  OPTIONAL_WIDGET(Label, txt_Currency)
  CurrencyType offeredType_ = CurrencyType::None;  // the type in the offer
  CurrencyType shownType_ = CurrencyType::None;    // Hero, Relic, or the type of a currency, such as a soul stone
  int heroOrRelicId_ = 0;
  std::vector<BigInteger> rewardEntries_;
};

// One product with its price. The player pays with a currency, with tickets, by watching an advert, or with real money.
class UIItem_Shop_SlotItem : public ShopItem {
 public:
  std::string shopID;
  FIELDS(shopID)
  void Refresh() override;

 private:
  void OnClick_Buy();
  WIDGET(UIBuyButton, buy)
  OPTIONAL_WIDGET(Image, img_Reward)
  OPTIONAL_WIDGET(Label, txt_Reward)  // layouts with this widget must also have the next two widgets
  OPTIONAL_WIDGET(Object, go_Discount)
  OPTIONAL_WIDGET(Label, txt_Discount)
  CLICKS(OnClick_Buy)
};

// A package: several rewards for one price.
class UIItem_Shop_Package : public ShopItem {
 public:
  void OnEnter() override;
  void Refresh() override;

  std::string shopID;
  bool needsLevel = false;                         // the player must have reached the level in the column Condition
  StageType dungeonType = StageType::Normal;       // this dungeon must be open
  CurrencyType mainItemType = CurrencyType::None;  // the player must have owned this currency at some time
  TutorialType tutorial = TutorialType::None;      // this tutorial must be done
  FIELDS(shopID, needsLevel, dungeonType, mainItemType, tutorial)

 protected:
  void OnCreated() override;

 private:
  bool IsOffered(const TableShopPackageData& package) const;
  void ShowRewards(const TableShopPackageData& package);
  void ShowRemainingCountAndPrice(const TableShopPackageData& package, int remainingCount);
  void OnClick_Buy();
  WIDGET(UIBuyButton, buy)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Count)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, go_Time)
  OPTIONAL_WIDGET(Image, img_Character)
  OPTIONAL_WIDGET(Object, go_Effects)            // effects in the colour of the hero's tier
  OPTIONAL_WIDGET(UIItem_Shop_Reward, MainItem)  // the main reward, which is shown apart from the other rewards
  OPTIONAL_WIDGETS(UIItem_Shop_Reward, items)
  CLICKS(OnClick_Buy)
};

// The section with the limited-time offers. Shows a package for each active offer, sorted by end time.
class UIOutGame_Shop_Content_HeroAllinone : public ShopItem {
 public:
  void Refresh() override;
};

// One of the six offers of the daily shop.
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

// Shows the time until the daily shop gets new offers. The player can also get new offers at once, with two buttons:
// one plays an advert, the other costs a currency.
class UIItem_Shop_DailySecretShop : public ShopItem {
 public:
  void Refresh() override;

 protected:
  void OnCreated() override;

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

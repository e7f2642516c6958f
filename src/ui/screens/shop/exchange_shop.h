// The popup of the Miracle Box, which exchanges currencies for rewards. Page 1 gives a random hero. On page 2, the
// player selects a hero or a currency. Page 3 gives a fixed currency.
#pragma once

#include "engine/view/clip.h"
#include "shop/exchange.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"

// One exchange: its price, its rewards, and the button that starts it.
class UIExchangeRow : public UIPart {
 public:
  void Refresh(bool isExchangeAnimationRunning, int exchangeCount = 1);
  bool CanPay() const { return GetAffordableExchangeCount(page, exchangeNo) > 0; }

  int page = 1, exchangeNo = 1;
  FIELDS(page, exchangeNo)

 private:
  WIDGET(UICost, Price)
  WIDGETS(UICurrency, Rewards)
  WIDGET(Button, go_Button)
  WIDGET(Object, go_ButtonNoti)
  OPTIONAL_WIDGET(Object, go_Full)  // shown if no hero needs more cards
};

class UIPopup_ExchangeShop : public UIPopup<UIPopup_ExchangeShop> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  void Close() override;   // does nothing while an exchange is animated
  void SetPage(int page);  // does nothing while an exchange is animated

 private:
  void RefreshPage();
  void OnClick_Exchange(int exchangeNo);
  // These two functions change the number of exchanges by one, not the page.
  void OnClick_Prev();
  void OnClick_Next();
  void StartExchange(int exchangeNo, int count, CharacterType selectedHero);
  void ShowPriceAndReward(CurrencyType priceType, CurrencyType rewardType, const std::string& amount);
  void OpenNewHeroPopup();
  void EndExchange();

  WIDGET(ClipPlayer, Box)
  WIDGET(Image, img_Ingredients)
  WIDGET(Image, img_Results)
  WIDGET(Label, txt_Results)
  WIDGETS(Object, Tabs)
  WIDGETS(Object, go_Pages)
  WIDGET(Object, go_Prev)
  WIDGET(Object, go_Next)
  WIDGET(Label, txt_Surprise)  // describes the random reward of page 1
  WIDGET(Label, txt_Count)
  CLICKS(SetPage, OnClick_Exchange, OnClick_Prev, OnClick_Next)

  int currentPage_ = 1;
  int exchangeCount_ = 1;  // how often the exchange of page 3 is made at once
  bool isExchangeAnimationRunning_ = false;
  bool isNewHeroPopupOpen_ = false;
  ExchangeResult shownExchangeResult_;  // the result of the exchange that is being animated
  CurrencyType priceType_ = CurrencyType::None;
  // New heroes from random exchanges. When the popup closes, the player gets offers for these heroes.
  std::vector<CharacterType> newHeroesForOffers_;
};

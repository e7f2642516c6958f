// The Miracle Box: what the player has too much of goes in, something better comes out. Page 1 gives a surprise hero,
// page 2 what he picks, page 3 a finer currency. What a swap brought is his before the box moves; the show only tells.
#pragma once

#include "engine/view/clip.h"
#include "shop/exchange.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"

// One offer: its price, what it gives, and the button that swaps.
class UIExchangeRow : public UIPart {
 public:
  void Refresh(bool isLocked, int count = 1);
  bool CanPay() const { return CountExchanges(page, no) > 0; }

  int page = 1, no = 1;
  FIELDS(page, no)

 private:
  WIDGET(UICost, Price)
  WIDGETS(UICurrency, Rewards)
  WIDGET(Button, go_Button)
  WIDGET(Object, go_ButtonNoti)
  OPTIONAL_WIDGET(Object, go_Full)  // over cards that nobody needs any more
};

class UIPopup_ExchangeShop : public UIPopup<UIPopup_ExchangeShop> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  void Close() override;  // not while the box is at work
  void SetPage(int page);

 private:
  void RefreshPage();
  void OnClick_Exchange(int no);
  void OnClick_Prev();
  void OnClick_Next();
  void Swap(int no, int count, CharacterType chosen);
  void ShowTrade(CurrencyType ingredient, CurrencyType result, const std::string& amount);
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
  WIDGET(Label, txt_Surprise)  // what it promises
  WIDGET(Label, txt_Count)
  CLICKS(SetPage, OnClick_Exchange, OnClick_Prev, OnClick_Next)

  int curPage_ = 1;
  int selectedCount_ = 1;  // of page 3
  bool isLocked_ = false;  // the box is at work
  bool isRevealing_ = false;
  Exchanged got_;  // what it shows
  CurrencyType priceType_ = CurrencyType::None;
  std::vector<CharacterType> newHeroList_;  // came by surprise while this was open
};

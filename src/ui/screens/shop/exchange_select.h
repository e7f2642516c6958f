// What shall the Miracle Box give, and how often? A hero whose cards are still of use, or a currency. Who is touched
// introduces himself below, by what he does at his best.
#pragma once

#include <functional>

#include "engine/view/widgets/list.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/cards/slots.h"

struct ExchangeItemData {
  int Type = 0;  // 1: a currency, 2: a hero; 0: nothing
  int Index = 0;
  CharacterType Hero() const { return Type == 2 ? CharacterType(Index) : CharacterType::None; }
  bool operator==(const ExchangeItemData&) const = default;
};

class UIPopup_ExchangeSelect_Item : public UIItem_Slot_Hero_Currency {
 public:
  void Show(const ExchangeItemData& item, bool isSelected, std::function<void()> select);

 private:
  void OnClick_Slot() override { select_(); }
  WIDGET(Object, go_Select)
  std::function<void()> select_;
};

class UIPopup_ExchangeSelect : public UIPopup<UIPopup_ExchangeSelect> {
 public:
  using Callback = std::function<void(int no, ExchangeItemData selected, int count)>;
  void Initialize() override;
  void OnEnter(int page, int no, Callback exchange = {});

 private:
  void ShowItems();
  void SetExchangeCount();
  void OnClick_Prev();
  void OnClick_Next();
  void OnClick_Exchange();
  void OnClick_Chosen();
  void ShowChosen();

  WIDGET(List, infiniteScroll)
  WIDGET(Image, img_Type)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(Object, go_Info)
  WIDGET(UICost, Price)
  WIDGET(Object, go_Button_Active)
  WIDGET(Object, go_Button_Deactive)
  WIDGET(Label, txt_Number)
  WIDGET(Object, go_Prev)
  WIDGET(Object, go_Next)
  CLICKS(OnClick_Prev, OnClick_Next, OnClick_Exchange, OnClick_Chosen)

  int page_ = 0, no_ = 0, selectedCount_ = 1;
  std::vector<ExchangeItemData> items_;
  ExchangeItemData selected_;
  Callback exchangeCallback_;
};

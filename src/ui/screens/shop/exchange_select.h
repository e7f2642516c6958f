// The popup in which the player selects what the Miracle Box gives, and how often: a hero that still needs cards, or a
// currency. It shows the strongest skill of the selected hero.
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
  void Show(const ExchangeItemData& item, bool isSelected, std::function<void()> onSelect);

 private:
  void OnClick_Slot() override { onSelect_(); }
  WIDGET(Object, go_Select)
  std::function<void()> onSelect_;
};

class UIPopup_ExchangeSelect : public UIPopup<UIPopup_ExchangeSelect> {
 public:
  using Callback = std::function<void(int exchangeNo, ExchangeItemData selected, int count)>;
  void Initialize() override;
  void OnEnter(int page, int exchangeNo, Callback onExchange = {});

 private:
  void ShowItems();
  void SetExchangeCount();
  void OnClick_Prev();
  void OnClick_Next();
  void OnClick_Exchange();
  void OnClick_Chosen();
  void ShowSelected();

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

  int page_ = 0, exchangeNo_ = 0, selectedCount_ = 1;
  std::vector<ExchangeItemData> items_;
  ExchangeItemData selected_;
  Callback onExchange_;
};

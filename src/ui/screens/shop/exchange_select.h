// The popup in which the player selects a reward of the Miracle Box: a hero or a currency. He also selects the number
// of exchanges.
#pragma once

#include <functional>

#include "engine/view/widgets/list.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/cards/slots.h"

struct ExchangeItemData {
  static constexpr int nothing = 0, currency = 1, hero = 2;
  int Type = nothing;
  int Index = 0;  // the value of the CurrencyType or CharacterType
  CharacterType Hero() const { return Type == hero ? CharacterType(Index) : CharacterType::None; }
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
  using ExchangeCallback = std::function<void(int exchangeNo, ExchangeItemData selected, int count)>;
  void Initialize() override;
  void OnEnter(int page, int exchangeNo, ExchangeCallback onExchange = {});

 private:
  void ListSelectableItems();
  void SetExchangeCount();  // limits the number of exchanges to what the player can pay for, and shows it
  void OnClick_Prev();
  void OnClick_Next();
  void OnClick_Exchange();
  void OnClick_Chosen();
  void ShowSelectedItemInfo();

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

  int page_ = 0, exchangeNo_ = 0, exchangeCount_ = 1;
  std::vector<ExchangeItemData> selectableItems_;
  ExchangeItemData selectedItem_;
  ExchangeCallback onExchange_;
};

// One currency or item: its picture, the amount, and a bubble that explains it. Used alone or as a row of a list:
//
//   list->Show(rows.size(), [&](Object& row, int index) { row.Get<UICurrency>()->UpdateData(rows[index]); });
#pragma once

#include <optional>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "ui/frame/ui_part.h"

// How the player can get a profile frame or a name effect.
std::string HowToGet(const struct TableProfileDecorateData* row);

// How a reward is shown, and how much of it comes: the value of a hero or a relic says which one it is.
std::string RewardPicture(CurrencyType type, const BigInteger& value);
std::string RewardCount(CurrencyType type, const BigInteger& value);

struct UICurrencyItemData {
  ::CurrencyType CurrencyType{};
  BigInteger Count;
  std::string CountText;  // for a rift stone: its level
};

class UICurrency : public UIPart {
 public:
  // Shows it, and updates it whenever the player's amount of this currency changes.
  void UpdateData(std::optional<UICurrencyItemData> data);
  virtual void Refresh();
  virtual void Clear() { changed_.End(); }

  // For profile frames and name effects, the value is an index, and the bubble says how to get them.
  void SetCurrency(const UICurrencyItemData& data) { SetCurrency(data.CurrencyType, data.Count, data.CountText); }
  virtual void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText = {});
  virtual void OnClick_Currency();

  bool isBubbleBelow = false;  // setting: the bubble opens below, to leave what is above visible
  FIELDS(isBubbleBelow)

 protected:
  std::optional<UICurrencyItemData> data_;

 private:
  OPTIONAL_WIDGET(Image, img_Currency)
  OPTIONAL_WIDGET(Label, txt_Currency)
  OPTIONAL_WIDGET(Label, txt_Label)
  OPTIONAL_WIDGET(Object, bubblePopupTarget)
  CLICKS(OnClick_Currency)
  std::string title_, desc_;  // of the bubble
  Subscription changed_;
};

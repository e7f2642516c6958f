// A cell that shows the picture and the amount of a currency or item. A tap opens a bubble that explains the currency.
// The cell can be a row of a list:
//
//   list->Show(rows.size(), [&](Object& row, int index) { row.Get<UICurrency>()->UpdateData(rows[index]); });
#pragma once

#include <optional>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "ui/frame/ui_part.h"

// Returns a text that tells the player how to unlock a profile frame or name effect.
std::string GetUnlockText(const struct TableProfileDecorateData* row);

// Return the picture and the amount of a reward. `value` is the amount, or the id of a hero or relic.
std::string GetRewardPicture(CurrencyType type, const BigInteger& value);
std::string GetRewardCountText(CurrencyType type, const BigInteger& value);

struct UICurrencyItemData {
  ::CurrencyType CurrencyType{};
  BigInteger Count;
  std::string CountText;  // only for a rift stone: the text of its level
};

class UICurrency : public UIPart {
 public:
  // Shows `data`, and updates the cell when the player's amount changes. If `data` is empty, the updates end.
  void UpdateData(std::optional<UICurrencyItemData> data);
  virtual void Refresh();
  virtual void Clear() { amountSubscription_.End(); }

  // Shows a currency or item. `value` is the amount, the id of a hero or relic, or the index of a profile frame or name
  // effect.
  void SetCurrency(const UICurrencyItemData& data) { SetCurrency(data.CurrencyType, data.Count, data.CountText); }
  virtual void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText = {});
  virtual void OnClick_Currency();

  bool isBubbleBelow = false;  // whether the bubble opens below the cell, so that the widgets above stay visible
  FIELDS(isBubbleBelow)

 protected:
  std::optional<UICurrencyItemData> data_;

 private:
  OPTIONAL_WIDGET(Image, img_Currency)
  OPTIONAL_WIDGET(Label, txt_Currency)
  OPTIONAL_WIDGET(Label, txt_Label)
  OPTIONAL_WIDGET(Object, bubblePopupTarget)
  CLICKS(OnClick_Currency)
  std::string title_, desc_;  // texts of the bubble
  Subscription amountSubscription_;
};

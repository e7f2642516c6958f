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

// Return the picture and the amount of a reward. For a hero or relic, `value` is its id. For other rewards, `value` is
// the amount.
std::string GetRewardPicture(CurrencyType type, const BigInteger& value);
std::string GetRewardCountText(CurrencyType type, const BigInteger& value);

struct UICurrencyItemData {
  ::CurrencyType CurrencyType{};
  BigInteger Count;
  std::string CountText;  // only for a rift stone: the text of its level
};

class UICurrency : public UIPart {
 public:
  // Shows `data`, and updates the cell when the player's amount of this currency changes. If `data` is empty, the cell
  // is no longer updated.
  void UpdateData(std::optional<UICurrencyItemData> data);
  virtual void Refresh();
  virtual void Clear() { amountSubscription_.End(); }

  // Shows a currency or item. For a hero or relic, `value` is its id. For a profile frame or name effect, `value` is
  // its index. For everything else, `value` is the amount.
  void SetCurrency(const UICurrencyItemData& data) { SetCurrency(data.CurrencyType, data.Count, data.CountText); }
  virtual void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText = {});
  virtual void OnClick_Currency();

  bool isBubbleBelow = false;  // whether the bubble opens below the cell, so that the widgets above stay visible
  FIELDS(isBubbleBelow)

 protected:
  std::optional<UICurrencyItemData> followedCurrency_;

 private:
  OPTIONAL_WIDGET(Image, img_Currency)
  OPTIONAL_WIDGET(Label, txt_Currency)
  OPTIONAL_WIDGET(Label, txt_Label)
  OPTIONAL_WIDGET(Object, bubblePopupTarget)
  CLICKS(OnClick_Currency)
  std::string bubbleTitle_, bubbleDesc_;  // texts of the bubble
  Subscription amountSubscription_;
};

// Shows one currency or item: its picture and amount. A tap opens a bubble that explains it. It is used alone or as a
// row of a list:
//
//   list->Show(rows.size(), [&](Object& row, int index) { row.Get<UICurrency>()->UpdateData(rows[index]); });
#pragma once

#include <optional>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "ui/frame/ui_part.h"

// Returns a text that tells how to unlock this profile frame or name effect.
std::string GetUnlockText(const struct TableProfileDecorateData* row);

// The picture and the amount that are shown for a reward. For heroes and relics, `value` is the id, and the amount
// is 1.
std::string GetRewardPicture(CurrencyType type, const BigInteger& value);
std::string GetRewardCountText(CurrencyType type, const BigInteger& value);

struct UICurrencyItemData {
  ::CurrencyType CurrencyType{};
  BigInteger Count;
  std::string CountText;  // only for a rift stone: the text of its level
};

class UICurrency : public UIPart {
 public:
  // Shows `data`, and updates it whenever the player's amount of this currency changes. Without data, the cell isn't
  // changed.
  void UpdateData(std::optional<UICurrencyItemData> data);
  virtual void Refresh();
  virtual void Clear() { amountSubscription_.End(); }

  // Shows this currency once. For profile frames and name effects, `value` is their index in the table, and the bubble
  // tells how to unlock them.
  void SetCurrency(const UICurrencyItemData& data) { SetCurrency(data.CurrencyType, data.Count, data.CountText); }
  virtual void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText = {});
  virtual void OnClick_Currency();

  bool isBubbleBelow = false;  // whether the bubble opens below the cell, so that it doesn't cover the widgets above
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

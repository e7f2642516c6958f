/*
 * Shows what something costs and whether the player can pay, and keeps both current. Whatever cost
 * is shown goes through ShowIconAndText, which stores the result in isAffordable_ and passes it on
 * to the button through UpdateButtonStyle. Costs that depend on a balance use
 * RunNowAndOnAmountChange and are drawn again on each signal; the others end the subscription
 * first, so that an old currency can't overwrite them. A button with several costs has one shared
 * skin, which turns cream as soon as one visible cost is too high.
 */
#include "ui/kit/amounts/cost.h"

#include <algorithm>

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "ui/frame/error_shake.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UICost)

using Function::MoneyFormatter::GetMoneyString;

namespace {
// Makes a button cream-coloured while the player can't pay. Stores the button's normal pictures and text styles, and
// restores them when the player can pay again.
class AffordabilitySkin : public Component {
 public:
  // Acts only when the state changes, because a second call with false would store the cream look
  // as the normal one. The normal look is read again at each change to false, so pictures and
  // styles set in between are kept.
  void Show(bool canPay) {
    const bool couldPay = std::exchange(canPay_, canPay);
    if (canPay == couldPay) return;
    Image& image = *Owner().Get<Image>();
    Button& button = *Owner().Get<Button>();
    if (canPay) {
      image.SetPicture(picture_);
      button.pressedPicture = pressedPicture_;
      for (const auto& [label, style] : styles_)
        if (label) label->SetStyle(style);
      return;
    }
    picture_ = image.picture;
    pressedPicture_ = button.pressedPicture;
    image.SetPicture("ui/button");
    button.pressedPicture = "ui/button-pressed";
    styles_.clear();
    for (Label* label : Owner().GetAllInTree<Label>(includeHidden)) {
      // Labels without an outline keep their style and aren't stored, so restoring doesn't touch
      // them either.
      if (label->style.outline == 0) continue;
      styles_.emplace_back(*label, label->style);
      TextStyle plain = label->style;
      plain.outline = 0;
      const bool isPrice = label->tint != Color();  // UICost tints only the label of the price
      if (!isPrice) plain.color = SpriteManager::GetCurrencyColor(true);
      label->SetStyle(plain);
    }
  }

 private:
  bool canPay_ = true;
  std::string picture_, pressedPicture_;
  std::vector<std::pair<Handle<Label>, TextStyle>> styles_;
};
COMPONENT(AffordabilitySkin)
}  // namespace

void SetAffordableStyle(Object& button, bool canPay) {
  AffordabilitySkin* skin = button.Get<AffordabilitySkin>();
  // The skin is added at the first cost that can't be paid; until then there is nothing to
  // restore.
  if (!skin && !canPay) skin = &button.Add<AffordabilitySkin>();
  if (skin) skin->Show(canPay);
}

void UICost::Show(CurrencyType type, const BigInteger& needed) {
  if (type == CurrencyType::Free) return ShowFree();
  if (needed <= 0) return Hide();
  // The lambda copies `needed`, because it runs again when the caller's reference may be gone.
  // With maxShown 99, 150 owned and 12 needed, the default format gives "99+/12"; affordability is
  // still checked against the real balance.
  RunNowAndOnAmountChange(type, [this, type, needed] {
    const UserResourceData& resources = UserDataManager::UserResourceData;
    const BigInteger owned = resources.GetCurrency(type);
    const bool isAboveShownMaximum = maxShown > 0 && owned > maxShown;
    const std::string ownedText = isAboveShownMaximum ? std::to_string(maxShown) + "+" : GetMoneyString(owned, type);
    ShowIconAndText(type, FormatText(amountFormat, ownedText, GetMoneyString(needed, type)),
                    resources.CheckCurrencyBalance(type, needed));
  });
}

void UICost::ShowCards(int owned, int needed) {
  amountSubscription_.End();
  ShowIconAndText(CurrencyType::Hero, FormatText(amountFormat, owned, needed), owned >= needed);
}

void UICost::ShowDungeonTicketsOrAdverts(StageType dungeon) {
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
  RunNowAndOnAmountChange(ticket, [this, dungeon, ticket] {
    const GameConfigManager& config = *GameConfigManager::Instance();
    const BigInteger tickets = UserDataManager::UserResourceData.GetCurrency(ticket);
    const int remainingAdverts = UserDataManager::GetDungeonAdsCount(dungeon);
    const bool hasTickets = tickets > 0, hasAdverts = remainingAdverts > 0;
    // With 0 tickets and 2 adverts left, the advert icon and the 2 are shown as affordable. With
    // neither, the ticket is shown with 0 as unaffordable.
    if (!hasTickets && hasAdverts)
      ShowIconAndText(CurrencyType::Ad, FormatText(amountFormat, remainingAdverts, config.DungeonAdsRefillMaxCount),
                      hasAdverts);
    else
      ShowIconAndText(ticket,
                      FormatText(amountFormat, GetMoneyString(tickets, ticket), config.DungeonTicketRefillMaxCount),
                      hasTickets);
    // The player can also enter the tower with energy. So if he has no tickets, a tap on the price explains energy.
    if (!hasTickets && dungeon == StageType::Dungeon_InfinityTower) currencyExplainedOnTap_ = CurrencyType::Energy;
  });
}

void UICost::ShowFree() {
  amountSubscription_.End();
  ShowIconAndText(CurrencyType::None, Translate("Desc_Free"), true);
}

void UICost::Hide() {
  amountSubscription_.End();
  isAffordable_ = true;  // a hidden price doesn't disable the button
  UpdateButtonStyle();
  Owner().SetActive(false);
}

void UICost::RunNowAndOnAmountChange(CurrencyType type, std::function<void()> showCost) {
  showCost();
  amountSubscription_ = UserResourceManager::OnRefreshResource(type).Listen([this, showCost = std::move(showCost)] {
    if (!IsDestroyed()) showCost();  // objects that were destroyed in this frame still receive signals
  });
}

void UICost::ShowIconAndText(CurrencyType currency, std::string_view text, bool isAffordable) {
  // Each call resets the explained currency, so a caller that wants another one, as for the tower,
  // must set it afterwards.
  currencyExplainedOnTap_ = currency;
  isAffordable_ = isAffordable;
  Owner().SetActive(true);
  img_Currency->Owner().SetActive(currency != CurrencyType::None);
  if (currency != CurrencyType::None) img_Currency->SetPicture(SpriteManager::GetSprite(currency));
  txt_Currency->SetText(text);
  txt_Currency->tint = isAffordable ? affordableColor : unaffordableColor;
  UpdateButtonStyle();
}

void UICost::UpdateButtonStyle() {
  Button* button = Owner().GetInSelfOrParents<Button>();
  const Image* image = button ? button->Owner().Get<Image>() : nullptr;
  // The skin's own picture is "ui/button", which passes this test too, so a cream button is still
  // recognised and can be restored. A disabled button keeps its look.
  const bool isOnButton = image && image->picture.starts_with("ui/button");
  const bool isButtonDisabled = isOnButton && image->picture == "ui/button-off";
  if (!isOnButton || isButtonDisabled) return;
  // The tint must be set before the skin runs, because the skin tells price labels from others by
  // their tint.
  if (!isAffordable_) txt_Currency->tint = SpriteManager::GetCurrencyColor(isAffordable_);  // easier to read on cream
  // A hidden cost doesn't count, even if its last result was unaffordable.
  const auto canPayCost = [](const UICost* cost) { return cost->isAffordable_ || !cost->Owner().IsActive(); };
  const std::vector<UICost*> costsOnButton = button->Owner().GetAllInTree<UICost>(includeHidden);
  SetAffordableStyle(button->Owner(), std::ranges::all_of(costsOnButton, canPayCost));
}

void UICost::ShakeIfTooExpensive() {
  if (Owner().IsActive() && !isAffordable_) PlayErrorShake(Owner());
}

void UICost::OnClick_Currency() {
  if (currencyExplainedOnTap_ != CurrencyType::None)
    ShowCurrencyBubble(Owner(), img_Currency->Owner(), currencyExplainedOnTap_);
}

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
// Changes a button to cream while the player can't pay, and keeps its own pictures and text styles to restore them.
class AffordableSkin : public Component {
 public:
  void Show(bool canPay) {
    if (std::exchange(canPay_, canPay) == canPay) return;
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
    for (Label* label : Owner().GetAllInTree<Label>(true)) {
      if (label->style.outline == 0) continue;
      styles_.emplace_back(*label, label->style);
      TextStyle plain = label->style;
      plain.outline = 0;
      // A tinted label is the price itself, which keeps its colour.
      if (label->tint == Color()) plain.color = SpriteManager::GetCurrencyColor(true);
      label->SetStyle(plain);
    }
  }

 private:
  bool canPay_ = true;
  std::string picture_, pressedPicture_;
  std::vector<std::pair<Handle<Label>, TextStyle>> styles_;
};
COMPONENT(AffordableSkin)
}  // namespace

void SetAffordable(Object& button, bool canPay) {
  AffordableSkin* skin = button.Get<AffordableSkin>();
  if (!skin && !canPay) skin = &button.Add<AffordableSkin>();
  if (skin) skin->Show(canPay);
}

void UICost::Show(CurrencyType type, const BigInteger& needed) {
  if (type == CurrencyType::Free) return ShowFree();
  if (needed <= 0) return Hide();
  KeepUpToDate(type, [this, type, needed] {
    const UserResourceData& resources = UserDataManager::UserResourceData;
    const BigInteger owned = resources.GetCurrency(type);
    const std::string amount =
        maxShown > 0 && owned > maxShown ? std::to_string(maxShown) + "+" : GetMoneyString(owned, type);
    SetContent(type, FormatText(pattern, amount, GetMoneyString(needed, type)),
               resources.CheckCurrencyBalance(type, needed));
  });
}

void UICost::ShowCards(int owned, int needed) {
  amountSubscription_.End();
  SetContent(CurrencyType::Hero, FormatText(pattern, owned, needed), owned >= needed);
}

void UICost::ShowEntries(StageType dungeon) {
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
  KeepUpToDate(ticket, [this, dungeon, ticket] {
    const GameConfigManager& config = *GameConfigManager::Instance();
    const BigInteger tickets = UserDataManager::UserResourceData.GetCurrency(ticket);
    const int adverts = UserDataManager::GetDungeonAdsCount(dungeon);
    if (tickets <= 0 && adverts > 0)
      SetContent(CurrencyType::Ad, FormatText(pattern, adverts, config.DungeonAdsRefillMaxCount), true);
    else
      SetContent(ticket, FormatText(pattern, GetMoneyString(tickets, ticket), config.DungeonTicketRefillMaxCount),
                 tickets > 0);
    // Energy also pays for the tower, so the bubble explains energy.
    if (tickets <= 0 && dungeon == StageType::Dungeon_InfinityTower) type_ = CurrencyType::Energy;
  });
}

void UICost::ShowFree() {
  amountSubscription_.End();
  SetContent(CurrencyType::None, Translate("Desc_Free"), true);
}

void UICost::Hide() {
  amountSubscription_.End();
  isEnough_ = true;
  UpdateButton();
  Owner().SetActive(false);
}

void UICost::KeepUpToDate(CurrencyType type, std::function<void()> showCost) {
  showCost();
  amountSubscription_ = UserResourceManager::OnRefreshResource(type).Listen([this, showCost = std::move(showCost)] {
    if (!IsDestroyed()) showCost();  // the popup may have been destroyed in this frame
  });
}

void UICost::SetContent(CurrencyType picture, std::string_view text, bool isEnough) {
  type_ = picture;
  isEnough_ = isEnough;
  Owner().SetActive(true);
  img_Currency->Owner().SetActive(picture != CurrencyType::None);
  if (picture != CurrencyType::None) img_Currency->SetPicture(SpriteManager::GetSprite(picture));
  txt_Currency->SetText(text);
  txt_Currency->tint = isEnough ? enough : missing;
  UpdateButton();
}

void UICost::UpdateButton() {
  Button* button = Owner().GetInParents<Button>();
  const Image* image = button ? button->Owner().Get<Image>() : nullptr;
  const bool isDisabled = image && image->picture == "ui/button-off";  // the button is disabled for another reason
  if (!image || isDisabled || !image->picture.starts_with("ui/button")) return;
  if (!isEnough_) txt_Currency->tint = SpriteManager::GetCurrencyColor(false);  // the colour for cream backgrounds
  const auto isAffordable = [](const UICost* cost) { return cost->isEnough_ || !cost->Owner().IsActive(); };
  // A button may have several prices.
  SetAffordable(button->Owner(), std::ranges::all_of(button->Owner().GetAllInTree<UICost>(true), isAffordable));
}

void UICost::ShakeIfTooExpensive() {
  if (Owner().IsActive() && !isEnough_) PlayErrorShake(Owner());
}

void UICost::OnClick_Currency() {
  if (type_ != CurrencyType::None) ShowCurrencyBubble(Owner(), img_Currency->Owner(), type_);
}

#include "ui/kit/amounts/cost.h"

#include <algorithm>

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "ui/frame/refusal.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UICost)

using Function::MoneyFormatter::GetMoneyString;

namespace {
// Remembers what a button looked like while it could be paid.
class AffordableSkin : public Component {
 public:
  void Show(bool canPay) {
    if (std::exchange(canPay_, canPay) == canPay) return;
    Image& face = *Owner().Get<Image>();
    Button& button = *Owner().Get<Button>();
    if (canPay) {
      face.SetPicture(picture_);
      button.pressedPicture = pressedPicture_;
      for (const auto& [label, style] : styles_)
        if (label) label->SetStyle(style);
      return;
    }
    picture_ = face.picture;
    pressedPicture_ = button.pressedPicture;
    face.SetPicture("ui/button");
    button.pressedPicture = "ui/button-pressed";
    styles_.clear();
    for (Label* label : Owner().All<Label>(true)) {
      if (label->style.outline == 0) continue;
      styles_.emplace_back(*label, label->style);
      TextStyle plain = label->style;
      plain.outline = 0;
      if (label->tint == Color()) plain.color = SpriteManager::GetCurrencyColor(true);  // else it is the missing price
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

void ShowCanPay(Object& button, bool canPay) {
  AffordableSkin* look = button.Get<AffordableSkin>();
  if (!look && !canPay) look = &button.Add<AffordableSkin>();
  if (look) look->Show(canPay);
}

void UICost::Show(CurrencyType type, const BigInteger& needed) {
  if (type == CurrencyType::Free) return ShowFree();
  if (needed <= 0) return Hide();
  Follow(type, [this, type, needed] {
    const UserResourceData& resources = UserDataManager::UserResourceData;
    const BigInteger owned = resources.GetCurrency(type);
    const std::string amount =
        maxShown > 0 && owned > maxShown ? std::to_string(maxShown) + "+" : GetMoneyString(owned, type);
    Draw(type, FormatText(pattern, amount, GetMoneyString(needed, type)), resources.CheckCurrencyBalance(type, needed));
  });
}

void UICost::ShowCards(int owned, int needed) {
  changed_.End();
  Draw(CurrencyType::Hero, FormatText(pattern, owned, needed), owned >= needed);
}

void UICost::ShowEntries(StageType dungeon) {
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
  Follow(ticket, [this, dungeon, ticket] {
    const GameConfigManager& config = *GameConfigManager::Instance();
    const BigInteger tickets = UserDataManager::UserResourceData.GetCurrency(ticket);
    const int adverts = UserDataManager::GetDungeonAdsCount(dungeon);
    if (tickets <= 0 && adverts > 0)
      Draw(CurrencyType::Ad, FormatText(pattern, adverts, config.DungeonAdsRefillMaxCount), true);
    else
      Draw(ticket, FormatText(pattern, GetMoneyString(tickets, ticket), config.DungeonTicketRefillMaxCount),
           tickets > 0);
    if (tickets <= 0 && dungeon == StageType::Dungeon_InfinityTower) type_ = CurrencyType::Energy;  // opens it, too
  });
}

void UICost::ShowFree() {
  changed_.End();
  Draw(CurrencyType::None, Translate("Desc_Free"), true);
}

void UICost::Hide() {
  changed_.End();
  isEnough_ = true;
  ShowOnButton();
  Owner().SetActive(false);
}

void UICost::Follow(CurrencyType type, std::function<void()> draw) {
  draw();
  changed_ = UserResourceManager::OnRefreshResource(type).Listen([this, draw = std::move(draw)] {
    if (!IsGone()) draw();  // its popup may have closed in this frame
  });
}

void UICost::Draw(CurrencyType picture, std::string_view text, bool isEnough) {
  type_ = picture;
  isEnough_ = isEnough;
  Owner().SetActive(true);
  img_Currency->Owner().SetActive(picture != CurrencyType::None);
  if (picture != CurrencyType::None) img_Currency->SetPicture(SpriteManager::GetSprite(picture));
  txt_Currency->SetText(text);
  txt_Currency->tint = isEnough ? enough : missing;
  ShowOnButton();
}

void UICost::ShowOnButton() {
  Button* button = Owner().GetInParents<Button>();
  const Image* face = button ? button->Owner().Get<Image>() : nullptr;
  const bool isOff = face && face->picture == "ui/button-off";  // something else than money is missing
  if (!face || isOff || !face->picture.starts_with("ui/button")) return;
  if (!isEnough_) txt_Currency->tint = SpriteManager::GetCurrencyColor(false);  // that for cream grounds
  const auto isPaid = [](const UICost* cost) { return cost->isEnough_ || !cost->Owner().IsActive(); };
  ShowCanPay(button->Owner(), std::ranges::all_of(button->Owner().All<UICost>(true), isPaid));  // it may have several
}

void UICost::ShakeIfTooExpensive() {
  if (Owner().IsActive() && !isEnough_) PlayErrorShake(Owner());
}

void UICost::OnClick_Currency() {
  if (type_ != CurrencyType::None) ShowCurrencyBubble(Owner(), img_Currency->Owner(), type_);
}

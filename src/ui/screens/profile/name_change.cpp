/*
 * Checks the typed name and renames the player, at once if the change is free, otherwise through a
 * popup that asks him to pay crystals.
 */
#include "ui/screens/profile/name_change.h"

#include "media/sprite_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/player_profile.h"
#include "ui/screens/shop/purchase_popups.h"

POPUP(UIPopup_ProfileNameChange)

void UIPopup_ProfileNameChange::OnEnter() {
  txt_InputField->SetText("");
  txt_Name->SetText(UserDataManager::Name());
  SpriteManager::GetNameEffect(UserDataManager::ProfileNameID(), *txt_Name);
  go_FreeChange->SetActive(GetNameChangePrice() == 0);
}

void UIPopup_ProfileNameChange::OnClick_Change() {
  const std::string name = txt_InputField->Text();
  if (!IsValidName(name)) return;
  if (name == UserDataManager::Name()) return Close();  // the player doesn't pay for a name that he already has
  // Holds its own copy of the name, because the purchase popup receives this function and the text
  // field can change. The popup closes only if the change succeeds.
  const auto rename = [name] {
    const bool isChanged = ChangePlayerName(name);
    if (isChanged) CloseIfOpen();
  };
  const int price = GetNameChangePrice();
  if (price > 0)
    UIPopup_PurchaseCheck::Open(CurrencyType::Crystal, price, rename);
  else
    rename();
}

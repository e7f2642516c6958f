/*
 * Renames the player's profile, the first time for free and afterwards for crystals.
 * OnClick_Change checks the typed name, then spends the free change or asks for payment. Both ways
 * end in ChangeName, which stores the name, logs the event, requests an update of the user info
 * and closes the popup.
 */
#include "ui/popups/profile/name_change.h"

#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "ui/popups/shop/purchase.h"

POPUP(UIPopup_ProfileNameChange)

namespace {
void ChangeName(const std::string& name, const char* event) {
  UserDataManager::SetName(name);
  Hooks::Get().LogDesignEvent(event, 0);
  Hooks::Get().RequestUpdateUserInfo();
  UIPopup_ProfileNameChange::CloseIfOpen();
}
}  // namespace

void UIPopup_ProfileNameChange::OnEnter() {
  txt_InputField->SetText("");
  txt_Name->SetText(UserDataManager::Name());
  SpriteManager::GetNameEffect(UserDataManager::ProfileNameID(), *txt_Name);
  // The flag turns true once the free change is spent, so this shows while it is false.
  go_FreeChange->SetActive(!UserDataManager::FreeChangeName());
}

void UIPopup_ProfileNameChange::OnClick_Change() {
  const std::string name = txt_InputField->Text();
  if (!IsValidName(name)) return;
  if (!UserDataManager::FreeChangeName()) {
    UserDataManager::SetFreeChangeName(true);
    return ChangeName(name, "Shop:ChangeName_Free");
  }
  constexpr int price = 50;
  UIPopup_PurchaseCheck::Open(CurrencyType::Crystal, price, [name] {
    // The name changes only if the crystals could really be taken.
    if (UserDataManager::UserResourceData.UseCurrency(CurrencyType::Crystal, price, "P_NameChange"))
      ChangeName(name, "Shop:ChangeName");
  });
}

/*
 * Stores the player's settings. The setters change a field and request a save; SetNoti and SetBGM
 * also pass the change on to the rest of the game at once.
 */
#include "playerdata/owned/option_data.h"

#include "foundation/runtime/popups.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"

void UserOptionData::AfterLoad() {
  // Adds the types that the save doesn't contain yet, switched off. Stored choices stay as they
  // are.
  for (const EnumNames::Entry& type : NamesOf(AttributeType{}).Entries())
    TypeNotiDictionary.TryAdd(AttributeType(type.value), false);
}

void UserOptionData::SetNoti(bool isEnabled) {
  Noti = isEnabled;
  Save(soon);
  GameCallbacks& callbacks = GameCallbacks::Get();
  if (!isEnabled) return callbacks.CancelAllNotification();
  // The answer comes through a callback, perhaps after this method has returned. Noti stays true
  // even if the platform forbids notifications; the player only sees the toast.
  callbacks.CheckNotificationPermissionStatus([](bool isAllowed) {
    constexpr int permissionGranted = 1;
    const bool isForbidden = !isAllowed || GameCallbacks::Get().CheckPermissionStatus() != permissionGranted;
    const Table_Language* language = Table_Language::Instance();
    if (isForbidden && language) ShowToast(language->GetLanguage("Desc_NotiPermissionDeny"));
  });
}

void UserOptionData::SetNotiPermission(bool isAllowed) {
  NotiPermission = isAllowed;
  Save(soon);
}
void UserOptionData::SetHaptic(bool isEnabled) {
  Haptic = isEnabled;
  Save(soon);
}
void UserOptionData::SetSFX(bool isEnabled) {
  SFX = isEnabled;
  Save(soon);
}
void UserOptionData::SetBGM(bool isEnabled) {
  BGM = isEnabled;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Music).Emit();
}

void UserOptionData::SetAttributeNoti(AttributeType type, bool isEnabled) {
  TypeNotiDictionary[type] = isEnabled;
  Save(soon);
}
bool UserOptionData::GetAttributeNoti(AttributeType type) const { return TypeNotiDictionary[type]; }

#include "playerdata/owned/option_data.h"

#include "foundation/runtime/popups.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"

void UserOptionData::AfterLoad() {
  for (const EnumNames::Entry& type : NamesOf(AttributeType{}).Entries())
    TypeNotiDictionary.TryAdd(AttributeType(type.value), false);
}

void UserOptionData::SetNoti(bool active) {
  Noti = active;
  Save(false);
  Hooks& hooks = Hooks::Get();
  if (!active) return hooks.CancelAllNotification();
  hooks.CheckNotificationPermissionStatus([](bool isAllowed) {
    const Table_Language* language = Table_Language::Instance();
    if ((!isAllowed || Hooks::Get().CheckPermissionStatus() != 1) && language)
      ShowToast(language->GetLanguage("Desc_NotiPermissionDeny"));
  });
}

void UserOptionData::SetNotiPermission(bool active) {
  NotiPermission = active;
  Save(false);
}
void UserOptionData::SetHaptic(bool active) {
  Haptic = active;
  Save(false);
}
void UserOptionData::SetSFX(bool active) {
  SFX = active;
  Save(false);
}
void UserOptionData::SetBGM(bool active) {
  BGM = active;
  Save(false);
  PlayerDataChanged(PlayerTopic::Music).Emit();
}

void UserOptionData::SetAttributeNoti(AttributeType type, bool active) {
  TypeNotiDictionary[type] = active;
  Save(false);
}
bool UserOptionData::GetAttributeNoti(AttributeType type) const { return TypeNotiDictionary[type]; }

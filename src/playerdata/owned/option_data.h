// The player's settings.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserOptionData : SaveData {
  bool Noti = true, Haptic = true, SFX = true, BGM = true;  // notifications, vibration, sound effects, music
  bool NotiPermission = true;  // whether the platform allowed notifications when the game last checked
  // By element: whether the player wants notifications about this element's stone.
  OrderedMap<AttributeType, bool> TypeNotiDictionary;
  FIELDS(Noti, Haptic, SFX, BGM, NotiPermission, TypeNotiDictionary)
  void AfterLoad();

  // Switches notifications on or off. Shows a toast if the platform forbids notifications.
  void SetNoti(bool active);
  // Stores whether the platform allows notifications. Doesn't ask for the permission.
  void SetNotiPermission(bool isAllowed);
  void SetHaptic(bool active);
  void SetSFX(bool active);
  void SetBGM(bool active);
  void SetAttributeNoti(AttributeType type, bool active);
  bool GetAttributeNoti(AttributeType type) const;
};

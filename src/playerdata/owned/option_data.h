// The player's settings.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserOptionData : SaveData {
  bool Noti = true, Haptic = true, SFX = true, BGM = true;  // notifications, vibration, sound effects, music
  bool NotiPermission = true;  // the last known permission of the platform for notifications
  // Whether to notify the player when a stone of this element is featured.
  OrderedMap<AttributeType, bool> TypeNotiDictionary;
  FIELDS(Noti, Haptic, SFX, BGM, NotiPermission, TypeNotiDictionary)
  void AfterLoad();

  // If the platform forbids notifications, the setting stays on, and a toast tells the player.
  void SetNoti(bool active);
  void SetNotiPermission(bool active);
  void SetHaptic(bool active);
  void SetSFX(bool active);
  void SetBGM(bool active);
  void SetAttributeNoti(AttributeType type, bool active);
  bool GetAttributeNoti(AttributeType type) const;
};

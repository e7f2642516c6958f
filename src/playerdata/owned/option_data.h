// The player's settings.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

struct UserOptionData : SaveData {
  bool Noti = true, Haptic = true, SFX = true, BGM = true;  // notices, vibration, sounds, music
  bool NotiPermission = true;                               // what the platform said last
  OrderedMap<AttributeType, bool> TypeNotiDictionary;       // whether to tell when a stone of this element is featured
  FIELDS(Noti, Haptic, SFX, BGM, NotiPermission, TypeNotiDictionary)
  void AfterLoad();

  void SetNoti(bool active);  // stays on where the platform forbids notices, and says so
  void SetNotiPermission(bool active);
  void SetHaptic(bool active);
  void SetSFX(bool active);
  void SetBGM(bool active);
  void SetAttributeNoti(AttributeType type, bool active);
  bool GetAttributeNoti(AttributeType type) const;
};

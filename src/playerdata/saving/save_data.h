// One part of the player's data. A part lists all its members in FIELDS, and changes only through its own operations,
// each of which ends with Save. What isn't saved belongs into a manager. Those that need it have an Initialize or an
// AfterLoad of their own.
#pragma once

#include "engine/base/data.h"

struct SaveData {
  // What a new player begins with.
  void Initialize() {}
  // Repairs and carries over what older builds saved. Comes when all parts are there, for a new player, too.
  void AfterLoad() {}

  // Notes that the part has changed, so that it is written soon. With `direct`, everything that has changed goes to the
  // disk when the frame ends: what was paid together with what was bought for it.
  void Save(bool direct);

 private:
  friend class UserDataManager;
  bool save_ = false, backUp_ = false;  // what is stored, or its copy, is out of date
};

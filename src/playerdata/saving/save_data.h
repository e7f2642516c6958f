// One part of the player's data. A part lists all its members in FIELDS, and changes only through its own operations,
// each of which ends with Save. What isn't saved belongs into a manager. Those that need it have an Initialize or an
// AfterLoad of their own.
//
// Two builds may play the same diner in turns, on two computers. What the older one can't name in it stays as it is:
// new fields, and new heroes, amounts and dungeons in its maps. So no new field may say how another one is to be read,
// or the older build writes that in its own way below it: what changes its meaning gets a new name. And a new part
// would be lost on the way, so new fields go into these; nor does it keep what is new within a relic or an offer, which
// gets a map of its own, by the same key.
#pragma once

#include <string>

#include "engine/base/data.h"

struct SaveInfo;

struct SaveData {
  // What a new player begins with.
  void Initialize() {}
  // Repairs and carries over what older builds saved. Comes at every start, when all parts are there, for a new player,
  // too. So that it carries over only once, a new field is a std::optional, which is filled while it is empty
  // (LastManageTime), or the old one is emptied (AdsRemove). Else each start undoes what the player has changed.
  void AfterLoad() {}

  // Notes that the part has changed, so that it is written soon. With `direct`, everything that has changed goes to the
  // disk when the frame ends: what was paid together with what was bought for it.
  void Save(bool direct);

 private:
  friend class UserDataManager;
  friend bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
  friend std::string WritePart(const SaveInfo& info);
  bool save_ = false, backUp_ = false;  // what is stored, or its copy, is out of date
  std::string newer_;                   // as it was read, if that holds what this build can't name
};

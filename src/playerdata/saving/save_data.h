// One part of the player's data. A part lists all its members in FIELDS. They are changed only by its own functions,
// each of which ends with Save. Data that isn't saved belongs into a manager. A part may define its own Initialize and
// AfterLoad. Save is defined in playerdata/owned/user_data_manager.cpp.
//
// Two builds of the game may use the same save in turns, on two computers. What the older build doesn't know stays in
// the save as it is: new fields, and new heroes, amounts and dungeons as keys of its maps. This gives three rules:
// - A new field must not change the meaning of an old one, because the older build still writes the old one in the old
//   way. A field with a new meaning gets a new name.
// - New fields belong into these parts. The older build would lose a new part.
// - Records within a part, such as a relic or an offer, get no new fields. The older build would lose them. They go
//   into a new map of the part, with the same keys.
//
// Saves of older builds are recognised by the signs below. Unless another function is named, AfterLoad converts them.
//   any part            a text has invalid UTF-8: DataFile::Parse reads it all the same
//   UserData            AdsRemove is true; Level is above the last one of the tables
//   UserTimeData        IsUtc is false; LastTouchTime is 0; BegunDays is empty (BeginDay)
//   UserTutorialData    stage 1-1 is cleared, but Tutorial_FirstStage_Direct is missing
//   UserHeroData        there are levels, but no awakenings; ConvertHero is 0 (then ConvertSpareCards)
//   UserRelicData       RelicLevelDictionary has entries
//   UserRestaurantData  IngredientDictionary has entries; chapter 3 has dishes Food_2001 to 2008; LastManageTime is
//                       missing; LastManageZone is missing (then the time zone of the device is used)
//   UserAchievementData, UserShopData  Version is 0
//   UserRiftData        GainList is empty, but UnsentPoint isn't 0; AlonePoint is above RiftPoint
// DungeonRefillTime, DelayedCurrencyDictionary and InGameRewardListDictionary are only kept. Nothing reads them.
#pragma once

#include <string>

#include "engine/base/data.h"

struct SaveInfo;

struct SaveData {
  // Sets what a new player begins with.
  void Initialize() {}
  // Repairs the part, and converts what older builds saved. It runs at every start, when all parts are loaded, also for
  // a new player. So a conversion must be able to tell that it was done, or each start would undo what the player has
  // changed since. Either the new field is a std::optional that is filled only while it is empty (LastManageTime), or
  // the old field is emptied (AdsRemove).
  void AfterLoad() {}

  // Marks the part as changed, so that it is written soon. With `direct`, everything that has changed is written to the
  // disk at the end of the frame. So a price and what was bought for it are saved together.
  void Save(bool direct);

 private:
  friend class UserDataManager;
  friend bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
  friend std::string WritePart(const SaveInfo& info);
  bool save_ = false, backUp_ = false;  // the stored part, or its copy, is out of date
  std::string newer_;                   // the JSON that was read, if it holds something that this build doesn't know
};

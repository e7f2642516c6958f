// One part of the player's data. A part lists all its members in FIELDS. Only its own functions change them, and each
// of these functions ends with Save. Data that isn't saved belongs into a manager. A part may define its own Initialize
// and AfterLoad. Save is defined in playerdata/owned/user_data_manager.cpp.
//
// Two computers with different builds of the game may use the same save in turns. The older build keeps everything in
// the save that only the newer build knows: new fields, and new heroes, currencies and dungeons that are keys of maps.
// This leads to three rules:
// - A new field must not change the meaning of an old field, because the older build still writes the old field in the
// old way. A field with a new meaning gets a new name.
// - New fields belong into the existing parts. The older build would lose a new part.
// - Records within a part, such as a relic or an offer, get no new fields. The older build would lose them. Such data
// goes into a new map of the part, with the same keys.
//
// Saves of older builds are recognised by the signs below. AfterLoad converts them, unless another function is named.
//   any part            a text has invalid UTF-8: DataFile::Parse still reads it
//   UserData            AdsRemove is true; Level is above the last level of the tables
//   UserTimeData        IsUtc is false; LastTouchTime is 0; BegunDays is empty (converted by BeginDay)
//   UserTutorialData    stage 1-1 is cleared, but Tutorial_FirstStage_Direct is missing
//   UserHeroData        there are levels, but no awakenings; ConvertHero is 0 (then ConvertSpareCards)
//   UserRelicData       RelicLevelDictionary has entries
//   UserRestaurantData  IngredientDictionary has entries; chapter 3 has dishes Food_2001 to 2008; LastManageTime is
//                       missing; LastManageZone is missing (then the time zone of the device is used)
//   UserAchievementData, UserShopData  Version is 0
//   UserRiftData        GainList is empty, but UnsentPoint isn't 0; AlonePoint is above RiftPoint
// DungeonRefillTime, DelayedCurrencyDictionary and InGameRewardListDictionary are saved, but not used any more.
#pragma once

#include <string>

#include "engine/base/data.h"

struct SaveInfo;

struct SaveData {
  // Sets the values with which a new player starts.
  void Initialize() {}
  // Repairs the part, and converts data of older builds. It runs at every start after all parts were loaded, also for a
  // new player. So each conversion must recognise that it was already done. Otherwise every start would undo later
  // changes. There are two ways: a new field is a std::optional that is only filled while it is empty (LastManageTime),
  // or the conversion clears the old field (AdsRemove).
  void AfterLoad() {}

  // Marks the part as changed, so that it is written soon. If `direct` is true, all changed parts are written to the
  // disk together at the end of this frame. So a price and the bought item are saved together.
  void Save(bool direct);

 private:
  friend class UserDataManager;
  friend bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
  friend std::string WritePart(const SaveInfo& info);
  bool needsSave_ = false, needsBackup_ = false;  // the stored part, or its backup copy, is out of date
  std::string unknownJson_;  // the JSON from which the part was read, if it contains data that this build doesn't know
};

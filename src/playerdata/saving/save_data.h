// The base class of the parts into which the player's data is divided. A part lists all its members in FIELDS. Only the
// functions of the part change its members, and each of these functions calls Save. Data that isn't saved belongs into
// a manager. A part may define its own Initialize and AfterLoad. Save is defined in
// playerdata/owned/user_data_manager.cpp.
//
// Two computers with different builds of the game may use the same save in turns. The newer build may write data that
// the older build doesn't know: new fields, and maps with new heroes, currencies or dungeons as keys. The older build
// keeps this data in the save. This leads to three rules:
// - A new field must not change the meaning of an old field, because the older build still writes the old field in the
// old way. A field with a new meaning gets a new name.
// - New fields belong into the existing parts. The older build would lose a new part.
// - Records within a part, such as a relic or an offer, get no new fields. The older build would lose them. Such data
// goes into a new map of the part, with the same keys.
//
// This list shows how the game recognises saves of older builds. AfterLoad converts them, unless the list names another
// function.
//   any part            a text has invalid UTF-8: DataFile::Parse still reads it
//   UserData            AdsRemove is true; Level is above the last level of the tables
//   UserTimeData        IsUtc is false; LastTouchTime is 0; BegunDays is empty (converted by BeginDay)
//   UserTutorialData    stage 1-1 is cleared, but Tutorial_FirstStage_Direct is missing
//   UserHeroData        there are levels, but no awakenings; ConvertHero is 0 (then ConvertSpareCardsToSoulStones)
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

constexpr bool soon = false, atOnce = true;  // for SaveData::Save

struct SaveData {
  // Sets the values with which a new player starts.
  void Initialize() {}
  // Converts data of older builds. This function runs at every start, so it must not convert the same data twice.
  void AfterLoad() {}

  // Marks the part as changed. `direct` is one of the two constants above: with `soon`, the next regular save writes
  // the part; with `atOnce`, all changed parts are written at the end of this frame.
  void Save(bool direct);

 private:
  friend class UserDataManager;
  friend bool ReadPartFromJson(const SaveInfo& partInfo, SaveData* part, std::string json);
  friend std::string GetPartAsJson(const SaveInfo& partInfo);
  bool needsSave_ = false, needsBackup_ = false;  // whether the part has changes that its entry or its backup lacks
  std::string jsonSavedByNewerBuild_;  // the JSON of the part, if it contains data that this build doesn't know
};

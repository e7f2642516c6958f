// The frames and name effects that the player has unlocked, and which of them, and of the pictures, are new.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/save_data.h"

struct UserProfileData : SaveData {
  static constexpr const char *defaultFrame = "Frame_Default", *defaultName = "Name_Default";

  std::vector<std::string> NewProfileAvatarList;
  std::vector<std::string> ProfileFrameList, NewProfileFrameList;
  std::vector<std::string> ProfileNameList, NewProfileNameList;
  FIELDS(NewProfileAvatarList, ProfileFrameList, NewProfileFrameList, ProfileNameList, NewProfileNameList)
  void AfterLoad();

  // Unlocks what has become due, and answers it as the indexes to show: ProfileFrame, ProfileNameEffect.
  RewardLists CheckProfileReward(ProfileConditionType type);
  void CheckProfileReward();  // all conditions, silently

  void AddAvatar(CharacterType characterType);
  bool AddFrame(const std::string& key);  // false if it was there
  bool AddName(const std::string& key);
  void RemoveFrame(const std::string& key);  // one that is worn gives way to the default
  void RemoveName(const std::string& key);
  void ClearNewProfileAvatar();
  void ClearNewProfileFrame();
  void ClearNewProfileName();

 private:
  bool Add(std::vector<std::string>& owned, std::vector<std::string>& marked, const std::string& key);
  void Clear(std::vector<std::string>& marked);
};

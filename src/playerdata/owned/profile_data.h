// The frames and name effects that the player has unlocked, and which of them, and which pictures, have a badge as new.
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

  // Unlocks the frames and name effects whose condition is fulfilled, and returns their indexes for the reward popup.
  // With the type Pass, also removes the frames and name effects of passes that the player no longer owns.
  RewardLists CheckProfileReward(ProfileConditionType type);
  void CheckProfileReward();  // checks all conditions without showing a popup

  void AddAvatar(CharacterType characterType);
  bool AddFrame(const std::string& key);  // false if the player already has it
  bool AddName(const std::string& key);
  void RemoveFrame(const std::string& key);  // an equipped frame is replaced by the default
  void RemoveName(const std::string& key);
  void ClearNewProfileAvatar();
  void ClearNewProfileFrame();
  void ClearNewProfileName();

 private:
  bool AddKey(std::vector<std::string>& owned, std::vector<std::string>& newKeys, const std::string& key);
  void ClearBadges(std::vector<std::string>& newKeys);
};

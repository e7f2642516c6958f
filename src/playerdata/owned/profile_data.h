// The player's frames and name effects, and the badges of new items in his profile.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/save_data.h"

struct UserProfileData : SaveData {
  static constexpr const char *defaultFrame = "Frame_Default", *defaultNameEffect = "Name_Default";

  std::vector<std::string> NewProfileAvatarList;
  std::vector<std::string> ProfileFrameList, NewProfileFrameList;
  std::vector<std::string> ProfileNameList, NewProfileNameList;
  FIELDS(NewProfileAvatarList, ProfileFrameList, NewProfileFrameList, ProfileNameList, NewProfileNameList)
  void AfterLoad();

  // Unlocks frames and name effects whose conditions are fulfilled, and returns them. If `type` is Pass, also removes
  // the frames and name effects of passes that the player no longer has.
  RewardLists CheckProfileReward(ProfileConditionType type);
  void CheckProfileReward();  // checks the conditions of all types

  void AddAvatar(CharacterType hero);          // gives the hero's picture a badge
  bool AddFrame(const std::string& frame);     // false if the player already has the frame
  bool AddName(const std::string& effect);     // false if the player already has the name effect
  void RemoveFrame(const std::string& frame);  // if the player uses the frame, he gets the default frame instead
  void RemoveName(const std::string& effect);
  void ClearNewProfileAvatar();
  void ClearNewProfileFrame();
  void ClearNewProfileName();

 private:
  bool AddItemMarkedNew(std::vector<std::string>& ownedItems, std::vector<std::string>& newItems,
                        const std::string& item);
  void MarkItemsAsSeen(std::vector<std::string>& newItems);
};

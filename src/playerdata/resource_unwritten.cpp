// Stands in for what amounts set off in parts that are being written: see unwritten.cpp.
#include "playerdata/dungeon_data.h"
#include "playerdata/profile_data.h"
#include "playerdata/quest_manager.h"
#include "playerdata/relic_data.h"
#include "playerdata/relic_manager.h"
#include "playerdata/shop_data.h"
#include "tables/character.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN RiftStoneData UserRiftData::AddRiftStone(int level) {
  RiftStoneDataDictionary[level].push_back({level});
  Save(false);
  return {level};
}
UNWRITTEN void UserRelicData::AddRelicCount(int, int) {}
UNWRITTEN RewardLists UserProfileData::CheckProfileReward(ProfileConditionType) { return {}; }
UNWRITTEN void UserProfileData::AddAvatar(CharacterType) {}
UNWRITTEN void UserShopData::SetTimeLimitCrystalJar() {}
UNWRITTEN void QuestManager::SendQuestRefresh(QuestType) {}
UNWRITTEN void RelicManager::RefreshRelicAbility() {}
UNWRITTEN float RelicManager::GetRelicAbility(UpgradeAbilityType, const std::string&, int) { return 0; }

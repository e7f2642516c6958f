#include "playerdata/owned/profile_data.h"

#include "foundation/values/lists.h"
#include "foundation/values/money.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/profile.h"

namespace {
bool HasAllHeroes(const std::string& tierName) {
  const auto tier = Parse<Tier>(tierName);
  return tier && std::ranges::all_of(Table_Character::Instance()->GetCharacterList(*tier), [](CharacterType hero) {
           return UserDataManager::UserHeroData.GetHeroCardLevel(hero) > 0;
         });
}

// Returns None if this build doesn't know the pass. Its frames and name effects then come by mail.
CurrencyType GetPassType(const std::string& condition) {
  return condition == "LevelUp"         ? CurrencyType::LevelUpPass01
         : condition == "InfinityTower" ? CurrencyType::InfinityTowerPass01
                                        : CurrencyType::None;
}

bool IsFulfilled(ProfileConditionType type, const std::string& condition) {
  using enum ProfileConditionType;
  const auto isGoalReached = [&](auto compare) {
    BigInteger goal;
    return Function::MoneyFormatter::TryParse(condition, goal) && compare(goal);
  };
  const auto isCountReached = [&](UserEventType event) {
    return isGoalReached([event](const BigInteger& goal) {
      return UserDataManager::UserAchievementData.GetTotalCount(QuestType::Common, 0, event) >= goal;
    });
  };
  switch (type) {
    case None: break;
    case Hero: return HasAllHeroes(condition);
    case Pass:
      return GetPassType(condition) != CurrencyType::None &&
             UserDataManager::UserResourceData.IsObtainCurrency(GetPassType(condition));
    case Food: return isCountReached(UserEventType::SellDish);
    case Monster: return isCountReached(UserEventType::MonsterKill);
    case Rift:
      return isGoalReached([rank = int(UserDataManager::UserRiftData.TopRiftRank)](const BigInteger& goal) {
        return rank >= 1 && rank <= goal;
      });
    case InfinityTower:
      return isGoalReached([](const BigInteger& goal) {
        return UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) > goal;
      });
  }
  return false;
}
}  // namespace

void UserProfileData::AfterLoad() {
  AddIfMissing(ProfileFrameList, defaultFrame);
  AddIfMissing(ProfileNameList, defaultName);
  CheckProfileReward();
}

RewardLists UserProfileData::CheckProfileReward(ProfileConditionType type) {
  RewardLists unlocked;
  const Table_Profile& table = *Table_Profile::Instance();
  const auto check = [&](CurrencyType kind, const TableProfileDecorateData& row, const std::vector<std::string>& owned,
                         auto add, auto remove) {
    const bool isPass = type == ProfileConditionType::Pass;
    if (!isPass && Contains(owned, row.ProfileID)) return;
    if (!IsFulfilled(type, row.Condition02)) {
      if (isPass && GetPassType(row.Condition02) != CurrencyType::None) (this->*remove)(row.ProfileID);
    } else if ((this->*add)(row.ProfileID)) {
      unlocked[kind].push_back(row.Index);
    }
  };
  for (const std::string& id : table.GetProfileFrameKeyList(type))
    check(CurrencyType::ProfileFrame, *table.GetTableProfileFrameData(id), ProfileFrameList, &UserProfileData::AddFrame,
          &UserProfileData::RemoveFrame);
  for (const std::string& id : table.GetProfileNameKeyList(type))
    check(CurrencyType::ProfileNameEffect, *table.GetTableProfileNameData(id), ProfileNameList,
          &UserProfileData::AddName, &UserProfileData::RemoveName);
  return unlocked;
}

void UserProfileData::CheckProfileReward() {
  for (const ProfileConditionType type : members<ProfileConditionType>) CheckProfileReward(type);
}

void UserProfileData::AddAvatar(CharacterType characterType) {
  if (!AddIfMissing(NewProfileAvatarList, "Hero_" + std::to_string(int(characterType)))) return;
  Save(false);
  PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
}

bool UserProfileData::AddKey(std::vector<std::string>& owned, std::vector<std::string>& newKeys,
                             const std::string& key) {
  if (!AddIfMissing(owned, key)) return false;
  AddIfMissing(newKeys, key);
  Save(false);
  PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
  return true;
}
bool UserProfileData::AddFrame(const std::string& key) { return AddKey(ProfileFrameList, NewProfileFrameList, key); }
bool UserProfileData::AddName(const std::string& key) { return AddKey(ProfileNameList, NewProfileNameList, key); }

void UserProfileData::RemoveFrame(const std::string& key) {
  if (!std::erase(ProfileFrameList, key)) return;
  std::erase(NewProfileFrameList, key);
  if (UserDataManager::ProfileFrameID() == key) UserDataManager::SetProfileFrameID(defaultFrame);
  Save(false);
  PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
}
void UserProfileData::RemoveName(const std::string& key) {
  if (!std::erase(ProfileNameList, key)) return;
  std::erase(NewProfileNameList, key);
  if (UserDataManager::ProfileNameID() == key) UserDataManager::SetProfileNameID(defaultName);
  Save(false);
  PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
}

void UserProfileData::ClearBadges(std::vector<std::string>& newKeys) {
  newKeys.clear();
  Save(false);
  PlayerDataChanged(PlayerTopic::ProfileNoti).Emit();
}
void UserProfileData::ClearNewProfileAvatar() { ClearBadges(NewProfileAvatarList); }
void UserProfileData::ClearNewProfileFrame() { ClearBadges(NewProfileFrameList); }
void UserProfileData::ClearNewProfileName() { ClearBadges(NewProfileNameList); }

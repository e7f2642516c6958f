/*
 * Unlocks profile frames and name effects when their table conditions are met, and keeps the lists
 * behind the badges for new items. CheckProfileReward walks the table rows of one condition type,
 * IsFulfilled tests each row against the player's other data, and the Add or Remove methods change
 * the lists. A change to these lists by those methods is followed by a save request and a
 * ProfileBadges signal. Items tied to a pass can be taken away again, while other unlocked items
 * stay.
 */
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
// An unknown tier name gives false. A tier for which the table lists no heroes gives true, because
// all_of holds for an empty list.
bool HasAllHeroesOfTier(const std::string& tierName) {
  const auto tier = Parse<Tier>(tierName);
  return tier && std::ranges::all_of(Table_Character::Instance()->GetCharacterList(*tier), [](CharacterType hero) {
           return UserDataManager::UserHeroData.GetHeroCardLevel(hero) > 0;
         });
}

// Returns the pass with this name, or None if the name is unknown.
CurrencyType GetPassType(const std::string& passName) {
  // None has two effects on a row with an unknown name: IsFulfilled returns false, and
  // CheckProfileReward leaves an already owned item alone.
  return passName == "LevelUp"         ? CurrencyType::LevelUpPass01
         : passName == "InfinityTower" ? CurrencyType::InfinityTowerPass01
                                       : CurrencyType::None;
}

bool IsFulfilled(ProfileConditionType type, const std::string& condition) {
  using enum ProfileConditionType;
  // Text that can't be parsed as a number never counts as a reached goal, whatever the comparison.
  const auto isGoalReached = [&](auto compare) {
    BigInteger goal;
    return Function::MoneyFormatter::TryParse(condition, goal) && compare(goal);
  };
  const auto isCountReached = [&](UserEventType event) {
    return isGoalReached([event](const BigInteger& goal) {
      return UserDataManager::UserAchievementData.GetTotalAchievementCount(QuestType::Common, 0, event) >= goal;
    });
  };
  switch (type) {
    case None: break;
    case Hero: return HasAllHeroesOfTier(condition);
    case Pass:
      return GetPassType(condition) != CurrencyType::None &&
             UserDataManager::UserResourceData.IsObtainCurrency(GetPassType(condition));
    case Food: return isCountReached(UserEventType::SellDish);
    case Monster: return isCountReached(UserEventType::MonsterKill);
    case Rift:
      return isGoalReached([rank = int(UserDataManager::UserRiftData.TopRiftRank)](const BigInteger& goal) {
        // A smaller rank is better, so a goal of 10 accepts ranks 1 to 10. The lower bound keeps
        // rank 0 from passing as better than first place.
        return rank >= 1 && rank <= goal;
      });
    case InfinityTower:
      return isGoalReached([](const BigInteger& goal) {
        // GetDungeonLv returns the level to play next, so the comparison is strict: a goal of 50
        // is reached at 51, once level 50 is cleared.
        return UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) > goal;
      });
  }
  return false;
}
}  // namespace

void UserProfileData::AfterLoad() {
  // Adding the defaults directly, not through AddFrame and AddName, gives them no badge.
  // RemoveFrame and RemoveName fall back to them, so they must be owned.
  AddIfMissing(ProfileFrameList, defaultFrame);
  AddIfMissing(ProfileNameList, defaultNameEffect);
  // The conditions read heroes, currencies, achievements, the rift rank and dungeon levels, so
  // those parts must already hold their loaded values.
  CheckProfileReward();
}

RewardLists UserProfileData::CheckProfileReward(ProfileConditionType type) {
  RewardLists unlocked;
  const Table_Profile& table = *Table_Profile::Instance();
  const auto unlockOrRemove = [&](CurrencyType itemType, const TableProfileDecorateData& row,
                                  const std::vector<std::string>& ownedItems, auto addItem, auto removeItem) {
    const bool belongsToPass = type == ProfileConditionType::Pass;
    const bool isOwned = Contains(ownedItems, row.ProfileID);
    // An item without a pass is kept even if its condition stops holding, for example when the
    // rift rank drops from 8 to 12 with a goal of 10. Pass items go on, because they may have to
    // be removed.
    if (isOwned && !belongsToPass) return;
    if (IsFulfilled(type, row.Condition02)) {
      // A pass item that is already owned gets here on each check; the add method then returns
      // false, so it isn't reported as unlocked again.
      const bool isNew = (this->*addItem)(row.ProfileID);
      if (isNew) unlocked[itemType].push_back(row.Index);
    } else if (belongsToPass && GetPassType(row.Condition02) != CurrencyType::None) {
      (this->*removeItem)(row.ProfileID);
    }
  };
  for (const std::string& frame : table.GetProfileFrameKeyList(type))
    unlockOrRemove(CurrencyType::ProfileFrame, *table.GetTableProfileFrameData(frame), ProfileFrameList,
                   &UserProfileData::AddFrame, &UserProfileData::RemoveFrame);
  for (const std::string& effect : table.GetProfileNameKeyList(type))
    unlockOrRemove(CurrencyType::ProfileNameEffect, *table.GetTableProfileNameData(effect), ProfileNameList,
                   &UserProfileData::AddName, &UserProfileData::RemoveName);
  return unlocked;
}

void UserProfileData::CheckProfileReward() {
  // The returned lists are dropped here, but new items still get their badges.
  for (const ProfileConditionType type : enumValues<ProfileConditionType>) CheckProfileReward(type);
}

void UserProfileData::AddAvatar(CharacterType hero) {
  const std::string avatar = "Hero_" + std::to_string(int(hero));
  // Only the badge list is checked, so after ClearNewProfileAvatar another call for the same hero
  // sets the badge again.
  if (!AddIfMissing(NewProfileAvatarList, avatar)) return;
  Save(soon);
  PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
}

bool UserProfileData::AddItemMarkedNew(std::vector<std::string>& ownedItems, std::vector<std::string>& newItems,
                                       const std::string& item) {
  // Stopping here for an owned item keeps a badge that the player has already seen from coming
  // back.
  if (!AddIfMissing(ownedItems, item)) return false;
  AddIfMissing(newItems, item);
  Save(soon);
  PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
  return true;
}
bool UserProfileData::AddFrame(const std::string& frame) {
  return AddItemMarkedNew(ProfileFrameList, NewProfileFrameList, frame);
}
bool UserProfileData::AddName(const std::string& effect) {
  return AddItemMarkedNew(ProfileNameList, NewProfileNameList, effect);
}

void UserProfileData::RemoveFrame(const std::string& frame) {
  if (!std::erase(ProfileFrameList, frame)) return;
  // The badge entry has to go too, or the profile would keep announcing a frame that the player no
  // longer owns.
  std::erase(NewProfileFrameList, frame);
  if (UserDataManager::ProfileFrameID() == frame) UserDataManager::SetProfileFrameID(defaultFrame);
  Save(soon);
  PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
}
void UserProfileData::RemoveName(const std::string& nameEffect) {
  if (!std::erase(ProfileNameList, nameEffect)) return;
  std::erase(NewProfileNameList, nameEffect);
  if (UserDataManager::ProfileNameID() == nameEffect) UserDataManager::SetProfileNameID(defaultNameEffect);
  Save(soon);
  PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
}

void UserProfileData::MarkItemsAsSeen(std::vector<std::string>& newItems) {
  // Only the badges are cleared; the lists of owned items stay as they are.
  newItems.clear();
  Save(soon);
  PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
}
void UserProfileData::ClearNewProfileAvatar() { MarkItemsAsSeen(NewProfileAvatarList); }
void UserProfileData::ClearNewProfileFrame() { MarkItemsAsSeen(NewProfileFrameList); }
void UserProfileData::ClearNewProfileName() { MarkItemsAsSeen(NewProfileNameList); }

/*
 * Collects the player's profile from several parts of his data, and handles changes of his name.
 * The profile is a snapshot built anew at each call, so later changes to heroes, relics or the
 * rift don't reach one that was already returned. A name change runs from the name check through
 * the payment to the stored name, and finally to a log entry and an update request.
 */
#include "playerdata/rules/player_profile.h"

#include <cmath>

#include "foundation/values/player_names.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/character.h"
#include "tables/relic.h"

UserProfile GetPlayerProfile() {
  using Player = UserDataManager;
  UserProfile profile{.name = Player::Name(),
                      .picture = Player::ProfileImageID(),
                      .frame = Player::ProfileFrameID(),
                      .nameEffect = Player::ProfileNameID(),
                      .level = Player::Level(),
                      .exp = Player::Exp(),
                      .characters = Player::UserHeroData.StageClearHeroList,
                      .relics = Player::UserRelicData.StageClearRelicList};
  Player::GetLastClearStageNo(profile.chapter, profile.stageNo);

  float rating = 0;
  // Rates the heroes and relics of the stage clear lists at the levels stored there, not those of
  // the current deck as GetPartyRating does. Entries without a table row add nothing.
  for (const UserHero& hero : profile.characters)
    if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType(hero.id)))
      rating += row->GetRating(hero.lv);
  for (const UserRelic& relic : profile.relics)
    if (const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(relic.id))
      rating += row->GetRating(relic.lv);
  // Rounds down only the sum: 10.6 + 10.6 gives 21, not 20.
  profile.partyScore = std::floor(rating);
  profile.supportScore = std::floor(GetSupportRating());

  const UserRiftData& rift = Player::UserRiftData;
  profile.riftLv = rift.RiftLevel;
  profile.riftLvMax = rift.TopRiftLevel;
  profile.riftScoreMax = rift.TopRiftPoint;
  profile.riftRankMax = rift.TopRiftRank;
  return profile;
}

int GetNameChangePrice() {
  const bool isFreeChangeUsed = UserDataManager::FreeChangeName();
  return isFreeChangeUsed ? 50 : 0;
}

bool ChangePlayerName(const std::string& name) {
  // The price must be read before the free change is marked as used. Afterwards it would be 50,
  // and the log entry below would count a free change as a paid one.
  const int price = GetNameChangePrice();
  // Checked before the payment, so an invalid name costs nothing.
  if (!IsValidPlayerName(name)) return false;
  const bool isPaid = UserDataManager::UserResourceData.UseCurrency(CurrencyType::Crystal, price, "P_NameChange");
  if (!isPaid) return false;
  constexpr bool isFreeChangeUsed = true;
  UserDataManager::SetFreeChangeName(isFreeChangeUsed);
  UserDataManager::SetName(name);
  constexpr float noValue = 0;
  GameCallbacks::Get().LogDesignEvent(price > 0 ? "Shop:ChangeName" : "Shop:ChangeName_Free", noValue);
  // Comes after SetName, so that the new name is already in place when the update is requested.
  GameCallbacks::Get().RequestUpdateUserInfo();
  return true;
}

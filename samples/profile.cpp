/*
 * Opens the popups around the player's profile, settings and bag, one for each sample. A sample
 * first builds a player, then writes the data that its popup shows, and opens the popup last. The
 * data is static and shared through UserDataManager, so it has to be written after the player is
 * built and before the popup opens. Three of the profile samples share AddCosmetics, while the
 * profile of another player is passed to its popup as a value.
 */
#include "ui/screens/profile/profile.h"

#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "ui/screens/profile/inventory.h"
#include "ui/screens/profile/name_change.h"
#include "ui/screens/profile/profile_select.h"
#include "ui/screens/profile/quit.h"
#include "ui/screens/profile/review.h"
#include "ui/screens/profile/settings.h"
#include "ui/screens/profile/support.h"

using Player = UserDataManager;

namespace {
// Gives the player some frames and name effects, and equips the best ones.
void AddCosmetics() {
  Player::SetName("Mina");
  Player::SetLevel(34);
  Player::SetExp(402);
  Player::AddClearStage(4, 3);
  Player::UserHeroData.AddHero(CharacterType::Rose, 1);
  Player::SetProfileImageID("Hero_13003");
  UserProfileData& profile = Player::UserProfileData;
  // The profile starts empty and then goes through AfterLoad, as loaded data would, before
  // anything is added to it.
  profile = {};
  profile.AfterLoad();
  for (const char* frame : {"Frame_3", "Frame_4", "Frame_6", "Frame_9"}) profile.AddFrame(frame);
  for (const char* name : {"Name_1", "Name_2", "Name_3"}) profile.AddName(name);
  // The marks for new frames are cleared between the two additions, so that Frame_5 is the only
  // one still marked as new.
  profile.ClearNewProfileFrame();
  profile.AddFrame("Frame_5");
  // The frame is equipped only after it has been added, so the player wears something that is
  // owned.
  Player::SetProfileFrameID("Frame_5");
  Player::SetProfileNameID("Name_1");
  UserRiftData& rift = Player::UserRiftData;
  rift.TopRiftLevel = 14;
  rift.TopRiftPoint = BigInteger(8100);
  rift.TopRiftRank = 37;
}
}  // namespace

SAMPLE(Settings) {
  BuildSamplePlayer(world);
  // Switched off before the popup opens, so that the settings show this option in its off state.
  Player::UserOptionData.Haptic = false;
  UIPopup_Setting::Open();
}

SAMPLE(Quit) {
  // Unlike the other samples here, this one runs on the whole game and not just on a player with a
  // room.
  BuildSampleGame(world);
  UIPopup_Quit::Open();
}

SAMPLE(Review) {
  BuildSamplePlayer(world);
  UIPopup_RateReview::Open();
}

SAMPLE(Contact) {
  BuildSamplePlayer(world);
  UIPopup_ContactUs::Open();
}

SAMPLE(Locked) {
  BuildSamplePlayer(world);
  UIPopup_CheaterLock::Open();
}

SAMPLE(Bag) {
  BuildSamplePlayer(world);
  using enum CurrencyType;
  // Each amount is derived from the one before: 7, 49, 52, 73 and so on. As 97 is prime, the
  // remainder never becomes 0, so no item is missing from the bag, and the seventeen amounts all
  // differ.
  int count = 1;
  for (const CurrencyType type :
       {Crystal, HeroStone_Normal, HeroStone_Electric, HeroStone_Water, HeroStone_Grass, HeroSoulStone_Normal,
        HeroSoulStone_Rare, HeroSoulStone_Epic, HeroSoulStone_Legend, HeroPiece_Legend, HeroTicket_Silver,
        HeroTicket_Gold, HeroTicket_Crystal, RelicTicket_Silver, RelicTicket_Gold, InGameItem_Revive, InGameItem_Heal})
    Player::UserResourceData.CurrencyDictionary[type] = BigInteger(count = count * 7 % 97);
  Player::AddClearTutorial(TutorialType::Tutorial_SpecialItem);
  // The old rift data is dropped first, so the bag holds exactly two stones of level 1 and one of
  // level 3.
  Player::UserRiftData = {};
  for (const int level : {1, 1, 3}) Player::UserRiftData.AddRiftStone(level);
  UIPopup_Inventory::Open();
}

SAMPLE(Profile) {
  BuildSamplePlayer(world);
  AddCosmetics();
  UIPopup_Profile_Mine::Open();
}

SAMPLE(ProfileOther) {
  BuildSamplePlayer(world);
  // The other player exists only in this value, and the sample player's own data stays as it was
  // built. The third character sets a fourth field, which keeps its default for the others.
  UIPopup_Profile_Other::Open(
      UserProfile{.name = "Juno",
                  .picture = "Hero_13002",
                  .frame = "Frame_15",
                  .nameEffect = "Name_4",
                  .level = 46,
                  .chapter = 5,
                  .stageNo = 8,
                  .partyScore = 18420,
                  .supportScore = 312,
                  .characters = {{13002, 38, 4}, {12010, 36, 3}, {13001, 35, 3, 1}, {12004, 40, 4}},
                  .relics = {{4210033, 12}, {3210003, 15}, {3210021, 14}, {4210010, 9}},
                  .riftLvMax = 24,
                  .riftScoreMax = BigInteger(48200),
                  .riftRankMax = 1});
}

SAMPLE(ProfileLook) {
  BuildSamplePlayer(world);
  AddCosmetics();
  UIPopup_ProfileSelect::Open();
}

SAMPLE(ProfileName) {
  BuildSamplePlayer(world);
  AddCosmetics();
  UIPopup_ProfileNameChange::Open();
}

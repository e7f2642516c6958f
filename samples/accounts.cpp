/*
 * Opens the popups for accounts, logins and saves, each over the same sample player. Every sample
 * first calls BuildAccountOwner, which adds the services that are still absent, and then opens one
 * popup. The popups that compare saves get a made-up save of another device, and a callback that
 * ignores the choice.
 */
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "ui/screens/account/account.h"
#include "ui/screens/account/game_data.h"
#include "ui/screens/account/save_choice.h"

namespace {
// The name, level and experience are set after BuildSamplePlayer, so that they replace whatever it
// gave the player.
void BuildAccountOwner(World& world) {
  BuildSamplePlayer(world);
  AddManagerIfMissing<NorvaneService>(world);
  AddManagerIfMissing<NorvaneServiceInfo>(world);
  AddManagerIfMissing<GooglePlayGame>(world);
  AddManagerIfMissing<PlatformLoginManager>(world);
  AddManagerIfMissing<UserDataSaveCloud>(world);
  UserDataManager::SetName("Mina");
  UserDataManager::SetLevel(9);
  UserDataManager::SetExp(61);
}

// It has the same name as the local player but level 34 instead of 9, so the two saves are easy to
// tell apart.
UserDataServer GetSaveOfOtherDevice() {
  return {.name = "Mina",
          .profileID = "Hero_13003",
          .profileFrame = "Frame_5",
          .profileName = "Name_1",
          .lv = 34,
          .exp = 402,
          .energy = 86,
          .jewel = 640,
          .crystal = 380,
          .saveTime = "2026-07-12 21:05:00"};
}
}  // namespace

SAMPLE(SaveAndLoad) {
  BuildAccountOwner(world);
  UIPopup_GameData::Open();
}

SAMPLE(Account) {
  BuildAccountOwner(world);
  UIPopup_GameAccount::Open();
}

SAMPLE(AccountDelete) {
  BuildAccountOwner(world);
  UIPopup_GameAccountDelete::Open();
}

SAMPLE(AccountDeleteConfirm) {
  BuildAccountOwner(world);
  UIPopup_GameAccountDeleteConfirm::Open();
}

SAMPLE(Login) {
  BuildAccountOwner(world);
  UIPopup_GameLogin::Open(LoginOccasion::firstStart);
}

SAMPLE(SaveChoice) {
  BuildAccountOwner(world);
  UIPopup_GameDataSelect::Open(
      SaveChoice{UserDataServer::DescribeLocalSave(), GetSaveOfOtherDevice(), false, [](int) {}});
}

// The local side is a default UserDataServer here, in place of the description of the present
// save.
SAMPLE(SaveChoiceOfNewPlayer) {
  BuildAccountOwner(world);
  UIPopup_GameDataSelect::Open(SaveChoice{{}, GetSaveOfOtherDevice(), false, [](int) {}});
}

SAMPLE(SaveLoad) {
  BuildAccountOwner(world);
  UIPopup_GameDataLoad::Open(SaveChoice{UserDataServer::DescribeLocalSave(), GetSaveOfOtherDevice(), true, [](int) {}});
}

#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "ui/screens/account/account.h"
#include "ui/screens/account/game_data.h"
#include "ui/screens/account/save_choice.h"

namespace {
void BuildOwner(World& world) {
  BuildSamplePlayer(world);
  Need<NorvaneService>(world);
  Need<NorvaneServiceInfo>(world);
  Need<GooglePlayGame>(world);
  Need<PlatformLoginManager>(world);
  Need<UserDataSaveCloud>(world);
  UserDataManager::SetName("Mina");
  UserDataManager::SetLevel(9);
  UserDataManager::SetExp(61);
}

UserDataServer Elsewhere() {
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
  BuildOwner(world);
  UIPopup_GameData::Open();
}

SAMPLE(Account) {
  BuildOwner(world);
  UIPopup_GameAccount::Open();
}

SAMPLE(AccountDelete) {
  BuildOwner(world);
  UIPopup_GameAccountDelete::Open();
}

SAMPLE(AccountDeleteConfirm) {
  BuildOwner(world);
  UIPopup_GameAccountDeleteConfirm::Open();
}

SAMPLE(Login) {
  BuildOwner(world);
  UIPopup_GameLogin::Open(0);
}

SAMPLE(SaveChoice) {
  BuildOwner(world);
  UIPopup_GameDataSelect::Open(SaveChoice{UserDataServer::OfThisDevice(), Elsewhere(), false, [](int) {}});
}

SAMPLE(SaveChoiceOfNewPlayer) {
  BuildOwner(world);
  UIPopup_GameDataSelect::Open(SaveChoice{{}, Elsewhere(), false, [](int) {}});
}

SAMPLE(SaveLoad) {
  BuildOwner(world);
  UIPopup_GameDataLoad::Open(SaveChoice{UserDataServer::OfThisDevice(), Elsewhere(), true, [](int) {}});
}

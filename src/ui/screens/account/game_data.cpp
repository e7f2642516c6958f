#include "ui/screens/account/game_data.h"

#include "engine/base/log.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "platform/login_manager.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"
#include "ui/screens/account/account.h"
#include "ui/screens/account/save_choice.h"

POPUP(UIPopup_GameData)

namespace {
constexpr int saveCooldownSeconds = 60;
void ShowTranslatedToast(const char* text) { ShowToast(Translate(text)); }
}  // namespace

void UIPopup_GameData::UpdateUI() {
  const SignInService* linkedService = PlatformLoginManager::GetLinkedSignInService();
  const bool areAccountsAvailable = PlatformLoginManager::AreAccountsAvailable();
  stateNoAccounts->SetActive(!areAccountsAvailable);
  stateLogin->SetActive(areAccountsAvailable && linkedService);
  stateLogout->SetActive(areAccountsAvailable && !linkedService);
  if (linkedService) text_PlatfromUserName->SetText(GetAccountName(*linkedService));
  const std::string saveTime = UserDataSaveCloud::GetLastSaveTime();
  constexpr size_t lengthWithoutSeconds = 16;
  saveTimeInfo->SetActive(!saveTime.empty());
  text_SaveTime->SetText(saveTime.substr(0, lengthWithoutSeconds));
  SetSaveTimeText();
}

void UIPopup_GameData::SetSaveTimeText() {
  const std::optional<DateTime> saveTime = DateTime::Parse(UserDataSaveCloud::GetLastSaveTime());
  const int secondsSinceSave =
      saveTime ? TimeManager::GetCurrentTime(inLocalTime) - TimeManager::GetTimeFromDateTime(*saveTime)
               : saveCooldownSeconds;
  const bool wasClockSetBack = secondsSinceSave < 0;
  const bool isCoolingDown = !wasClockSetBack && secondsSinceSave < saveCooldownSeconds;
  buttonSave->SetActive(!isCoolingDown);
  buttonSaveWait->SetActive(isCoolingDown);
  if (isCoolingDown) text_SaveTimeRemain->SetText(std::to_string(saveCooldownSeconds - secondsSinceSave));
}

// Saving replaces the file. If the file contains another diner, which a guest has copied from his old computer, this
// asks the player first. The same diner can also have another `userkey`, for example if the player has loaded his
// backup into a linked account. So this only asks if the names differ, or if the file has a higher level.
void UIPopup_GameData::OnSave() {
  if (PlatformLoginManager::AreAccountsAvailable() && !Network::RequireConnection()) return;
  const std::optional<UserDataServer> savedInFile = UserDataSaveCloud::Instance()->LoadData().save;
  const UserDataServer localSave = UserDataServer::DescribeLocalSave();
  const bool replacesOtherDiner = savedInFile && savedInFile->userkey != localSave.userkey &&
                                  (savedInFile->name != localSave.name || savedInFile->lv > localSave.lv);
  if (!replacesOtherDiner) return void(Start(Save()));
  const std::string question = FormatText(Translate("Desc_DataReplaceConfirm"), localSave.name, localSave.lv,
                                          savedInFile->name, savedInFile->lv);
  UIPopup_GeneralConfirm::Open(question, [self = Handle(*this)](bool isConfirmed) {
    if (isConfirmed && self) self->Start(self->Save());
  });
}

Routine UIPopup_GameData::Save() {
  const bool areAccountsAvailable = PlatformLoginManager::AreAccountsAvailable();
  UIPopup_NormalLoading::Open();
  // If another device has a newer save, the player must first choose one of the saves.
  Future<SaveConflictResult> conflictResult;
  PlatformLoginManager::Instance()->CheckDevice(conflictResult);
  if (co_await conflictResult == SaveConflictResult::OtherSaveLoaded) {
    SceneChanger::Get().ReloadGame();
    co_return;
  }
  Future<Outcome> saveOutcome;
  UserDataSaveCloud::Instance()->SaveData(saveOutcome);
  if (conflictResult.Get() == SaveConflictResult::NoResponse)
    saveOutcome(Outcome::NoResponse);  // the game was saved on this device, but not on the server
  const Outcome outcome = co_await saveOutcome;
  UIPopup_NormalLoading::CloseIfOpen();
  const bool isSavedOnServer = areAccountsAvailable && NorvaneServiceInfo::Instance()->GameDataSaveServer;
  if (outcome == Outcome::Done)
    ShowTranslatedToast(isSavedOnServer ? "Desc_Store" : "Desc_StoreFile");
  else
    Network::ShowError(outcome == Outcome::NoResponse);
  UpdateUI();
}

// Offers the save from the file, or a newer save of the same player from the server. The file may contain another
// player than the one who plays now: a guest copies it to a new computer, where he has already begun a new game. If the
// server doesn't respond, offers the file, because the server may have been switched off for good.
Routine UIPopup_GameData::Load() {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  LoadedSave offeredSave = cloud.LoadData();
  if (PlatformLoginManager::AreAccountsAvailable()) {
    if (!Network::RequireConnection()) co_return;
    UIPopup_NormalLoading::Open();
    Future<LoadedSave> futureSave;
    cloud.LoadDataNorvane(offeredSave.save ? offeredSave.save->userkey : NorvaneService::GetUserIndex(), futureSave);
    LoadedSave serverSave = co_await futureSave;
    UIPopup_NormalLoading::CloseIfOpen();
    // Compares the numbers of the saves instead of their times, because the player's clock may have been wrong.
    const bool isServerSaveNewer =
        serverSave.save && offeredSave.save && serverSave.save->saveCount > offeredSave.save->saveCount;
    if (!offeredSave.save || isServerSaveNewer) offeredSave = std::move(serverSave);
  }
  if (!offeredSave.save) {
    if (offeredSave.outcome == Outcome::Done) {
      ShowTranslatedToast("Desc_NotData");
    } else {
      LogWarning("GameDataGetFail");
      Network::ShowError(offeredSave.outcome == Outcome::NoResponse);
    }
    co_return;
  }
  // The loaded save may belong to another account. Removes its userkey, so that ApplySave keeps the current account.
  if (PlatformLoginManager::GetLinkedSignInService()) offeredSave.save->userkey.clear();
  const UserDataServer save = *offeredSave.save;
  const auto onChosen = [offeredSave](int chosenIndex) {
    const bool isLoadChosen = chosenIndex == 1;
    if (!isLoadChosen) {
      LogWarning("GameDataLoadCancel");
    } else if (!UserDataSaveCloud::ApplySave(offeredSave)) {
      NorvaneService::Instance()->SendLog("CloudGameData Load Fail " + std::to_string(offeredSave.save->lv), 0);
      return ShowTranslatedToast("Desc_Error");
    }
    UIPopup_GameDataLoad::CloseIfOpen();
    if (isLoadChosen) SceneChanger::Get().ReloadGame();
  };
  UIPopup_GameDataLoad::Open(SaveChoice{
      .localSave = UserDataServer::DescribeLocalSave(), .otherSave = save, .canClose = true, .onChosen = onChosen});
}

void UIPopup_GameData::OnGameAccount() { OpenLoginPopup(*this); }

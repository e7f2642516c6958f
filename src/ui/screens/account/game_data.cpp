#include "ui/screens/account/game_data.h"

#include "engine/base/log.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/time_manager.h"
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
constexpr int saveCooldown = 60;  // seconds
void ShowTranslatedToast(const char* text) { ShowToast(Translate(text)); }
}  // namespace

void UIPopup_GameData::UpdateUI() {
  const SignInService* account = PlatformLoginManager::GetLinkedAccount();
  const bool hasAccounts = PlatformLoginManager::HasAccounts();
  stateFile->SetActive(!hasAccounts);
  stateLogin->SetActive(hasAccounts && account);
  stateLogout->SetActive(hasAccounts && !account);
  if (account) text_PlatfromUserName->SetText(AccountName(*account));
  const std::string time = UserDataSaveCloud::GetLastSaveTime();
  saveTimeInfo->SetActive(!time.empty());
  text_SaveTime->SetText(time.substr(0, 16));  // without seconds
  SetSaveTimeText();
}

void UIPopup_GameData::SetSaveTimeText() {
  const std::optional<DateTime> time = DateTime::Parse(UserDataSaveCloud::GetLastSaveTime());
  const int secondsSinceSave =
      time ? TimeManager::GetCurrentTime(false) - TimeManager::GetTimeFromDateTime(*time) : saveCooldown;
  // A negative time means that the clock was set back.
  const bool isCoolingDown = secondsSinceSave >= 0 && secondsSinceSave < saveCooldown;
  buttonSave->SetActive(!isCoolingDown);
  buttonSaveWait->SetActive(isCoolingDown);
  if (isCoolingDown) text_SaveTimeRemain->SetText(std::to_string(saveCooldown - secondsSinceSave));
}

Routine UIPopup_GameData::Save() {
  const bool hasAccounts = PlatformLoginManager::HasAccounts();
  if (hasAccounts && !Network::RequireConnection()) co_return;
  UIPopup_NormalLoading::Open();
  Future<SaveConflictResult> conflictResult;  // if another device has a newer save, the player has to choose first
  PlatformLoginManager::Instance()->CheckDevice(conflictResult);
  if (co_await conflictResult == SaveConflictResult::OtherSaveLoaded) {
    SceneChanger::Get().ReloadGame();
    co_return;
  }
  Future<Outcome> saveOutcome;
  UserDataSaveCloud::Instance()->SaveData(saveOutcome);
  if (conflictResult.Get() == SaveConflictResult::NoResponse)
    saveOutcome(Outcome::NoResponse);  // the game was only saved to the file
  const Outcome outcome = co_await saveOutcome;
  UIPopup_NormalLoading::CloseIfOpen();
  const bool isSavedOnServer = hasAccounts && NorvaneServiceInfo::Instance()->GameDataSaveServer;
  if (outcome == Outcome::Done)
    ShowTranslatedToast(isSavedOnServer ? "Desc_Store" : "Desc_StoreFile");
  else
    Network::ShowError(outcome == Outcome::NoResponse);
  UpdateUI();
}

// Loads the newer one of the saves in the file and on the server. The player sees both saves and confirms first.
Routine UIPopup_GameData::Load() {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  LoadedSave newestSave = cloud.LoadData();
  // Keeps the account of this device.
  if (PlatformLoginManager::GetLinkedAccount() && newestSave.save) newestSave.save->userkey.clear();
  if (PlatformLoginManager::HasAccounts()) {
    if (!Network::RequireConnection()) co_return;
    UIPopup_NormalLoading::Open();
    Future<LoadedSave> loaded;
    cloud.LoadDataNorvane(NorvaneService::GetUserIndex(), loaded);
    LoadedSave fromServer = co_await loaded;
    UIPopup_NormalLoading::CloseIfOpen();
    if (!newestSave.save || (fromServer.save && fromServer.save->GetTimestamp() > newestSave.save->GetTimestamp()))
      newestSave = std::move(fromServer);
  }
  if (!newestSave.save) {
    if (newestSave.outcome == Outcome::Done) {
      ShowTranslatedToast("Desc_NotData");
    } else {
      LogWarning("GameDataGetFail");
      Network::ShowError(newestSave.outcome == Outcome::NoResponse);
    }
    co_return;
  }
  const UserDataServer save = *newestSave.save;
  const auto choose = [newestSave](int chosen) {
    if (chosen != 1) {
      LogWarning("GameDataLoadCancel");
    } else if (!UserDataSaveCloud::ApplySave(newestSave)) {
      NorvaneService::Instance()->SendLog("CloudGameData Load Fail " + std::to_string(newestSave.save->lv), 0);
      return ShowTranslatedToast("Desc_Error");
    }
    UIPopup_GameDataLoad::CloseIfOpen();
    if (chosen == 1) SceneChanger::Get().ReloadGame();
  };
  UIPopup_GameDataLoad::Open(SaveChoice{UserDataServer::DescribeLocalSave(), save, true, choose});
}

void UIPopup_GameData::OnGameAccount() { OpenLogin(*this); }

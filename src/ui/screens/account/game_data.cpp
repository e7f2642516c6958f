#include "ui/screens/account/game_data.h"

#include "engine/base/log.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "platform/account.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"
#include "ui/screens/account/account.h"
#include "ui/screens/account/save_choice.h"

POPUP(UIPopup_GameData)

namespace {
constexpr int pauseBetweenSaves = 60;  // seconds
void ShowTranslatedToast(const char* text) { ShowToast(Translate(text)); }
}  // namespace

void UIPopup_GameData::UpdateUI() {
  const SignIn* account = PlatformLoginManager::LinkedAccount();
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
  const int passed =
      time ? TimeManager::GetCurrentTime(false) - TimeManager::GetTimeFromDateTime(*time) : pauseBetweenSaves;
  const bool waits = passed >= 0 && passed < pauseBetweenSaves;  // a clock that was set back doesn't lock it
  buttonSave->SetActive(!waits);
  buttonSaveWait->SetActive(waits);
  if (waits) text_SaveTimeRemain->SetText(std::to_string(pauseBetweenSaves - passed));
}

Routine UIPopup_GameData::Save() {
  const bool hasAccounts = PlatformLoginManager::HasAccounts();
  if (hasAccounts && !Network::Require()) co_return;
  UIPopup_NormalLoading::Open();
  Future<SaveConflictResult> compared;  // what was played on another device is not replaced unasked
  PlatformLoginManager::Instance()->CheckDevice(compared);
  if (co_await compared == SaveConflictResult::OtherSave) {
    Travel::Get().Reload();
    co_return;
  }
  Future<Outcome> saved;
  UserDataSaveCloud::Instance()->SaveData(saved);
  if (compared.Get() == SaveConflictResult::NoResponse)
    saved(Outcome::NoResponse);  // the copy in the file is all that he gets
  const Outcome how = co_await saved;
  UIPopup_NormalLoading::CloseIfOpen();
  const bool isSent = hasAccounts && NorvaneServiceInfo::Instance()->GameDataSaveServer;
  if (how == Outcome::Done)
    ShowTranslatedToast(isSent ? "Desc_Store" : "Desc_StoreFile");
  else
    Network::ShowError(how == Outcome::NoResponse);
  UpdateUI();
}

// The later one of the copies that can be had.
Routine UIPopup_GameData::Load() {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  SaveFound found = cloud.LoadData();
  if (PlatformLoginManager::LinkedAccount() && found.save) found.save->userkey.clear();  // its player stays
  if (PlatformLoginManager::HasAccounts()) {
    if (!Network::Require()) co_return;
    UIPopup_NormalLoading::Open();
    Future<SaveFound> loaded;
    cloud.LoadDataNorvane(NorvaneService::GetUserIndex(), loaded);
    SaveFound sent = co_await loaded;
    UIPopup_NormalLoading::CloseIfOpen();
    if (!found.save || (sent.save && sent.save->GetTimestamp() > found.save->GetTimestamp())) found = std::move(sent);
  }
  if (!found.save) {
    if (found.how == Outcome::Done) {
      ShowTranslatedToast("Desc_NotData");
    } else {
      LogWarning("GameDataGetFail");
      Network::ShowError(found.how == Outcome::NoResponse);
    }
    co_return;
  }
  const UserDataServer save = *found.save;
  const auto choose = [found](int chosen) {
    if (chosen != 1) {
      LogWarning("GameDataLoadCancel");
    } else if (!UserDataSaveCloud::ApplySave(found)) {
      NorvaneService::Instance()->SendLog("CloudGameData Load Fail " + std::to_string(found.save->lv), 0);
      return ShowTranslatedToast("Desc_Error");
    }
    UIPopup_GameDataLoad::CloseIfOpen();
    if (chosen == 1) Travel::Get().Reload();
  };
  UIPopup_GameDataLoad::Open(SaveChoice{UserDataServer::OfThisDevice(), save, true, choose});
}

void UIPopup_GameData::OnGameAccount() { SignInFrom(*this); }

#include "platform/login_manager.h"

#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/cipher.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "net/network.h"
#include "net/norvane_big_q.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "net/servers.h"
#include "tables/language.h"

COMPONENT(PlatformLoginManager)

namespace {
constexpr const char *linkEntry = "AccountLink", *linkTypeEntry = "AccountLinkType", *deletionEntry = "AccountDeletion";

void ShowTranslatedToast(const char* text) { ShowToast(Translate(text)); }
void SendLog(const std::string& text, int logType = NorvaneService::infoLog) {
  NorvaneService::Instance()->SendLog(text, logType);
}

SaveConflictResult ToSaveConflictResult(Outcome outcome) {
  switch (outcome) {
    case Outcome::Done: return SaveConflictResult::Done;
    case Outcome::Refused: return SaveConflictResult::Refused;
    case Outcome::NoResponse: break;
  }
  return SaveConflictResult::NoResponse;
}

const std::string noPreviousOwner;

// Returns the id that identifies an account in requests to the server.
std::optional<std::string> GetEncryptedId(const SignInService& account) {
  return account.IsLogin() ? NorvaneService::GetEncryptedAccountId(GetSha256Hex(account.account.id)) : std::nullopt;
}

void SetLinkType(std::string_view type) {
  KeyValueStore::Get().SetText(linkTypeEntry, std::string(type));
  KeyValueStore::Get().FlushInBackground();
}

void SaveLinkedAccount(const SignInService& signInService) {
  constexpr int linked = 1;
  KeyValueStore::Get().SetInt(linkEntry, linked);
  KeyValueStore::Get().SetText(signInService.playerKeyEntry, NorvaneService::GetUserIndex());
  SetLinkType(signInService.type);
}
}  // namespace

bool PlatformLoginManager::AreAccountsAvailable() {
  using namespace GameSettings;
  return HasServer(Server::Game) && HasServer(Server::Save) && HasValidKeyLength(encryptKey) &&
         HasValidKeyLength(saveServerKey);
}

bool PlatformLoginManager::GetAccountLink() { return KeyValueStore::Get().GetInt(linkEntry) == 1; }
std::string PlatformLoginManager::GetAccountLinkType() { return KeyValueStore::Get().GetText(linkTypeEntry); }

SignInService* PlatformLoginManager::GetLinkedSignInService() {
  SignInService* account = GetAccountLink() ? SignInService::Find(GetAccountLinkType()) : nullptr;
  return account && account->IsLogin() ? account : nullptr;
}

// If the player has deleted his account, but the server's response was lost, unconfirmedDeletion_ is his key. Then
// CheckLogin deletes his data on this device if the server confirms the deletion.
void PlatformLoginManager::Initialize() {
  unconfirmedDeletion_ = KeyValueStore::Get().GetText(deletionEntry);
  // Removes the entry, so that a later start of the game doesn't delete the player's data. He may have new progress by
  // then.
  KeyValueStore::Get().Remove(deletionEntry);
}

template <class T>
void PlatformLoginManager::RunServerCheckIfPossible(
    const FakeRequest<T>& fakeCheck, Routine (PlatformLoginManager::*serverCheck)(std::function<void(T)>),
    const std::function<void(T)>& onResult) {
  if (fakeCheck) return fakeCheck.request(onResult);
  const bool canAskServer = Network::isConnected && AreAccountsAvailable();
  if (canAskServer) return (void)Start((this->*serverCheck)(onResult));
  const T resultWithoutCheck = AreAccountsAvailable() ? T::NoResponse : T::Done;
  const auto callInNextFrame = [](std::function<void(T)> onNextFrame, T result) -> Routine {
    co_await NextFrame();
    onNextFrame(result);
  };
  Start(callInNextFrame(onResult, resultWithoutCheck));
}

void PlatformLoginManager::CheckPlatformLogin(Callback callback) {
  RunServerCheckIfPossible(checkLogin, &PlatformLoginManager::CheckLogin, callback);
}
void PlatformLoginManager::CheckDevice(Callback callback) {
  RunServerCheckIfPossible(checkDevice, &PlatformLoginManager::StartOrJoinSaveConflictCheck, callback);
}
void PlatformLoginManager::UpdateDevice(std::function<void(Outcome)> callback) {
  RunServerCheckIfPossible(updateDevice, &PlatformLoginManager::ActivateThisDevice, callback);
}

// ---- checks at the start ----

Routine PlatformLoginManager::CheckLogin(Callback callback) {
  NorvaneServiceInfo& serverInfo = *NorvaneServiceInfo::Instance();
  if (std::exchange(serverInfo.isPlayerDeleted, false)) {
    const bool isRequestedHere =
        unconfirmedDeletion_ == NorvaneService::GetUserIndex() && !Session::Current().HasLoadedScene;
    if (isRequestedHere && UserDataSaveCloud::ResetDataPlatform()) {
      UserDataManager::Instance()->SetEnableSave(false);
      RemoveLocalAccount();
      callback(SaveConflictResult::OtherSaveLoaded);
      co_return;
    }
    KeyValueStore::Get().SetInt(linkEntry, 0);
    NorvaneService::ClearUserIndex();
    SetLinkType(guest);
    ShowTranslatedToast("Desc_AccountGone");
    callback(SaveConflictResult::Done);
    co_return;
  }
  const std::string newPlayer = serverInfo.changeUserID;
  if (newPlayer == NorvaneService::GetUserIndex()) {
    serverInfo.changeUserID.clear();
  } else if (!newPlayer.empty()) {
    Future<SaveConflictResult> switchResult;
    if (postponedChoices_.contains(newPlayer))
      switchResult(SaveConflictResult::Postponed);
    else
      co_await SwitchPlayer(newPlayer, switchResult);
    if (switchResult.Get() != SaveConflictResult::NoResponse && serverInfo.changeUserID == newPlayer)
      serverInfo.changeUserID.clear();
    callback(switchResult.Get());
    co_return;
  }
  SignInService* account = SignInService::Find(GetAccountLinkType());
  if (account && !account->IsLogin()) {
    Future<bool> signedIn;
    account->Login(true, signedIn);
    co_await signedIn;
  }
  if (!GetAccountLink() && !GetAccountLinkGuest())
    co_await PromptForLogin(callback);
  else if (account && account->IsLogin())
    // Links the account again, because another device may have linked it to another player.
    co_await LinkAccount(account->loginType, callback, noPreviousOwner);
  else
    callback(SaveConflictResult::Done);
}

Routine PlatformLoginManager::PromptForLogin(Callback callback) {
  constexpr int guestChoice = 4;
  constexpr const char* popup = "UIPopup_GameLogin";
  if (!chosenLogin_) {
    Future<int> choice;
    OpenPopup<UIPopup_GameLogin>(0, choice);
    const auto isClosed = [&choice] { return choice.HasValue() || !IsPopupOpen(popup); };
    co_await Until(isClosed);
    if (!choice.HasValue() || choice.Get() == guestChoice) {
      if (choice.HasValue()) SetLinkType(guest);
      callback(SaveConflictResult::Done);
      co_return;
    }
    chosenLogin_ = LoginType(choice.Get());
  }
  Future<SaveConflictResult> linkResult;
  co_await LinkAccount(*chosenLogin_, linkResult, noPreviousOwner);
  const SaveConflictResult result = linkResult.Get();
  const bool hasFailed = result == SaveConflictResult::Refused || result == SaveConflictResult::NoResponse;
  // The toast says that the player can choose a save when he starts the game again.
  if (hasFailed && !std::exchange(isErrorShown_, true)) ShowTranslatedToast("Desc_DataSelectLater");
  if (result != SaveConflictResult::NoResponse) chosenLogin_.reset();
  callback(result);
}

// Called when the server wants this device to continue as `newPlayer`. Lets the player choose which save he keeps.
Routine PlatformLoginManager::SwitchPlayer(std::string newPlayer, Callback callback) {
  const std::string previousKey = NorvaneService::GetEncodedUserKey();
  std::vector<std::pair<LoginType, std::string>> accountsToLink;  // the string is Owner::nextSequenceNumber
  for (const SignInService& account : SignInService::All()) {
    if (!account.IsLogin() || KeyValueStore::Get().GetText(account.playerKeyEntry) != NorvaneService::GetUserIndex())
      continue;
    Future<Owner> ownerResult;
    co_await RequestAccountOwner(account.loginType, ownerResult);
    const Owner owner = ownerResult.Get();
    if (owner.outcome == Outcome::NoResponse) {  // without a response, this account would stay linked to the old key
      callback(SaveConflictResult::NoResponse);
      co_return;
    }
    if (owner.player == NorvaneService::GetUserIndex())
      accountsToLink.emplace_back(account.loginType, owner.nextSequenceNumber);
  }
  Future<LoadedSave> loadResult;
  UserDataSaveCloud::Instance()->LoadDataNorvane(newPlayer, loadResult);
  LoadedSave otherSave = co_await loadResult;
  if (!otherSave.save) {
    callback(otherSave.outcome == Outcome::NoResponse ? SaveConflictResult::NoResponse : SaveConflictResult::Refused);
    co_return;
  }
  Future<SaveConflictResult> choiceResult;
  constexpr bool canClose = true;
  co_await ResolveSaveConflict("UIPopup_GameDataSelect", otherSave, canClose, choiceResult);
  const SaveConflictResult result = choiceResult.Get();
  const bool hasSwitched = result == SaveConflictResult::OtherSaveLoaded;
  if (!hasSwitched) postponedChoices_.insert(newPlayer);
  if (hasSwitched || result == SaveConflictResult::Done)
    SendRequest("recoverComplete", {{"userID", previousKey}, {"state", hasSwitched ? "1" : "0"}});
  if (hasSwitched)
    for (const auto& [type, nextSequenceNumber] : accountsToLink) co_await UpdateUserIndex(type, nextSequenceNumber);
  callback(result);
}

Routine PlatformLoginManager::StartOrJoinSaveConflictCheck(Callback onResult) {
  if (!saveConflictCheck_.IsRunning()) {
    saveConflictCheckResult_ = Future<SaveConflictResult>();
    saveConflictCheck_ = Start(RunSaveConflictCheck(saveConflictCheckResult_));
  }
  const Future<SaveConflictResult> checkResult = saveConflictCheckResult_;
  onResult(co_await checkResult);
}

Routine PlatformLoginManager::RunSaveConflictCheck(Callback callback) {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> deviceResponse;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  hasNoOtherDevice_ = activeDevice.isKnown && (activeDevice.isThisDevice || !activeDevice.exists);
  if (!activeDevice.isKnown || (activeDevice.isThisDevice && cloud.HasSeenLatestServerSave())) {
    callback(activeDevice.isKnown ? SaveConflictResult::Done : SaveConflictResult::NoResponse);
    co_return;
  }
  Future<LoadedSave> loadResult;
  cloud.LoadDataNorvane(player, loadResult);
  LoadedSave serverSave = co_await loadResult;
  if (player != NorvaneService::GetUserIndex()) {  // another save was loaded during the check
    callback(SaveConflictResult::NoResponse);
  } else if (cloud.CheckServerHasNoNewSave(serverSave, activeDevice.isThisDevice)) {
    Future<Outcome> activation;
    if (activeDevice.isThisDevice)
      activation(Outcome::Done);
    else
      co_await ActivateThisDevice(activation);
    // The activation fails if another device has just become active.
    callback(activation.Get() == Outcome::Done ? SaveConflictResult::Done : SaveConflictResult::NoResponse);
  } else if (!serverSave.save) {
    LogWarning("GameDataGetFail");
    // The toast says that the player can choose a save when he starts the game again.
    if (activeDevice.exists && !activeDevice.isThisDevice && !std::exchange(isErrorShown_, true))
      ShowTranslatedToast("Desc_DataSelectLater");
    callback(ToSaveConflictResult(serverSave.outcome));
  } else if (postponedChoices_.contains(serverSave.hash)) {
    callback(SaveConflictResult::Postponed);
  } else {
    Future<SaveConflictResult> choiceResult;
    constexpr bool canClose = false;
    co_await ResolveSaveConflict("UIPopup_DeviceChange", serverSave, canClose, choiceResult);
    if (choiceResult.Get() == SaveConflictResult::Postponed) postponedChoices_.insert(serverSave.hash);
    callback(choiceResult.Get());
  }
}

Routine PlatformLoginManager::ActivateThisDevice(std::function<void(Outcome)> onResponse) {
  const std::string encodedPlayerKey = NorvaneService::GetEncodedUserKey();
  Future<ServerResponse> deviceResponse, updateResponse;
  SendRequest("getGameEnv", {{"userID", encodedPlayerKey}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  if (!activeDevice.isKnown) {
    onResponse(Outcome::NoResponse);
    co_return;
  }
  SendRequest("updateGameEnv",
              {{"userID", encodedPlayerKey},
               {"platform", Device::GetPlatform()},
               {"version", appVersion},
               {"saveinfo", Device::GetKey()},
               {"Turn:", activeDevice.nextSequenceNumber}},
              updateResponse);
  response = co_await updateResponse;
  onResponse(response.GetOutcome());
}

// ---- choosing a save ----

// Opens `popup`, in which the player chooses between this device's save and `otherSave`. If `canClose` is true, he can
// close the popup without a choice.
Routine PlatformLoginManager::ResolveSaveConflict(std::string popup, LoadedSave otherSave, bool canClose,
                                                  Callback callback) {
  // Waits until the player has left a running battle or tutorial.
  co_await Until([] {
    const Session& session = Session::Current();
    // Also waits while rewards are being claimed, because they aren't in the save yet.
    const bool isClaiming = RankDataManager::IsInstance() && RankDataManager::Instance()->IsClaimingRiftReward();
    return !session.HasLoadedScene ||
           (session.IsInRestaurant() && session.CurrentTutorial == TutorialType::None && !isClaiming);
  });
  std::optional<UserDataServer> localSave;
  if (!UserDataManager::IsFirstUser()) localSave = UserDataServer::DescribeLocalSave();
  SaveConflictResult result = SaveConflictResult::Postponed;
  bool hasLoadingFailed = false;
  constexpr int otherSaveChosen = 1;  // see SaveChoice::onChosen
  while (true) {
    ClosePopup("UIPopup_NormalLoading");
    Future<int> choice;
    const SaveChoice saveChoice{localSave, *otherSave.save, canClose || hasLoadingFailed, choice};
    if (popup == "UIPopup_DeviceChange")
      OpenPopup<UIPopup_DeviceChange>(saveChoice);
    else
      OpenPopup<UIPopup_GameDataSelect>(saveChoice);
    const auto isClosed = [&choice, &popup] { return choice.HasValue() || !IsPopupOpen(popup); };
    co_await Until(isClosed);
    if (!choice.HasValue() || (hasLoadingFailed && choice.Get() != otherSaveChosen)) break;
    if (choice.Get() == otherSaveChosen) {
      SendLog("LoadSaveData Select Data Server");
      if (UserDataSaveCloud::ApplySave(otherSave)) {
        SendLog("LoadSaveData Select Data Server Complete");
        result = SaveConflictResult::OtherSaveLoaded;
        break;
      }
      SendLog("LoadSaveData Error the save can't be loaded");
      ShowTranslatedToast("Desc_Error");
      hasLoadingFailed = true;
      continue;
    }
    SendLog("LoadSaveData Select Data Local");
    if (canClose) {  // SwitchPlayer needs no upload if the player keeps his save
      result = SaveConflictResult::Done;
      break;
    }
    // Makes this device active first. Otherwise the other device could replace the uploaded save.
    OpenPopup("UIPopup_NormalLoading");
    Future<Outcome> activation, uploadOutcome;
    co_await ActivateThisDevice(activation);
    if (activation.Get() == Outcome::Done)
      UserDataSaveCloud::Instance()->ReplaceServerSave(uploadOutcome);
    else
      uploadOutcome(activation.Get());
    co_await uploadOutcome;
    ClosePopup("UIPopup_NormalLoading");
    if (uploadOutcome.Get() == Outcome::Done) {
      SendLog("LoadSaveData Select Data Local Complete");
      UserDataSaveCloud::RememberSeenSave(otherSave.hash, otherSave.save->saveCount);
      result = SaveConflictResult::Done;
    } else {
      SendLog("LoadSaveData Error the server hasn't accepted the save");
      ShowTranslatedToast("Desc_DataSelectLater");
    }
    break;
  }
  ClosePopup(popup);
  callback(result);
}

// ---- accounts ----

Routine PlatformLoginManager::RequestAccountOwner(LoginType type, std::function<void(Owner)> callback) {
  const SignInService& account = SignInService::Get(type);
  const std::optional<std::string> id = GetEncryptedId(account);
  if (!id) {
    callback({});
    co_return;
  }
  Future<ServerResponse> ownerResponse;
  SendRequest("connectPlatformUser",
              {{"platformUserID", *id},
               {"platformType", std::string(account.type)},
               {"userID", NorvaneService::GetEncodedUserKey()}},
              ownerResponse);
  ServerResponse response = co_await ownerResponse;
  const int state = response.ReadInt();
  const std::string accountType = response.ReadText();
  Owner owner{.player = response.ReadText()};
  owner.nextSequenceNumber = response.ReadBigInteger().ToString();
  owner.outcome = response.GetOutcome();
  const bool isThisPlayer = owner.player == NorvaneService::GetUserIndex();
  constexpr int hasJustBeenLinked = 1, wasAlreadyLinked = 2;
  const bool isStateValid = state == wasAlreadyLinked || (state == hasJustBeenLinked && isThisPlayer);
  if (!response.IsSuccess() || accountType != account.type || !isStateValid) {
    SendLog("LoadSaveData Account Error " + std::to_string(response.GetCode()));
    owner = {.outcome = owner.outcome == Outcome::NoResponse ? Outcome::NoResponse : Outcome::Refused};
  }
  callback(owner);
}

Routine PlatformLoginManager::LinkAccount(LoginType type, Callback callback, std::string previousOwner) {
  const SignInService& account = SignInService::Get(type);
  Future<Owner> ownerResult;
  co_await RequestAccountOwner(type, ownerResult);
  const auto [outcome, owner, nextSequenceNumber] = ownerResult.Get();
  if (outcome != Outcome::Done) {
    callback(ToSaveConflictResult(outcome));
    co_return;
  }
  if (owner == NorvaneService::GetUserIndex()) {
    if (!account.account.email.empty())
      SendRequest("updatePlatformUserInfo2",
                  {{"platformUserID", *GetEncryptedId(account)}, {"email", ToBase64(account.account.email)}});
    const bool isFirstLink = !GetAccountLink();
    SaveLinkedAccount(account);
    Future<SaveConflictResult> checkResult;
    if (isFirstLink)
      co_await StartOrJoinSaveConflictCheck(checkResult);
    else
      checkResult(SaveConflictResult::Done);
    // Uploads the save, so that the player's other devices can load it.
    if (isFirstLink && checkResult.Get() == SaveConflictResult::Done) {
      Future<Outcome> uploadOutcome;
      UserDataSaveCloud::Instance()->ReplaceServerSave(uploadOutcome);
      co_await uploadOutcome;
    }
    // The account is linked even if the save conflict check has failed.
    callback(checkResult.Get() == SaveConflictResult::OtherSaveLoaded ? SaveConflictResult::OtherSaveLoaded
                                                                      : SaveConflictResult::Done);
    co_return;
  }

  SendLog("LoadSaveData Account Already " + std::string(Name(type)));
  // First makes sure that this device has its player's latest save.
  Future<SaveConflictResult> checkResult;
  co_await StartOrJoinSaveConflictCheck(checkResult);
  if (checkResult.Get() != SaveConflictResult::Done) {
    callback(checkResult.Get());
    co_return;
  }
  Future<LoadedSave> loadResult;
  UserDataSaveCloud::Instance()->LoadDataNorvane(owner, loadResult);
  LoadedSave otherSave = co_await loadResult;
  if (otherSave.outcome != Outcome::Done) {
    callback(ToSaveConflictResult(otherSave.outcome));
    co_return;
  }
  if (!otherSave.save && type == LoginType::platform) {
    // The server has no save of the player to whom the account is linked, but the save file on this computer may be
    // his.
    LoadedSave fileSave = UserDataSaveCloud::Instance()->LoadData();
    if (fileSave.save && fileSave.save->userkey == owner) otherSave = std::move(fileSave);
  }
  Future<SaveConflictResult> choiceResult;
  if (otherSave.save && UserDataSaveCloud::HasThisDeviceSeenSave(otherSave)) {
    // The player has already rejected this save, so he isn't asked again.
    choiceResult(SaveConflictResult::Done);
  } else if (otherSave.save) {
    // In the log, "Data A" is the save from the local file, and "Data B" is the server's save.
    const bool isFromFile = otherSave.hash.empty();
    SendLog(isFromFile ? "LoadSaveData Select Data A only" : "LoadSaveData Select Data B only");
    constexpr bool canClose = false;
    co_await ResolveSaveConflict("UIPopup_GameDataSelect", otherSave, canClose, choiceResult);
  } else if (owner != previousOwner) {
    // The account belongs to another player, who has no save. LinkAccount takes the account from him if the server
    // still names him as the owner.
    co_await LinkAccount(type, callback, owner);
    co_return;
  } else {  // the server has confirmed the owner, and he has no save
    Future<Outcome> uploadOutcome;
    UserDataSaveCloud::Instance()->ReplaceServerSave(uploadOutcome);
    co_await uploadOutcome;
    choiceResult(ToSaveConflictResult(uploadOutcome.Get()));
  }
  const SaveConflictResult result = choiceResult.Get();
  if (result == SaveConflictResult::Done || result == SaveConflictResult::OtherSaveLoaded) SaveLinkedAccount(account);
  if (result == SaveConflictResult::Done) co_await UpdateUserIndex(type, nextSequenceNumber);
  callback(result);
}

// Asks the server to link the account to this device's player, instead of the player to whom it is linked now.
Routine PlatformLoginManager::UpdateUserIndex(LoginType type, std::string nextSequenceNumber) {
  const SignInService& account = SignInService::Get(type);
  const std::string player = NorvaneService::GetUserIndex();
  const std::optional<std::string> id = GetEncryptedId(account);
  int code = 0;
  if (id) {
    Future<ServerResponse> updateResponse;
    SendRequest("updatePlatformUserInfo",
                {{"platformUserID", *id},
                 {"platformType", std::string(account.type)},
                 {"userID", ToBase64(player)},
                 {"userIDNew", ToBase64(player)},
                 {"Turn:", nextSequenceNumber}},
                updateResponse);
    ServerResponse response = co_await updateResponse;
    code = response.IsValid() ? response.GetCode() : 0;
  }
  const bool isLinked = code == 1;
  if (isLinked) {
    KeyValueStore::Get().SetText(account.playerKeyEntry, player);
    KeyValueStore::Get().FlushInBackground();
  } else {
    SendLog("RequestUpdatePlatformUserID Platform Error " + std::to_string(code), NorvaneService::errorLog);
  }
}

// ---- deleting the player ----

void PlatformLoginManager::RemoveLocalAccount() {
  KeyValueStore::Get().Clear();
  NorvaneService::ClearUserIndex();
}

Routine PlatformLoginManager::Delete(std::function<void(Outcome)> callback) {
  UserDataManager::Instance()->SetEnableSave(false);  // the deleted save must not be written or uploaded again
  co_await UntilEnded(UserDataSaveCloud::Instance()->GetUpload());
  const auto logFailure = [](const char* step) { NorvaneBigQ::SendEventLog("DeleteAccount", step); };
  Outcome outcome = Outcome::Done;
  if (HasServer(Server::Game)) {
    Future<ServerResponse> deviceResponse, deleteResponse;
    SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, deviceResponse);
    ServerResponse response = co_await deviceResponse;
    const Device activeDevice(response);
    if (activeDevice.isKnown) {
      KeyValueStore::Get().SetText(deletionEntry, NorvaneService::GetUserIndex());
      KeyValueStore::Get().FlushInBackground();
      SendRequest("deletePlatformUserID",
                  {{"userID", NorvaneService::GetEncodedUserKey()}, {"Turn:", activeDevice.nextSequenceNumber}},
                  deleteResponse);
      co_await deleteResponse;
    }
    outcome = activeDevice.isKnown ? deleteResponse.Get().GetOutcome() : Outcome::NoResponse;
    if (outcome != Outcome::Done) logFailure("Fail_01");
  }
  if (outcome == Outcome::Done && !UserDataSaveCloud::ResetDataPlatform()) {
    outcome = Outcome::Refused;
    logFailure("Fail_02");
  }
  if (outcome == Outcome::Done) {
    RemoveLocalAccount();
  } else {
    KeyValueStore::Get().Remove(deletionEntry);
    KeyValueStore::Get().FlushInBackground();
    UserDataManager::Instance()->SetEnableSave(true);
  }
  callback(outcome);
}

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
// After SwitchPlayer, this entry contains the player's former user key until the server has linked his account to the
// new key.
constexpr const char* formerPlayerEntry = "AccountFormerPlayer";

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

ResultRoutine<Outcome> ReplaceServerSave() {
  Future<Outcome> uploadOutcome;
  UserDataSaveCloud::Instance()->ReplaceServerSave(uploadOutcome);
  co_return co_await uploadOutcome;
}

template <class T>
ResultRoutine<T> ReturnInNextFrame(T result) {
  co_await NextFrame();
  co_return result;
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
void PlatformLoginManager::RunServerCheckIfPossible(const FakeRequest<T>& fakeCheck, ResultRoutine<T> serverCheck,
                                                    std::function<void(T)> onResult) {
  if (fakeCheck) return fakeCheck.request(std::move(onResult));
  const bool canAskServer = Network::isConnected && AreAccountsAvailable();
  const T resultWithoutCheck = AreAccountsAvailable() ? T::NoResponse : T::Done;
  Start(canAskServer ? std::move(serverCheck) : ReturnInNextFrame(resultWithoutCheck), std::move(onResult));
}

void PlatformLoginManager::CheckPlatformLogin(Callback callback) {
  RunServerCheckIfPossible(checkLogin, CheckLogin(), std::move(callback));
}
void PlatformLoginManager::CheckDevice(Callback callback) {
  RunServerCheckIfPossible(checkDevice, StartOrJoinSaveConflictCheck(), std::move(callback));
}
void PlatformLoginManager::UpdateDevice(std::function<void(Outcome)> callback) {
  RunServerCheckIfPossible(updateDevice, ActivateThisDevice(), std::move(callback));
}

// ---- checks at the start ----

ResultRoutine<SaveConflictResult> PlatformLoginManager::CheckLogin() {
  NorvaneServiceInfo& serverInfo = *NorvaneServiceInfo::Instance();
  if (std::exchange(serverInfo.isPlayerDeleted, false)) {
    const bool isRequestedHere =
        unconfirmedDeletion_ == NorvaneService::GetUserIndex() && !Session::Current().HasLoadedScene;
    if (isRequestedHere && UserDataSaveCloud::ResetDataPlatform()) {
      UserDataManager::Instance()->SetEnableSave(false);
      RemoveLocalAccount();
      co_return SaveConflictResult::OtherSaveLoaded;
    }
    KeyValueStore::Get().SetInt(linkEntry, 0);
    NorvaneService::ClearUserIndex();
    SetLinkType(guest);
    ShowTranslatedToast("Desc_AccountGone");
    co_return SaveConflictResult::Done;
  }
  const std::string newPlayer = serverInfo.changeUserID;
  if (newPlayer == NorvaneService::GetUserIndex()) {
    serverInfo.changeUserID.clear();
  } else if (!newPlayer.empty()) {
    SaveConflictResult result = SaveConflictResult::Postponed;
    if (!postponedChoices_.contains(newPlayer)) result = co_await SwitchPlayer(newPlayer);
    if (result != SaveConflictResult::NoResponse && serverInfo.changeUserID == newPlayer)
      serverInfo.changeUserID.clear();
    co_return result;
  }
  SignInService* account = SignInService::Find(GetAccountLinkType());
  if (account && !account->IsLogin()) {
    Future<bool> signedIn;
    account->Login(true, signedIn);
    co_await signedIn;
  }
  if (!GetAccountLink() && !GetAccountLinkGuest()) co_return co_await PromptForLogin();
  // Links the account again, because another device may have linked it to another player.
  if (account && account->IsLogin()) co_return co_await LinkAccount(account->loginType);
  co_return SaveConflictResult::Done;
}

ResultRoutine<SaveConflictResult> PlatformLoginManager::PromptForLogin() {
  constexpr const char* popup = "UIPopup_GameLogin";
  if (!chosenLogin_) {
    Future<int> choice;
    OpenPopup<UIPopup_GameLogin>(LoginOccasion::firstStart, choice);
    const auto isClosed = [&choice] { return choice.HasValue() || !IsPopupOpen(popup); };
    co_await Until(isClosed);
    if (!choice.HasValue() || choice.Get() == guestLogin) {
      if (choice.HasValue()) SetLinkType(guest);
      co_return SaveConflictResult::Done;
    }
    chosenLogin_ = LoginType(choice.Get());
  }
  const SaveConflictResult result = co_await LinkAccount(*chosenLogin_);
  const bool hasFailed = result == SaveConflictResult::Refused || result == SaveConflictResult::NoResponse;
  // The toast says that the player can choose a save when he starts the game again.
  if (hasFailed && !std::exchange(isErrorShown_, true)) ShowTranslatedToast("Desc_DataSelectLater");
  if (result != SaveConflictResult::NoResponse) chosenLogin_.reset();
  co_return result;
}

// Called when the server wants this device to continue as `newPlayer`. Lets the player choose which save he keeps.
ResultRoutine<SaveConflictResult> PlatformLoginManager::SwitchPlayer(std::string newPlayer) {
  const std::string previousPlayer = NorvaneService::GetUserIndex(), previousKey = NorvaneService::GetEncodedUserKey();
  std::vector<std::pair<LoginType, std::string>> accountsToLink;  // the string is Owner::nextSequenceNumber
  for (const SignInService& account : SignInService::All()) {
    if (!account.IsLogin() || KeyValueStore::Get().GetText(account.playerKeyEntry) != NorvaneService::GetUserIndex())
      continue;
    const Owner owner = co_await RequestAccountOwner(account.loginType);
    // Without a response, this account would stay linked to the old key.
    if (owner.outcome == Outcome::NoResponse) co_return SaveConflictResult::NoResponse;
    if (owner.player == NorvaneService::GetUserIndex())
      accountsToLink.emplace_back(account.loginType, owner.nextSequenceNumber);
  }
  Future<LoadedSave> loadResult;
  UserDataSaveCloud::Instance()->LoadDataNorvane(newPlayer, loadResult);
  LoadedSave otherSave = co_await loadResult;
  if (!otherSave.save)
    co_return otherSave.outcome == Outcome::NoResponse ? SaveConflictResult::NoResponse : SaveConflictResult::Refused;
  constexpr bool canClose = true;
  const SaveConflictResult result = co_await ResolveSaveConflict("UIPopup_GameDataSelect", otherSave, canClose);
  const bool hasSwitched = result == SaveConflictResult::OtherSaveLoaded;
  if (!hasSwitched) postponedChoices_.insert(newPlayer);
  if (hasSwitched || result == SaveConflictResult::Done)
    SendRequest("recoverComplete", {{"userID", previousKey}, {"state", hasSwitched ? "1" : "0"}});
  if (hasSwitched && !accountsToLink.empty()) {
    // With this entry, LinkAccount can repeat a request that gets lost.
    KeyValueStore::Get().SetText(formerPlayerEntry, previousPlayer);
    KeyValueStore::Get().FlushInBackground();
    // Doesn't wait for the responses. While it waited, the game would continue with the old save.
    for (const auto& [type, nextSequenceNumber] : accountsToLink) Start(UpdateUserIndex(type, nextSequenceNumber));
  }
  co_return result;
}

ResultRoutine<SaveConflictResult> PlatformLoginManager::StartOrJoinSaveConflictCheck() {
  if (!saveConflictCheck_.IsRunning()) {
    saveConflictCheckResult_ = Future<SaveConflictResult>();
    saveConflictCheck_ = Start(RunSaveConflictCheck(), saveConflictCheckResult_);
  }
  const Future<SaveConflictResult> checkResult = saveConflictCheckResult_;
  co_return co_await checkResult;
}

ResultRoutine<SaveConflictResult> PlatformLoginManager::RunSaveConflictCheck() {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> deviceResponse;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  hasNoOtherDevice_ = activeDevice.isKnown && (activeDevice.isThisDevice || !activeDevice.exists);
  if (!activeDevice.isKnown) co_return SaveConflictResult::NoResponse;
  if (activeDevice.isThisDevice && cloud.HasSeenLatestServerSave()) co_return SaveConflictResult::Done;
  Future<LoadedSave> loadResult;
  cloud.LoadDataNorvane(player, loadResult);
  LoadedSave serverSave = co_await loadResult;
  const bool wasOtherSaveLoaded = player != NorvaneService::GetUserIndex();
  if (wasOtherSaveLoaded) co_return SaveConflictResult::NoResponse;
  if (cloud.CheckServerHasNoNewSave(serverSave, activeDevice.isThisDevice)) {
    // The activation fails if another device has just become active.
    const bool isActive = activeDevice.isThisDevice || co_await ActivateThisDevice() == Outcome::Done;
    co_return isActive ? SaveConflictResult::Done : SaveConflictResult::NoResponse;
  }
  if (!serverSave.save) {
    LogWarning("GameDataGetFail");
    // The toast says that the player can choose a save when he starts the game again.
    if (activeDevice.exists && !activeDevice.isThisDevice && !std::exchange(isErrorShown_, true))
      ShowTranslatedToast("Desc_DataSelectLater");
    co_return ToSaveConflictResult(serverSave.outcome);
  }
  if (postponedChoices_.contains(serverSave.hash)) co_return SaveConflictResult::Postponed;
  constexpr bool canClose = false;
  const SaveConflictResult result = co_await ResolveSaveConflict("UIPopup_DeviceChange", serverSave, canClose);
  if (result == SaveConflictResult::Postponed) postponedChoices_.insert(serverSave.hash);
  co_return result;
}

ResultRoutine<Outcome> PlatformLoginManager::ActivateThisDevice() {
  const std::string encodedPlayerKey = NorvaneService::GetEncodedUserKey();
  Future<ServerResponse> deviceResponse, updateResponse;
  SendRequest("getGameEnv", {{"userID", encodedPlayerKey}}, deviceResponse);
  ServerResponse response = co_await deviceResponse;
  const Device activeDevice(response);
  if (!activeDevice.isKnown) co_return Outcome::NoResponse;
  SendRequest("updateGameEnv",
              {{"userID", encodedPlayerKey},
               {"platform", Device::GetPlatform()},
               {"version", appVersion},
               {"saveinfo", Device::GetKey()},
               {"Turn:", activeDevice.nextSequenceNumber}},
              updateResponse);
  response = co_await updateResponse;
  co_return response.GetOutcome();
}

// ---- choosing a save ----

// Opens `popup`, in which the player chooses between this device's save and `otherSave`. If `canClose` is true, he can
// close the popup without a choice.
ResultRoutine<SaveConflictResult> PlatformLoginManager::ResolveSaveConflict(std::string popup, LoadedSave otherSave,
                                                                            bool canClose) {
  const std::string player = NorvaneService::GetUserIndex();
  // Waits until the player has left a running battle or tutorial.
  co_await Until([] {
    // While the game reloads, the popup would show an empty save of this device. While the player deletes his data, he
    // could load a save that is then deleted, too.
    if (!UserDataManager::IsSaveLoaded()) return false;
    const Session& session = Session::Current();
    // Also waits while rewards are being claimed, because they aren't in the save yet.
    const bool isClaiming = RankDataManager::IsInstance() && RankDataManager::Instance()->IsClaimingRiftReward();
    return !session.HasLoadedScene ||
           (session.IsInRestaurant() && session.CurrentTutorial == TutorialType::None && !isClaiming);
  });
  const bool isOtherPlayer = player != NorvaneService::GetUserIndex();
  if (isOtherPlayer) co_return SaveConflictResult::NoResponse;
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
    const bool isActive = co_await ActivateThisDevice() == Outcome::Done;
    const bool isUploaded = isActive && co_await ReplaceServerSave() == Outcome::Done;
    ClosePopup("UIPopup_NormalLoading");
    if (isUploaded) {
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
  co_return result;
}

// ---- accounts ----

ResultRoutine<PlatformLoginManager::Owner> PlatformLoginManager::RequestAccountOwner(LoginType type) {
  const SignInService& account = SignInService::Get(type);
  const std::optional<std::string> id = GetEncryptedId(account);
  if (!id) co_return {};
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
  co_return owner;
}

ResultRoutine<SaveConflictResult> PlatformLoginManager::LinkAccount(LoginType type, std::string previousOwner) {
  const SignInService& account = SignInService::Get(type);
  const auto [outcome, owner, nextSequenceNumber] = co_await RequestAccountOwner(type);
  if (outcome != Outcome::Done) co_return ToSaveConflictResult(outcome);
  if (owner == NorvaneService::GetUserIndex()) {
    KeyValueStore::Get().Remove(formerPlayerEntry);
    if (!account.account.email.empty())
      SendRequest("updatePlatformUserInfo2",
                  {{"platformUserID", *GetEncryptedId(account)}, {"email", ToBase64(account.account.email)}});
    const bool isFirstLink = !GetAccountLink();
    SaveLinkedAccount(account);
    if (!isFirstLink) co_return SaveConflictResult::Done;
    const SaveConflictResult checkResult = co_await StartOrJoinSaveConflictCheck();
    if (checkResult == SaveConflictResult::OtherSaveLoaded) co_return checkResult;
    // Uploads the save, so that the player's other devices can load it.
    if (checkResult == SaveConflictResult::Done) co_await ReplaceServerSave();
    co_return SaveConflictResult::Done;  // the account is linked even if the check has failed
  }

  SendLog("LoadSaveData Account Already " + std::string(Name(type)));
  // First makes sure that this device has its player's latest save.
  const SaveConflictResult checkResult = co_await StartOrJoinSaveConflictCheck();
  if (checkResult != SaveConflictResult::Done) co_return checkResult;
  const bool isFormerPlayer = owner == KeyValueStore::Get().GetText(formerPlayerEntry);
  if (isFormerPlayer) {  // the player has already chosen between the two saves in SwitchPlayer
    SaveLinkedAccount(account);
    co_await UpdateUserIndex(type, nextSequenceNumber);
    co_return SaveConflictResult::Done;
  }
  Future<LoadedSave> loadResult;
  UserDataSaveCloud::Instance()->LoadDataNorvane(owner, loadResult);
  LoadedSave otherSave = co_await loadResult;
  if (otherSave.outcome != Outcome::Done) co_return ToSaveConflictResult(otherSave.outcome);
  if (!otherSave.save && type == LoginType::platform) {
    // The server has no save of the player to whom the account is linked, but the save file on this computer may be
    // his.
    LoadedSave fileSave = UserDataSaveCloud::Instance()->LoadData();
    if (fileSave.save && fileSave.save->userkey == owner) otherSave = std::move(fileSave);
  }
  // If the player has already rejected the other save, he isn't asked again.
  SaveConflictResult result = SaveConflictResult::Done;
  if (otherSave.save && !UserDataSaveCloud::HasThisDeviceSeenSave(otherSave)) {
    // In the log, "Data A" is the save from the local file, and "Data B" is the server's save.
    const bool isFromFile = otherSave.hash.empty();
    SendLog(isFromFile ? "LoadSaveData Select Data A only" : "LoadSaveData Select Data B only");
    constexpr bool canClose = false;
    result = co_await ResolveSaveConflict("UIPopup_GameDataSelect", otherSave, canClose);
  } else if (!otherSave.save) {
    // The account belongs to another player, who has no save. LinkAccount takes the account from him if the server
    // still names him as the owner.
    if (owner != previousOwner) co_return co_await LinkAccount(type, owner);
    result = ToSaveConflictResult(co_await ReplaceServerSave());
  }
  if (result == SaveConflictResult::Done || result == SaveConflictResult::OtherSaveLoaded) SaveLinkedAccount(account);
  if (result == SaveConflictResult::Done) co_await UpdateUserIndex(type, nextSequenceNumber);
  co_return result;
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
    KeyValueStore::Get().Remove(formerPlayerEntry);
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

ResultRoutine<Outcome> PlatformLoginManager::Delete() {
  const Handle<UserDataManager> userDataManager = *UserDataManager::Instance();
  userDataManager->SetEnableSave(false);  // the deleted save must not be written or uploaded again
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
    const bool hasReloadedDeletedData = !userDataManager && UserDataManager::IsInstance();
    if (hasReloadedDeletedData) {
      UserDataManager::Instance()->SetEnableSave(false);
      SceneChanger::Get().ReloadGame();
    }
  } else {
    KeyValueStore::Get().Remove(deletionEntry);
    KeyValueStore::Get().FlushInBackground();
    // If the game has reloaded during the requests, this UserDataManager is gone, and the new one already saves.
    if (userDataManager) userDataManager->SetEnableSave(true);
  }
  co_return outcome;
}

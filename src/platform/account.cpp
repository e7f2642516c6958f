/*
 * Settles which player and which save this device goes on with, and leads the player's accounts to
 * him. The public checks go through Run(), which starts a routine or answers by itself if no
 * server can be asked. CheckLogin() handles a deletion first, then an order to become another
 * player, then the login. Link() and SwitchPlayer() ask who owns an account, load the other save
 * and leave the choice to ResolveSaveConflict(). In the results Done keeps this device's save and
 * OtherSave has replaced it, while Later and NoResponse leave the question open. The game runs on
 * during each co_await, so what may change meanwhile is copied before or checked again afterwards.
 */
#include "platform/account.h"

#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/cipher.h"
#include "engine/files/store.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/travel.h"
#include "net/network.h"
#include "net/norvane_big_q.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "net/servers.h"
#include "tables/language.h"

COMPONENT(PlatformLoginManager)

namespace {
// linkEntry is 1 while an account is linked, linkTypeEntry holds its type or the guest's, and
// deletionEntry names the player whose deletion is under way.
constexpr const char *linkEntry = "AccountLink", *linkTypeEntry = "AccountLinkType", *deletionEntry = "AccountDeletion";

void ShowTranslatedToast(const char* text) { ShowToast(Translate(text)); }
void Log(const std::string& text, int type = 0) { NorvaneService::Instance()->SendLog(text, type); }

SaveConflictResult Of(Outcome outcome) {
  switch (outcome) {
    case Outcome::Done: return SaveConflictResult::Done;
    case Outcome::Refused: return SaveConflictResult::Refused;
    case Outcome::NoResponse: break;
  }
  return SaveConflictResult::NoResponse;
}

const std::string none;  // no owner of the account was named before

// The person's ID is hashed before it is encrypted, so the server doesn't get the ID itself.
// Without a login there is nothing to send.
std::optional<std::string> Sent(const SignIn& account) {
  return account.IsLogin() ? NorvaneService::GetEncryptedAccountId(Sha256(account.person.id)) : std::nullopt;
}

void SetLinkType(std::string_view type) {
  Store::Get().SetText(linkTypeEntry, std::string(type));
  Store::Get().Flush();
}

// SetLinkType() comes last, because its Flush() also covers the two entries set before it.
void Remember(const SignIn& account) {
  Store::Get().SetInt(linkEntry, 1);
  Store::Get().SetText(account.entry, NorvaneService::GetUserIndex());
  SetLinkType(account.type);
}
}  // namespace

bool PlatformLoginManager::HasAccounts() {
  using namespace GameSettings;
  return HasServer(Server::Game) && HasServer(Server::Save) && HasKey(encryptKey) && HasKey(saveServerKey);
}

bool PlatformLoginManager::GetAccountLink() { return Store::Get().GetInt(linkEntry) == 1; }
std::string PlatformLoginManager::GetAccountLinkType() { return Store::Get().GetText(linkTypeEntry); }

SignIn* PlatformLoginManager::LinkedAccount() {
  SignIn* account = GetAccountLink() ? SignIn::Of(GetAccountLinkType()) : nullptr;
  return account && account->IsLogin() ? account : nullptr;
}

// A deletion that was heard after the game was closed is completed at the next start, and no later: who has played on
// since doesn't expect it any more.
void PlatformLoginManager::Initialize() {
  deleted_ = Store::Get().GetText(deletionEntry);
  Store::Get().Remove(deletionEntry);
}

// T is an enum with Done and NoResponse. An override takes the place of the whole question.
// Without accounts there is nothing to settle, so the answer is Done; with accounts but no
// connection it is NoResponse. Both come a frame later, so the caller has returned by then.
template <class T>
void PlatformLoginManager::Run(const RequestOverride<T>& other,
                               Routine (PlatformLoginManager::*question)(std::function<void(T)>),
                               const std::function<void(T)>& callback) {
  if (other) return other.request(callback);
  if (Network::isConnected && HasAccounts())
    Start((this->*question)(callback));
  else
    Start([](std::function<void(T)> callback, T answer) -> Routine {
      // The callback and the answer are parameters, because they are copied into the routine.
      // Captures would be gone with the lambda after the first co_await.
      co_await NextFrame();
      callback(answer);
    }(callback, HasAccounts() ? T::NoResponse : T::Done));
}

void PlatformLoginManager::CheckPlatformLogin(Callback callback) {
  Run(checkLogin, &PlatformLoginManager::CheckLogin, callback);
}
void PlatformLoginManager::CheckDevice(Callback callback) {
  Run(checkDevice, &PlatformLoginManager::CompareDevice, callback);
}
void PlatformLoginManager::UpdateDevice(std::function<void(Outcome)> callback) {
  Run(updateDevice, &PlatformLoginManager::NameDevice, callback);
}

// ---- at the start ----

Routine PlatformLoginManager::CheckLogin(Callback result) {
  NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  // exchange() uses the news up, so a deletion is handled once. If the player asked for it
  // himself, which Initialize() has found in the store, his data here go as well. If not, or if
  // they can't be reset, he loses the link and the user index and goes on as a guest.
  if (std::exchange(news.isDeleted, false)) {
    const bool isByHim = deleted_ == NorvaneService::GetUserIndex() && !Session::Current().IsInitialize;
    if (isByHim && UserDataSaveCloud::ResetDataPlatform()) {
      UserDataManager::Instance()->SetEnableSave(false);
      RemoveLocalAccount();
      result(SaveConflictResult::OtherSave);
      co_return;
    }
    Store::Get().SetInt(linkEntry, 0);
    NorvaneService::ClearUserIndex();
    SetLinkType(guest);
    ShowTranslatedToast("Desc_AccountGone");
    result(SaveConflictResult::Done);
    co_return;
  }
  // This is a copy, because the news may change while SwitchPlayer() waits. The order is cleared
  // below only if it is still the same one. After NoResponse it stays, and the next check follows
  // it again.
  const std::string order = news.changeUserID;
  if (order == NorvaneService::GetUserIndex()) {
    news.changeUserID.clear();
  } else if (!order.empty()) {
    Future<SaveConflictResult> followed;
    if (postponed_.contains(order))
      followed(SaveConflictResult::Later);
    else
      co_await SwitchPlayer(order, followed);
    if (followed.Get() != SaveConflictResult::NoResponse && news.changeUserID == order) news.changeUserID.clear();
    result(followed.Get());
    co_return;
  }
  SignIn* account = SignIn::Of(GetAccountLinkType());
  if (account && !account->IsLogin()) {
    Future<bool> signedIn;
    account->Login(true, signedIn);
    co_await signedIn;
  }
  if (!GetAccountLink() && !GetAccountLinkGuest())
    co_await AskForLogin(result);
  else if (account && account->IsLogin())
    co_await Link(account->loginType, result, none);  // another device may have led it elsewhere
  else
    result(SaveConflictResult::Done);
}

Routine PlatformLoginManager::AskForLogin(Callback result) {
  constexpr int asGuest = 4;
  constexpr const char* popup = "UIPopup_GameLogin";
  // chosen_ is kept if Link() got no response, so the next call tries the same login without
  // opening the popup. The choice of a guest is stored. A popup closed without a choice stores
  // nothing, so the question comes back with the next check.
  if (!chosen_) {
    Future<int> choice;
    OpenPopup(popup, 0, std::function<void(int)>(choice));
    const auto isOver = [&choice] { return choice.HasValue() || !IsPopupOpen(popup); };
    co_await Until(isOver);
    if (!choice.HasValue() || choice.Get() == asGuest) {
      if (choice.HasValue()) SetLinkType(guest);
      result(SaveConflictResult::Done);
      co_return;
    }
    chosen_ = LoginType(choice.Get());
  }
  Future<SaveConflictResult> linked;
  co_await Link(*chosen_, linked, none);
  const SaveConflictResult how = linked.Get();
  const bool isOpen = how == SaveConflictResult::Refused || how == SaveConflictResult::NoResponse;
  if (isOpen && !std::exchange(isTold_, true)) ShowTranslatedToast("Desc_DataSelectLater");  // he may miss his diner
  if (how != SaveConflictResult::NoResponse) chosen_.reset();
  result(how);
}

// A server that has sent the player to another key: he may follow, and so do the accounts that lead to him. Another
// diner's account stays where it is.
Routine PlatformLoginManager::SwitchPlayer(std::string player, Callback result) {
  // Taken before the switch, because "recoverComplete" has to name the player who got the order,
  // and the user index may be another one by then.
  const std::string before = NorvaneService::GetEncodedUserKey();
  std::vector<std::pair<LoginType, std::string>> accounts;  // with their turns
  for (const SignIn& account : SignIn::All()) {
    // The local entry selects the accounts, and the server has to confirm each. All answers must
    // be there before the save is touched: one NoResponse ends the switch, since that account
    // might not follow.
    if (!account.IsLogin() || Store::Get().GetText(account.entry) != NorvaneService::GetUserIndex()) continue;
    Future<Owner> asked;
    co_await RequestAccountOwner(account.loginType, asked);
    const Owner owner = asked.Get();
    if (owner.how == Outcome::NoResponse) {  // it might stay behind
      result(SaveConflictResult::NoResponse);
      co_return;
    }
    if (owner.player == NorvaneService::GetUserIndex()) accounts.emplace_back(account.loginType, owner.sequenceNumber);
  }
  Future<SaveFound> loaded;
  UserDataSaveCloud::Instance()->LoadDataNorvane(player, loaded);
  SaveFound other = co_await loaded;
  if (!other.save) {
    result(other.how == Outcome::NoResponse ? SaveConflictResult::NoResponse : SaveConflictResult::Refused);
    co_return;
  }
  Future<SaveConflictResult> settled;
  co_await ResolveSaveConflict("UIPopup_GameDataSelect", other, true, settled);
  const SaveConflictResult how = settled.Get();
  // For this player CheckLogin() now answers Later without asking again.
  if (how != SaveConflictResult::OtherSave) postponed_.insert(player);
  if (how == SaveConflictResult::Done || how == SaveConflictResult::OtherSave)
    SendRequest("recoverComplete", {{"userID", before}, {"state", how == SaveConflictResult::OtherSave ? "1" : "0"}});
  // UpdateUserIndex() leads an account to the user index of the moment, so it must not run before
  // the other save was taken.
  if (how == SaveConflictResult::OtherSave)
    for (const auto& [type, turn] : accounts) co_await UpdateUserIndex(type, turn);
  result(how);
}

// Calls that overlap share one question: while comparing_ runs, a second caller waits for the same
// Future and gets the same result. The local copy keeps a caller with its own comparison, because
// compared_ is replaced when the next one starts.
Routine PlatformLoginManager::CompareDevice(Callback result) {
  if (!comparing_.IsRunning()) {
    compared_ = Future<SaveConflictResult>();
    comparing_ = Start(AskDevice(compared_));
  }
  const Future<SaveConflictResult> compared = compared_;
  result(co_await compared);
}

Routine PlatformLoginManager::AskDevice(Callback result) {
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  const std::string player = NorvaneService::GetUserIndex();
  Future<ServerResponse> named;
  SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, named);
  ServerResponse reply = co_await named;
  const Device device(reply);
  // True if the server names this device or none. If it names another one, isAny is true and
  // isThis false, so the result is false, as it is without a response.
  isPlayedHere_ = device.hasResponse && (device.isThis || !device.isAny);
  if (!device.hasResponse || (device.isThis && cloud.IsCompared())) {
    result(device.hasResponse ? SaveConflictResult::Done : SaveConflictResult::NoResponse);
    co_return;
  }
  Future<SaveFound> loaded;
  cloud.LoadDataNorvane(player, loaded);
  SaveFound other = co_await loaded;
  if (player != NorvaneService::GetUserIndex()) {  // another one has come, who wasn't asked about
    result(SaveConflictResult::NoResponse);
  } else if (cloud.HasAll(other, device.isThis)) {
    // There is nothing to choose here. Only a device that isn't named yet has to be named, and the
    // check is Done only if that worked.
    Future<Outcome> updated;
    if (device.isThis)
      updated(Outcome::Done);
    else
      co_await NameDevice(updated);
    // A refusal means that another device was named meanwhile.
    result(updated.Get() == Outcome::Done ? SaveConflictResult::Done : SaveConflictResult::NoResponse);
  } else if (!other.save) {
    LogWarning("GameDataGetFail");
    // He may miss what he played elsewhere.
    if (device.isAny && !device.isThis && !std::exchange(isTold_, true)) ShowTranslatedToast("Desc_DataSelectLater");
    result(Of(other.how));
  } else if (postponed_.contains(other.hash)) {
    result(SaveConflictResult::Later);
  } else {
    Future<SaveConflictResult> settled;
    co_await ResolveSaveConflict("UIPopup_DeviceChange", other, false, settled);
    if (settled.Get() == SaveConflictResult::Later) postponed_.insert(other.hash);
    result(settled.Get());
  }
}

// Works in two steps: the first response brings the sequence number, and the change is sent with
// it. Without that response nothing is changed, and the result is NoResponse. Since the routine
// waits twice, `player` is read once and used for both requests.
Routine PlatformLoginManager::NameDevice(std::function<void(Outcome)> result) {
  const std::string player = NorvaneService::GetEncodedUserKey();
  Future<ServerResponse> named, answer;
  SendRequest("getGameEnv", {{"userID", player}}, named);
  ServerResponse told = co_await named;
  const Device before(told);
  if (!before.hasResponse) {
    result(Outcome::NoResponse);
    co_return;
  }
  SendRequest("updateGameEnv",
              {{"userID", player},
               {"platform", Device::Platform()},
               {"version", appVersion},
               {"saveinfo", Device::Key()},
               {"Turn:", before.sequenceNumber}},
              answer);
  ServerResponse reply = co_await answer;
  result(reply.How());
}

// ---- two saves ----

// Asks until the choice could be carried out; if it is this device's save, until the server has it. Where the other one
// could not be taken, the player may leave the question for later, and doesn't give it up.
Routine PlatformLoginManager::ResolveSaveConflict(std::string popup, SaveFound other, bool mayClose, Callback result) {
  co_await Until([] {  // the answer may have taken its time, and he may fight or learn something by now
    const Session& session = Session::Current();
    // A rift's result that is being claimed would be granted to a save that he has given up.
    const bool isClaiming = RankDataManager::IsInstance() && RankDataManager::Instance()->IsClaiming();
    return !session.IsInitialize ||
           (session.IsInDiner() && session.CurrentTutorial == TutorialType::None && !isClaiming);
  });
  std::optional<UserDataServer> mine;
  if (!UserDataManager::IsFirstUser()) mine = UserDataServer::OfThisDevice();
  // Later is the result of each way out that sets no other: a popup closed without a choice, a
  // save that couldn't be taken up, or a server that hasn't accepted this device's save.
  SaveConflictResult how = SaveConflictResult::Later;
  bool hasFailed = false;
  while (true) {
    ClosePopup("UIPopup_NormalLoading");
    Future<int> choice;
    OpenPopup(popup, SaveChoice{mine, *other.save, mayClose || hasFailed, choice});
    const auto isOver = [&choice, &popup] { return choice.HasValue() || !IsPopupOpen(popup); };
    co_await Until(isOver);
    // Choice 1 takes the other save, and any other number keeps this one. If ApplySave() fails,
    // the popup opens again and may be closed. Example: 1 fails and sets hasFailed; a 2 after that
    // ends the loop with Later, and nothing is sent.
    if (!choice.HasValue() || (hasFailed && choice.Get() != 1)) break;
    if (choice.Get() == 1) {
      Log("LoadSaveData Select Data Server");
      if (UserDataSaveCloud::ApplySave(other)) {
        Log("LoadSaveData Select Data Server Complete");
        how = SaveConflictResult::OtherSave;
        break;
      }
      Log("LoadSaveData Error the save can't be taken up");
      ShowTranslatedToast("Desc_Error");
      hasFailed = true;
      continue;
    }
    Log("LoadSaveData Select Data Local");
    if (mayClose) {  // by an order: nothing of this player's is at stake
      how = SaveConflictResult::Done;
      break;
    }
    // The device is named before its save is sent, so that the other one can't replace that unasked.
    OpenPopup("UIPopup_NormalLoading");
    Future<Outcome> named, sent;
    co_await NameDevice(named);
    if (named.Get() == Outcome::Done)
      UserDataSaveCloud::Instance()->Replace(sent);
    else
      sent(named.Get());
    co_await sent;
    ClosePopup("UIPopup_NormalLoading");
    if (sent.Get() == Outcome::Done) {
      Log("LoadSaveData Select Data Local Complete");
      // Link() finds this through IsRememberedSave() and doesn't open the popup for the same save
      // again.
      UserDataSaveCloud::RememberSave(other.hash, other.save->saveCount);
      how = SaveConflictResult::Done;
    } else {
      Log("LoadSaveData Error the server hasn't taken the save");
      ShowTranslatedToast("Desc_DataSelectLater");
    }
    break;
  }
  ClosePopup(popup);
  result(how);
}

// ---- accounts ----

Routine PlatformLoginManager::RequestAccountOwner(LoginType type, std::function<void(Owner)> result) {
  const SignIn& account = SignIn::Of(type);
  const std::optional<std::string> id = Sent(account);
  if (!id) {
    result({});
    co_return;
  }
  Future<ServerResponse> connected;
  SendRequest("connectPlatformUser",
              {{"platformUserID", *id},
               {"platformType", std::string(account.type)},
               {"userID", NorvaneService::GetEncodedUserKey()}},
              connected);
  ServerResponse reply = co_await connected;
  // The fields must be read in this order. If the code 1 is followed by 2, the requested type, U7
  // and 12, the owner is U7 with the sequence number 12. How() comes after the last field, because
  // a field that can't be read changes it to NoResponse.
  const int state = reply.Int();
  const std::string ofType = reply.Text();
  Owner owner{.player = reply.Text()};
  owner.sequenceNumber = reply.Big().ToString();
  owner.how = reply.How();
  const bool isOurs = owner.player == NorvaneService::GetUserIndex();
  // 1: it has just become his; 2: it is somebody's, who may be he.
  if (!reply.IsGood() || ofType != account.type || !(state == 2 || (state == 1 && isOurs))) {
    // A reply that doesn't fit the question is dropped with its player and number, so that no
    // caller acts on a part of it. For example, state 1 with another player's index becomes
    // Refused. A missing response stays NoResponse.
    Log("LoadSaveData Account Error " + std::to_string(reply.Code()));
    owner = {.how = owner.how == Outcome::NoResponse ? Outcome::NoResponse : Outcome::Refused};
  }
  result(owner);
}

// If the account already leads to this player, it is only remembered, and a new link also compares
// and sends the save. If it leads to somebody else who has a save, the player chooses between the
// two. If that owner has none, this device's save is sent and the account is led here. In the last
// two cases nothing is remembered before the result is known.
Routine PlatformLoginManager::Link(LoginType type, Callback result, std::string ownerBefore) {
  const SignIn& account = SignIn::Of(type);
  Future<Owner> asked;
  co_await RequestAccountOwner(type, asked);
  const auto [how, owner, turn] = asked.Get();
  if (how != Outcome::Done) {
    result(Of(how));
    co_return;
  }
  if (owner == NorvaneService::GetUserIndex()) {
    if (!account.person.email.empty())
      SendRequest("updatePlatformUserInfo2",
                  {{"platformUserID", *Sent(account)}, {"email", ToBase64(account.person.email)}});
    // Must be read before Remember(), which sets the link and would make this false.
    const bool isNew = !GetAccountLink();
    Remember(account);
    Future<SaveConflictResult> compared;
    if (isNew)
      co_await CompareDevice(compared);
    else
      compared(SaveConflictResult::Done);
    if (isNew && compared.Get() == SaveConflictResult::Done) {  // his other devices find a save from now on
      Future<Outcome> sent;
      UserDataSaveCloud::Instance()->Replace(sent);
      co_await sent;
    }
    // The account is his in any case. What else the device has to ask comes up by itself.
    result(compared.Get() == SaveConflictResult::OtherSave ? SaveConflictResult::OtherSave : SaveConflictResult::Done);
    co_return;
  }

  Log("LoadSaveData Account Already " + std::string(Name(type)));
  Future<SaveConflictResult> compared;  // what is here may replace what the server has for this player
  co_await CompareDevice(compared);
  if (compared.Get() != SaveConflictResult::Done) {
    result(compared.Get());
    co_return;
  }
  Future<SaveFound> loaded;
  UserDataSaveCloud::Instance()->LoadDataNorvane(owner, loaded);
  SaveFound other = co_await loaded;
  if (other.how != Outcome::Done) {
    result(Of(other.how));
    co_return;
  }
  if (!other.save && type == LoginType::platform) {  // this computer may have a copy of that diner
    SaveFound kept = UserDataSaveCloud::Instance()->LoadData();
    // The copy counts only if it belongs to the owner whom the server has named; it could be
    // another player's.
    if (kept.save && kept.save->userkey == owner) other = std::move(kept);
  }
  Future<SaveConflictResult> settled;
  if (other.save && UserDataSaveCloud::IsRememberedSave(other)) {
    settled(SaveConflictResult::Done);  // he has said so before, but the account could not be led here
  } else if (other.save) {
    // A comes from this computer's file, B from the server.
    Log(other.hash.empty() ? "LoadSaveData Select Data A only" : "LoadSaveData Select Data B only");
    co_await ResolveSaveConflict("UIPopup_GameDataSelect", other, false, settled);
  } else if (owner != ownerBefore) {  // before he is passed over, let the server name him again
    // ownerBefore ends the repetition. If the first pass names U7, who has no save, Link() runs
    // again with U7. If the server names U7 once more, the branch below follows; a different owner
    // without a save causes another pass.
    co_await Link(type, result, owner);
    co_return;
  } else {  // he has sent none; if he still has one, his device will ask him
    Future<Outcome> sent;
    UserDataSaveCloud::Instance()->Replace(sent);
    co_await sent;
    settled(Of(sent.Get()));
  }
  const SaveConflictResult whose = settled.Get();
  if (whose == SaveConflictResult::Done || whose == SaveConflictResult::OtherSave) Remember(account);
  // Done keeps this player, so the account has to be led to him. After OtherSave it already leads
  // to the owner of the save that was taken.
  if (whose == SaveConflictResult::Done) co_await UpdateUserIndex(type, turn);
  result(whose);
}

// Leads an account to the player here. If it fails, the next start finds the account elsewhere, and does it again.
Routine PlatformLoginManager::UpdateUserIndex(LoginType type, std::string turn) {
  const SignIn& account = SignIn::Of(type);
  const std::string player = NorvaneService::GetUserIndex();
  const std::optional<std::string> id = Sent(account);
  int code = 0;
  if (id) {
    Future<ServerResponse> answer;
    SendRequest("updatePlatformUserInfo",
                {{"platformUserID", *id},
                 {"platformType", std::string(account.type)},
                 {"userID", ToBase64(player)},
                 {"userIDNew", ToBase64(player)},
                 {"Turn:", turn}},
                answer);
    ServerResponse reply = co_await answer;
    // 0 stands for a reply that isn't whole, and also for a missing login, where no request is
    // sent.
    code = reply.IsWhole() ? reply.Code() : 0;
  }
  if (code == 1) {
    Store::Get().SetText(account.entry, player);
    Store::Get().Flush();
  } else {
    Log("RequestUpdatePlatformUserID Platform Error " + std::to_string(code), 1);
  }
}

// ---- anew ----

void PlatformLoginManager::RemoveLocalAccount() {
  // This drops the link, its type and the note of a deletion along with all other entries. Both
  // callers come here only after ResetDataPlatform() has succeeded.
  Store::Get().Clear();
  NorvaneService::ClearUserIndex();
}

Routine PlatformLoginManager::Delete(std::function<void(Outcome)> result) {
  UserDataManager::Instance()->SetEnableSave(false);  // nothing of it is written or sent again
  // A save that is already on its way has to finish first, or it could reach the server after the
  // deletion.
  co_await EndOf(UserDataSaveCloud::Instance()->Sending());
  const auto report = [](const char* failure) { NorvaneBigQ::SendEventLog("DeleteAccount", failure); };
  Outcome how = Outcome::Done;
  if (HasServer(Server::Game)) {
    Future<ServerResponse> named, answer;
    SendRequest("getGameEnv", {{"userID", NorvaneService::GetEncodedUserKey()}}, named);
    ServerResponse told = co_await named;
    const Device device(told);
    if (device.hasResponse) {
      // Written before the request goes out: if the game closes before the answer arrives,
      // Initialize() finds the entry at the next start, and CheckLogin() knows that the player
      // wanted the deletion himself.
      Store::Get().SetText(deletionEntry, NorvaneService::GetUserIndex());
      Store::Get().Flush();
      SendRequest("deletePlatformUserID",
                  {{"userID", NorvaneService::GetEncodedUserKey()}, {"Turn:", device.sequenceNumber}}, answer);
      co_await answer;
    }
    // `answer` is filled only if the request was sent, so it must not be read without a response
    // from the device request.
    how = device.hasResponse ? answer.Get().How() : Outcome::NoResponse;
    if (how != Outcome::Done) report("Fail_01");
  }
  // The data on this device go only after the server has agreed, or if the game has no server.
  // "Fail_01" reports the server's part, "Fail_02" this one.
  if (how == Outcome::Done && !UserDataSaveCloud::ResetDataPlatform()) {
    how = Outcome::Refused;
    report("Fail_02");
  }
  if (how == Outcome::Done) {
    RemoveLocalAccount();
  } else {
    Store::Get().Remove(deletionEntry);
    Store::Get().Flush();
    // Saving was switched off at the start, so a deletion that has failed must switch it on again,
    // or the player's progress would no longer be kept.
    UserDataManager::Instance()->SetEnableSave(true);
  }
  result(how);
}

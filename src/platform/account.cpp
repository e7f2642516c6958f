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
#include "net/servers.h"
#include "tables/language.h"

COMPONENT(PlatformLoginManager)

namespace {
constexpr const char *linkEntry = "AccountLink", *linkTypeEntry = "AccountLinkType";

void Tell(const char* text) { ShowNotice(Table_Language::Instance()->GetLanguage(text)); }
void Log(const std::string& text, int type = 0) { NorvaneService::Instance()->SendLog(text, type); }

const std::string none;  // no owner of the account was named before

std::optional<std::string> Sent(const SignIn& account) {
  return account.IsLogin() ? NorvaneService::SentAccount(Sha256(account.person.id)) : std::nullopt;
}

void SetLinkType(std::string_view type) {
  Store::Get().SetText(linkTypeEntry, std::string(type));
  Store::Get().Flush();
}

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

void PlatformLoginManager::Run(const LaterAnswer& other, Question question, const Callback& callback) {
  if (other) return other.ask(callback);
  if (Network::isThere && HasAccounts())
    Start((this->*question)(callback));
  else
    Start([](Callback callback) -> Routine {
      co_await NextFrame();
      callback(0);
    }(callback));
}

// ---- at the start ----

Routine PlatformLoginManager::CheckLogin(Callback result) {
  if (std::exchange(NorvaneServiceInfo::Instance()->isDeleted, false)) {
    Store::Get().SetInt(linkEntry, 0);
    NorvaneService::ClearUserIndex();
    SetLinkType(guest);
    Tell("Desc_AccountGone");
    result(0);
    co_return;
  }
  std::string order = std::exchange(NorvaneServiceInfo::Instance()->changeUserID, "");
  if (!order.empty() && order != NorvaneService::GetUserIndex()) {
    if (order == postponed_)
      result(0);
    else
      co_await FollowOrder(order, result);
    co_return;
  }
  SignIn* account = SignIn::Of(GetAccountLinkType());
  if (account && !account->IsLogin()) {
    Answer<int> signedIn;
    account->Login(true, signedIn);
    co_await signedIn;
  }
  if (!GetAccountLink() && !GetAccountLinkGuest())
    co_await AskForLogin(result);
  else if (account && account->IsLogin())
    co_await Link(account->loginType, result, none);  // another device may have led it elsewhere
  else
    result(0);
}

Routine PlatformLoginManager::AskForLogin(Callback result) {
  constexpr int asGuest = 4;
  constexpr const char* popup = "UIPopup_GameLogin";
  Answer<int> choice;
  OpenPopup(popup, 0, Callback(choice));
  const auto isOver = [&choice] { return choice.IsHere() || !IsPopupOpen(popup); };
  co_await Until(isOver);
  if (choice.IsHere() && choice.Get() != asGuest) {
    Answer<int> linked;
    co_await Link(LoginType(choice.Get()), linked, none);
    if (linked.Get() < 0) Tell("Desc_DataSelectLater");  // he may miss his diner
    result(linked.Get());
    co_return;
  }
  if (choice.IsHere()) SetLinkType(guest);
  result(0);
}

// A server that has sent the player to another key: he may follow, and so do the accounts that lead to him. Another
// diner's account stays where it is.
Routine PlatformLoginManager::FollowOrder(std::string player, Callback result) {
  const std::string before = NorvaneService::SentKey();
  std::vector<std::pair<LoginType, std::string>> accounts;  // with their turns
  for (const SignIn& account : SignIn::All()) {
    if (!account.IsLogin() || Store::Get().GetText(account.entry) != NorvaneService::GetUserIndex()) continue;
    Answer<Owner> asked;
    co_await AskOwner(account.loginType, asked);
    const Owner owner = asked.Get();
    if (owner.player == NorvaneService::GetUserIndex()) accounts.emplace_back(account.loginType, owner.turn);
  }
  Answer<SaveFound> loaded;
  UserDataSaveCloud::Instance()->LoadDataNorvane(player, loaded);
  SaveFound other = co_await loaded;
  Answer<int> settled;
  if (other.save)
    co_await Settle("UIPopup_GameDataSelect", other, true, settled);
  else
    settled(-1);
  const int code = settled.Get();
  if (code == -2) postponed_ = player;
  if (code >= 0) Ask("recoverComplete", {{"userID", before}, {"state", std::to_string(code)}});
  if (code == 1)
    for (const auto& [type, turn] : accounts) co_await UpdateUserIndex(type, turn);
  result(code == 1);
}

Routine PlatformLoginManager::CompareDevice(Callback result) {
  const std::string player = NorvaneService::GetUserIndex();
  Answer<Reply> named;
  Ask("getGameEnv", {{"userID", NorvaneService::SentKey()}}, named);
  Reply reply = co_await named;
  const Device device(reply);
  if (!device.isHeard || device.isThis) {
    result(device.isHeard ? 0 : -1);
    co_return;
  }
  Answer<SaveFound> loaded;
  UserDataSaveCloud::Instance()->LoadDataNorvane(player, loaded);
  SaveFound other = co_await loaded;
  if (other.save && !UserDataSaveCloud::IsKnown(other)) {
    co_await Settle("UIPopup_DeviceChange", other, false, result);
    co_return;
  }
  if (!other.isGood) {
    LogWarning("GameDataGetFail");
    // He may miss what he played elsewhere.
    if (device.isAny && !std::exchange(isTold_, true)) Tell("Desc_DataSelectLater");
    result(other.isHeard ? -2 : -1);
    co_return;
  }
  Answer<int> updated;
  co_await NameDevice(updated);
  result(updated.Get() == 1 ? 0 : -1);
}

Routine PlatformLoginManager::NameDevice(Callback result) {
  Answer<Reply> named, answer;
  Ask("getGameEnv", {{"userID", NorvaneService::SentKey()}}, named);
  Reply told = co_await named;
  const Device before(told);
  if (!before.isHeard) {
    result(0);
    co_return;
  }
  Ask("updateGameEnv",
      {{"userID", NorvaneService::SentKey()},
       {"platform", Device::Platform()},
       {"version", appVersion},
       {"saveinfo", Device::Key()},
       {"Turn:", before.turn}},
      answer);
  Reply reply = co_await answer;
  result(reply.IsGood());
}

// ---- two saves ----

// Asks until the choice could be carried out. 1: the other one is here; 0: the server has mine; -1: it has not
// answered; -2: nothing has changed. Where the other one could not be taken, the player may leave the question for
// later, and doesn't give it up.
Routine PlatformLoginManager::Settle(std::string popup, SaveFound other, bool mayClose, Callback result) {
  co_await Until([] {  // the answer may have taken its time, and he may fight or learn something by now
    const Session& session = Session::Current();
    const bool isHome = session.GameStep == GameStep::OutGame && !session.IsLoading;
    return !session.IsInitialize || (isHome && session.CurrentTutorial == TutorialType::None);
  });
  std::optional<UserDataServer> mine;
  if (!UserDataManager::IsFirstUser()) mine = UserDataServer::OfThisDevice();
  int code = -2;
  bool hasFailed = false;
  while (true) {
    ClosePopup("UIPopup_NormalLoading");
    Answer<int> choice;
    OpenPopup(popup, SaveChoice{mine, *other.save, mayClose || hasFailed, choice});
    const auto isOver = [&choice, &popup] { return choice.IsHere() || !IsPopupOpen(popup); };
    co_await Until(isOver);
    if (!choice.IsHere() || (hasFailed && choice.Get() != 1)) break;
    if (choice.Get() == 1) {
      Log("LoadSaveData Select Data Server");
      if (UserDataSaveCloud::Take(other)) {
        Log("LoadSaveData Select Data Server Complete");
        code = 1;
        break;
      }
      Log("LoadSaveData Error the save can't be taken up");
      Tell("Desc_Error");
      hasFailed = true;
      continue;
    }
    Log("LoadSaveData Select Data Local");
    if (mayClose) {  // by an order: nothing of this player's is at stake
      code = 0;
      break;
    }
    // The device is named before its save is sent, so that the other one can't replace that unasked.
    OpenPopup("UIPopup_NormalLoading");
    Answer<int> named, sent;
    co_await NameDevice(named);
    if (named.Get() == 1) {
      UserDataSaveCloud::Instance()->Replace(sent);
      co_await sent;
    }
    ClosePopup("UIPopup_NormalLoading");
    if (sent.IsHere() && sent.Get() == 1) {
      Log("LoadSaveData Select Data Local Complete");
      UserDataSaveCloud::Know(other.mark);
      code = 0;
    } else {
      Log("LoadSaveData Error " + std::to_string(sent.IsHere() ? sent.Get() : named.Get()));
      Tell("Desc_DataSelectLater");
      code = -1;
    }
    break;
  }
  ClosePopup(popup);
  result(code);
}

// ---- accounts ----

Routine PlatformLoginManager::AskOwner(LoginType type, std::function<void(Owner)> result) {
  const SignIn& account = SignIn::Of(type);
  const std::optional<std::string> id = Sent(account);
  if (!id) {
    result({});
    co_return;
  }
  Answer<Reply> connected;
  Ask("connectPlatformUser",
      {{"platformUserID", *id}, {"platformType", std::string(account.type)}, {"userID", NorvaneService::SentKey()}},
      connected);
  Reply reply = co_await connected;
  const bool isSilent = !reply.IsWhole();
  const int state = reply.Int();
  const std::string ofType = reply.Text();
  Owner owner{reply.Text()};
  owner.turn = reply.Big().ToString();
  const bool isOurs = owner.player == NorvaneService::GetUserIndex();
  // 1: it has just become his; 2: it is somebody's, who may be he.
  if (!reply.IsGood() || ofType != account.type || !(state == 2 || (state == 1 && isOurs))) {
    Log("LoadSaveData Account Error " + std::to_string(reply.Code()));
    owner = {.isSilent = isSilent};
  }
  result(owner);
}

Routine PlatformLoginManager::Link(LoginType type, Callback result, std::string ownerBefore) {
  const SignIn& account = SignIn::Of(type);
  Answer<Owner> asked;
  co_await AskOwner(type, asked);
  const auto [owner, turn, isSilent] = asked.Get();
  if (owner.empty()) {
    result(isSilent ? -1 : -2);
    co_return;
  }
  if (owner == NorvaneService::GetUserIndex()) {
    if (!account.person.email.empty())
      Ask("updatePlatformUserInfo2", {{"platformUserID", *Sent(account)}, {"email", ToBase64(account.person.email)}});
    const bool isNew = !GetAccountLink();
    Remember(account);
    Answer<int> compared, sent;
    if (isNew) co_await CompareDevice(compared);
    if (isNew && compared.Get() == 0) {  // his other devices find a save from now on
      UserDataSaveCloud::Instance()->Replace(sent);
      co_await sent;
    }
    result(isNew && compared.Get() == 1);
    co_return;
  }

  Log("LoadSaveData Account Already " + std::string(Name(type)));
  Answer<int> compared;  // what is here may replace what the server has for this player
  co_await CompareDevice(compared);
  if (compared.Get() != 0) {
    result(compared.Get());
    co_return;
  }
  Answer<SaveFound> loaded;
  UserDataSaveCloud::Instance()->LoadDataNorvane(owner, loaded);
  SaveFound other = co_await loaded;
  if (!other.isGood) {
    result(other.isHeard ? -2 : -1);
    co_return;
  }
  if (!other.save && type == LoginType::platform) {  // this computer may have a copy of that diner
    SaveFound kept = UserDataSaveCloud::Instance()->LoadData();
    if (kept.save && kept.save->userkey == owner) other = std::move(kept);
  }
  Answer<int> settled;
  if (other.save && UserDataSaveCloud::IsKnown(other)) {
    settled(0);  // he has said so before, but the account could not be led here
  } else if (other.save) {
    // A comes from this computer's file, B from the server.
    Log(other.mark.empty() ? "LoadSaveData Select Data A only" : "LoadSaveData Select Data B only");
    co_await Settle("UIPopup_GameDataSelect", other, false, settled);
  } else if (owner != ownerBefore) {  // before he is passed over, let the server name him again
    co_await Link(type, result, owner);
    co_return;
  } else {  // he has sent none; if he still has one, his device will ask him
    Answer<int> sent;
    UserDataSaveCloud::Instance()->Replace(sent);
    co_await sent;
    settled(sent.Get() == 1 ? 0 : -1);
  }
  if (settled.Get() >= 0) Remember(account);
  if (settled.Get() == 0) co_await UpdateUserIndex(type, turn);
  result(settled.Get() == 1);
}

// Leads an account to the player here. If it fails, the next start finds the account elsewhere, and does it again.
Routine PlatformLoginManager::UpdateUserIndex(LoginType type, std::string turn) {
  const SignIn& account = SignIn::Of(type);
  const std::string player = NorvaneService::GetUserIndex();
  const std::optional<std::string> id = Sent(account);
  int code = 0;
  if (id) {
    Answer<Reply> answer;
    Ask("updatePlatformUserInfo",
        {{"platformUserID", *id},
         {"platformType", std::string(account.type)},
         {"userID", ToBase64(player)},
         {"userIDNew", ToBase64(player)},
         {"Turn:", turn}},
        answer);
    Reply reply = co_await answer;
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

Routine PlatformLoginManager::Delete(Callback result) {
  UserDataManager::Instance()->SetEnableSave(false);  // nothing of it is written or sent again
  co_await EndOf(UserDataSaveCloud::Instance()->Sending());
  const auto report = [](const char* failure) { NorvaneBigQ::SendEventLog("DeleteAccount", failure); };
  bool isDeleted = true, isAnswered = true;
  if (HasServer(Server::Game)) {
    Answer<Reply> named, answer;
    Ask("getGameEnv", {{"userID", NorvaneService::SentKey()}}, named);
    Reply told = co_await named;
    const Device device(told);
    if (device.isHeard) {
      Ask("deletePlatformUserID", {{"userID", NorvaneService::SentKey()}, {"Turn:", device.turn}}, answer);
      co_await answer;
    }
    isAnswered = device.isHeard && answer.Get().IsWhole();
    isDeleted = isAnswered && answer.Get().IsGood();
    if (!isDeleted) report("Fail_01");
  }
  if (isDeleted && !UserDataSaveCloud::ResetDataPlatform()) {
    isDeleted = false;
    report("Fail_02");
  }
  if (isDeleted) {
    Store::Get().Clear();
    NorvaneService::ClearUserIndex();
  } else {
    UserDataManager::Instance()->SetEnableSave(true);
  }
  result(isAnswered ? isDeleted : -1);
}

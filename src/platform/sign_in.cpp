#include "platform/sign_in.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/cipher.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/time_manager.h"
#include "net/norvane_service.h"
#include "platform/login_manager.h"

COMPONENT(GooglePlayGame)

namespace {
// Returns the account of this computer, and creates it if necessary. The account's name is a hash of its id, so that
// the player can see whether two computers use the same account.
SignInService::Account GetComputerAccount() {
  constexpr const auto& account = GameSettings::gamesServiceAccount;
  constexpr size_t minIdLength = 32;
  if (!PlatformLoginManager::HasAccounts()) return {.error = "no accounts"};
  Settings& settings = Settings::Get();
  if (!settings.Has(account.name) && !settings.Add(account.name, ToBase64(RandomBytes(24))))
    return {.error = "settings can't be written"};
  const std::string id = settings.Value(account);
  if (id.size() >= minIdLength) return {id, "#" + Sha256(Sha256(id)).substr(0, 6)};
  LogError("The setting \"{}\" is not used: it must have at least {} random letters, so that nobody can guess it",
           account.name, minIdLength);
  return {.error = "account too short"};
}

EnumArray<LoginType, SignInService> accounts;
// The texts that the support log gets if a login fails.
constexpr EnumArray<LoginType, const char*> failureTexts({"GPG Login Fail", "GoogleLogin Login Fail",
                                                          "Sign in with Apple failed", "Facebook Login Fail"});
}  // namespace

void SignInService::Reset() {
  accounts = {{SignInService{LoginType::platform, "googleplayg", "PlatformConnect"},
               SignInService{LoginType::google, "google", "GoogleConnectUserID"},
               SignInService{LoginType::apple, "apple", "AppleConnectUserID"},
               SignInService{LoginType::facebook, "facebook", "FacebookConnectUserID"}}};
  accounts[LoginType::platform].requestLogin = [](bool, const auto& callback) { callback(GetComputerAccount()); };
}

std::span<SignInService> SignInService::All() { return accounts; }
SignInService& SignInService::Get(LoginType type) { return accounts[type]; }

SignInService* SignInService::Find(std::string_view type) {
  const auto account = std::ranges::find(accounts, type, &SignInService::type);
  return account == accounts.end() ? nullptr : &*account;
}

void SignInService::Login(bool isSilent, RequestOverride<bool>::Callback callback) {
  const auto hasResponse = std::make_shared<bool>(false);
  const auto onResponse = [this, hasResponse, callback = std::move(callback)](Account receivedAccount) {
    if (std::exchange(*hasResponse, true)) return;
    if (!receivedAccount.id.empty())
      account = std::move(receivedAccount);
    else if (NorvaneService::IsInstance())
      NorvaneService::Instance()->SendLog(failureTexts[loginType] + (" " + receivedAccount.error), 0);
    const bool isLogin = IsLogin();
    TimeManager::Instance()->DelayAction(0.01f, [callback, isLogin] { callback(isLogin); });
  };
  requestLogin ? requestLogin(isSilent, onResponse) : onResponse({.error = "no such service"});
}

void GooglePlayGame::Login(RequestOverride<bool>::Callback callback) {
  login ? login.request(std::move(callback)) : SignInService::Get(LoginType::platform).Login(true, std::move(callback));
}

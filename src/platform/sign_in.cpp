/*
 * Signs players in through one table of services, which SetUpSignInServices must fill before Find
 * or Login can work. Login gives the service a callback that stores the account or sends the error
 * to the log, then reports the result a moment later. Only the platform service gets a login
 * function here, and its account comes from the settings of this computer.
 */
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
// Returns the account of this computer. Creates the account at the first call.
SignInService::Account GetOrCreateAccountOfThisComputer() {
  constexpr const auto& accountIdSetting = GameSettings::gamesServiceAccount;
  // 24 random bytes become exactly 32 Base64 characters (24 / 3 * 4), so a new id just reaches
  // this minimum. With fewer bytes, each new account would be refused below.
  constexpr size_t minIdLength = 32;
  if (!PlatformLoginManager::AreAccountsAvailable()) return {.error = "no accounts"};
  Settings& settings = Settings::Get();
  const std::string newAccountId = ToBase64(GenerateRandomBytes(24));
  if (!settings.Has(accountIdSetting.name) && !settings.AddMissingSetting(accountIdSetting.name, newAccountId))
    return {.error = "settings can't be written"};
  const std::string accountId = settings.Value(accountIdSetting);
  // The name is shown on screens, so it is made from a hash and doesn't reveal the id. Six hex
  // digits give 16,777,216 names, so two accounts can have the same one.
  const std::string accountName = "#" + GetSha256Hex(GetSha256Hex(accountId)).substr(0, 6);
  if (accountId.size() >= minIdLength) return {accountId, accountName};
  LogError("The setting \"{}\" is not used: it must have at least {} random letters, so that nobody can guess it",
           accountIdSetting.name, minIdLength);
  return {.error = "account too short"};
}

EnumArray<LoginType, SignInService> signInServices;
// If a login fails, one of these texts is sent to the log of the player support.
constexpr EnumArray<LoginType, const char*> failureTexts({"GPG Login Fail", "GoogleLogin Login Fail",
                                                          "Sign in with Apple failed", "Facebook Login Fail"});
}  // namespace

void SignInService::SetUpSignInServices() {
  // The order must follow the numbers of LoginType, because Get uses the type as the index.
  signInServices = {{SignInService{LoginType::platform, "googleplayg", "PlatformConnect"},
                     SignInService{LoginType::google, "google", "GoogleConnectUserID"},
                     SignInService{LoginType::apple, "apple", "AppleConnectUserID"},
                     SignInService{LoginType::facebook, "facebook", "FacebookConnectUserID"}}};
  signInServices[LoginType::platform].loginFunction = [](bool, const auto& callback) {
    callback(GetOrCreateAccountOfThisComputer());
  };
}

std::span<SignInService> SignInService::All() { return signInServices; }
SignInService& SignInService::Get(LoginType type) { return signInServices[type]; }

SignInService* SignInService::Find(std::string_view type) {
  const auto account = std::ranges::find(signInServices, type, &SignInService::type);
  return account == signInServices.end() ? nullptr : &*account;
}

void SignInService::Login(bool isSilent, std::function<void(bool isSignedIn)> onEnd) {
  // Copies of the callback must share this flag, or a second response through another copy would
  // call `onEnd` again.
  const auto hasResponded = std::make_shared<bool>(false);
  const auto onResponse = [this, hasResponded, onEnd = std::move(onEnd)](Account receivedAccount) {
    const bool isRepeatedResponse = std::exchange(*hasResponded, true);
    if (isRepeatedResponse) return;
    if (!receivedAccount.id.empty())
      account = std::move(receivedAccount);
    else if (NorvaneService::IsInstance())
      NorvaneService::Instance()->SendLog(failureTexts[loginType] + (" " + receivedAccount.error),
                                          NorvaneService::infoLog);
    // A failed response leaves the earlier account in place, so a player who was already signed in
    // still gets true.
    const bool isSignedIn = IsLogin();
    constexpr float callbackDelaySeconds = 0.01f;
    TimeManager::Instance()->DelayAction(callbackDelaySeconds, [onEnd, isSignedIn] { onEnd(isSignedIn); });
  };
  if (loginFunction)
    loginFunction(isSilent, onResponse);
  else
    onResponse({.error = "no such service"});
}

void GooglePlayGame::Login(std::function<void(bool isSignedIn)> callback) {
  login ? login.request(std::move(callback)) : SignInService::Get(LoginType::platform).Login(true, std::move(callback));
}

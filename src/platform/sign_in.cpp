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
#include "platform/account.h"

COMPONENT(GooglePlayGame)

namespace {
// The name is drawn from the account, so that the player sees whether two computers have the same.
SignIn::Person OwnerOfThisComputer() {
  constexpr const auto& account = GameSettings::gamesServiceAccount;
  constexpr size_t shortest = 32;
  if (!PlatformLoginManager::HasAccounts()) return {.error = "no accounts"};
  Settings& settings = Settings::Get();
  if (!settings.Has(account.name) && !settings.Add(account.name, ToBase64(RandomBytes(24))))
    return {.error = "settings can't be written"};
  const std::string id = settings.Value(account);
  if (id.size() >= shortest) return {id, "#" + Sha256(Sha256(id)).substr(0, 6)};
  LogError("The setting \"{}\" is not used: whoever guesses it is its owner, so it needs {} random letters",
           account.name, shortest);
  return {.error = "account too short"};
}

PerMember<LoginType, SignIn> all;
// What the support log calls it if somebody can't sign in.
constexpr PerMember<LoginType, const char*> failures({"GPG Login Fail", "GoogleLogin Login Fail",
                                                      "Sign in with Apple failed", "Facebook Login Fail"});
}  // namespace

void SignIn::Reset() {
  all = {{SignIn{LoginType::platform, "googleplayg", "PlatformConnect"},
          SignIn{LoginType::google, "google", "GoogleConnectUserID"},
          SignIn{LoginType::apple, "apple", "AppleConnectUserID"},
          SignIn{LoginType::facebook, "facebook", "FacebookConnectUserID"}}};
  all[LoginType::platform].service = [](bool, const auto& answer) { answer(OwnerOfThisComputer()); };
}

std::span<SignIn> SignIn::All() { return all; }
SignIn& SignIn::Of(LoginType type) { return all[type]; }

SignIn* SignIn::Of(std::string_view type) {
  const auto found = std::ranges::find(all, type, &SignIn::type);
  return found == all.end() ? nullptr : &*found;
}

void SignIn::Login(bool isSilent, RequestOverride<bool>::Callback callback) {
  const auto isAnswered = std::make_shared<bool>(false);
  const auto take = [this, isAnswered, callback = std::move(callback)](Person found) {
    if (std::exchange(*isAnswered, true)) return;
    if (!found.id.empty())
      person = std::move(found);
    else if (NorvaneService::IsInstance())
      NorvaneService::Instance()->SendLog(failures[loginType] + (" " + found.error), 0);
    const bool result = IsLogin();
    TimeManager::Instance()->DelayAction(0.01f, [callback, result] { callback(result); });
  };
  service ? service(isSilent, take) : take({.error = "no such service"});
}

void GooglePlayGame::Login(RequestOverride<bool>::Callback callback) {
  login ? login.request(std::move(callback)) : SignIn::Of(LoginType::platform).Login(true, std::move(callback));
}

// Services by which players sign in to an account: the games service of the device, and other services that a build may
// add. Anybody who knows the id of an account can use the account. So the game never shows or logs the id. Screens show
// the account's name instead.
//
// In this build, the games service is the computer itself: each computer has one account with a long random id, and
// signs the player in automatically. The id is the setting "gamesServiceAccount". To use the same account on another
// computer, the player copies this setting. Without servers there are no accounts.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "foundation/runtime/singleton.h"

// Tests can set `request` to replace a real request. `request` must call its callback once, in a later frame.
template <class T>
class FakeRequest {
 public:
  using Callback = std::function<void(T)>;
  std::function<void(Callback)> request;
  explicit operator bool() const { return bool(request); }
};

#define LOGIN_TYPES(X) X(platform, 0) X(google, 1) X(apple, 2) X(facebook, 3)
ENUM(LoginType, int, LOGIN_TYPES)
// In the popup for signing in, the player chooses the number of a LoginType, or this number to play without an account.
constexpr int guestLogin = 4;

// When the player is asked to sign in.
struct LoginOccasion {
  static constexpr int firstStart = 0, later = 1;  // the logs contain these numbers
};

class SignInService {
 public:
  struct Account {
    std::string id, name, email;  // `id` is empty if the player isn't signed in
    std::string error;            // the reason why `id` is empty
  };
  static SignInService& Get(LoginType type);
  static SignInService* Find(std::string_view type);  // null if there is no service of this name
  static std::span<SignInService> All();
  static void SetUpSignInServices();  // signs all accounts out; called when the program starts

  // Signs the player in. `onEnd` gets true on success. If `isSilent` is true, no dialog may open.
  void Login(bool isSilent, std::function<void(bool isSignedIn)> onEnd);
  bool IsLogin() const { return !account.id.empty(); }

  LoginType loginType = LoginType::platform;
  std::string_view type;            // the name that the server uses
  std::string_view playerKeyEntry;  // the entry in KeyValueStore that contains the user key of the account's player
  Account account;
  // Signs the player in. This function is empty if the build doesn't have the service.
  std::function<void(bool isSilent, std::function<void(Account)> callback)> loginFunction;
};

class GooglePlayGame : public SceneSingleton<GooglePlayGame> {
 public:
  void Initialize() override { SignInService::SetUpSignInServices(); }
  // Signs the player in to the games service of the device, without a dialog.
  void Login(std::function<void(bool isSignedIn)> callback);
  FakeRequest<bool> login;
};

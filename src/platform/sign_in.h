// Services by which players sign in: the device's games service, and others that a build may add. Anybody who knows the
// id of an account can use it. So the id is never shown or logged; screens show the name.
//
// The games service of this build is the computer itself. It signs the player in automatically, with a long random id
// in the setting "gamesServiceAccount". To use the same account on another computer, the player copies this line of the
// settings. Without servers there are no accounts.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "foundation/runtime/singleton.h"

// Replaces a request to a server or service, for tests and for builds with other services. `request` must call the
// callback once, in a later frame.
template <class T>
class RequestOverride {
 public:
  using Callback = std::function<void(T)>;
  std::function<void(Callback)> request;
  explicit operator bool() const { return bool(request); }
};

#define LOGIN_TYPES(X) X(platform, 0) X(google, 1) X(apple, 2) X(facebook, 3)
ENUM(LoginType, int, LOGIN_TYPES)

class SignInService {
 public:
  struct Account {
    std::string id, name, email;  // an empty `id` means that nobody is signed in
    std::string error;            // the reason if `id` is empty
  };
  static SignInService& Get(LoginType type);
  static SignInService* Find(std::string_view type);  // null if there is no service of this name
  static std::span<SignInService> All();
  static void Reset();  // signs all accounts out; called when the program starts

  // Signs the player in. Then it calls `callback` once, in a later frame, with whether he is signed in. If `isSilent`
  // is true, the service must not open a dialog.
  void Login(bool isSilent, RequestOverride<bool>::Callback callback);
  bool IsLogin() const { return !account.id.empty(); }

  LoginType loginType = LoginType::platform;
  std::string_view type;            // the name that the server uses
  std::string_view playerKeyEntry;  // the entry in Store with the user key to which the account is linked
  Account account;
  // Signs in, and returns the account. Empty if this build has no such service.
  std::function<void(bool isSilent, std::function<void(Account)> callback)> requestLogin;
};

class GooglePlayGame : public SceneSingleton<GooglePlayGame> {
 public:
  void Initialize() override { SignInService::Reset(); }
  void Login(RequestOverride<bool>::Callback callback);
  RequestOverride<bool> login;
};

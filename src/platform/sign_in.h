// Services that know who plays: the phone's games service, and others that a build may have. An account's id is all
// that one needs to be its owner, so it is never shown nor logged; screens show the name.
//
// The games service of this build is the computer itself. It signs the player in without asking, by a long random
// account in the setting "gamesServiceAccount". Another computer of his needs the same line. Without servers nobody
// needs an account, and there is none.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/fields.h"
#include "foundation/runtime/singleton.h"

// A question that is answered once, in a later frame. Tests and connected services give answers of their own.
template <class T>
class RequestOverride {
 public:
  using Callback = std::function<void(T)>;
  std::function<void(Callback)> request;
  explicit operator bool() const { return bool(request); }
};

#define LOGIN_TYPES(X) X(platform, 0) X(google, 1) X(apple, 2) X(facebook, 3)
ENUM(LoginType, int, LOGIN_TYPES)

class SignIn {
 public:
  struct Person {
    std::string id, name, email;  // without an id it is nobody
    std::string error;            // and this says why
  };
  static SignIn& Of(LoginType type);
  static SignIn* Of(std::string_view type);  // null for another one
  static std::span<SignIn> All();
  static void Reset();  // the program starts: nobody is signed in

  // Answers once, in a later frame, whether somebody is signed in then. With `isSilent` the player isn't asked
  // anything.
  void Login(bool isSilent, RequestOverride<bool>::Callback callback);
  bool IsLogin() const { return !person.id.empty(); }

  LoginType loginType = LoginType::platform;
  std::string_view type;   // as the server calls it
  std::string_view entry;  // in the store: the player for whom the server has the account
  Person person;
  std::function<void(bool isSilent, std::function<void(Person)> answer)>
      service;  // none: there is no such service here
};

class GooglePlayGame : public SceneSingleton<GooglePlayGame> {
 public:
  void Initialize() override { SignIn::Reset(); }
  void Login(RequestOverride<bool>::Callback callback);
  RequestOverride<bool> login;
};

// Who plays: the phone's games service, and the account that a save belongs to. This build has no such service: nobody
// is signed in, no account is bound, and every question is answered with 0.
#pragma once

#include <functional>

#include "foundation/runtime/singleton.h"

// A question that is answered once, in a later frame. Tests and connected services give answers of their own.
class LaterAnswer {
 public:
  using Callback = std::function<void(int)>;
  std::function<void(Callback)> ask;
  void operator()(const Component& owner, Callback callback) const;
};

class GooglePlayGame : public SceneSingleton<GooglePlayGame> {
 public:
  void Login(LaterAnswer::Callback callback) { login(*this, std::move(callback)); }  // 1: signed in
  LaterAnswer login;
};

class PlatformLoginManager : public SceneSingleton<PlatformLoginManager> {
 public:
  void CheckPlatformLogin(LaterAnswer::Callback callback) {
    checkLogin(*this, std::move(callback));
  }                                                                                              // 1: another save
  void CheckDevice(LaterAnswer::Callback callback) { checkDevice(*this, std::move(callback)); }  // 1: another save
  void UpdateDevice(LaterAnswer::Callback callback) { updateDevice(*this, std::move(callback)); }
  LaterAnswer checkLogin, checkDevice, updateDevice;
};

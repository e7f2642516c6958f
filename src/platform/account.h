// Whose save is played here. A player is known to the servers by a key; an account of a service (sign_in.h) leads to
// that key from any device. So a device may find that its account belongs to another player, or that the player has
// gone on elsewhere. Then two saves stand side by side, and he chooses.
//
// No save gives way unasked. Whoever stays with this device's save is asked no more once the server has it; before that
// no account is led to it. Whatever fails on the way changes nothing, and the next start asks again.
//
// A player who was deleted on another device goes on here as a guest, with a key of his own.
//
// Without servers there are no accounts: every question is answered with 0, and Delete begins anew.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/save_cloud.h"
#include "platform/sign_in.h"

// What the popups of a choice are opened with. They stay open until they are closed.
struct SaveChoice {
  std::optional<UserDataServer> mine;  // none if nobody has played here yet
  UserDataServer other;
  bool mayClose = false;            // without an answer
  std::function<void(int)> chosen;  // 1: the other one, 0: mine
};

class PlatformLoginManager : public SceneSingleton<PlatformLoginManager> {
 public:
  using Callback = LaterAnswer::Callback;
  static bool HasAccounts();  // the settings lead to servers, and hold the keys that they ask for

  // ---- at the start; 1: another save is here, and the game has to load anew; below 0: nobody knows yet ----
  void CheckPlatformLogin(Callback callback) { Run(checkLogin, &PlatformLoginManager::CheckLogin, callback); }
  void CheckDevice(Callback callback) { Run(checkDevice, &PlatformLoginManager::CompareDevice, callback); }
  void UpdateDevice(Callback callback) { Run(updateDevice, &PlatformLoginManager::NameDevice, callback); }
  LaterAnswer checkLogin, checkDevice, updateDevice;
  // What he has put off, or was told, comes up again after the next loading, not after each pause.
  void NoteLoading() { postponed_ = "", isTold_ = false; }

  // ---- from the popups ----
  // Somebody has just signed in. 1: another save is here, and the game has to load anew; -1: the server has not
  // answered; -2: it didn't work.
  void CheckAccountLogin(LoginType type, Callback callback) { Start(Link(type, std::move(callback), "")); }
  // Everything, here and on the server. 1: the game has to load anew; else nothing has changed: 0: it failed, -1: the
  // server has not answered.
  void DeleteAccount(Callback callback) { Start(Delete(std::move(callback))); }

  // ---- the link ----
  static bool GetAccountLink();
  static std::string GetAccountLinkType();  // "google", "guest" ...; "" before the player has chosen
  static bool GetAccountLinkGuest() { return GetAccountLinkType() == guest; }
  static SignIn* LinkedAccount();  // null while nobody is signed in there

 private:
  static constexpr const char* guest = "guest";
  using Question = Routine (PlatformLoginManager::*)(Callback);
  void Run(const LaterAnswer& other, Question question, const Callback& callback);
  Routine CheckLogin(Callback result);
  Routine AskForLogin(Callback result);
  Routine CompareDevice(Callback result);
  Routine NameDevice(Callback result);
  struct Owner {
    std::string player;     // his key; "" if the server has not said it
    std::string turn;       // for leading the account elsewhere (servers.h)
    bool isSilent = false;  // the server
  };
  Routine AskOwner(LoginType type, std::function<void(Owner)> result);  // an account without one is this player's then
  Routine Link(LoginType type, Callback result, std::string ownerBefore);
  Routine Settle(std::string popup, SaveFound other, bool mayClose, Callback result);
  Routine FollowOrder(std::string player, Callback result);
  Routine UpdateUserIndex(LoginType type, std::string turn);
  Routine Delete(Callback result);
  std::string postponed_;  // the player whom he may follow by a server's order
  bool isTold_ = false;    // that a server is silent
};

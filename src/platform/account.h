// Whose save is played here. A player is known to the servers by a key; an account of a service (sign_in.h) leads to
// that key from any device. So a device may find that its account belongs to another player, or that the player has
// gone on elsewhere. Then two saves stand side by side, and he chooses.
//
// No save is replaced without asking the player. If he keeps this device's save, it is sent to the server; from then on
// he isn't asked again, and his account may lead to it. If anything fails on the way, nothing has changed, and the next
// start asks again.
//
// A player who was deleted on another device goes on here as a guest, with a key of his own.
//
// Without servers there are no accounts: every question is answered with 0, and Delete begins anew.
#pragma once

#include <functional>
#include <optional>
#include <set>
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

// How a question ended about whose save is played here.
enum class SaveConflictResult {
  Done,       // this one stays
  OtherSave,  // another one is here, and the game has to load anew
  Later,      // he has seen both, but couldn't choose or has put it off: he is asked again after the next loading
  Refused,    // it didn't work, and nothing has changed
  NoResponse  // nobody has answered, so nobody knows yet. Ask again, and let wait what hangs on it
};

class PlatformLoginManager : public SceneSingleton<PlatformLoginManager> {
 public:
  using Callback = RequestOverride<SaveConflictResult>::Callback;
  static bool HasAccounts();  // the settings lead to servers, and hold the keys that they ask for

  // ---- at the start ----
  void CheckPlatformLogin(Callback callback);
  void CheckDevice(Callback callback);  // whoever asks while the player chooses hears the same answer
  void UpdateDevice(std::function<void(Outcome)> callback);
  // When the server was asked last, it named no other device on which he may have gone on.
  bool IsPlayedHere() const { return isPlayedHere_; }
  RequestOverride<SaveConflictResult> checkLogin, checkDevice;
  RequestOverride<Outcome> updateDevice;
  // What he has put off, or was told, comes up again after the next loading, not after each pause.
  void NoteLoading() { postponed_.clear(), isTold_ = false; }

  // ---- from the popups ----
  // Somebody has just signed in.
  void CheckAccountLogin(LoginType type, Callback callback) { Start(Link(type, std::move(callback), "")); }
  // Everything, here and on the server. Done: the game has to load anew; else nothing has changed.
  void DeleteAccount(std::function<void(Outcome)> callback) { Start(Delete(std::move(callback))); }

  // ---- the link ----
  static bool GetAccountLink();
  static std::string GetAccountLinkType();  // "google", "guest" ...; "" before the player has chosen
  static bool GetAccountLinkGuest() { return GetAccountLinkType() == guest; }
  static SignIn* LinkedAccount();  // null while nobody is signed in there

 protected:
  void Initialize() override;

 private:
  static constexpr const char* guest = "guest";
  template <class T>
  void Run(const RequestOverride<T>& other, Routine (PlatformLoginManager::*question)(std::function<void(T)>),
           const std::function<void(T)>& callback);
  Routine CheckLogin(Callback result);
  Routine AskForLogin(Callback result);
  Routine CompareDevice(Callback result);
  Routine AskDevice(Callback result);
  Routine NameDevice(std::function<void(Outcome)> result);
  struct Owner {
    Outcome how = Outcome::Refused;
    std::string player;          // his key; "" unless it is Done
    std::string sequenceNumber;  // for leading the account elsewhere (servers.h)
  };
  Routine RequestAccountOwner(LoginType type,
                              std::function<void(Owner)> result);  // an account without one is this player's then
  Routine Link(LoginType type, Callback result, std::string ownerBefore);
  Routine ResolveSaveConflict(std::string popup, SaveFound other, bool mayClose, Callback result);
  Routine SwitchPlayer(std::string player, Callback result);
  Routine UpdateUserIndex(LoginType type, std::string turn);
  Routine Delete(std::function<void(Outcome)> result);
  static void RemoveLocalAccount();
  RoutineHandle comparing_;
  Future<SaveConflictResult> compared_;
  std::optional<LoginType> chosen_;  // the account that he signed in with, while nobody answers whose it is
  std::set<std::string> postponed_;  // players whom he may follow by a server's order, and copies of other devices
  std::string deleted_;              // the player whose deletion nobody had answered when the game was closed
  bool isTold_ = false;              // that a server is silent
  bool isPlayedHere_ = false;
};

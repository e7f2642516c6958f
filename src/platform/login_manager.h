// Decides which save is played on this device.
//
// The servers identify a player by his user key. An account of a sign-in service (sign_in.h) is linked to a user key,
// so that the player gets the same key on all his devices. There is a conflict between two saves
// - if the player's account is linked to another user key, or
// - if the player has continued on another device.
// A popup then shows both saves, and the player chooses one. The game never replaces a save without asking the player.
// If a request fails, no save is replaced, and the player is asked again at the next start.
//
// If the player was deleted on another device, this device continues as a guest with a new key.
//
// Without servers there are no accounts: the checks return Done, and DeleteAccount only deletes the local save.
#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>

#include "platform/save_cloud.h"
#include "platform/sign_in.h"

// The parameter of popups in which the player chooses between two saves.
struct SaveChoice {
  std::optional<UserDataServer> localSave;  // this device's save; empty if the player hasn't played on this device yet
  UserDataServer otherSave;
  bool canClose = false;              // whether the popup can be closed without a choice
  std::function<void(int)> onChosen;  // gets 0 if the player has chosen `localSave`, 1 for `otherSave`
};

// The result of a check that may have found a conflict between two saves.
enum class SaveConflictResult {
  Done,             // the player continues with this device's save
  OtherSaveLoaded,  // another save has replaced this device's save; the caller must reload the game
  Postponed,  // the player hasn't chosen a save, or his choice has failed; he is asked again after the next reload
  Refused,    // the server has refused a request, and nothing has changed
  NoResponse  // a server hasn't responded; the caller must repeat the check later
};

class PlatformLoginManager : public SceneSingleton<PlatformLoginManager> {
 public:
  using Callback = FakeRequest<SaveConflictResult>::Callback;
  // Returns whether the settings contain all servers and keys that accounts need.
  static bool AreAccountsAvailable();

  // ---- checks at the start, called by ServerSync ----
  // Checks whether the account on this device is linked to another player.
  void CheckPlatformLogin(Callback callback);
  // Checks whether the player has continued on another device.
  void CheckDevice(Callback callback);
  // Makes this device the player's active device.
  void UpdateDevice(std::function<void(Outcome)> callback);
  // Whether the server has confirmed that no other device of the player is active.
  bool HasNoOtherDevice() const { return hasNoOtherDevice_; }
  // Tests can set these functions to replace the real checks.
  FakeRequest<SaveConflictResult> checkLogin, checkDevice;
  FakeRequest<Outcome> updateDevice;
  // Called when the game reloads. The player is then asked again about choices that he has postponed.
  void ResetPostponedSaveChoices() { postponedChoices_.clear(), isErrorShown_ = false; }

  // ---- called by popups ----
  // Links an account to the player, who must already be signed in to it.
  void CheckAccountLogin(LoginType type, Callback callback) { Start(LinkAccount(type), std::move(callback)); }
  // Deletes the player's data on this device and on the server. If the outcome is Done, the caller must reload the
  // game.
  void DeleteAccount(std::function<void(Outcome)> callback) { Start(Delete(), std::move(callback)); }

  // ---- the linked account ----
  static bool GetAccountLink();  // returns whether an account is linked to the player
  // Returns a type such as "google" or "guest", or "" if the player hasn't chosen an account yet.
  static std::string GetAccountLinkType();
  static bool GetAccountLinkGuest() { return GetAccountLinkType() == guest; }
  static SignInService* GetLinkedSignInService();  // null if the player isn't signed in to the linked account

 protected:
  void Initialize() override;

 private:
  static constexpr const char* guest = "guest";
  template <class T>
  void RunServerCheckIfPossible(const FakeRequest<T>& fakeCheck, ResultRoutine<T> serverCheck,
                                std::function<void(T)> onResult);
  ResultRoutine<SaveConflictResult> CheckLogin();
  // Lets the player choose an account, and links the account to him.
  ResultRoutine<SaveConflictResult> PromptForLogin();
  // If the check is already running, waits for its result. Otherwise, starts the check.
  ResultRoutine<SaveConflictResult> StartOrJoinSaveConflictCheck();
  ResultRoutine<SaveConflictResult> RunSaveConflictCheck();
  ResultRoutine<Outcome> ActivateThisDevice();
  // The player to whom an account is linked.
  struct Owner {
    Outcome outcome = Outcome::Refused;
    std::string player;  // the player's user key; empty unless `outcome` is Done
    // A request that links the account to another player must contain this number (see servers.h).
    std::string nextSequenceNumber;
  };
  // Asks the server which player owns an account. A new account is linked to this device's player.
  ResultRoutine<Owner> RequestAccountOwner(LoginType type);
  // If the account belongs to another player who has no save, the function asks the server a second time before it
  // takes the account from him. To do this, it calls itself with his user key as `previousOwner`. Other callers leave
  // it empty.
  ResultRoutine<SaveConflictResult> LinkAccount(LoginType type, std::string previousOwner = "");
  ResultRoutine<SaveConflictResult> ResolveSaveConflict(std::string popup, LoadedSave otherSave, bool canClose);
  ResultRoutine<SaveConflictResult> SwitchPlayer(std::string newPlayer);
  Routine UpdateUserIndex(LoginType type, std::string nextSequenceNumber);
  ResultRoutine<Outcome> Delete();
  static void RemoveLocalAccount();
  RoutineHandle saveConflictCheck_;
  Future<SaveConflictResult> saveConflictCheckResult_;
  std::optional<LoginType> chosenLogin_;    // the account that the player has chosen, until the server responds
  std::set<std::string> postponedChoices_;  // user keys and hashes of the saves for which the player has made no choice
  std::string unconfirmedDeletion_;         // the user key whose deletion had no response when the game was closed
  bool isErrorShown_ = false;               // whether the player has already seen the toast about a failed check
  bool hasNoOtherDevice_ = false;
};

// Decides which player's save is played on this device. The servers identify a player by his user key. An account of a
// sign-in service (sign_in.h) is linked to this key, so that the player gets the same key on all his devices. Two saves
// are in conflict if the account is linked to another player, or if the player has continued on another device. A popup
// then shows both saves, and the player chooses one.
//
// No save is replaced without the player's consent. If he keeps this device's save, it is uploaded, and he isn't asked
// again. If a request fails, nothing has changed, and he is asked again at the next start.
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

// The parameter of the popups in which the player chooses a save. They stay open until they are closed by ClosePopup.
struct SaveChoice {
  std::optional<UserDataServer> localSave;  // this device's save; empty if the player hasn't played here yet
  UserDataServer otherSave;
  bool canClose = false;              // whether the popup can be closed without a choice
  std::function<void(int)> onChosen;  // called with 1 for `other`, and with 0 for `mine`
};

// The result of a check that may have found a conflict between two saves.
enum class SaveConflictResult {
  Done,             // this device's save is kept
  OtherSaveLoaded,  // another save was loaded, so the game must be reloaded
  Postponed,        // the player has postponed the choice, or it failed; he is asked again after the next reload
  Refused,          // the server has refused a request, and nothing has changed
  NoResponse  // a server hasn't responded; the caller must repeat the check, and delay everything that needs its result
};

class PlatformLoginManager : public SceneSingleton<PlatformLoginManager> {
 public:
  using Callback = RequestOverride<SaveConflictResult>::Callback;
  // Whether the settings contain the addresses of the servers and the keys that accounts need.
  static bool HasAccounts();

  // ---- checks at the start, called by ServerSync ----
  // Checks to which player the account is linked.
  void CheckPlatformLogin(Callback callback);
  // Checks whether the player has continued on another device. Simultaneous calls get the same result.
  void CheckDevice(Callback callback);
  // Makes this device the player's active device.
  void UpdateDevice(std::function<void(Outcome)> callback);
  // Whether the player has no other active device, according to the last response of the server.
  bool HasNoOtherDevice() const { return hasNoOtherDevice_; }
  // Replacements for the three checks above.
  RequestOverride<SaveConflictResult> checkLogin, checkDevice;
  RequestOverride<Outcome> updateDevice;
  // Called when the game is reloaded. Choices that the player has postponed are then offered again, and errors are
  // shown again.
  void ResetPostponedChoices() { postponedChoices_.clear(), isErrorShown_ = false; }

  // ---- called by popups ----
  // Links the account with which the player has just signed in.
  void CheckAccountLogin(LoginType type, Callback callback) { Start(LinkAccount(type, std::move(callback), "")); }
  // Deletes the player's data on this device and on the server. After Outcome::Done the game must be reloaded. After
  // another outcome nothing has changed.
  void DeleteAccount(std::function<void(Outcome)> callback) { Start(Delete(std::move(callback))); }

  // ---- the linked account ----
  static bool GetAccountLink();
  static std::string GetAccountLinkType();  // "google", "guest" and so on; "" before the player has chosen
  static bool GetAccountLinkGuest() { return GetAccountLinkType() == guest; }
  static SignInService* GetLinkedAccount();  // null if the player isn't signed in to the linked account

 protected:
  void Initialize() override;

 private:
  static constexpr const char* guest = "guest";
  template <class T>
  void Run(const RequestOverride<T>& requestOverride, Routine (PlatformLoginManager::*routine)(std::function<void(T)>),
           const std::function<void(T)>& callback);
  Routine CheckLogin(Callback callback);
  // Asks the player to choose an account, and links it.
  Routine PromptForLogin(Callback callback);
  // Waits for the running device check, or starts one.
  Routine JoinDeviceCheck(Callback callback);
  Routine RunDeviceCheck(Callback callback);
  Routine ActivateThisDevice(std::function<void(Outcome)> callback);
  // The player to whom an account is linked.
  struct Owner {
    Outcome outcome = Outcome::Refused;
    std::string player;          // the player's user key; empty unless `outcome` is Done
    std::string sequenceNumber;  // must be sent when the account is linked to another player (servers.h)
  };
  // Asks the server for the player of an account. If there is none, the server links the account to this player.
  Routine RequestAccountOwner(LoginType type, std::function<void(Owner)> callback);
  Routine LinkAccount(LoginType type, Callback callback, std::string previousOwner);
  Routine ResolveSaveConflict(std::string popup, LoadedSave other, bool canClose, Callback callback);
  Routine SwitchPlayer(std::string player, Callback callback);
  Routine UpdateUserIndex(LoginType type, std::string sequenceNumber);
  Routine Delete(std::function<void(Outcome)> callback);
  static void RemoveLocalAccount();
  RoutineHandle deviceCheck_;
  Future<SaveConflictResult> deviceCheckResult_;
  std::optional<LoginType> chosenLogin_;    // chosen by the player, but the server hasn't responded yet
  std::set<std::string> postponedChoices_;  // user keys, and hashes of saves, about which the player isn't asked again
  std::string unconfirmedDeletion_;         // the player whose deletion had no response when the game was closed
  bool isErrorShown_ = false;               // so that the player sees the toast about a failed check only once
  bool hasNoOtherDevice_ = false;
};

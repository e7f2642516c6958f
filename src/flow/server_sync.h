// Requests the player's mails and rewards from the servers, and checks whether he has played on another device. This
// happens when the game starts, and when the player returns after an absence.
//
// If a server doesn't respond, the game continues, and ServerSync repeats the requests. When the server responds later,
// ServerSync waits until the player is in the restaurant and no popup is open. Then it opens the popups about rewards
// and saves.
#pragma once

#include <functional>
#include <utility>

#include "engine/world/routine.h"
#include "foundation/runtime/singleton.h"

class ServerSync : public SceneSingleton<ServerSync> {
 public:
  // Requests the server's data for this player. `versionUpdateState` is 0 if he needs no newer version of the game.
  void RequestMailsAndVersionCheck(std::function<void(int versionUpdateState)> onResponse = [](int) {});
  bool HasResponse() const { return hasServerResponded_.HasValue() && hasServerResponded_.Get(); }

  void OnGameLoading();  // called when the game starts or reloads
  // If the player has another save on the server, lets him choose between both saves. Sets `result` to true if the
  // caller must reload the game.
  void CompareSaves(Future<bool> result) { comparison_ = Start(Compare(std::move(result), comparison_)); }
  // Repeats RequestMailsAndVersionCheck and CompareSaves until the servers have responded. Then delivers the server's
  // rewards.
  void StartBackgroundSync() { backgroundSync_ = Start(RetryUntilSynced()); }
  bool IsSyncingInBackground() const { return backgroundSync_.IsRunning(); }
  void StopBackgroundSync() { backgroundSync_.Stop(); }
  // Logs the player's login on the server, once after each start or reload of the game. Does nothing before the server
  // has answered the first request.
  void SendLoginLogOnce();

 protected:
  void OnCreated() override;
  // Reloads the game if it returns after more than ten minutes in the background. During a battle, only requests the
  // server's data again.
  void OnUpdate(float seconds) override;

 private:
  void OnPlayerReturned();
  void RecordAbsence();
  Routine Compare(Future<bool> result, RoutineHandle previousComparison);
  Routine RetryUntilSynced();

  // whether the last request has got a response; has no value while the request is running
  Future<bool> hasServerResponded_;
  RoutineHandle backgroundSync_, comparison_;
  bool isAccountChecked_ = false, isLoginLogSent_ = false;  // reset when the game is started or reloaded
  // True if all servers except the save server have responded, and no other device of the player is active.
  bool isOnlySaveServerMissing_ = false;
  // Times in seconds, on a clock that also runs while the device sleeps.
  double lastFrameTime_ = 0, idleStartTime_ = 0, returnTime_ = 0;
};

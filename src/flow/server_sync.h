// Requests what the servers have for the player, and checks whether he has played on another device. This happens at
// the start, after an absence, and when he touches a window that wasn't touched for a while.
//
// If a server doesn't respond, the game continues, and ServerSync repeats the requests until the server responds.
// Rewards and questions then wait until the player is in the restaurant and nothing else is open.
#pragma once

#include <functional>
#include <utility>

#include "engine/world/routine.h"
#include "foundation/runtime/singleton.h"

class ServerSync : public SceneSingleton<ServerSync> {
 public:
  // Requests the data that the server has for this version and player. `onResponse` gets the state of updates, or 0 if
  // there is no response.
  void RequestServerData(std::function<void(int)> onResponse = [](int) {});
  bool HasResponse() const { return hasResponse_.HasValue() && hasResponse_.Get(); }

  void OnGameLoading();  // called when the game starts or reloads
  // Checks whether another save of this account or player must replace this device's save. `result` gets true if one
  // was loaded, and the caller must reload the game. If `result` already has a value, because the caller has timed out,
  // the game is reloaded here.
  void CompareSaves(Future<bool> result) { comparison_ = Start(Compare(std::move(result), comparison_)); }
  // Repeats the requests until the servers have responded, and delivers the server's rewards when the player has time.
  void RetryLater() { retry_ = Start(RetryUntilSynced()); }
  bool IsRetrying() const { return retry_.IsRunning(); }
  void Stop() { retry_.Stop(); }
  // Sends a log about this start or reload, if it wasn't sent yet. Does nothing before the server has responded,
  // because the response tells whether the server wants such logs.
  void SendLoginLogOnce();

 protected:
  void OnCreated() override;
  // Reacts to an absence of more than ten minutes: reloads the restaurant, or repeats the requests during a battle. An
  // absence is recognized by the missing frames while the window is minimized or the computer sleeps. If the player
  // only uses another window, frames continue, and nothing happens.
  void Frame(float seconds) override;

 private:
  void OnPlayerReturned();
  void SaveAbsence();
  Routine Compare(Future<bool> result, RoutineHandle previousComparison);
  Routine RetryUntilSynced();

  Future<bool> hasResponse_;  // whether the server has responded to the last request
  RoutineHandle retry_, comparison_;
  bool isAccountChecked_ = false, isLoginLogSent_ = false;  // since the last start or reload
  // Whether only the save server hasn't responded, and the player has no other active device.
  bool isOnlySaveServerMissing_ = false;
  // Seconds of a steady clock, which also runs while the device sleeps.
  double lastFrameTime_ = 0, lastTouchTime_ = 0, returnTime_ = 0;
};

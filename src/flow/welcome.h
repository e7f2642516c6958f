// Asks the servers what they have for the player, and whether he has played elsewhere: at the start, after an absence,
// and when he touches a window that was left open.
//
// If no server answers, there may still be news. The game goes on, and asks again until it gets an answer. It acts on
// that as soon as the player is in the diner and nothing else is shown.
#pragma once

#include <functional>
#include <utility>

#include "engine/world/routine.h"
#include "foundation/runtime/singleton.h"

class ServerSync : public SceneSingleton<ServerSync> {
 public:
  // Asks the server what it knows of this version, and has for this player. Answers with the state of updates.
  void RequestServerData(std::function<void(int)> onResponse = [](int) {});
  bool HasResponse() const { return hasResponse_.HasValue() && hasResponse_.Get(); }

  void NoteLoading();  // of his save
  // Answers whether his save was replaced by another one of this account or device, so that the game has to load again.
  // If the answer comes too late for the start, the game reloads by itself.
  void CompareSaves(Future<bool> result) { comparing_ = Start(Compare(std::move(result), comparing_)); }
  // Does all of this later, when a server has answered and the player has time.
  void RetryLater() { catchUp_ = Start(RetryUntilSynced()); }
  bool IsCatchingUp() const { return catchUp_.IsRunning(); }
  void Stop() { catchUp_.Stop(); }
  // Writes a row about this loading, once a server has answered: only then is known whether it wants any.
  void NoteLogin();

 protected:
  void OnCreated() override;
  // After a long absence the restaurant is loaded anew. No frames come while the window is minimised or the computer
  // sleeps, which nothing else tells. Who was only away from the window isn't disturbed.
  void Frame(float seconds) override;

 private:
  void OnPlayerReturned();
  void NotePause();
  Routine Compare(Future<bool> result, RoutineHandle before);
  Routine RetryUntilSynced();

  Future<bool> hasResponse_;  // whether the server has answered when it was asked last
  RoutineHandle catchUp_, comparing_;
  bool isAccountCompared_ = false, isLoginNoted_ = false;  // since the last loading
  bool isOnlyCopyMissing_ = false;                         // the server of saves was silent, and nothing else is open
  double lastFrame_ = 0, lastTouch_ = 0, cameBack_ = 0;    // on the clock that goes on whatever happens
};

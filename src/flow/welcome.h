// Tells whoever comes what servers have for him, and what he has played elsewhere: at the start, after an absence, and
// when he touches a window that was left open.
//
// No answer isn't "nothing new". The game goes on without it, asks until somebody has answered, and heeds that as soon
// as the diner is quiet.
#pragma once

#include <functional>
#include <utility>

#include "engine/world/routine.h"
#include "foundation/runtime/singleton.h"

class Welcome : public SceneSingleton<Welcome> {
 public:
  // Asks the server what it knows of this version, and has for this player. Answers with the state of updates.
  void AskForNews(std::function<void(int)> updates = [](int) {});
  bool IsHeard() const { return isHeard_.IsHere() && isHeard_.Get(); }

  void NoteLoading();  // of his save
  // Whether it has to give way to another one of this account or device, and the game to load anew. If nobody waits for
  // the answer any more, the game does so by itself.
  void CompareSaves(Answer<bool> result) { comparing_ = Start(Compare(std::move(result), comparing_)); }
  // All of this later, when somebody has answered and the player has time.
  void CatchUp() { catchUp_ = Start(TellAll()); }
  bool IsCatchingUp() const { return catchUp_.IsRunning(); }
  void Stop() { catchUp_.Stop(); }
  // A row for each loading. Whether the server wants any is known once it has answered.
  void NoteLogin();

 protected:
  void Created() override;
  // After a long absence the restaurant is loaded anew. No frames come while the window is minimised or the computer
  // sleeps, which nothing else tells. Who was only away from the window isn't disturbed.
  void Frame(float seconds) override;

 private:
  void ComeBack();
  void NotePause();
  Routine Compare(Answer<bool> result, RoutineHandle before);
  Routine TellAll();

  Answer<bool> isHeard_;  // whether the server has answered when it was asked last
  RoutineHandle catchUp_, comparing_;
  bool isAccountCompared_ = false, isLoginNoted_ = false;  // since the last loading
  double lastFrame_ = 0, lastTouch_ = 0, cameBack_ = 0;    // on the clock that goes on whatever happens
};

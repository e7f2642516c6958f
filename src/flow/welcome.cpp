/*
 * Notices that the player is back, by a long gap between frames or before a touch, then asks the
 * server again and compares saves. These signs lead to OnPlayerReturned or, outside a battle, to a
 * reload. RequestServerData puts a new future in hasResponse_; RetryUntilSynced waits for it, has
 * Compare look for another save, and hands out the server's rewards last. Compare may replace
 * hasResponse_ when a server falls silent, which sends the loop round again.
 */
#include "flow/welcome.h"

#include <algorithm>
#include <utility>

#include "engine/view/widgets/input.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "net/norvane_big_q.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/servers.h"
#include "platform/account.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_manager.h"
#include "tutorial/tutorial_manager.h"

COMPONENT(ServerSync)

namespace {
constexpr double longAway = 601;      // seconds
constexpr double longUntouched = 60;  // enough to have played elsewhere, where another computer stands open
double Now() { return TimeManager::Instance()->clock.running(); }

bool IsHome() {
  const Session& session = Session::Current();
  return session.IsInDiner() && !OutGameManager::Instance()->OpenSequence() &&
         session.CurrentTutorial == TutorialType::None;
}
bool IsQuiet() { return IsHome() && UserDataManager::CanInterrupt(); }
}  // namespace

// ---- who comes back ----

void ServerSync::OnCreated() {
  SceneSingleton::OnCreated();
  Listen(Input::Get().down, [this](const PointerEvent&) {
    const double now = Now(), pause = now - std::exchange(lastTouch_, now);
    if (Session::Current().IsLoading) return;
    // Must come before SetLastTouchTime: NotePause reads the last touch as the moment when the
    // player left, and this touch would overwrite it.
    if (pause > longUntouched) OnPlayerReturned();
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
  });
}

void ServerSync::Frame(float) {
  const double now = Now();
  const bool wasAway = now - std::exchange(lastFrame_, now) > longAway;
  Session& session = Session::Current();
  // The gap counts as touched, so that the first touch after it doesn't report the same return
  // twice.
  if (wasAway || session.IsLoading) lastTouch_ = now;
  if (now - cameBack_ > longAway) session.PlayedUntil = 0;  // he has played here by now
  if (!wasAway || session.IsLoading) return;
  session.GameStep == GameStep::OutGame ? Travel::Get().Reload() : OnPlayerReturned();
}

void ServerSync::OnPlayerReturned() {
  if (!HasServer(Server::Game) || Session::Current().IsLoading) return;
  NotePause();
  Stop();
  RequestServerData();
  RetryLater();
}

void ServerSync::NotePause() {
  cameBack_ = Now();
  Session::Current().PlayedUntil = UserDataManager::LastTouchTime();
}

void ServerSync::NoteLoading() {
  // A pause noted earlier is kept, since touches after it have moved LastTouchTime on.
  if (Session::Current().PlayedUntil == 0) NotePause();
  isAccountCompared_ = isLoginNoted_ = false;
  PlatformLoginManager::Instance()->NoteLoading();
}

// ---- what is new ----

void ServerSync::RequestServerData(std::function<void(int)> onResponse) {
  // The callback holds its own handle to this new future, so a late answer to an earlier request
  // can't settle the current one.
  hasResponse_ = {};
  const auto read = [updates = std::move(onResponse), isHeard = hasResponse_](const NorvaneInitCheckInfo* info) {
    isHeard(info || !HasServer(Server::Game));
    updates(info ? std::max(info->needUpdate, 0) : 0);
  };
  NorvaneService::Instance()->RequestInitGameInfo(false, read, 0);
}

Routine ServerSync::Compare(Future<bool> result, RoutineHandle before) {
  co_await EndOf(before);  // the player answers one question at a time
  PlatformLoginManager& account = *PlatformLoginManager::Instance();
  const NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  const bool isOrdered = news.isDeleted || !news.changeUserID.empty();
  Future<SaveConflictResult> ofAccount, ofDevice;
  // The account is checked once per loading, unless the server reports a deletion or a changed
  // user ID. If there is no response, the flag is cleared below, so the next comparison checks
  // again.
  if (!std::exchange(isAccountCompared_, true) || isOrdered)
    account.CheckPlatformLogin(ofAccount);
  else
    ofAccount(SaveConflictResult::Done);
  const SaveConflictResult first = co_await ofAccount;
  if (first == SaveConflictResult::NoResponse) isAccountCompared_ = false;
  if (first == SaveConflictResult::OtherSave)
    ofDevice(first);
  else
    account.CheckDevice(ofDevice);
  const SaveConflictResult second = co_await ofDevice;
  // Whether the result is late must be read before result(isOther) fills it in.
  const bool isOther = second == SaveConflictResult::OtherSave, isLate = result.HasValue();
  const bool isSilent =
      !isOther && (first == SaveConflictResult::NoResponse || second == SaveConflictResult::NoResponse);
  if (isSilent || (hasResponse_.HasValue() && !HasResponse())) {  // the server has fallen silent, or speaks again
    hasResponse_ = {};
    hasResponse_(!isSilent);
  }
  isOnlyCopyMissing_ = isSilent && first != SaveConflictResult::NoResponse && account.IsPlayedHere();
  if (!isSilent) Session::Current().PlayedUntil = 0;
  result(isOther);
  if (isOther && isLate) Travel::Get().Reload();
}

void ServerSync::NoteLogin() {
  // The response is tested first, so that a call without one leaves the flag unset for a later
  // try.
  if (HasResponse() && !std::exchange(isLoginNoted_, true)) NorvaneBigQ::SendLoginLog();
}

Routine ServerSync::RetryUntilSynced() {
  constexpr float longestPause = 60;  // seconds
  // The pauses last 5, 10, 20, 40 and then 60 seconds.
  for (float pause = 5;; pause = std::min(2 * pause, longestPause)) {
    if (co_await hasResponse_) {
      co_await Until([] { return Session::Current().IsInitialize; });
      NoteLogin();
      co_await Until(IsHome);
      const Future<bool> unawaited;
      // Answered beforehand, so that Compare takes the result for a late one and reloads by itself
      // if another save replaced this one.
      unawaited(false);
      CompareSaves(unawaited);
      co_await EndOf(comparing_);
      if (HasResponse()) break;  // else it has fallen silent
    }
    if (isOnlyCopyMissing_) {  // which may last
      co_await Until(IsQuiet);
      NorvaneServiceInfo::Instance()->DeliverServerRewards();
    }
    co_await RealSeconds(pause);
    RequestServerData();
  }
  co_await Until(IsQuiet);
  NorvaneServiceInfo::Instance()->DeliverServerRewards();  // gifts for a save that gives way would come once more
}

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

COMPONENT(Welcome)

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

void Welcome::Created() {
  SceneSingleton::Created();
  Listen(Input::Get().down, [this](const PointerEvent&) {
    const double now = Now(), pause = now - std::exchange(lastTouch_, now);
    if (Session::Current().IsLoading) return;
    if (pause > longUntouched) ComeBack();
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
  });
}

void Welcome::Frame(float) {
  const double now = Now();
  const bool wasAway = now - std::exchange(lastFrame_, now) > longAway;
  Session& session = Session::Current();
  if (wasAway || session.IsLoading) lastTouch_ = now;
  if (now - cameBack_ > longAway) session.PlayedUntil = 0;  // he has played here by now
  if (!wasAway || session.IsLoading) return;
  session.GameStep == GameStep::OutGame ? Travel::Get().Reload() : ComeBack();
}

void Welcome::ComeBack() {
  if (!HasServer(Server::Game) || Session::Current().IsLoading) return;
  NotePause();
  Stop();
  AskForNews();
  CatchUp();
}

void Welcome::NotePause() {
  cameBack_ = Now();
  Session::Current().PlayedUntil = UserDataManager::LastTouchTime();
}

void Welcome::NoteLoading() {
  if (Session::Current().PlayedUntil == 0) NotePause();
  isAccountCompared_ = isLoginNoted_ = false;
  PlatformLoginManager::Instance()->NoteLoading();
}

// ---- what is new ----

void Welcome::AskForNews(std::function<void(int)> updates) {
  isHeard_ = {};
  const auto read = [updates = std::move(updates), isHeard = isHeard_](const NorvaneInitCheckInfo* info) {
    isHeard(info || !HasServer(Server::Game));
    updates(info ? std::max(info->needUpdate, 0) : 0);
  };
  NorvaneService::Instance()->RequestInitGameInfo(false, read, 0);
}

Routine Welcome::Compare(Answer<bool> result, RoutineHandle before) {
  co_await EndOf(before);  // the player answers one question at a time
  PlatformLoginManager& account = *PlatformLoginManager::Instance();
  const NorvaneServiceInfo& news = *NorvaneServiceInfo::Instance();
  const bool isOrdered = news.isDeleted || !news.changeUserID.empty();
  Answer<Settled> ofAccount, ofDevice;
  if (!std::exchange(isAccountCompared_, true) || isOrdered)
    account.CheckPlatformLogin(ofAccount);
  else
    ofAccount(Settled::Done);
  const Settled first = co_await ofAccount;
  if (first == Settled::Silent) isAccountCompared_ = false;
  if (first == Settled::OtherSave)
    ofDevice(first);
  else
    account.CheckDevice(ofDevice);
  const Settled second = co_await ofDevice;
  const bool isOther = second == Settled::OtherSave, isLate = result.IsHere();
  const bool isSilent = !isOther && (first == Settled::Silent || second == Settled::Silent);
  if (isSilent || (isHeard_.IsHere() && !IsHeard())) {  // the server has fallen silent, or speaks again
    isHeard_ = {};
    isHeard_(!isSilent);
  }
  isOnlyCopyMissing_ = isSilent && first != Settled::Silent && account.IsPlayedHere();
  if (!isSilent) Session::Current().PlayedUntil = 0;
  result(isOther);
  if (isOther && isLate) Travel::Get().Reload();
}

void Welcome::NoteLogin() {
  if (IsHeard() && !std::exchange(isLoginNoted_, true)) NorvaneBigQ::SendLoginLog();
}

Routine Welcome::TellAll() {
  constexpr float longestPause = 60;  // seconds
  for (float pause = 5;; pause = std::min(2 * pause, longestPause)) {
    if (co_await isHeard_) {
      co_await Until([] { return Session::Current().IsInitialize; });
      NoteLogin();
      co_await Until(IsHome);
      const Answer<bool> unawaited;
      unawaited(false);
      CompareSaves(unawaited);
      co_await EndOf(comparing_);
      if (IsHeard()) break;  // else it has fallen silent
    }
    if (isOnlyCopyMissing_) {  // which may last
      co_await Until(IsQuiet);
      NorvaneServiceInfo::Instance()->HandOut();
    }
    co_await RealSeconds(pause);
    AskForNews();
  }
  co_await Until(IsQuiet);
  NorvaneServiceInfo::Instance()->HandOut();  // gifts for a save that gives way would come once more
}

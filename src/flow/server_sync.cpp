#include "flow/server_sync.h"

#include <algorithm>
#include <utility>

#include "engine/view/widgets/input.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "net/norvane_big_q.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/servers.h"
#include "platform/login_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_manager.h"
#include "tutorial/tutorial_manager.h"

COMPONENT(ServerSync)

namespace {
constexpr double minAbsenceSeconds = 601;             // a longer time between two frames counts as an absence
constexpr double minPlaySeconds = minAbsenceSeconds;  // after playing this long, the last absence is forgotten
// After a longer break between two touches, the game checks whether the player has played on another device.
constexpr double maxSecondsWithoutTouch = 60;
double GetSteadyTime() { return TimeManager::Instance()->clock.getSteadyTime(); }

// While the popup that locks the game is open, other popups wait behind it. But the game must still receive the
// server's data, because only the server can lift the lock.
bool IsGameLocked() { return IsPopupOpen("UIPopup_CheaterLock"); }

bool CanShowPopupInRestaurant() {
  if (IsGameLocked()) return true;
  const Session& session = Session::Current();
  return session.IsInRestaurant() && !OutGameManager::Instance()->OpenSequence() &&
         session.CurrentTutorial == TutorialType::None;
}
bool CanShowRewards() {
  return IsGameLocked() || (CanShowPopupInRestaurant() && UserDataManager::CanOpenAutomaticPopup());
}
}  // namespace

// ---- absences ----

void ServerSync::OnCreated() {
  SceneSingleton::OnCreated();
  Listen(Input::Get().down, [this](const PointerEvent&) {
    const double now = GetSteadyTime(), secondsWithoutTouch = now - idleStartTime_;
    idleStartTime_ = now;
    if (Session::Current().IsLoading) return;
    if (secondsWithoutTouch > maxSecondsWithoutTouch) OnPlayerReturned();
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(inUtc));
  });
}

void ServerSync::OnUpdate(float) {
  const double now = GetSteadyTime();
  const bool wasPlayerAway = now - lastFrameTime_ > minAbsenceSeconds;
  lastFrameTime_ = now;
  Session& session = Session::Current();
  if (wasPlayerAway || session.IsLoading) idleStartTime_ = now;
  const bool hasPlayedSinceReturn = now - returnTime_ > minPlaySeconds;
  if (hasPlayedSinceReturn) session.AbsenceStartTime = 0;
  if (!wasPlayerAway || session.IsLoading) return;
  const bool isInRestaurant = session.GameStep == GameStep::OutGame;
  if (isInRestaurant)
    SceneChanger::Get().ReloadGame();
  else
    OnPlayerReturned();
}

void ServerSync::OnPlayerReturned() {
  if (!HasServer(Server::Game) || Session::Current().IsLoading) return;
  RecordAbsence();
  StopBackgroundSync();
  RequestMailsAndVersionCheck();
  StartBackgroundSync();
}

// Remembers when the player last played on this device. If he must choose between two saves, the popup shows this time.
void ServerSync::RecordAbsence() {
  returnTime_ = GetSteadyTime();
  Session::Current().AbsenceStartTime = UserDataManager::LastTouchTime();
}

void ServerSync::OnGameLoading() {
  const bool hasAbsenceStart = Session::Current().AbsenceStartTime != 0;
  if (!hasAbsenceStart) RecordAbsence();
  isAccountChecked_ = isLoginLogSent_ = false;
  PlatformLoginManager::Instance()->ResetPostponedSaveChoices();
}

// ---- server data and saves ----

void ServerSync::RequestMailsAndVersionCheck(std::function<void(int versionUpdateState)> onResponse) {
  hasServerResponded_ = {};
  const auto onServerData = [onResponse = std::move(onResponse),
                             hasServerResponded = hasServerResponded_](const NorvaneInitCheckInfo* info) {
    const bool isPlayedWithoutServer = !HasServer(Server::Game);
    hasServerResponded(info || isPlayedWithoutServer);
    const int versionUpdateState = info ? std::max(info->needUpdate, 0) : 0;
    onResponse(versionUpdateState);
  };
  constexpr bool skipRequest = false;
  constexpr int tryCount = 0;
  NorvaneService::Instance()->RequestInitGameInfo(skipRequest, onServerData, tryCount);
}

Routine ServerSync::Compare(Future<bool> result, RoutineHandle previousComparison) {
  co_await UntilEnded(previousComparison);  // only one popup at a time may ask the player to choose a save
  PlatformLoginManager& loginManager = *PlatformLoginManager::Instance();
  const NorvaneServiceInfo& serverInfo = *NorvaneServiceInfo::Instance();
  const bool hasServerCommand = serverInfo.isPlayerDeleted || !serverInfo.changeUserID.empty();
  Future<SaveConflictResult> accountResult, deviceResult;
  if (!std::exchange(isAccountChecked_, true) || hasServerCommand)
    loginManager.CheckPlatformLogin(accountResult);
  else
    accountResult(SaveConflictResult::Done);
  const SaveConflictResult accountCheck = co_await accountResult;
  if (accountCheck == SaveConflictResult::NoResponse) isAccountChecked_ = false;
  if (accountCheck == SaveConflictResult::OtherSaveLoaded)
    deviceResult(accountCheck);
  else
    loginManager.CheckDevice(deviceResult);
  const SaveConflictResult deviceCheck = co_await deviceResult;
  const bool isOtherSaveLoaded = deviceCheck == SaveConflictResult::OtherSaveLoaded;
  const bool hasCallerTimedOut = result.HasValue();
  const bool hasNoResponse = !isOtherSaveLoaded && (accountCheck == SaveConflictResult::NoResponse ||
                                                    deviceCheck == SaveConflictResult::NoResponse);
  // Corrects `hasServerResponded_` if a server has stopped responding, or has started to respond again, after
  // RequestMailsAndVersionCheck was called.
  if (hasNoResponse || (hasServerResponded_.HasValue() && !HasResponse())) {
    hasServerResponded_ = {};
    hasServerResponded_(!hasNoResponse);
  }
  isOnlySaveServerMissing_ =
      hasNoResponse && accountCheck != SaveConflictResult::NoResponse && loginManager.HasNoOtherDevice();
  if (!hasNoResponse) Session::Current().AbsenceStartTime = 0;
  result(isOtherSaveLoaded);
  if (isOtherSaveLoaded && hasCallerTimedOut) SceneChanger::Get().ReloadGame();
}

void ServerSync::SendLoginLogOnce() {
  if (HasResponse() && !std::exchange(isLoginLogSent_, true)) NorvaneBigQ::SendLoginLog();
}

Routine ServerSync::RetryUntilSynced() {
  constexpr float maxRetryDelay = 60;  // seconds
  for (float delay = 5;; delay = std::min(2 * delay, maxRetryDelay)) {
    if (co_await hasServerResponded_) {
      co_await Until([] { return Session::Current().HasLoadedScene; });
      SendLoginLogOnce();
      co_await Until(CanShowPopupInRestaurant);
      const Future<bool> unusedResult;
      unusedResult(false);
      CompareSaves(unusedResult);
      co_await UntilEnded(comparison_);
      if (HasResponse()) break;  // otherwise the server has stopped responding during the comparison
    }
    if (isOnlySaveServerMissing_) {  // doesn't wait for the save server, which may be missing for a long time
      co_await Until(CanShowRewards);
      NorvaneServiceInfo::Instance()->ApplyReceivedServerData();
    }
    co_await RealSeconds(delay);
    RequestMailsAndVersionCheck();
  }
  co_await Until(CanShowRewards);
  // Delivers the rewards after the comparison of the saves. Otherwise, the player could lose them by choosing another
  // save.
  NorvaneServiceInfo::Instance()->ApplyReceivedServerData();
}

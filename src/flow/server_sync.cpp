#include "flow/server_sync.h"

#include <algorithm>
#include <utility>

#include "engine/view/widgets/input.h"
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
constexpr double maxFrameGap = 601;  // seconds between two frames; a longer gap counts as an absence
// Seconds between two touches. After a longer gap, the player may have played on another device.
constexpr double maxTouchGap = 60;
double GetSteadyTime() { return TimeManager::Instance()->clock.getSteadyTime(); }

bool IsInQuietRestaurant() {
  const Session& session = Session::Current();
  return session.IsInDiner() && !OutGameManager::Instance()->OpenSequence() &&
         session.CurrentTutorial == TutorialType::None;
}
bool CanShowRewards() { return IsInQuietRestaurant() && UserDataManager::CanInterrupt(); }
}  // namespace

// ---- absences ----

void ServerSync::OnCreated() {
  SceneSingleton::OnCreated();
  Listen(Input::Get().down, [this](const PointerEvent&) {
    const double now = GetSteadyTime(), touchGap = now - std::exchange(lastTouchTime_, now);
    if (Session::Current().IsLoading) return;
    if (touchGap > maxTouchGap) OnPlayerReturned();
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
  });
}

void ServerSync::Frame(float) {
  const double now = GetSteadyTime();
  const bool wasAway = now - std::exchange(lastFrameTime_, now) > maxFrameGap;
  Session& session = Session::Current();
  if (wasAway || session.IsLoading) lastTouchTime_ = now;
  if (now - returnTime_ > maxFrameGap) session.LastPlayedTime = 0;  // the player has played here since his return
  if (!wasAway || session.IsLoading) return;
  session.GameStep == GameStep::OutGame ? SceneChanger::Get().ReloadGame() : OnPlayerReturned();
}

void ServerSync::OnPlayerReturned() {
  if (!HasServer(Server::Game) || Session::Current().IsLoading) return;
  SaveAbsence();
  Stop();
  RequestServerData();
  RetryLater();
}

void ServerSync::SaveAbsence() {
  returnTime_ = GetSteadyTime();
  Session::Current().LastPlayedTime = UserDataManager::LastTouchTime();
}

void ServerSync::OnGameLoading() {
  if (Session::Current().LastPlayedTime == 0) SaveAbsence();
  isAccountChecked_ = isLoginLogSent_ = false;
  PlatformLoginManager::Instance()->ResetPostponedChoices();
}

// ---- server data and saves ----

void ServerSync::RequestServerData(std::function<void(int)> onResponse) {
  hasResponse_ = {};
  const auto onServerData = [onResponse = std::move(onResponse),
                             hasResponse = hasResponse_](const NorvaneInitCheckInfo* info) {
    hasResponse(info || !HasServer(Server::Game));
    onResponse(info ? std::max(info->needUpdate, 0) : 0);
  };
  NorvaneService::Instance()->RequestInitGameInfo(false, onServerData, 0);
}

Routine ServerSync::Compare(Future<bool> result, RoutineHandle previousComparison) {
  co_await UntilEnded(previousComparison);  // so that only one popup with a choice is open
  PlatformLoginManager& loginManager = *PlatformLoginManager::Instance();
  const NorvaneServiceInfo& serverInfo = *NorvaneServiceInfo::Instance();
  const bool hasServerCommand = serverInfo.isDeleted || !serverInfo.changeUserID.empty();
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
  // The server's state has changed since the last request.
  if (hasNoResponse || (hasResponse_.HasValue() && !HasResponse())) {
    hasResponse_ = {};
    hasResponse_(!hasNoResponse);
  }
  isOnlySaveServerMissing_ =
      hasNoResponse && accountCheck != SaveConflictResult::NoResponse && loginManager.HasNoOtherDevice();
  if (!hasNoResponse) Session::Current().LastPlayedTime = 0;
  result(isOtherSaveLoaded);
  if (isOtherSaveLoaded && hasCallerTimedOut) SceneChanger::Get().ReloadGame();
}

void ServerSync::SendLoginLogOnce() {
  if (HasResponse() && !std::exchange(isLoginLogSent_, true)) NorvaneBigQ::SendLoginLog();
}

Routine ServerSync::RetryUntilSynced() {
  constexpr float maxRetryDelay = 60;  // seconds
  for (float delay = 5;; delay = std::min(2 * delay, maxRetryDelay)) {
    if (co_await hasResponse_) {
      co_await Until([] { return Session::Current().HasLoadedScene; });
      SendLoginLogOnce();
      co_await Until(IsInQuietRestaurant);
      const Future<bool> unusedResult;
      unusedResult(false);
      CompareSaves(unusedResult);
      co_await UntilEnded(comparison_);
      if (HasResponse()) break;  // otherwise the server has stopped responding during the comparison
    }
    if (isOnlySaveServerMissing_) {  // the save server may be missing for long, so the rewards don't wait for it
      co_await Until(CanShowRewards);
      NorvaneServiceInfo::Instance()->DeliverServerRewards();
    }
    co_await RealSeconds(delay);
    RequestServerData();
  }
  co_await Until(CanShowRewards);
  // This waits until the saves are compared: rewards for a save that is then replaced would be granted again.
  NorvaneServiceInfo::Instance()->DeliverServerRewards();
}

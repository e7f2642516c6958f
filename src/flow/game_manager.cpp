/*
 * Takes the game from the title screen to a playable scene, later changes between restaurant and
 * battle, and reloads the game on request. StartGame and Reload both continue in LoadCommon, which
 * normally ends in SwitchTo. SwitchTo clears and unloads the old scene, loads the new one and lets
 * FinishSwitch start it. The current routine is kept in sceneChange_, so that a reload can wait
 * for its end. While Session's IsLoading is true, requests for another scene are dropped. If a
 * request gets no answer in time, a default result lets loading continue, and hasTimedOut_ tells
 * LoadCommon about it.
 */
#include "flow/game_manager.h"

#include "battle/stage/managers.h"
#include "engine/base/log.h"
#include "engine/files/key_value_store.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "flow/game_scene_manager.h"
#include "flow/loading_manager.h"
#include "flow/server_sync.h"
#include "foundation/runtime/load_list.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "media/shake_manager.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "net/asset_bundle_manager.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "net/servers.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "platform/login_manager.h"
#include "platform/notification_manager.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "restaurant/out_game_manager.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"
#include "tutorial/tutorial_manager.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/popup_manager.h"
#include "ui/frame/ui_manager.h"
#include "ui/screens/profile/support.h"

COMPONENT(GameManager)

namespace {
using ProgressCallback = std::function<void(float)>;

constexpr float gaugeMoveSeconds = 0.25f;  // the usual time in which the loading bar moves to its next value

// Loads the given managers one after another.
template <class... Managers>
Routine LoadAll(ProgressCallback progress) {
  // LoadAll isn't a coroutine: it calls each Instance() immediately and passes the list on. So the
  // managers must already exist when LoadAll is called, not just when their turn comes.
  return Function::ExecuteLoadList({Managers::Instance()...}, std::move(progress));
}

// Returns a callback that moves the loading bar from `startRatio` to `endRatio`, while `progress` rises from 0 to 1.
ProgressCallback MakeLoadingGaugeCallback(float startRatio, float endRatio, float moveSeconds = gaugeMoveSeconds) {
  return [=](float progress) {
    // Example: for the section from 0.4 to 0.5, a progress of 0.5 moves the bar to 0.45. Callers
    // pass adjoining sections, so that the bar doesn't jump back between two steps.
    LoadingManager::Instance()->SetUILoadingGauge(Lerp(startRatio, endRatio, progress), moveSeconds);
  };
}

Routine LoadScene(SceneType scene, float startGaugeRatio, float endGaugeRatio, float moveSeconds = gaugeMoveSeconds) {
  const char* sceneName = GameSceneManager::GetSceneName(scene);
  Log("OnLoad - {} Scene Start", sceneName);
  co_await GameSceneManager::Instance()->LoadGameScene(
      scene, MakeLoadingGaugeCallback(startGaugeRatio, endGaugeRatio, moveSeconds));
  Log("OnLoad - {} Scene End", sceneName);
}
}  // namespace

void GameManager::OnGameStart(World& world) {
  Log("OnGameStart Start");
  CreateObject("templates/scenes/DontDestroyScene", world.Root());
}

void GameManager::OnCreated() {
  SceneSingleton::OnCreated();
  static constexpr float initProgress = 0;
  // These callbacks let other code change the scene through SceneChanger. They look up Instance()
  // when they are called and don't keep a pointer to this object.
  SceneChanger::Get().ChangeToBattle = [](const BattleSetup& setup) {
    Instance()->OnLoadInGameData(setup, initProgress);
  };
  SceneChanger::Get().ChangeToRestaurant = [] { Instance()->OnLoadOutGameData(initProgress); };
  SceneChanger::Get().ReloadGame = [] { Instance()->ReloadInGame(); };
  // Reload waits for the routine in sceneChange_, so each routine that loads or changes scenes
  // must be stored there.
  sceneChange_ = Start(StartGame());
}

// ---- servers and services ----

template <class T>
Future<T> GameManager::RequestWithTimeout(const std::function<void(Future<T>)>& sendRequest, T defaultResult) {
  // The copies of this Future share one result. Whoever sets it first, the service or the timeout,
  // wakes the caller that awaits the returned copy.
  const Future<T> result;
  sendRequest(result);
  const auto hasResponse = [result] { return result.HasValue(); };
  const auto setDefaultResult = [result, defaultResult] { result(defaultResult); };
  Start(WaitForResponseOrSetDefault(hasResponse, setDefaultResult));
  return result;
}

// Checks once per frame whether the response has arrived. If the time runs out first, it sets the
// default result, so that the awaiting routine can't hang forever.
Routine GameManager::WaitForResponseOrSetDefault(std::function<bool()> hasResponse,
                                                 std::function<void()> setDefaultResult) {
  const auto getTimeoutSeconds = [this] {
    // The shorter of the two timeouts counts: with 10 s and 6 s, the wait ends after 6 s. The loop
    // asks again before each frame, so a changed timeout takes effect during the wait.
    return std::min(GetTimeout(Server::Game, maxResponseSeconds), GetTimeout(Server::Save, maxResponseSeconds));
  };
  float waitedSeconds = 0;
  while (waitedSeconds < getTimeoutSeconds()) {
    co_await NextFrame();
    if (hasResponse()) co_return;
    const UIPopupManager* popups = UIPopupManager::Instance();
    const bool isPopupOpen = popups && popups->OpenPopupCount() > 0;
    // Time with an open popup doesn't count, because the player may need it to read or answer. The
    // real frame time is used, since game time stands still while time.scale is 0.
    if (!isPopupOpen) waitedSeconds += GetWorld().time.realFrameSeconds;
  }
  LogWarning("A server or service doesn't respond. The game continues without it");
  // The flag is shared by all requests made through RequestWithTimeout. A sign-in that times out
  // therefore also makes LoadCommon skip the comparison of saves and start the background sync.
  hasTimedOut_ = true;
  setDefaultResult();
}

// ---- the start ----

Future<int> GameManager::RequestMailsAndVersionCheck() {
  // Forgets timeouts of an earlier start, so that after a reload LoadCommon judges the servers by
  // the new requests.
  hasTimedOut_ = false;
  return RequestWithTimeout<int>([](auto result) { ServerSync::Instance()->RequestMailsAndVersionCheck(result); }, 0);
}

Routine GameManager::StartGame() {
  LoadingManager& loadingManager = *LoadingManager::Instance();
  // These two come first because the loading screen is needed for everything that follows. The
  // progress callback is empty, as there is no bar to move yet.
  co_await LoadAll<LocalizeManager, LoadingManager>({});
  loadingManager.SetLoading(true);
  loadingManager.SetActiveUILoading(true);
  co_await NextFrame();  // shows the title before the loading begins

  // Signs the player in while the game loads.
  constexpr bool isSignedInByDefault = false;
  // Not awaited here, so loading goes on during the sign-in. LoadCommon waits for the result
  // before it can show a popup or compare saves.
  isSignedIn_ =
      RequestWithTimeout<bool>([](auto result) { GooglePlayGame::Instance()->Login(result); }, isSignedInByDefault);

  NorvaneService::Instance()->Load();
  versionUpdateState_ = co_await RequestMailsAndVersionCheck();
  // The update popup leads to the app store, so it is meant for installations by Google Play or
  // the system's package installer. For others, 0 keeps LoadCommon from opening it.
  if (installer != "com.android.vending" && installer != "com.google.android.packageinstaller") versionUpdateState_ = 0;

  Log("DontDestory Load Start");
  co_await LoadAll<LogManager, TimeManager, NotificationManager, GameSceneManager>(MakeLoadingGaugeCallback(0, 0.25f));
  Log("DontDestory Load End");
  Log("ThirdParty Services Setting Start");
  co_await LoadAll<Analytics, AdsManager>(MakeLoadingGaugeCallback(0.25f, 0.4f));
  Log("ThirdParty Services Setting Complete");
  Log("DontDestory Data Load Start");
  // Turns the callback of LoadAssetBundle into something the routine can await. The config and
  // table managers start loading only after the packs are there.
  Future<bool> arePacksLoaded;
  AssetBundleManager::Instance()->LoadAssetBundle([arePacksLoaded] { arePacksLoaded(true); });
  co_await arePacksLoaded;
  co_await LoadAll<GameConfigManager, TableDataManager>(MakeLoadingGaugeCallback(0.4f, 0.5f));
  Log("DontDestory Data Load End");
  Log("OnGameStart End");
  loadingManager.SetUILoadingGauge(0.5f, gaugeMoveSeconds);
  constexpr bool isReload = false;
  co_await LoadCommon(isReload);
}

Routine GameManager::LoadCommon(bool isReload) {
  Log("{}", isReload ? "OnReload Scene Start" : "OnLoad Scene Start");
  co_await LoadScene(SceneType::Common, 0.5f, 0.55f, 0.1f);
  Log("CommonManager Load Start");
  const Object& common = *GameSceneManager::Instance()->GetScene(SceneType::Common);
  // The managers to load are found in the scene's tree, so a new manager in the Common scene is
  // loaded without a change here. The scene must be loaded before this line.
  co_await Function::ExecuteLoadList(common.GetAllInTree<BaseManager>(), MakeLoadingGaugeCallback(0.55f, 0.75f));

  // Only the end of the sign-in matters here, not its result. A reload doesn't sign in again and
  // uses the same Future.
  co_await isSignedIn_;
  // A timeout gives 0, which means no popup. A reload doesn't update this value, so it keeps the
  // one from StartGame.
  if (versionUpdateState_ >= 1) {
    Future<int> choice;
    UIPopup_UpdateNotify::Open(versionUpdateState_)->SetCallback(choice);
    if (co_await choice != 1) co_return;  // the player has opened the app store
  }

  ServerSync& serverSync = *ServerSync::Instance();
  serverSync.OnGameLoading();
  // The order of the conditions matters: the saves are compared only if the server has answered in
  // time. If the comparison itself times out, it counts as false, and the check below then starts
  // the background sync.
  if (!hasTimedOut_ && serverSync.HasResponse() &&
      co_await RequestWithTimeout<bool>([&](auto result) { serverSync.CompareSaves(result); }, false)) {
    // The outcome is ignored: the game reloads even if the device couldn't be updated. The routine
    // must then end, because Reload waits for it before doing anything.
    co_await RequestWithTimeout<Outcome>([](auto result) { PlatformLoginManager::Instance()->UpdateDevice(result); },
                                         Outcome::NoResponse);
    ReloadInGame();
    co_return;
  }
  if (hasTimedOut_ || !serverSync.HasResponse())
    serverSync.StartBackgroundSync();  // repeats the requests that had no response

  if (UserDataManager::IsFirstUser()) NotificationManager::Instance()->CheckPermissionStatus();
  // Until the first-stage tutorial is cleared, the game starts directly in the selected battle.
  // The 0.75 is where the managers of the Common scene left the loading bar.
  if (UserDataManager::IsClearTutorial(TutorialType::Tutorial_FirstStage_Direct))
    co_await SwitchTo(GameStep::OutGame, {}, 0.75f);
  else
    co_await SwitchTo(GameStep::InGame,
                      {StageType::Normal, UserDataManager::SelectedChapterNo(), UserDataManager::SelectedStageNo()},
                      0.75f);
}

// ---- switching between restaurant and battle ----

void GameManager::OnLoadInGameData(const BattleSetup& setup, float initProgress) {
  // A request during loading is dropped, not queued, so that two switches don't load and unload
  // scenes at the same time.
  if (!Session::Current().IsLoading) sceneChange_ = Start(SwitchTo(GameStep::InGame, setup, initProgress));
}

void GameManager::OnLoadOutGameData(float initProgress) {
  if (!Session::Current().IsLoading) sceneChange_ = Start(SwitchTo(GameStep::OutGame, {}, initProgress));
}

void GameManager::ClearGameManager() {
  // A TutorialManager may be absent at this point. The other managers used here must exist.
  if (TutorialManager::IsInstance()) TutorialManager::Instance()->Clear();
  UIManager::Instance()->SetUI(GameStep::None);
  UIPopupManager::Instance()->Clear();
  SoundManager::Instance()->Clear();
  GetWorld().time.scale = 1;  // a popup may have paused the game
}

void GameManager::SaveTimeAndClearBattle() {
  UserDataManager::SetLastOfflineTime(TimeManager::GetCurrentTime(inLocalTime));
  InGameManager::Instance()->Clear();
}

void GameManager::SaveAndClearRestaurant() {
  UserDataManager::UserResourceData.SyncDelayedCurrency();  // adds the rewards whose icons are still flying
  UserDataManager::SetLastOfflineTime(TimeManager::GetCurrentTime(inLocalTime));
  OutGameManager::Instance()->Clear();
}

// Example for the bar: a switch that begins at 0 unloads the old scene up to 0.5 and loads the new
// one up to 0.8. At the start of the game no old scene is loaded, so loading goes from 0.75 to
// 0.8.
Routine GameManager::SwitchTo(GameStep step, BattleSetup setup, float initProgress) {
  Session& session = Session::Current();
  const bool isToBattle = step == GameStep::InGame;
  // Removes the callback of an earlier battle that couldn't be loaded.
  if (isToBattle) SceneChanger::Get().onBattleLoaded = nullptr;
  const bool mustLeaveScene = !session.IsLoading;  // false when the game starts or reloads
  // At a start or reload, the caller has already shown the loading screen, and there is no running
  // scene to leave.
  if (mustLeaveScene) {
    session.IsLoading = true;
    LoadingManager::Instance()->SetLoading(false);
    LoadingManager::Instance()->SetActiveUILoading(true);
    session.PrevGameStep = session.GameStep;
    session.GameStep = GameStep::None;
    if (isToBattle) {
      session.IsLastClearStage = false;
      session.LastStageType = setup.stageType;
      session.LastChapterNo = setup.chapterNo;
      session.LastStageNo = setup.stageNo;
      session.LastStageTime = 0;
    }
    ClearGameManager();
  }

  // The scene to be loaded isn't skipped: going from one battle to the next also unloads the
  // battle scene and loads it afresh.
  for (const SceneType oldScene : {SceneType::InGame, SceneType::OutGame}) {
    if (!GameSceneManager::Instance()->IsSceneLoaded(oldScene)) continue;
    if (oldScene == SceneType::InGame)
      SaveTimeAndClearBattle();
    else
      SaveAndClearRestaurant();
    EffectManager::Instance()->Clear();
    co_await GameSceneManager::Instance()->UnloadGameScene(oldScene, MakeLoadingGaugeCallback(initProgress, 0.5f));
    initProgress = 0.5f;
  }

  const SceneType scene = isToBattle ? SceneType::InGame : SceneType::OutGame;
  co_await LoadScene(scene, initProgress, 0.8f);
  if (isToBattle)
    co_await InGameManager::Instance()->OnLoad(MakeLoadingGaugeCallback(0.8f, 0.9f));
  else
    co_await OutGameManager::Instance()->OnLoad(MakeLoadingGaugeCallback(0.8f, 0.9f));
  co_await Seconds(0.2f);
  if (isToBattle) InGameManager::Instance()->SetStage(setup);
  co_await FinishSwitch(step);
  if (!isToBattle) co_return;
  // Takes the callback out before calling it, so that it runs once, even if it starts another
  // battle. SwitchTo clears it at the beginning, so it must be set after the switch has begun.
  const std::function<void()> onBattleLoaded = std::exchange(SceneChanger::Get().onBattleLoaded, nullptr);
  // FinishSwitch has already set IsLoading to false, so this nested switch leaves the battle like
  // a normal one, with the bar starting again at 0.
  if (!InGameStage::IsInstance())
    co_await SwitchTo(GameStep::OutGame, {}, 0);  // the stage doesn't exist
  else if (onBattleLoaded)
    onBattleLoaded();
}

// Starts the restaurant or the battle after loading, and hides the loading screen.
Routine GameManager::FinishSwitch(GameStep step) {
  Session& session = Session::Current();
  GetWorld().time.scale = 1;
  Log("GameManager LoadComplete Start");
  LoadingManager::Instance()->SetUILoadingGauge(1, gaugeMoveSeconds);
  // The bar needs 0.25 s to reach its end, so it is seen full before the loading screen
  // disappears.
  co_await Seconds(0.4f);
  Log("GameManager LoadComplete End");
  session.GameStep = step;
  SoundManager::Instance()->LoadAudio(step, {});
  QuestManager::Instance()->ResetChapterAchievement();

  const auto showUI = [step] { UIManager::Instance()->SetUI(step); };
  if (step == GameStep::InGame) {
    // The subscriptions end with this block, so the listeners react only to a signal emitted
    // during LoadProcessComplete.
    const Subscription uiSubscription = InGameManager::Instance()->battleStarting.Listen(showUI);
    const Subscription tutorialSubscription = InGameManager::Instance()->battleStarting.Listen(
        [] { TutorialManager::Instance()->OnBattleStarted(*InGameStage::Instance()); });
    InGameManager::Instance()->LoadProcessComplete();
  } else {
    const Subscription uiSubscription = OutGameManager::Instance()->roomLoaded.Listen(showUI);
    OutGameManager::Instance()->LoadProcessComplete();
  }
  LoadingManager::Instance()->SetActiveUILoading(false);
  session.IsLoading = false;
  InitializeComplete();
  if (step == GameStep::OutGame && UserDataManager::IsCheater() == 1) UIPopup_CheaterLock::Open();
}

// After a start or reload of the game, tells all managers that loading is complete.
void GameManager::InitializeComplete() {
  Session& session = Session::Current();
  const bool isFirstScene = !session.HasLoadedScene;
  // Reload replaces the Session, which resets HasLoadedScene. So this part runs once per start or
  // reload, not at each change between restaurant and battle.
  if (!isFirstScene) return;
  session.HasLoadedScene = true;
  if (UserDataManager::IsFirstUser()) {
    KeyValueStore::Get().SetInt("First", TimeManager::GetCurrentTime(inLocalTime));
    KeyValueStore::Get().FlushInBackground();
    Analytics::SendEvent("sng_custom_firstuser");
  }
  // Covers the Common scene and the tree in which this GameManager itself lives. Managers of the
  // restaurant or battle scene aren't included.
  for (const Object* scene : {GameSceneManager::Instance()->GetScene(SceneType::Common), Owner().Parent()})
    for (BaseManager* manager : scene->GetAllInTree<BaseManager>()) manager->LoadComplete();
  if (!ServerSync::Instance()->IsSyncingInBackground())
    NorvaneServiceInfo::Instance()->ApplyReceivedServerData();  // otherwise, ServerSync applies the data later
  ServerSync::Instance()->SendLoginLogOnce();
  constexpr bool isLevelUp = false, mustUpload = false;
  GameCallbacks::Get().CheckSaveInterval(isLevelUp, mustUpload);
}

// ---- reloading ----

void GameManager::ReloadInGame() {
  // Further requests are ignored until Reload clears the flag.
  if (isReloading_) return;
  isReloading_ = true;
  sceneChange_ = Start(Reload());
}

Routine GameManager::Reload() {
  // Lets a running scene change finish, so that no half-loaded scene is cleared. Start must run
  // Reload up to this line before it returns, because ReloadInGame then stores the new routine in
  // sceneChange_, and Reload would wait for itself.
  co_await UntilEnded(sceneChange_);
  ServerSync::Instance()->StopBackgroundSync();
  Session& session = Session::Current();
  if (session.GameStep == GameStep::OutGame) OutGameManager::Instance()->Clear();
  if (session.GameStep == GameStep::InGame) InGameManager::Instance()->Clear();
  // `session` is a reference to the current Session, so the old values must be copied before the
  // reset. In the new Session IsLoading is true, so SwitchTo skips leaving a scene.
  const Session previousSession = session;
  session = Session();
  session.PrevGameStep = previousSession.PrevGameStep;
  session.AbsenceStartTime = previousSession.AbsenceStartTime;
  Log("Reload Start");
  constexpr bool isTitle = true;
  LoadingManager::Instance()->SetLoading(isTitle);
  LoadingManager::Instance()->SetActiveUILoading(true);
  ClearGameManager();
  UserDataManager::Instance()->SaveAll();  // includes changes that would be saved later
  KeyValueStore::Get().FlushInBackground();
  co_await GameSceneManager::Instance()->Reload();
  LoadingManager::Instance()->SetUILoadingGauge(0.5f, gaugeMoveSeconds);
  // The loaded save may belong to another player, for whom the server has other mails.
  co_await RequestMailsAndVersionCheck();
  // Must be cleared before LoadCommon, which may call ReloadInGame again if the comparison of
  // saves asks for it. Otherwise that call would be ignored, and the game would stay on the
  // loading screen.
  isReloading_ = false;
  constexpr bool isReload = true;
  co_await LoadCommon(isReload);
}

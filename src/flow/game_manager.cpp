#include "flow/game_manager.h"

#include "battle/stage/managers.h"
#include "engine/base/log.h"
#include "engine/files/store.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "flow/game_scene_manager.h"
#include "flow/loading_manager.h"
#include "flow/welcome.h"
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
#include "platform/account.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "platform/notification_manager.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/hooks.h"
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
using Progress = std::function<void(float)>;

// Loads these managers, one after the other.
template <class... Managers>
Routine LoadAll(Progress progress) {
  return Function::ExecuteLoadList({Managers::Instance()...}, std::move(progress));
}

// Moves the gauge from one place to another while a step goes on.
Progress Gauge(float from, float to, float seconds = 0.25f) {
  return [=](float progress) { LoadingManager::Instance()->SetUILoadingGauge(Lerp(from, to, progress), seconds); };
}

Routine LoadScene(SceneType scene, float from, float to, float seconds = 0.25f) {
  const char* name = GameSceneManager::GetSceneName(scene);
  Log("OnLoad - {} Scene Start", name);
  co_await GameSceneManager::Instance()->LoadGameScene(scene, Gauge(from, to, seconds));
  Log("OnLoad - {} Scene End", name);
}
}  // namespace

void GameManager::OnGameStart(World& world) {
  Log("OnGameStart Start");
  Make("templates/scenes/DontDestroyScene", world.Root());
}

void GameManager::OnCreated() {
  SceneSingleton::OnCreated();
  Travel::Get().ToBattle = [](const BattleSetup& call) { Instance()->OnLoadInGameData(call, 0); };
  Travel::Get().ToRestaurant = [] { Instance()->OnLoadOutGameData(0); };
  Travel::Get().Reload = [] { Instance()->ReloadInGame(); };
  way_ = Start(StartUp());
}

// ---- those outside ----

template <class T>
Future<T> GameManager::Ask(const std::function<void(Future<T>)>& question, T silence) {
  const Future<T> answer;
  question(answer);
  Start(GiveUp([answer] { return answer.HasValue(); }, [answer, silence] { answer(silence); }));
  return answer;
}

Routine GameManager::GiveUp(std::function<bool()> isAnswered, std::function<void()> answer) {
  for (float waited = 0; waited < std::min(GetTimeout(Server::Game, patience), GetTimeout(Server::Save, patience));) {
    co_await NextFrame();
    if (isAnswered()) co_return;
    const UIPopupManager* popups = UIPopupManager::Instance();
    if (!popups || popups->OpenPopupCount() == 0) waited += GetWorld().time.realFrame;
  }
  LogWarning("A service doesn't answer. The game goes on without it");
  hasWaited_ = true;
  answer();
}

// ---- the start ----

Future<int> GameManager::CheckIn() {
  hasWaited_ = false;
  return Ask<int>([](auto answer) { ServerSync::Instance()->RequestServerData(answer); }, 0);
}

Routine GameManager::StartUp() {
  LoadingManager& screen = *LoadingManager::Instance();
  co_await LoadAll<LocalizeManager, LoadingManager>({});
  screen.SetLoading(true);
  screen.SetActiveUILoading(true);
  co_await NextFrame();  // the title can be drawn before the work begins

  // The games service is asked meanwhile; whatever it answers, the game goes on.
  signedIn_ = Ask<bool>([](auto answer) { GooglePlayGame::Instance()->Login(answer); }, false);

  NorvaneService::Instance()->Load();
  versionUpdateState_ = co_await CheckIn();
  if (installer != "com.android.vending" && installer != "com.google.android.packageinstaller") versionUpdateState_ = 0;

  Log("DontDestory Load Start");
  co_await LoadAll<LogManager, TimeManager, NotificationManager, GameSceneManager>(Gauge(0, 0.25f));
  Log("DontDestory Load End");
  Log("ThirdParty Services Setting Start");
  co_await LoadAll<Analytics, AdsManager>(Gauge(0.25f, 0.4f));
  Log("ThirdParty Services Setting Complete");
  Log("DontDestory Data Load Start");
  Future<bool> packsCame;
  AssetBundleManager::Instance()->LoadAssetBundle([packsCame] { packsCame(true); });
  co_await packsCame;
  co_await LoadAll<GameConfigManager, TableDataManager>(Gauge(0.4f, 0.5f));
  Log("DontDestory Data Load End");
  Log("OnGameStart End");
  screen.SetUILoadingGauge(0.5f, 0.25f);
  co_await LoadCommon(false);
}

Routine GameManager::LoadCommon(bool isReload) {
  Log("{}", isReload ? "OnReload Scene Start" : "OnLoad Scene Start");
  co_await LoadScene(SceneType::Common, 0.5f, 0.55f, 0.1f);
  Log("CommonManager Load Start");
  const Object& common = *GameSceneManager::Instance()->GetScene(SceneType::Common);
  co_await Function::ExecuteLoadList(common.All<AnyManager>(), Gauge(0.55f, 0.75f));

  co_await signedIn_;
  if (versionUpdateState_ >= 1) {
    Future<int> choice;
    UIPopup_UpdateNotify::Open(versionUpdateState_)->SetCallback(choice);
    if (co_await choice != 1) co_return;  // the player has gone to the store
  }

  ServerSync& welcome = *ServerSync::Instance();
  welcome.NoteLoading();
  if (!hasWaited_ && welcome.HasResponse() &&
      co_await Ask<bool>([&](auto answer) { welcome.CompareSaves(answer); }, false)) {
    co_await Ask<Outcome>([](auto answer) { PlatformLoginManager::Instance()->UpdateDevice(answer); },
                          Outcome::NoResponse);
    ReloadInGame();
    co_return;
  }
  if (hasWaited_ || !welcome.HasResponse()) welcome.RetryLater();  // with whatever wasn't answered in time

  if (UserDataManager::IsFirstUser()) NotificationManager::Instance()->CheckPermissionStatus();
  if (UserDataManager::IsClearTutorial(TutorialType::Tutorial_FirstStage_Direct))
    co_await SwitchTo(GameStep::OutGame, {}, 0.75f);
  else
    co_await SwitchTo(GameStep::InGame,
                      {StageType::Normal, UserDataManager::SelectedChapterNo(), UserDataManager::SelectedStageNo()},
                      0.75f);
}

// ---- from one half to the other ----

void GameManager::OnLoadInGameData(const BattleSetup& call, float initProgress) {
  if (!Session::Current().IsLoading) way_ = Start(SwitchTo(GameStep::InGame, call, initProgress));
}

void GameManager::OnLoadOutGameData(float initProgress) {
  if (!Session::Current().IsLoading) way_ = Start(SwitchTo(GameStep::OutGame, {}, initProgress));
}

void GameManager::ClearGameManager() {
  if (TutorialManager::IsInstance()) TutorialManager::Instance()->Clear();
  UIManager::Instance()->SetUI(GameStep::None);
  UIPopupManager::Instance()->Clear();
  SoundManager::Instance()->Clear();
  GetWorld().time.scale = 1;  // a popup may have stopped it
}

void GameManager::LeaveBattle() {
  UserDataManager::SetLastOfflineTime(TimeManager::GetCurrentTime(false));
  InGameManager::Instance()->Clear();
}

void GameManager::LeaveRestaurant() {
  UserDataManager::UserResourceData.SyncDelayedCurrency();  // what still flies has arrived
  UserDataManager::SetLastOfflineTime(TimeManager::GetCurrentTime(false));
  OutGameManager::Instance()->Clear();
}

Routine GameManager::SwitchTo(GameStep step, BattleSetup call, float initProgress) {
  Session& session = Session::Current();
  const bool toBattle = step == GameStep::InGame;
  if (toBattle) Travel::Get().onBattleLoaded = nullptr;  // of a way that led nowhere
  if (!session.IsLoading) {                              // the first half after a start has nothing to leave
    session.IsLoading = true;
    LoadingManager::Instance()->SetLoading(false);
    LoadingManager::Instance()->SetActiveUILoading(true);
    session.PrevGameStep = session.GameStep;
    session.GameStep = GameStep::None;
    if (toBattle) {
      session.IsLastClearStage = false;
      session.LastStageType = call.stageType;
      session.LastChapterNo = call.chapterNo;
      session.LastStageNo = call.stageNo;
      session.LastStageTime = 0;
    }
    ClearGameManager();
  }

  for (const SceneType left : {SceneType::InGame, SceneType::OutGame}) {
    if (!GameSceneManager::Instance()->IsSceneLoaded(left)) continue;
    if (left == SceneType::InGame)
      LeaveBattle();
    else
      LeaveRestaurant();
    EffectManager::Instance()->Clear();
    co_await GameSceneManager::Instance()->UnloadGameScene(left, Gauge(initProgress, 0.5f));
    initProgress = 0.5f;
  }

  const SceneType scene = toBattle ? SceneType::InGame : SceneType::OutGame;
  co_await LoadScene(scene, initProgress, 0.8f);
  if (toBattle)
    co_await InGameManager::Instance()->OnLoad(Gauge(0.8f, 0.9f));
  else
    co_await OutGameManager::Instance()->OnLoad(Gauge(0.8f, 0.9f));
  co_await Seconds(0.2f);
  if (toBattle) InGameManager::Instance()->SetStage(call);
  co_await Finish(step);
  if (!toBattle) co_return;
  const std::function<void()> stands = std::exchange(Travel::Get().onBattleLoaded, nullptr);
  if (!InGameStage::IsInstance())
    co_await SwitchTo(GameStep::OutGame, {}, 0);  // there is no such battle
  else if (stands)
    stands();
}

// The common end of every switch.
Routine GameManager::Finish(GameStep step) {
  Session& session = Session::Current();
  GetWorld().time.scale = 1;
  Log("GameManager LoadComplete Start");
  LoadingManager::Instance()->SetUILoadingGauge(1, 0.25f);
  co_await Seconds(0.4f);
  Log("GameManager LoadComplete End");
  session.GameStep = step;
  SoundManager::Instance()->LoadAudio(step, {});
  QuestManager::Instance()->ResetChapterAchievement();

  const auto show = [step] { UIManager::Instance()->SetUI(step); };
  if (step == GameStep::InGame) {
    const Subscription shown = InGameManager::Instance()->stageLoaded.Listen(show);
    const Subscription taught = InGameManager::Instance()->stageLoaded.Listen(
        [] { TutorialManager::Instance()->OnBattleStarted(*InGameStage::Instance()); });
    InGameManager::Instance()->LoadProcessComplete();
  } else {
    const Subscription shown = OutGameManager::Instance()->stageLoaded.Listen(show);
    OutGameManager::Instance()->LoadProcessComplete();
  }
  LoadingManager::Instance()->SetActiveUILoading(false);
  session.IsLoading = false;
  InitializeComplete();
  if (step == GameStep::OutGame && UserDataManager::IsCheater() == 1) UIPopup_CheaterLock::Open();
}

// Once after a start or a reload, when the first half stands.
void GameManager::InitializeComplete() {
  Session& session = Session::Current();
  if (session.IsInitialize) return;
  session.IsInitialize = true;
  if (UserDataManager::IsFirstUser()) {
    Store::Get().SetInt("First", TimeManager::GetCurrentTime(false));
    Store::Get().Flush();
    Analytics::SendEvent("sng_custom_firstuser");
  }
  for (const Object* scene : {GameSceneManager::Instance()->GetScene(SceneType::Common), Owner().Parent()})
    for (AnyManager* manager : scene->All<AnyManager>()) manager->LoadComplete();
  if (!ServerSync::Instance()->IsCatchingUp())
    NorvaneServiceInfo::Instance()->DeliverServerRewards();  // else Welcome does so later
  ServerSync::Instance()->NoteLogin();
  Hooks::Get().CheckSaveInterval(false, false);
}

// ---- anew ----

void GameManager::ReloadInGame() {
  if (isReloading_) return;
  isReloading_ = true;
  way_ = Start(Reload());
}

Routine GameManager::Reload() {
  co_await EndOf(way_);
  ServerSync::Instance()->Stop();
  Session& session = Session::Current();
  if (session.GameStep == GameStep::OutGame) OutGameManager::Instance()->Clear();
  if (session.GameStep == GameStep::InGame) InGameManager::Instance()->Clear();
  const Session before = session;
  session = Session();
  session.PrevGameStep = before.PrevGameStep;
  session.PlayedUntil = before.PlayedUntil;
  Log("Reload Start");
  LoadingManager::Instance()->SetLoading(true);
  LoadingManager::Instance()->SetActiveUILoading(true);
  ClearGameManager();
  UserDataManager::Instance()->SaveAll();  // what was changed a moment ago, too
  Store::Get().Flush();
  co_await GameSceneManager::Instance()->Reload();
  LoadingManager::Instance()->SetUILoadingGauge(0.5f, 0.25f);
  co_await CheckIn();  // he was away, or is another one, who has mails of his own
  isReloading_ = false;
  co_await LoadCommon(true);
}

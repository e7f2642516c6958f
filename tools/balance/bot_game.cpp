#include "tools/balance/bot_game.h"

#include <fmt/format.h>

#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/dungeons/placed_monsters.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/files/assets.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "net/rank_data_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/saving/game_callbacks.h"
#include "players/battle.h"
#include "players/player.h"
#include "restaurant/out_game_stage.h"
#include "shop/packages.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"

namespace {
constexpr double firstDay = 1767571200;                     // midnight before a Monday, in seconds since 1970
constexpr double frameTime = 1 / 30., longFrameTime = 0.1;  // seconds

// Returns the value for BattleResult::dungeonDamage, or 0 if the battle isn't in a daily dungeon.
float GetDungeonDamage(const InGameStage& stage, const BattleResult& fight) {
  const auto* dungeon = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(stage.Spawner);
  if (!dungeon) return 0;
  if (fight.isWon) return 1 / std::max(fight.timeRatio, 0.01f);
  const MonsterController* target = dungeon->Target();
  return target ? 1 - target->HP->HPRatio() : float(dungeon->KillCount) / float(std::max(dungeon->AllMonsterCount, 1));
}

int CountVisibleMonsters(const InGameStage& stage) {
  const Rect field = stage.Camera->GetVisibleField();
  return int(std::ranges::count_if(stage.Spawner->GetMonsters(), [&](const Handle<MonsterController>& monster) {
    return monster && monster->Owner().IsActive() && field.Contains(monster->GetFeetPosition());
  }));
}
}  // namespace

// The listener hides the infos of the log, so that only warnings and errors are printed.
BotEnvironment::BotEnvironment()
    : infoFilter_([](LogLevel level, std::string_view) { return level == LogLevel::Log; }),
      tables_(TableDataManager::ReadFolder(AssetPath("tables"))) {
  for (const auto& table : tables_) table->Initialize();
  Settings::Get().Open(GetDataPath("settings.json"));
  // Snapshots are encrypted with this key.
  Settings::Get().AddMissingSetting(GameSettings::saveServerKey.name, std::string(32, 'b'));
}

BotGame::BotGame(uint64_t seed, const Snapshot& snapshot) : offlineTime_(snapshot.day * TimeManager::Day) {
  world.random.Seed(seed);
  // There are no screens, and nothing is sent to servers.
  GameCallbacks::Get() = {};
  Popups::Get() = {};
  Object& root = world.Root();
  const auto now = [this] { return firstDay + Now(); };
  root.Add<TimeManager>().clock = {now, [] { return 0.0; }, now};
  root.Add<GameConfigManager>().Load();
  root.Add<EffectManager>();
  root.Add<InputManager>();
  root.Add<AdsManager>().builtInAdvertSeconds = 0;
  root.Add<RankDataManager>();
  Session::Current().GameStep = GameStep::OutGame;
  Session::Current().IsLoading = false;

  UserDataManager& data = root.Add<UserDataManager>();
  data.Load();
  if (!snapshot.parts.empty()) {
    data.SetAllData(snapshot.parts);
    data.Load();
  }
  // These tutorials start in a save for build/hand, unless the bot has already used what they explain.
  SetTutorialsDone({TutorialType::Tutorial_Attendance, TutorialType::Tutorial_RecruitHero_Special,
                    TutorialType::Tutorial_Dungeon, TutorialType::Tutorial_ChapterOpen,
                    TutorialType::Tutorial_InfinityTower, TutorialType::Tutorial_Rift});
  UserDataManager::SetAutoCollect(true);  // as after the tutorial
  root.Add<UserResourceManager>();
  root.Add<UserScheduleManager>();
  root.Add<QuestManager>().Load();
  root.Add<RelicManager>().Load();
  root.Add<InAppManager>();
  UserScheduleManager::Instance()->LoadComplete();
  UserResourceManager::Instance()->LoadComplete();
}

Snapshot BotGame::TakeSnapshot() const { return {float(GetDay()), UserDataManager::GetAllData()}; }

bool BotGame::WriteSave(const std::string& folder) const {
  // Selects the next stage, because the bot may have repeated a stage of an older chapter. In the selected chapter, the
  // stage with the same number can still be locked.
  UserDataManager::SetSelectedStageNo(Chapters::GetNextStage(UserDataManager::SelectedChapterNo()));
  const std::vector<UserDataServerInfo> parts = UserDataManager::GetAllData();
  MakeFolder(folder + "/hearth-and-horde");
  KeyValueStore& store = KeyValueStore::Get();
  if (!store.Open(folder + "/hearth-and-horde/store")) return false;
  UserDataManager::Instance()->Load();  // loads the key of this store
  store.SetInt(clockEntry, int64_t(firstDay + Now()));
  store.SetInt("First", 1);  // this isn't the first start
  const bool isSaved = UserDataManager::Instance()->SetAllData(parts) && store.FlushAndWait();
  store.Close();
  return isSaved;
}

void BotGame::WaitUntil(double day) {
  offlineTime_ = std::max(offlineTime_, day * TimeManager::Day - world.time.real);
  for (int i = 0; i < 3; ++i) world.PlayFrame(1.1);  // updates everything that depends on the time
}

BattleResult BotGame::Battle(const BattleSetup& setup, BotSkill skill) {
  Session& session = Session::Current();
  session.GameStep = GameStep::InGame;
  session.LastStageType = setup.stageType, session.LastChapterNo = setup.chapterNo, session.LastStageNo = setup.stageNo;
  const BattleBot* bot = BeginBattle(world, setup, skill);
  BattleResult fight;
  if (InGameStage::IsInstance()) {
    InGameStage& stage = *InGameStage::Instance();
    bool hasResult = false;
    const Subscription subscription =
        stage.Events.battleEnded.Listen([&](bool isClear, float) { fight.isWon = isClear, hasResult = true; });
    // The battle is stopped after this time, because a boss might never die.
    const double startTime = world.time.game, maxSeconds = double(stage.Info->Time) * 4;
    while (!stage.IsOver && world.time.game - startTime < maxSeconds) {
      world.PlayFrame(frameTime);
      if (bot && stage.Time->CurrentTime < 30) fight.earlyChoices = bot->GetChoiceCount();
      if (stage.Time->CurrentTime + 1 >= float(stage.Info->Time)) fight.overtime += world.time.frameSeconds;
      if (stage.Time->CurrentTime < 60 && CountVisibleMonsters(stage) < 3) fight.sparseTime += world.time.frameSeconds;
    }
    if (!stage.IsOver) stage.SetStageFail();
    // The result may wait for a request to the leaderboard.
    for (int i = 0; !hasResult && i < 60; ++i) world.PlayFrame(frameTime);
    fight.wallHealth = stage.Wall->HP().HPRatio();
    fight.timeRatio = stage.Time->CurrentTime / float(stage.Info->Time);
    fight.dungeonDamage = GetDungeonDamage(stage, fight);
    for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
      fight.topStepHeroes += stage.Board->GetCharacterCount(hero, 3);
    fight.choices = bot ? bot->GetChoiceCount() : 0;
    fight.seconds = float(world.time.game - startTime);
  }
  InGameManager::Instance()->Clear();
  EffectManager::Instance()->Clear();
  world.time.scale = 1;
  world.PlayFrame(frameTime);  // frees the objects of the battle
  session.GameStep = GameStep::OutGame;
  UserDataManager::UserResourceData.OnRewardInGameCurrency();
  return fight;
}

// ---- the restaurant ----

void BotGame::EnterRestaurant() {
  const int chapter = UserDataManager::SelectedChapterNo();
  CreateObject(fmt::format("templates/restaurants/diner{}", chapter), world.Root());
  OutGameStage::Instance()->Begin(chapter);
  QuestManager::Instance()->ResetChapterAchievement();
}

void BotGame::LeaveRestaurant() {
  UserDataManager::UserResourceData.SyncDelayedCurrency();
  OutGameStage::Instance()->Clear();
  OutGameStage::Instance()->Owner().Destroy();
  EffectManager::Instance()->Clear();
  world.PlayFrame(frameTime);
}

void BotGame::StayInRestaurant(double seconds) {
  for (; seconds > 0; seconds -= longFrameTime) world.PlayFrame(longFrameTime);
}

/*
 * Prepares the state of a player for samples, tests and benchmarks. Tutorials are marked as done
 * either in memory by SetTutorialsDone or in the saved data by SetTutorialsOfNewPlayerDone, both
 * with the list from GetTutorialsExcept. The saved way has to come before the start of the game.
 * BuildSamplePlayer fills the shared data without starting the game, while BuildSampleGame starts
 * it, waits and then adds progress.
 */
#include "players/player.h"

#include "engine/base/data.h"
#include "engine/files/key_value_store.h"
#include "engine/world/template.h"
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/save_load.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "tables/table_data_manager.h"
#include "ui/frame/ui_manager.h"

using enum CurrencyType;

namespace {
std::vector<TutorialType> GetTutorialsExcept(const std::vector<TutorialType>& remaining) {
  using enum TutorialType;
  std::vector<TutorialType> tutorials;
  // Goes through the names of the enum, so a new value between None and Package is included
  // without a change here. Both ends are left out, and so is the whole range from
  // Tutorial_CollectRelic to Tutorial_FocusLevelUpSelect.
  for (const EnumNames::Entry& entry : NamesOf(TutorialType{}).Entries())
    if (const auto tutorial = TutorialType(entry.value);  // some tutorials are never saved as done
        tutorial > None && tutorial < Package && tutorial != Tutorial_UpgradeHero &&
        (tutorial < Tutorial_CollectRelic || tutorial > Tutorial_FocusLevelUpSelect) && !Contains(remaining, tutorial))
      tutorials.push_back(tutorial);
  return tutorials;
}
}  // namespace

// Only adds: a tutorial in `remaining` that is already done stays done.
void SetTutorialsDone(const std::vector<TutorialType>& remaining) {
  for (const TutorialType tutorial : GetTutorialsExcept(remaining)) UserDataManager::AddClearTutorial(tutorial);
}

void SetTutorialsOfNewPlayerDone(const std::vector<TutorialType>& remaining) {
  constexpr const char* entryName = "UserTutorialData";
  // Keeps the progress of an existing player. In that case `remaining` has no effect.
  if (KeyValueStore::Get().Has(entryName)) return;
  NorvaneSaveLoad saves;
  saves.Load(false);
  // The text around the list is written by hand and must stay valid JSON: an object with the
  // single key ClearTutorialList.
  saves.SaveData(entryName, R"({"ClearTutorialList":)" + ToJson(GetTutorialsExcept(remaining)) + "}", false);
}

void BuildSamplePlayer(World& world) {
  Object& managers = world.Root().AddChild("Managers");
  AddManagerIfMissing<TableDataManager>(world);
  // Added without a test, unlike the tables and the texts, so the world should not have these
  // managers yet.
  managers.Add<GameConfigManager>();
  managers.Add<TimeManager>();
  if (!LocalizeManager::IsInstance()) managers.Add<LocalizeManager>();
  world.Root().AddChild("UI").Add<UIManager>().Load();
  CreateObject("samples/rewards-room", world.Root());

  // This data is static and outlives a world, so it is reset to keep an earlier sample from
  // showing through.
  UserDataManager::UserHeroData = {};
  UserDataManager::UserHeroData.Initialize();
  UserDataManager::UserRelicData = {};
  UserDataManager::UserResourceData = {};
  UserDataManager::UserResourceData.Initialize();
  UserDataManager::SetProfileFrameID("Frame_Default");
  // Sets the amounts instead of adding to them. Other currencies keep what Initialize gave them.
  for (const auto& [type, amount] : {std::pair{Gold, 125000}, {Gem, 900}, {Energy, 45}, {HeroStone_Fire, 300}})
    UserDataManager::UserResourceData.CurrencyDictionary[type] = BigInteger(amount);
}

void BuildSampleGame(World& world) {
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();  // the game creates its own one
  SetTutorialsOfNewPlayerDone();
  GameManager::OnGameStart(world);
  // Plays at most 20 seconds of game time and then returns, whether or not loading has ended.
  const auto waitUntilLoaded = [&] {
    for (int i = 0; i < 20 && Session::Current().IsLoading; ++i) world.PlayFor(1);
  };
  waitUntilLoaded();
  for (const int chapter : {1, 2})
    for (int stage = 1; stage <= Function::GetStageCount(); ++stage) UserDataManager::AddClearStage(chapter, stage);
  // Adds to what the player has after loading, so the totals can be above 5000.
  for (const CurrencyType type : {Gold, Gem, Crystal}) UserDataManager::UserResourceData.AddCurrency(type, 5000);
  // Enters the restaurant again after the stages and currencies have changed, which makes a second
  // wait necessary.
  SceneChanger::Get().ChangeToRestaurant();
  waitUntilLoaded();
}

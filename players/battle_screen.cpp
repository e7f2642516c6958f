/*
 * Prepares managers, screens and session, and then lets BuildBattle start the battle between them.
 * The InGame scene is created here already, because the listener for battleStarting needs its
 * manager; BeginBattle finds that manager and creates no second scene.
 */
#include "players/battle_screen.h"

#include "battle/stage/managers.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "players/player.h"
#include "tables/table_data_manager.h"
#include "ui/frame/ui_manager.h"

InGameStage& BuildBattleWithScreen(World& world, BattlePlayer player, const BattleSetup& setup) {
  Object& managers = world.Root().AddChild("Managers");
  AddManagerIfMissing<TableDataManager>(world);
  managers.Add<TimeManager>();
  if (!LocalizeManager::IsInstance()) managers.Add<LocalizeManager>();
  world.Root().AddChild("Screens").Add<UIManager>().Load();
  CreateObject("templates/scenes/InGame", world.Root());
  Session::Current().IsLoading = false;
  Session::Current().GameStep = GameStep::InGame;
  Session::Current().LastStageType = setup.stageType;
  // Must be in place before BuildBattle, since the battle has already begun when that returns.
  const Subscription loadedSubscription =
      InGameManager::Instance()->battleStarting.Listen([] { UIManager::Instance()->SetUI(GameStep::InGame); });
  // The player is a copy, so the caller's own bot setting stays unchanged.
  player.bot = BotSkill::None;
  BuildBattle(world, player, setup);
  return *InGameStage::Instance();
}

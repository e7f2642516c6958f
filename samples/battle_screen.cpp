#include "battle/managers.h"
#include "battle/stage/board.h"
#include "battle/stage/experience.h"
#include "foundation/localize_manager.h"
#include "foundation/popups.h"
#include "foundation/session.h"
#include "foundation/time_manager.h"
#include "samples/battle.h"
#include "samples/sample.h"
#include "tables/table_data_manager.h"
#include "ui/kit/ui_manager.h"

// A battle with its screen, which asks the player.
static InGameStage& BuildScreen(World& world, BattlePlayer player = {}, const BattleCall& call = {}) {
  Object& managers = world.Root().AddChild("Managers");
  managers.Add<TableDataManager>().Load({});
  managers.Add<TimeManager>();
  if (!LocalizeManager::IsInstance()) managers.Add<LocalizeManager>();
  world.Root().AddChild("Screens").Add<UIManager>().Load({});
  Make("templates/scenes/InGame", world.Root());
  Session::Current().IsLoading = false;
  Session::Current().GameStep = GameStep::InGame;
  const Subscription shown =
      InGameManager::Instance()->stageLoaded.Listen([] { UIManager::Instance()->SetUI(GameStep::InGame); });
  player.bot = BotSkill::None;
  BuildBattle(world, player, call);
  return *InGameStage::Instance();
}

SAMPLE(BattleScreen) { BuildScreen(world); }

// A level has come: two equal heroes stand there already.
SAMPLE(BattleLevelUp) {
  InGameStage& stage = BuildScreen(world, {}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1}, {CharacterType::Archer, 1}, {CharacterType::Archer, 2},
                                   {CharacterType::Knight, 2}, {CharacterType::IceMage, 1}})
    stage.Board->GenerateCharacter(hero, step);
  stage.Exp->CurLv = 6;
  stage.Exp->CurrentExp = 1000;
  stage.Exp->CheckLevelUp();
}

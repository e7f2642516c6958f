// The battles of the five dungeons, with their display. Whatever they ask is answered at once.
#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "foundation/runtime/popups.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle_screen.h"
#include "players/player.h"
#include "samples/sample.h"

namespace {
class QuickHand : public Component {
 protected:
  void Frame(float) override {
    for (const char* question : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(question);
  }
};
COMPONENT(QuickHand)

// Somebody who has cleared so many stages.
void Enter(World& world, const BattlePlayer& player, const BattleSetup& call, int cleared) {
  for (int level = 1; level <= cleared; ++level)
    UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  UserDataManager::SetAutoCollect(true);
  Need<RankDataManager>(world);
  InGameStage& stage = BuildScreen(world, player, call);
  for (int i = 0; i < 20 && !stage.Exp->Offers().empty(); ++i) ClosePopup("UIPopup_SkillSelect");
  world.Root().Add<QuickHand>();
}

using enum CharacterType;
const BattlePlayer beginner{.deck = {Knight, Archer, IceMage, FireMage, PlagueDoctor}, .level = 7, .talents = 24};
const BattlePlayer grown{.deck = {Knight, Archer, IceMage, FireMage, PlagueDoctor}, .level = 20, .talents = 60};
}  // namespace

SAMPLE(BattleMine) {
  Enter(world, beginner, {.stageType = StageType::Dungeon_Stone, .stageNo = 1, .stone = CurrencyType::HeroStone_Grass},
        6);
}
SAMPLE(BattleVault) { Enter(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}, 4); }
SAMPLE(BattleKitchen) { Enter(world, grown, {.stageType = StageType::Dungeon_Ingredient, .stageNo = 8}, 20); }
SAMPLE(BattleTower) { Enter(world, grown, {.stageType = StageType::Dungeon_InfinityTower, .stageNo = 15}, 20); }
SAMPLE(BattleRift) { Enter(world, grown, {.stageType = StageType::Dungeon_Rift, .stageNo = 3}, 20); }

// Before the minute begins, a team is chosen.
SAMPLE(BattleTeam) { BuildScreen(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}); }

// Time has run out.
SAMPLE(BattleVaultLost) {
  Enter(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}, 4);
  InGameStage::Instance()->SetStageFail();
}
SAMPLE(BattleMineLost) {
  Enter(world, beginner, {.stageType = StageType::Dungeon_Stone, .stageNo = 1}, 4);
  InGameStage::Instance()->SetStageFail();
}

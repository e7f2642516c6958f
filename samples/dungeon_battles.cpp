// The battles of the five dungeons with their display. The first offer of each choice is taken.
#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "foundation/runtime/popups.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/battle_screen.h"
#include "players/player.h"
#include "samples/sample.h"

namespace {
// Takes the offers that come up during the battle, in each update of the world. The ones from
// before the start are handled by BuildDungeonBattle.
class DungeonOfferPicker : public Component {
 protected:
  void OnUpdate(float) override {
    for (const char* popup : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(popup);
  }
};
COMPONENT(DungeonOfferPicker)

// Starts a dungeon for a player who has cleared the first `clearedStages` stages.
void BuildDungeonBattle(World& world, const BattlePlayer& player, const BattleSetup& setup, int clearedStages) {
  // Turns a running number into chapter and stage, with ten stages to a chapter: 10 becomes
  // chapter 1, stage 10, and 11 becomes chapter 2, stage 1. The stages are recorded before the
  // battle is built, so it finds them in the player's data.
  for (int level = 1; level <= clearedStages; ++level)
    UserDataManager::AddClearStage((level - 1) / 10 + 1, (level - 1) % 10 + 1);
  UserDataManager::SetAutoCollect(true);
  AddManagerIfMissing<RankDataManager>(world);
  InGameStage& stage = BuildBattleWithScreen(world, player, setup);
  // Several choices can follow each other before the time starts, and each closed popup settles
  // one. The limit of 20 keeps the loop from running forever if offers remain. BattleTeam leaves
  // this out, so its choice stays open.
  for (int i = 0; i < 20 && !stage.Exp->GetOffers().empty(); ++i) ClosePopup("UIPopup_SkillSelect");
  world.Root().Add<DungeonOfferPicker>();
}

using enum CharacterType;
// Both players have the same deck and differ only in strength, so differences between their
// battles come from levels and from the dungeon.
const BattlePlayer beginner{.deck = {Knight, Archer, IceMage, FireMage, PlagueDoctor}, .level = 7, .talentLevel = 24};
const BattlePlayer advanced{.deck = {Knight, Archer, IceMage, FireMage, PlagueDoctor}, .level = 20, .talentLevel = 60};
}  // namespace

SAMPLE(BattleMine) {
  BuildDungeonBattle(world, beginner,
                     {.stageType = StageType::Dungeon_Stone, .stageNo = 1, .stone = CurrencyType::HeroStone_Grass}, 6);
}
SAMPLE(BattleVault) { BuildDungeonBattle(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}, 4); }
SAMPLE(BattleKitchen) {
  BuildDungeonBattle(world, advanced, {.stageType = StageType::Dungeon_Ingredient, .stageNo = 8}, 20);
}
// Twenty cleared stages are the whole of the first two chapters.
SAMPLE(BattleTower) {
  BuildDungeonBattle(world, advanced, {.stageType = StageType::Dungeon_InfinityTower, .stageNo = 15}, 20);
}
SAMPLE(BattleRift) { BuildDungeonBattle(world, advanced, {.stageType = StageType::Dungeon_Rift, .stageNo = 3}, 20); }

// Before the time starts, the player chooses his heroes.
SAMPLE(BattleTeam) { BuildBattleWithScreen(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}); }

// The time is up.
SAMPLE(BattleVaultLost) {
  BuildDungeonBattle(world, beginner, {.stageType = StageType::Dungeon_Gold, .stageNo = 1}, 4);
  // The defeat is called directly instead of playing until the time runs out. BuildDungeonBattle
  // returns nothing, so the stage is fetched through its instance.
  InGameStage::Instance()->SetStageFail();
}
SAMPLE(BattleMineLost) {
  BuildDungeonBattle(world, beginner, {.stageType = StageType::Dungeon_Stone, .stageNo = 1}, 4);
  InGameStage::Instance()->SetStageFail();
}

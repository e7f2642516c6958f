/*
 * Runs a dungeon battle from the choice of the stone to the saved result, and grants loot while
 * the battle is still going on. OnUpdate, SetGamePause and SaveProgress all use GrantRewardsSoFar
 * for this. The target's lost health decides which part of the next portion counts as earned, both
 * for these grants and for the drop in OnEnd after a defeat. Repeated grants don't add up, because
 * the drop controller works with totals.
 */
#include "battle/dungeons/resource_dungeon.h"

#include <fmt/format.h>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/dungeons/placed_monsters.h"
#include "battle/dungeons/portions.h"
#include "battle/stage/clock.h"
#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(InGameStage_Dungeon)

void InGameStage_Dungeon::PrepareStage() {
  // Keeps a valid stone from the setup and otherwise takes the player's current one. This has to
  // come first, since both the pictures and the rewards depend on it.
  if (!Function::IsStone(Setup.stone)) Setup.stone = UserDataManager::UserResourceData.CurrentStoneType;
  const std::string pictureSuffix = "-" + Name(Function::GetStoneType(SelectedStoneType()));
  for (const Ref<Sprite>& sprite : stoneSprites) sprite->SetPicture(sprite->picture + pictureSuffix);
  const DungeonRewards::Amounts rewards = DungeonRewards::GetRewards(Setup.stageType, Setup.stageNo, Setup.stone);
  // Several types are shown together as Ingredient, and a single type as itself. Without rewards,
  // the type stays as it was.
  if (!rewards.empty()) rewardType_ = rewards.size() > 1 ? CurrencyType::Ingredient : rewards.begin()->first;
}

Vec2 InGameStage_Dungeon::GetRandomWalkablePosition() const {
  if (!gridGraph || gridGraph->FreePositions().empty()) return {};
  const float halfCell = gridGraph->cellSize / 2;
  // The offset is at most half a cell in each direction, so the point stays within the chosen
  // cell. With a cell size of 0.5, it is at most 0.25.
  return GetRandom().Pick(gridGraph->FreePositions()) +
         Vec2{GetRandom().Float(-halfCell, halfCell), GetRandom().Float(-halfCell, halfCell)};
}

// ---- rewards ----

namespace {
// Returns how damaged the stone or the vault is: 0 is undamaged, and 1 is destroyed. Returns 0 in the kitchen.
float GetTargetLostHealthRatio(const InGameStage& stage) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(stage.Spawner);
  const MonsterController* target = spawner ? spawner->Target() : nullptr;
  return target ? 1 - target->HP->HPRatio() : 0;
}
}  // namespace

std::pair<CurrencyType, BigInteger> InGameStage_Dungeon::GetRewardSoFar() const {
  BigInteger totalAmount;
  if (const auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops)) {
    for (const auto& [type, amount] : drops->GetDroppedItems()) totalAmount += amount;
    // During the battle, the reward includes what the damage to the target has earned but not yet
    // dropped. If the portion is 200 gold and the target has lost half of its health, that is 100.
    if (!IsOver)
      for (const auto& [type, amount] : drops->GetPartOfNextLootPortion(GetTargetLostHealthRatio(*this)))
        totalAmount += amount;
  }
  return {rewardType_, totalAmount};
}

void InGameStage_Dungeon::OnMonsterDied() {
  InGameStage::OnMonsterDied();
  // The spawner counts the placed monsters that have to die. If there are 10, the tenth kill wins
  // the battle.
  const bool areAllMonstersDead = Exp->KillCount >= Spawner->AllMonsterCount;
  if (!areAllMonstersDead) return;
  Time->SetBossEffect(true);
  SetStageClear();
}

void InGameStage_Dungeon::OnEnd(bool isClear) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(Spawner);
  auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops);
  MonsterController* target = spawner ? spawner->Target() : nullptr;
  // After a defeat, a target that has lost 30 % of its health still drops about 30 % of the loot.
  // Without a target, as in the kitchen, nothing is dropped here.
  if (!isClear && drops && target) drops->DropItem(*target, GetTargetLostHealthRatio(*this));
}

void InGameStage_Dungeon::GrantRewardsSoFar() {
  // In the kitchen the ratio is 0, so this grants what the dead cooks have dropped and nothing of
  // the next portion.
  if (auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops))
    drops->GrantEarnedLoot(GetTargetLostHealthRatio(*this));
}

// Every second, grants the rewards that the player has earned since the last time. So he keeps these rewards if he
// closes the game during the battle.
void InGameStage_Dungeon::OnUpdate(float) {
  const int currentSecond = int(Time->CurrentTime);
  // Compares whole seconds: updates at 12.1 and 12.8 both give 12, so only the first one grants.
  if (IsOver || currentSecond == lastGrantSecond_) return;
  lastGrantSecond_ = currentSecond;
  GrantRewardsSoFar();
}

void InGameStage_Dungeon::SetGamePause() {
  if (!IsOver) GrantRewardsSoFar();
  InGameStage::SetGamePause();
}

void InGameStage_Dungeon::SaveProgress() {
  // Comes before the base class saves, so that the loot up to this moment is already granted.
  GrantRewardsSoFar();
  InGameStage::SaveProgress();
}

void InGameStage_Dungeon::SaveResult(bool isClear) {
  // Only a victory at the player's current level raises it. If he is at level 5 and wins level 3
  // again, nothing changes.
  const bool isHighestLevel = Setup.stageNo == UserDataManager::GetDungeonLv(Setup.stageType);
  if (isClear && isHighestLevel) {
    UserDataManager::AddDungeonLv(Setup.stageType, 1);
    // Reports the level that was just won, not the raised one.
    Analytics::SendEvent(fmt::format("cf_stage_dungeon_{}", Setup.chapterNo),
                         {{"Level", std::to_string(Setup.stageNo)}});
  }
  if (isClear && victoryClip) victoryClip->Play();
  // A defeat is reported without delay, while a victory leaves time for the clip.
  NotifyResult(isClear, isClear ? resultDelay : 0);
}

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

void InGameStage_Dungeon::Prepare() {
  if (!Function::IsStone(Setup.stone)) Setup.stone = UserDataManager::UserResourceData.CurrentStoneType;
  const std::string element = "-" + Name(Function::GetStoneType(SelectedStoneType()));
  for (const Ref<Sprite>& sprite : stoneSprites) sprite->SetPicture(sprite->picture + element);
  const DungeonRewards::Amounts rewards = DungeonRewards::GetRewards(Setup.stageType, Setup.stageNo, Setup.stone);
  if (!rewards.empty()) rewardType_ = rewards.size() > 1 ? CurrencyType::Ingredient : rewards.begin()->first;
}

Vec2 InGameStage_Dungeon::GetRandomWalkablePosition() const {
  if (!gridGraph || gridGraph->FreePositions().empty()) return {};
  const float halfCell = gridGraph->cellSize / 2;
  return GetRandom().Pick(gridGraph->FreePositions()) +
         Vec2{GetRandom().Float(-halfCell, halfCell), GetRandom().Float(-halfCell, halfCell)};
}

// ---- rewards ----

namespace {
// Returns how much health the stone or the vault has lost, from 0 to 1. Returns 0 in the kitchen, where only dead cooks
// pay.
float GetTargetDamageRatio(const InGameStage& stage) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(stage.Spawner);
  const MonsterController* target = spawner ? spawner->Target() : nullptr;
  return target ? 1 - target->HP->HPRatio() : 0;
}
}  // namespace

std::pair<CurrencyType, BigInteger> InGameStage_Dungeon::GetRewardSoFar() const {
  BigInteger sum;
  if (const auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops)) {
    for (const auto& [type, amount] : drops->GetDropped()) sum += amount;
    if (!IsOver)
      for (const auto& [type, amount] : drops->GetPartOfNext(GetTargetDamageRatio(*this))) sum += amount;
  }
  return {rewardType_, sum};
}

void InGameStage_Dungeon::OnMonsterDied() {
  InGameStage::OnMonsterDied();
  if (Exp->KillCount < Spawner->AllMonsterCount) return;
  Time->SetBossEffect(true);
  SetStageClear();
}

void InGameStage_Dungeon::OnEnd(bool isClear) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(Spawner);
  auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops);
  if (isClear || !drops || !spawner || !spawner->Target()) return;
  drops->DropItem(*spawner->Target(), GetTargetDamageRatio(*this));
}

void InGameStage_Dungeon::GrantRewardsSoFar() {
  if (auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops))
    drops->GrantPartOfNext(GetTargetDamageRatio(*this));
}

// Grants the rewards each second, because the program may end at any time, and the player must then have what the
// display has shown.
void InGameStage_Dungeon::Frame(float) {
  const int second = int(Time->CurrentTime);
  if (!IsOver && std::exchange(lastGrantSecond_, second) != second) GrantRewardsSoFar();
}

void InGameStage_Dungeon::SetGamePause() {
  if (!IsOver) GrantRewardsSoFar();
  InGameStage::SetGamePause();
}

void InGameStage_Dungeon::SaveProgress() {
  GrantRewardsSoFar();
  InGameStage::SaveProgress();
}

void InGameStage_Dungeon::SaveResult(bool isClear) {
  if (isClear && Setup.stageNo == UserDataManager::GetDungeonLv(Setup.stageType)) {
    UserDataManager::AddDungeonLv(Setup.stageType, 1);
    Analytics::SendEvent(fmt::format("cf_stage_dungeon_{}", Setup.chapterNo),
                         {{"Level", std::to_string(Setup.stageNo)}});
  }
  if (isClear && victoryClip) victoryClip->Play();
  NotifyResult(isClear, isClear ? resultDelay : 0);
}

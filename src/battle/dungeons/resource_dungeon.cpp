#include "battle/dungeons/resource_dungeon.h"

#include <fmt/format.h>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/dungeons/placed.h"
#include "battle/dungeons/shares.h"
#include "battle/stage/clock.h"
#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(InGameStage_Dungeon)

void InGameStage_Dungeon::Prepare() {
  if (!Function::IsStone(Setup.stone)) Setup.stone = UserDataManager::UserResourceData.CurrentStoneType;
  const std::string element = "-" + Name(Function::GetStoneType(SelectedStoneType()));
  for (const Ref<Sprite>& part : ofStone) part->SetPicture(part->picture + element);
  const DungeonRewards::Amounts gains = DungeonRewards::Of(Setup.stageType, Setup.stageNo, Setup.stone);
  if (!gains.empty()) rewardType_ = gains.size() > 1 ? CurrencyType::Ingredient : gains.begin()->first;
}

Vec2 InGameStage_Dungeon::GetRandomWalkablePosition() const {
  if (!gridGraph || gridGraph->FreePositions().empty()) return {};
  const float half = gridGraph->cell / 2;
  return GetRandom().Pick(gridGraph->FreePositions()) +
         Vec2{GetRandom().Float(-half, half), GetRandom().Float(-half, half)};
}

// ---- what it pays ----

namespace {
// How far the stone or the vault is broken. Of cooks only those pay who have fallen.
float Broken(const InGameStage& stage) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(stage.Spawner);
  const MonsterController* target = spawner ? spawner->Target() : nullptr;
  return target ? 1 - target->HP->HPRatio() : 0;
}
}  // namespace

std::pair<CurrencyType, BigInteger> InGameStage_Dungeon::GetRewardSoFar() const {
  BigInteger sum;
  if (const auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops)) {
    for (const auto& [type, amount] : drops->Paid()) sum += amount;
    if (!IsOver)
      for (const auto& [type, amount] : drops->Part(Broken(*this))) sum += amount;
  }
  return {rewardType_, sum};
}

void InGameStage_Dungeon::OnMonsterDied() {
  InGameStage::OnMonsterDied();
  if (Exp->KillCount < Spawner->AllMonsterCount) return;
  Time->SetBossEffect(true);
  SetStageClear();
}

void InGameStage_Dungeon::Ending(bool isClear) {
  const auto* spawner = dynamic_cast<InGameMonsterSpawnController_Dungeon*>(Spawner);
  auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops);
  if (isClear || !drops || !spawner || !spawner->Target()) return;
  drops->DropItem(*spawner->Target(), Broken(*this));
}

void InGameStage_Dungeon::Advance() {
  if (auto* drops = dynamic_cast<InGameDropItemController_Dungeon*>(Drops)) drops->Advance(Broken(*this));
}

// A program that dies can't book what its counter shows: it is done each second, and when a pause begins.
void InGameStage_Dungeon::Frame(float) {
  const int second = int(Time->CurrentTime);
  if (!IsOver && std::exchange(advancedAt_, second) != second) Advance();
}

void InGameStage_Dungeon::SetGamePause() {
  if (!IsOver) Advance();
  InGameStage::SetGamePause();
}

void InGameStage_Dungeon::SaveProgress() {
  Advance();
  InGameStage::SaveProgress();
}

void InGameStage_Dungeon::SaveResult(bool isClear) {
  if (isClear && Setup.stageNo == UserDataManager::GetDungeonLv(Setup.stageType)) {
    UserDataManager::AddDungeonLv(Setup.stageType, 1);
    Analytics::SendEvent(fmt::format("cf_stage_dungeon_{}", Setup.chapterNo),
                         {{"Level", std::to_string(Setup.stageNo)}});
  }
  if (isClear && won) won->Play();
  NotifyResult(isClear, isClear ? resultDelay : 0);
}

#include "playerdata/rules/battle_entry.h"

#include "foundation/runtime/session.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"

using enum CurrencyType;
using Player = UserDataManager;

CurrencyType BattleEntry::GetDefaultCurrency(StageType battle, bool isSweep) {
  const TutorialType tutorial = Session::Current().CurrentTutorial;
  if (battle == StageType::Normal) return isSweep && tutorial == TutorialType::Tutorial_StageSweep ? Free : Energy;
  if (battle == StageType::Dungeon_InfinityTower)
    return tutorial == TutorialType::Tutorial_InfinityTower ? Free : Energy;
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(battle);
  const bool hasTicket = Player::UserResourceData.CheckCurrencyBalance(ticket, 1);
  return !hasTicket && Player::GetDungeonAdsCount(battle) > 0 ? Ad : ticket;
}

int BattleEntry::GetPrice() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  if (currency != Energy) return currency == Free ? 0 : 1;
  return setup.stageType == StageType::Normal ? config.GameStartNeedEnergy : config.DungeonInfinityTowerEnergy;
}

bool BattleEntry::IsOpen() const {
  const auto& [type, chapter, level, stone] = setup;
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  if (type == StageType::Normal)
    return isSweep ? StageRewards::GetClearProgress(chapter, level) >= 100 : Player::IsOpenStage(chapter, level);
  if (type == StageType::Dungeon_Rift)
    return dungeons.IsOpenDungen(type, 1) && Player::UserRiftData.GetRiftStoneCount(level) > 0;
  return dungeons.IsOpenDungen(type, level) && (!isSweep || level < Player::GetDungeonLv(type));
}

bool BattleEntry::CanPay() const {
  return currency == Ad ? Player::GetDungeonAdsCount(setup.stageType) > 0
                        : Player::UserResourceData.CheckCurrencyBalance(currency, GetPrice());
}

bool BattleEntry::Pay() const {
  const StageType type = setup.stageType;
  if (!IsOpen()) return false;
  if (currency == Ad) {
    if (!CanPay()) return false;
    Player::UseDungeonAdsCount(type);
    // The ticket's counter also shows the remaining adverts.
    UserResourceManager::RefreshResource(UserResourceManager::GetDungeonCurrencyType(type));
  } else {
    const std::string purpose = isSweep ? "G_Sweep_" : "G_Start_";
    const std::string battleName = type == StageType::Normal ? "Stage" : Name(type);
    if (!Player::UserResourceData.UseCurrency(currency, GetPrice(), purpose + battleName)) return false;
  }
  if (type == StageType::Dungeon_Rift) {
    Player::UserRiftData.UseRiftStone({setup.stageNo});
    UserResourceManager::RefreshResource(RiftStone);
  }
  return true;
}

bool CanPayEntry(StageType dungeon) {
  const BattleEntry entry{{.stageType = dungeon}};
  return entry.CanPay() ||
         BattleEntry{entry.setup, false, UserResourceManager::GetDungeonCurrencyType(dungeon)}.CanPay();
}

bool CanEnterTower() {
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  return Table_Dungeon::Instance()->IsOpenDungen(tower, Player::GetDungeonLv(tower)) && CanPayEntry(tower);
}

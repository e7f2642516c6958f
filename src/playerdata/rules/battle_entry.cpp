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

CurrencyType BattleEntry::GetDefaultCurrency(StageType battleType, bool isSweep) {
  const TutorialType tutorial = Session::Current().CurrentTutorial;
  const bool isTutorialSweep = isSweep && tutorial == TutorialType::Tutorial_StageSweep;
  const bool isTowerTutorial = tutorial == TutorialType::Tutorial_InfinityTower;
  if (battleType == StageType::Normal) return isTutorialSweep ? Free : Energy;
  if (battleType == StageType::Dungeon_InfinityTower) return isTowerTutorial ? Free : Energy;
  const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(battleType);
  const bool hasTicket = Player::UserResourceData.CheckCurrencyBalance(ticket, 1);
  const bool canWatchAdvert = Player::GetDungeonAdsCount(battleType) > 0;
  return !hasTicket && canWatchAdvert ? Ad : ticket;
}

int BattleEntry::GetPrice() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  if (currency == Free) return 0;
  constexpr int oneTicketOrAdvert = 1;
  if (currency != Energy) return oneTicketOrAdvert;
  return setup.stageType == StageType::Normal ? config.GameStartNeedEnergy : config.DungeonInfinityTowerEnergy;
}

bool BattleEntry::IsOpen() const {
  const StageType type = setup.stageType;
  if (type == StageType::Normal) {
    const int chapter = setup.chapterNo, stage = setup.stageNo;
    return isSweep ? StageRewards::GetBestWallHealthPercent(chapter, stage) >= 100
                   : Player::IsOpenStage(chapter, stage);
  }
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  const int level = setup.stageNo;
  if (type == StageType::Dungeon_Rift)
    return dungeons.IsOpenDungen(type, 1) && Player::UserRiftData.GetRiftStoneCount(level) > 0;
  if (!dungeons.IsOpenDungen(type, level)) return false;
  const bool isCleared = level < Player::GetDungeonLv(type);
  return !isSweep || isCleared;
}

bool BattleEntry::CanPayEntryFee() const {
  return currency == Ad ? Player::GetDungeonAdsCount(setup.stageType) > 0
                        : Player::UserResourceData.CheckCurrencyBalance(currency, GetPrice());
}

bool BattleEntry::PayEntryFee() const {
  const StageType type = setup.stageType;
  if (!IsOpen()) return false;
  if (currency == Ad) {
    if (!CanPayEntryFee()) return false;
    Player::UseDungeonAdsCount(type);
    // The display of the player's tickets also shows the remaining adverts, so it needs an update.
    UserResourceManager::RefreshResource(UserResourceManager::GetDungeonCurrencyType(type));
  } else {
    const std::string purpose = isSweep ? "G_Sweep_" : "G_Start_";
    const std::string battleName = type == StageType::Normal ? "Stage" : Name(type);
    if (!Player::UserResourceData.UseCurrency(currency, GetPrice(), purpose + battleName)) return false;
  }
  if (type == StageType::Dungeon_Rift) {
    Player::UserRiftData.UseRiftStone({setup.stageNo});
    Player::UserRiftData.BeginBattle();
    UserResourceManager::RefreshResource(RiftStone);
  }
  return true;
}

bool CanPayDungeonEntry(StageType dungeon) {
  const BattleSetup setup{.stageType = dungeon};
  const BattleEntry entryWithDefaultCurrency{.setup = setup};
  const BattleEntry entryWithTicket{.setup = setup, .currency = UserResourceManager::GetDungeonCurrencyType(dungeon)};
  return entryWithDefaultCurrency.CanPayEntryFee() || entryWithTicket.CanPayEntryFee();
}

bool CanEnterTower() {
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  const int nextFloor = Player::GetDungeonLv(tower);
  return Table_Dungeon::Instance()->IsOpenDungen(tower, nextFloor) && CanPayDungeonEntry(tower);
}

#include "ui/kit/amounts/battle_entry.h"

#include <fmt/format.h>

#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "net/norvane_big_q.h"
#include "net/rank_data_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

namespace {
bool IsBattleOpen(const BattleEntry& entry) {
  const bool isRift = entry.setup.stageType == StageType::Dungeon_Rift;
  return entry.IsOpen() && (!isRift || RankDataManager::Instance()->currentState.IsOpen());
}

void SendStartStatistics(const BattleEntry& entry) {
  const BattleSetup& battle = entry.setup;
  int chapter = 1, stage = 0;
  UserDataManager::GetLastClearStageNo(chapter, stage);
  const std::string level = std::to_string(UserDataManager::Level()), step = std::to_string(battle.stageNo),
                    last = fmt::format("{}_{}", chapter, stage);
  const char* price = entry.currency == CurrencyType::Free     ? "Tuto"
                      : entry.currency == CurrencyType::Energy ? "Energy"
                      : entry.currency == CurrencyType::Ad     ? "AdsRV"
                                                               : "Ticket";
  if (battle.stageType == StageType::Normal)
    Hooks::Get().SendStageLog(fmt::format("{}_{}", battle.chapterNo, battle.stageNo), Name(battle.stageType), "start");
  if (battle.stageType == StageType::Dungeon_InfinityTower)
    NorvaneBigQ::SendEventLog("InfinityTowerGameStart", price, level, step, last);
  if (battle.stageType == StageType::Dungeon_Rift)
    NorvaneBigQ::SendEventLog("RiftGameStart", price, level, step, last,
                              BigInteger(UserDataManager::UserRiftData.RiftPoint).ToString());
}

void OnDungeonEntry(const BattleEntry& entry) {
  const StageType type = entry.setup.stageType;
  if (entry.currency == CurrencyType::Ad) Analytics::LogDesignEvent("Ads:RV:" + Name(type));
  if (type != StageType::Dungeon_Rift && type != StageType::Dungeon_InfinityTower)
    Analytics::LogDesignEvent(fmt::format("Dungeon:{}:{}", Name(type), entry.setup.stageNo));
  // False: the sound also plays while the battle loads.
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter, false);
}
}  // namespace

void PrepareEntry(const BattleEntry& entry, std::function<void()> ready) {
  if (!IsBattleOpen(entry)) return;
  if (!entry.CanPay()) return (void)entry.Pay();  // Pay opens a shop if the player lacks something
  if (entry.currency != CurrencyType::Ad) return ready();
  const GameStep step = Session::Current().GameStep;
  AdsManager::Instance()->ShowRewardVideo([entry, step, ready = std::move(ready)](bool isWatched) {
    const bool hasLeftScreen = Session::Current().IsLoading || Session::Current().GameStep != step;
    if (isWatched && !hasLeftScreen && IsBattleOpen(entry) && entry.CanPay()) ready();
  });
}

void EnterBattle(const BattleEntry& entry) {
  if (Session::Current().IsLoading) return;
  PrepareEntry(entry, [entry] {
    if (entry.setup.stageType != StageType::Normal)
      OnDungeonEntry(entry);
    else
      UserDataManager::SetSelectedStageNo(entry.setup.stageNo);
    SceneChanger::Get().ChangeToBattle(entry.setup);
    SceneChanger::Get().onBattleLoaded = [entry] {
      if (entry.Pay()) SendStartStatistics(entry);  // after Pay, because the statistics contain the spent amount
    };
  });
}

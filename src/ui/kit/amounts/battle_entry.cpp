/*
 * Checks, pays for and reports the entry into a battle. EnterBattle passes its work to
 * RequireAffordableEntry, which runs it at once or after an advert. The work starts the loading of
 * the battle and leaves a callback in SceneChanger, which takes the fee and then sends the start
 * statistics. So a battle that doesn't finish loading costs nothing.
 */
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
#include "playerdata/saving/game_callbacks.h"

namespace {
bool IsBattleOpen(const BattleEntry& entry) {
  // A rift also depends on the state of the ranking, not only on the entry's own rule.
  const bool isRift = entry.setup.stageType == StageType::Dungeon_Rift;
  return entry.IsOpen() && (!isRift || RankDataManager::Instance()->currentState.IsOpen());
}

void SendBattleStartStatistics(const BattleEntry& entry) {
  const BattleSetup& battle = entry.setup;
  int lastChapter = 1, lastStage = 0;
  UserDataManager::GetLastClearStageNo(lastChapter, lastStage);
  const std::string lastClearedStage = fmt::format("{}_{}", lastChapter, lastStage);
  const std::string playerLevel = std::to_string(UserDataManager::Level());
  const std::string stageNo = std::to_string(battle.stageNo);
  const char* paymentName = entry.currency == CurrencyType::Free     ? "Tuto"
                            : entry.currency == CurrencyType::Energy ? "Energy"
                            : entry.currency == CurrencyType::Ad     ? "AdsRV"
                                                                     : "Ticket";
  // Of the dungeons, only the tower and the rift send an event here. LogDungeonEntry leaves out
  // these two in its dungeon event, and reports the others before the battle loads.
  if (battle.stageType == StageType::Normal)
    GameCallbacks::Get().SendStageLog(fmt::format("{}_{}", battle.chapterNo, battle.stageNo), Name(battle.stageType),
                                      "start");
  if (battle.stageType == StageType::Dungeon_InfinityTower)
    NorvaneBigQ::SendEventLog("InfinityTowerGameStart", paymentName, playerLevel, stageNo, lastClearedStage);
  if (battle.stageType == StageType::Dungeon_Rift)
    NorvaneBigQ::SendEventLog("RiftGameStart", paymentName, playerLevel, stageNo, lastClearedStage,
                              BigInteger(UserDataManager::UserRiftData.RiftPoint).ToString());
}

void LogDungeonEntry(const BattleEntry& entry) {
  const StageType type = entry.setup.stageType;
  if (entry.currency == CurrencyType::Ad) Analytics::LogDesignEvent("Ads:RV:" + Name(type));
  if (type != StageType::Dungeon_Rift && type != StageType::Dungeon_InfinityTower)
    Analytics::LogDesignEvent(fmt::format("Dungeon:{}:{}", Name(type), entry.setup.stageNo));
}

// Must be called only if the player can't pay. In this case, PayEntryFee takes nothing and opens a shop.
void OpenShopForMissingCurrency(const BattleEntry& entry) { entry.PayEntryFee(); }
}  // namespace

void RequireAffordableEntry(const BattleEntry& entry, std::function<void()> onReady) {
  // If the battle is closed, nothing happens: no shop opens and `onReady` isn't called.
  if (!IsBattleOpen(entry)) return;
  if (!entry.CanPayEntryFee()) return OpenShopForMissingCurrency(entry);
  if (entry.currency != CurrencyType::Ad) return onReady();
  const GameStep previousScene = Session::Current().GameStep;
  // The callback runs later, when the screen that asked may be gone, so it keeps copies of the
  // entry and the game step instead of references.
  AdsManager::Instance()->ShowRewardVideo([entry, previousScene, onReady = std::move(onReady)](bool isWatched) {
    // Much can change while the advert plays. The battle starts only if the player is still in the
    // same game step, nothing is loading, and the entry is still open and payable.
    const bool hasLeftScene = Session::Current().IsLoading || Session::Current().GameStep != previousScene;
    if (isWatched && !hasLeftScene && IsBattleOpen(entry) && entry.CanPayEntryFee()) onReady();
  });
}

void EnterBattle(const BattleEntry& entry) {
  // Ignores a second tap while a battle is already loading, which would otherwise start another
  // change of scene.
  if (Session::Current().IsLoading) return;
  RequireAffordableEntry(entry, [entry] {
    const bool isDungeon = entry.setup.stageType != StageType::Normal;
    if (isDungeon) {
      constexpr bool stopsWhenBattleLoads = false;
      LogDungeonEntry(entry);
      SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter, stopsWhenBattleLoads);
    } else {
      // Only normal stages change the player's selected stage; a dungeon leaves it alone.
      UserDataManager::SetSelectedStageNo(entry.setup.stageNo);
    }
    SceneChanger::Get().ChangeToBattle(entry.setup);
    SceneChanger::Get().onBattleLoaded = [entry] {
      // The fee is checked again here, because only this call takes it. If it fails, no start
      // statistics are sent.
      if (entry.PayEntryFee())
        SendBattleStartStatistics(entry);  // after PayEntryFee, because the statistics also contain the spent amount
    };
  });
}

/*
 * Finds out how an entry can be paid and takes the payment: the currency comes first, an advert
 * only when the currency is short. PayEntry and EnterBattle both wait for FindPayment, which may
 * answer after a video or not at all. PayEntry pays as soon as the answer comes, while EnterBattle
 * starts the travel and hands the payment to Travel in battleStands instead of spending at once.
 */
#include "ui/kit/amounts/entry.h"

#include <fmt/format.h>

#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "net/norvane_big_q.h"
#include "net/rank_data_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

namespace {
bool HasCurrency(const EntryPrice& price) {
  return UserDataManager::UserResourceData.CheckCurrencyBalance(price.type, price.amount);
}
bool HasAdvert(const EntryPrice& price) {
  // Normal stands for no dungeon here, so such a price can't be paid by advert.
  return price.dungeon != StageType::Normal && UserDataManager::GetDungeonAdsCount(price.dungeon) > 0;
}
bool IsRiftThere(int level) {
  return RankDataManager::Instance()->currentState.IsOpen() &&
         UserDataManager::UserRiftData.GetRiftStoneCount(level) > 0;
}

bool Pay(const EntryPrice& price, bool byAdvert) {
  // Only this branch can report a failure. The advert branch relies on FindPayment for the check
  // that an advert is left.
  if (!byAdvert) return UserDataManager::UserResourceData.UseCurrency(price.type, price.amount, price.tag);
  UserDataManager::UseDungeonAdsCount(price.dungeon);
  UserResourceManager::RefreshResource(price.type);  // who shows the tickets shows these, too
  return true;
}

// Answers, maybe later, how it can be paid now. What is missing is offered.
void FindPayment(const EntryPrice& price, std::function<void(bool byAdvert)> found) {
  if (!price.isThere()) return;
  if (HasCurrency(price)) return found(false);
  // The balance is known to be too low here. Pay is called just for what UseCurrency does about a
  // shortage, and `found` is not called.
  if (!HasAdvert(price)) return (void)Pay(price, false);
  const GameStep step = Session::Current().GameStep;
  AdsManager::Instance()->ShowRewardVideo([price, step, found = std::move(found)](bool isWatched) {
    // The video ends later, so the conditions are checked again: the player may have moved to
    // another step, or the adverts or the entry may be gone. Then the answer is dropped.
    const bool isElsewhere = Session::Current().IsLoading || Session::Current().GameStep != step;
    if (isWatched && !isElsewhere && HasAdvert(price) && price.isThere()) found(true);
  });
}

void WriteRow(const BattleCall& call, const EntryPrice& price, bool byAdvert) {
  int chapter = 1, stage = 0;
  UserDataManager::GetLastClearStageNo(chapter, stage);
  const std::string level = std::to_string(UserDataManager::Level()), step = std::to_string(call.stageNo),
                    last = fmt::format("{}_{}", chapter, stage);
  const char* energy = price.amount > 0 ? "Energy" : "Tuto";  // a lesson's battle is free
  if (call.stageType == StageType::Normal)
    Hooks::Get().SendStageLog(fmt::format("{}_{}", call.chapterNo, call.stageNo), Name(call.stageType), "start");
  if (call.stageType == StageType::Dungeon_InfinityTower)
    NorvaneBigQ::SendEventLog("InfinityTowerGameStart", price.type == CurrencyType::Energy ? energy : "Ticket", level,
                              step, last);
  if (call.stageType == StageType::Dungeon_Rift)
    NorvaneBigQ::SendEventLog("RiftGameStart", byAdvert ? "AdsRV" : "Ticket", level, step, last,
                              BigInteger(UserDataManager::UserRiftData.RiftPoint).ToString());
}

void PayBattle(const BattleCall& call, const EntryPrice& price, bool byAdvert) {
  Pay(price, byAdvert);
  // A rift costs a stone of its level on top of the price.
  if (call.stageType == StageType::Dungeon_Rift) {
    UserDataManager::UserRiftData.UseRiftStone({call.stageNo});
    UserResourceManager::RefreshResource(CurrencyType::RiftStone);
  }
  WriteRow(call, price, byAdvert);  // which tells what has been spent until now
}

void TellOfDungeon(const BattleCall& call, bool byAdvert) {
  if (byAdvert) Analytics::Instance()->LogDesignEvent("Ads:RV:" + Name(call.stageType));
  if (call.stageType != StageType::Dungeon_Rift && call.stageType != StageType::Dungeon_InfinityTower)
    Analytics::Instance()->LogDesignEvent(fmt::format("Dungeon:{}:{}", Name(call.stageType), call.stageNo));
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter, false);  // on into the battle
}
}  // namespace

bool CanEnter(const EntryPrice& price) { return HasCurrency(price) || HasAdvert(price); }

// `paid` is called only after a successful payment. Its argument tells whether an advert paid, not
// whether the payment worked.
void PayEntry(const EntryPrice& price, std::function<void(bool)> paid) {
  FindPayment(price, [price, paid = std::move(paid)](bool byAdvert) {
    if (Pay(price, byAdvert)) paid(byAdvert);
  });
}

void EnterBattle(const BattleCall& call, EntryPrice price) {
  if (Session::Current().IsLoading) return;
  // `price` is a copy, so the caller's isThere stays as it was. FindPayment asks this check before
  // it looks for a payment and again after a video.
  if (call.stageType == StageType::Dungeon_Rift) price.isThere = [level = call.stageNo] { return IsRiftThere(level); };
  FindPayment(price, [call, price](bool byAdvert) {
    if (call.stageType != StageType::Normal)
      TellOfDungeon(call, byAdvert);
    else
      UserDataManager::SetSelectedStageNo(call.stageNo);
    Travel::Get().ToBattle(call);
    Travel::Get().battleStands = [=] { PayBattle(call, price, byAdvert); };
  });
}

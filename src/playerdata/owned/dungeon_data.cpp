#include "playerdata/owned/dungeon_data.h"

#include <algorithm>
#include <set>
#include <utility>

#include "foundation/values/lists.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"

namespace {
// Returns how many floors of the tower the player has cleared.
int GetClearedTowerFloorCount() {
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  const int floorCount = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  const int nextFloor = std::clamp(UserDataManager::GetDungeonLv(tower), 1, floorCount + 1);
  return nextFloor - 1;
}

bool HasTowerPass() { return UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01); }

// Adds a reward to `rewards`. Amounts of the same type are added up. Only rift stones stay separate, because their
// value is the level of a stone, not an amount.
void AddReward(RewardLists& rewards, CurrencyType type, const BigInteger& amountOrStoneLevel) {
  std::vector<BigInteger>& amountsOrLevels = rewards[type];
  const bool isStoneLevel = type == CurrencyType::RiftStone;
  if (amountsOrLevels.empty() || isStoneLevel)
    amountsOrLevels.push_back(amountOrStoneLevel);
  else
    amountsOrLevels[0] += amountOrStoneLevel;
}
}  // namespace

// ---- the endless tower ----

void UserInfinityData::SetInfinityTowerRank(int rank) {
  Rank = rank;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Tower).Emit();
}
void UserInfinityData::MarkFloorsAsOnServer() {
  if (!std::exchange(IsOnServer, true)) Save(soon);
}
void UserInfinityData::SetClearCharacterList(const std::vector<CharacterType>& heroes) {
  ClearCharacterList = heroes;
  Save(soon);
}

bool UserInfinityData::IsExistNormalReward() const {
  return int(ReceivedNormalRewardList.size()) < GetClearedTowerFloorCount();
}

bool UserInfinityData::ReceiveNormalReward(int floor) {
  if (!AddIfMissing(ReceivedNormalRewardList, floor)) return false;
  Save(soon);
  return true;
}

void UserInfinityData::ReceiveNormalReward() {
  if (!IsExistNormalReward()) return;
  RewardLists rewards = UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::InfinityTower);
  constexpr bool isPassReward = false;
  for (int floor = GetClearedTowerFloorCount(); floor > 0; --floor) {
    const bool wasClaimedBefore = !ReceiveNormalReward(floor);
    if (wasClaimedBefore) continue;
    if (const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(floor))
      for (const auto& [type, amount] : row->GetRewardDictionary(isPassReward)) AddReward(rewards, type, amount);
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTower_N", {}, alsoGrant);
}

bool UserInfinityData::IsExistReceivedPassReward() const {
  return HasTowerPass() && ReceivedPassRewardCount < 2 * GetClearedTowerFloorCount();
}
bool UserInfinityData::IsReceivedPassReward(int floor, int rewardNo) const {
  return HasTowerPass() && Contains(ReceviedPassRewardDictionary[floor], rewardNo);
}

bool UserInfinityData::ReceivePassReward(int floor, int rewardNo) {
  const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(floor);
  if (!row || !HasTowerPass() || floor > GetClearedTowerFloorCount()) return false;
  std::vector<int>& claimedRewardNos = ReceviedPassRewardDictionary[floor];
  if (!AddIfMissing(claimedRewardNos, rewardNo)) return false;
  ++ReceivedPassRewardCount;
  const int otherRewardNo = rewardNo == 1 ? 2 : 1;
  constexpr bool isPassReward = true;
  const bool hasOtherReward = row->GetRewardType(otherRewardNo, isPassReward) != CurrencyType::None;
  if (!hasOtherReward && AddIfMissing(claimedRewardNos, otherRewardNo)) ++ReceivedPassRewardCount;
  Save(soon);
  return true;
}

void UserInfinityData::ReceivePassRewardAll(std::function<void()> onConfirmed) {
  if (!IsExistReceivedPassReward()) return;
  RewardLists rewards;
  constexpr bool isPassReward = true;
  for (int floor = 1; floor <= GetClearedTowerFloorCount(); ++floor)
    for (const int rewardNo : {1, 2}) {
      const bool isNewlyClaimed = ReceivePassReward(floor, rewardNo);
      if (!isNewlyClaimed) continue;
      const TableDungeonData_TowerReward& row = *Table_Dungeon::Instance()->GetTowerRewardData(floor);
      const CurrencyType type = row.GetRewardType(rewardNo, isPassReward);
      if (type != CurrencyType::None) AddReward(rewards, type, row.GetRewardAmount(rewardNo, isPassReward));
    }
  UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTowerPass_All", std::move(onConfirmed), alsoGrant);
  PlayerDataChanged(PlayerTopic::Tower).Emit();
}

void UserInfinityData::ResetReceivedPassReward() {
  ReceviedPassRewardDictionary.clear();
  ReceivedPassRewardCount = 0;
  Save(soon);
}

// ---- rift stones ----

RiftStoneData UserRiftData::AddRiftStone(int level) {
  RiftStoneDataDictionary[level].push_back({level});
  Save(soon);
  return {level};
}

bool UserRiftData::UseRiftStone(const RiftStoneData& stone) {
  const int level = stone.Level;  // `stone` may refer to the removed stone
  std::vector<RiftStoneData>* stones = RiftStoneDataDictionary.Find(level);
  if (!stones || stones->empty()) return false;
  stones->pop_back();
  if (stones->empty()) RiftStoneDataDictionary.erase(level);
  Save(soon);
  return true;
}

int UserRiftData::GetRiftStoneCount(int level) const { return int(RiftStoneDataDictionary[level].size()); }
void UserRiftData::RemoveRiftStone(int level) { UseRiftStone({level}); }

RiftStoneData UserRiftData::CombineRiftStone(const RiftStoneData& stone) {
  const int level = stone.Level;
  if (GetRiftStoneCount(level) < 2) return stone;
  RemoveRiftStone(level);
  RemoveRiftStone(level);
  Save(atOnce);
  return AddRiftStone(level + 1);
}

std::vector<int> UserRiftData::CombineAllRiftStone() {
  std::vector<int> newStoneLevels;
  const std::vector<int> ownedLevels = RiftStoneDataDictionary.Keys();
  std::set<int> levelsToCombine(ownedLevels.begin(), ownedLevels.end());
  for (const int level : levelsToCombine) {
    const int pairCount = GetRiftStoneCount(level) / 2;
    for (int i = 0; i < pairCount; ++i) CombineRiftStone({level});
    if (pairCount == 0) continue;
    newStoneLevels.push_back(level + 1);
    levelsToCombine.insert(level + 1);  // so that the loop also combines the new stones
  }
  return newStoneLevels;
}

// ---- the rift's week ----

void UserRiftData::ResetWeekInfo(int newWeekNo) {
  WeekNo = newWeekNo;
  RiftRank = -1;
  RiftLevel = 0;
  RiftPoint = AlonePoint = BigInteger();
  NotifyTime = false;
  SaveAndNotify();
}

void UserRiftData::EndWeek() {
  EndedWeekNo = std::max(EndedWeekNo, WeekNo);
  Save(atOnce);
}
void UserRiftData::ReopenWeeksFrom(int firstWeekNo) {
  const bool wereWeeksEnded = EndedWeekNo >= firstWeekNo;
  if (!wereWeeksEnded) return;
  EndedWeekNo = firstWeekNo - 1;
  Save(soon);
}
void UserRiftData::RenumberCurrentWeek(int newWeekNo) {
  const bool wasUnsentPointWonThisWeek = UnsentWeekNo == WeekNo;
  if (wasUnsentPointWonThisWeek) UnsentWeekNo = newWeekNo;
  WeekNo = newWeekNo;
  Save(soon);
}

void UserRiftData::SaveAndNotify() {
  Save(soon);
  PlayerDataChanged(PlayerTopic::Rift).Emit();
}

void UserRiftData::SetRiftRankRecordFromServer(int rank, const BigInteger& score) {
  RiftRank = rank;
  SetRiftPoint(score);
}

void UserRiftData::SetRiftPoint(const BigInteger& point) {
  RiftPoint = point;
  if (point > TopRiftPoint) TopRiftPoint = point;
  SaveAndNotify();
}
void UserRiftData::RemoveRiftPoint(const BigInteger& point) {
  RiftPoint = std::max<BigInteger>(RiftPoint - point, 0);
  AlonePoint = std::min<BigInteger>(AlonePoint, RiftPoint);
  SaveAndNotify();
}

void UserRiftData::SetTopRiftRank(int newRank) {
  const bool isRanked = newRank >= 1, wasRankedBefore = TopRiftRank >= 1;
  const bool isNewRecord = isRanked && (!wasRankedBefore || newRank < TopRiftRank);
  if (!isNewRecord) return;
  TopRiftRank = newRank;
  SaveAndNotify();
}
void UserRiftData::SetRiftLevel(int level) {
  RiftLevel = level;
  TopRiftLevel = std::max<int>(TopRiftLevel, level);
  SaveAndNotify();
}

// Repairs old saves.
void UserRiftData::AfterLoad() {
  // Corrects old saves in which AlonePoint is higher than RiftPoint.
  AlonePoint = std::min<BigInteger>(AlonePoint, RiftPoint);
  // Old saves have no GainList. Adds an entry for their unsent points, with the number 0.
  if (GainList.empty() && UnsentPoint > 0) GainList.push_back({.No = 0, .Point = UnsentPoint});
  // Old saves have no TicketDayList.
  if (TicketDayList.empty() && TicketDay > 0) TicketDayList.push_back(TicketDay);
}

// Each day gives tickets once. If the server's clock has been some days ahead, the days that it has skipped still give
// their tickets.
bool UserRiftData::BeginTicketDay(int today) {
  constexpr size_t maxTicketDays = 8;  // if the clock was wrong by more days, the player needn't wait so long
  if (!AddIfMissing(TicketDayList, today)) return false;
  if (TicketDayList.size() > maxTicketDays) TicketDayList.erase(TicketDayList.begin());
  TicketDay = today;
  TicketDayBattles = 0;
  Save(soon);
  return true;
}

// The battles that the player can fight each day have numbers of this day. So they count even if his save lacks battles
// of earlier days, for example because another computer couldn't upload them. Further battles need extra tickets, and
// have numbers of the week. Otherwise the player could use these tickets again on each day.
void UserRiftData::BeginBattle() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const int dailyBattles = config.DungeonTicketRefillMaxCount + config.DungeonAdsRefillMaxCount;
  constexpr int maxBattlesPerDay = 1'000, maxBattlesPerWeek = 10'000;
  const int shortWeekNo = WeekNo % 100'000;  // the number comes from a server, and could be too large
  if (++TicketDayBattles <= dailyBattles) {
    LastBattleNo = TicketDay * maxBattlesPerDay + TicketDayBattles;
  } else {
    LastExtraBattleNo = std::max(LastExtraBattleNo, shortWeekNo * maxBattlesPerWeek) + 1;
    LastBattleNo = -LastExtraBattleNo;  // negative, because no day has negative numbers
  }
  Save(soon);
}

void UserRiftData::AddUnsentPoint(const BigInteger& newPoint) {
  const bool isNewWeek = UnsentWeekNo != WeekNo;
  if (isNewWeek) UnsentPoint = SentPoint = BigInteger();
  UnsentWeekNo = WeekNo;
  const bool areAllPointsConfirmed = UnsentPoint == 0 && AlonePoint == 0;
  // Deletes confirmed points, but not those of the running battle: the server expects the total of each battle, not
  // only its new points.
  if (areAllPointsConfirmed)
    std::erase_if(GainList, [&](const RiftBattlePoints& battle) { return isNewWeek || battle.No != LastBattleNo; });
  UnsentPoint = UnsentPoint + newPoint;
  auto battle = std::ranges::find(GainList, LastBattleNo, &RiftBattlePoints::No);
  if (battle == GainList.end()) battle = GainList.insert(battle, {.No = LastBattleNo});
  battle->Point += newPoint;
  Save(atOnce);
}
void UserRiftData::SubtractConfirmedPoints(const BigInteger& confirmedPoint) {
  UnsentPoint = std::max<BigInteger>(UnsentPoint - confirmedPoint, 0);
  SentPoint = BigInteger();
  Save(atOnce);
}
void UserRiftData::MarkPointsAsSent(const BigInteger& pointOnServerBefore) {
  SentPoint = UnsentPoint;
  SentFrom = pointOnServerBefore;
  Save(atOnce);
}

void UserRiftData::AddAlonePoint(const BigInteger& point) {
  AlonePoint = AlonePoint + point;
  Save(atOnce);
}
void UserRiftData::MoveAlonePointToUnsentPoint(int newWeekNo, int maxUnsentPoint) {
  const bool isUnsentPointOutdated = UnsentWeekNo != WeekNo;
  if (isUnsentPointOutdated) UnsentPoint = BigInteger();
  const BigInteger movedPoint = std::clamp<BigInteger>(maxUnsentPoint - UnsentPoint, 0, AlonePoint);
  const bool areAllPointsLocal = RiftPoint == AlonePoint;
  if (areAllPointsLocal) RiftRank = -1;
  RiftPoint = RiftPoint - AlonePoint + movedPoint;
  UnsentPoint = UnsentPoint + movedPoint;
  UnsentWeekNo = WeekNo = newWeekNo;
  AlonePoint = SentPoint = BigInteger();
  Save(atOnce);
}

void UserRiftData::AddPendingClaim(const PendingRiftClaim& claim) {
  RemovePendingClaim(claim.WeekNo);
  ClaimList.push_back(claim);
  Save(atOnce);
}
bool UserRiftData::HasPendingClaim(int weekNo) const {
  return std::ranges::find(ClaimList, weekNo, &PendingRiftClaim::WeekNo) != ClaimList.end();
}
void UserRiftData::RemovePendingClaim(int weekNo) {
  if (std::erase_if(ClaimList, [weekNo](const PendingRiftClaim& claim) { return claim.WeekNo == weekNo; }))
    Save(atOnce);
}

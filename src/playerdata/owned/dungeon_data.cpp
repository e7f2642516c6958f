#include "playerdata/owned/dungeon_data.h"

#include <algorithm>
#include <set>
#include <utility>

#include "engine/files/cipher.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"

namespace {
// The number of cleared floors. The leaderboard's server can also set the level, so the result is limited to the
// existing floors.
int GetClearedFloorCount() {
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  const int floorCount = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  return std::clamp(UserDataManager::GetDungeonLv(tower), 1, floorCount + 1) - 1;
}
bool HasTowerPass() { return UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01); }

// Adds the amount to the rewards. Each type has one entry, except for rift stones: their number is a level, so each
// stone gets its own entry.
void AddReward(RewardLists& rewards, CurrencyType type, const BigInteger& amount) {
  std::vector<BigInteger>& entries = rewards[type];
  if (entries.empty() || type == CurrencyType::RiftStone)
    entries.push_back(amount);
  else
    entries[0] += amount;
}
}  // namespace

// ---- the endless tower ----

void UserInfinityData::SetInfinityTowerRank(int rank) {
  Rank = rank;
  Save(false);
  PlayerDataChanged(PlayerTopic::Tower).Emit();
}
void UserInfinityData::SetOnServer() {
  if (!std::exchange(IsOnServer, true)) Save(false);
}
void UserInfinityData::SetClearCharacterList(const std::vector<CharacterType>& list) {
  ClearCharacterList = list;
  Save(false);
}

bool UserInfinityData::IsExistNormalReward() const {
  return int(ReceivedNormalRewardList.size()) < GetClearedFloorCount();
}

bool UserInfinityData::ReceiveNormalReward(int stageNo) {
  if (!AddIfMissing(ReceivedNormalRewardList, stageNo)) return false;
  Save(false);
  return true;
}

void UserInfinityData::ReceiveNormalReward() {
  if (!IsExistNormalReward()) return;
  RewardLists rewards = UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::InfinityTower);
  for (int floor = GetClearedFloorCount(); floor > 0; --floor) {
    if (!ReceiveNormalReward(floor)) continue;
    if (const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(floor))
      for (const auto& [type, amount] : row->GetRewardDictionary(false)) AddReward(rewards, type, amount);
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTower_N", {}, true);
}

bool UserInfinityData::IsExistReceivedPassReward() const {
  return HasTowerPass() && ReceivedPassRewardCount < 2 * GetClearedFloorCount();
}
bool UserInfinityData::IsReceivedPassReward(int stageNo, int rewardNo) const {
  return HasTowerPass() && Contains(ReceviedPassRewardDictionary[stageNo], rewardNo);
}

bool UserInfinityData::ReceivePassReward(int stageNo, int rewardNo) {
  const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(stageNo);
  if (!row || !HasTowerPass() || stageNo > GetClearedFloorCount()) return false;
  std::vector<int>& received = ReceviedPassRewardDictionary[stageNo];
  if (!AddIfMissing(received, rewardNo)) return false;
  ++ReceivedPassRewardCount;
  const int otherRewardNo = 3 - rewardNo;
  if (row->GetRewardType(otherRewardNo, true) == CurrencyType::None)
    ReceivedPassRewardCount += AddIfMissing(received, otherRewardNo);
  Save(false);
  return true;
}

void UserInfinityData::ReceivePassRewardAll(std::function<void()> callback) {
  if (!IsExistReceivedPassReward()) return;
  RewardLists rewards;
  for (int floor = 1; floor <= GetClearedFloorCount(); ++floor)
    for (const int no : {1, 2}) {
      if (!ReceivePassReward(floor, no)) continue;
      const TableDungeonData_TowerReward& row = *Table_Dungeon::Instance()->GetTowerRewardData(floor);
      if (row.GetRewardType(no, true) != CurrencyType::None)
        AddReward(rewards, row.GetRewardType(no, true), row.GetRewardAmount(no, true));
    }
  UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTowerPass_All", std::move(callback), true);
  PlayerDataChanged(PlayerTopic::Tower).Emit();
}

void UserInfinityData::ResetReceivedPassReward() {
  ReceviedPassRewardDictionary.clear();
  ReceivedPassRewardCount = 0;
  Save(false);
}

// ---- rift stones ----

RiftStoneData UserRiftData::AddRiftStone(int level) {
  RiftStoneDataDictionary[level].push_back({level});
  Save(false);
  return {level};
}

bool UserRiftData::UseRiftStone(const RiftStoneData& data) {
  const int level = data.Level;  // `data` may refer to the removed stone
  std::vector<RiftStoneData>* stones = RiftStoneDataDictionary.Find(level);
  if (!stones || stones->empty()) return false;
  stones->pop_back();
  if (stones->empty()) RiftStoneDataDictionary.erase(level);
  Save(false);
  return true;
}

int UserRiftData::GetRiftStoneCount(int level) const { return int(RiftStoneDataDictionary[level].size()); }
void UserRiftData::RemoveRiftStone(int level) { UseRiftStone({level}); }

RiftStoneData UserRiftData::CombineRiftStone(const RiftStoneData& data) {
  const int level = data.Level;
  if (GetRiftStoneCount(level) < 2) return data;
  RemoveRiftStone(level);
  RemoveRiftStone(level);
  Save(true);
  return AddRiftStone(level + 1);
}

std::vector<int> UserRiftData::CombineAllRiftStone() {
  std::vector<int> combined;
  const std::vector<int> keys = RiftStoneDataDictionary.Keys();
  std::set<int> levels(keys.begin(), keys.end());
  for (const int level : levels) {
    const int pairs = GetRiftStoneCount(level) / 2;
    for (int i = 0; i < pairs; ++i) CombineRiftStone({level});
    if (pairs == 0) continue;
    combined.push_back(level + 1);
    levels.insert(level + 1);  // so that the loop also combines the new stones
  }
  return combined;
}

// ---- the rift's week ----

void UserRiftData::ResetWeekInfo(int no) {
  WeekNo = no;
  RiftRank = -1;
  RiftLevel = 0;
  RiftPoint = AlonePoint = BigInteger();
  NotifyTime = false;
  SaveAndNotify();
}

void UserRiftData::EndWeek() {
  EndedWeekNo = std::max(EndedWeekNo, WeekNo);
  Save(true);
}
void UserRiftData::ReopenWeeks(int no) {
  if (EndedWeekNo < no) return;
  EndedWeekNo = no - 1;
  Save(false);
}
void UserRiftData::ChangeWeekNo(int no) {
  if (UnsentWeekNo == WeekNo) UnsentWeekNo = no;
  WeekNo = no;
  Save(false);
}

void UserRiftData::SaveAndNotify() {
  Save(false);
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

void UserRiftData::SetTopRiftRank(int rank) {
  if (rank < 1 || (TopRiftRank >= 1 && rank >= TopRiftRank)) return;
  TopRiftRank = rank;
  SaveAndNotify();
}
void UserRiftData::SetRiftLevel(int level) {
  RiftLevel = level;
  TopRiftLevel = std::max<int>(TopRiftLevel, level);
  SaveAndNotify();
}

// Starts a new session. Another device may have continued this save, so the points of earlier sessions must not change.
void UserRiftData::AfterLoad() {
  // An older build doesn't reset AlonePoint when it starts a week.
  AlonePoint = std::min<BigInteger>(AlonePoint, RiftPoint);
  // Saves of older builds have no GainList.
  if (GainList.empty() && UnsentPoint > 0) GainList.push_back({0, UnsentPoint});
  std::erase_if(GainList, [](const RiftSessionPoints& points) { return points.Point == 0; });
  BeginRiftSession();
}
void UserRiftData::BeginRiftSession() {
  int no = 0;
  for (const unsigned char byte : RandomBytes(sizeof no)) no = no << 8 | byte;
  GainList.push_back({no, 0});
}

void UserRiftData::AddUnsentPoint(const BigInteger& point) {
  if (UnsentWeekNo != WeekNo) UnsentPoint = SentPoint = BigInteger();
  if (UnsentPoint == 0 && AlonePoint == 0) GainList.clear(), BeginRiftSession();
  UnsentWeekNo = WeekNo;
  UnsentPoint = UnsentPoint + point;
  GainList.back().Point += point;
  Save(true);
}
void UserRiftData::RemoveUnsentPoint(const BigInteger& point) {
  UnsentPoint = std::max<BigInteger>(UnsentPoint - point, 0);
  SentPoint = BigInteger();
  Save(true);
}
void UserRiftData::SetSentPoint(const BigInteger& serverPoint) {
  SentPoint = UnsentPoint;
  SentFrom = serverPoint;
  Save(true);
}

void UserRiftData::AddLocalPoint(const BigInteger& point) {
  AlonePoint = AlonePoint + point;
  Save(true);
}
void UserRiftData::MoveLocalPointToUnsent(int weekNo, int maxPoint) {
  if (UnsentWeekNo != WeekNo) UnsentPoint = BigInteger();
  const BigInteger movedPoint = std::clamp<BigInteger>(maxPoint - UnsentPoint, 0, AlonePoint);
  if (RiftPoint == AlonePoint) RiftRank = -1;  // the rank came from the local leaderboards
  RiftPoint = RiftPoint - AlonePoint + movedPoint;
  UnsentPoint = UnsentPoint + movedPoint;
  UnsentWeekNo = WeekNo = weekNo;
  AlonePoint = SentPoint = BigInteger();
  Save(true);
}

void UserRiftData::AddClaim(const RiftClaim& claim) {
  RemoveClaim(claim.WeekNo);
  ClaimList.push_back(claim);
  Save(true);
}
bool UserRiftData::IsClaimed(int weekNo) const {
  return std::ranges::find(ClaimList, weekNo, &RiftClaim::WeekNo) != ClaimList.end();
}
void UserRiftData::RemoveClaim(int weekNo) {
  if (std::erase_if(ClaimList, [weekNo](const RiftClaim& claim) { return claim.WeekNo == weekNo; })) Save(true);
}

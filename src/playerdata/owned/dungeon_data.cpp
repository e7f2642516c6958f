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
#include "playerdata/saving/player_changes.h"
#include "tables/dungeon.h"

namespace {
// The ranking board sets the level, too; what lies above the last floor gives nothing.
int ClearedFloors() {
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  const int all = Table_Dungeon::Instance()->GetDungeonMaxLevel(tower);
  return std::clamp(UserDataManager::GetDungeonLv(tower), 1, all + 1) - 1;
}
bool HasPass() { return UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01); }

// Amounts are shown as one, but a rift stone of level 3 and one of level 5 are two things.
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
  Changed(PlayerTopic::Tower).Emit();
}
void UserInfinityData::SetOnServer() {
  if (!std::exchange(IsOnServer, true)) Save(false);
}
void UserInfinityData::SetClearCharacterList(const std::vector<CharacterType>& list) {
  ClearCharacterList = list;
  Save(false);
}

bool UserInfinityData::IsExistNormalReward() const { return int(ReceivedNormalRewardList.size()) < ClearedFloors(); }

bool UserInfinityData::ReceiveNormalReward(int stageNo) {
  if (!AddNew(ReceivedNormalRewardList, stageNo)) return false;
  Save(false);
  return true;
}

void UserInfinityData::ReceiveNormalReward() {
  if (!IsExistNormalReward()) return;
  RewardLists rewards = UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::InfinityTower);
  for (int floor = ClearedFloors(); floor > 0; --floor) {
    if (!ReceiveNormalReward(floor)) continue;
    if (const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(floor))
      for (const auto& [type, amount] : row->GetRewardDictionary(false)) AddReward(rewards, type, amount);
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTower_N", {}, true);
}

bool UserInfinityData::IsExistReceivedPassReward() const {
  return HasPass() && ReceivedPassRewardCount < 2 * ClearedFloors();
}
bool UserInfinityData::IsReceivedPassReward(int stageNo, int rewardNo) const {
  return HasPass() && Contains(ReceviedPassRewardDictionary[stageNo], rewardNo);
}

bool UserInfinityData::ReceivePassReward(int stageNo, int rewardNo) {
  const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(stageNo);
  if (!row || !HasPass() || stageNo > ClearedFloors()) return false;
  std::vector<int>& received = ReceviedPassRewardDictionary[stageNo];
  if (!AddNew(received, rewardNo)) return false;
  ++ReceivedPassRewardCount;
  const int other = 3 - rewardNo;
  if (row->GetRewardType(other, true) == CurrencyType::None) ReceivedPassRewardCount += AddNew(received, other);
  Save(false);
  return true;
}

void UserInfinityData::ReceivePassRewardAll(std::function<void()> callback) {
  if (!IsExistReceivedPassReward()) return;
  RewardLists rewards;
  for (int floor = 1; floor <= ClearedFloors(); ++floor)
    for (const int no : {1, 2}) {
      if (!ReceivePassReward(floor, no)) continue;
      const TableDungeonData_TowerReward& row = *Table_Dungeon::Instance()->GetTowerRewardData(floor);
      if (row.GetRewardType(no, true) != CurrencyType::None)
        AddReward(rewards, row.GetRewardType(no, true), row.GetRewardAmount(no, true));
    }
  UserResourceManager::SetRewardReceivedPopup(rewards, "R_InfinityTowerPass_All", std::move(callback), true);
  Changed(PlayerTopic::Tower).Emit();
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
  const int level = data.Level;  // it may be the one that goes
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
    levels.insert(level + 1);  // comes next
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
  Refresh();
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
void UserRiftData::MoveWeek(int no) {
  if (UnsentWeekNo == WeekNo) UnsentWeekNo = no;
  WeekNo = no;
  Save(false);
}

void UserRiftData::Refresh() {
  Save(false);
  Changed(PlayerTopic::Rift).Emit();
}

void UserRiftData::SetRiftRankRecordFromServer(int rank, const BigInteger& score) {
  RiftRank = rank;
  SetRiftPoint(score);
}

void UserRiftData::SetRiftPoint(const BigInteger& point) {
  RiftPoint = point;
  if (point > TopRiftPoint) TopRiftPoint = point;
  Refresh();
}
void UserRiftData::RemoveRiftPoint(const BigInteger& point) {
  RiftPoint = std::max<BigInteger>(RiftPoint - point, 0);
  AlonePoint = std::min<BigInteger>(AlonePoint, RiftPoint);
  Refresh();
}

void UserRiftData::SetTopRiftRank(int rank) {
  if (rank < 1 || (TopRiftRank >= 1 && rank >= TopRiftRank)) return;
  TopRiftRank = rank;
  Refresh();
}
void UserRiftData::SetRiftLevel(int level) {
  RiftLevel = level;
  TopRiftLevel = std::max<int>(TopRiftLevel, level);
  Refresh();
}

// Another device may have gone on with this save, so no run adds to what an earlier one has won.
void UserRiftData::AfterLoad() {
  AlonePoint = std::min<BigInteger>(AlonePoint, RiftPoint);  // an older build began a week, and doesn't know them
  if (GainList.empty() && UnsentPoint > 0) GainList.push_back({0, UnsentPoint});  // older builds had none
  std::erase_if(GainList, [](const RiftSessionPoints& gain) { return gain.Point == 0; });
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
void UserRiftData::RemoveUnsentPoint(const BigInteger& sent) {
  UnsentPoint = std::max<BigInteger>(UnsentPoint - sent, 0);
  SentPoint = BigInteger();
  Save(true);
}
void UserRiftData::SetSentPoint(const BigInteger& from) {
  SentPoint = UnsentPoint;
  SentFrom = from;
  Save(true);
}

void UserRiftData::AddLocalPoint(const BigInteger& point) {
  AlonePoint = AlonePoint + point;
  Save(true);
}
void UserRiftData::MoveLocalPointToUnsent(int weekNo, int most) {
  if (UnsentWeekNo != WeekNo) UnsentPoint = BigInteger();
  const BigInteger sent = std::clamp<BigInteger>(most - UnsentPoint, 0, AlonePoint);
  if (RiftPoint == AlonePoint) RiftRank = -1;  // he has none there
  RiftPoint = RiftPoint - AlonePoint + sent;
  UnsentPoint = UnsentPoint + sent;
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

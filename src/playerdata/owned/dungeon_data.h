// The two dungeons with a leaderboard. The endless tower: which rewards of its floors were claimed. The rift: the
// result of the week, the player's best results, and his rift stones, each of which opens a rift of its level.
#pragma once

#include <functional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// The next floor to play is UserDataManager::GetDungeonLv(Dungeon_InfinityTower).
struct UserInfinityData : SaveData {
  ObscuredInteger Rank = -1;                                       // the rank on the leaderboard; -1: none
  std::vector<int> ReceivedNormalRewardList;                       // floors
  OrderedMap<int, std::vector<int>> ReceviedPassRewardDictionary;  // claimed rewards (1 and 2) by floor
  int ReceivedPassRewardCount = 0;                                 // 2 for each floor whose rewards are all claimed
  std::vector<CharacterType> ClearCharacterList;                   // the heroes that cleared the highest floor
  bool IsOnServer = false;                                         // the server's leaderboard has this player's floors
  FIELDS(Rank, ReceivedNormalRewardList, ReceviedPassRewardDictionary, ReceivedPassRewardCount, ClearCharacterList,
         IsOnServer)

  void SetInfinityTowerRank(int rank);
  void SetOnServer();
  void SetClearCharacterList(const std::vector<CharacterType>& list);

  bool IsExistNormalReward() const;
  bool ReceiveNormalReward(int stageNo);  // false if it was claimed before
  void ReceiveNormalReward();             // claims and grants the rewards of all cleared floors

  bool IsExistReceivedPassReward() const;
  bool IsReceivedPassReward(int stageNo, int rewardNo) const;
  bool ReceivePassReward(int stageNo, int rewardNo);  // false if it can't be claimed. The caller must grant the reward
  void ReceivePassRewardAll(std::function<void()> callback);
  void ResetReceivedPassReward();
};

struct RiftStoneData {
  int Level = 0;
  FIELDS(Level)
};

// The result of a week whose rewards were requested from the server, while no response has arrived.
struct RiftClaim {
  int WeekNo = 0, Rank = 0;
  BigInteger Score;
  FIELDS(WeekNo, Rank, Score)
};

// The rift points won in one run of the program. Each run gets a new random number, even if two devices continue the
// same save. A server that remembers these numbers counts each point only once.
struct RiftSessionPoints {
  int No = 0;  // random
  BigInteger Point;
  FIELDS(No, Point)
};

struct UserRiftData : SaveData {
  int WeekNo = 0;
  int RiftRank = -1;  // below 1: none
  int RiftLevel = 0;
  ObscuredBigInteger RiftPoint;
  ObscuredInteger TopRiftRank, TopRiftLevel;
  ObscuredBigInteger TopRiftPoint;
  OrderedMap<int, std::vector<RiftStoneData>> RiftStoneDataDictionary;  // by level
  bool NotifyTime = false;  // the player was told that the week's last day has begun
  // Points from battles that no leaderboard on a server has confirmed yet, and their week.
  int UnsentWeekNo = 0;
  ObscuredBigInteger UnsentPoint;
  // SentPoint is the part of UnsentPoint that was sent but not confirmed. SentFrom is the server's total before that.
  ObscuredBigInteger SentPoint, SentFrom;
  ObscuredBigInteger AlonePoint;            // the part of RiftPoint that only the local leaderboards have counted
  std::vector<RiftSessionPoints> GainList;  // UnsentPoint and AlonePoint by session
  int EndedWeekNo = 0;  // the last week that ended with points. It isn't continued, even if the clock is set back
  std::vector<RiftClaim> ClaimList;
  FIELDS(WeekNo, RiftRank, RiftLevel, RiftPoint, TopRiftRank, TopRiftLevel, TopRiftPoint, RiftStoneDataDictionary,
         NotifyTime, UnsentWeekNo, UnsentPoint, SentPoint, SentFrom, AlonePoint, GainList, EndedWeekNo, ClaimList)
  void AfterLoad();

  // ---- stones ----
  RiftStoneData AddRiftStone(int level);
  bool UseRiftStone(const RiftStoneData& data);  // false if the player has none of this level
  int GetRiftStoneCount(int level) const;
  void RemoveRiftStone(int level);
  // With another stone of its level. Returns `data` if there is none.
  RiftStoneData CombineRiftStone(const RiftStoneData& data);
  std::vector<int> CombineAllRiftStone();  // returns the levels of the new stones

  // ---- the week ----
  void ResetWeekInfo(int no);
  void EndWeek();             // from now on the week's result can be claimed, and no more points count for it
  void ReopenWeeks(int no);   // weeks from `no` on count as not ended
  void ChangeWeekNo(int no);  // changes the number of the present week and keeps its points
  void SetRiftRank(int rank) { SetRiftRankRecordFromServer(rank, RiftPoint); }
  void SetRiftRankRecordFromServer(int rank, const BigInteger& score);
  void SetRiftPoint(const BigInteger& point);
  void AddRiftPoint(const BigInteger& point) { AddUnsentPoint(point); }
  void RemoveRiftPoint(const BigInteger& point);
  void SetTopRiftRank(int rank);
  void SetRiftLevel(int level);
  void AddUnsentPoint(const BigInteger& point);  // adds points of the present week
  // Removes points that the server has confirmed. Battles may have added others in the meantime.
  void RemoveUnsentPoint(const BigInteger& point);
  // Marks all unsent points as sent. `serverPoint` is the server's total before them.
  void SetSentPoint(const BigInteger& serverPoint);
  void AddLocalPoint(const BigInteger& point);  // adds points that only the local leaderboards have counted
  // Called when a server is available for the first time. Turns local points into unsent points until there are
  // `maxPoint` unsent points, and removes the other local points.
  void MoveLocalPointToUnsent(int weekNo, int maxPoint);
  void AddClaim(const RiftClaim& claim);
  bool IsClaimed(int weekNo) const;
  void RemoveClaim(int weekNo);  // called when the server has responded

 private:
  void BeginRiftSession();
  void SaveAndNotify();
};

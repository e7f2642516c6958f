// The player's progress in the endless tower and in the rift.
#pragma once

#include <functional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// The player's rank and claimed rewards in the endless tower.
struct UserInfinityData : SaveData {
  ObscuredInteger Rank = -1;                                       // the rank on the leaderboard; -1: no rank
  std::vector<int> ReceivedNormalRewardList;                       // floors whose free rewards were claimed
  OrderedMap<int, std::vector<int>> ReceviedPassRewardDictionary;  // by floor: the numbers of the claimed pass rewards
  int ReceivedPassRewardCount = 0;                                 // if a floor has only one reward, counts it twice
  std::vector<CharacterType> ClearCharacterList;                   // the heroes that cleared the highest floor
  bool IsOnServer = false;  // whether the server knows the player's cleared floors
  FIELDS(Rank, ReceivedNormalRewardList, ReceviedPassRewardDictionary, ReceivedPassRewardCount, ClearCharacterList,
         IsOnServer)

  void SetInfinityTowerRank(int rank);
  void MarkFloorsAsOnServer();
  // Stores the team that has cleared the highest floor so far.
  void SetClearCharacterList(const std::vector<CharacterType>& heroes);

  bool IsExistNormalReward() const;     // returns whether the player can claim the free reward of a cleared floor
  bool ReceiveNormalReward(int floor);  // only marks the reward as claimed; false if it was claimed before
  void ReceiveNormalReward();           // claims and grants the free rewards of all cleared floors

  // Returns whether the tower pass has rewards that the player can claim, but hasn't claimed yet.
  bool IsExistReceivedPassReward() const;
  // Returns whether the reward was claimed. Without the tower pass, always returns false.
  bool IsReceivedPassReward(int floor, int rewardNo) const;
  bool ReceivePassReward(int floor, int rewardNo);  // only marks the reward as claimed; false if it can't be claimed
  void ReceivePassRewardAll(std::function<void()> onConfirmed);  // claims and grants all pass rewards
  void ResetReceivedPassReward();
};

struct RiftStoneData {
  int Level = 0;  // the level of the rift that this stone opens
  FIELDS(Level)
};

// A claim for the rift rewards of a past week. The server hasn't responded to this claim yet.
struct PendingRiftClaim {
  int WeekNo = 0, Rank = 0;
  BigInteger Score;
  FIELDS(WeekNo, Rank, Score)
};

// The rift points that the player won in one battle. The server uses `No` to count the points of each battle only once.
struct RiftBattlePoints {
  int No = 0;  // see UserRiftData::LastBattleNo
  BigInteger Point;
  FIELDS(No, Point)
};

struct UserRiftData : SaveData {
  int WeekNo = 0;
  int RiftRank = -1;  // below 1: no rank
  int RiftLevel = 0;
  ObscuredBigInteger RiftPoint;
  ObscuredInteger TopRiftRank, TopRiftLevel;
  ObscuredBigInteger TopRiftPoint;
  OrderedMap<int, std::vector<RiftStoneData>> RiftStoneDataDictionary;  // by level
  bool NotifyTime = false;                 // whether the game has told the player that the week's last day has begun
  int UnsentWeekNo = 0;                    // the week in which the player won UnsentPoint
  ObscuredBigInteger UnsentPoint;          // points that no leaderboard has confirmed yet
  ObscuredBigInteger SentPoint;            // the part of UnsentPoint that the game has already sent to the server
  ObscuredBigInteger SentFrom;             // the player's points on the server before the game sent SentPoint
  ObscuredBigInteger AlonePoint;           // the part of RiftPoint that only the local leaderboards have counted
  std::vector<RiftBattlePoints> GainList;  // the points of each battle, until a server has confirmed all points
  int EndedWeekNo = 0;  // the last week that EndWeek has ended. It stays ended, even if the clock is set back
  std::vector<PendingRiftClaim> ClaimList;
  int LastBattleNo = 0;            // see BeginBattle
  int LastExtraBattleNo = 0;       // the number of the last battle that needed an extra ticket
  int TicketDay = 0;               // the day of the latest refill of the tickets, if there is a server
  int TicketDayBattles = 0;        // the battles since then
  std::vector<int> TicketDayList;  // the days of the latest refills, including TicketDay
  FIELDS(WeekNo, RiftRank, RiftLevel, RiftPoint, TopRiftRank, TopRiftLevel, TopRiftPoint, RiftStoneDataDictionary,
         NotifyTime, UnsentWeekNo, UnsentPoint, SentPoint, SentFrom, AlonePoint, GainList, EndedWeekNo, ClaimList,
         LastBattleNo, LastExtraBattleNo, TicketDay, TicketDayBattles, TicketDayList)
  void AfterLoad();

  // ---- stones ----
  RiftStoneData AddRiftStone(int level);
  bool UseRiftStone(const RiftStoneData& stone);  // removes a stone; false if the player has no stone of this level
  int GetRiftStoneCount(int level) const;
  void RemoveRiftStone(int level);
  // Combines two stones of the same level. Returns the new stone, or `stone` if the player has no second stone.
  RiftStoneData CombineRiftStone(const RiftStoneData& stone);
  std::vector<int> CombineAllRiftStone();  // combines all pairs of stones; returns the levels of the new stones

  // ---- the week ----
  void ResetWeekInfo(int newWeekNo);        // starts a week without points
  void EndWeek();                           // ends the present week. The player can now claim its rewards
  void ReopenWeeksFrom(int firstWeekNo);    // undoes EndWeek for `firstWeekNo` and all later weeks
  void RenumberCurrentWeek(int newWeekNo);  // changes the number of the present week, and keeps the points
  void SetRiftRank(int rank) { SetRiftRankRecordFromServer(rank, RiftPoint); }
  void SetRiftRankRecordFromServer(int rank, const BigInteger& score);
  void SetRiftPoint(const BigInteger& point);
  void AddRiftPoint(const BigInteger& point) { AddUnsentPoint(point); }
  void RemoveRiftPoint(const BigInteger& point);
  void SetTopRiftRank(int newRank);  // only changes TopRiftRank if `newRank` is better
  void SetRiftLevel(int level);
  bool BeginTicketDay(int today);  // returns false if it was already called for this day
  // Must be called when the player has paid for a battle. Gives it a number. If the player loads an older save to use a
  // ticket again, the new battle gets the same number as the old one. So the server only counts the better result of
  // both.
  void BeginBattle();
  void AddUnsentPoint(const BigInteger& newPoint);  // called when the player has won points in the present week
  // Must be called when a leaderboard has confirmed that it received points. Subtracts them from UnsentPoint.
  void SubtractConfirmedPoints(const BigInteger& confirmedPoint);
  // Must be called when the game is about to send UnsentPoint to the server. `pointOnServerBefore` is the number of
  // points that the server already has.
  void MarkPointsAsSent(const BigInteger& pointOnServerBefore);
  void AddAlonePoint(const BigInteger& point);  // called when a local leaderboard has counted these points
  // Moves AlonePoint to UnsentPoint. Called when the game reaches a server for the first time. If UnsentPoint would
  // exceed `maxUnsentPoint`, the player loses the excess points.
  void MoveAlonePointToUnsentPoint(int newWeekNo, int maxUnsentPoint);
  void AddPendingClaim(const PendingRiftClaim& claim);
  bool HasPendingClaim(int weekNo) const;  // whether ClaimList has a claim for this week
  void RemovePendingClaim(int weekNo);     // called when the server has responded to the claim

 private:
  void SaveAndNotify();
};

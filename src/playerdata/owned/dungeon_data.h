// The two dungeons with ranks. The endless tower: which floors' rewards were claimed. The rift: the week's result, the
// best ever, and the stones, each of which opens a rift of its level.
#pragma once

#include <functional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// The next floor to play is UserDataManager::GetDungeonLv(Dungeon_InfinityTower).
struct UserInfinityData : SaveData {
  ObscuredInteger Rank = -1;                                       // -1: none
  std::vector<int> ReceivedNormalRewardList;                       // floors
  OrderedMap<int, std::vector<int>> ReceviedPassRewardDictionary;  // rewards 1 and 2 by floor
  int ReceivedPassRewardCount = 0;                                 // 2 for each floor that is done
  std::vector<CharacterType> ClearCharacterList;                   // who reached the highest floor
  bool IsOnServer = false;                                         // a server's board has counted floors of his
  FIELDS(Rank, ReceivedNormalRewardList, ReceviedPassRewardDictionary, ReceivedPassRewardCount, ClearCharacterList,
         IsOnServer)

  void SetInfinityTowerRank(int rank);
  void SetOnServer();
  void SetClearCharacterList(const std::vector<CharacterType>& list);

  bool IsExistNormalReward() const;
  bool ReceiveNormalReward(int stageNo);  // false if it was claimed
  void ReceiveNormalReward();             // all, and grants them

  bool IsExistReceivedPassReward() const;
  bool IsReceivedPassReward(int stageNo, int rewardNo) const;
  bool ReceivePassReward(int stageNo, int rewardNo);  // false if it can't be claimed; the caller grants it
  void ReceivePassRewardAll(std::function<void()> callback);
  void ResetReceivedPassReward();
};

struct RiftStoneData {
  int Level = 0;
  FIELDS(Level)
};

// A week's result that was asked for, and nobody has answered yet.
struct RiftClaim {
  int WeekNo = 0, Rank = 0;
  BigInteger Score;
  FIELDS(WeekNo, Rank, Score)
};

// What was won in one run of the game. Two devices that play on with the same save each have one of their own, so a
// board that remembers them counts each point once, whoever sends it, and however often.
struct RiftSessionPoints {
  int No = 0;  // by chance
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
  bool NotifyTime = false;                                              // the week's last day was announced
  // What battles brought and no board has heard of, and the week that it belongs to.
  int UnsentWeekNo = 0;
  ObscuredBigInteger UnsentPoint;
  ObscuredBigInteger SentPoint, SentFrom;   // of these, what is on its way to a server; and what it had before
  ObscuredBigInteger AlonePoint;            // of the week's points, what no server has heard of
  std::vector<RiftSessionPoints> GainList;  // what both belong to
  int EndedWeekNo = 0;  // the last one that ended with points: it never goes on, whatever the clock says
  std::vector<RiftClaim> ClaimList;
  FIELDS(WeekNo, RiftRank, RiftLevel, RiftPoint, TopRiftRank, TopRiftLevel, TopRiftPoint, RiftStoneDataDictionary,
         NotifyTime, UnsentWeekNo, UnsentPoint, SentPoint, SentFrom, AlonePoint, GainList, EndedWeekNo, ClaimList)
  void AfterLoad();

  // ---- stones ----
  RiftStoneData AddRiftStone(int level);
  bool UseRiftStone(const RiftStoneData& data);  // false if there is none
  int GetRiftStoneCount(int level) const;
  void RemoveRiftStone(int level);
  RiftStoneData CombineRiftStone(const RiftStoneData& data);  // with another of its level; itself if there is none
  std::vector<int> CombineAllRiftStone();                     // the levels that got new ones

  // ---- the week ----
  void ResetWeekInfo(int no);
  void EndWeek();            // its result can be taken; nothing more counts for it
  void ReopenWeeks(int no);  // from this one on none has ended
  void MoveWeek(int no);     // all that was won belongs to another week
  void SetRiftRank(int rank) { SetRiftRankRecordFromServer(rank, RiftPoint); }  // nothing uses it yet
  void SetRiftRankRecordFromServer(int rank, const BigInteger& score);
  void SetRiftPoint(const BigInteger& point);
  void AddRiftPoint(const BigInteger& point) { AddUnsentPoint(point); }  // nothing uses it yet
  void RemoveRiftPoint(const BigInteger& point);
  void SetTopRiftRank(int rank);
  void SetRiftLevel(int level);
  void AddUnsentPoint(const BigInteger& point);    // to this week's
  void RemoveUnsentPoint(const BigInteger& sent);  // more may have come meanwhile
  void SetSentPoint(const BigInteger& from);       // all of them are on their way
  void AddLocalPoint(const BigInteger& point);     // the player's own boards have counted them
  void MoveLocalPointToUnsent(int weekNo,
                              int most);  // there is a server now: it gets so many, the others are forgotten
  void AddClaim(const RiftClaim& claim);
  bool IsClaimed(int weekNo) const;
  void RemoveClaim(int weekNo);  // it was answered

 private:
  void BeginRiftSession();
  void Refresh();
};

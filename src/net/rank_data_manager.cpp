#include "net/rank_data_manager.h"

#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(RankDataManager)

namespace {
// With nobody else on the boards, a place depends on the score alone.
int RankOf(const BigInteger& score) {
  constexpr int64_t first = 2'000'000;
  return score > 0 ? int((BigInteger(first) / score).ToInt()) + 1 : 0;
}
}  // namespace

int RiftRankState::GetRemainTime() const { return endTime - TimeManager::GetCurrentTime(true); }

Routine RankDataManager::Reply(std::function<void(RankScore)> answered, RankScore score) {
  co_await NextFrame();
  answered(score);
}

void RankDataManager::RequestRiftSendScore(int weekNo, const BigInteger& score,
                                           std::function<void(RankScore)> answered) {
  const UserRiftData& rift = UserDataManager::UserRiftData;
  if (weekNo != rift.WeekNo) return (void)Start(Reply(std::move(answered), {-1}));
  const BigInteger total = rift.RiftPoint + score;
  Start(Reply(std::move(answered), {1, RankOf(total), total}));
}

void RankDataManager::SendRiftPoints(std::function<void(RankScore)> answered) {
  const UserRiftData& rift = UserDataManager::UserRiftData;
  RequestRiftSendScore(rift.UnsentWeekNo, rift.UnsentPoint, [answered = std::move(answered)](RankScore score) {
    UserRiftData& rift = UserDataManager::UserRiftData;
    if (score.code == 1) rift.SetRiftRankRecordFromServer(score.rank, score.score);
    if (score.code == 1 || score.code == -1) rift.ForgetUnsentPoint();
    answered(score);
  });
}

void RankDataManager::RequestRankSendScore(RankType, const BigInteger& score, std::function<void(RankScore)> answered) {
  const BigInteger floors = UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1 + score;
  Start(Reply(std::move(answered), {1, RankOf(floors), floors}));
}

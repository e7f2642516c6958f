/*
 * Decides which pass rewards the player can claim, and grants them. The base class holds the rules
 * that both tracks share, and the two subclasses supply the steps, the table rows and the claim
 * records in the player's data. A claim passes through CanClaim, then MarkAsClaimed, and only then
 * reaches the resource manager. The track objects have no data of their own, so one constant
 * instance of each is enough.
 */
#include "playerdata/rules/reward_track.h"

#include <algorithm>

#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/progress.h"

namespace {
// A template, because the level table and the tower table have different row types. A missing row
// or a number other than 1 or 2 gives a reward of type None, which CanClaim rejects.
template <class Row>
RewardTrack::TrackReward GetRewardInRow(const Row* row, int rewardNo, bool isPassReward) {
  if (!row || rewardNo < 1 || rewardNo > 2) return {};
  return {row->GetRewardType(rewardNo, isPassReward), row->GetRewardAmount(rewardNo, isPassReward)};
}

class LevelTrack : public RewardTrack {
 public:
  CurrencyType GetPassType() const override { return CurrencyType::LevelUpPass01; }
  int GetFirstStep() const override { return Table_Level::Instance()->MinimumLevel; }
  int GetLastStep() const override { return Table_Level::Instance()->MaximumLevel; }
  int GetCurrentStep() const override { return UserDataManager::Level(); }
  // The current level itself counts as reached: at level 10, the reward of step 10 can be claimed.
  bool IsReached(int step) const override { return step <= GetCurrentStep(); }
  float GetStepProgress() const override {
    const TableLevelData* row = Table_Level::Instance()->GetTableLevelData(GetCurrentStep());
    // The check for a positive Exp prevents a division by zero. With 150 of 600 experience the
    // result is 0.25, and any surplus is capped at 1.
    return row && row->Exp > 0 ? std::min(UserDataManager::Exp() / float(row->Exp), 1.f) : 0;
  }
  TrackReward GetTrackReward(int step, int rewardNo, bool isPassReward) const override {
    return GetRewardInRow(Table_Level::Instance()->GetTableLevelRewardData(step), rewardNo, isPassReward);
  }
  bool IsClaimed(int step, int rewardNo) const override {
    return UserDataManager::UserShopData.IsLevelPassReceivedReward(step, rewardNo);
  }

 protected:
  bool MarkAsClaimed(int step, int rewardNo) const override {
    // Returning false keeps Claim from granting the reward. The signal is emitted only after the
    // claim has been recorded, so listeners read the new state.
    if (!UserDataManager::UserShopData.AddLevelPassReceivedReward(step, rewardNo)) return false;
    PlayerDataChanged(PlayerTopic::Level).Emit();
    return true;
  }
  std::string GetEventName(int step) const override { return "R_LevelPass_" + std::to_string(step); }
};

class TowerTrack : public RewardTrack {
 public:
  CurrencyType GetPassType() const override { return CurrencyType::InfinityTowerPass01; }
  int GetFirstStep() const override { return 1; }
  int GetLastStep() const override { return Table_Dungeon::Instance()->DungeonTowerMaxLevel; }
  int GetCurrentStep() const override { return UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower); }
  // The current floor is still to be played, so it doesn't count: at floor 10, the last reached
  // step is 9.
  bool IsReached(int step) const override { return step < GetCurrentStep(); }
  TrackReward GetTrackReward(int step, int rewardNo, bool isPassReward) const override {
    return GetRewardInRow(Table_Dungeon::Instance()->GetTowerRewardData(step), rewardNo, isPassReward);
  }
  bool IsClaimed(int step, int rewardNo) const override {
    return UserDataManager::UserInfinityData.IsReceivedPassReward(step, rewardNo);
  }

 protected:
  bool MarkAsClaimed(int step, int rewardNo) const override {
    if (!UserDataManager::UserInfinityData.ReceivePassReward(step, rewardNo)) return false;
    PlayerDataChanged(PlayerTopic::Tower).Emit();
    return true;
  }
  std::string GetEventName(int step) const override { return "R_InfinityTowerPass_" + std::to_string(step); }
};
}  // namespace

const RewardTrack& RewardTrack::OfLevelPass() {
  // Created at the first call and shared by all callers, so the returned reference stays valid.
  static const LevelTrack track;
  return track;
}
const RewardTrack& RewardTrack::OfTowerPass() {
  static const TowerTrack track;
  return track;
}

bool RewardTrack::HasPass() const { return UserDataManager::UserResourceData.IsObtainCurrency(GetPassType()); }

bool RewardTrack::CanClaim(int step, int rewardNo) const {
  constexpr bool isPassReward = true;
  // The limits are tested before the claim records and the table are read, so those are only asked
  // about steps within the track that the player has reached.
  return HasPass() && step >= GetFirstStep() && step <= GetLastStep() && IsReached(step) &&
         !IsClaimed(step, rewardNo) && GetTrackReward(step, rewardNo, isPassReward).type != CurrencyType::None;
}

bool RewardTrack::CanClaimAny() const {
  // Ending at the first unreached step is enough, because IsReached compares the step with the
  // current one, so no later step can be reached either.
  for (int step = GetFirstStep(); step <= GetLastStep() && IsReached(step); ++step)
    if (CanClaim(step, 1) || CanClaim(step, 2)) return true;
  return false;
}

// Tells whether a level pass reward is waiting to be claimed, not whether one was claimed before.
bool UserShopData::HasLevelPassReceivedReward() const { return RewardTrack::OfLevelPass().CanClaimAny(); }

bool RewardTrack::Claim(int step, int rewardNo, Vec2 startPosition) const {
  // The order matters: MarkAsClaimed changes the player's data, so it runs only if CanClaim allows
  // it. The reward is granted only after it is marked, so a second call can't grant it again.
  if (!CanClaim(step, rewardNo) || !MarkAsClaimed(step, rewardNo)) return false;
  constexpr bool isPassReward = true;
  const TrackReward reward = GetTrackReward(step, rewardNo, isPassReward);
  UserResourceManager::OnReward({{reward.type, {reward.amount}}}, GetEventName(step), startPosition);
  return true;
}

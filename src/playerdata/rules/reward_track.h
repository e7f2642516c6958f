// A track of rewards. There are two tracks: the steps of one track are the player's levels, and the steps of the other
// track are the floors of the endless tower. Each step has up to four rewards. All players get the two free rewards
// automatically. Players who have bought the pass of the track can also claim the two pass rewards.
#pragma once

#include <string>

#include "engine/base/geometry.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

class RewardTrack {
 public:
  virtual ~RewardTrack() = default;
  static const RewardTrack& OfLevelPass();
  static const RewardTrack& OfTowerPass();

  virtual CurrencyType GetPassType() const = 0;
  virtual int GetFirstStep() const = 0;
  virtual int GetLastStep() const = 0;
  virtual int GetCurrentStep() const = 0;  // returns the player's level, or the floor that he plays next
  virtual bool IsReached(int step) const = 0;
  virtual float GetStepProgress() const { return 0; }  // returns the progress to the next step, from 0 to 1

  struct TrackReward {
    CurrencyType type = CurrencyType::None;
    BigInteger amount;
  };
  // Returns a pass reward if `isPassReward` is true, otherwise a free reward. `rewardNo` is 1 or 2. If there is no such
  // reward, its type is None.
  virtual TrackReward GetTrackReward(int step, int rewardNo, bool isPassReward) const = 0;
  virtual bool IsClaimed(int step, int rewardNo) const = 0;

  bool HasPass() const;
  bool CanClaim(int step, int rewardNo) const;
  bool CanClaimAny() const;  // whether the player can claim a pass reward of any step
  // Grants a pass reward. The reward's icons fly from `startPosition` to the currency display. Returns false if the
  // reward can't be claimed.
  bool Claim(int step, int rewardNo, Vec2 startPosition = {}) const;

 protected:
  virtual bool MarkAsClaimed(int step, int rewardNo) const = 0;
  virtual std::string GetEventName(int step) const = 0;
};

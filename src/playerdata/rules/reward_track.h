// Rewards for each step of a track: the player's levels, or the floors of the endless tower. Each step has two free
// rewards, which are granted automatically, and two rewards for owners of the track's pass, which must be claimed.
#pragma once

#include <string>

#include "engine/base/geometry.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

class RewardTrack {
 public:
  virtual ~RewardTrack() = default;
  static const RewardTrack& OfLevels();
  static const RewardTrack& OfTower();

  virtual CurrencyType GetPassType() const = 0;
  virtual int GetFirstStep() const = 0;
  virtual int GetLastStep() const = 0;
  virtual int GetCurrentStep() const = 0;  // the player's present step
  virtual bool IsReached(int step) const = 0;
  virtual float GetStepProgress() const { return 0; }  // the progress from the present step to the next, from 0 to 1

  struct TrackReward {
    CurrencyType type = CurrencyType::None;
    BigInteger amount;
  };
  // `no` is 1 or 2. The type is None if there is no such reward.
  virtual TrackReward GetTrackReward(int step, int no, bool withPass) const = 0;
  virtual bool IsClaimed(int step, int no) const = 0;

  bool HasPass() const;
  bool CanClaim(int step, int no) const;
  bool CanClaimAny() const;  // whether any reward can be claimed
  // Claims and grants a reward, which flies to its counter from `startPosition` on the canvas. Returns false if it
  // can't be claimed.
  bool Claim(int step, int no, Vec2 startPosition = {}) const;

 protected:
  virtual bool MarkAsClaimed(int step, int no) const = 0;
  virtual std::string GetEventName(int step) const = 0;
};

// Rewards for the steps of a way: the player's levels, or the floors of the endless tower. Each step has two free ones,
// which come by themselves, and two for owners of the way's pass, which are claimed.
#pragma once

#include <string>

#include "engine/base/geometry.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

class RewardTrack {
 public:
  virtual ~RewardTrack() = default;
  static const RewardTrack& Level();
  static const RewardTrack& Tower();

  virtual CurrencyType Pass() const = 0;
  virtual int First() const = 0;
  virtual int Last() const = 0;
  virtual int Current() const = 0;  // the step that the player is at
  virtual bool IsReached(int step) const = 0;
  virtual float GetStepProgress() const { return 0; }  // of the way from the present step to the next

  struct TrackReward {
    CurrencyType type = CurrencyType::None;
    BigInteger amount;
  };
  virtual TrackReward GetTrackReward(int step, int no, bool withPass) const = 0;  // no is 1 or 2; None: there is none
  virtual bool IsClaimed(int step, int no) const = 0;

  bool HasPass() const;
  bool CanClaim(int step, int no) const;
  bool HasClaim() const;  // something can be claimed
  // Grants it in the same step; it flies from a place on the canvas. False: it can't be claimed.
  bool Claim(int step, int no, Vec2 place = {}) const;

 protected:
  virtual bool Record(int step, int no) const = 0;
  virtual std::string Tag(int step) const = 0;
};

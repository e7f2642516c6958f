// Generates random numbers. With the same seed, the numbers are always the same.
#pragma once

#include <cstdint>

#include "engine/base/geometry.h"

class Random {
 public:
  explicit Random(uint64_t seed = 1) { Seed(seed); }
  void Seed(uint64_t seed) { state_ = seed; }

  uint64_t Next();             // any 64-bit number
  int Int(int from, int end);  // at least `from` and less than `end`; returns `from` if end <= from
  int64_t Int64(int64_t from, int64_t end);
  float Float(float from = 0, float to = 1);  // both limits are possible results
  bool Chance(float probability) { return probability > 0 && Float() <= probability; }
  Vec2 GetPointInCircle(float radius = 1);  // a random point, evenly distributed over the circle's area

  template <class List>
  auto& Pick(List& list) {  // returns a random element; the list must not be empty
    return list[size_t(Int(0, int(list.size())))];
  }

 private:
  uint64_t state_;
};

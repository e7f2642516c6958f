// Random numbers. All of the game's come from one seeded source, so that a test can play the same game twice.
#pragma once

#include <cstdint>

#include "engine/base/geometry.h"

class Random {
 public:
  explicit Random(uint64_t seed = 1) { Seed(seed); }
  void Seed(uint64_t seed) { state_ = seed; }

  uint64_t Next();            // all 64 bits
  int Int(int from, int to);  // from <= result < to; from if the range is empty
  int64_t Int64(int64_t from, int64_t to);
  float Float(float from = 0, float to = 1);  // both ends are possible
  bool Chance(float probability) { return probability > 0 && Float() <= probability; }
  Vec2 InCircle(float radius = 1);  // evenly spread over its area

  template <class List>
  auto& Pick(List& list) {  // one of a list that is not empty
    return list[size_t(Int(0, int(list.size())))];
  }

 private:
  uint64_t state_;
};

#include "engine/base/random.h"

uint64_t Random::Next() {
  // The algorithm splitmix64.
  state_ += 0x9e3779b97f4a7c15;
  uint64_t number = state_;
  number = (number ^ (number >> 30)) * 0xbf58476d1ce4e5b9;
  number = (number ^ (number >> 27)) * 0x94d049bb133111eb;
  return number ^ (number >> 31);
}

int64_t Random::Int64(int64_t from, int64_t end) {
  if (from >= end) return from;
  const uint64_t numberCount = uint64_t(end) - uint64_t(from);
  const auto offset = uint64_t((unsigned __int128)(Next()) * numberCount >> 64);  // from 0 to numberCount - 1
  return int64_t(uint64_t(from) + offset);
}

int Random::Int(int from, int end) { return int(Int64(from, end)); }

float Random::Float(float from, float to) {
  constexpr uint32_t steps = (1u << 24);
  return Lerp(from, to, float(Next() % (steps + 1)) / steps);
}

Vec2 Random::GetPointInCircle(float radius) { return DirectionOf(Float(0, 360)) * (radius * std::sqrt(Float())); }

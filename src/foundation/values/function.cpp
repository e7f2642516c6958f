/*
 * Converts ids, splits seconds into clock parts, builds short texts, and computes curves and
 * simple motion. The id conversions shift an enum number by a fixed offset and check the range
 * before or after. The shorter time splits and the time text build on the split into four parts,
 * and the curves share one helper. Only the random source keeps state between calls.
 */
#include "foundation/values/function.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

#include "engine/world/world.h"
#include "foundation/values/text_format.h"

// Call this anew for each use: a stored reference would stay with the old world after a change of
// worlds. The fallback keeps its sequence between calls.
Random& Chance() {
  static Random random;
  return World::Exists() ? World::Current().random : random;
}

namespace Function {

int ToInt(double value) {
  // The upper limit is written as the negated smallest int, because 2147483648 is exact as a
  // double. NaN fails both comparisons and also gives the smallest int.
  constexpr int smallest = std::numeric_limits<int>::min();
  return value > double(smallest) - 1 && value < -double(smallest) ? int(value) : smallest;
}

int RoundToInt(double value) { return ToInt(std::nearbyint(value)); }

namespace {
// These offsets work only while both enum ranges of a pair list their members in the same order
// and without differing gaps. An insertion in one range must be mirrored in the other.
constexpr int toFood = int(CurrencyType::Food_Start) - int(CurrencyType::Ingd_Start);
constexpr int toSoulStone = int(CurrencyType::HeroSoulStone_Normal);
constexpr int toStone = int(CurrencyType::HeroStone_Normal) - int(AttributeType::Normal);
}  // namespace

CurrencyType GetIngredient(CurrencyType food) {
  return IsFood(food) ? CurrencyType(int(food) - toFood) : CurrencyType::None;
}

CurrencyType GetFood(CurrencyType ingredient) {
  return IsIngredient(ingredient) ? CurrencyType(int(ingredient) + toFood) : CurrencyType::None;
}

CurrencyType GetHeroPice(Tier tier) {
  return tier >= Tier::Normal && tier <= Tier::Legend ? CurrencyType(int(tier) + toSoulStone) : CurrencyType::None;
}

Tier GetHeroPiceTier(CurrencyType soulStone) {
  // The number may lie outside the tiers here. GetHeroPice does the range check, so the limits are
  // written down only once.
  const Tier tier = Tier(int(soulStone) - toSoulStone);
  return GetHeroPice(tier) != CurrencyType::None ? tier : Tier::Normal;
}

CurrencyType GetStoneType(AttributeType attribute) {
  const CurrencyType stone = CurrencyType(int(attribute) + toStone);
  return IsStone(stone) ? stone : CurrencyType::HeroStone_Normal;
}

AttributeType GetStoneType(CurrencyType stone) {
  return IsStone(stone) ? AttributeType(int(stone) - toStone) : AttributeType::Normal;
}

// Up to 5, the amount itself is the count. Then the steps get coarser: 250 Gold gives 2 + 5 = 7,
// and 3000 Gold gives 2000 / 1000 + 10 = 12. Other currencies use steps ten times smaller. The
// count stops at 20.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount) {
  if (type == CurrencyType::RiftStone) return 1;
  const int count = amount.ToInt();
  const int part = type == CurrencyType::Gold ? 100 : 10;
  if (count <= 5) return count;
  if (count <= 10 * part) return std::min(5, count / part) + 5;
  return std::min((count - 10 * part) / (10 * part) + 10, 20);
}

// Negative times count as 0. For 90061 seconds, the remainders 3661, 61 and 1 give 1 day, 1 hour,
// 1 minute and 1 second.
void GetTime(float time, int& day, int& hour, int& min, int& sec) {
  const double whole = std::floor(std::max(time, 0.f));
  day = ToInt(whole / 86400);
  hour = int(std::fmod(whole, 86400)) / 3600;
  min = int(std::fmod(whole, 3600)) / 60;
  sec = int(std::fmod(whole, 60));
}

void GetTime(float time, int& hour, int& min, int& sec) {
  int day;
  GetTime(time, day, hour, min, sec);
  // Replaces the hour of the day with the total, so this must follow the call: 90000 seconds give
  // 25 hours, not 1.
  hour = ToInt(std::max(time, 0.f) / 3600.);
}

void GetTime(float time, int& min, int& sec) {
  int day, hour;
  GetTime(time, day, hour, min, sec);
  // Overwrites the minute of the hour in the same way: 7325 seconds give 122 minutes and 5
  // seconds.
  min = ToInt(std::max(time, 0.f) / 60.);
}

std::string GetTimeString(float time) {
  int day, hour, min, sec;
  GetTime(time, day, hour, min, sec);
  if (day >= 1) return FormatText("{0}D {1}H", day, hour);
  return hour < 1 ? FormatText("{0}M {1}S", min, sec) : FormatText("{0}H {1}M", hour, min);
}

std::string FormatNumber(float number) {
  const float size = std::abs(number);
  // Rounds down, also below zero: -123.4 becomes -124.
  if (size >= 100) return FixedText(std::floor(number), 0);
  return WithoutTrailingZeros(FixedText(number, size >= 10 ? 1 : 2));
}

std::string GetDaySuffix(int day) {
  // 11, 12 and 13 take "th" despite their last digit, also after a hundred: 111 gives "th", but
  // 121 gives "st".
  const int last = day % 100 >= 11 && day % 100 <= 13 ? 0 : day % 10;
  return last == 1 ? "st" : last == 2 ? "nd" : last == 3 ? "rd" : "th";
}

std::string GetRandomUserName() { return FormatText("Chef{0:D8}", Chance().Int(0, 99999999)); }

namespace {
// Draws the points together, pair by pair, until one is left.
Vec2 Bezier(std::initializer_list<Vec2> points, float ratio) {
  // Room for the longest curve here. A list of more than five points would write past the end.
  Vec2 between[5];
  std::copy(points.begin(), points.end(), between);
  // Each round overwrites the points from the left, which works because a point is read for the
  // last time when it is replaced. At ratio 0.5, the values 0, 10, 20 become 5, 15 and then 10.
  for (size_t count = points.size(); count > 1; --count)
    for (size_t i = 0; i + 1 < count; ++i) between[i] = Lerp(between[i], between[i + 1], std::clamp(ratio, 0.f, 1.f));
  return between[0];
}
}  // namespace

Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio) { return Bezier({start, middle, end}, ratio); }
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio) {
  return Bezier({start, middle01, middle02, end}, ratio);
}
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio) {
  return Bezier({start, middle01, middle02, middle03, end}, ratio);
}
// Blends two three-point curves that meet at the target, using the same ratio again. Halfway, the
// target has a weight of only a quarter, so the curve is drawn towards it without having to touch
// it.
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end, float ratio) {
  return Bezier({Bezier({start, middle01, target}, ratio), Bezier({target, middle02, end}, ratio)}, ratio);
}

// Only the direction from the pivot to the target counts. Its length is normalized away and
// replaced by `distance`.
Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees, float distance) {
  return pivot + Matrix::Place({}, degrees, {1, 1}).Vector((target - pivot).Normalized()) * distance;
}

// The position moves with the mean of the old and new velocity, so the velocity comes first. This
// is exact for constant gravity: from rest, with gravity 10 and a step of 2, the speed becomes 20
// and the distance 20. The inputs are copies, so the outputs may be the same variables.
void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity) {
  newVelocity = velocity + gravity * timeStep;
  newPosition = position + (velocity + newVelocity) * (timeStep / 2);
}

bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point) {
  point = {};
  const Vec2 a = a2 - a1, b = b2 - b1, between = a1 - b1;
  const float area = a.Cross(b);
  // Zero means parallel directions or a segment without length. Overlapping segments on one line
  // therefore count as not meeting, and `point` stays at its default.
  if (area == 0) return false;
  // Both values are positions along their segments, from 0 at the start to 1 at the end. The ends
  // themselves count as hits.
  const float alongA = b.Cross(between) / area, alongB = a.Cross(between) / area;
  if (alongA < 0 || alongA > 1 || alongB < 0 || alongB > 1) return false;
  point = a1 + a * alongA;
  return true;
}

}  // namespace Function

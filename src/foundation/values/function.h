// Small helpers that everybody uses: the numbers of stages, conversions between ids, times and numbers as short texts,
// curves. Amounts of money have their own in money.h, lists of loading steps in load_list.h.
#pragma once

#include <string>

#include "engine/base/random.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"

Random& Chance();  // the world's one source of chance; without a world, one of its own

namespace Function {

// ---- numbers ----
int ToInt(double value);       // cuts the fraction; the smallest int for what doesn't fit
int RoundToInt(double value);  // halves to the even one

// ---- stages: counted within their chapter, or over all chapters as a level ----
inline int stageCount = 10;  // stages of a chapter; the tuning record sets it
inline int GetStageLevel(int chapter, int stage) { return stage + stageCount * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / stageCount + 1; }
inline int GetStageNo(int level) { return (level - 1) % stageCount + 1; }

// ---- ids ----
constexpr bool IsBetween(CurrencyType type, CurrencyType start, CurrencyType end) { return type > start && type < end; }
constexpr bool IsIngredient(CurrencyType type) {
  return IsBetween(type, CurrencyType::Ingd_Start, CurrencyType::Ingd_End);
}
constexpr bool IsFood(CurrencyType type) { return IsBetween(type, CurrencyType::Food_Start, CurrencyType::Food_End); }
constexpr bool IsRecipe(CurrencyType type) {
  return IsBetween(type, CurrencyType::Recipe_Start, CurrencyType::Recipe_End);
}
constexpr bool IsStone(CurrencyType type) {
  return type >= CurrencyType::HeroStone_Normal && type <= CurrencyType::HeroStone_Grass;
}
constexpr bool IsHeroCard(CurrencyType type) {
  return type >= CurrencyType::Hero_Card_Normal && type <= CurrencyType::Hero_Card_Legend;
}
constexpr bool IsRelicCard(CurrencyType type) {
  return type >= CurrencyType::Relic_Card_Normal && type <= CurrencyType::Relic_Card_Legend;
}
CurrencyType GetIngredient(CurrencyType food);  // None for anything else
CurrencyType GetFood(CurrencyType ingredient);  // None for anything else
CurrencyType GetHeroPice(Tier tier);            // the soul stone of a tier
Tier GetHeroPiceTier(CurrencyType soulStone);   // Normal for anything else
CurrencyType GetStoneType(AttributeType attribute);
AttributeType GetStoneType(CurrencyType stone);  // Normal for anything else

// How many pickups fly to the counter for a gain.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount);

// ---- times in seconds ----
void GetTime(float time, int& day, int& hour, int& min, int& sec);
void GetTime(float time, int& hour, int& min, int& sec);  // hours beyond 23
void GetTime(float time, int& min, int& sec);             // minutes beyond 59
std::string GetTimeString(float time);                    // "2D 0H", "1H 0M" or "59M 59S"

// ---- texts ----
std::string FormatNumber(float number);  // three digits at most where there is a fraction: "3.46", "12.3", "123"
std::string GetDaySuffix(int day);       // "st", "nd", "rd", "th"
std::string GetRandomUserName();

// ---- curves: from start to end as the ratio goes from 0 to 1 ----
Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio);
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end,
                         float ratio);  // passes near it

// ---- geometry ----
inline float Angle(Vec2 start, Vec2 end) { return AngleOf(end - start); }
Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees,
                  float distance);  // around the pivot, at this distance from it
void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity);
bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point);  // of two segments; never for parallel ones

}  // namespace Function

// Tests of conversions between ids, player names, reward effects, times and curves.
#include <gtest/gtest.h>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/curves.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/player_names.h"

namespace {

using namespace Function;

TEST(Function, ConvertsBetweenRelatedIds) {
  // Both ids share their last four digits: Ingd_5008 is 10005008 and Food_5008 is 20005008.
  EXPECT_EQ(GetFood(CurrencyType::Ingd_5008), CurrencyType::Food_5008);
  EXPECT_EQ(GetIngredient(CurrencyType::Food_1001), CurrencyType::Ingd_1001);
  // The markers lie at the borders of the ingredient range and are no ingredients, and a dish has
  // no dish of its own. GetFood answers None for them instead of an id that belongs to no item.
  for (const auto marker : {CurrencyType::Ingd_Start, CurrencyType::Ingd_End, CurrencyType::Food_1001})
    EXPECT_EQ(GetFood(marker), CurrencyType::None);
  EXPECT_EQ(GetHeroPice(Tier::Legend), CurrencyType::HeroSoulStone_Legend);
  EXPECT_EQ(GetHeroPice(Tier(4)), CurrencyType::None);
  EXPECT_EQ(GetHeroPiceTier(CurrencyType::HeroSoulStone_Epic), Tier::Epic);
  // Normal is also the answer for a currency that is no soul stone, even for HeroPiece_Legend, so
  // it does not prove that the argument was one.
  for (const auto other : {CurrencyType::None, CurrencyType::Gold, CurrencyType::HeroPiece_Legend})
    EXPECT_EQ(GetHeroPiceTier(other), Tier::Normal) << Name(other);
  EXPECT_EQ(GetStoneType(AttributeType::Grass), CurrencyType::HeroStone_Grass);
  EXPECT_EQ(GetStoneType(AttributeType::None), CurrencyType::HeroStone_Normal);
  EXPECT_EQ(GetStoneType(CurrencyType::HeroStone_Water), AttributeType::Water);
  EXPECT_EQ(GetStoneType(CurrencyType::HeroStone_Unknown), AttributeType::Normal);
}

TEST(PlayerNames, ContainOnlyAllowedCharacters) {
  // The space and the exclamation mark are dropped. So is U+314F, a single vowel, while the full
  // syllable U+AC00 and the Arabic digit U+0667 stay. The last two cases hold a character cut off
  // after two of its three bytes, and two continuation bytes without a first byte.
  const std::pair<const char*, const char*> cases[] = {{"Ann 7!", "Ann7"},
                                                       {"\uac00\u314f\u0667", "\uac00\u0667"},
                                                       // Invalid UTF-8, which would decode to A.
                                                       {"G\xe0\x81\x81\xc1\x81Z", "GZ"},
                                                       {"G\xea\xb0", "G"},
                                                       {"\xb0\x80G", "G"}};
  for (const auto& [typed, clean] : cases) EXPECT_EQ(RemoveForbiddenNameCharacters(typed), clean) << typed;
  EXPECT_FALSE(IsValidPlayerName("G\xe0\x81\x81"));
}

TEST(Function, EffectCountGrowsWithTheReward) {
  // Small gem amounts are returned as they are, so 4 gives 4 and the result can even be negative.
  // Gold stops at 20. The last amount, 2^40, would become 0 if it were narrowed to 32 bits.
  const struct {
    CurrencyType type;
    int64_t amount;
    int count;
  } cases[] = {{CurrencyType::Gold, 150, 6},      {CurrencyType::Gold, 1000, 10},     {CurrencyType::Gold, 2500, 11},
               {CurrencyType::Gold, 50000, 20},   {CurrencyType::Gem, 7, 5},          {CurrencyType::Gem, 60, 10},
               {CurrencyType::Gem, 350, 12},      {CurrencyType::Gem, 4, 4},          {CurrencyType::Gem, -3, -3},
               {CurrencyType::RiftStone, 900, 1}, {CurrencyType::Gold, 1ll << 40, 20}};
  for (const auto& c : cases) EXPECT_EQ(GetResourceEffectCount(c.type, c.amount), c.count) << c.amount;
}

TEST(Function, SplitsTimesIntoTheirParts) {
  int day, hour, min, sec;
  // 90061 is 86400 + 3600 + 60 + 1, so each part is 1.
  GetTime(90061, day, hour, min, sec);
  EXPECT_EQ(std::vector({day, hour, min, sec}), std::vector({1, 1, 1, 1}));
  // Without a day parameter the days are counted in the hours, 24 + 1, and below without hours in
  // the minutes, 25 * 60 + 1.
  GetTime(90061, hour, min, sec);
  EXPECT_EQ(std::vector({hour, min, sec}), std::vector({25, 1, 1}));
  GetTime(90061, min, sec);
  EXPECT_EQ(std::vector({min, sec}), std::vector({1501, 1}));
  GetTime(-5, min, sec);
  EXPECT_EQ(std::vector({min, sec}), std::vector({0, 0}));
  // Only two units are shown, starting with the largest that is not zero: "2D 0H", "59M 59S" and
  // "1H 0M".
  EXPECT_EQ(GetTimeString(172800) + GetTimeString(3599) + GetTimeString(3600), "2D 0H59M 59S1H 0M");
}

TEST(Function, CalculatesCurvesAndIntersections) {
  const Vec2 a{0, 0}, b{0, 4}, c{4, 4}, d{4, 0}, e{8, 0};
  const auto expectNear = [](Vec2 p, Vec2 q) { EXPECT_LT((p - q).Length(), 1e-5f) << p.x << " " << p.y; };
  // At 0.5 the weights are 1/4, 1/2, 1/4, which gives x = 4/4 = 1 and y = 4/2 + 4/4 = 3. With four
  // points they are 1, 3, 3, 1 eighths, with five 1, 4, 6, 4, 1 sixteenths.
  expectNear(GetBezier(a, b, c, 0.5f), {1, 3});
  expectNear(GetBezier(a, b, c, d, 0.5f), {2, 3});
  expectNear(GetBezier(a, b, c, d, e, 0.5f), {3, 2.5f});
  // The last argument is far above 1, yet the result is the end point and no point beyond it.
  expectNear(GetBezierWithTarget(a, b, c, d, e, 7), e);
  Vec2 point;
  EXPECT_TRUE(GetIntersectPoint(a, c, b, d, point));
  expectNear(point, {2, 2});
  EXPECT_FALSE(GetIntersectPoint(a, d, a, e, point));       // on one line
  EXPECT_FALSE(GetIntersectPoint(a, {1, 1}, b, d, point));  // too short to intersect
  // The point turns around {1, 0} by 90 degrees. The last argument replaces its distance of 2 from
  // that centre, so it ends 5 above it.
  expectNear(RotateTarget({3, 0}, {1, 0}, 90, 5), {1, 5});
}

}  // namespace

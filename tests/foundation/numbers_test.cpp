// Tests of amounts, masked numbers, and numbers as texts.
#include "foundation/values/numbers.h"

#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

#include "engine/base/data.h"
#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "logged_errors.h"

namespace {

using namespace Function;
using namespace Function::MoneyFormatter;

BigInteger ParseBig(std::string_view digits) { return BigInteger::Parse(digits).value(); }

template <class T>
T ReadText(std::string_view json, bool* isValid = nullptr) {
  // Also returned if reading fails, so a caller that needs to know whether the text was valid has
  // to pass `isValid`.
  T value{};
  const auto file = DataFile::Parse(std::string(json), "test", DataSource::Save);
  // The root is tested first because it is dereferenced in the same expression.
  const bool isRead = file->Root() && Read(value, *file->Root(), DataSource::Save);
  if (isValid) *isValid = isRead;
  return value;
}

TEST(BigInteger, CalculatesWithMoreThan64Bits) {
  const BigInteger max64 = std::numeric_limits<int64_t>::max(), min64 = std::numeric_limits<int64_t>::min();
  // Division cuts towards zero and the remainder has the sign of the dividend: -3 * 2 + -1 is -7.
  // Dividing the lowest 64-bit number by -1, or negating it, has no 64-bit result and must grow
  // beyond that range. NaN becomes 0, and Parse accepts spaces around the number, a plus sign and
  // leading zeros.
  const std::pair<BigInteger, const char*> cases[] = {
      {max64 + 1, "9223372036854775808"},
      {min64 - 1, "-9223372036854775809"},
      {max64 * max64, "85070591730234615847396907784232501249"},
      {min64 / -1, "9223372036854775808"},
      {-min64, "9223372036854775808"},
      {max64 + 1 - 2, "9223372036854775806"},
      {BigInteger(-7) / 2, "-3"},
      {BigInteger(-7) % 2, "-1"},
      {ParseBig("-340282366920938463463374607431768211456") / ParseBig("18446744073709551616"),
       "-18446744073709551616"},
      {BigInteger::FromDouble(-2.9), "-2"},
      {BigInteger::FromDouble(1e20), "100000000000000000000"},
      {BigInteger::FromDouble(NAN), "0"},
      {ParseBig(" +0012 "), "12"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(value.ToString(), text);
  EXPECT_EQ(max64 + 1 - 1, max64);
  EXPECT_LT(min64 - 1, min64);
  EXPECT_GT(max64 * max64, max64);
  // An amount far below the range of int becomes the lowest int. Keeping just the low 32 bits
  // would give -1 here.
  EXPECT_EQ((max64 * -max64).ToInt(), std::numeric_limits<int>::min());
  // Spaces are accepted around the digits but not between them.
  for (const char* wrong : {"", "-", "1x", "0x10", "1 2", "--1"}) EXPECT_FALSE(BigInteger::Parse(wrong)) << wrong;
}

TEST(BigInteger, ReportsADivisionByZero) {
  LoggedErrors reports;
  // The result is 0 and an error is logged, so the calculation goes on.
  EXPECT_EQ(BigInteger(5) / 0, 0);
  EXPECT_EQ(reports.size(), 1);
}

TEST(BigInteger, IsSavedAsANumber) {
  const std::string digits = "-123456789012345678901234567890";
  // The 30 digits are written without quotes and have to come back exactly, which they would not
  // if they passed through a double.
  EXPECT_EQ(ToJson(ParseBig(digits)), digits);
  EXPECT_EQ(ReadText<BigInteger>(digits), ParseBig(digits));
  bool isValid = true;
  // Units such as k are understood in the texts of tables by TryParse, but not in a saved number.
  ReadText<BigInteger>("\"250k\"", &isValid);
  EXPECT_FALSE(isValid);
}

TEST(Money, IsShortenedWithoutRounding) {
  // Three digits are kept and the rest is cut, so 999999 is 999k and not 1m. A fraction of zeros
  // is left out as a whole: 1005 gives 1k, while 1500 keeps its 0 as 1.50k. Other currencies are
  // not shortened but stop at a limit, which depends on the currency and is marked with a plus.
  // CrystalJar shows all its digits.
  const struct {
    const char* money;
    CurrencyType type;
    const char* text;
  } cases[] = {{"999", CurrencyType::Gold, "999"},
               {"-123456", CurrencyType::Gold, "-123456"},
               {"1000", CurrencyType::Gold, "1k"},
               {"1005", CurrencyType::Gold, "1k"},
               {"1050", CurrencyType::Gold, "1.05k"},
               {"1234", CurrencyType::Gold, "1.23k"},
               {"1500", CurrencyType::Gold, "1.50k"},
               {"12345", CurrencyType::Gold, "12.3k"},
               {"12050", CurrencyType::Gold, "12k"},
               {"123456", CurrencyType::Gold, "123k"},
               {"999999", CurrencyType::Gold, "999k"},
               {"1000000", CurrencyType::Gold, "1m"},
               {"999999999", CurrencyType::Gold, "999m"},
               {"999999999999", CurrencyType::Gold, "999b"},
               {"1000000000000000", CurrencyType::Gold, "1a"},
               {"123456", CurrencyType::Gem, "99999+"},
               {"99999", CurrencyType::HeroSoulStone_Legend, "99999"},
               {"9999", CurrencyType::Energy, "9999"},
               {"10000", CurrencyType::Energy, "9999+"},
               {"1000", CurrencyType::DungeonTicket_Rift, "999+"},
               {"1234567", CurrencyType::CrystalJar, "1234567"}};
  for (const auto& c : cases) EXPECT_EQ(MoneyFormatter::GetMoneyString(ParseBig(c.money), c.type), c.text) << c.money;
  // The power 5 is a, so 30 is z and 31 starts the double letters with aa. The first letter
  // changes every 26 powers: 31 + 26 = 57 is ba, and 31 + 675 = 706 is zz, the last unit.
  const std::pair<int, const char*> units[] = {{30, "1z"}, {31, "1aa"}, {57, "1ba"}, {706, "1zz"}, {707, ">zz"}};
  for (const auto& [power, text] : units)
    EXPECT_EQ(MoneyFormatter::GetMoneyString(BigInteger::Power(1000, power), CurrencyType::Gold), text);
  // Without a currency type another format is used: one decimal is enough for 1.5k, millions have
  // a capital M, and too large amounts become >T.
  EXPECT_EQ(GetMoneyString(1500) + GetMoneyString(2000000) + GetMoneyString(int64_t(1e15)), "1.5k2M>T");
}

TEST(Money, IsParsedFromTheTextsOfTables) {
  // Only one letter at the end is taken as the unit, so "5aa" leaves "5a", which is no number.
  // Everything from a dot on is dropped together with the unit, so "1.5k" is 1.
  const struct {
    const char* text;
    const char* money;
    const char* error;
  } cases[] = {{"250k", "250000", ""},
               {"3b", "3000000000", ""},
               {"2a", "2000000000000000", ""},
               {"12", "12", ""},
               {"1.9", "1", ""},
               {"1.5k", "1", ""},
               {".5", "0", ""},
               {"", "0", "Biginteger Parse Error: Input is null or empty."},
               {"k", "0", "Biginteger Parse Error: Invalid number format: "},
               {"5aa", "0", "Biginteger Parse Error: Invalid number format: 5a"},
               {"ABC", "0", "Biginteger Parse Error: ABC"}};
  for (const auto& c : cases) {
    LoggedErrors reports;
    // Starts with a value that no case expects, to show that a failed parse sets the amount to 0
    // and does not leave it as it was.
    BigInteger money = 77;
    // An empty error text in the table stands for a successful parse.
    EXPECT_EQ(TryParse(c.text, money), *c.error == 0) << c.text;
    EXPECT_EQ(money, ParseBig(c.money)) << c.text;
    EXPECT_EQ(fmt::format("{}", fmt::join(reports, " ")), c.error);
  }
}

TEST(Money, CalculatesPartsOfAmounts) {
  // The last argument is in percent: 100 + (200 - 100) * 50 / 100 is 150. A negative one gives the
  // start.
  EXPECT_EQ(MoneyFormatter::Lerp(100, 200, 50), 150);
  EXPECT_EQ(MoneyFormatter::Lerp(100, 200, 100), 200);
  EXPECT_EQ(MoneyFormatter::Lerp(100, 200, -1), 100);
  // The share has four decimals and stays between 0 and 1. A total of 0 gives 0 instead of a
  // division by zero.
  EXPECT_EQ(NormalizeBigInteger(1, 3), 0.3333f);
  EXPECT_EQ(NormalizeBigInteger(5, 0), 0);
  EXPECT_EQ(NormalizeBigInteger(7, 5), 1);
  EXPECT_EQ(NormalizeBigInteger(-1, 5), 0);
  EXPECT_EQ(ScaleToBigInteger(1000, 0.5f), 500);
  EXPECT_EQ(ScaleToBigInteger(-7, 1.f), -7);
  // The 41 digits have to be exact, so the amount itself must not pass through a floating-point
  // number.
  EXPECT_EQ(ScaleToBigInteger(BigInteger::Power(10, 40), 1.5f), ParseBig("15" + std::string(39, '0')));
  // The limits are crossed here, 8 being the lower and 2 the upper one. The lower limit wins.
  EXPECT_EQ(ClampBigInt(5, 8, 2), 8);
}

TEST(Masked, HasANewKeyAfterEachAssignment) {
  ObscuredBigInteger amount(ParseBig("-123456789012345678901234567890"));
  const std::string first = ToJson(amount);
  // The same value is assigned again. The saved text contains the key, so it differs although the
  // value does not.
  amount.SetValue(amount);
  EXPECT_NE(ToJson(amount), first);
  EXPECT_EQ(amount.Value(), ParseBig("-123456789012345678901234567890"));
}

TEST(Masked, ReturnsTheSameValue) {
  // The lowest number is written as a subtraction because 9223372036854775808 does not fit into a
  // long long literal.
  for (const int64_t value : {0ll, -1ll, 5ll, -9223372036854775807ll - 1}) {
    EXPECT_EQ(ObscuredBigInteger(value).Value(), value);
    EXPECT_EQ(ObscuredInteger(int(value)).Value(), int(value));
  }
  // The bits are compared because NaN is not equal to itself, and -0 would be equal to 0.
  for (const float value : {-0.f, 2.5f, INFINITY, NAN})
    EXPECT_EQ(std::bit_cast<int>(ObscuredFloat(value).Value()), std::bit_cast<int>(value));
  ObscuredInteger level = 7;
  level += 3;
  EXPECT_EQ(level, 10);
}

TEST(Masked, HasTheFormOfExistingSaves) {
  EXPECT_EQ(ToJson(ObscuredInteger(7)), R"({"Value":7})");
  EXPECT_EQ(ToJson(ObscuredFloat(0)), R"({"Value":0.0})");
  EXPECT_EQ(ReadText<ObscuredInteger>(R"({"Value":7})"), 7);
  // The encrypted value is used, not the plain one beside it.
  const std::string stored = R"({"EncryptedValue":12,"EncryptionKey":9,"FakeValue":5,"Value":99})";
  // The value is 12 xor 9, in bits 1100 xor 1001 = 0101, which is 5.
  const auto amount = ReadText<ObscuredBigInteger>(stored);
  EXPECT_EQ(amount.Value(), 5);
  // Writing keeps the key and the encrypted value as they were read. Value now holds the decrypted
  // 5, and the plain 99 moves to FakeValue.
  EXPECT_EQ(ToJson(amount), R"({"EncryptedValue":12,"EncryptionKey":9,"FakeValue":99,"Value":5})");
}

TEST(TextFormat, FillsPlaceholders) {
  EXPECT_EQ(FormatText("Lv {0:D2} {1}", 7, "x"), "Lv 07 x");
  // The minus sign does not count as one of the three digits. 2.25 lies exactly between 2.2 and
  // 2.3 and is rounded up here, where printf would choose the even 2.2.
  EXPECT_EQ(FormatText("{0:D3}|{1:F1}|{1:F0}|{1:F2}|{1}", -5, 2.25f), "-005|2.3|2|2.25|2.25");
  EXPECT_EQ(FormatText("{1}{0}", Tier::Epic, ParseBig("123456789012345678901")), "123456789012345678901Epic");
  // Floats are written with the fewest digits that identify them, and without an exponent even if
  // they are very small.
  EXPECT_EQ(FormatText("{0} {1} {2}", 0.1f + 0.2f, 12345678.f, 0.00001f), "0.3 12345678 0.00001");
  // Mistakes in the text stay visible and do no harm.
  EXPECT_EQ(FormatText("{0} {1} {x} {0:Q} {0:F-1} {0:D-1} {", 5), "5 {1} {x} {0:Q} {0:F-1} {0:D-1} {");
  // The number of digits is limited to 99, so that a text cannot ask for a string of a gigabyte.
  // The other four characters come from the part before it.
  EXPECT_EQ(FormatText("{{0}} {0:D999999999}", 5).size(), 4u + 99);
}

TEST(Numbers, AreRoundedToIntegers) {
  // Halves go to the even neighbour: 0.5 to 0, but 1.5 to 2.
  EXPECT_EQ(RoundToInt(0.5), 0);
  EXPECT_EQ(RoundToInt(1.5), 2);
  EXPECT_EQ(RoundToInt(-1.5), -2);
  EXPECT_EQ(ToInt(-2.9), -2);
  // A plain cast of these values is undefined in C++. ToInt gives the lowest int for each of them,
  // also for the one that is too large.
  for (const double wrong : {3e9, -3e9, double(NAN)}) EXPECT_EQ(ToInt(wrong), std::numeric_limits<int>::min());
}

TEST(Numbers, AreFormattedAsShortTexts) {
  // Numbers below 10 have up to two decimals and those below 100 one, with zeros at the end left
  // out. From 100 on the fraction is cut, so 123.9 is 123. A number that rounds to zero loses its
  // minus sign.
  const std::pair<float, const char*> cases[] = {{3.456f, "3.46"}, {3.5f, "3.5"},   {3, "3"},          {12.34f, "12.3"},
                                                 {99.96f, "100"},  {123.9f, "123"}, {0.05f, "0.05"},   {0, "0"},
                                                 {-0.001f, "0"},   {1000, "1000"},  {-12.34f, "-12.3"}};
  for (const auto& [number, text] : cases) EXPECT_EQ(FormatNumber(number), text);
}

}  // namespace

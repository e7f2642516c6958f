// Shows amounts to the player ("1.23m"), reads amounts from data files ("250k"), and calculates parts of amounts.
//
// The units are k, m, b and t for a thousand, a million, a billion and a trillion, then a to z, then aa to zz. Each
// unit is a thousand times the previous one.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

namespace Function {

namespace MoneyFormatter {
// Shows three digits at most, and cuts off the rest without rounding. Gems, stones, tickets and battle items are shown
// in full up to a limit, and from there on as "999+".
std::string GetMoneyString(const BigInteger& money, CurrencyType currencyType);

// Reads a whole number, which may end with one unit letter. Ignores everything from a decimal point on, also the unit:
// "1.5k" is 1. If the text can't be read, reports an error, sets `value` to 0 and returns false.
bool TryParse(std::string_view text, BigInteger& value);

// The value between a and b at this percentage.
BigInteger Lerp(const BigInteger& a, const BigInteger& b, int percent);
float NormalizeBigInteger(const BigInteger& a, const BigInteger& b);  // a / b, limited to 0 to 1, in steps of 1/10000
BigInteger ScaleToBigInteger(const BigInteger& a, float value);       // a * value, precise to seven decimals of `value`
BigInteger ClampBigInt(const BigInteger& value, const BigInteger& min, const BigInteger& max);
}  // namespace MoneyFormatter

std::string GetMoneyString(int64_t money);   // with up to two decimals: "1.5k", "2M"
std::string GetIngredientString(int money);  // "99999+" from 100000 on

// The number of flying pictures that show the player this reward.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount);

}  // namespace Function

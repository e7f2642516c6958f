// Converts amounts to texts for the player ("1.23m"), reads amounts from data files ("250k"), and calculates with them.
//
// The suffixes are k, m, b and t for a thousand, a million, a billion and a trillion, then a to z, then aa to zz.
// Each suffix means a thousand times the previous one. The letters k, m, b and t occur twice. In data files, they
// always have their first meaning, such as a billion for b.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

namespace Function {

namespace MoneyFormatter {
// Returns a short text such as "1.23m", rounded down. Some currencies are shown without suffixes, and above a limit as
// "999+".
std::string GetMoneyString(const BigInteger& money, CurrencyType currencyType);

// Reads a whole number with or without a suffix: "250k" is 250000. Decimals such as "1.5k" aren't supported. If the
// text can't be read, logs an error, sets `value` to 0 and returns false.
bool TryParse(std::string_view text, BigInteger& value);

// Returns the number that lies `percent` of the way from a to b. The result is always between a and b.
BigInteger Lerp(const BigInteger& a, const BigInteger& b, int percent);
// Returns `value` as a fraction of `max`, from 0 to 1.
float NormalizeBigInteger(const BigInteger& value, const BigInteger& max);
BigInteger ScaleToBigInteger(const BigInteger& number, float factor);  // uses seven decimals of the factor
BigInteger ClampBigInt(const BigInteger& value, const BigInteger& min, const BigInteger& max);
}  // namespace MoneyFormatter

std::string GetMoneyString(int64_t money);   // with up to two decimals: "1.5k", "2M"
std::string GetIngredientString(int money);  // "99999+" from 100000 on

// Returns how many icons fly across the screen when the player gets this reward: from 1 to 20.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount);

}  // namespace Function

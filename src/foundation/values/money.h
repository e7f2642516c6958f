// Amounts as the player reads them ("1.23m") and as designers write them ("250k"), and sums with shares of amounts.
//
// The units are k m b t for a thousand, a million, ..., then a to z, then aa to zz: each is a thousand times the last.
#pragma once

#include <string>
#include <string_view>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

namespace Function {

namespace MoneyFormatter {
// Digits are cut off, not rounded. Gems, stones, tickets and items are shown in full up to a cap, then as "999+".
std::string GetMoneyString(const BigInteger& money, CurrencyType currencyType);

// Reads a whole number, with one unit letter at most. Everything from a decimal point on is ignored, also the unit:
// "1.5k" is 1. Returns false, with a report and a value of 0, if the text can't be read.
bool TryParse(std::string_view text, BigInteger& value);

BigInteger Lerp(const BigInteger& a, const BigInteger& b, int percent);
float NormalizeBigInteger(const BigInteger& a, const BigInteger& b);  // a / b between 0 and 1, in steps of 1/10000
BigInteger ScaleToBigInteger(const BigInteger& a, float value);       // a * value, with up to seven decimals of `value`
BigInteger ClampBigInt(const BigInteger& value, const BigInteger& min, const BigInteger& max);  // nothing uses it yet
}  // namespace MoneyFormatter

std::string GetMoneyString(int64_t money);   // "1.5k", "2M"
std::string GetIngredientString(int money);  // "99999+" from 100000 on

// How many pickups are drawn flying to the counter when the player gains this amount.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount);

}  // namespace Function

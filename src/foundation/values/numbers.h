// Rounds numbers, and shows numbers and times as short texts. Amounts of money are in money.h.
#pragma once

#include <string>

namespace Function {

int ToInt(double value);       // cuts off the fraction; returns the smallest int if the value doesn't fit
int RoundToInt(double value);  // rounds halves to the even number

std::string FormatNumber(float number);  // two decimals below 10, one below 100, otherwise none: "3.46", "12.3", "123"
std::string GetDaySuffix(int day);       // the ending of an ordinal number: "st", "nd", "rd" or "th"

// ---- times in seconds, split into their parts ----
void GetTime(float time, int& day, int& hour, int& min, int& sec);
void GetTime(float time, int& hour, int& min, int& sec);  // `hour` may exceed 23
void GetTime(float time, int& min, int& sec);             // `min` may exceed 59
std::string GetTimeString(float time);                    // "2D 0H", "1H 0M" or "59M 59S"

}  // namespace Function

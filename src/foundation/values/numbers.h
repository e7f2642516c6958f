// Whole numbers out of broken ones, and numbers and times as short texts. Amounts of money have their own in money.h.
#pragma once

#include <string>

namespace Function {

int ToInt(double value);       // cuts the fraction; the smallest int for what doesn't fit
int RoundToInt(double value);  // halves to the even one

std::string FormatNumber(float number);  // three digits at most where there is a fraction: "3.46", "12.3", "123"
std::string GetDaySuffix(int day);       // "st", "nd", "rd", "th"

// ---- times in seconds ----
void GetTime(float time, int& day, int& hour, int& min, int& sec);
void GetTime(float time, int& hour, int& min, int& sec);  // hours beyond 23
void GetTime(float time, int& min, int& sec);             // minutes beyond 59
std::string GetTimeString(float time);                    // "2D 0H", "1H 0M" or "59M 59S"

}  // namespace Function

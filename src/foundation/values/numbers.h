// Converts fractions to whole numbers, and numbers and times to short texts. For amounts of money see money.h.
#pragma once

#include <string>

namespace Function {

int ToInt(double value);       // cuts off the fraction; the smallest int if the value doesn't fit
int RoundToInt(double value);  // halves to the even number

std::string FormatNumber(float number);  // with at most three digits if there is a fraction: "3.46", "12.3", "123"
std::string GetDaySuffix(int day);       // "st", "nd", "rd", "th". Nothing uses it yet

// ---- times in seconds ----
void GetTime(float time, int& day, int& hour, int& min, int& sec);
void GetTime(float time, int& hour, int& min, int& sec);  // hours may exceed 23
void GetTime(float time, int& min, int& sec);             // minutes may exceed 59
std::string GetTimeString(float time);                    // "2D 0H", "1H 0M" or "59M 59S". Nothing uses it yet

}  // namespace Function

// Rounds numbers, and converts numbers and times to short texts. Amounts of money are in money.h.
#pragma once

#include <string>

namespace Function {

int ToInt(double value);       // cuts off the fraction; returns the smallest int if the value doesn't fit
int RoundToInt(double value);  // rounds halves to the even number

std::string FormatNumber(float number);  // two decimals below 10, one below 100, otherwise none: "3.46", "12.3", "123"
std::string GetDaySuffix(int day);       // the ending of an ordinal number: "st", "nd", "rd" or "th"

// ---- durations: split seconds into days, hours, minutes and remaining seconds ----
void GetTime(float totalSeconds, int& days, int& hours, int& minutes, int& seconds);
void GetTime(float totalSeconds, int& totalHours, int& minutes, int& seconds);  // `totalHours` may exceed 23
void GetTime(float totalSeconds, int& totalMinutes, int& seconds);              // `totalMinutes` may exceed 59
std::string GetTimeString(float totalSeconds);                                  // "2D 0H", "1H 0M" or "59M 59S"

}  // namespace Function

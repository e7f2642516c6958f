// Reads the command line of the tools. If an argument is wrong, these functions print the reason and end the program.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

#include "engine/base/geometry.h"

[[noreturn]] void Fail(std::string_view reason);  // prints "<tool>: <reason>" and ends the program

// These functions read the value of an option, such as "540x960" in "--size 540x960". ReadNumber checks that the value
// is between `min` and `max`.
double ReadNumber(std::string_view option, std::string_view text, double min, double max);
Vec2 ReadSize(std::string_view option, std::string_view text);  // such as "540x960", in pixels

// Ends the program if a picture of this size would need too much memory.
void CheckPictureSize(double width, double height);

// What people write behind a tool's name. Whatever can't be meant ends the program, which says why.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

#include "engine/base/geometry.h"

[[noreturn]] void Fail(std::string_view reason);  // "shot: reason"

// Of `text`, which stands behind `option`.
double TakeNumber(std::string_view option, std::string_view text, double least, double most);
Vec2 TakeSize(std::string_view option, std::string_view text);  // "540x960", in pixels

void CheckPictureSize(double width, double height);  // that there is memory for it

// What the numbers mean for a player: every stage in a quick calculation, one after the other.
#pragma once

#include <string>

#include "tools/balance/curves.h"

std::string Report(const Curves& curves, const std::string& folder);

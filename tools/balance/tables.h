// The tables that follow the curves.
#pragma once

#include <map>
#include <string>

#include "tools/balance/curves.h"

// The new texts of all table files that hold lists of the balance, by name. What a file holds besides is kept as it
// stands in the folder. Reports a missing file or list, and leaves it out; and numbers that no game could use.
std::map<std::string, std::string> MakeTables(const Curves& curves, const std::string& folder);

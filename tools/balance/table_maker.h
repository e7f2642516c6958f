// Makes the tables that follow from the curves.
#pragma once

#include <map>
#include <string>

#include "tools/balance/curves.h"

// Returns the new text of each table file that contains lists made from the curves, by the table's name. All other
// lists and comments are copied from the present files in `folder`. Logs an error for each missing file or list and
// leaves it out. Also logs an error if the curves give a monster that the game can't use. If a chapter lacks monsters
// or ingredients, logs an error for each of them and returns nothing.
std::map<std::string, std::string> MakeTables(const Curves& curves, const std::string& folder);

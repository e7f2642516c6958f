// Refuses mistakes in the rows that the servers' operator writes by hand. Without these checks, he would be told that a
// mail was stored, but no player would ever get it.
#pragma once

#include "tools/server/database.h"

// Adds triggers, which exist until the database is closed. Only --sql needs them: the servers themselves write no such
// rows, and must accept the rows of newer versions, which may know more items.
void AddOperatorChecks(Database& database);

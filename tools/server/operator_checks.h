// Refuses mistakes in the rows that the servers' operator writes by hand. Without these checks, he would be told that a
// mail was stored, but no player would ever get it.
#pragma once

#include "tools/server/database.h"

// Adds triggers that refuse wrong rows. The triggers exist until the database is closed. Only --sql needs them, because
// there the operator writes rows by hand. The servers must not use them, because newer versions may write items that
// this version doesn't know.
void AddOperatorChecks(Database& database);

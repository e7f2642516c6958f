// Tells which parameters in curves.json decide the numbers of the tables. The comments in the table files and the error
// messages name these parameters, so that a reader knows which one he has to change.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/ids/types.h"

// The name of the list in Table_Dungeon that contains the levels of this dungeon, such as "DungeonData_Gold".
std::string GetDungeonList(StageType dungeon);

// The comment above a list in a table file. It names the parameters of the list.
std::string DescribeParameters(std::string_view table, std::string_view list);

// A row of a table file that differs from what the curves give. Either a parameter or the row was changed.
struct RowChange {
  std::string list;
  int line = 0;  // in the present file
  std::string column, oldValue, newValue;
  std::string parameters;  // the parameters that decide this number
};
// Compares the present text of the table `name` with the text that was made from the curves.
std::vector<RowChange> CompareTables(const std::string& name, const std::string& present, const std::string& made);

// RANGES sets the allowed numbers for fields of a record. Write RANGES in the source file that reads the record:
//
//   RANGES(ParticleEmitter, {"count", 0, 1000}, {"life", 0, 60})
//
// When an asset has a number outside of the field's range, this number is reported with file and line, and ignored. If
// the field is a list, the range is valid for all numbers in the list. The ranges of a base struct are also valid for
// structs that derive from it with FIELDS_AFTER.
#pragma once

#include <string_view>
#include <vector>

#include "engine/base/fields.h"

struct DataRange {
  std::string_view field;
  double min, max;
};

bool AddRanges(const DataType& type, std::vector<DataRange> ranges);
const DataRange* FindAllowedRange(const DataType& type, std::string_view field);  // null if all numbers are allowed

#define RANGES(Type, ...) static const bool has##Type##Ranges = AddRanges(DataTypeOf<Type>(), {__VA_ARGS__});

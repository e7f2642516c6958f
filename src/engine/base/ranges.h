// RANGES sets the allowed numbers for fields typeRanges a record. Write it in the source file that reads the record:
//
//   RANGES(ParticleEmitter, {"count", 0, 1000}, {"life", 0, 60})
//
// When the record is read from an asset (data.h), a number outside typeRanges its range is reported with file and line,
// and only this number is ignored. If the field is a list, the range is valid for all its numbers. Records that derive
// from this one (FIELDS_AFTER) have the same ranges.
#pragma once

#include <string_view>
#include <vector>

#include "engine/base/fields.h"

struct DataRange {
  std::string_view field;
  double min, max;
};

bool AddRanges(const DataType& type, std::vector<DataRange> ranges);
const DataRange* FindRange(const DataType& type, std::string_view field);  // null if all numbers are allowed

#define RANGES(Type, ...) static const bool has##Type##Ranges = AddRanges(DataTypeOf<Type>(), {__VA_ARGS__});

// The allowed numbers for fields of a record. They stand in the source file that reads the record:
//
//   RANGES(ParticleEmitter, {"count", 0, 1000}, {"life", 0, 60})
//
// When such a record is read from an asset (data.h), a number outside its range is reported with file and line, and
// only this value is ignored. For a pair or a list of numbers, the range holds for each of them. It also holds for
// records that derive their fields from this one (FIELDS_AFTER).
#pragma once

#include <string_view>
#include <vector>

#include "engine/base/fields.h"

struct DataRange {
  std::string_view field;
  double min, max;
};

bool AddRanges(const DataType& type, std::vector<DataRange> ranges);
const DataRange* FindRange(const DataType& type, std::string_view field);  // null: any number

#define RANGES(Type, ...) static const bool has##Type##Ranges = AddRanges(DataTypeOf<Type>(), {__VA_ARGS__});

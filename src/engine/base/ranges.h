// Which numbers make sense in the fields of a record. They stand beside what reads it:
//
//   RANGES(ParticleEmitter, {"count", 0, 1000}, {"life", 0, 60})
//
// Whoever then reads such a record from an asset (data.h) hears of any other number with its file and line, and of what
// doesn't fit only the value is lost. A pair or a list of numbers keeps the range with each of them. A record that
// names its fields after those of this one (FIELDS_AFTER) keeps it, too.
#pragma once

#include <string_view>
#include <vector>

#include "engine/base/fields.h"

struct DataRange {
  std::string_view field;
  double least, most;
};

bool AddRanges(const DataType& type, std::vector<DataRange> ranges);
const DataRange* FindRange(const DataType& type, std::string_view field);  // null: any number

#define RANGES(Type, ...) static const bool has##Type##Ranges = AddRanges(DataTypeOf<Type>(), {__VA_ARGS__});

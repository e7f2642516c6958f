// How far design data from outside may go. Each column learns from the tables that came with the game what is usual in
// it; a number many times larger is a slip or malice, and could hold the game up for hours. So nobody writes a range by
// hand, and a new column has one from its first row on.
#pragma once

#include <string>
#include <vector>

#include "engine/base/fields.h"

class Limits {
 public:
  // Takes a value of ours, with all that is in it, as usual. Lists are taken as one column for each field of their
  // rows.
  void Learn(const DataType& type, const void* value);
  // The first place that lies beyond, such as "TalentData 12 Level: 1000000000 is out of all proportion", or "".
  std::string FindFault(const DataType& type, const void* value) const;

 private:
  void LearnNumber(double number);
  std::string CheckNumber(double number, double atLeast) const;
  const Limits& Part(size_t index) const;

  double least_ = 0, most_ = 0;
  std::vector<Limits> parts_;  // of a record its fields, of a list its elements, of a text the number that it holds
};

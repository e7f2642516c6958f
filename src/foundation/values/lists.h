// For short lists without duplicates, as saves have them.
#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

template <class T>
bool Contains(const std::vector<T>& list, const std::type_identity_t<T>& item) {
  return std::ranges::find(list, item) != list.end();
}

template <class T>
bool AddNew(std::vector<T>& list, const std::type_identity_t<T>& item) {  // false if it was there
  if (Contains(list, item)) return false;
  list.push_back(item);
  return true;
}

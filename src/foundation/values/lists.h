// Helpers for short lists without duplicates, such as the lists in saves.
#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

template <class T>
bool Contains(const std::vector<T>& list, const std::type_identity_t<T>& item) {
  return std::ranges::find(list, item) != list.end();
}

// Adds the item if the list doesn't contain it. Returns whether it was added.
template <class T>
bool AddIfMissing(std::vector<T>& list, const std::type_identity_t<T>& item) {
  if (Contains(list, item)) return false;
  list.push_back(item);
  return true;
}

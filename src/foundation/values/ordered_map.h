// A map that keeps its entries in the order in which they came: many lists that the player sees follow it, and so does
// the written form. A value stays where it is until it is erased. Works in FIELDS like any map.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <iterator>
#include <list>
#include <unordered_map>
#include <utility>
#include <vector>

template <class Key, class Value>
class OrderedMap {
 public:
  using key_type = Key;
  using mapped_type = Value;
  using value_type = std::pair<const Key, Value>;
  using iterator = typename std::list<value_type>::iterator;
  using const_iterator = typename std::list<value_type>::const_iterator;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<value_type> entries) {
    for (const value_type& entry : entries) TryAdd(entry.first, entry.second);
  }
  OrderedMap(const OrderedMap& other) : entries_(other.entries_) { IndexAll(); }
  OrderedMap(OrderedMap&& other) noexcept : OrderedMap() { swap(other); }
  OrderedMap& operator=(OrderedMap other) noexcept { return swap(other), *this; }
  void swap(OrderedMap& other) noexcept {
    entries_.swap(other.entries_);  // list iterators stay good
    index_.swap(other.index_);
  }

  iterator begin() { return entries_.begin(); }
  iterator end() { return entries_.end(); }
  const_iterator begin() const { return entries_.begin(); }
  const_iterator end() const { return entries_.end(); }
  size_t size() const { return index_.size(); }
  bool empty() const { return index_.empty(); }
  bool contains(const Key& key) const { return index_.contains(key); }
  bool operator==(const OrderedMap& other) const { return entries_ == other.entries_; }

  Value* Find(const Key& key) {  // null where there is none
    const auto found = index_.find(key);
    return found == index_.end() ? nullptr : &found->second->second;
  }
  const Value* Find(const Key& key) const { return const_cast<OrderedMap*>(this)->Find(key); }
  std::vector<Key> Keys() const {
    std::vector<Key> keys;
    for (const auto& [key, value] : entries_) keys.push_back(key);
    return keys;
  }

  Value& operator[](const Key& key) {
    if (Value* found = Find(key)) return *found;
    return Append(key, Value());
  }
  const Value& operator[](const Key& key) const {  // an empty value where there is none
    static const Value none{};
    const Value* found = Find(key);
    return found ? *found : none;
  }
  bool TryAdd(const Key& key, Value value) {  // false, and no change, if the key is taken
    if (contains(key)) return false;
    return Append(key, std::move(value)), true;
  }

  bool erase(const Key& key) {
    const auto found = index_.find(key);
    if (found == index_.end()) return false;
    entries_.erase(found->second);
    index_.erase(found);
    return true;
  }
  iterator erase(iterator entry) {
    index_.erase(entry->first);
    return entries_.erase(entry);
  }
  void clear() {
    index_.clear();
    entries_.clear();
  }

 private:
  Value& Append(const Key& key, Value value) {
    entries_.emplace_back(key, std::move(value));
    index_.emplace(key, std::prev(entries_.end()));
    return entries_.back().second;
  }
  void IndexAll() {
    for (iterator entry = entries_.begin(); entry != entries_.end(); ++entry) index_.emplace(entry->first, entry);
  }

  std::list<value_type> entries_;
  std::unordered_map<Key, iterator> index_;
};

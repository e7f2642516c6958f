// A map that keeps its entries in the order in which they were added. Saves and the player's lists use this order.
// Entries don't move in memory. So a pointer to an entry stays valid until this entry is erased. FIELDS supports
// OrderedMap.
#pragma once

#include <cstddef>
#include <functional>
#include <initializer_list>
#include <iterator>
#include <utility>
#include <vector>

// The order of an OrderedMap's entries, and a hash table to find them. This class isn't a template, so that it is
// compiled only once.
class EntryIndex {
 public:
  struct Entry {
    Entry *previous = nullptr, *next = nullptr;  // the neighbours in the order of adding
    Entry* nextInBucket = nullptr;
    size_t hash = 0;
  };

  Entry* First() const { return first_; }
  size_t Size() const { return size_; }
  Entry* FindFirstWithHash(size_t hash) const;             // null if no entry has this hash
  static Entry* FindNextWithSameHash(const Entry& entry);  // the next entry with the same hash, or null
  void Append(Entry& entry, size_t hash);
  void Remove(Entry& entry);
  Entry* TakeAllEntries();  // removes all entries; returns the first one, which is still linked to the others
  void Swap(EntryIndex& other) noexcept;

 private:
  size_t GetBucketIndex(size_t hash) const;
  void GrowBuckets();

  Entry *first_ = nullptr, *last_ = nullptr;
  size_t size_ = 0;
  std::vector<Entry*> buckets_;
  int bucketIndexBits_ = 0;  // there are 2^bucketIndexBits_ buckets
};

template <class Key, class Value>
class OrderedMap {
  struct Node;
  template <class Entry>
  class Iterator;

 public:
  using key_type = Key;
  using mapped_type = Value;
  using value_type = std::pair<const Key, Value>;
  using iterator = Iterator<value_type>;
  using const_iterator = Iterator<const value_type>;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<value_type> entries) {
    for (const value_type& entry : entries) TryAdd(entry.first, entry.second);
  }
  OrderedMap(const OrderedMap& other) {
    for (const value_type& entry : other) Append(entry.first, entry.second);
  }
  OrderedMap(OrderedMap&& other) noexcept { swap(other); }
  OrderedMap& operator=(OrderedMap other) noexcept { return swap(other), *this; }
  ~OrderedMap() { clear(); }
  void swap(OrderedMap& other) noexcept { index_.Swap(other.index_); }

  iterator begin() { return iterator(index_.First()); }
  iterator end() { return iterator(); }
  const_iterator begin() const { return const_iterator(index_.First()); }
  const_iterator end() const { return const_iterator(); }
  size_t size() const { return index_.Size(); }
  bool empty() const { return size() == 0; }
  bool contains(const Key& key) const { return FindNode(key); }
  bool operator==(const OrderedMap& other) const {
    if (size() != other.size()) return false;
    for (const_iterator a = begin(), b = other.begin(); a != end(); ++a, ++b)
      if (!(*a == *b)) return false;
    return true;
  }

  Value* Find(const Key& key) {  // null if the map lacks the key
    Node* node = FindNode(key);
    return node ? &node->entry.second : nullptr;
  }
  const Value* Find(const Key& key) const { return const_cast<OrderedMap*>(this)->Find(key); }
  std::vector<Key> Keys() const {
    std::vector<Key> keys;
    for (const auto& [key, value] : *this) keys.push_back(key);
    return keys;
  }

  Value& operator[](const Key& key) {
    if (Value* found = Find(key)) return *found;
    return Append(key, Value());
  }
  const Value& operator[](const Key& key) const {  // an empty value if the map lacks the key
    static const Value emptyValue{};
    const Value* found = Find(key);
    return found ? *found : emptyValue;
  }
  bool TryAdd(const Key& key, Value value) {  // changes nothing and returns false if the map has the key
    if (contains(key)) return false;
    return Append(key, std::move(value)), true;
  }

  bool erase(const Key& key) {
    Node* node = FindNode(key);
    if (node) Erase(node);
    return node;
  }
  iterator erase(iterator entry) {
    Node* node = static_cast<Node*>(entry++.entry_);
    Erase(node);
    return entry;
  }
  void clear() {
    for (EntryIndex::Entry* entry = index_.TakeAllEntries(); entry;)
      delete static_cast<Node*>(std::exchange(entry, entry->next));
  }

 private:
  struct Node : EntryIndex::Entry {
    template <class V>
    Node(const Key& key, V&& value) : entry(key, std::forward<V>(value)) {}
    value_type entry;
  };

  template <class Entry>
  class Iterator {
   public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = OrderedMap::value_type;
    using difference_type = ptrdiff_t;
    using pointer = Entry*;
    using reference = Entry&;

    Iterator() = default;
    operator Iterator<const Entry>() const { return Iterator<const Entry>(entry_); }
    Entry& operator*() const { return static_cast<Node*>(entry_)->entry; }
    Entry* operator->() const { return &**this; }
    Iterator& operator++() { return entry_ = entry_->next, *this; }
    Iterator operator++(int) { return std::exchange(*this, Iterator(entry_->next)); }
    bool operator==(const Iterator& other) const = default;

   private:
    friend OrderedMap;
    explicit Iterator(EntryIndex::Entry* entry) : entry_(entry) {}
    EntryIndex::Entry* entry_ = nullptr;
  };

  Node* FindNode(const Key& key) const {
    EntryIndex::Entry* found = index_.FindFirstWithHash(std::hash<Key>()(key));
    while (found && !(static_cast<Node*>(found)->entry.first == key)) found = EntryIndex::FindNextWithSameHash(*found);
    return static_cast<Node*>(found);
  }
  template <class V>
  Value& Append(const Key& key, V&& value) {
    Node* node = new Node(key, std::forward<V>(value));
    index_.Append(*node, std::hash<Key>()(key));
    return node->entry.second;
  }
  void Erase(Node* node) {
    index_.Remove(*node);
    delete node;
  }

  EntryIndex index_;
};

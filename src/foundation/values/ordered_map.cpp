/*
 * Keeps entries in two structures at once: chains per hash bucket for lookup, and a doubly linked
 * list in the order of insertion. The links are inside the entries, which this code neither
 * creates nor frees. Lookups compare hashes only, so a caller must compare keys and go on with
 * FindNextWithSameHash.
 */
#include "foundation/values/ordered_map.h"

#include <algorithm>
#include <cstdint>

// Returns the bucket for a hash. The multiplication spreads similar hashes over all buckets.
size_t EntryIndex::GetBucketIndex(size_t hash) const {
  // Uses the top bits of the product. The bit count must be above 0, since a shift by 64 is
  // undefined.
  return uint64_t(hash) * 0x9E3779B97F4A7C15u >> (64 - bucketIndexBits_);
}

EntryIndex::Entry* EntryIndex::FindFirstWithHash(size_t hash) const {
  // An empty index may not have buckets yet.
  if (size_ == 0) return nullptr;
  Entry* entry = buckets_[GetBucketIndex(hash)];
  while (entry && entry->hash != hash) entry = entry->nextInBucket;
  return entry;
}

EntryIndex::Entry* EntryIndex::FindNextWithSameHash(const Entry& entry) {
  Entry* next = entry.nextInBucket;
  while (next && next->hash != entry.hash) next = next->nextInBucket;
  return next;
}

void EntryIndex::Append(Entry& entry, size_t hash) {
  // Grows before linking, because the bucket of a hash depends on the number of buckets.
  if (size_ == buckets_.size()) GrowBuckets();
  entry.hash = hash;
  entry.nextInBucket = std::exchange(buckets_[GetBucketIndex(hash)], &entry);
  entry.previous = std::exchange(last_, &entry);
  (entry.previous ? entry.previous->next : first_) = &entry;
  ++size_;
}

void EntryIndex::Remove(Entry& entry) {
  // Follows the links rather than the entries, so the first one in a chain needs no special case.
  // The entry must be in this index, or the walk runs off the chain.
  Entry** linkToEntry = &buckets_[GetBucketIndex(entry.hash)];
  while (*linkToEntry != &entry) linkToEntry = &(*linkToEntry)->nextInBucket;
  *linkToEntry = entry.nextInBucket;
  (entry.previous ? entry.previous->next : first_) = entry.next;
  (entry.next ? entry.next->previous : last_) = entry.previous;
  --size_;
}

// The caller receives the first entry and can follow `next` to the others. The buckets keep their
// size for reuse.
EntryIndex::Entry* EntryIndex::TakeAllEntries() {
  if (size_ > 0) std::ranges::fill(buckets_, nullptr);
  size_ = 0;
  last_ = nullptr;
  return std::exchange(first_, nullptr);
}

void EntryIndex::Swap(EntryIndex& other) noexcept { std::swap(*this, other); }

void EntryIndex::GrowBuckets() {
  bucketIndexBits_ = std::max(3, bucketIndexBits_ + 1);
  buckets_.assign(size_t(1) << bucketIndexBits_, nullptr);
  // Rebuilds the chains from the ordered list with the stored hashes. The order of insertion
  // doesn't change.
  for (Entry* entry = first_; entry; entry = entry->next)
    entry->nextInBucket = std::exchange(buckets_[GetBucketIndex(entry->hash)], entry);
}

#include "foundation/runtime/pool.h"

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/values/game_random.h"

void Pool::ReportMissing(std::string_view kind, std::string_view key) {
  LogError("the pool of {} has no template for {}", kind, key);
}

PoolItem* Pool::TakeItem(size_t group, PoolItem* (*findItem)(const Object&)) {
  std::vector<Handle<PoolItem>>& idleItems = groups_[group].unusedItems;
  PoolItem* item = nullptr;
  while (!item && !idleItems.empty()) {
    item = idleItems.back().Get();
    idleItems.pop_back();
  }
  if (item) {
    item->Owner().SetActive(true);
  } else {
    const Template* objectTemplate = GetRandom().Pick(groups_[group].templates);
    if (!objectTemplate || !parent_) return LogError("A pool has no template or no parent."), nullptr;
    Object& object = objectTemplate->CreateObject(*parent_);
    item = findItem(object);
    if (!item) {
      LogError("{} lacks the component that its pool needs.", objectTemplate->Name());
      object.Destroy();
      return nullptr;
    }
    item->Initialize();
  }
  item->pool_ = this;
  item->group_ = int(group);
  item->usedIndex_ = usedItems_.size();
  usedItems_.push_back(item);
  return item;
}

void Pool::Return(PoolItem& item) {
  const bool isInUse = item.pool_ == this;
  if (!isInUse) return;
  item.pool_ = nullptr;
  RemoveFromUsedItems(item.usedIndex_);
  groups_[item.group_].unusedItems.push_back(item);
  if (parent_ && item.Owner().Parent() != parent_.Get()) item.Owner().SetParent(*parent_, true);
  item.Owner().SetActive(false);
  item.Clear();
}

void Pool::RemoveFromUsedItems(size_t index) {
  usedItems_[index] = usedItems_.back();
  if (PoolItem* movedItem = usedItems_[index].Get()) movedItem->usedIndex_ = index;
  usedItems_.pop_back();
}

void Pool::Clear() {
  // Uses a copy, because Return removes items from usedItems_.
  const std::vector<Handle<PoolItem>> itemsToReturn = usedItems_;
  for (const Handle<PoolItem>& handle : itemsToReturn)
    if (PoolItem* item = handle.Get()) Return(*item);
  for (size_t index = usedItems_.size(); index-- > 0;) {
    const bool isDestroyed = !usedItems_[index];
    if (isDestroyed) RemoveFromUsedItems(index);
  }
}

std::vector<PoolItem*> Pool::GetUsedItems(size_t group) const {
  std::vector<PoolItem*> items;
  for (const Handle<PoolItem>& handle : usedItems_)
    if (PoolItem* item = handle.Get(); item && item->group_ == int(group)) items.push_back(item);
  return items;
}

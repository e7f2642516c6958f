#include "foundation/runtime/pool.h"

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/values/game_random.h"

void Pool::ReportMissing(std::string_view kind, std::string_view key) {
  LogError("the pool of {} has no template for {}", kind, key);
}

PoolItem* Pool::TakeItem(size_t group, PoolItem* (*findItem)(const Object&)) {
  std::vector<Handle<PoolItem>>& idleItems = groups_[group].idle;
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
  item->usedIndex_ = used_.size();
  used_.push_back(item);
  return item;
}

void Pool::Return(PoolItem& item) {
  if (item.pool_ != this) return;
  item.pool_ = nullptr;
  Remove(item.usedIndex_);
  groups_[item.group_].idle.push_back(item);
  if (parent_ && item.Owner().Parent() != parent_.Get()) item.Owner().SetParent(*parent_, true);
  item.Owner().SetActive(false);
  item.Clear();
}

void Pool::Remove(size_t index) {
  used_[index] = used_.back();
  if (PoolItem* moved = used_[index].Get()) moved->usedIndex_ = index;
  used_.pop_back();
}

void Pool::Clear() {
  for (const Handle<PoolItem>& used : std::vector(used_))  // a copy, because Clear() of an item may return other items
    if (PoolItem* item = used.Get()) Return(*item);
  for (size_t index = used_.size(); index-- > 0;)
    if (!used_[index]) Remove(index);
}

std::vector<PoolItem*> Pool::Used(size_t group) const {
  std::vector<PoolItem*> items;
  for (const Handle<PoolItem>& used : used_)
    if (PoolItem* item = used.Get(); item && item->group_ == int(group)) items.push_back(item);
  return items;
}

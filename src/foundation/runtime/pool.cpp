#include "foundation/runtime/pool.h"

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/values/chance.h"

void Pool::ReportMissing(std::string_view kind, std::string_view key) {
  LogError("the pool of {} has no template for {}", kind, key);
}

PoolItem* Pool::Take(size_t shelf, PoolItem* (*find)(const Object&)) {
  std::vector<Handle<PoolItem>>& idle = shelves_[shelf].idle;
  PoolItem* item = nullptr;
  while (!item && !idle.empty()) {
    item = idle.back().Get();
    idle.pop_back();
  }
  if (item) {
    item->Owner().SetActive(true);
  } else {
    const Template* made = GetRandom().Pick(shelves_[shelf].templates);
    if (!made || !parent_) return LogError("a pool lacks a template or a parent"), nullptr;
    Object& object = made->Make(*parent_);
    item = find(object);
    if (!item) {
      LogError("{} lacks the component that its pool hands out", made->Name());
      object.Destroy();
      return nullptr;
    }
    item->Initialize();
  }
  item->pool_ = this;
  item->shelf_ = int(shelf);
  item->usedIndex_ = used_.size();
  used_.push_back(item);
  return item;
}

void Pool::Return(PoolItem& item) {
  if (item.pool_ != this) return;
  item.pool_ = nullptr;
  Remove(item.usedIndex_);
  shelves_[item.shelf_].idle.push_back(item);
  if (parent_ && item.Owner().Parent() != parent_.Get()) item.Owner().SetParent(*parent_, true);
  item.Owner().SetActive(false);
  item.Clear();
}

void Pool::Remove(size_t place) {
  used_[place] = used_.back();
  if (PoolItem* moved = used_[place].Get()) moved->usedIndex_ = place;
  used_.pop_back();
}

void Pool::Clear() {
  for (const Handle<PoolItem>& used : std::vector(used_))  // a copy, since Clear() of an item may return others
    if (PoolItem* item = used.Get()) Return(*item);
  for (size_t place = used_.size(); place-- > 0;)
    if (!used_[place]) Remove(place);
}

std::vector<PoolItem*> Pool::Used(size_t shelf) const {
  std::vector<PoolItem*> items;
  for (const Handle<PoolItem>& used : used_)
    if (PoolItem* item = used.Get(); item && item->shelf_ == int(shelf)) items.push_back(item);
  return items;
}

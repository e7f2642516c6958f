/*
 * Hands out idle objects before it makes new ones. Take draws from the idle list of a shelf, or
 * uses a template that Chance picks, and records the item in used_; Return puts it back on its
 * shelf. Each used item stores its own index in used_, so Return needs no search.
 */
#include "foundation/pool.h"

#include "engine/base/log.h"
#include "engine/world/template.h"
#include "foundation/function.h"

void Pool::ReportMissing(std::string_view kind, std::string_view key) {
  LogError("the pool of {} has no template for {}", kind, key);
}

PoolItem* Pool::Take(size_t shelf, PoolItem* (*find)(const Object&)) {
  std::vector<Handle<PoolItem>>& idle = shelves_[shelf].idle;
  PoolItem* item = nullptr;
  // Handles of objects that were destroyed while idle give null, so they are dropped until a live
  // item turns up.
  while (!item && !idle.empty()) {
    item = idle.back().Get();
    idle.pop_back();
  }
  if (item) {
    item->Owner().SetActive(true);
  } else {
    const Template* made = Chance().Pick(shelves_[shelf].templates);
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
  item->place_ = used_.size();
  used_.push_back(item);
  return item;
}

void Pool::Return(PoolItem& item) {
  if (item.pool_ != this) return;
  item.pool_ = nullptr;
  // The last entry fills the gap: with four used items, returning place 1 moves the item from
  // place 3 to place 1.
  used_[item.place_] = used_.back();
  if (PoolItem* moved = used_[item.place_].Get()) moved->place_ = item.place_;
  used_.pop_back();

  shelves_[item.shelf_].idle.push_back(item);
  if (parent_) item.Owner().SetParent(*parent_, true);
  item.Owner().SetActive(false);
  item.Clear();
}

void Pool::Clear() {
  // Empties used_ and adds the live items again one at a time, so the entries of destroyed objects
  // vanish.
  const std::vector<Handle<PoolItem>> all = std::exchange(used_, {});
  for (const Handle<PoolItem>& used : all) {
    PoolItem* item = used.Get();
    if (!item || item->pool_ != this) continue;
    item->place_ = used_.size();
    used_.push_back(item);
    Return(*item);
  }
}

std::vector<PoolItem*> Pool::Used(size_t shelf) const {
  std::vector<PoolItem*> items;
  for (const Handle<PoolItem>& used : used_)
    if (PoolItem* item = used.Get(); item && item->shelf_ == int(shelf)) items.push_back(item);
  return items;
}

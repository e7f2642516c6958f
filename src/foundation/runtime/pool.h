// Object pools. Effects, units, projectiles and drops are used again instead of being destroyed. A pool creates a new
// object only if it has no unused one.
//
//   PoolDictionary<MonsterType, MonsterController> monsters;
//   monsters.SetParent(Owner());
//   monsters.Add(MonsterType::Normal_Plant, Template::Load("templates/units/plant"));
//   MonsterController* monster = monsters.Generate(MonsterType::Normal_Plant, 3);  // calls monster->Generate(3)
//   monsters.Return(*monster);
//
// A pooled class derives from PoolItem. Its own Generate function prepares the object for each use. Unused objects are
// hidden below the pool's parent. If an object is destroyed by other code, the pool removes it.
#pragma once

#include <concepts>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/world/object.h"

class Pool;
class Template;

class PoolItem : public Component {
 public:
  virtual void Initialize() {}  // called once, before the first Generate
  virtual void Clear() {}       // called after each return to the pool, when the object is already hidden

 private:
  friend class Pool;
  const Pool* pool_ = nullptr;  // the pool that this object has to return to; null while it is unused
  int kindIndex_ = 0;           // the index in Pool::itemKinds_
  size_t usedIndex_ = 0;        // the index in Pool::usedItems_, while the object is in use
};

// The base class of PoolDictionary and PoolList.
class Pool {
 public:
  Pool() = default;
  Pool(const Pool&) = delete;
  void SetParent(Object& parent) { parent_ = parent; }
  void Return(PoolItem& item);  // does nothing if the object isn't in use
  void Clear();                 // returns all used objects

 protected:
  // The templates and unused objects of one key.
  struct ItemKind {
    std::vector<const Template*> templates;  // each new object uses a random template
    std::vector<Handle<PoolItem>> unusedItems;
  };
  PoolItem* TakeItem(size_t kindIndex, PoolItem* (*findItem)(const Object&));
  std::vector<PoolItem*> GetUsedItems(size_t kindIndex) const;
  static void ReportMissing(std::string_view className, std::string_view key);

  std::vector<ItemKind> itemKinds_;

 private:
  void RemoveFromUsedItems(size_t index);
  Handle<Object> parent_;
  std::vector<Handle<PoolItem>> usedItems_;  // the order has no meaning
};

template <class Key, std::derived_from<PoolItem> T>
class PoolDictionary : public Pool {
 public:
  // Adds a template for a key. If a key has several templates, each new object is created from a random one.
  void Add(const Key& key, const Template* objectTemplate) {
    const auto [entry, isNew] = kindIndicesByKey_.try_emplace(key, itemKinds_.size());
    if (isNew) itemKinds_.emplace_back();
    itemKinds_[entry->second].templates.push_back(objectTemplate);
  }

  // Shows an unused object, or creates a new one, and calls its Generate function. Returns null and reports an error if
  // the key has no template.
  template <class... Parameters>
  T* Generate(const Key& key, Parameters&&... parameters) {
    const auto kindIndex = kindIndicesByKey_.find(key);
    if (kindIndex == kindIndicesByKey_.end()) return ReportMissing(TypeName<T>(), KeyText(key)), nullptr;
    T* item =
        static_cast<T*>(TakeItem(kindIndex->second, [](const Object& object) -> PoolItem* { return object.Get<T>(); }));
    if (item) item->Generate(std::forward<Parameters>(parameters)...);
    return item;
  }

  std::vector<T*> GetUseObjects(const Key& key) const {
    std::vector<T*> objects;
    if (const auto kindIndex = kindIndicesByKey_.find(key); kindIndex != kindIndicesByKey_.end())
      for (PoolItem* item : GetUsedItems(kindIndex->second)) objects.push_back(static_cast<T*>(item));
    return objects;
  }

 private:
  static std::string KeyText(const Key& key) {
    if constexpr (std::is_enum_v<Key>)
      return Name(key);
    else if constexpr (std::is_arithmetic_v<Key>)
      return std::to_string(key);
    else
      return key;
  }
  std::unordered_map<Key, size_t> kindIndicesByKey_;
};

// A pool for a single kind of object. Its functions need no key, unlike those of PoolDictionary.
template <std::derived_from<PoolItem> T>
class PoolList : private PoolDictionary<int, T> {
 public:
  using Pool::Clear, Pool::Return, Pool::SetParent;
  void Add(const Template* objectTemplate) { PoolDictionary<int, T>::Add(0, objectTemplate); }
  template <class... Parameters>
  T* Generate(Parameters&&... parameters) {
    return PoolDictionary<int, T>::Generate(0, std::forward<Parameters>(parameters)...);
  }
  std::vector<T*> GetUseObjects() const { return PoolDictionary<int, T>::GetUseObjects(0); }
};

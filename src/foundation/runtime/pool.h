// Object pools: effects, units, shots and pickups are used again instead of being destroyed. A pool makes a new object
// only if none is idle, and takes the one that was returned last.
//
//   PoolDictionary<MonsterType, MonsterController> monsters;
//   monsters.SetParent(Owner());
//   monsters.Add(MonsterType::Normal_Plant, Template::Load("templates/units/plant"));
//   MonsterController* monster = monsters.Generate(MonsterType::Normal_Plant, 3);  // calls monster->Generate(3)
//   monsters.Return(*monster);
//
// A pooled class derives from PoolItem. It has its own Generate function, which prepares the object for each use. Idle
// objects are hidden below the pool's parent. Objects that were destroyed elsewhere are dropped from the pool.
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
  virtual void Initialize() {}  // once, before the first Generate
  virtual void Clear() {}       // after each return to the pool, when it is already hidden

 private:
  friend class Pool;
  const Pool* pool_ = nullptr;  // while it is in use
  int shelf_ = 0;
  size_t usedIndex_ = 0;  // its index in the list of used objects
};

// The common part of all pools. A shelf has the idle objects of one key and the templates for new ones.
class Pool {
 public:
  Pool() = default;
  Pool(const Pool&) = delete;
  void SetParent(Object& parent) { parent_ = parent; }
  void Return(PoolItem& item);  // does nothing if the object isn't in use
  void Clear();                 // returns all used objects

 protected:
  struct PoolGroup {
    std::vector<const Template*> templates;  // a new object is made from a random one of them
    std::vector<Handle<PoolItem>> idle;
  };
  PoolItem* Take(size_t shelf, PoolItem* (*find)(const Object&));
  std::vector<PoolItem*> Used(size_t shelf) const;
  static void ReportMissing(std::string_view kind, std::string_view key);

  std::vector<PoolGroup> shelves_;

 private:
  void Remove(size_t place);
  Handle<Object> parent_;
  std::vector<Handle<PoolItem>> used_;  // in no order
};

template <class Key, std::derived_from<PoolItem> T>
class PoolDictionary : public Pool {
 public:
  // Call it several times to give a key several templates.
  void Add(const Key& key, const Template* made) {
    const auto [entry, isNew] = keys_.try_emplace(key, shelves_.size());
    if (isNew) shelves_.emplace_back();
    shelves_[entry->second].templates.push_back(made);
  }

  template <class... Parameters>
  T* Generate(const Key& key, Parameters&&... parameters) {  // null, with a report, for a key without a template
    const auto shelf = keys_.find(key);
    if (shelf == keys_.end()) return ReportMissing(TypeName<T>(), Text(key)), nullptr;
    T* item = static_cast<T*>(Take(shelf->second, [](const Object& object) -> PoolItem* { return object.Get<T>(); }));
    if (item) item->Generate(std::forward<Parameters>(parameters)...);
    return item;
  }

  std::vector<T*> GetUseObjects(const Key& key) const {
    std::vector<T*> objects;
    if (const auto shelf = keys_.find(key); shelf != keys_.end())
      for (PoolItem* item : Used(shelf->second)) objects.push_back(static_cast<T*>(item));
    return objects;
  }

 private:
  static std::string Text(const Key& key) {
    if constexpr (std::is_enum_v<Key>)
      return Name(key);
    else if constexpr (std::is_arithmetic_v<Key>)
      return std::to_string(key);
    else
      return key;
  }
  std::unordered_map<Key, size_t> keys_;
};

// One kind of object, without a key.
template <std::derived_from<PoolItem> T>
class PoolList : private PoolDictionary<int, T> {
 public:
  using Pool::Clear, Pool::Return, Pool::SetParent;
  void Add(const Template* made) { PoolDictionary<int, T>::Add(0, made); }
  template <class... Parameters>
  T* Generate(Parameters&&... parameters) {
    return PoolDictionary<int, T>::Generate(0, std::forward<Parameters>(parameters)...);
  }
  std::vector<T*> GetUseObjects() const { return PoolDictionary<int, T>::GetUseObjects(0); }
};

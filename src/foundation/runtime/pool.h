// Objects that are used again and again: effects, units, shots, pickups. A pool makes a new one only when none is idle,
// and hands out first what came back last.
//
//   PoolDictionary<MonsterType, MonsterController> monsters;
//   monsters.SetParent(Owner());
//   monsters.Add(MonsterType::Normal_Plant, Template::Load("templates/units/plant"));
//   MonsterController* monster = monsters.Generate(MonsterType::Normal_Plant, 3);  // calls monster->Generate(3)
//   monsters.Return(*monster);
//
// A pooled class derives from PoolItem and has a Generate of its own, which sets it up for each use. Idle objects are
// hidden below the pool's parent. Those that were destroyed elsewhere are forgotten.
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
  virtual void Clear() {}       // each time it was given back; it is hidden already

 private:
  friend class Pool;
  const Pool* pool_ = nullptr;  // while it is handed out
  int shelf_ = 0;
  size_t place_ = 0;  // among what is handed out
};

// What all pools share: shelves of idle objects, each with its templates, and a list of what is handed out.
class Pool {
 public:
  Pool() = default;
  Pool(const Pool&) = delete;
  void SetParent(Object& parent) { parent_ = parent; }
  void Return(PoolItem& item);  // nothing happens to one that isn't handed out
  void Clear();                 // takes everything back

 protected:
  struct Shelf {
    std::vector<const Template*> templates;  // for each new object one of them, by chance
    std::vector<Handle<PoolItem>> idle;
  };
  PoolItem* Take(size_t shelf, PoolItem* (*find)(const Object&));
  std::vector<PoolItem*> Used(size_t shelf) const;
  static void ReportMissing(std::string_view kind, std::string_view key);

  std::vector<Shelf> shelves_;

 private:
  void Remove(size_t place);
  Handle<Object> parent_;
  std::vector<Handle<PoolItem>> used_;  // in no order
};

template <class Key, std::derived_from<PoolItem> T>
class PoolDictionary : public Pool {
 public:
  // Several templates for one key: new objects come from either.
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

// Handle<T> is a weak reference to an Object or a Component. Get() returns null after the object or component was
// destroyed. HandleTarget is implemented in engine/world/object.cpp.
#pragma once

#include <cstdint>

class HandleTarget {
 public:
  int Id() const { return int(id_); }  // never 0, and never used again while the program runs
  bool IsDestroyed() const { return Find(slot_, id_) == nullptr; }

 protected:
  HandleTarget();
  ~HandleTarget() { InvalidateHandlesToThis(); }
  HandleTarget(const HandleTarget&) = delete;
  HandleTarget& operator=(const HandleTarget&) = delete;
  void InvalidateHandlesToThis();  // makes all handles to this target null

 private:
  template <class T>
  friend class Handle;
  struct Slot {
    HandleTarget* target;
    uint32_t id;
  };
  struct SlotPool;
  static Slot* slots_;  // one for each HandleTarget; slots of destroyed targets are used again
  static HandleTarget* Find(uint32_t slot, uint32_t id) {
    return slots_[slot].id == id ? slots_[slot].target : nullptr;
  }
  uint32_t slot_, id_;
};

template <class T>
class Handle {
 public:
  Handle() = default;
  Handle(std::nullptr_t) {}
  Handle(T* target) {
    if (const HandleTarget* base = target; base) slot_ = base->slot_, id_ = base->id_;
  }
  Handle(T& target) : Handle(&target) {}

  T* Get() const { return id_ ? static_cast<T*>(HandleTarget::Find(slot_, id_)) : nullptr; }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  explicit operator bool() const { return Get() != nullptr; }
  bool operator==(const Handle& other) const { return id_ == other.id_; }
  bool operator==(const T* other) const { return Get() == other; }

 private:
  uint32_t slot_ = 0, id_ = 0;
};

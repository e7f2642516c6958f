// Routines are coroutines: functions that can wait. Each belongs to a component. It is stopped when the component is
// destroyed or its object is hidden.
//
//   Routine Monster::Burn(int ticks) {
//     for (int i = 0; i < ticks; ++i) {
//       co_await Seconds(0.5f);
//       TakeDamage(10);
//     }
//   }
//   RoutineHandle burning = Start(Burn(4));
//
// The part before the first co_await runs inside Start. Arguments are copied into the routine: take texts and lists by
// value, and keep anything that can be destroyed as a Handle. A lambda with captures must not be a routine, since its
// captures are destroyed first.
//
// Two rules for the expression of a co_await, such as Until(...). A lambda in it captures by reference ([&name]), and a
// record with texts or lists is never made there in braces. Otherwise, if the routine is stopped while it waits, g++ 12
// destroys such copies twice.
#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "engine/base/handle.h"

class Component;
class World;

// What a routine can wait for. IsOver is called once a frame, beginning with the frame after the wait began.
class Wait {
 public:
  virtual bool IsOver(const World& world) = 0;
  virtual bool AtEndOfFrame() const { return false; }  // IsOver is called at the end of the frame instead
  virtual void Stopped() {}                            // the waiting routine was stopped

  bool await_ready() { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) {
    routine.promise().wait = this;
    Begin(routine.promise());
  }
  void await_resume() {}

 protected:
  Wait() = default;
  ~Wait() = default;
  virtual void Begin(struct RoutinePromise&) {}
};

struct RoutinePromise : HandleTarget {
  using Self = std::coroutine_handle<RoutinePromise>;
  class Routine get_return_object();
  std::suspend_always initial_suspend() noexcept { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  void return_void() {}
  void unhandled_exception();
  static void* operator new(size_t size);  // from a pool: freed blocks are used again, without the system's allocator
  static void operator delete(void* memory, size_t size);

  Component* owner = nullptr;
  RoutinePromise* earlier = nullptr;  // the previous routine of the same owner
  Wait* wait = nullptr;
  uint64_t waitingSince = 0;  // number of the frame in which the wait began
  bool isRunning = false, isStopped = false;
};

// The result of calling a routine function. Nothing has run yet. Pass it to Component::Start, or co_await it inside
// another routine: then it runs for the same component, and the outer routine waits for its end. When the outer one is
// stopped, so is the inner one.
class [[nodiscard]] Routine {
 public:
  using promise_type = RoutinePromise;
  explicit Routine(RoutinePromise::Self routine) : routine_(routine) {}
  Routine(Routine&& other) noexcept : routine_(std::exchange(other.routine_, nullptr)) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine() {
    if (routine_) routine_.destroy();
  }

 private:
  friend class RoutineList;
  RoutinePromise::Self routine_;
};

// A weak reference to a started routine. IsRunning is false once the routine has returned, was stopped, or its object
// was hidden.
class RoutineHandle {
 public:
  RoutineHandle() = default;
  explicit RoutineHandle(RoutinePromise& promise) : promise_(promise) {}
  bool IsRunning() const { return promise_ && !promise_->isStopped; }
  void Stop();

 private:
  Handle<RoutinePromise> promise_;
};

// ---- waits ----

class NextFrame final : public Wait {
 public:
  NextFrame() {}
  bool IsOver(const World&) override { return true; }
};

class EndOfFrame final : public Wait {
 public:
  EndOfFrame() {}
  bool IsOver(const World&) override { return true; }
  bool AtEndOfFrame() const override { return true; }
};

class Seconds : public Wait {  // game time, which stands still during a pause
 public:
  explicit Seconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 protected:
  void Begin(RoutinePromise&) override;
  double seconds_, until_ = 0;
};

class RealSeconds final : public Wait {
 public:
  explicit RealSeconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 private:
  void Begin(RoutinePromise&) override;
  double seconds_, until_ = 0;
};

class Until final : public Wait {  // tested at once, then each frame
 public:
  explicit Until(std::function<bool()> condition) : condition_(std::move(condition)) {}
  bool await_ready() { return condition_(); }
  bool IsOver(const World&) override { return condition_(); }

 private:
  std::function<bool()> condition_;
};

class EndOf final : public Wait {  // of another routine
 public:
  explicit EndOf(RoutineHandle routine) : routine_(routine) {}
  bool await_ready() { return !routine_.IsRunning(); }
  bool IsOver(const World&) override { return !routine_.IsRunning(); }

 private:
  RoutineHandle routine_;
};

// A result that comes later, from a server, a popup or an advert (a future). Copies share one result. The first result
// counts, later ones are ignored.
//
//   Answer<int> code;
//   Ask("name", code);            // wherever a function(int) is expected
//   if (co_await code == 1) ...
template <class T>
class Future {
 public:
  Future() : value_(std::make_shared<std::optional<T>>()) {}
  void operator()(T value) const {
    if (!*value_) *value_ = std::move(value);
  }
  bool HasValue() const { return value_->has_value(); }
  const T& Get() const { return **value_; }

  class Awaiter final : public Wait {
   public:
    explicit Awaiter(std::shared_ptr<std::optional<T>> value) : value_(std::move(value)) {}
    bool await_ready() { return value_->has_value(); }
    bool IsOver(const World&) override { return value_->has_value(); }
    T await_resume() { return **value_; }

   private:
    std::shared_ptr<std::optional<T>> value_;
  };
  Awaiter operator co_await() const { return Awaiter(value_); }

 private:
  std::shared_ptr<std::optional<T>> value_;
};

// co_await AnotherRoutine(): see Routine.
class RoutineAwaiter final : public Wait {
 public:
  explicit RoutineAwaiter(Routine routine) : routine_(std::move(routine)) {}
  bool IsOver(const World&) override { return !handle_.IsRunning(); }
  void Stopped() override { handle_.Stop(); }
  bool await_suspend(RoutinePromise::Self waiting);

 private:
  Routine routine_;
  RoutineHandle handle_;
};
inline RoutineAwaiter operator co_await(Routine&& routine) { return RoutineAwaiter(std::move(routine)); }

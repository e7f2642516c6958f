// Routines are coroutines: functions that can wait. Each routine belongs to a component. It is stopped when the
// component is destroyed or its object is hidden.
//
//   Routine Monster::Burn(int ticks) {
//     for (int i = 0; i < ticks; ++i) {
//       co_await Seconds(0.5f);
//       TakeDamage(10);
//     }
//   }
//   RoutineHandle burning = Start(Burn(4));
//
// Start runs the part before the first co_await. Arguments are copied into the routine: pass texts and lists by value,
// and objects that can be destroyed as a Handle. A lambda with captures can't be a routine, because its captures are
// destroyed before the routine ends.
//
// The expression after co_await, such as Until(...), has two restrictions. Its lambdas must capture by reference
// ([&name]), and it must not create a struct with texts or lists in braces. Otherwise g++ 12 destroys the copies twice
// if the routine is stopped while it waits.
#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "engine/base/handle.h"

class Component;
class World;

// The base class of everything that a routine can wait for. IsOver is called once in each frame, from the frame after
// the wait began.
class Wait {
 public:
  virtual bool IsOver(const World& world) = 0;
  // Whether IsOver is called at the end of the frame, after the update phases.
  virtual bool IsCheckedAtEndOfFrame() const { return false; }
  virtual void OnStopped() {}  // called when the waiting routine is stopped

  bool await_ready() { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) {
    routine.promise().wait = this;
    OnBegin(routine.promise());
  }
  void await_resume() {}

 protected:
  Wait() = default;
  ~Wait() = default;
  virtual void OnBegin(struct RoutinePromise&) {}
};

struct RoutinePromise : HandleTarget {
  using CoroutineHandle = std::coroutine_handle<RoutinePromise>;
  class Routine get_return_object();
  std::suspend_always initial_suspend() noexcept { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  void return_void() {}
  void unhandled_exception();
  // Uses freed blocks again, because this is faster than the system's allocator.
  static void* operator new(size_t size);
  static void operator delete(void* memory, size_t size);

  Component* owner = nullptr;
  RoutinePromise* previous = nullptr;  // the routine that the same owner started before
  Wait* wait = nullptr;
  uint64_t waitStartFrame = 0;  // the number of the frame in which the wait began
  bool isRunning = false, isStopped = false;
};

// A routine function returns a Routine that hasn't started yet. Pass it to Component::Start, or co_await it inside
// another routine. It then belongs to the same component, and the outer routine waits for its end. If the outer routine
// is stopped, the inner one is stopped, too.
class [[nodiscard]] Routine {
 public:
  using promise_type = RoutinePromise;
  explicit Routine(RoutinePromise::CoroutineHandle routine) : routine_(routine) {}
  Routine(Routine&& other) noexcept : routine_(std::exchange(other.routine_, nullptr)) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine() {
    if (routine_) routine_.destroy();
  }

 private:
  friend class RoutineList;
  RoutinePromise::CoroutineHandle routine_;
};

// A weak reference to a started routine. IsRunning is false when the routine has returned or was stopped, also because
// its object was hidden.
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
  bool IsCheckedAtEndOfFrame() const override { return true; }
};

class Seconds : public Wait {  // game time, which stops while the game is paused
 public:
  explicit Seconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 protected:
  void OnBegin(RoutinePromise&) override;
  double seconds_, until_ = 0;
};

class RealSeconds final : public Wait {
 public:
  explicit RealSeconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 private:
  void OnBegin(RoutinePromise&) override;
  double seconds_, until_ = 0;
};

class Until final : public Wait {  // checks the condition immediately, and then once in each frame
 public:
  explicit Until(std::function<bool()> condition) : condition_(std::move(condition)) {}
  bool await_ready() { return condition_(); }
  bool IsOver(const World&) override { return condition_(); }

 private:
  std::function<bool()> condition_;
};

class UntilEnded final : public Wait {  // waits for the end of another routine
 public:
  explicit UntilEnded(RoutineHandle routine) : routine_(routine) {}
  bool await_ready() { return !routine_.IsRunning(); }
  bool IsOver(const World&) override { return !routine_.IsRunning(); }

 private:
  RoutineHandle routine_;
};

// A result that arrives later, from a server, a popup or an advert. All copies share the same result. Only the first
// result is used, later ones are ignored.
//
//   Future<int> code;
//   RequestCode("name", code);    // `code` can be passed wherever a function(int) is expected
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

// Implements `co_await AnotherRoutine()`, as described at Routine.
class RoutineAwaiter final : public Wait {
 public:
  explicit RoutineAwaiter(Routine routine) : routine_(std::move(routine)) {}
  bool IsOver(const World&) override { return !handle_.IsRunning(); }
  void OnStopped() override { handle_.Stop(); }
  bool await_suspend(RoutinePromise::CoroutineHandle waiting);

 private:
  Routine routine_;
  RoutineHandle handle_;
};
inline RoutineAwaiter operator co_await(Routine&& routine) { return RoutineAwaiter(std::move(routine)); }

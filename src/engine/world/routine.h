// Routines are coroutines: functions that can wait. Each routine belongs to a component. When the component's object is
// hidden or destroyed, the routine is stopped.
//
//   Routine Monster::Burn(int ticks) {
//     for (int i = 0; i < ticks; ++i) {
//       co_await Seconds(0.5f);
//       TakeDamage(10);
//     }
//   }
//   RoutineHandle burning = Start(Burn(4));
//
// Start runs the routine until its first co_await. After that, a reference in the routine's parameters may be invalid.
// So pass texts and lists by value, and objects as a Handle. A lambda with captures can't be a routine, because its
// captures are destroyed before the routine ends.
//
// An error in the compiler g++ 12 destroys some copies twice if a routine is stopped while it waits. To avoid that,
// follow two rules in the expression after co_await, such as Until(...). Lambdas must capture by reference ([&name]).
// And the expression must not create a struct with texts or lists in braces.
#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "engine/base/handle.h"

class Component;
class World;

// The base class of everything that a routine can wait for.
class Wait {
 public:
  // Returns whether the routine may continue. Called in every frame, beginning with the frame after the `co_await`.
  virtual bool IsOver(const World& world) = 0;
  // If true, IsOver is called at the end of every frame, beginning with the frame of the `co_await`.
  virtual bool IsCheckedAtEndOfFrame() const { return false; }
  virtual void OnStopped() {}  // called when the waiting routine is stopped

  bool await_ready() { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) {
    routine.promise().currentWait = this;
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
  // Keeps the memory of ended routines for new routines. This is faster than the system's allocator.
  static void* operator new(size_t size);
  static void operator delete(void* memory, size_t size);

  Component* owner = nullptr;
  RoutinePromise* previousRoutineOfOwner = nullptr;  // the owner's routine that was started before this routine
  Wait* currentWait = nullptr;
  uint64_t waitStartFrame = 0;  // Time::frameCount when the wait started
  bool isRunning = false;       // whether the code of the routine is being executed now
  bool isStopped = false;       // whether the routine has returned or was stopped
};

// A routine that hasn't started yet. Component::Start(MyRoutine()) starts the routine. In another routine, `co_await
// MyRoutine()` starts MyRoutine and waits for its end.
class [[nodiscard]] Routine {
 public:
  using promise_type = RoutinePromise;
  explicit Routine(RoutinePromise::CoroutineHandle coroutine) : coroutine_(coroutine) {}
  Routine(Routine&& other) noexcept : coroutine_(std::exchange(other.coroutine_, nullptr)) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine() {
    if (coroutine_) coroutine_.destroy();
  }

 private:
  friend class RoutineList;
  RoutinePromise::CoroutineHandle coroutine_;
};

// A weak reference to a started routine.
class RoutineHandle {
 public:
  RoutineHandle() = default;
  explicit RoutineHandle(RoutinePromise& promise) : promise_(promise) {}
  // Returns false after the routine has returned or was stopped.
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

class Seconds : public Wait {  // waits in game time, which stops while the game is paused
 public:
  explicit Seconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 protected:
  void OnBegin(RoutinePromise&) override;
  double seconds_, endTime_ = 0;
};

class RealSeconds final : public Wait {
 public:
  explicit RealSeconds(float seconds) : seconds_(seconds) {}
  bool IsOver(const World& world) override;

 private:
  void OnBegin(RoutinePromise&) override;
  double seconds_, endTime_ = 0;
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

// A value that arrives later, for example from a server or a popup. A routine can wait for the value. All copies of a
// Future share the same value.
//
//   Future<int> code;
//   RequestCode("name", code);    // calls code(value) when the value arrives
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

// Implements `co_await MyRoutine()`.
class RoutineAwaiter final : public Wait {
 public:
  explicit RoutineAwaiter(Routine innerRoutine) : innerRoutine_(std::move(innerRoutine)) {}
  bool IsOver(const World&) override { return !innerHandle_.IsRunning(); }
  void OnStopped() override { innerHandle_.Stop(); }
  bool await_suspend(RoutinePromise::CoroutineHandle outerRoutine);

 private:
  Routine innerRoutine_;
  RoutineHandle innerHandle_;
};
inline RoutineAwaiter operator co_await(Routine&& routine) { return RoutineAwaiter(std::move(routine)); }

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
// A ResultRoutine returns a result. A routine gets the result from co_await, any other function from a callback:
//
//   ResultRoutine<int> Monster::CountHits(float seconds) {
//     const int previousHits = hits_;
//     co_await Seconds(seconds);
//     co_return hits_ - previousHits;
//   }
//   const int hits = co_await CountHits(5);
//   Start(CountHits(5), [](int hits) { ... });
//
// Each path of a ResultRoutine must end with co_return. If a path doesn't, the routine logs an error at its end. Its
// callback is then never called, and a routine that waits for the result never continues. To find such paths, use
// `clang++ @compile_flags.txt -fsyntax-only FILE`.
//
// Start runs the routine until its first co_await. After that, references, pointers and views in the routine's
// parameters may be invalid. So pass texts and lists by value, and objects as a Handle. The compiler refuses all
// references, pointers and views, except references and pointers to objects and components, and pointers to functions.
// A lambda can't be a routine, because its captures are destroyed before the routine ends.
//
// The compiler g++ 12 translates some code in routines incorrectly:
// - If a routine is stopped while it waits, some copies in the expression with co_await are destroyed twice. So lambdas
//   in it must capture by reference ([&name]). And it must not create structs with texts or lists in braces, or choose
//   between texts with `condition ? a : b`.
// - A condition with co_await, such as `if (co_await F())`, crashes if the routine declares no variable at all. This
//   also applies to `while`, `do ... while`, `for` and `switch`. Such a routine can store the result in a variable
//   first: `const bool hasResult = co_await F();`.
// - An expression with co_await can't contain a list in braces as an argument. Give the list a name first.
#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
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
  std::suspend_always initial_suspend() noexcept { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  void unhandled_exception();
  void LogMissingResult() const;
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

// The compiler shows this text if a routine is called like a function.
#define NODISCARD_ROUTINE nodiscard("start the routine with Start, or wait for it with co_await")

// A routine that hasn't started yet. Component::Start(MyRoutine()) starts the routine. In another routine, `co_await
// MyRoutine()` starts MyRoutine and waits for its end.
class [[NODISCARD_ROUTINE]] Routine {
 public:
  struct promise_type : RoutinePromise {
    Routine get_return_object() { return Routine(*this); }
    void return_void() {}
  };
  explicit Routine(RoutinePromise& promise) : coroutine_(RoutinePromise::CoroutineHandle::from_promise(promise)) {}
  Routine(Routine&& other) noexcept : coroutine_(std::exchange(other.coroutine_, nullptr)) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine() {
    if (coroutine_) coroutine_.destroy();
  }

 private:
  friend class RoutineList;
  RoutinePromise::CoroutineHandle coroutine_;
};

// A routine that returns a result, and hasn't started yet.
template <class T>
class [[NODISCARD_ROUTINE]] ResultRoutine {
 public:
  struct promise_type : RoutinePromise {
    ResultRoutine get_return_object() { return ResultRoutine(*this); }
    void return_value(T result) {
      if (const auto callback = std::exchange(onResult, nullptr)) callback(std::move(result));
    }
    std::suspend_always final_suspend() noexcept {
      if (onResult) LogMissingResult();
      return {};
    }
    std::function<void(T)> onResult;  // null after co_return
  };
  explicit ResultRoutine(promise_type& promise) : promise_(promise), routine_(promise) {}
  // Returns a routine that does the same, and passes its result to `onResult`.
  Routine PassResultTo(std::function<void(T)> onResult) && {
    promise_.onResult = std::move(onResult);
    return std::move(routine_);
  }

 private:
  promise_type& promise_;
  Routine routine_;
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

// ---- parameters of routines ----

// Whether a routine can use a parameter of this type after its first co_await. References and pointers to objects and
// components are allowed, because `this` is passed in the same way.
template <class T>
constexpr bool isValidAfterWait =
    !std::is_reference_v<T> || std::is_convertible_v<std::remove_reference_t<T>*, const HandleTarget*>;
template <class T>
constexpr bool isValidAfterWait<T*> = std::is_convertible_v<T*, const HandleTarget*> || std::is_function_v<T>;
template <>
inline constexpr bool isValidAfterWait<std::string_view> = false;
template <class T, size_t size>
constexpr bool isValidAfterWait<std::span<T, size>> = false;

template <class AnyRoutine, class... Parameters>
requires std::is_base_of_v<RoutinePromise, typename AnyRoutine::promise_type>
struct std::coroutine_traits<AnyRoutine, Parameters...> {
  static_assert(
      (isValidAfterWait<Parameters> && ...),
      "A parameter of this routine may be invalid after the first co_await. Pass texts and lists by value, and "
      "objects as a Handle, instead of references, pointers or views. A lambda can't be a routine, nor can a "
      "member function of a class that is no component: write a static function instead");
  using promise_type = typename AnyRoutine::promise_type;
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
class RoutineAwaiter : public Wait {
 public:
  explicit RoutineAwaiter(Routine innerRoutine) : innerRoutine_(std::move(innerRoutine)) {}
  bool IsOver(const World&) override { return !innerHandle_.IsRunning(); }
  void OnStopped() override { innerHandle_.Stop(); }
  template <class Promise>
  bool await_suspend(std::coroutine_handle<Promise> outerRoutine) {
    return StartInnerRoutine(outerRoutine.promise());
  }

 private:
  bool StartInnerRoutine(RoutinePromise& outerPromise);  // returns whether the outer routine must wait
  Routine innerRoutine_;
  RoutineHandle innerHandle_;
};

// Waits for the result, not for the end of the inner routine. If there will never be a result, waits until the outer
// routine is stopped.
template <class T>
class ResultAwaiter final : public RoutineAwaiter {
 public:
  explicit ResultAwaiter(ResultRoutine<T> innerRoutine, Future<T> result = {})
      : RoutineAwaiter(std::move(innerRoutine).PassResultTo(result)), result_(std::move(result)) {}
  bool IsOver(const World&) override { return result_.HasValue(); }
  T await_resume() { return result_.Get(); }

 private:
  Future<T> result_;
};

template <class T>
ResultAwaiter<T> operator co_await(ResultRoutine<T>&& routine) {
  return ResultAwaiter<T>(std::move(routine));
}
inline RoutineAwaiter operator co_await(Routine&& routine) { return RoutineAwaiter(std::move(routine)); }

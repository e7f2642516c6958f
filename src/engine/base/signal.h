// A Signal is an event with any number of listeners (observers). Listen returns a Subscription, and the listener is
// removed when this Subscription is destroyed.
//
//   Signal<int> levelChanged;
//   Subscription subscription = levelChanged.Listen([](int level) { ... });
//   levelChanged.Emit(5);
//
// Listeners are called in the order in which they were added. If a listener is added while Emit runs, the next Emit is
// the first that calls this listener. If a listener is removed while Emit runs, it isn't called any more.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

class Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::shared_ptr<bool> isActive) : isActive_(std::move(isActive)) {}
  Subscription(Subscription&& other) noexcept : isActive_(std::exchange(other.isActive_, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    if (this != &other) End(), isActive_ = std::exchange(other.isActive_, nullptr);
    return *this;
  }
  ~Subscription() { End(); }
  void End() {
    if (isActive_) *isActive_ = false;
    isActive_ = nullptr;
  }
  explicit operator bool() const { return isActive_ != nullptr; }

 private:
  std::shared_ptr<bool> isActive_;
};

template <class... Args>
class Signal {
 public:
  using Callback = std::function<void(Args...)>;

  [[nodiscard("keep the Subscription, or the listener is removed at once")]] Subscription Listen(Callback callback) {
    auto isActive = std::make_shared<bool>(true);
    const bool isEmitting = emitDepth_ > 0;
    if (!isEmitting) RemoveEndedListeners();
    (isEmitting ? newListeners_ : listeners_).push_back({std::move(callback), isActive});
    return Subscription(std::move(isActive));
  }

  void Emit(Args... args) {
    if (listeners_.empty()) return;
    const EmitScope scope(*this);
    for (size_t i = 0, count = listeners_.size(); i < count; ++i)
      if (*listeners_[i].isActive) listeners_[i].callback(args...);
  }

  bool HasListeners() const {
    for (const Listener& listener : listeners_)
      if (*listener.isActive) return true;
    return !newListeners_.empty();
  }

 private:
  struct Listener {
    Callback callback;
    std::shared_ptr<bool> isActive;
  };
  // Counts nested calls of Emit, because a listener may call Emit again. `listeners_` changes only after the outermost
  // call has ended.
  struct EmitScope {
    explicit EmitScope(Signal& signal) : signal(signal) { ++signal.emitDepth_; }
    ~EmitScope() {
      const bool isOutermost = --signal.emitDepth_ == 0;
      if (!isOutermost) return;
      signal.RemoveEndedListeners();
      for (Listener& listener : signal.newListeners_) signal.listeners_.push_back(std::move(listener));
      signal.newListeners_.clear();
    }
    Signal& signal;
  };

  void RemoveEndedListeners() {
    std::erase_if(listeners_, [](const Listener& listener) { return !*listener.isActive; });
  }

  std::vector<Listener> listeners_, newListeners_;
  int emitDepth_ = 0;
};

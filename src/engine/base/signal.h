// Events with any number of listeners (observers). Listen returns a Subscription. When that is destroyed, the listener
// is removed.
//
//   Signal<int> levelChanged;
//   Subscription heard = levelChanged.Listen([](int level) { ... });
//   levelChanged.Emit(5);
//
// Listeners are called in the order in which they were added. A listener that is added during a call gets its first
// call the next time. One that is removed during a call isn't called any more.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

class Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::shared_ptr<bool> alive) : alive_(std::move(alive)) {}
  Subscription(Subscription&& other) noexcept : alive_(std::exchange(other.alive_, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    if (this != &other) End(), alive_ = std::exchange(other.alive_, nullptr);
    return *this;
  }
  ~Subscription() { End(); }
  void End() {
    if (alive_) *alive_ = false;
    alive_ = nullptr;
  }
  explicit operator bool() const { return alive_ != nullptr; }

 private:
  std::shared_ptr<bool> alive_;
};

template <class... Args>
class Signal {
 public:
  using Callback = std::function<void(Args...)>;

  [[nodiscard]] Subscription Listen(Callback callback) {
    auto alive = std::make_shared<bool>(true);
    if (!telling_) DropEnded();
    (telling_ ? waiting_ : listeners_).push_back({std::move(callback), alive});
    return Subscription(std::move(alive));
  }

  void Emit(Args... args) {
    if (listeners_.empty()) return;
    const Telling telling(*this);
    for (size_t i = 0, count = listeners_.size(); i < count; ++i)
      if (*listeners_[i].alive) listeners_[i].callback(args...);
  }

  bool HasListeners() const {
    for (const Listener& listener : listeners_)
      if (*listener.alive) return true;
    return !waiting_.empty();
  }

 private:
  struct Listener {
    Callback callback;
    std::shared_ptr<bool> alive;
  };
  // Adds and removes listeners when the outermost call ends, so that the list doesn't change during a loop.
  struct Telling {
    explicit Telling(Signal& signal) : signal(signal) { ++signal.telling_; }
    ~Telling() {
      if (--signal.telling_ > 0) return;
      signal.DropEnded();
      for (Listener& listener : signal.waiting_) signal.listeners_.push_back(std::move(listener));
      signal.waiting_.clear();
    }
    Signal& signal;
  };

  void DropEnded() {
    std::erase_if(listeners_, [](const Listener& listener) { return !*listener.alive; });
  }

  std::vector<Listener> listeners_, waiting_;
  int telling_ = 0;
};

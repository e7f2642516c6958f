// Keeps listeners up to date with some values. The owner of the values calls Initialize once, with a function that
// sends the current values. Listeners get the values when they are added, and after every change.
//
//   DelegateSet<int, float> exp;                                     // level, progress
//   exp.Initialize([this](auto& signal) { signal.Emit(level_, progress_); });
//   exp.AddDelegate(subscription_, [this](int level, float progress) { ... }, true);
//   exp.Execute();                                                   // after every change
#pragma once

#include "engine/base/signal.h"

template <class... Values>
class DelegateSet {
 public:
  using Delegate = std::function<void(Values...)>;
  using ExecuteAction = std::function<void(Signal<Values...>& signal)>;

  // Sets the function that sends the current values to the listeners, and sends the values at once.
  void Initialize(ExecuteAction sendValues) {
    sendValues_ = std::move(sendValues);
    Execute();
  }
  // Sends the current values to all listeners.
  void Execute() {
    if (!sendValues_ || !listeners_->HasListeners()) return;
    // A listener may call ResetDelegate. So this function uses copies.
    const ExecuteAction sendValues = sendValues_;
    const auto listeners = listeners_;
    sendValues(*listeners);
  }

  // Adds a listener. It is removed when `subscription` is destroyed or used for another listener. If `sendsNow` is
  // true, all listeners get the current values at once.
  void AddDelegate(Subscription& subscription, Delegate listener, bool sendsNow) {
    subscription.End();
    subscription = listeners_->Listen(std::move(listener));
    if (sendsNow) Execute();
  }
  // Removes all listeners and the function that sends the values.
  void ResetDelegate() {
    sendValues_ = nullptr;
    listeners_ = std::make_shared<Signal<Values...>>();
  }

 private:
  ExecuteAction sendValues_;
  std::shared_ptr<Signal<Values...>> listeners_ = std::make_shared<Signal<Values...>>();
};

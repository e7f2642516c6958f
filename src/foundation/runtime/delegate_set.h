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

  // Sets the function that sends the values, and calls all listeners at once. A second call replaces the function.
  void Initialize(ExecuteAction executeAction) {
    executeAction_ = std::move(executeAction);
    Execute();
  }
  void Execute() {
    if (!executeAction_ || !listeners_->HasListeners()) return;
    const ExecuteAction execute = executeAction_;  // a copy, because a listener may call ResetDelegate
    const auto listeners = listeners_;
    execute(*listeners);
  }

  // Adds a listener. It is called until `subscription` is destroyed; an older subscription in this variable ends. With
  // `execute`, all listeners are called at once.
  void AddDelegate(Subscription& subscription, Delegate function, bool execute) {
    subscription.End();
    subscription = listeners_->Listen(std::move(function));
    if (execute) Execute();
  }
  void ResetDelegate() {
    executeAction_ = nullptr;
    listeners_ = std::make_shared<Signal<Values...>>();
  }

 private:
  ExecuteAction executeAction_;
  std::shared_ptr<Signal<Values...>> listeners_ = std::make_shared<Signal<Values...>>();
};

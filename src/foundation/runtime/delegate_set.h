// Values that screens follow. Their owner sets once, by Initialize, how to send the current values. Listeners get them
// when they are added and after every change.
//
//   DelegateSet<int, float> exp;                                     // level, progress
//   exp.Initialize([this](auto& tell) { tell(level_, progress_); });
//   exp.AddDelegate(heard_, [this](int level, float progress) { ... }, true);
//   exp.Execute();                                                   // after every change
#pragma once

#include "engine/base/signal.h"

template <class... Values>
class DelegateSet {
 public:
  using Delegate = std::function<void(Values...)>;
  using ExecuteAction = std::function<void(Signal<Values...>& tell)>;

  // A second call replaces the first one. Present listeners get the values at once.
  void Initialize(ExecuteAction executeAction) {
    executeAction_ = std::move(executeAction);
    Execute();
  }
  void Execute() {
    if (!executeAction_ || !listeners_->HasListeners()) return;
    const ExecuteAction execute = executeAction_;  // a copy, since a listener may call ResetDelegate
    const auto listeners = listeners_;
    execute(*listeners);
  }

  // The listener keeps `subscription` and is called as long as that exists. If it held another one, that ends. With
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

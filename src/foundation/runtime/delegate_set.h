// A quantity that screens follow. Its producer says once how to tell the current values; listeners get them when they
// come and after every change.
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

  // The last producer counts. Listeners that are there hear at once.
  void Initialize(ExecuteAction executeAction) {
    executeAction_ = std::move(executeAction);
    Execute();
  }
  void Execute() {
    if (!executeAction_ || !listeners_->HasListeners()) return;
    const ExecuteAction execute = executeAction_;  // a listener may end the set
    const auto listeners = listeners_;
    execute(*listeners);
  }

  // The listener keeps the subscription, and hears until it ends; one that it held before is replaced. With `execute`,
  // everybody hears at once.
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

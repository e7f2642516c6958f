// Managers: components of which the world has one, reached from everywhere by Class::Instance().
//
//   class SoundManager : public SceneSingleton<SoundManager> { void Initialize() override; ... };
//   COMPONENT(SoundManager)  // in the .cpp
//
// Instance() is null while there is none; whoever may run earlier asks IsInstance() first. A manager that is asked for
// before its own Created hook ran is set up then and there: Initialize runs exactly once. A second one is reported and
// works unregistered, until the first is gone and somebody asks.
#pragma once

#include <utility>

#include "engine/world/world.h"

void ReportMissingManager(std::string_view manager);
void ReportSecondManager(std::string_view manager);

class AnyManager : public Component {
 public:
  virtual void Initialize() {}

  // Managers in assets/templates/scenes/Common.json load in their order there, others when whoever leads their scene
  // says so. What takes longer than Load itself holds up the next manager until IsLoaded.
  virtual void Load();
  virtual bool IsLoaded() const { return true; }
  virtual void LoadComplete();  // for all that outlive the two halves, once everything of the start-up has loaded

 protected:
  void LogStep(std::string_view step) const;  // "TimeManager Load"
};

template <class T>
class SceneSingleton : public AnyManager {
 public:
  static bool IsInstance() { return bool(instance_); }
  static T* Instance() {
    if (T* registered = instance_.Get()) return registered;
    if (World::Exists())
      for (Component* component : World::Current().Root().All<Component>())
        if (T* found = dynamic_cast<T*>(component)) return found->SetUp(), found;
    ReportMissingManager(TypeName<T>());
    return nullptr;
  }

 protected:
  void Created() override { SetUp(); }

 private:
  void SetUp() {
    if (!instance_) {
      instance_ = static_cast<T*>(this);
      LogStep("Initialize");
    } else if (instance_ != static_cast<T*>(this)) {
      ReportSecondManager(TypeName<T>());
    }
    if (!std::exchange(isSetUp_, true)) Initialize();
  }

  static inline Handle<T> instance_;
  bool isSetUp_ = false;
};

// A screen root or controller: known as the Instance from Initialize to Clear.
template <class T, class Base = Component>
class SingletonObject : public Base {
 public:
  static T* Instance() { return instance_.Get(); }
  virtual void Initialize() { instance_ = static_cast<T*>(this); }
  virtual void Clear() { instance_ = nullptr; }

 private:
  static inline Handle<T> instance_;
};

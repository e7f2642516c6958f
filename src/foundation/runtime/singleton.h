// Managers are components that exist once in the world. Any code can reach them by Class::Instance().
//
//   class SoundManager : public SceneSingleton<SoundManager> { void Initialize() override; ... };
//   COMPONENT(SoundManager)  // in the .cpp
//
// Instance() returns null and reports an error if there is no such manager. Code that may run before the manager exists
// checks IsInstance() first. Initialize runs exactly once: in the manager's OnCreated hook, or earlier if Instance() is
// called before that. A second manager of the same class is reported; Instance() returns it only after the first one is
// destroyed.
#pragma once

#include <utility>

#include "engine/world/world.h"

void ReportMissingManager(std::string_view manager);
void ReportSecondManager(std::string_view manager);

class BaseManager : public Component {
 public:
  virtual void Initialize() {}

  // Starts to load the manager's data. The game waits until IsLoaded returns true before it loads the next manager.
  virtual void Load();
  virtual bool IsLoaded() const { return true; }
  // Called when all managers are loaded. Managers that exist only in the battle or only in the restaurant don't get
  // this call.
  virtual void LoadComplete();

 protected:
  void LogStep(std::string_view step) const;  // writes for example "TimeManager Load"
};

template <class T>
class SceneSingleton : public BaseManager {
 public:
  static bool IsInstance() { return bool(instance_); }
  static T* Instance() {
    if (T* registered = instance_.Get()) return registered;
    if (World::Exists())
      for (Component* component : World::Current().Root().GetAllInTree<Component>())
        if (T* found = dynamic_cast<T*>(component)) return found->SetUp(), found;
    ReportMissingManager(TypeName<T>());
    return nullptr;
  }

 protected:
  void OnCreated() override { SetUp(); }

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

// A base class for components of which only one exists at a time. Instance() returns null before Initialize and after
// Clear.
template <class T, class Base = Component>
class SingletonObject : public Base {
 public:
  static T* Instance() { return instance_.Get(); }
  virtual void Initialize() { instance_ = static_cast<T*>(this); }
  virtual void Clear() { instance_ = nullptr; }

 private:
  static inline Handle<T> instance_;
};

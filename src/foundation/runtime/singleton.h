// Managers are components that exist once in the world. Any code can reach them by Class::Instance().
//
//   class SoundManager : public SceneSingleton<SoundManager> { void Initialize() override; ... };
//   COMPONENT(SoundManager)  // in the .cpp
//
// Instance() is null, with a report, while there is none. Code that may run earlier checks IsInstance() first. If
// Instance() is called before the manager's own Created hook has run, Initialize runs then. In any case it runs exactly
// once. A second manager of the same class is reported. Instance() returns it only when the first one is gone.
#pragma once

#include <utility>

#include "engine/world/world.h"

void ReportMissingManager(std::string_view manager);
void ReportSecondManager(std::string_view manager);

class AnyManager : public Component {
 public:
  virtual void Initialize() {}

  // Managers in assets/templates/scenes/Common.json are loaded at the start, in their order there. Others are loaded by
  // the code that leads their scene. If loading goes on after Load has returned, IsLoaded stays false until it is done,
  // and the next manager has to wait.
  virtual void Load();
  virtual bool IsLoaded() const { return true; }
  // Called when the start-up has loaded everything. Only for managers that exist in both halves of the game.
  virtual void LoadComplete();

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

// The root or controller of a screen. Instance() returns it between Initialize and Clear.
template <class T, class Base = Component>
class SingletonObject : public Base {
 public:
  static T* Instance() { return instance_.Get(); }
  virtual void Initialize() { instance_ = static_cast<T*>(this); }
  virtual void Clear() { instance_ = nullptr; }

 private:
  static inline Handle<T> instance_;
};

// The scene graph: a tree of named objects (entities). Components give the objects their graphics and behaviour.
//
// An object is shown when it and all its parents are active. While it is hidden, no time passes for it: its components
// aren't updated, and its colliders overlap nothing. Its routines are stopped for good. Object pools rely on this.
//
// When a function returns a new object, the object is complete. Its components are updated from the next update phase
// on. Destroy() hides an object and immediately sets all handles to it to null. At the end of the frame, the
// OnDestroyed hooks of its components are called, and its memory is freed.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/base/fields.h"
#include "engine/base/geometry.h"
#include "engine/base/handle.h"
#include "engine/base/signal.h"
#include "engine/world/routine.h"

class Component;
class Object;
class World;
struct ComponentType;
template <class T>
const ComponentType& ComponentTypeOf();

// The phases in which a frame updates components, in their order. Each phase calls the function with its name in all
// running components that override it.
#define UPDATE_PHASES(X) X(FixedStep, 0) X(Frame, 1) X(ClipFrame, 2) X(TweenFrame, 3) X(LateFrame, 4)
ENUM(UpdatePhase, uint8_t, UPDATE_PHASES)

class Object final : public HandleTarget {
 public:
  // ---- tree ----
  const std::string& Name() const { return name_; }
  void SetName(std::string name) { name_ = std::move(name); }
  Object* Parent() const { return parent_; }
  const std::vector<Object*>& Children() const { return children_; }  // drawn in this order
  Object& AddChild(std::string name);
  void SetParent(Object& parent, bool keepWorldTransform = false);
  int Index() const;                              // the index among the children of its parent
  void SetIndex(int index);                       // -1 or an index that is too high makes it the last child
  bool IsSameOrBelow(const Object& other) const;  // whether `other` is this object or one of its parents
  void Destroy();

  // ---- activity ----
  // whether SetActive(true) was called last; the parents may still be inactive
  bool IsActive() const { return isActive_; }
  bool IsShown() const { return isShown_; }  // whether the object and all its parents are active
  void SetActive(bool active);

  // ---- transform, relative to the parent ----
  Vec2 Position() const { return position_; }
  float Depth() const { return depth_; }  // objects with a smaller depth are drawn later, in front of others
  float Rotation() const { return rotation_; }
  Vec2 Scale() const { return scale_; }
  void SetPosition(Vec2 position) { position_ = position, MarkTransformDirty(); }
  // Sets the point to which Position() is relative. Layouts use it to move an object without a change of its position.
  void SetOrigin(Vec2 origin) {
    if (origin_ != origin) origin_ = origin, MarkTransformDirty();
  }
  void SetDepth(float depth) { depth_ = depth, MarkTransformDirty(); }
  void SetRotation(float degrees) { rotation_ = degrees, isLocalMatrixDirty_ = true, MarkTransformDirty(); }
  void SetScale(Vec2 scale) { scale_ = scale, isLocalMatrixDirty_ = true, MarkTransformDirty(); }
  void SetScale(float scale) { SetScale({scale, scale}); }

  // ---- transform in the world ----
  const Matrix& WorldMatrix() const;
  Vec2 WorldPosition() const { return WorldMatrix().translation; }
  float WorldDepth() const { return WorldMatrix(), worldDepth_; }
  void SetWorldPosition(Vec2 position);
  // A number that changes with each change of the world transform.
  uint32_t MoveCount() const { return WorldMatrix(), moveCount_; }

  // ---- components ----
  template <class T>
  T& Add() {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>()));
  }
  // Adds a component and calls `setup` with it before its OnCreated hook.
  template <class T, class Setup>
  T& Add(Setup&& setup) {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>(), [&](Component& c) { setup(static_cast<T&>(c)); }));
  }
  Component& AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup = {});
  const std::vector<Component*>& Components() const { return components_; }

  template <class T>
  T* Get() const;  // the first component of this type, or null
  template <class T>
  T* GetInParents() const;  // the first component of this type on this object or its nearest parent, or null
  // All components of this type on this object and all objects below it.
  template <class T>
  std::vector<T*> GetAllInTree(bool includeHidden = false) const;
  // The component of the first object with this name below this one, even if hidden.
  template <class T>
  T* Find(std::string_view name) const;
  // The first object with this name below this one, or null; a path such as "Body/Head" is possible.
  Object* Find(std::string_view name) const;

 private:
  friend class World;
  friend class Component;
  friend class TemplateBuilder;
  explicit Object(World& world, std::string name) : world_(world), name_(std::move(name)) {}
  ~Object();
  void Attach(Object* parent);
  void Detach();
  void NotifyChildrenChanged();
  void MarkTransformDirty();
  void UpdateShown();
  void DisconnectTree();

  World& world_;
  std::string name_;
  Object* parent_ = nullptr;
  std::vector<Object*> children_;
  std::vector<Component*> components_;
  bool isActive_ = true, isShown_ = false;
  bool isStarted_ = false;  // false while the object is still being built from a template
  // Whether worldMatrix_ must be computed again. If it is true, it is also true for all objects below.
  mutable bool isWorldMatrixDirty_ = true;
  mutable bool hasUpdatedChildren_ = false;  // whether a child may have a matrix that isn't dirty
  mutable uint32_t moveCount_ = 0;
  Vec2 origin_, position_, scale_{1, 1};
  float rotation_ = 0, depth_ = 0;
  // Whether rotation or scale have changed since localMatrix_ was computed; mostly, only the position changes.
  mutable bool isLocalMatrixDirty_ = true;
  mutable Matrix localMatrix_, worldMatrix_;
  mutable float worldDepth_ = 0;
};

// A component is a part of an object. To write one, derive a class from Component, list its settings in FIELDS,
// override the hooks that it needs, and write COMPONENT(YourClass) in the .cpp file. This registers the class, so that
// objects and templates can use it by its name.
class Component : public HandleTarget {
 public:
  virtual ~Component() = default;

  Object& Owner() const { return *object_; }
  World& GetWorld() const { return object_->world_; }
  const ComponentType& Type() const { return *type_; }
  FIELDS()

  // While a component is disabled, its update functions aren't called. Its other functions still work, and its routines
  // continue.
  bool IsEnabled() const { return isEnabled_; }
  void SetEnabled(bool enabled);
  bool IsRunning() const { return isEnabled_ && object_->isShown_; }

  // Starts a routine and runs it up to its first wait. It ends when it returns, when Stop() is called, or when the
  // object is hidden.
  RoutineHandle Start(Routine routine);

  // Adds a listener that is removed when this component is destroyed. A Subscription in a member would be removed only
  // when the memory is freed, at the end of the frame.
  template <class... Args, class Callback>
  void Listen(Signal<Args...>& signal, Callback callback) {
    subscriptions_.push_back(signal.Listen(std::move(callback)));
  }

 protected:
  Component() = default;

  // ---- hooks; components override the ones that they need; the base functions do nothing ----
  virtual void OnCreated() {}  // called once, when all objects and components of its template exist
  virtual void OnShown() {}
  virtual void OnHidden() {}
  virtual void OnEnabledChanged() {}   // called by SetEnabled
  virtual void OnDestroyed() {}        // called once, before the component is freed
  virtual void OnChildrenChanged() {}  // called when a child of the object is added, removed or moved to another index
  virtual void OnPaused(bool /*paused*/) {}  // called when the program is minimised (true) or restored (false)
  virtual void OnQuitting() {}

 private:
  // The functions of the update phases; override them like the hooks above. They are private because a component that
  // calls one of these base functions is removed from that phase, together with all components of its class.
  virtual void FixedStep(float /*seconds*/) { RemoveFromPhase(UpdatePhase::FixedStep); }
  // Game seconds; 0 while the game is paused.
  virtual void Frame(float /*seconds*/) { RemoveFromPhase(UpdatePhase::Frame); }
  // Plays clips and sends their events, after all routines have run.
  virtual void ClipFrame(float /*seconds*/) { RemoveFromPhase(UpdatePhase::ClipFrame); }
  virtual void TweenFrame(float /*seconds*/) { RemoveFromPhase(UpdatePhase::TweenFrame); }
  virtual void LateFrame(float /*seconds*/) { RemoveFromPhase(UpdatePhase::LateFrame); }

  friend class Object;
  friend class World;
  friend class RoutineList;
  friend class TemplateBuilder;
  void RemoveFromPhase(UpdatePhase phase);  // called if the class doesn't override the function of this phase
  void RefreshUpdatePhases();
  void Create();
  void NotifyShown(bool isShown);

  Object* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  bool isEnabled_ = true;
  bool isCreated_ = false;  // whether OnCreated was called
  bool wasShown_ = false;   // whether the last called hook was OnShown, not OnHidden
  // The routine that was started last; its member `previous` points to the one before.
  RoutinePromise* routines_ = nullptr;
  EnumArray<UpdatePhase, int> phaseIndices_{-1};  // its index in the list of each update phase, or -1
  std::vector<Subscription> subscriptions_;
};

// The description of a component class, which COMPONENT registers.
struct ComponentType {
  std::string_view name;
  Component* (*create)();
  const DataType& (*data)();         // the type of its settings
  void* (*settings)(Component&);     // returns the address to which the offsets in data() are relative
  mutable uint8_t phaseMask = 0xff;  // one bit for each update phase whose function the class may override
  mutable int8_t isVisual = -1;      // whether the class derives from Visual (visual.h); -1 if that isn't known yet

  static const ComponentType* Find(std::string_view name);
  static std::vector<const ComponentType*> All();  // sorted by name
  static bool Register(const ComponentType& type);
  // Logs that COMPONENT(name) is missing, and aborts the program.
  [[noreturn]] static const ComponentType& AbortAsUnregistered(std::string_view name);
};

// The description of a component class, or null if it isn't registered. Because descriptions take long to compile, only
// the file with COMPONENT(T) creates one.
template <class T>
inline const ComponentType* describedType = nullptr;

template <class T>
const ComponentType& DescribeComponent() {
  static const ComponentType type{TypeName<T>(), [] { return static_cast<Component*>(new T); }, &DataTypeOf<T>,
                                  [](Component& component) -> void* { return static_cast<T*>(&component); }};
  return *(describedType<T> = &type);
}

template <class T>
const ComponentType& ComponentTypeOf() {
  static_assert(!std::is_abstract_v<T>);
  return describedType<T> ? *describedType<T> : ComponentType::AbortAsUnregistered(TypeName<T>());
}

#define COMPONENT(Class) \
  [[maybe_unused]] static const bool registered##Class = ComponentType::Register(DescribeComponent<Class>());

// ---- finding components ----

template <class T>
T* Object::Get() const {
  for (Component* component : components_)
    if (T* found = dynamic_cast<T*>(component)) return found;
  return nullptr;
}

template <class T>
T* Object::GetInParents() const {
  for (const Object* object = this; object; object = object->parent_)
    if (T* found = object->Get<T>()) return found;
  return nullptr;
}

template <class T>
std::vector<T*> Object::GetAllInTree(bool includeHidden) const {
  std::vector<T*> found;
  const auto collect = [&](auto& self, const Object& object) -> void {
    if (!includeHidden && !object.isShown_) return;
    for (Component* component : object.components_)
      if (T* match = dynamic_cast<T*>(component)) found.push_back(match);
    for (const Object* child : object.children_) self(self, *child);
  };
  collect(collect, *this);
  return found;
}

template <class T>
T* Object::Find(std::string_view name) const {
  const Object* object = Find(name);
  return object ? object->Get<T>() : nullptr;
}

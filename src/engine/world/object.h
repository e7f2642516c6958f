// The scene graph: a tree of named objects (entities). Components give the objects their graphics and behaviour.
//
// An object is shown if the object itself and all its parents are active. Otherwise, it is hidden. While an object is
// hidden, its components aren't updated, and its colliders overlap nothing. When an object is hidden, its routines end.
// They don't continue when the object is shown again.
//
// Destroy() hides an object and immediately sets all handles to the object to null. At the end of the frame, the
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

// The update phases of a frame, in their order. For example, the phase FixedUpdate calls Component::OnFixedUpdate.
#define UPDATE_PHASES(X) X(FixedUpdate, 0) X(Update, 1) X(AnimationUpdate, 2) X(TweenUpdate, 3) X(LateUpdate, 4)
ENUM(UpdatePhase, uint8_t, UPDATE_PHASES)

constexpr bool includeHidden = true;  // for Object::GetAllInTree

class Object final : public HandleTarget {
 public:
  // ---- tree ----
  const std::string& Name() const { return name_; }
  void SetName(std::string name) { name_ = std::move(name); }
  Object* Parent() const { return parent_; }
  // The children, in the order in which they are drawn. Destroy changes this list, so a loop over it that destroys the
  // children would skip some of them. Use DestroyChildren instead.
  const std::vector<Object*>& Children() const { return children_; }
  Object& AddChild(std::string name);
  void SetParent(Object& parent, bool keepWorldTransform = false);
  int Index() const;                // the index in the parent's list of children
  void SetSiblingIndex(int index);  // if `index` is -1 or too high, this object becomes the last child
  bool IsSameOrDescendantOf(const Object& possibleAncestor) const;
  void Destroy();
  void DestroyChildren();

  // ---- activity ----
  // Whether this object itself is active. The object is hidden nevertheless if one of its parents is inactive.
  bool IsActive() const { return isActive_; }
  bool IsShown() const { return isShown_; }  // whether the object and all its parents are active
  void SetActive(bool isActive);

  // ---- transform, relative to the parent ----
  Vec2 Position() const { return position_; }
  float Depth() const { return depth_; }  // objects with a smaller depth are drawn later, in front of others
  float Rotation() const { return rotation_; }
  Vec2 Scale() const { return scale_; }
  void SetPosition(Vec2 position) { position_ = position, MarkTransformDirty(); }
  // Moves the object by `offset`, but doesn't change Position(). Only layouts use this function.
  void SetLayoutOffset(Vec2 offset) {
    if (layoutOffset_ != offset) layoutOffset_ = offset, MarkTransformDirty();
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
  // Returns a number that grows whenever the world transform changes.
  uint32_t WorldTransformVersion() const { return WorldMatrix(), worldTransformVersion_; }

  // ---- components ----
  template <class T>
  T& Add() {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>()));
  }
  // Adds a component. Calls `setup` with the new component before the component's OnCreated hook is called.
  template <class T, class Setup>
  T& Add(Setup&& setup) {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>(), [&](Component& c) { setup(static_cast<T&>(c)); }));
  }
  Component& AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup = {});
  const std::vector<Component*>& Components() const { return components_; }

  template <class T>
  T* Get() const;  // the first component of this type, or null
  template <class T>
  T* GetInSelfOrParents() const;  // like Get, but if this object has no such component, searches its parents
  // Returns all components of this type on this object and on all objects below it. Skips hidden objects, unless the
  // argument is `includeHidden`.
  template <class T>
  std::vector<T*> GetAllInTree(bool areHiddenIncluded = false) const;
  // Returns the first object below this object with the given name, or with a path such as "Body/Head". Returns null if
  // there is none. Also finds hidden objects.
  Object* Find(std::string_view nameOrPath) const;
  // Returns the component of type T on the object that Find(nameOrPath) returns, or null.
  template <class T>
  T* Find(std::string_view nameOrPath) const;

 private:
  friend class World;
  friend class Component;
  friend class TemplateBuilder;
  explicit Object(World& world, std::string name) : world_(world), name_(std::move(name)) {}
  ~Object();
  void AttachTo(Object* parent);
  void Detach();
  void NotifyChildrenChanged();
  void MarkTransformDirty();
  void ShowOrHideIfNeeded();
  void InvalidateHandlesAndUnsubscribe();

  World& world_;
  std::string name_;
  Object* parent_ = nullptr;
  std::vector<Object*> children_;
  std::vector<Component*> components_;
  bool isActive_ = true, isShown_ = false;
  bool isFullyBuilt_ = false;  // false while the object is still being built from a template
  // Whether worldMatrix_ must be computed again.
  mutable bool isWorldMatrixDirty_ = true;
  mutable bool mayHaveCleanChildren_ = false;  // whether a child's worldMatrix_ may be up to date
  mutable uint32_t worldTransformVersion_ = 0;
  Vec2 layoutOffset_, position_, scale_{1, 1};
  float rotation_ = 0, depth_ = 0;
  // Whether the rotation and scale in localMatrix_ must be computed again.
  mutable bool isLocalMatrixDirty_ = true;
  mutable Matrix localMatrix_, worldMatrix_;
  mutable float worldDepth_ = 0;
};

// A component is a part of an object. To write a new component, derive a class from Component, list its settings in
// FIELDS, and override the hooks that the class needs. Then write COMPONENT(YourClass) in the .cpp file. This registers
// the class, so that templates can use it by its name.
class Component : public HandleTarget {
 public:
  virtual ~Component() = default;

  Object& Owner() const { return *object_; }
  World& GetWorld() const { return object_->world_; }
  const ComponentType& Type() const { return *type_; }
  FIELDS()

  // While a component is disabled, the update phases don't call its functions. But its routines continue.
  bool IsEnabled() const { return isEnabled_; }
  void SetEnabled(bool enabled);
  bool IsRunning() const { return isEnabled_ && object_->isShown_; }

  // Starts a routine and runs it until its first co_await. The routine ends when its function returns, when
  // RoutineHandle::Stop() is called, or when the object is hidden.
  RoutineHandle Start(Routine routine);
  // Starts a routine that returns a result, and passes the result to `onResult`, which may be empty.
  template <class T>
  RoutineHandle Start(ResultRoutine<T> routine, std::function<void(std::type_identity_t<T>)> onResult) {
    return Start(std::move(routine).PassResultTo(std::move(onResult)));
  }

  // Adds a listener that is removed when this component is destroyed.
  template <class... Args, class Callback>
  void Listen(Signal<Args...>& signal, Callback callback) {
    subscriptions_.push_back(signal.Listen(std::move(callback)));
  }

 protected:
  Component() = default;

  // ---- hooks that components can override ----
  virtual void OnCreated() {}  // called once, when all objects and components of the template exist
  virtual void OnShown() {}
  virtual void OnHidden() {}
  virtual void OnEnabledChanged() {}   // called by SetEnabled
  virtual void OnDestroyed() {}        // called once, before the component is freed
  virtual void OnChildrenChanged() {}  // called when a child of the object is added, removed or moved to another index
  virtual void OnPaused(bool /*paused*/) {}  // called when the program is minimised (true) or restored (false)
  virtual void OnQuitting() {}

 private:
  // Each function is called in its update phase: OnUpdate in the phase Update, and so on. `seconds` is the game time
  // since the last call, and 0 while the game is paused. Never call these base functions: they turn off the phase for
  // the whole class.
  virtual void OnFixedUpdate(float /*seconds*/) { RemoveClassFromPhase(UpdatePhase::FixedUpdate); }
  virtual void OnUpdate(float /*seconds*/) { RemoveClassFromPhase(UpdatePhase::Update); }
  virtual void OnAnimationUpdate(float /*seconds*/) { RemoveClassFromPhase(UpdatePhase::AnimationUpdate); }
  virtual void OnTweenUpdate(float /*seconds*/) { RemoveClassFromPhase(UpdatePhase::TweenUpdate); }
  virtual void OnLateUpdate(float /*seconds*/) { RemoveClassFromPhase(UpdatePhase::LateUpdate); }

  friend class Object;
  friend class World;
  friend class RoutineList;
  friend class TemplateBuilder;
  void RemoveClassFromPhase(UpdatePhase phase);
  void JoinOrLeaveUpdatePhases();
  void CallOnCreatedIfNeeded();
  void CallOnShownOrHidden(bool isShown);

  Object* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  bool isEnabled_ = true;
  bool wasOnCreatedCalled_ = false;
  bool wasOnShownCalledLast_ = false;
  RoutinePromise* lastRoutine_ = nullptr;         // the end of a linked list of all running routines
  EnumArray<UpdatePhase, int> phaseIndices_{-1};  // this component's index in the list of each update phase, or -1
  std::vector<Subscription> subscriptions_;
};

// Describes a component class. The macro COMPONENT creates and registers this description.
struct ComponentType {
  std::string_view name;
  Component* (*create)();
  const DataType& (*getSettingsType)();     // the type of the settings
  void* (*getSettingsAddress)(Component&);  // returns the address of a component's settings
  mutable uint8_t handledPhaseMask = 0xff;  // one bit for each phase whose function the class overrides
  mutable int8_t isVisual = -1;  // 1 if the class derives from Visual (visual.h), 0 if not, -1 if not known yet

  static const ComponentType* Find(std::string_view name);
  static std::vector<const ComponentType*> All();  // sorted by name
  static bool Register(const ComponentType& type);
  // Ends the program with an error, because COMPONENT(name) is missing.
  [[noreturn]] static const ComponentType& AbortAsUnregistered(std::string_view name);
};

// The description of the component class T, or null if COMPONENT(T) is missing.
template <class T>
inline const ComponentType* registeredType = nullptr;

template <class T>
const ComponentType& GetOrCreateComponentType() {
  static const ComponentType type{
      .name = TypeName<T>(),
      .create = [] { return static_cast<Component*>(new T); },
      .getSettingsType = &DataTypeOf<T>,
      .getSettingsAddress = [](Component& component) -> void* { return static_cast<T*>(&component); }};
  registeredType<T> = &type;
  return type;
}

template <class T>
const ComponentType& ComponentTypeOf() {
  static_assert(!std::is_abstract_v<T>);
  return registeredType<T> ? *registeredType<T> : ComponentType::AbortAsUnregistered(TypeName<T>());
}

#define COMPONENT(Class) \
  [[maybe_unused]] static const bool registered##Class = ComponentType::Register(GetOrCreateComponentType<Class>());

// ---- finding components ----

template <class T>
T* Object::Get() const {
  for (Component* component : components_)
    if (T* found = dynamic_cast<T*>(component)) return found;
  return nullptr;
}

template <class T>
T* Object::GetInSelfOrParents() const {
  for (const Object* object = this; object; object = object->parent_)
    if (T* found = object->Get<T>()) return found;
  return nullptr;
}

template <class T>
std::vector<T*> Object::GetAllInTree(bool areHiddenIncluded) const {
  std::vector<T*> found;
  const auto addFromTree = [&](auto& addFromSubtree, const Object& object) -> void {
    if (!areHiddenIncluded && !object.isShown_) return;
    for (Component* component : object.components_)
      if (T* match = dynamic_cast<T*>(component)) found.push_back(match);
    for (const Object* child : object.children_) addFromSubtree(addFromSubtree, *child);
  };
  addFromTree(addFromTree, *this);
  return found;
}

template <class T>
T* Object::Find(std::string_view nameOrPath) const {
  const Object* object = Find(nameOrPath);
  return object ? object->Get<T>() : nullptr;
}

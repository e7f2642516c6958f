// The scene graph: a tree of named objects (entities), and the components that give them looks and behaviour.
//
// An object is shown when it and all its parents are active. While it is hidden, no time passes for it: its components
// get no steps and no frames, and its overlaps end. Its routines are stopped for good. Object pools rely on this.
//
// A new object is complete when the call that made it returns. Its first step and frame come with the next walk.
// Destroy() hides an object and sets all handles to it to null at once. At the end of the frame its OnDestroyed hooks
// run, and its memory is freed.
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

// The walks of a frame, in their order. Each walk calls one hook of all components that have it.
#define WALKS(X) X(FixedStep, 0) X(Frame, 1) X(ClipFrame, 2) X(TweenFrame, 3) X(LateFrame, 4)
ENUM(Walk, uint8_t, WALKS)

class Object final : public HandleTarget {
 public:
  // ---- tree ----
  const std::string& Name() const { return name_; }
  void SetName(std::string name) { name_ = std::move(name); }
  Object* Parent() const { return parent_; }
  const std::vector<Object*>& Children() const { return children_; }  // in the order in which they are drawn
  Object& AddChild(std::string name);
  void SetParent(Object& parent, bool keepWorldPlace = false);
  int Index() const;                        // among the parent's children
  void SetIndex(int index);                 // clamped; -1 is the last
  bool IsBelow(const Object& other) const;  // also true for the object itself
  void Destroy();

  // ---- activity ----
  bool IsActive() const { return active_; }  // its own switch, whatever its parents are
  bool IsShown() const { return shown_; }    // active, as are all its parents
  void SetActive(bool active);

  // ---- placement, relative to the parent ----
  Vec2 Position() const { return position_; }
  float Depth() const { return depth_; }  // z: a smaller one is drawn later, in front
  float Rotation() const { return rotation_; }
  Vec2 Scale() const { return scale_; }
  void SetPosition(Vec2 position) { position_ = position, MarkTransformDirty(); }
  // Where a layout puts the object. Its position is relative to this point.
  void SetOrigin(Vec2 origin) {
    if (origin_ != origin) origin_ = origin, MarkTransformDirty();
  }
  void SetDepth(float depth) { depth_ = depth, MarkTransformDirty(); }
  void SetRotation(float degrees) { rotation_ = degrees, isLocalMatrixDirty_ = true, MarkTransformDirty(); }
  void SetScale(Vec2 scale) { scale_ = scale, isLocalMatrixDirty_ = true, MarkTransformDirty(); }
  void SetScale(float scale) { SetScale({scale, scale}); }

  // ---- placement in the world ----
  const Matrix& WorldMatrix() const;
  Vec2 WorldPosition() const { return WorldMatrix().shift; }
  float WorldDepth() const { return WorldMatrix(), worldDepth_; }
  void SetWorldPosition(Vec2 position);
  uint32_t MoveCount() const { return WorldMatrix(), moveCount_; }  // changes whenever the world placement does

  // ---- components ----
  template <class T>
  T& Add() {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>()));
  }
  // Adds a component, and runs `setup` on it before its OnCreated hook.
  template <class T, class Setup>
  T& Add(Setup&& setup) {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>(), [&](Component& c) { setup(static_cast<T&>(c)); }));
  }
  Component& AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup = {});
  const std::vector<Component*>& Components() const { return components_; }

  template <class T>
  T* Get() const;  // its first component of this kind, or null
  template <class T>
  T* GetInParents() const;  // of the nearest object that has one, beginning with itself
  template <class T>
  std::vector<T*> All(bool hiddenToo = false) const;  // on itself and below, in the order of the tree
  template <class T>
  T* Find(std::string_view name) const;       // of the first object with this name below, even if hidden
  Object* Find(std::string_view name) const;  // "name", or a path of names: "Body/Head"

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
  bool active_ = true, shown_ = false;
  bool started_ = false;                   // false while a template is still building it
  mutable bool stale_ = true;              // the matrix is out of date; then those of all objects below are too
  mutable bool hasFreshChildren_ = false;  // the matrix of some child may be up to date
  mutable uint32_t moveCount_ = 0;
  Vec2 origin_, position_, scale_{1, 1};
  float rotation_ = 0, depth_ = 0;
  mutable bool isLocalMatrixDirty_ = true;  // rotation or scale changed since local_ was made; most objects only move
  mutable Matrix local_, matrix_;
  mutable float worldDepth_ = 0;
};

// A part of an object. Derive a class from it, list its settings in FIELDS, override the hooks that it needs, and
// register it in the .cpp with COMPONENT(YourClass). Without that line it can't be added. Templates use the same name.
class Component : public HandleTarget {
 public:
  virtual ~Component() = default;

  Object& Owner() const { return *object_; }
  World& GetWorld() const { return object_->world_; }
  const ComponentType& Type() const { return *type_; }
  FIELDS()

  // While a component is switched off, it gets no steps and no frames. Its functions still work, and its routines go
  // on.
  bool IsEnabled() const { return enabled_; }
  void SetEnabled(bool enabled);
  bool IsRunning() const { return enabled_ && object_->shown_; }

  // Runs the routine at once, up to its first wait. It goes on until it returns, is stopped by Stop(), or its object is
  // hidden.
  RoutineHandle Start(Routine routine);

  // Subscribes until this component is destroyed. Without it, callbacks would go on until it is freed, which is later.
  template <class... Args, class Callback>
  void Listen(Signal<Args...>& signal, Callback callback) {
    subscriptions_.push_back(signal.Listen(std::move(callback)));
  }

 protected:
  Component() = default;

  // ---- hooks; override only those that you need, and never call these empty ones ----
  virtual void OnCreated() {}  // once, when all parts of its template exist
  virtual void OnShown() {}
  virtual void OnHidden() {}
  virtual void OnEnabledChanged() {}         // by SetEnabled
  virtual void OnDestroyed() {}              // once, before it is freed
  virtual void OnChildrenChanged() {}        // a child was added, removed or moved to another index
  virtual void OnPaused(bool /*paused*/) {}  // the program was minimised (true) or restored (false)
  virtual void OnQuitting() {}

 private:
  // The walks. Override them like the hooks above. They are private because a call of one of these empty functions
  // takes the whole class out of that walk.
  virtual void FixedStep(float /*seconds*/) { Skip(Walk::FixedStep); }
  virtual void Frame(float /*seconds*/) { Skip(Walk::Frame); }          // game seconds; 0 in a pause
  virtual void ClipFrame(float /*seconds*/) { Skip(Walk::ClipFrame); }  // clips and their events, after routines
  virtual void TweenFrame(float /*seconds*/) { Skip(Walk::TweenFrame); }
  virtual void LateFrame(float /*seconds*/) { Skip(Walk::LateFrame); }

  friend class Object;
  friend class World;
  friend class RoutineList;
  friend class TemplateBuilder;
  void Skip(Walk walk);  // this class does not override the hook: takes it out of the walk
  void UpdateWalks();
  void Create();
  void NotifyShown(bool shown);

  Object* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  bool enabled_ = true;
  bool isCreated_ = false,
       isTold_ = false;                    // its OnCreated hook has run; the last hook called was OnShown, not OnHidden
  RoutinePromise* routines_ = nullptr;     // its latest one; the others follow by `earlier`
  PerMember<Walk, int> phaseIndices_{-1};  // its index in each walk of the world, or -1
  std::vector<Subscription> subscriptions_;
};

// What the engine knows about a component class.
struct ComponentType {
  std::string_view name;
  Component* (*create)();
  const DataType& (*data)();      // its settings
  void* (*settings)(Component&);  // the address from which the offsets of the data count
  mutable uint8_t walks = 0xff;   // a bit for each walk whose hook it may override
  mutable int8_t isVisual = -1;   // whether it is a Visual (visual.h); -1: not known yet

  static const ComponentType* Find(std::string_view name);
  static std::vector<const ComponentType*> All();  // sorted by name
  static bool Register(const ComponentType& type);
  [[noreturn]] static const ComponentType& Missing(std::string_view name);  // its COMPONENT is missing: aborts
};

// Set by DescribeComponent. Describing a class takes long to compile, so only the file with its COMPONENT does it.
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
  return describedType<T> ? *describedType<T> : ComponentType::Missing(TypeName<T>());
}

#define COMPONENT(Class) \
  [[maybe_unused]] static const bool registered##Class = ComponentType::Register(DescribeComponent<Class>());

// ---- look-ups ----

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
std::vector<T*> Object::All(bool hiddenToo) const {
  std::vector<T*> found;
  const auto walk = [&](auto& self, const Object& object) -> void {
    if (!hiddenToo && !object.shown_) return;
    for (Component* component : object.components_)
      if (T* match = dynamic_cast<T*>(component)) found.push_back(match);
    for (const Object* child : object.children_) self(self, *child);
  };
  walk(walk, *this);
  return found;
}

template <class T>
T* Object::Find(std::string_view name) const {
  const Object* object = Find(name);
  return object ? object->Get<T>() : nullptr;
}

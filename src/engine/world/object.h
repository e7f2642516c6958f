// The things of a world, its entities: a tree of named objects (scene graph), and the components that give them looks
// and behaviour.
//
// An object is shown when it and all its parents are active. A hidden one is dead to time: its components get no steps
// and no frames, its overlaps end, and its routines end for good. Pools rely on it.
//
// A new object works when the call that made it returns; its first step and frame come with the next walk. Destroy()
// hides it and empties its handles at once; the Destroyed hooks and the freeing follow at the end of the frame.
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

// The walks of a frame, in their order.
#define WALKS(X) X(FixedStep, 0) X(Frame, 1) X(ClipFrame, 2) X(TweenFrame, 3) X(LateFrame, 4)
ENUM(Walk, uint8_t, WALKS)

class Object final : public Mortal {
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
  bool IsBelow(const Object& other) const;  // or the same
  void Destroy();

  // ---- activity ----
  bool IsActive() const { return active_; }  // its own switch
  bool IsShown() const { return shown_; }    // with all parents
  void SetActive(bool active);

  // ---- placement, relative to the parent ----
  Vec2 Position() const { return position_; }
  float Depth() const { return depth_; }  // z: what is smaller is drawn later, in front
  float Rotation() const { return rotation_; }
  Vec2 Scale() const { return scale_; }
  void SetPosition(Vec2 position) { position_ = position, Moved(); }
  // Where a layout puts it: its position counts from there.
  void SetOrigin(Vec2 origin) {
    if (origin_ != origin) origin_ = origin, Moved();
  }
  void SetDepth(float depth) { depth_ = depth, Moved(); }
  void SetRotation(float degrees) { rotation_ = degrees, turned_ = true, Moved(); }
  void SetScale(Vec2 scale) { scale_ = scale, turned_ = true, Moved(); }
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
  // Adds one whose settings are made before its Created hook runs.
  template <class T, class Setup>
  T& Add(Setup&& setup) {
    return static_cast<T&>(AddComponent(ComponentTypeOf<T>(), [&](Component& c) { setup(static_cast<T&>(c)); }));
  }
  Component& AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup = {});
  const std::vector<Component*>& Components() const { return components_; }

  template <class T>
  T* Get() const;  // its first component of this kind, or null
  template <class T>
  T* GetInParents() const;  // the nearest, beginning with itself
  template <class T>
  std::vector<T*> All(bool hiddenToo = false) const;  // on itself and below, in the order of the tree
  template <class T>
  T* Find(std::string_view name) const;       // of the first object of that name below, hidden ones included
  Object* Find(std::string_view name) const;  // "name", or a path of names: "Body/Head"

 private:
  friend class World;
  friend class Component;
  friend class TemplateBuilder;
  explicit Object(World& world, std::string name) : world_(world), name_(std::move(name)) {}
  ~Object();
  void Attach(Object* parent);
  void Detach();
  void TellOfChildren();
  void Moved();
  void UpdateShown();
  void ForgetAll();

  World& world_;
  std::string name_;
  Object* parent_ = nullptr;
  std::vector<Object*> children_;
  std::vector<Component*> components_;
  bool active_ = true, shown_ = false;
  bool started_ = false;                   // false while a template is still building it
  mutable bool stale_ = true;              // the matrix; then it is so for all below
  mutable bool hasFreshChildren_ = false;  // some child's matrix may not be stale
  mutable uint32_t moveCount_ = 0;
  Vec2 origin_, position_, scale_{1, 1};
  float rotation_ = 0, depth_ = 0;
  mutable bool turned_ = true;  // since local_ was made: most objects only shift
  mutable Matrix local_, matrix_;
  mutable float worldDepth_ = 0;
};

// A part of an object. Derive from it, list the settings in FIELDS, override the hooks you need, and register it in the
// .cpp with COMPONENT(YourClass): only then can it be added, and templates make it by that name.
class Component : public Mortal {
 public:
  virtual ~Component() = default;

  Object& Owner() const { return *object_; }
  World& GetWorld() const { return object_->world_; }
  const ComponentType& Type() const { return *type_; }
  FIELDS()

  // Switched off, a component gets no steps and frames; its functions work and its routines go on.
  bool IsEnabled() const { return enabled_; }
  void SetEnabled(bool enabled);
  bool IsRunning() const { return enabled_ && object_->shown_; }

  // Runs the first stretch at once. The routine ends with its end, with Stop(), or when the object is hidden.
  RoutineHandle Start(Routine routine);

  // Listening that ends when this component is destroyed, not only once it is freed.
  template <class... Args, class Callback>
  void Listen(Signal<Args...>& signal, Callback callback) {
    subscriptions_.push_back(signal.Listen(std::move(callback)));
  }

 protected:
  Component() = default;

  // ---- hooks; leave out what you don't need, and never call these empty ones ----
  virtual void Created() {}  // once, when all parts of its template stand
  virtual void Shown() {}
  virtual void Hidden() {}
  virtual void Switched() {}               // by SetEnabled
  virtual void Destroyed() {}              // once, before it is freed
  virtual void ChildrenChanged() {}        // a child came, left, or changed its place among them
  virtual void Paused(bool /*paused*/) {}  // the program was minimised, or came back
  virtual void Quitting() {}

 private:
  // The walks, to override like the hooks above. Private, since calling an empty one ends the walk for a whole class.
  virtual void FixedStep(float /*seconds*/) { Skip(Walk::FixedStep); }
  virtual void Frame(float /*seconds*/) { Skip(Walk::Frame); }          // game seconds; 0 in a pause
  virtual void ClipFrame(float /*seconds*/) { Skip(Walk::ClipFrame); }  // clips and their events, after routines
  virtual void TweenFrame(float /*seconds*/) { Skip(Walk::TweenFrame); }
  virtual void LateFrame(float /*seconds*/) { Skip(Walk::LateFrame); }

  friend class Object;
  friend class World;
  friend class RoutineList;
  friend class TemplateBuilder;
  void Skip(Walk walk);  // this kind has no such hook: leave the walk, and let its kind stay out of it
  void UpdateWalks();
  void Create();
  void TellShown(bool shown);

  Object* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  bool enabled_ = true;
  bool isCreated_ = false, isTold_ = false;  // its Created hook has run; the last it heard was Shown
  RoutinePromise* routines_ = nullptr;       // the latest of its own
  PerMember<Walk, int> places_{-1};          // in the world's walks
  std::vector<Subscription> subscriptions_;
};

// What the world knows of a class of components.
struct ComponentType {
  std::string_view name;
  Component* (*create)();
  const DataType& (*data)();      // its settings
  void* (*settings)(Component&);  // where the data's offsets count from
  mutable uint8_t walks = 0xff;   // a bit for each walk that it may have a hook for
  mutable int8_t isVisual = -1;   // whether it is a Visual (visual.h); -1 until that was asked

  static const ComponentType* Find(std::string_view name);
  static std::vector<const ComponentType*> All();  // sorted by name
  static bool Register(const ComponentType& type);
  [[noreturn]] static const ComponentType& Missing(std::string_view name);  // ends the program: it lacks its COMPONENT
};

// To describe a class takes long to compile, so only the file with its COMPONENT does.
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

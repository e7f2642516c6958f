// Templates (prefabs): how every object comes into being. One file under assets/ describes a tree of nodes:
//
//   { "name": "Slime", "position": [0, 2],                       // lower case: the node itself
//     "Collider": {"layer": "Enemy", "shape": {"radius": 0.4}},  // upper case: a component with its settings
//     "children": [
//       {"name": "Shadow", "Sprite": {"picture": "shadow"}},
//       {"use": "ui/button", "name": "Ok", "Label": {"text": "OK"}, "parts": {"Icon": {"active": false}}} ] }
//
// The node's own keys are name, active, position, depth, rotation, scale, use, parts, children. `use` takes in another
// template; what stands beside it is laid over its root, and `parts` over nodes below, found by name or path. A
// component may refer to another part by name (see Ref). Each file is read once, and every fault is reported with its
// place.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "engine/world/object.h"

// A setting that names another part: an object, or the component of an object. The name is looked for below the
// component's own object, then below each parent up to the template's root; "Body/Head" is a path, "." the own object.
// An object or component that is missing is reported, and a stand-in takes its place: only one without a name is null.
class RefBase {
 public:
  const std::string& Name() const { return name_; }

 protected:
  friend class TemplateBuilder;
  template <class T>
  friend struct Codec;
  Object& Complete(std::string_view component) const;  // reports that the object lacks it
  std::string name_;
  Handle<Object> object_;
};

template <class T>
class Ref : public RefBase {
 public:
  T* Get() const {
    Object* object = object_.Get();
    if constexpr (std::is_same_v<T, Object>)
      return object;
    else
      return object ? object->template Get<T>() : nullptr;
  }
  T* operator->() const { return &**this; }
  T& operator*() const {
    T* found = Get();
    if constexpr (!std::is_same_v<T, Object> && std::is_default_constructible_v<T>)
      if (!found && object_) found = &Complete(TypeName<T>()).template Add<T>();
    return *found;
  }
  explicit operator bool() const { return Get() != nullptr; }
  Ref& operator=(Object* object) { return object_ = object, *this; }

  // For a stand-in.
  static void AddTarget(Object& object) {
    if constexpr (!std::is_same_v<T, Object> && std::is_default_constructible_v<T>) object.Add<T>();
  }
};

class Template {
 public:
  // assets/<name>.json, or null with a report. Lives as long as the program.
  static const Template* Load(std::string_view name);
  static const Template* Parse(std::string text, std::string name);  // for tests and tools

  // Makes the object below a parent. Its components are created in the order of the tree, then shown.
  Object& Make(Object& parent) const;

  const std::string& Name() const { return name_; }

 private:
  friend class TemplateBuilder;
  struct Node;
  std::string name_;
  std::shared_ptr<const Node> root_;
};

// The gate for everybody: a template by name. A missing one gives an empty object, so that the game goes on.
Object& Make(std::string_view templateName, Object& parent);

// A copy of any living object with all below it: settings as they are now, and references within the copy lead to the
// copy's own parts. What it listened to and what its routines did is not copied.
Object& Copy(const Object& original, Object& parent);

template <class T>
struct Codec<Ref<T>> {
  static bool Read(Ref<T>& ref, const DataNode& node, DataStyle) {
    if (!node.IsText()) return false;
    ref.name_ = node.text;
    return true;
  }
  static void Write(const Ref<T>& ref, DataWriter& writer) { writer.Text(ref.Name()); }
};

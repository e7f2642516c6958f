// Templates (prefabs) describe objects. Nearly all objects are created from templates. A template is a file in assets/
// with a tree of nodes:
//
//   { "name": "Slime", "position": [0, 2],                       // lower case: settings of the node
//     "Collider": {"layer": "Enemy", "shape": {"radius": 0.4}},  // upper case: a component with its settings
//     "children": [
//       {"name": "Shadow", "Sprite": {"picture": "shadow"}},
//       {"use": "ui/button", "name": "Ok", "Label": {"text": "OK"}, "parts": {"Icon": {"active": false}}} ] }
//
// A node can have the settings name, active, position, depth, rotation, scale, use, parts and children. `use` copies
// another template into the node. Then the other settings of the node replace those of the copied template's root.
// `parts` changes nodes below the root. Each key in `parts` is the name or the path of such a node.
//
// A component may refer to another object or component by name (see Ref). Each file is loaded only once. Errors are
// reported with file and line.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "engine/world/object.h"

// Ref<T> is a setting of a component that refers to an object, or to a component of an object. In the template, the
// value is the object's name, a path such as "Body/Head", or "." for the component's own object. The object is searched
// below the component's own object, then below each of its parents, up to the template's root.
//
// If there is no such object or component, an error is logged and an empty one is created. So a Ref is null only if the
// name is empty.
class RefBase {
 public:
  const std::string& Name() const { return name_; }

 protected:
  friend class TemplateBuilder;
  template <class T>
  friend struct Codec;
  // Logs that the object has no component with this name. Returns the object.
  Object& ReportMissingComponent(std::string_view component) const;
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
      if (!found && object_) found = &ReportMissingComponent(TypeName<T>()).template Add<T>();
    return *found;
  }
  explicit operator bool() const { return Get() != nullptr; }
  Ref& operator=(Object* object) { return object_ = object, *this; }

  // If a Ref names an object that doesn't exist, the Ref gets a new hidden object. This function adds a component T to
  // the new object.
  static void AddTarget(Object& object) {
    if constexpr (!std::is_same_v<T, Object> && std::is_default_constructible_v<T>) object.Add<T>();
  }
};

class Template {
 public:
  // Returns the template in assets/<name>.json. If the file can't be loaded, logs an error and returns null.
  static const Template* Load(std::string_view name);
  // Reads a template from a JSON text. For tests and tools.
  static const Template* Parse(std::string text, std::string name);

  // Creates an object as a child of `parent`.
  Object& CreateObject(Object& parent) const;

  const std::string& Name() const { return name_; }

 private:
  friend class TemplateBuilder;
  struct Node;
  std::string name_;
  std::shared_ptr<const Node> root_;
};

// Creates an object from a template, as a child of `parent`. If the template doesn't exist, creates an empty object, so
// that the game can continue.
Object& CreateObject(std::string_view templateName, Object& parent);

// Copies an object with its components and all objects below it. References between these objects become references
// between their copies. Subscriptions and running routines aren't copied.
Object& CopyObject(const Object& original, Object& parent);

// Copies the settings from one component to another component of the same class.
void CopySettings(const Component& from, Component& to, const ComponentType& type);

template <class T>
struct Codec<Ref<T>> {
  static bool Read(Ref<T>& ref, const DataNode& node, DataSource) {
    if (!node.IsText()) return false;
    ref.name_ = node.text;
    return true;
  }
  static void Write(const Ref<T>& ref, DataWriter& writer) { writer.Text(ref.Name()); }
};

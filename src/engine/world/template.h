// Templates (prefabs) describe objects. Nearly all objects are made from them. A file in assets/ describes a tree of
// nodes:
//
//   { "name": "Slime", "position": [0, 2],                       // lower case: settings of the node
//     "Collider": {"layer": "Enemy", "shape": {"radius": 0.4}},  // upper case: a component with its settings
//     "children": [
//       {"name": "Shadow", "Sprite": {"picture": "shadow"}},
//       {"use": "ui/button", "name": "Ok", "Label": {"text": "OK"}, "parts": {"Icon": {"active": false}}} ] }
//
// The settings of a node are name, active, position, depth, rotation, scale, use, parts and children. `use` copies
// another template into the node. The other keys of the node then change the root of this copy, and `parts` changes
// nodes below it, found by name or path. A component may refer to another object or component by name (see Ref). Each
// file is loaded only once, and every error in it is reported with file and line.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "engine/world/object.h"

// A setting that refers by name to an object, or to a component of an object. The name is searched below the
// component's own object, then below each of its parents, up to the template's root. "Body/Head" is a path, and "." is
// the component's own object. If the object or component doesn't exist, an error is logged, and an empty one is
// created. So a Ref is null only if its name is empty.
class RefBase {
 public:
  const std::string& Name() const { return name_; }

 protected:
  friend class TemplateBuilder;
  template <class T>
  friend struct Codec;
  // Logs that the object has no such component, and returns the object.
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

  // Adds the component to an object that was created in place of a missing one.
  static void AddTarget(Object& object) {
    if constexpr (!std::is_same_v<T, Object> && std::is_default_constructible_v<T>) object.Add<T>();
  }
};

class Template {
 public:
  // Loads assets/<name>.json. Logs an error and returns null if that fails. Loaded templates are never freed.
  static const Template* Load(std::string_view name);
  static const Template* Parse(std::string text,
                               std::string name);  // reads a template from a text, for tests and tools

  // Creates the object as a child of `parent`. OnCreated is called for all its components, in the order of the tree,
  // and then OnShown.
  Object& CreateObject(Object& parent) const;

  const std::string& Name() const { return name_; }

 private:
  friend class TemplateBuilder;
  struct Node;
  std::string name_;
  std::shared_ptr<const Node> root_;
};

// Creates an object from the template with this name, as a child of `parent`. This is the usual way to create objects.
// If the template doesn't exist, creates an empty object, so that the game can continue.
Object& CreateObject(std::string_view templateName, Object& parent);

// Copies an object with its components and all objects below it. The copy gets the present settings. References between
// the copied objects refer to their copies. Subscriptions and running routines aren't copied.
Object& CopyObject(const Object& original, Object& parent);

// Copies the settings of a component to another one of the same class.
void CopySettings(const Component& from, Component& to, const ComponentType& type);

template <class T>
struct Codec<Ref<T>> {
  static bool Read(Ref<T>& ref, const DataNode& node, DataStyle) {
    if (!node.IsText()) return false;
    ref.name_ = node.text;
    return true;
  }
  static void Write(const Ref<T>& ref, DataWriter& writer) { writer.Text(ref.Name()); }
};

// Templates (prefabs) describe objects, and nearly all objects are made from them. One file below assets/ describes a
// tree of nodes:
//
//   { "name": "Slime", "position": [0, 2],                       // lower case: the node itself
//     "Collider": {"layer": "Enemy", "shape": {"radius": 0.4}},  // upper case: a component with its settings
//     "children": [
//       {"name": "Shadow", "Sprite": {"picture": "shadow"}},
//       {"use": "ui/button", "name": "Ok", "Label": {"text": "OK"}, "parts": {"Icon": {"active": false}}} ] }
//
// The node's own keys are name, active, position, depth, rotation, scale, use, parts, children. `use` starts from
// another template. The other keys beside it change that template's root node, and `parts` changes nodes below it,
// found by name or path. A component may refer to another object or component by name (see Ref). Each file is read
// once, and every error in it is reported with file and line.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "engine/world/object.h"

// A setting that refers by name to an object, or to a component of an object. The name is searched below the
// component's own object, then below each parent up to the template's root. "Body/Head" is a path, and "." is the
// component's own object. If the object or component is missing, that is reported, and an empty one is made in its
// place. So a Ref is null only if its name is empty.
class RefBase {
 public:
  const std::string& Name() const { return name_; }

 protected:
  friend class TemplateBuilder;
  template <class T>
  friend struct Codec;
  Object& Complete(std::string_view component) const;  // reports that the object lacks this component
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

  // Adds the component to an object that stands in for a missing one.
  static void AddTarget(Object& object) {
    if constexpr (!std::is_same_v<T, Object> && std::is_default_constructible_v<T>) object.Add<T>();
  }
};

class Template {
 public:
  // From assets/<name>.json. Null, with a report, if that can't be read. Never freed.
  static const Template* Load(std::string_view name);
  static const Template* Parse(std::string text, std::string name);  // for tests and tools

  // Makes the object below a parent. First Created runs for all its components, in the order of the tree, then Shown.
  Object& Make(Object& parent) const;

  const std::string& Name() const { return name_; }

 private:
  friend class TemplateBuilder;
  struct Node;
  std::string name_;
  std::shared_ptr<const Node> root_;
};

// Makes an object from a template, by its name. This is the usual way. If there is no such template, an empty object is
// made, so that the game goes on.
Object& Make(std::string_view templateName, Object& parent);

// Copies any object with everything below it. Settings are copied with their present values, and references within the
// copy lead to the copy's own objects. Signal subscriptions and running routines are not copied.
Object& Copy(const Object& original, Object& parent);

// Copies the settings of one component to another one of the same class.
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

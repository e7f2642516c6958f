/*
 * Turns JSON templates into trees of nodes, and these into live objects. Load and Parse read a
 * file or text into nodes, in which each component is a prototype that holds its settings.
 * Creating an object first builds the whole tree, then resolves references by name, and only then
 * calls hooks, so that hooks see a complete tree. Copying a live object goes through the same last
 * steps. Loaded templates are cached by name, and a template without a root is still being loaded.
 */
#include "engine/world/template.h"

#include <algorithm>
#include <map>

#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/files/assets.h"

// A node of a template. CreateObject creates an object for each node.
struct Template::Node {
  struct ComponentPrototype {
    const ComponentType* type;
    // Copying a Node copies only this pointer, so both nodes would share the component. CopyNode
    // replaces it with a separate one.
    std::shared_ptr<Component> component;  // its settings are copied to the components of new objects
  };
  std::string name = "Object";
  bool active = true;
  Vec2 position, scale{1, 1};
  float depth = 0, rotation = 0;
  std::vector<ComponentPrototype> prototypes;
  std::vector<Node> children;
};

// Both components must be of `type`, because the fields are found by their offsets in its
// settings. Fields whose type has no copy function keep their value in `to`.
void CopySettings(const Component& from, Component& to, const ComponentType& type) {
  const char* fromSettings = static_cast<const char*>(type.getSettingsAddress(const_cast<Component&>(from)));
  char* toSettings = static_cast<char*>(type.getSettingsAddress(to));
  for (const DataType::Field& field : type.getSettingsType().fields) {
    const DataType& fieldType = field.type();
    if (fieldType.copy) fieldType.copy(toSettings + field.offset, fromSettings + field.offset);
  }
}

class TemplateBuilder {
 public:
  using Node = Template::Node;

  // Changes the settings of `node` to the settings in `data`.
  static void Read(Node& node, const DataNode& data) {
    if (!data.IsMap()) return data.ReportError("a node in braces is expected here: {...}");
    // Handled before all other keys, wherever it stands in the data, because it replaces the whole
    // node. The other keys then change the copied settings.
    if (const DataNode* use = data.Find("use")) {
      const Template* usedTemplate = use->IsText() ? Template::Load(use->text) : nullptr;
      const bool usesItself = usedTemplate && !usedTemplate->root_;  // it is still being loaded
      if (usedTemplate && !usesItself)
        node = CopyNode(*usedTemplate->root_);
      else
        use->ReportError("can't use \"" + std::string(use->text) + "\"");
    }
    // Applies the keys in the order of the data. So "parts" only finds children that come from
    // `use` or from a "children" key before it.
    for (const DataNode& member : data) {
      const std::string_view key = member.key;
      if (key == "use") continue;
      if (key == "name")
        ::Read(node.name, member);
      else if (key == "active")
        ::Read(node.active, member);
      else if (key == "position")
        ::Read(node.position, member);
      else if (key == "depth")
        ::Read(node.depth, member);
      else if (key == "rotation")
        ::Read(node.rotation, member);
      else if (key == "scale")
        ReadScale(node.scale, member);
      else if (key == "children")
        for (const DataNode& child : member) Read(node.children.emplace_back(), child);
      else if (key == "parts")
        for (const DataNode& change : member) ChangeNodeBelow(node, change);
      else if (const ComponentType* type = ComponentType::Find(key))
        ReadComponent(node, *type, member);
      else
        member.ReportError("unknown component or key \"" + std::string(key) + "\"" +
                           GetSuggestionText(key, GetKnownKeys()));
    }
  }

  // The fixed names repeat the keys that Read compares, so a new key must be added in both places
  // to be suggested for misspelled ones.
  static std::vector<std::string_view> GetKnownKeys() {
    std::vector<std::string_view> names{"use",      "name",  "active",   "position", "depth",
                                        "rotation", "scale", "children", "parts"};
    for (const ComponentType* type : ComponentType::All()) names.push_back(type->name);
    return names;
  }

  static Object& Create(const Node& node, Object& parent) {
    Object& root = BuildObject(node, parent);
    StartTree(root);
    return root;
  }

  static Object& Copy(const Object& original, Object& parent) {
    Object& root = BuildCopy(original, parent);
    StartTree(root);
    return root;
  }

 private:
  // Accepts a list for both axes or a single number: 2 gives {2, 2}. If the number can't be read,
  // the scale stays unchanged.
  static void ReadScale(Vec2& scale, const DataNode& data) {
    float uniformScale = 1;
    if (data.IsList())
      ::Read(scale, data);
    else if (::Read(uniformScale, data))
      scale = {uniformScale, uniformScale};
  }

  static void ReadComponent(Node& node, const ComponentType& type, const DataNode& data) {
    // A node has at most one prototype of each type. So a component that was copied by `use` is
    // changed here instead of being added twice.
    auto prototype = std::ranges::find(node.prototypes, &type, &Node::ComponentPrototype::type);
    if (prototype == node.prototypes.end()) {
      node.prototypes.push_back({&type, std::shared_ptr<Component>(type.create())});
      prototype = node.prototypes.end() - 1;
    }
    const bool mustRemove = data.kind == DataNode::Kind::Null;  // "Collider": null removes a component copied by `use`
    if (mustRemove) {
      // If the node had no such component, this removes the prototype that was just added, and the
      // node is as before.
      node.prototypes.erase(prototype);
      return;
    }
    ReadData(type.getSettingsAddress(*prototype->component), type.getSettingsType(), data, DataSource::Asset);
  }

  // Changes a node below `node`. The key of `data` is the name of the changed node.
  static void ChangeNodeBelow(Node& node, const DataNode& data) {
    if (Node* changedNode = Find(node, data.key)) return Read(*changedNode, data);
    data.ReportError("there is no part \"" + std::string(data.key) + "\" below \"" + node.name + "\"");
  }

  // Looks at the direct children first, then searches below each of them in order. A name like
  // "Table/Leg" first needs a node "Table", and then a "Leg" at any depth below it. If that
  // "Table" has no "Leg", the search goes on with other nodes.
  static Node* Find(Node& node, std::string_view name) {
    const size_t slash = name.find('/');
    const bool isPath = slash != std::string_view::npos;
    for (Node& child : node.children) {
      // Without a slash, substr gets npos as its length and returns the whole name.
      if (child.name != name.substr(0, slash)) continue;
      Node* found = isPath ? Find(child, name.substr(slash + 1)) : &child;
      if (found) return found;
    }
    for (Node& child : node.children)
      if (Node* found = Find(child, name)) return found;
    return nullptr;
  }

  // Copies a node with its prototypes and all nodes below it.
  static Node CopyNode(const Node& original) {
    Node copy = original;
    for (Node::ComponentPrototype& prototype : copy.prototypes) {
      std::shared_ptr<Component> newComponent(prototype.type->create());
      // Without a separate component, a node that changes settings after `use` would also change
      // the used template, and everything created from it later.
      CopySettings(*prototype.component, *newComponent, *prototype.type);
      prototype.component = std::move(newComponent);
    }
    for (Node& child : copy.children) child = CopyNode(child);
    return copy;
  }

  // Only builds the tree. References are unresolved and no OnCreated or OnShown hook is called
  // until StartTree runs on the root.
  static Object& BuildObject(const Node& node, Object& parent) {
    Object& object = *new Object(parent.world_, node.name);
    object.isActive_ = node.active;
    object.position_ = node.position;
    object.scale_ = node.scale;
    object.rotation_ = node.rotation;
    object.depth_ = node.depth;
    object.AttachTo(&parent);
    for (const Node::ComponentPrototype& prototype : node.prototypes)
      object.AddComponent(*prototype.type, [&](Component& component) {
        CopySettings(*prototype.component, component, *prototype.type);
      });
    for (const Node& child : node.children) BuildObject(child, object);
    return object;
  }

  // Like BuildObject, but takes the current values of a live object, including whether each
  // component is enabled. Members of a component that aren't among its settings are not copied.
  static Object& BuildCopy(const Object& original, Object& parent) {
    Object& object = *new Object(parent.world_, original.name_);
    object.isActive_ = original.isActive_;
    object.position_ = original.position_;
    object.scale_ = original.scale_;
    object.rotation_ = original.rotation_;
    object.depth_ = original.depth_;
    object.AttachTo(&parent);
    for (const Component* source : original.components_)
      object.AddComponent(source->Type(), [&](Component& copy) {
        CopySettings(*source, copy, source->Type());
        copy.isEnabled_ = source->isEnabled_;
      });
    for (const Object* child : original.children_) BuildCopy(*child, object);
    return object;
  }

  template <class Visit>
  static void ForEachObject(Object& object, Visit visit) {
    visit(object);
    // Visits parents before their children. Uses an index, because the visit may add children: a
    // missing reference attaches a replacement object to the root.
    for (size_t i = 0; i < object.children_.size(); ++i) ForEachObject(*object.children_[i], visit);
  }

  // Resolves all references in a new tree. Then calls the OnCreated hooks, and after them the OnShown hooks.
  static void StartTree(Object& root) {
    // Comes first, so that hooks can already use the references of every component in the tree.
    ForEachObject(root, [&](Object& object) {
      for (size_t i = 0; i < object.components_.size(); ++i) ResolveReferences(*object.components_[i], root);
    });
    // Marks the objects as shown before the OnCreated hooks are called. The hooks may start routines, which only run on
    // shown objects.
    ForEachObject(root, [](Object& object) {
      object.isFullyBuilt_ = true;
      // The parent is visited first, so its isShown_ is already final. For the root, it is the
      // state of the existing parent.
      object.isShown_ = object.isActive_ && object.parent_->isShown_;
    });
    // A hook may destroy objects of this tree. Handles allow the loops below to notice this, and
    // the list isn't affected when hooks add or remove children.
    std::vector<Handle<Object>> objects;
    ForEachObject(root, [&](Object& object) { objects.push_back(&object); });
    for (const Handle<Object>& object : objects)
      for (size_t i = 0; object && i < object->components_.size(); ++i) object->components_[i]->CallOnCreatedIfNeeded();
    for (const Handle<Object>& object : objects)
      for (size_t i = 0; object && object->isShown_ && i < object->components_.size(); ++i) {
        object->components_[i]->JoinOrLeaveUpdatePhases();
        object->components_[i]->CallOnShownOrHidden(object->isShown_);
      }
  }

  // Finds the object for each Ref in the component's settings.
  static void ResolveReferences(Component& component, Object& root) {
    const ComponentType& type = component.Type();
    ResolveReferencesInFields(type.getSettingsAddress(component), type.getSettingsType(), component.Owner(), root);
  }

  // Goes through records and lists until it reaches references. `value` must point to a value of
  // `type`, since it is cast without a check.
  static void ResolveReferencesInFields(void* value, const DataType& type, Object& owner, Object& root) {
    const bool isReference = type.addTarget != nullptr;
    if (isReference) {
      RefBase& reference = *static_cast<RefBase*>(value);
      // A reference without a name is left as it is.
      if (reference.name_.empty()) return;
      Object* found = FindInScope(reference.name_, owner, root);
      if (found) reference.object_ = found;
      // If the name isn't found, a reference that already has an object keeps it. Only a reference
      // without any object is an error.
      if (!reference.object_) {
        LogError("\"{}\" refers to \"{}\", which is not in \"{}\"", owner.Name(), reference.name_, root.Name());
        // The reference gets an inactive replacement, so code that uses it still finds an object.
        // It is attached to the root and therefore goes through the later steps of StartTree too.
        Object& replacement = *new Object(root.world_, "(missing)");
        replacement.isActive_ = false;
        replacement.AttachTo(&root);
        reference.object_ = replacement;
        type.addTarget(replacement);
      }
    } else if (type.kind == DataType::Kind::Record) {
      for (const DataType::Field& field : type.fields)
        ResolveReferencesInFields(static_cast<char*>(value) + field.offset, field.type(), owner, root);
    } else if (type.kind == DataType::Kind::List) {
      const DataType& element = type.element();
      const bool mayHaveReferences = element.addTarget || element.kind == DataType::Kind::Record;
      // Saves a walk through long lists of plain values, such as numbers.
      if (!mayHaveReferences) return;
      for (size_t i = 0, count = type.count(value); i < count; ++i)
        ResolveReferencesInFields(type.at(value, i), element, owner, root);
    }
  }

  // Searches from the owner upwards, so the nearest match wins. For a button in a panel in a menu
  // that is the root, it searches in the button, then in the panel, then in the menu. It never
  // looks above the root.
  static Object* FindInScope(std::string_view name, Object& owner, Object& root) {
    if (name == ".") return &owner;
    for (Object* scope = &owner; scope; scope = scope->Parent()) {
      if (Object* found = scope->Find(name)) return found;
      if (scope == &root) break;
    }
    // The name of the root itself is compared last, after the searches in all scopes.
    return name == root.Name() ? &root : nullptr;
  }
};

Object& RefBase::ReportMissingComponent(std::string_view component) const {
  LogError("\"{}\" has no {}", object_->Name(), component);
  // Returns the object, so that the caller can continue after the error.
  return *object_;
}

// Doesn't look for an earlier template of the same name: each call adds a new one, which is kept
// until the program ends. A text without a root value gives a template with a default node, so the
// result is never null.
const Template* Template::Parse(std::string text, std::string name) {
  static std::vector<std::unique_ptr<Template>> parsedTemplates;  // objects may use a template at any later time
  Template& parsedTemplate = *parsedTemplates.emplace_back(std::make_unique<Template>());
  parsedTemplate.name_ = std::move(name);
  const auto file = DataFile::Parse(std::move(text), parsedTemplate.name_);
  auto root = std::make_shared<Node>();
  if (file->Root()) TemplateBuilder::Read(*root, *file->Root());
  parsedTemplate.root_ = std::move(root);
  return &parsedTemplate;
}

// Returns null if the template can't be loaded. The empty entry stays in the map, so later calls
// return null without reading the file again.
const Template* Template::Load(std::string_view name) {
  static std::map<std::string, std::unique_ptr<Template>, std::less<>> loadedTemplates;
  if (const auto found = loadedTemplates.find(name); found != loadedTemplates.end()) return found->second.get();
  // Adds the template's entry to `loadedTemplates` before the file is read, so that a template that uses itself doesn't
  // cause an endless loop.
  std::unique_ptr<Template>& loadedTemplate = loadedTemplates[std::string(name)];
  const auto file = DataFile::Load(AssetPath(std::string(name) + ".json"));
  if (!file || !file->Root()) return nullptr;
  // From here until root_ is set, the entry is a template without a root. If the file uses itself,
  // the nested Load returns this entry, and TemplateBuilder::Read reports the error instead of
  // copying a missing root.
  loadedTemplate = std::make_unique<Template>();
  loadedTemplate->name_ = name;
  // If the template in `use` can't be loaded, this template can't be used either: its objects would be incomplete.
  if (const DataNode* usedTemplateName = file->Root()->Find("use"); usedTemplateName && !Load(usedTemplateName->text)) {
    usedTemplateName->ReportError("can't use \"" + std::string(usedTemplateName->text) + "\"");
    loadedTemplate = nullptr;
    return nullptr;
  }
  auto root = std::make_shared<Node>();
  // The default name is the part after the last slash: "rooms/Kitchen" gives "Kitchen". Without a
  // slash, npos + 1 is 0, so the whole name is used. A `use` key replaces it with the name in the
  // used template.
  root->name = name.substr(name.rfind('/') + 1);
  TemplateBuilder::Read(*root, *file->Root());
  // Set only after reading is complete, because a null root_ is the sign that a template is still
  // being loaded.
  loadedTemplate->root_ = std::move(root);
  return loadedTemplate.get();
}

Object& Template::CreateObject(Object& parent) const { return TemplateBuilder::Create(*root_, parent); }

Object& CreateObject(std::string_view templateName, Object& parent) {
  const Template* found = Template::Load(templateName);
  // If the template can't be loaded, the caller still gets an object: a new child of `parent` with
  // the template's name.
  return found ? found->CreateObject(parent) : parent.AddChild(std::string(templateName));
}

Object& CopyObject(const Object& original, Object& parent) { return TemplateBuilder::Copy(original, parent); }

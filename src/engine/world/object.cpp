#include "engine/world/object.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>

#include "engine/base/log.h"
#include "engine/world/world.h"

// ---- handles ----

HandleTarget::Slot* HandleTarget::slots_ = nullptr;

struct HandleTarget::Slots {
  std::vector<Slot> slots;
  std::vector<uint32_t> free;
  uint32_t lastId = 0;
  static Slots& All() {
    static Slots& slots = *new Slots;  // never freed, because static objects may still use it at the end of the program
    return slots;
  }
};

HandleTarget::HandleTarget() {
  Slots& all = Slots::All();
  id_ = ++all.lastId;
  if (all.free.empty()) {
    slot_ = uint32_t(all.slots.size());
    all.slots.push_back({this, id_});
    slots_ = all.slots.data();
  } else {
    slot_ = all.free.back();
    all.free.pop_back();
    slots_[slot_] = {this, id_};
  }
}

void HandleTarget::ResetHandles() {
  if (slots_[slot_].id != id_) return;
  slots_[slot_] = {nullptr, 0};
  Slots::All().free.push_back(slot_);
}

// ---- the tree ----

Object::~Object() {
  for (Component* component : components_) delete component;
  for (Object* child : children_) delete child;
}

Object& Object::AddChild(std::string name) {
  Object& child = *new Object(world_, std::move(name));
  child.isStarted_ = true;
  child.Attach(this);
  child.UpdateShown();
  return child;
}

void Object::Attach(Object* parent) {
  parent_ = parent;
  parent->children_.push_back(this);
  parent->NotifyChildrenChanged();
  MarkTransformDirty();
}

void Object::Detach() {
  if (!parent_) return;
  std::erase(parent_->children_, this);
  std::exchange(parent_, nullptr)->NotifyChildrenChanged();
}

void Object::NotifyChildrenChanged() {
  if (!isStarted_ || IsDestroyed()) return;
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->OnChildrenChanged();
}

bool Object::IsSameOrBelow(const Object& other) const {
  for (const Object* object = this; object; object = object->parent_)
    if (object == &other) return true;
  return false;
}

void Object::SetParent(Object& parent, bool keepWorldTransform) {
  if (IsDestroyed()) return;
  if (parent.IsSameOrBelow(*this)) return LogError("{} can't be put below itself", name_);
  const Matrix worldMatrix = WorldMatrix();
  const float depth = WorldDepth();
  Detach();
  Attach(&parent);
  if (keepWorldTransform) {
    const Matrix local = parent.WorldMatrix().Inverse() * worldMatrix;
    position_ = local.translation - origin_;
    rotation_ = local.Rotation();
    scale_ = local.Scale();
    isLocalMatrixDirty_ = true;
    depth_ = depth - parent.WorldDepth();
    MarkTransformDirty();
  }
  UpdateShown();
}

int Object::Index() const {
  if (!parent_) return 0;
  return int(std::find(parent_->children_.begin(), parent_->children_.end(), this) - parent_->children_.begin());
}

void Object::SetIndex(int index) {
  if (!parent_) return;
  std::vector<Object*>& siblings = parent_->children_;
  std::erase(siblings, this);
  siblings.insert(siblings.begin() + (index < 0 ? siblings.size() : std::min(size_t(index), siblings.size())), this);
  parent_->NotifyChildrenChanged();
}

Object* Object::Find(std::string_view name) const {
  const size_t slash = name.find('/');
  const std::string_view first = name.substr(0, slash);
  for (Object* child : children_) {
    if (child->name_ != first) continue;
    Object* found = slash == std::string_view::npos ? child : child->Find(name.substr(slash + 1));
    if (found) return found;
  }
  for (const Object* child : children_)
    if (Object* found = child->Find(name)) return found;
  return nullptr;
}

void Object::DisconnectTree() {
  ResetHandles();
  for (Component* component : components_) {
    component->ResetHandles();
    component->subscriptions_.clear();  // a callback could use objects that are already destroyed
  }
  for (Object* child : children_) child->DisconnectTree();
}

void Object::Destroy() {
  if (IsDestroyed()) return;
  if (this == world_.root_) return LogError("the root of the world can't be destroyed");
  SetActive(false);
  if (IsDestroyed()) return;  // an OnHidden hook has already destroyed the object
  DisconnectTree();
  Detach();
  world_.destroyedObjects_.push_back(this);
}

// ---- activity ----

void Object::SetActive(bool isActive) {
  if (isActive_ == isActive) return;
  isActive_ = isActive;
  if (isStarted_) UpdateShown();
}

// Shows or hides the object and all objects below it after a change of `isActive_` or of the parent. The hooks that are
// called here may change the activity again; then the last change is used.
void Object::UpdateShown() {
  const bool isShown = isActive_ && isStarted_ && (!parent_ || parent_->isShown_) && !IsDestroyed();
  if (isShown == isShown_) return;
  isShown_ = isShown;
  for (size_t i = 0; i < components_.size() && isShown_ == isShown; ++i) {
    Component& component = *components_[i];
    component.RefreshUpdatePhases();
    if (!isShown) world_.routines_.End(component);
    component.NotifyShown(isShown);
  }
  for (size_t i = 0; i < children_.size() && isShown_ == isShown;) {
    Object* child = children_[i];
    child->UpdateShown();
    // Starts again if a hook has changed the order of the children. Children that are already updated return at once.
    i = i < children_.size() && children_[i] == child ? i + 1 : 0;
  }
}

// ---- placement ----

void Object::MarkTransformDirty() {
  if (isWorldMatrixDirty_) return;
  isWorldMatrixDirty_ = true;
  if (!std::exchange(hasUpdatedChildren_, false)) return;
  for (Object* child : children_) child->MarkTransformDirty();
}

const Matrix& Object::WorldMatrix() const {
  if (!isWorldMatrixDirty_) return worldMatrix_;
  if (isLocalMatrixDirty_) localMatrix_ = Matrix::Compose({}, rotation_, scale_), isLocalMatrixDirty_ = false;
  localMatrix_.translation = origin_ + position_;
  worldDepth_ = depth_;
  if (parent_) {
    worldMatrix_ = parent_->WorldMatrix() * localMatrix_;
    worldDepth_ += parent_->worldDepth_;
    parent_->hasUpdatedChildren_ = true;
  } else {
    worldMatrix_ = localMatrix_;
  }
  isWorldMatrixDirty_ = false;
  ++moveCount_;
  return worldMatrix_;
}

void Object::SetWorldPosition(Vec2 position) {
  SetPosition((parent_ ? parent_->WorldMatrix().Inverse().TransformPoint(position) : position) - origin_);
}

// ---- components ----

Component& Object::AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup) {
  Component& component = *type.create();
  component.object_ = this;
  component.type_ = &type;
  if (setup) setup(component);
  components_.push_back(&component);
  if (!isStarted_) return component;
  component.Create();
  if (isShown_ && !component.IsDestroyed()) {
    component.RefreshUpdatePhases();
    component.NotifyShown(true);
  }
  return component;
}

void Component::Create() {
  if (!std::exchange(isCreated_, true)) OnCreated();
}

// Calls OnShown or OnHidden, but never before OnCreated and never the same hook twice in succession. Both could happen,
// because hooks may show, hide and change objects that are still being built from a template.
void Component::NotifyShown(bool isShown) {
  if (!isCreated_ || wasShown_ == isShown) return;
  wasShown_ = isShown;
  isShown ? OnShown() : OnHidden();
}

void Component::SetEnabled(bool enabled) {
  if (isEnabled_ == enabled) return;
  isEnabled_ = enabled;
  if (!object_) return;
  RefreshUpdatePhases();
  OnEnabledChanged();
}

void Component::RefreshUpdatePhases() {
  const bool isRunning = IsRunning();
  World& world = object_->world_;
  for (const UpdatePhase phase : members<UpdatePhase>) {
    if (isRunning && phaseIndices_[phase] < 0 && type_->phaseMask >> int(phase) & 1) world.AddToPhase(phase, *this);
    if (!isRunning && phaseIndices_[phase] >= 0) world.RemoveFromPhase(phase, *this);
  }
}

void Component::RemoveFromPhase(UpdatePhase phase) {
  type_->phaseMask &= ~(1 << int(phase));
  if (phaseIndices_[phase] >= 0) object_->world_.RemoveFromPhase(phase, *this);
}

RoutineHandle Component::Start(Routine routine) { return object_->world_.routines_.Start(*this, std::move(routine)); }

// ---- kinds of components ----

namespace {
std::map<std::string_view, const ComponentType*>& AllTypes() {
  static std::map<std::string_view, const ComponentType*> types;
  return types;
}
}  // namespace

bool ComponentType::Register(const ComponentType& type) {
  if (!AllTypes().emplace(type.name, &type).second) LogError("two components are called {}", type.name);
  return true;
}

const ComponentType& ComponentType::AbortAsUnregistered(std::string_view name) {
  LogError("{} can't be added: its .cpp lacks the line COMPONENT({})", name, name);
  std::abort();
}

const ComponentType* ComponentType::Find(std::string_view name) {
  const auto found = AllTypes().find(name);
  return found == AllTypes().end() ? nullptr : found->second;
}

std::vector<const ComponentType*> ComponentType::All() {
  std::vector<const ComponentType*> types;
  for (const auto& [name, type] : AllTypes()) types.push_back(type);
  return types;
}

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
    static Slots& slots = *new Slots;  // never freed, as static objects may still use it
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
  child.started_ = true;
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
  if (!started_ || IsGone()) return;
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->OnChildrenChanged();
}

bool Object::IsBelow(const Object& other) const {
  for (const Object* object = this; object; object = object->parent_)
    if (object == &other) return true;
  return false;
}

void Object::SetParent(Object& parent, bool keepWorldPlace) {
  if (IsGone()) return;
  if (parent.IsBelow(*this)) return LogError("{} can't be put below itself", name_);
  const Matrix place = WorldMatrix();
  const float depth = WorldDepth();
  Detach();
  Attach(&parent);
  if (keepWorldPlace) {
    const Matrix local = parent.WorldMatrix().Inverse() * place;
    position_ = local.shift - origin_;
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
  std::vector<Object*>& all = parent_->children_;
  std::erase(all, this);
  all.insert(all.begin() + (index < 0 ? all.size() : std::min(size_t(index), all.size())), this);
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
    component->subscriptions_.clear();  // other parts are gone, so a callback could only do harm
  }
  for (Object* child : children_) child->DisconnectTree();
}

void Object::Destroy() {
  if (IsGone()) return;
  if (this == world_.root_) return LogError("the root of the world can't be destroyed");
  SetActive(false);
  if (IsGone()) return;  // a OnHidden hook has already destroyed it
  DisconnectTree();
  Detach();
  world_.dead_.push_back(this);
}

// ---- activity ----

void Object::SetActive(bool active) {
  if (active_ == active) return;
  active_ = active;
  if (started_) UpdateShown();
}

// Updates what is shown after a change of `active_` or of the parent. Hooks that are called here may change it again;
// the last change wins.
void Object::UpdateShown() {
  const bool shown = active_ && started_ && (!parent_ || parent_->shown_) && !IsGone();
  if (shown == shown_) return;
  shown_ = shown;
  for (size_t i = 0; i < components_.size() && shown_ == shown; ++i) {
    Component& component = *components_[i];
    component.UpdateWalks();
    if (!shown) world_.routines_.End(component);
    component.NotifyShown(shown);
  }
  for (size_t i = 0; i < children_.size() && shown_ == shown;) {
    Object* child = children_[i];
    child->UpdateShown();
    // If a hook has changed the order of the children, begin again. Those already updated return at once.
    i = i < children_.size() && children_[i] == child ? i + 1 : 0;
  }
}

// ---- placement ----

void Object::MarkTransformDirty() {
  if (stale_) return;
  stale_ = true;
  if (!std::exchange(hasFreshChildren_, false)) return;
  for (Object* child : children_) child->MarkTransformDirty();
}

const Matrix& Object::WorldMatrix() const {
  if (!stale_) return matrix_;
  if (isLocalMatrixDirty_) local_ = Matrix::Compose({}, rotation_, scale_), isLocalMatrixDirty_ = false;
  local_.shift = origin_ + position_;
  worldDepth_ = depth_;
  if (parent_) {
    matrix_ = parent_->WorldMatrix() * local_;
    worldDepth_ += parent_->worldDepth_;
    parent_->hasFreshChildren_ = true;
  } else {
    matrix_ = local_;
  }
  stale_ = false;
  ++moveCount_;
  return matrix_;
}

void Object::SetWorldPosition(Vec2 position) {
  SetPosition((parent_ ? parent_->WorldMatrix().Inverse().Point(position) : position) - origin_);
}

// ---- components ----

Component& Object::AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup) {
  Component& component = *type.create();
  component.object_ = this;
  component.type_ = &type;
  if (setup) setup(component);
  components_.push_back(&component);
  if (!started_) return component;
  component.Create();
  if (shown_ && !component.IsGone()) {
    component.UpdateWalks();
    component.NotifyShown(true);
  }
  return component;
}

void Component::Create() {
  if (!std::exchange(isCreated_, true)) OnCreated();
}

// Hooks may show, hide and extend objects that are still being made from a template. So this makes sure that each
// component gets OnCreated once and first, then OnShown and OnHidden in turn.
void Component::NotifyShown(bool shown) {
  if (!isCreated_ || isTold_ == shown) return;
  isTold_ = shown;
  shown ? OnShown() : OnHidden();
}

void Component::SetEnabled(bool enabled) {
  if (enabled_ == enabled) return;
  enabled_ = enabled;
  if (!object_) return;
  UpdateWalks();
  OnEnabledChanged();
}

void Component::UpdateWalks() {
  const bool running = IsRunning();
  World& world = object_->world_;
  for (const Walk walk : members<Walk>) {
    if (running && phaseIndices_[walk] < 0 && type_->walks >> int(walk) & 1) world.Enter(walk, *this);
    if (!running && phaseIndices_[walk] >= 0) world.Leave(walk, *this);
  }
}

void Component::Skip(Walk walk) {
  type_->walks &= ~(1 << int(walk));
  if (phaseIndices_[walk] >= 0) object_->world_.Leave(walk, *this);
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

const ComponentType& ComponentType::Missing(std::string_view name) {
  LogError("{} can't be added: its .cpp lacks the line COMPONENT({})", name, name);
  std::abort();
}

const ComponentType* ComponentType::Find(std::string_view name) {
  const auto found = AllTypes().find(name);
  return found == AllTypes().end() ? nullptr : found->second;
}

std::vector<const ComponentType*> ComponentType::All() {
  std::vector<const ComponentType*> all;
  for (const auto& [name, type] : AllTypes()) all.push_back(type);
  return all;
}

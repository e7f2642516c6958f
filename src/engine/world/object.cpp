/*
 * Keeps a tree of objects in step with the hooks, update phases, routines and cached transforms
 * that depend on it. A change of activity or parent goes through ShowOrHideIfNeeded, which carries
 * the new state down the tree and calls hooks on the way. Hooks may change the tree, so the loops
 * around them go by index. Moving an object only marks matrices as dirty, and WorldMatrix computes
 * them when they are read. Destroy hides the object, cuts handles and subscriptions, detaches it
 * and leaves it in the world's list of destroyed objects.
 */
#include "engine/world/object.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>

#include "engine/base/log.h"
#include "engine/world/world.h"

// ---- handles ----

HandleTarget::Slot* HandleTarget::slots_ = nullptr;

struct HandleTarget::SlotPool {
  std::vector<Slot> slots;
  std::vector<uint32_t> freeSlotIndices;
  uint32_t lastId = 0;
  static SlotPool& Get() {
    static SlotPool& pool = *new SlotPool;  // never freed, because static objects may use it when the program ends
    return pool;
  }
};

HandleTarget::HandleTarget() {
  SlotPool& pool = SlotPool::Get();
  // Ids start at 1, so the id 0 of a free slot belongs to no target.
  id_ = ++pool.lastId;
  if (pool.freeSlotIndices.empty()) {
    slot_ = uint32_t(pool.slots.size());
    pool.slots.push_back({this, id_});
    // push_back may move the array, so the shared pointer must be fetched again.
    slots_ = pool.slots.data();
  } else {
    slot_ = pool.freeSlotIndices.back();
    pool.freeSlotIndices.pop_back();
    slots_[slot_] = {this, id_};
  }
}

void HandleTarget::InvalidateHandlesToThis() {
  // The slot may already have a new owner. If the target with id 7 gave up slot 3 and id 8 took it
  // over, a second call for id 7 finds 8 and leaves the slot alone. Without this check, the slot
  // would also get into the free list twice.
  const bool areAlreadyInvalid = slots_[slot_].id != id_;
  if (areAlreadyInvalid) return;
  slots_[slot_] = {nullptr, 0};
  SlotPool::Get().freeSlotIndices.push_back(slot_);
}

// ---- the tree ----

Object::~Object() {
  for (Component* component : components_) delete component;
  // Children are deleted without Detach, so only the top object of a destroyed subtree has to be
  // in the world's list.
  for (Object* child : children_) delete child;
}

Object& Object::AddChild(std::string name) {
  Object& child = *new Object(world_, std::move(name));
  child.isFullyBuilt_ = true;
  child.AttachTo(this);
  child.ShowOrHideIfNeeded();
  return child;
}

void Object::AttachTo(Object* parent) {
  parent_ = parent;
  parent->children_.push_back(this);
  parent->NotifyChildrenChanged();
  MarkTransformDirty();
}

void Object::Detach() {
  if (!parent_) return;
  std::erase(parent_->children_, this);
  // parent_ is null before the hooks of the old parent run, so they find the removal complete.
  std::exchange(parent_, nullptr)->NotifyChildrenChanged();
}

void Object::NotifyChildrenChanged() {
  if (!isFullyBuilt_ || IsDestroyed()) return;
  // Goes by index, because a hook may add a component and so move the array.
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->OnChildrenChanged();
}

bool Object::IsSameOrDescendantOf(const Object& possibleAncestor) const {
  for (const Object* object = this; object; object = object->parent_)
    if (object == &possibleAncestor) return true;
  return false;
}

void Object::SetParent(Object& parent, bool keepWorldTransform) {
  if (IsDestroyed()) return;
  // A cycle would make the walks along parent_ and children_ endless.
  if (parent.IsSameOrDescendantOf(*this)) return LogError("{} can't be put below itself", name_);
  // Both values must be read before Detach, while the old parent still counts.
  const Matrix worldMatrix = WorldMatrix();
  const float worldDepth = WorldDepth();
  Detach();
  AttachTo(&parent);
  if (keepWorldTransform) {
    const Matrix newLocalMatrix = parent.WorldMatrix().Inverse() * worldMatrix;
    // WorldMatrix adds layoutOffset_ again, so it is taken out here.
    position_ = newLocalMatrix.translation - layoutOffset_;
    rotation_ = newLocalMatrix.Rotation();
    scale_ = newLocalMatrix.Scale();
    isLocalMatrixDirty_ = true;
    depth_ = worldDepth - parent.WorldDepth();
    MarkTransformDirty();
  }
  ShowOrHideIfNeeded();
}

int Object::Index() const {
  if (!parent_) return 0;
  return int(std::find(parent_->children_.begin(), parent_->children_.end(), this) - parent_->children_.begin());
}

void Object::SetSiblingIndex(int index) {
  if (!parent_) return;
  std::vector<Object*>& siblings = parent_->children_;
  std::erase(siblings, this);
  const bool mustBeLast = index < 0;
  // The index counts without this object, which has just been removed. In A, B, C, moving A to 1
  // gives B, A, C, and moving it to 5 gives B, C, A.
  const size_t newIndex = mustBeLast ? siblings.size() : std::min(size_t(index), siblings.size());
  siblings.insert(siblings.begin() + newIndex, this);
  parent_->NotifyChildrenChanged();
}

// Looks at the direct children before it goes deeper, so a direct child wins over a deeper object
// of the same name. In "Body/Head", Head may be anywhere below Body. If one Body has no Head, the
// search goes on with the next.
Object* Object::Find(std::string_view nameOrPath) const {
  const size_t slash = nameOrPath.find('/');
  const bool isPath = slash != std::string_view::npos;
  const std::string_view childName = nameOrPath.substr(0, slash);
  for (Object* child : children_) {
    if (child->name_ != childName) continue;
    Object* found = isPath ? child->Find(nameOrPath.substr(slash + 1)) : child;
    if (found) return found;
  }
  for (const Object* child : children_)
    if (Object* found = child->Find(nameOrPath)) return found;
  return nullptr;
}

void Object::InvalidateHandlesAndUnsubscribe() {
  InvalidateHandlesToThis();
  for (Component* component : components_) {
    component->InvalidateHandlesToThis();
    component->subscriptions_.clear();  // otherwise, a callback could use objects that are already destroyed
  }
  for (Object* child : children_) child->InvalidateHandlesAndUnsubscribe();
}

void Object::Destroy() {
  if (IsDestroyed()) return;
  if (this == world_.root_) return LogError("the root of the world can't be destroyed");
  SetActive(false);
  // A hook may have called Destroy for this object during SetActive. Going on would put it into
  // the list of destroyed objects twice, and it would be deleted twice.
  const bool wasDestroyedByOnHidden = IsDestroyed();
  if (wasDestroyedByOnHidden) return;
  InvalidateHandlesAndUnsubscribe();
  Detach();
  world_.destroyedObjects_.push_back(this);
}

void Object::DestroyChildren() {
  while (!children_.empty()) children_.back()->Destroy();
}

// ---- activity ----

void Object::SetActive(bool isActive) {
  if (isActive_ == isActive) return;
  isActive_ = isActive;
  if (isFullyBuilt_) ShowOrHideIfNeeded();
}

// Shows or hides the object and all objects below it. Must be called after a change of isActive_ or parent_.
void Object::ShowOrHideIfNeeded() {
  const bool mustBeShown = isActive_ && isFullyBuilt_ && (!parent_ || parent_->isShown_) && !IsDestroyed();
  if (isShown_ == mustBeShown) return;
  // Set before any hook runs, because IsRunning and the children's own checks read it.
  isShown_ = mustBeShown;
  // Both loops below end early if a hook shows or hides this object again.
  const auto hasVisibilityChangedAgain = [&] { return isShown_ != mustBeShown; };
  for (size_t i = 0; i < components_.size() && !hasVisibilityChangedAgain(); ++i) {
    Component& component = *components_[i];
    component.JoinOrLeaveUpdatePhases();
    if (!mustBeShown) world_.routines_.StopRoutinesOf(component);
    // Does nothing for a component that a hook has just added, since AddComponent has already
    // called its OnShown.
    component.CallOnShownOrHidden(mustBeShown);
  }
  for (size_t i = 0; i < children_.size() && !hasVisibilityChangedAgain();) {
    Object* child = children_[i];
    child->ShowOrHideIfNeeded();
    // If a hook has changed the list of children, starts again with the first child.
    const bool isOrderUnchanged = i < children_.size() && children_[i] == child;
    // Starting again repeats no hooks: children that already have the right state return at once.
    i = isOrderUnchanged ? i + 1 : 0;
  }
}

// ---- placement ----

void Object::MarkTransformDirty() {
  // A dirty object has no clean descendants, because WorldMatrix cleans the parent before the
  // child. So a second move before the next read ends here.
  if (isWorldMatrixDirty_) return;
  isWorldMatrixDirty_ = true;
  if (!mayHaveCleanChildren_) return;
  mayHaveCleanChildren_ = false;
  for (Object* child : children_) child->MarkTransformDirty();
}

const Matrix& Object::WorldMatrix() const {
  if (!isWorldMatrixDirty_) return worldMatrix_;
  if (isLocalMatrixDirty_) {
    localMatrix_ = Matrix::Compose({}, rotation_, scale_);
    isLocalMatrixDirty_ = false;
  }
  // Written on each computation, so SetPosition need not mark the local matrix as dirty.
  localMatrix_.translation = layoutOffset_ + position_;
  worldDepth_ = depth_;
  if (parent_) {
    // This call also brings the parent's worldDepth_ up to date, which the next line needs.
    worldMatrix_ = parent_->WorldMatrix() * localMatrix_;
    worldDepth_ += parent_->worldDepth_;
    parent_->mayHaveCleanChildren_ = true;
  } else {
    worldMatrix_ = localMatrix_;
  }
  isWorldMatrixDirty_ = false;
  ++worldTransformVersion_;
  return worldMatrix_;
}

void Object::SetWorldPosition(Vec2 position) {
  // With a parent at (100, 0) of scale 2, the world position (140, 0) is (20, 0) in the parent. A
  // layout offset of (5, 0) then leaves a position of (15, 0).
  const Vec2 positionInParent = parent_ ? parent_->WorldMatrix().Inverse().TransformPoint(position) : position;
  SetPosition(positionInParent - layoutOffset_);
}

// ---- components ----

Component& Object::AddComponent(const ComponentType& type, const std::function<void(Component&)>& setup) {
  Component& component = *type.create();
  component.object_ = this;
  component.type_ = &type;
  if (setup) setup(component);
  components_.push_back(&component);
  if (!isFullyBuilt_) return component;
  component.CallOnCreatedIfNeeded();
  // Checked after OnCreated, which may have hidden or destroyed the object.
  if (isShown_ && !component.IsDestroyed()) {
    component.JoinOrLeaveUpdatePhases();
    component.CallOnShownOrHidden(isShown_);
  }
  return component;
}

void Component::CallOnCreatedIfNeeded() {
  if (wasOnCreatedCalled_) return;
  wasOnCreatedCalled_ = true;
  OnCreated();
}

// Calls OnShown or OnHidden, but never the same hook twice in a row.
void Component::CallOnShownOrHidden(bool isShown) {
  // The flag starts as false, so OnHidden can't come before the first OnShown, and neither comes
  // before OnCreated.
  if (!wasOnCreatedCalled_ || wasOnShownCalledLast_ == isShown) return;
  wasOnShownCalledLast_ = isShown;
  isShown ? OnShown() : OnHidden();
}

void Component::SetEnabled(bool enabled) {
  if (isEnabled_ == enabled) return;
  isEnabled_ = enabled;
  // object_ is null while the component's constructor runs; then only the flag is stored.
  if (!object_) return;
  JoinOrLeaveUpdatePhases();
  OnEnabledChanged();
}

void Component::JoinOrLeaveUpdatePhases() {
  const bool isRunning = IsRunning();
  World& world = object_->world_;
  for (const UpdatePhase phase : enumValues<UpdatePhase>) {
    const bool isInPhase = phaseIndices_[phase] >= 0, handlesPhase = type_->handledPhaseMask >> int(phase) & 1;
    if (isRunning && !isInPhase && handlesPhase) world.AddToPhase(phase, *this);
    if (!isRunning && isInPhase) world.RemoveFromPhase(phase, *this);
  }
}

// The base functions of the phases call this, which shows that the class doesn't override them.
// The mask is shared by the whole class: for Update, 0xff becomes 0xfd, and no further component
// of the class joins that phase. Others already in it leave when their own base function is
// called.
void Component::RemoveClassFromPhase(UpdatePhase phase) {
  type_->handledPhaseMask &= ~(1 << int(phase));
  if (phaseIndices_[phase] >= 0) object_->world_.RemoveFromPhase(phase, *this);
}

RoutineHandle Component::Start(Routine routine) { return object_->world_.routines_.Start(*this, std::move(routine)); }

// ---- component classes ----

namespace {
std::map<std::string_view, const ComponentType*>& AllTypes() {
  // Created at first use, because COMPONENT registers classes during static initialisation, whose
  // order across .cpp files isn't fixed.
  static std::map<std::string_view, const ComponentType*> types;
  return types;
}
}  // namespace

bool ComponentType::Register(const ComponentType& type) {
  // emplace keeps the first class of a name; a second one is only logged.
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

#include "engine/world/world.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/world/overlap.h"

namespace {
World* current = nullptr;
}

World& World::Current() { return *current; }
bool World::Exists() { return current != nullptr; }

World::World() {
  if (current) LogError("there are two worlds");
  current = this;
  collisionSystem_ = std::make_unique<CollisionSystem>();
  root_ = new Object(*this, "World");
  root_->isFullyBuilt_ = true;
  root_->ShowOrHideIfNeeded();
}

World::~World() {
  root_->DestroyChildren();
  root_->SetActive(false);
  EndFrame();
  root_->InvalidateHandlesAndUnsubscribe();
  delete root_;
  current = nullptr;
}

void World::AddToPhase(UpdatePhase phase, Component& component) {
  PhaseList& phaseList = phaseLists_[phase];
  component.phaseIndices_[phase] = int(phaseList.components.size());
  phaseList.components.push_back(&component);
}

void World::RemoveFromPhase(UpdatePhase phase, Component& component) {
  PhaseList& phaseList = phaseLists_[phase];
  int& index = component.phaseIndices_[phase];
  phaseList.components[index] = nullptr;
  index = -1;
  ++phaseList.removedCount;
}

template <class Call>
void World::ForEachComponent(UpdatePhase phase, Call call) {
  PhaseList& phaseList = phaseLists_[phase];
  // The loop doesn't call components that are added during the loop.
  for (size_t i = 0, count = phaseList.components.size(); i < count; ++i)
    if (Component* component = phaseList.components[i]) call(*component);
}

void World::RunFixedUpdate() {
  const float seconds = time.step * time.scale;
  ForEachComponent(UpdatePhase::FixedUpdate, [&](Component& component) { component.OnFixedUpdate(seconds); });
  collisionSystem_->MoveBodiesAndFindOverlaps(seconds);
}

void World::PlayFrame(double realSeconds) {
  ++time.frameCount;
  time.realFrameSeconds = float(realSeconds);
  time.real += realSeconds;
  if (time.scale > 0) fixedStepAccumulator_ += realSeconds;
  // OnFixedUpdate may change time.scale and time.step, so the loop reads both again for each step.
  constexpr double roundingTolerance = 1e-9;
  while (time.scale > 0 && time.step > 0 && fixedStepAccumulator_ >= time.step - roundingTolerance) {
    fixedStepAccumulator_ -= time.step;
    RunFixedUpdate();
  }
  if (time.scale > 0) time.secondsSinceStep = float(std::max(0.0, fixedStepAccumulator_) * time.scale);

  time.frameSeconds = float(realSeconds * time.scale);
  time.game += realSeconds * time.scale;
  inputPhaseStarted.Emit();
  ForEachComponent(UpdatePhase::Update, [&](Component& component) { component.OnUpdate(time.frameSeconds); });
  routines_.ResumeReadyRoutines(*this, RoutinePhase::AfterUpdatePhase);
  ForEachComponent(UpdatePhase::AnimationUpdate,
                   [&](Component& component) { component.OnAnimationUpdate(time.frameSeconds); });
  ForEachComponent(UpdatePhase::TweenUpdate, [&](Component& component) { component.OnTweenUpdate(time.frameSeconds); });
  ForEachComponent(UpdatePhase::LateUpdate, [&](Component& component) { component.OnLateUpdate(time.frameSeconds); });
  EndFrame();
}

void World::PlayFor(double realSeconds) {
  const int frameCount = int(std::lround(realSeconds / Time::frameLength));
  for (int i = 0; i < frameCount; ++i) PlayFrame(1.0 / 60);
}

void World::EndFrame() {
  // destroyedObjects_ may grow during this loop, because hooks may destroy more objects.
  for (size_t i = 0; i < destroyedObjects_.size(); ++i) {
    const auto notifyTree = [](auto& notifySubtree, Object& object) -> void {
      for (Component* component : object.components_) component->OnDestroyed();
      for (Object* child : object.children_) notifySubtree(notifySubtree, *child);
    };
    notifyTree(notifyTree, *destroyedObjects_[i]);
    const bool isLast = i + 1 == destroyedObjects_.size();
    if (isLast) routines_.FreeEndedRoutines();  // must come before the components that own the routines are deleted
  }
  for (Object* object : destroyedObjects_) delete object;
  destroyedObjects_.clear();
  routines_.ResumeReadyRoutines(*this, RoutinePhase::EndOfFrame);

  // Removes the null pointers from each phase list, but only if at least a quarter of the list's pointers are null.
  for (const UpdatePhase phase : enumValues<UpdatePhase>) {
    PhaseList& list = phaseLists_[phase];
    if (list.removedCount * 4 < int(list.components.size())) continue;
    size_t keptCount = 0;
    for (Component* component : list.components) {
      if (!component) continue;
      component->phaseIndices_[phase] = int(keptCount);
      list.components[keptCount++] = component;
    }
    list.components.resize(keptCount);
    list.removedCount = 0;
  }
}

void World::NotifyPaused(bool paused) {
  std::vector<Component*> components = root_->GetAllInTree<Component>();
  // When the game is paused, calls the managers last, because they save the changes of all other components. The
  // managers come first in the list, so the list is reversed.
  if (paused) std::ranges::reverse(components);
  for (Component* component : components) component->OnPaused(paused);
}

void World::Quit() {
  std::vector<Component*> components = root_->GetAllInTree<Component>();
  std::ranges::reverse(components);
  for (Component* component : components) component->OnQuitting();
  hasQuit = true;
}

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
  overlaps_ = std::make_unique<Overlaps>();
  root_ = new Object(*this, "World");
  root_->started_ = true;
  root_->UpdateShown();
}

World::~World() {
  while (!root_->children_.empty()) root_->children_.back()->Destroy();
  root_->SetActive(false);
  EndFrame();
  root_->DisconnectTree();
  delete root_;
  current = nullptr;
}

void World::Enter(Walk walk, Component& component) {
  PhaseList& list = walks_[walk];
  component.phaseIndices_[walk] = int(list.components.size());
  list.components.push_back(&component);
}

void World::Leave(Walk walk, Component& component) {
  PhaseList& list = walks_[walk];
  int& place = component.phaseIndices_[walk];
  list.components[place] = nullptr;
  place = -1;
  ++list.holes;
}

template <class Call>
void World::Each(Walk walk, Call call) {
  PhaseList& list = walks_[walk];
  // Components that are added during the walk wait for the next one.
  for (size_t i = 0, count = list.components.size(); i < count; ++i)
    if (Component* component = list.components[i]) call(*component);
}

void World::FixedStep() {
  const float seconds = time.step * time.scale;
  Each(Walk::FixedStep, [&](Component& component) { component.FixedStep(seconds); });
  overlaps_->Step(seconds);
}

void World::Frame(double realSeconds) {
  ++time.frames;
  time.realFrame = float(realSeconds);
  time.real += realSeconds;
  if (time.scale > 0) stepsDue_ += realSeconds;
  // A hook may change the scale or the length of a step, so both are read again for each step.
  while (time.scale > 0 && time.step > 0 && stepsDue_ >= time.step - 1e-9) {
    stepsDue_ -= time.step;
    FixedStep();
  }
  if (time.scale > 0) time.sinceStep = float(std::max(0.0, stepsDue_) * time.scale);

  time.frame = float(realSeconds * time.scale);
  time.game += realSeconds * time.scale;
  input.Emit();
  Each(Walk::Frame, [&](Component& component) { component.Frame(time.frame); });
  routines_.Run(*this, false);
  Each(Walk::ClipFrame, [&](Component& component) { component.ClipFrame(time.frame); });
  Each(Walk::TweenFrame, [&](Component& component) { component.TweenFrame(time.frame); });
  Each(Walk::LateFrame, [&](Component& component) { component.LateFrame(time.frame); });
  EndFrame();
}

void World::Step(double seconds) {
  const int frames = int(std::lround(seconds / Time::frameLength));
  for (int i = 0; i < frames; ++i) Frame(1.0 / 60);
}

void World::EndFrame() {
  // A OnDestroyed hook may destroy more objects, and so may the destructor of something that a routine held. Routines
  // are freed before the components that own them.
  for (size_t i = 0; i < dead_.size(); ++i) {
    const auto tell = [](auto& self, Object& object) -> void {
      for (Component* component : object.components_) component->OnDestroyed();
      for (Object* child : object.children_) self(self, *child);
    };
    tell(tell, *dead_[i]);
    if (i + 1 == dead_.size()) routines_.Sweep();
  }
  for (Object* object : dead_) delete object;
  dead_.clear();
  routines_.Run(*this, true);

  for (const Walk walk : members<Walk>) {
    PhaseList& list = walks_[walk];
    if (list.holes * 4 < int(list.components.size())) continue;
    size_t kept = 0;
    for (Component* component : list.components) {
      if (!component) continue;
      component->phaseIndices_[walk] = int(kept);
      list.components[kept++] = component;
    }
    list.components.resize(kept);
    list.holes = 0;
  }
}

// When the player leaves, hooks are called in reverse order of the tree. So the managers, which stand first in it,
// still save what other components change at this moment.
void World::Pause(bool paused) {
  std::vector<Component*> told = root_->All<Component>();
  if (paused) std::ranges::reverse(told);
  for (Component* component : told) component->OnPaused(paused);
}

void World::Quit() {
  std::vector<Component*> told = root_->All<Component>();
  std::ranges::reverse(told);
  for (Component* component : told) component->OnQuitting();
  hasQuit = true;
}

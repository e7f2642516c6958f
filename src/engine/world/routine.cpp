#include "engine/world/routine.h"

#include <algorithm>
#include <exception>
#include <new>

#include "engine/base/log.h"
#include "engine/world/world.h"

Routine RoutinePromise::get_return_object() { return Routine(Self::from_promise(*this)); }

void RoutinePromise::unhandled_exception() {
  try {
    throw;
  } catch (const std::exception& error) {
    LogError("a routine ended: {}", error.what());
  }
}

// ---- memory: lists of free blocks by size; blocks are never given back to the system ----

namespace {
constexpr size_t blockStep = 64, largestBlock = 4096;
struct FreeBlock {
  FreeBlock* next;
};
FreeBlock* freeBlocks[largestBlock / blockStep + 1];
}  // namespace

void* RoutinePromise::operator new(size_t size) {
  const size_t kind = (size + blockStep - 1) / blockStep;
  if (size > largestBlock) return ::operator new(size);
  if (FreeBlock* block = freeBlocks[kind]) return freeBlocks[kind] = block->next, block;
  return ::operator new(kind* blockStep);
}

void RoutinePromise::operator delete(void* memory, size_t size) {
  if (size > largestBlock) return ::operator delete(memory);
  FreeBlock*& first = freeBlocks[(size + blockStep - 1) / blockStep];
  first = new (memory) FreeBlock{first};
}

// ---- waits ----

void Seconds::Begin(RoutinePromise& routine) { until_ = routine.owner->GetWorld().time.game + seconds_; }
bool Seconds::IsOver(const World& world) { return world.time.game >= until_ - 1e-6; }
void RealSeconds::Begin(RoutinePromise& routine) { until_ = routine.owner->GetWorld().time.real + seconds_; }
bool RealSeconds::IsOver(const World& world) { return world.time.real >= until_ - 1e-6; }

bool RoutineAwaiter::await_suspend(RoutinePromise::Self waiting) {
  RoutinePromise& promise = waiting.promise();
  handle_ = promise.owner->Start(std::move(routine_));
  const bool isWaiting = handle_.IsRunning();  // false if it has ended already
  if (isWaiting) promise.wait = this;
  if (promise.isStopped) handle_.Stop();  // the routine that just began may have stopped the waiting one
  return isWaiting;
}

void RoutineHandle::Stop() {
  // RoutineList frees it later, since the routine itself may be the caller.
  RoutinePromise* promise = promise_.Get();
  if (promise && !std::exchange(promise->isStopped, true) && promise->wait) promise->wait->Stopped();
}

// ---- the world's routines ----

RoutineHandle RoutineList::Start(Component& owner, Routine routine) {
  if (!owner.Owner().IsShown()) {
    LogWarning("{} of \"{}\" is hidden: its routine does not start", owner.Type().name, owner.Owner().Name());
    return {};
  }
  const RoutinePromise::Self self = std::exchange(routine.routine_, nullptr);
  self.promise().owner = &owner;
  self.promise().earlier = std::exchange(owner.routines_, &self.promise());
  routines_.push_back(self);
  const RoutineHandle handle(self.promise());
  Resume(self);
  return handle;
}

void RoutineList::Resume(RoutinePromise::Self routine) {
  RoutinePromise& promise = routine.promise();
  promise.isRunning = true;
  promise.wait = nullptr;
  routine.resume();
  promise.isRunning = false;
  promise.waitingSince = promise.owner->GetWorld().time.frames;
  if (routine.done()) promise.isStopped = true;
  someEnded_ |= promise.isStopped;
}

void RoutineList::Run(World& world, bool endOfFrame) {
  // A routine that waits for another one goes on in the same frame in which that one ends. So repeat until none ends.
  do {
    someEnded_ = false;
    for (size_t i = 0, count = routines_.size(); i < count; ++i) {
      const RoutinePromise::Self routine = routines_[i];
      RoutinePromise& promise = routine.promise();
      if (promise.isStopped || promise.isRunning || !promise.wait) continue;
      const bool isNew = promise.waitingSince >= world.time.frames;
      if (promise.wait->AtEndOfFrame() != endOfFrame || (isNew && !endOfFrame)) continue;
      if (promise.wait->IsOver(world)) Resume(routine);
    }
  } while (someEnded_ && !endOfFrame);
  Sweep();
}

void RoutineList::Sweep() {
  std::erase_if(routines_, [this](RoutinePromise::Self routine) {
    const RoutinePromise& promise = routine.promise();
    if (!promise.isStopped || promise.isRunning) return false;
    RoutinePromise** link = &promise.owner->routines_;
    while (*link != &promise) link = &(*link)->earlier;
    *link = promise.earlier;
    ended_.push_back(routine);
    return true;
  });
  // Destroying a routine destroys what it held, which may start or stop other routines. So this comes last, when the
  // list is complete again.
  while (!ended_.empty()) {
    const RoutinePromise::Self routine = ended_.back();
    ended_.pop_back();
    routine.destroy();
  }
}

void RoutineList::End(Component& owner) {
  for (RoutinePromise* promise = owner.routines_; promise; promise = promise->earlier) promise->isStopped = true;
}

#include "engine/world/routine.h"

#include <algorithm>
#include <exception>
#include <new>

#include "engine/base/log.h"
#include "engine/world/world.h"

Routine RoutinePromise::get_return_object() { return Routine(CoroutineHandle::from_promise(*this)); }

void RoutinePromise::unhandled_exception() {
  try {
    throw;
  } catch (const std::exception& error) {
    LogError("a routine ended: {}", error.what());
  }
}

// ---- memory: one list of free blocks for each size; blocks are never returned to the system ----

namespace {
constexpr size_t blockStep = 64, maxBlockSize = 4096;
struct FreeBlock {
  FreeBlock* next;
};
FreeBlock* freeBlocks[maxBlockSize / blockStep + 1];
}  // namespace

void* RoutinePromise::operator new(size_t size) {
  const size_t sizeClass = (size + blockStep - 1) / blockStep;
  if (size > maxBlockSize) return ::operator new(size);
  if (FreeBlock* block = freeBlocks[sizeClass]) return freeBlocks[sizeClass] = block->next, block;
  return ::operator new(sizeClass* blockStep);
}

void RoutinePromise::operator delete(void* memory, size_t size) {
  if (size > maxBlockSize) return ::operator delete(memory);
  FreeBlock*& first = freeBlocks[(size + blockStep - 1) / blockStep];
  first = new (memory) FreeBlock{first};
}

// ---- waits ----

void Seconds::OnBegin(RoutinePromise& routine) { until_ = routine.owner->GetWorld().time.game + seconds_; }
bool Seconds::IsOver(const World& world) { return world.time.game >= until_ - 1e-6; }
void RealSeconds::OnBegin(RoutinePromise& routine) { until_ = routine.owner->GetWorld().time.real + seconds_; }
bool RealSeconds::IsOver(const World& world) { return world.time.real >= until_ - 1e-6; }

bool RoutineAwaiter::await_suspend(RoutinePromise::CoroutineHandle waiting) {
  RoutinePromise& promise = waiting.promise();
  handle_ = promise.owner->Start(std::move(routine_));
  const bool isWaiting = handle_.IsRunning();  // false if the routine has ended already
  if (isWaiting) promise.wait = this;
  if (promise.isStopped) handle_.Stop();  // the started routine may have stopped the waiting one
  return isWaiting;
}

void RoutineHandle::Stop() {
  // RoutineList frees the routine later, because the routine itself may call this function.
  RoutinePromise* promise = promise_.Get();
  if (promise && !std::exchange(promise->isStopped, true) && promise->wait) promise->wait->OnStopped();
}

// ---- the routines of the World ----

RoutineHandle RoutineList::Start(Component& owner, Routine routine) {
  if (!owner.Owner().IsShown()) {
    LogWarning("{} of \"{}\" is hidden: its routine does not start", owner.Type().name, owner.Owner().Name());
    return {};
  }
  const RoutinePromise::CoroutineHandle self = std::exchange(routine.routine_, nullptr);
  self.promise().owner = &owner;
  self.promise().previous = std::exchange(owner.routines_, &self.promise());
  routines_.push_back(self);
  const RoutineHandle handle(self.promise());
  Resume(self);
  return handle;
}

void RoutineList::Resume(RoutinePromise::CoroutineHandle routine) {
  RoutinePromise& promise = routine.promise();
  promise.isRunning = true;
  promise.wait = nullptr;
  routine.resume();
  promise.isRunning = false;
  promise.waitStartFrame = promise.owner->GetWorld().time.frameCount;
  if (routine.done()) promise.isStopped = true;
  hasAnyEnded_ |= promise.isStopped;
}

void RoutineList::Run(World& world, bool endOfFrame) {
  // When a routine ends, the routine that waits for it continues in the same frame. So this repeats until no routine
  // ends.
  do {
    hasAnyEnded_ = false;
    for (size_t i = 0, count = routines_.size(); i < count; ++i) {
      const RoutinePromise::CoroutineHandle routine = routines_[i];
      RoutinePromise& promise = routine.promise();
      if (promise.isStopped || promise.isRunning || !promise.wait) continue;
      const bool isNew = promise.waitStartFrame >= world.time.frameCount;
      if (promise.wait->IsCheckedAtEndOfFrame() != endOfFrame || (isNew && !endOfFrame)) continue;
      if (promise.wait->IsOver(world)) Resume(routine);
    }
  } while (hasAnyEnded_ && !endOfFrame);
  FreeEnded();
}

void RoutineList::FreeEnded() {
  std::erase_if(routines_, [this](RoutinePromise::CoroutineHandle routine) {
    const RoutinePromise& promise = routine.promise();
    if (!promise.isStopped || promise.isRunning) return false;
    RoutinePromise** link = &promise.owner->routines_;
    while (*link != &promise) link = &(*link)->previous;
    *link = promise.previous;
    ended_.push_back(routine);
    return true;
  });
  // Destroying a routine destroys its variables, which may start or stop other routines. So this must come after the
  // list is updated.
  while (!ended_.empty()) {
    const RoutinePromise::CoroutineHandle routine = ended_.back();
    ended_.pop_back();
    routine.destroy();
  }
}

void RoutineList::End(Component& owner) {
  for (RoutinePromise* promise = owner.routines_; promise; promise = promise->previous) promise->isStopped = true;
}

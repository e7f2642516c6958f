/*
 * Runs the routines of a World and manages their memory. Start links a routine to its owner and
 * runs it to its first wait; ResumeReadyRoutines later continues each routine whose wait is over.
 * Stopping only sets a flag, because the routine's code may be on the call stack, and
 * FreeEndedRoutines destroys the coroutine afterwards. The waits store their end time when they
 * begin and compare it with the World's clock.
 */
#include "engine/world/routine.h"

#include <algorithm>
#include <exception>
#include <new>

#include "engine/base/log.h"
#include "engine/world/world.h"

void RoutinePromise::unhandled_exception() {
  try {
    // Throws the current exception again to get its type. After the log, the coroutine goes to its
    // final suspend point, so Resume sees it as done.
    throw;
  } catch (const std::exception& error) {
    LogError("a routine ended: {}", error.what());
  }
}

void RoutinePromise::LogMissingResult() const {
  LogError("a routine of {} ended without co_return: its caller gets no result", owner->Type().name);
}

// ---- memory ----

namespace {
constexpr size_t blockSizeStep = 64, maxBlockSize = 4096;
struct FreeBlock {
  // Stored in the free block itself, so the lists need no memory of their own.
  FreeBlock* next;
};
FreeBlock* freeBlocks[maxBlockSize / blockSizeStep + 1];  // a linked list of free blocks for each block size

// Returns the index in `freeBlocks` for blocks of this size.
size_t GetSizeClass(size_t size) { return (size + blockSizeStep - 1) / blockSizeStep; }
}  // namespace

void* RoutinePromise::operator new(size_t size) {
  if (size > maxBlockSize) return ::operator new(size);
  const size_t sizeClass = GetSizeClass(size);
  FreeBlock* freeBlock = freeBlocks[sizeClass];
  // Allocates the full size of the class, because the block may be reused for any size in it. For
  // example, 200 bytes belong to class 4, which has blocks of 256 bytes.
  if (!freeBlock) return ::operator new(sizeClass* blockSizeStep);
  freeBlocks[sizeClass] = freeBlock->next;
  return freeBlock;
}

// Must get the same size as operator new, so that the block returns to the list of its class.
// Blocks up to maxBlockSize are kept and never given back to the system.
void RoutinePromise::operator delete(void* memory, size_t size) {
  if (size > maxBlockSize) return ::operator delete(memory);
  FreeBlock*& firstFreeBlock = freeBlocks[GetSizeClass(size)];
  firstFreeBlock = new (memory) FreeBlock{.next = firstFreeBlock};
}

// ---- waits ----

void Seconds::OnBegin(RoutinePromise& routine) { endTime_ = routine.owner->GetWorld().time.game + seconds_; }
// The tolerance prevents a wait from lasting one more frame because of rounding errors in the
// summed time.
bool Seconds::IsOver(const World& world) { return world.time.game >= endTime_ - 1e-6; }
void RealSeconds::OnBegin(RoutinePromise& routine) { endTime_ = routine.owner->GetWorld().time.real + seconds_; }
bool RealSeconds::IsOver(const World& world) { return world.time.real >= endTime_ - 1e-6; }

bool RoutineAwaiter::StartInnerRoutine(RoutinePromise& outerPromise) {
  innerHandle_ = outerPromise.owner->Start(std::move(innerRoutine_));
  const bool mustWait = !IsOver(outerPromise.owner->GetWorld());  // false if the inner routine hasn't waited
  if (mustWait) outerPromise.currentWait = this;
  // While the inner routine was starting, currentWait was still null, so Stop couldn't pass the
  // stop on to it.
  if (outerPromise.isStopped) innerHandle_.Stop();  // the code of the inner routine may have stopped the outer routine
  return mustWait;
}

void RoutineHandle::Stop() {
  // The routine may be running now. So RoutineList::FreeEndedRoutines frees the routine later.
  RoutinePromise* promise = promise_.Get();
  if (!promise || promise->isStopped) return;
  promise->isStopped = true;
  // Passes the stop on to a routine that this one waits for, and from there to further inner
  // routines.
  if (promise->currentWait) promise->currentWait->OnStopped();
}

// ---- the routines of the World ----

RoutineHandle RoutineList::Start(Component& owner, Routine routine) {
  if (!owner.Owner().IsShown()) {
    LogWarning("{} of \"{}\" is hidden: its routine does not start", owner.Type().name, owner.Owner().Name());
    return {};
  }
  // Takes the coroutine out of `routine`, whose destructor would otherwise destroy it. In the
  // hidden case above, that destructor frees the unstarted coroutine.
  const RoutinePromise::CoroutineHandle coroutine = std::exchange(routine.coroutine_, nullptr);
  RoutinePromise& promise = coroutine.promise();
  promise.owner = &owner;
  promise.previousRoutineOfOwner = owner.lastRoutine_;
  owner.lastRoutine_ = &promise;
  routines_.push_back(coroutine);
  const RoutineHandle handle(promise);
  // Comes last, because the code of the routine may itself start or stop routines of this owner.
  Resume(coroutine);
  return handle;
}

void RoutineList::Resume(RoutinePromise::CoroutineHandle routine) {
  RoutinePromise& promise = routine.promise();
  promise.isRunning = true;
  promise.currentWait = nullptr;
  routine.resume();
  promise.isRunning = false;
  // Lets ResumeReadyRoutines delay the first check of a wait to the next frame.
  promise.waitStartFrame = promise.owner->GetWorld().time.frameCount;
  if (routine.done()) promise.isStopped = true;
  hasAnyRoutineEnded_ |= promise.isStopped;
}

void RoutineList::ResumeReadyRoutines(World& world, RoutinePhase phase) {
  const bool isEndOfFrame = phase == RoutinePhase::EndOfFrame;
  // If a routine has ended, checks all routines again, because another routine may have waited for it.
  do {
    hasAnyRoutineEnded_ = false;
    // Uses an index and a fixed count, because a resumed routine may start others. They are
    // appended to `routines_`, which can move its elements, and this pass doesn't visit them.
    for (size_t i = 0, count = routines_.size(); i < count; ++i) {
      const RoutinePromise::CoroutineHandle routine = routines_[i];
      RoutinePromise& promise = routine.promise();
      if (promise.isStopped || promise.isRunning || !promise.currentWait) continue;
      if (promise.currentWait->IsCheckedAtEndOfFrame() != isEndOfFrame) continue;
      const bool hasWaitStartedInThisFrame = promise.waitStartFrame >= world.time.frameCount;
      // So a routine continues at most once per frame here, even if the loop repeats. The end of
      // the frame lacks this check, and therefore makes only one pass.
      if (hasWaitStartedInThisFrame && !isEndOfFrame) continue;
      if (promise.currentWait->IsOver(world)) Resume(routine);
    }
  } while (hasAnyRoutineEnded_ && !isEndOfFrame);
  FreeEndedRoutines();
}

void RoutineList::FreeEndedRoutines() {
  std::erase_if(routines_, [this](RoutinePromise::CoroutineHandle routine) {
    const RoutinePromise& promise = routine.promise();
    // A routine that was stopped by its own code stays in the list until it has suspended.
    const bool canBeFreed = promise.isStopped && !promise.isRunning;
    if (!canBeFreed) return false;
    // Removes the routine from the owner's linked list.
    RoutinePromise** linkToPromise = &promise.owner->lastRoutine_;
    while (*linkToPromise != &promise) linkToPromise = &(*linkToPromise)->previousRoutineOfOwner;
    *linkToPromise = promise.previousRoutineOfOwner;
    endedRoutines_.push_back(routine);
    return true;
  });
  // destroy() may start or stop other routines. So all changes of `routines_` must be complete here.
  while (!endedRoutines_.empty()) {
    const RoutinePromise::CoroutineHandle routine = endedRoutines_.back();
    endedRoutines_.pop_back();
    routine.destroy();
  }
}

void RoutineList::StopRoutinesOf(Component& owner) {
  // Needs no OnStopped calls: an inner routine is started on the same owner, so it is in this list
  // too. The owner must outlive the next FreeEndedRoutines, which changes its list.
  for (RoutinePromise* promise = owner.lastRoutine_; promise; promise = promise->previousRoutineOfOwner)
    promise->isStopped = true;
}

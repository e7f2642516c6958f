// The running game: its tree of objects, its time and its random generator. There is only one World at a time.
//
// PlayFrame runs one frame, in this order:
// - fixed steps, as many as fit into the time that has passed. Each of them updates the components, then moves the
//   bodies, and then emits `exited` and `entered` of the colliders.
// - the signal `inputPhaseStarted`
// - the phase Update, then the routines, then the phases AnimationUpdate, TweenUpdate and LateUpdate
// - the end of the frame: frees destroyed objects, then continues the routines that wait for EndOfFrame
//
// The World is drawn between two frames. Drawing changes nothing in the World.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/random.h"
#include "engine/world/object.h"

// The time of the World. Game seconds = real seconds * `scale`. If `scale` is 0, the game is paused: there are no fixed
// steps, and each frame has 0 game seconds.
struct Time {
  double real = 0, game = 0;   // real seconds and game seconds since the World was created
  float scale = 1;             // the speed of the game
  float step = 0.02f;          // the time between two fixed steps, in real seconds
  float frameSeconds = 0;      // the length of the current frame, in game seconds
  float realFrameSeconds = 0;  // the length of the current frame, in real seconds
  float secondsSinceStep = 0;  // game seconds since the last fixed step
  uint64_t frameCount = 0;     // the number of the current frame; the first frame has the number 1

  static constexpr float frameLength = 1 / 60.f;  // the length of a frame in PlayFor, in seconds
  // The maximum length of a frame, in seconds. If a frame takes longer, the game runs in slow motion.
  static constexpr float maxFrameSeconds = 0.1f;
};

// The two moments in each frame at which waiting routines can continue.
enum class RoutinePhase : uint8_t { AfterUpdatePhase, EndOfFrame };

// Runs the routines of all components. Defined in routine.cpp.
class RoutineList {
 public:
  RoutineHandle Start(Component& owner, Routine routine);
  void ResumeReadyRoutines(World& world, RoutinePhase phase);  // continues all routines whose wait is over
  void StopRoutinesOf(Component& owner);
  void FreeEndedRoutines();  // frees the memory of all routines that have ended

 private:
  void Resume(RoutinePromise::CoroutineHandle routine);
  std::vector<RoutinePromise::CoroutineHandle> routines_;  // in the order in which they were started
  std::vector<RoutinePromise::CoroutineHandle> endedRoutines_;
  bool hasAnyRoutineEnded_ = false;
};

class CollisionSystem;

class World {
 public:
  World();
  ~World();
  World(const World&) = delete;
  static World& Current();
  static bool Exists();

  Object& Root() { return *root_; }
  CollisionSystem& GetCollisionSystem() { return *collisionSystem_; }

  Time time;
  Random random;

  void PlayFrame(double realSeconds);  // runs one frame with the given length
  void PlayFor(double realSeconds);    // runs several frames of 1/60 s; for tests and tools

  // Emitted in each frame, before the phase `Update` begins. The class Input listens to this signal to handle taps and
  // keys.
  Signal<> inputPhaseStarted;

  // Calls OnPaused(paused) of all components. Must be called when the program is minimised (true) or restored (false).
  void NotifyPaused(bool paused);
  void Quit();           // calls OnQuitting of all components, and sets `hasQuit`
  bool hasQuit = false;  // if true, the game loop ends after the current frame

 private:
  friend class Object;
  friend class Component;
  struct PhaseList {
    std::vector<Component*> components;  // in the order in which they were added; null for removed components
    int removedCount = 0;
  };
  void AddToPhase(UpdatePhase phase, Component& component);
  void RemoveFromPhase(UpdatePhase phase, Component& component);
  template <class Call>
  void ForEachComponent(UpdatePhase phase, Call call);
  void RunFixedUpdate();
  void EndFrame();

  std::unique_ptr<CollisionSystem> collisionSystem_;
  EnumArray<UpdatePhase, PhaseList> phaseLists_;
  RoutineList routines_;
  std::vector<Object*> destroyedObjects_;
  double fixedStepAccumulator_ = 0;  // real seconds for which no fixed step has run yet
  Object* root_ = nullptr;
};

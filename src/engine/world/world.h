// The running game: its tree of objects, its time and its random generator. There is only one World at a time.
//
// The game loop has a fixed timestep. World::PlayFrame does the following, in this order: 1. fixed steps, as many as
// are due: components, then bodies, then `exited` and `entered` of the colliders 2. input 3. the update phases Frame,
// routines, ClipFrame, TweenFrame and LateFrame 4. the end of the frame: frees destroyed objects, then runs the
// routines that wait for the end of the frame Drawing happens between two frames and changes nothing in the World.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/random.h"
#include "engine/world/object.h"

// The time of the World, in real seconds and in game seconds, which are real seconds times `scale`. With a scale of 0
// the game is paused: frames continue with 0 game seconds, but there are no fixed steps. A fixed step takes `step` real
// seconds and moves the game forward by step * scale.
struct Time {
  double real = 0, game = 0;  // seconds since the World was created
  float scale = 1;
  float step = 0.02f;
  float frameSeconds = 0, realFrameSeconds = 0;  // the length of the current frame, in game and in real seconds
  float secondsSinceStep = 0;  // game seconds since the last fixed step; doesn't change while the game is paused
  uint64_t frameCount = 0;     // the number of frames, with the current one

  static constexpr float frameLength = 1 / 60.f;  // the length of the frames that Step() runs, in seconds
  // The maximum length of a frame in seconds; after a longer delay the game slows down.
  static constexpr float maxFrameSeconds = 0.1f;
};

// Runs the routines of all components. Defined in routine.cpp.
class RoutineList {
 public:
  RoutineHandle Start(Component& owner, Routine routine);
  void Run(World& world, bool endOfFrame);
  void End(Component& owner);
  void FreeEnded();  // frees the routines that have ended

 private:
  void Resume(RoutinePromise::CoroutineHandle routine);
  std::vector<RoutinePromise::CoroutineHandle> routines_;  // in the order in which they were started
  std::vector<RoutinePromise::CoroutineHandle> ended_;
  bool hasAnyEnded_ = false;
};

class Overlaps;

class World {
 public:
  World();
  ~World();
  World(const World&) = delete;
  static World& Current();
  static bool Exists();

  Object& Root() { return *root_; }
  Overlaps& GetOverlaps() { return *overlaps_; }

  Time time;
  Random random;

  // Runs the game for this many real seconds, in frames of 1/60 s. For tests and tools.
  void PlayFor(double seconds);
  // Runs one frame of this length, in real seconds.
  void PlayFrame(double realSeconds);

  // Emitted once in each frame, before the components are updated. Input listens to it to dispatch taps and keys.
  Signal<> input;

  // Must be called when the program is minimised (true) or restored (false); calls OnPaused of all components.
  void Pause(bool paused);
  void Quit();  // calls OnQuitting of all components; then the program's loop ends, because hasQuit is true
  bool hasQuit = false;

 private:
  friend class Object;
  friend class Component;
  struct PhaseList {
    std::vector<Component*> components;  // in the order in which they were shown; null for removed components
    int removedCount = 0;
  };
  void AddToPhase(UpdatePhase phase, Component& component);
  void RemoveFromPhase(UpdatePhase phase, Component& component);
  template <class Call>
  void ForEachComponent(UpdatePhase phase, Call call);
  void FixedStep();
  void EndFrame();

  std::unique_ptr<Overlaps> overlaps_;
  EnumArray<UpdatePhase, PhaseList> phaseLists_;
  RoutineList routines_;
  std::vector<Object*> destroyedObjects_;
  double unsteppedSeconds_ = 0;
  Object* root_ = nullptr;
};

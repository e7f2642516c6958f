// The running world: the tree of objects, its time and its random numbers. There is one world at a time.
//
// The game loop has a fixed timestep. A frame does this, in order: the fixed steps that are due (components step,
// bodies move, overlaps are compared, exits and enters are reported) - input - frames - routines - clips and their
// events - tweens - late frames - end of frame (destroyed objects are freed, then routines run that wait for the end of
// the frame). Drawing happens between frames and changes nothing in the world.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/random.h"
#include "engine/world/object.h"

// Real seconds, and game seconds, which are real seconds times `scale`. With a scale of 0 the game is paused: frames go
// on with 0 game seconds, and there are no fixed steps. A fixed step takes `step` real seconds and advances the game by
// step * scale.
struct Time {
  double real = 0, game = 0;  // since the world began
  float scale = 1;
  float step = 0.02f;
  float frame = 0, realFrame = 0;  // the length of this frame
  float sinceStep = 0;             // game seconds that no fixed step has covered yet; held in a pause
  uint64_t frames = 0;             // frames begun so far

  static constexpr float frameLength = 1 / 60.f;  // the length of frames that Step() plays
  static constexpr float longestFrame = 0.1f;     // after a longer delay, the window plays a frame of this length
};

// Runs the routines of all components. Defined in routine.cpp.
class RoutineList {
 public:
  RoutineHandle Start(Component& owner, Routine routine);
  void Run(World& world, bool endOfFrame);
  void End(Component& owner);
  void Sweep();  // frees those that have ended

 private:
  void Resume(RoutinePromise::Self routine);
  std::vector<RoutinePromise::Self> routines_;  // in the order in which they began
  std::vector<RoutinePromise::Self> ended_;
  bool someEnded_ = false;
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

  // Plays the game for a number of real seconds, in frames of 1/60 s.
  void Step(double seconds);
  // Plays one frame of this length in real seconds.
  void Frame(double realSeconds);

  // Sent once a frame, at the time for input. What delivers taps and keys listens to it.
  Signal<> input;

  void Pause(bool paused);  // the program was minimised or restored: calls OnPaused of every component
  void Quit();              // calls OnQuitting of every component; then `hasQuit` ends the program's loop
  bool hasQuit = false;

 private:
  friend class Object;
  friend class Component;
  struct PhaseList {
    std::vector<Component*> components;  // in the order in which they were shown; null where one was removed
    int holes = 0;
  };
  void Enter(Walk walk, Component& component);
  void Leave(Walk walk, Component& component);
  template <class Call>
  void Each(Walk walk, Call call);
  void FixedStep();
  void EndFrame();

  std::unique_ptr<Overlaps> overlaps_;
  PerMember<Walk, PhaseList> walks_;
  RoutineList routines_;
  std::vector<Object*> dead_;
  double stepsDue_ = 0;
  Object* root_ = nullptr;
};

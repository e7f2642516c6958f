// One running world: the tree of objects, its time and its chance. There is one world at a time.
//
// Its game loop has a fixed timestep. A frame: the steps that are due (components step, bodies move, overlaps are
// compared, exits and enters are told) - input - frames - routines - clips and their events - tweens - late frames -
// end of frame (deaths, then routines that wait for it). Drawing happens between frames and only reads.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/random.h"
#include "engine/world/object.h"

// Real seconds, and game seconds, which are real ones times the scale. Scale 0 is a pause: frames go on with 0 game
// seconds, and no fixed steps come. A fixed step takes `step` real seconds and advances the game by step * scale.
struct Time {
  double real = 0, game = 0;  // since the world began
  float scale = 1;
  float step = 0.02f;
  float frame = 0, realFrame = 0;  // the length of this frame
  uint64_t frames = 0;             // begun so far

  static constexpr float frameLength = 1 / 60.f;  // of the frames that Step() runs
  static constexpr float longestFrame = 0.1f;     // a window that was busy longer goes on as if it had been this
};

class RoutineList {
 public:
  RoutineHandle Start(Component& owner, Routine routine);
  void Run(World& world, bool endOfFrame);
  void End(Component& owner);
  void Sweep();  // frees what has ended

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

  // Plays the game for some real seconds, in frames of 1/60 s.
  void Step(double seconds);
  // Plays one frame of this many real seconds.
  void Frame(double realSeconds);

  // Told in its place of the frame: whoever hands out taps and keys listens here.
  Signal<> input;

  void Pause(bool paused);  // the program was minimised or came back: tells every component
  void Quit();              // tells every component; then `hasQuit` ends the program's loop
  bool hasQuit = false;

 private:
  friend class Object;
  friend class Component;
  struct WalkList {
    std::vector<Component*> components;  // in the order in which they were shown; null where one left
    int holes = 0;
  };
  void Enter(Walk walk, Component& component);
  void Leave(Walk walk, Component& component);
  template <class Call>
  void Each(Walk walk, Call call);
  void FixedStep();
  void EndFrame();

  std::unique_ptr<Overlaps> overlaps_;
  PerMember<Walk, WalkList> walks_;
  RoutineList routines_;
  std::vector<Object*> dead_;
  double stepsDue_ = 0;
  Object* root_ = nullptr;
};

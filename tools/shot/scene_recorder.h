// Plays a world for the tools that take pictures of it. A simulated finger touches the world at given times, and
// pictures are taken between two frames.
//
//   SceneRecorder recorder(world, {540, 960});
//   recorder.Add({.from = "Start_Button", .time = 0.2});
//   if (const std::string error = recorder.PlayUntil(1); !error.empty()) ...
//   SavePictureOrGetError(recorder.Draw(), "start.png");
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/view/window.h"
#include "engine/world/world.h"

// A tap or a drag. A position is the name of a widget, or a pixel of the picture such as 270,600. A dragged finger
// arrives after 0.4 seconds and is lifted 0.1 seconds later.
struct SimulatedTouch {
  std::string from, to;  // `to` is empty for a tap
  double time = 0.2;
  // Reads the value of an option: POSITION@2, or FROM:TO@2 for --drag. Ends the program if the value is invalid.
  static SimulatedTouch Read(std::string_view option, std::string_view text);
  double End() const { return time + (to.empty() ? 0 : 0.5); }
};

class SceneRecorder {
 public:
  explicit SceneRecorder(World& world, Vec2 size, Color background = {0x9b, 0xcc, 0x68, 255});

  // All times are in seconds since this object was created.
  double GetTime() const { return world_.time.real - startTime_; }
  void Add(const SimulatedTouch& touch);
  std::string PlayUntil(double time);  // returns an error if a widget couldn't be touched, or ""

  Pixels Draw(bool hasOutlines = false);                    // draws the outlines of outlines.h in front of the picture
  static Pixels Join(const std::vector<Pixels>& pictures);  // puts pictures side by side

 private:
  using TimedAction = std::function<std::string()>;
  void AddAction(double time, TimedAction action);
  void Advance(double time);
  static std::optional<Vec2> FindPixel(const std::string& position);

  World& world_;
  MemoryScreen screen_;
  Color background_;
  double startTime_;
  std::vector<std::pair<double, TimedAction>> timedActions_;  // sorted by time
};

// Plays a world for the tools that draw it: a finger touches it at its times, and pictures are taken between frames.
//
//   Film film(world, {540, 960});
//   film.Add({.from = "Start_Button", .time = 0.2});
//   if (const std::string error = film.PlayUntil(1); !error.empty()) ...
//   SavePicture(film.Draw(), "start.png");
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/view/window.h"
#include "engine/world/world.h"

// A place is a widget, or a pixel of the picture as 270,600. A finger that is dragged from one to another arrives after
// 0.4 seconds, and lets go a little later.
struct Touching {
  std::string from, to;  // without an end it is a tap
  double time = 0.2;
  static Touching Read(std::string_view option, std::string_view text);  // as PLACE@2; FROM:TO@2 for --drag
  double End() const { return time + (to.empty() ? 0 : 0.5); }
};

class SceneRecorder {
 public:
  explicit SceneRecorder(World& world, Vec2 size, Color back = {0x9b, 0xcc, 0x68, 255});

  // All times count in seconds from when the film began.
  double Now() const { return world_.time.real - start_; }
  void Add(const Touching& touch);
  std::string PlayUntil(double moment);  // answers what couldn't be touched, or ""

  Pixels Draw(bool hasOutlines = false);                    // outlines.h
  static Pixels Join(const std::vector<Pixels>& pictures);  // side by side

 private:
  using TimedAction = std::function<std::string()>;
  void Put(double time, TimedAction deed);
  void Pass(double moment);
  static std::optional<Vec2> PixelOf(const std::string& place);

  World& world_;
  MemoryScreen screen_;
  Color back_;
  double start_;
  std::vector<std::pair<double, TimedAction>> timedActions_;  // by time
};

// The program's window: portrait, resizable, sharp on any display. It brings taps, keys and typed text to Input, keeps
// the time of frames, and tells the world when it is minimised or closed.
//
//   Window window("Title");
//   while (window.NextFrame()) {
//     World::Current().Frame(window.Seconds());
//     window.Draw(World::Current());
//   }
//
// A MemoryScreen draws the same without any display.
#pragma once

#include <SDL2/SDL_render.h>

#include <functional>
#include <memory>
#include <string>

#include "engine/draw/painter_screen.h"

class World;
union SDL_Event;

class Window {
 public:
  explicit Window(const std::string& title);
  ~Window();
  Window(const Window&) = delete;

  const std::string& Error() const { return error_; }  // why there is none; "" if all is well

  bool NextFrame();                            // waits until it is time; false when the program ends
  double Seconds() const { return seconds_; }  // since the frame before
  void Draw(World& world);

 private:
  void Handle(const SDL_Event& event);
  void Resized();
  void FollowFocus();
  Vec2 ToPixels(float x, float y) const;

  std::string error_;
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;
  std::unique_ptr<ScreenPainter> painter_;
  std::vector<int64_t> fingers_;  // by the number that the game knows
  uint64_t lastFrame_ = 0;
  double seconds_ = 0, shortestFrame_ = 0;
  bool isMinimised_ = false, isTyping_ = false, closes_ = false;
};

// Draws into memory, by the graphics library where there is one. Software draws without it: slower, but it starts at
// once.
class MemoryScreen {
 public:
  explicit MemoryScreen(Vec2 size, bool software = false);
  ~MemoryScreen();
  MemoryScreen(const MemoryScreen&) = delete;

  // Calls `draw` until all pictures that it needs are there.
  Pixels Draw(const std::function<void(Painter&)>& draw, Color background = {});
  // The same without fetching the picture, as a window does; returns when it is drawn.
  void Show(const std::function<void(Painter&)>& draw, Color background = {});
  ScreenPainter& GetPainter() { return *painter_; }

 private:
  bool hasVideo_ = false;
  SDL_Window* window_ = nullptr;
  SDL_Surface* surface_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;
  std::unique_ptr<ScreenPainter> painter_;
};

std::string SavePicture(const Pixels& pixels, const std::string& path);  // a PNG; answers an error, or ""

// The program's window: portrait, resizable, sharp on any display. It brings taps, keys and typed text to Input, keeps
// the time of frames, and tells the world when it is minimised or closed, be it by its button or by the end of the
// player's session. A graphics card draws it, or, where there is none, the processor.
//
//   Window window("Title", "icon/star");
//   while (window.NextFrame()) {
//     World::Current().Frame(window.Seconds());
//     window.Draw(World::Current());
//   }
//
// A MemoryScreen draws the same without any display.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/draw/painter_memory.h"
#include "engine/draw/painter_screen.h"
#include "engine/view/kept_keys.h"

class World;
struct SDL_Window;
union SDL_Event;

class Window {
 public:
  Window(const std::string& title, const std::string& icon);  // a picture's name, for the desktop's bars
  ~Window();
  Window(const Window&) = delete;

  const std::string& Error() const { return error_; }  // why there is none; "" if all is well

  bool NextFrame();                            // waits until it is time; false when the program ends
  double Seconds() const { return seconds_; }  // since the frame before
  void Draw(World& world);

 private:
  bool OpenOnCard(const std::string& title, const SDL_Rect& place, bool mayBeEmulated);
  bool OpenInMemory(const std::string& title, const SDL_Rect& place);
  void Close();
  bool TakeSurface();
  void Handle(const SDL_Event& event);
  void Resized();
  void SetMinimised(bool isMinimised);
  void FollowFocus();
  Vec2 ToPixels(float x, float y) const;

  std::string error_;
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;  // of the card; null if the processor draws
  std::unique_ptr<PaintTarget> target_;
  std::unique_ptr<ScreenPainter> painter_;
  std::vector<int64_t> fingers_;  // by the number that the game knows
  KeptKeys keptKeys_;
  uint64_t lastFrame_ = 0;
  double seconds_ = 0, frameLength_ = 0, late_ = 0;
  double patience_ = 1e9;  // seconds that pictures which are missing may hold up the screen
  bool isPaced_ = false;   // the display itself waits until it is time for the next frame
  bool isMinimised_ = false, isTyping_ = false, closes_ = false;
};

// Tells the player why there is no game, in a small window, and waits until he closes it. Needs no assets. The window
// library has boxes of its own, but without Hangul, and on many desktops none at all. Nothing without a display.
void ShowMessage(const std::string& title, const std::string& icon, std::string_view text);

// Draws into memory. For comparing, also as a window with a graphics card does, if the graphics library is there.
class MemoryScreen {
 public:
  enum class DrawnBy { Processor, Card };
  explicit MemoryScreen(Vec2 size, DrawnBy by = DrawnBy::Processor);
  ~MemoryScreen();
  MemoryScreen(const MemoryScreen&) = delete;

  const std::string& Error() const { return error_; }  // why there is none; "" if all is well

  // Calls `draw` until all pictures that it needs are there.
  Pixels Draw(const std::function<void(Painter&)>& draw, Color background = {});
  // The same without fetching the picture, as a window does. False if it looks as before.
  bool Show(const std::function<void(Painter&)>& draw, Color background = {});
  ScreenPainter& GetPainter() { return *painter_; }
  PaintTarget& Target() { return *target_; }

 private:
  std::string error_;
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;
  std::vector<uint32_t> pixels_;
  std::unique_ptr<PaintTarget> target_;
  std::unique_ptr<ScreenPainter> painter_;
};

std::string SavePicture(const Pixels& pixels, const std::string& path);  // a PNG; answers an error, or ""

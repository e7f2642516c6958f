// The program's window: portrait, resizable, sharp on any display. It sends taps, keys and typed text to Input, times
// the frames, and tells the world when it is minimised or closed, also when the user logs out. It is drawn by the
// graphics card, or by the processor if there is none.
//
//   Window window("Title", "icon/star");
//   while (window.NextFrame()) {
//     World::Current().Frame(window.Seconds());
//     window.Draw(World::Current());
//   }
//
// A MemoryScreen draws the same without a display.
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
  Window(const std::string& title, const std::string& icon);  // `icon` is the name of a picture
  ~Window();
  Window(const Window&) = delete;

  const std::string& Error() const { return error_; }  // why it could not be opened, or ""

  bool NextFrame();                            // waits for the next frame; false when the program ends
  double Seconds() const { return seconds_; }  // since the last frame
  void Draw(World& world);

 private:
  bool OpenWithGpu(const std::string& title, const SDL_Rect& place, bool mayBeEmulated);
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
  SDL_Renderer* renderer_ = nullptr;  // null if the processor draws
  std::unique_ptr<PaintTarget> target_;
  std::unique_ptr<ScreenPainter> painter_;
  std::vector<int64_t> fingers_;  // SDL's ids, by the finger's number in the game
  LostKeys lostKeys_;
  uint64_t lastFrame_ = 0;
  double seconds_ = 0, frameLength_ = 0, late_ = 0;
  double pictureTimeout_ = 1e9;  // how many seconds a frame may wait for missing pictures
  bool isPaced_ = false;         // the display waits for the next frame (vertical sync)
  bool isMinimised_ = false, isTyping_ = false, closes_ = false;
};

// Shows an error in a small window, and waits until the player closes it. It needs no assets. SDL's own message boxes
// lack Hangul, and don't work on many desktops. Does nothing without a display.
void ShowMessage(const std::string& title, const std::string& icon, std::string_view text);

// Draws into memory. For comparisons it can also draw as a window does with a graphics card, if the graphics library is
// there.
class MemoryScreen {
 public:
  enum class DrawnBy { Processor, Gpu };
  explicit MemoryScreen(Vec2 size, DrawnBy by = DrawnBy::Processor);
  ~MemoryScreen();
  MemoryScreen(const MemoryScreen&) = delete;

  const std::string& Error() const { return error_; }  // why it could not be opened, or ""

  // Calls `draw` repeatedly until all pictures are ready.
  Pixels Draw(const std::function<void(Painter&)>& draw, Color background = {});
  // The same, but without returning the pixels, as a window does. False if nothing has changed.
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

std::string SavePicture(const Pixels& pixels, const std::string& path);  // writes a PNG; returns an error, or ""

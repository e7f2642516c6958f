// The program's window. It sends taps, keys and typed text to Input, and controls the frame rate. It pauses the world
// while the window is minimised, and ends the world when the window is closed or the user logs out. The graphics card
// draws the window, or the CPU if there is no graphics card.
//
//   Window window("Title", "icon/star");
//   while (window.NextFrame()) {
//     World::Current().PlayFrame(window.Seconds());
//     window.Draw(World::Current());
//   }
//
// A MemoryScreen draws the same frames without a display.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/draw/painter_memory.h"
#include "engine/draw/painter_screen.h"
#include "engine/view/lost_keys.h"

class World;
struct SDL_Window;
union SDL_Event;

class Window {
 public:
  Window(const std::string& title, const std::string& icon);  // `icon` is the name of a picture
  ~Window();
  Window(const Window&) = delete;

  const std::string& Error() const { return error_; }  // the reason if the window couldn't be opened, or ""

  bool NextFrame();                            // waits for the next frame; returns false when the program ends
  double Seconds() const { return seconds_; }  // real seconds since the last frame
  void Draw(World& world);

 private:
  bool OpenWithGpu(const std::string& title, const SDL_Rect& area, bool mayBeEmulated);
  bool OpenWithoutGpu(const std::string& title, const SDL_Rect& area);
  void Close();
  bool AttachWindowSurface();
  void HandleEvent(const SDL_Event& event);
  void OnResized();
  void SetMinimised(bool isMinimised);
  void UpdateTextInput();
  Vec2 WindowPointToPixels(float x, float y) const;

  std::string error_;
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;  // null if the CPU draws the window
  std::unique_ptr<PaintTarget> paintTarget_;
  std::unique_ptr<ScreenPainter> painter_;
  std::vector<int64_t> fingers_;  // SDL's finger ids; the index is the finger's number in the game
  LostKeys lostKeys_;
  uint64_t lastFrameTicks_ = 0;    // SDL_GetPerformanceCounter() at the last frame
  double seconds_ = 0;             // real seconds since the last frame
  double targetFrameSeconds_ = 0;  // the wanted length of a frame, in seconds
  double sleepExcess_ = 0;         // the seconds by which the last sleep was too long
  double pictureTimeout_ = 1e9;    // the seconds that the next frame may wait for missing pictures
  bool isVsyncWaiting_ = false;    // whether the display limits the frame rate (vertical sync)
  bool isMinimised_ = false, isTyping_ = false, isClosing_ = false;
};

// Shows an error in a small window, and waits until the player closes the window.
void ShowMessage(const std::string& title, const std::string& icon, std::string_view text);

// Draws frames without a window. Normally, the CPU draws them. DrawnBy::Gpu is for tests.
class MemoryScreen {
 public:
  enum class DrawnBy { Processor, Gpu };
  explicit MemoryScreen(Vec2 size, DrawnBy by = DrawnBy::Processor);
  ~MemoryScreen();
  MemoryScreen(const MemoryScreen&) = delete;

  const std::string& Error() const { return error_; }  // the reason if the graphics library couldn't be used, or ""

  // Draws a frame by calling `draw`, and returns the frame's pixels. Repeats this until no pictures are missing.
  Pixels ShowAndReadPixels(const std::function<void(Painter&)>& draw, Color background = {});
  // Draws a frame by calling `draw`. Returns false if nothing has changed since the last frame.
  bool Show(const std::function<void(Painter&)>& draw, Color background = {});
  ScreenPainter& GetPainter() { return *painter_; }
  PaintTarget& GetTarget() { return *paintTarget_; }

 private:
  std::string error_;
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;
  std::vector<uint32_t> pixels_;
  std::unique_ptr<PaintTarget> paintTarget_;
  std::unique_ptr<ScreenPainter> painter_;
};

// Writes a PNG file. Returns "" on success.
std::string SavePictureOrGetError(const Pixels& pixels, const std::string& path);

#include "engine/view/window.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_image.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

namespace {
constexpr Color betweenThings{0x3b, 0x2a, 0x20, 255};  // what nothing covers

bool IsInMemory(std::string_view driver) { return driver == "offscreen" || driver == "dummy"; }

// Graphics drivers keep a cache of their own, and on a full disk some of them crash over it.
void SpareFullDisk() {
  std::error_code error;
  const auto disk = std::filesystem::space(CacheFolder(), error);
  if (!error && disk.available < 8 << 20) setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
}

// One of the display libraries complains on the console when it isn't told this folder, whichever display there is.
bool StartVideo() {
  constexpr const char* name = "XDG_RUNTIME_DIR";
  const char* folder = getenv(name);
  const bool isMissing = !folder || *folder != '/';
  if (isMissing) setenv(name, "/", 1);
  const bool works = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (isMissing) unsetenv(name);  // others look elsewhere then
  return works;
}
}  // namespace

Window::Window(const std::string& title) {
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
  SpareFullDisk();
  if (!StartVideo()) {
    error_ = SDL_GetError();
    return;
  }
  const char* wanted = SDL_GetHint(SDL_HINT_VIDEODRIVER);  // or the variable of that name
  const char* driver = SDL_GetCurrentVideoDriver();
  if (driver && IsInMemory(driver) && !(wanted && IsInMemory(wanted))) {
    error_ = "there is no display";
    return;
  }

  SDL_Rect desktop{0, 0, 1080, 1920};
  SDL_GetDisplayUsableBounds(0, &desktop);
  const int height = std::min({desktop.h * 9 / 10, desktop.w * 16 / 9, 1920});
  window_ = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, height * 9 / 16, height,
                             SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_PRESENTVSYNC);
  if (!renderer_) {
    error_ = SDL_GetError();
    return;
  }
  SDL_SetWindowMinimumSize(window_, 270, 360);
  SDL_StopTextInput();
  // Making the renderer may hide the window and show it again: that is no pause.
  SDL_PumpEvents();
  SDL_FlushEvent(SDL_WINDOWEVENT);
  painter_ = std::make_unique<ScreenPainter>(renderer_);
  Resized();
}

Window::~Window() {
  painter_ = nullptr;
  if (renderer_) SDL_DestroyRenderer(renderer_);
  if (window_) SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::Resized() {
  int width = 0, height = 0;
  SDL_GetRendererOutputSize(renderer_, &width, &height);
  if (width > 0 && height > 0) Screen::Get().size = {float(width), float(height)};

  // About 60 frames a second: on a faster display that is one in so many of its own.
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window_)), &mode);
  const double rate = mode.refresh_rate > 0 ? mode.refresh_rate : 60;
  shortestFrame_ = std::max(1.0, std::floor(rate / 60 + 0.1)) / rate - 0.002;
}

Vec2 Window::ToPixels(float x, float y) const {
  int width = 1, height = 1;
  SDL_GetWindowSize(window_, &width, &height);
  const Vec2 size = Screen::Get().size;
  return {x * size.x / float(width), size.y - y * size.y / float(height)};
}

void Window::Handle(const SDL_Event& event) {
  Input& input = Input::Get();
  const auto point = [&](PointerPhase phase, Vec2 pixel, int finger) {
    input.Post(PointerEvent{phase, pixel, finger});
  };
  switch (event.type) {
    case SDL_QUIT: closes_ = true; break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) Resized();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) input.CancelAll();
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED || event.window.event == SDL_WINDOWEVENT_HIDDEN) {
        if (!std::exchange(isMinimised_, true)) World::Current().Pause(true);
      }
      if (event.window.event == SDL_WINDOWEVENT_RESTORED || event.window.event == SDL_WINDOWEVENT_SHOWN) {
        if (std::exchange(isMinimised_, false)) World::Current().Pause(false);
      }
      break;

    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (event.button.button == SDL_BUTTON_LEFT)
        point(event.type == SDL_MOUSEBUTTONDOWN ? PointerPhase::Down : PointerPhase::Up,
              ToPixels(float(event.button.x), float(event.button.y)), 0);
      break;
    case SDL_MOUSEMOTION:
      if (event.motion.state & SDL_BUTTON_LMASK)
        point(PointerPhase::Move, ToPixels(float(event.motion.x), float(event.motion.y)), 0);
      break;

    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      const int64_t id = event.tfinger.fingerId;
      auto finger = std::find(fingers_.begin(), fingers_.end(), id);
      if (finger == fingers_.end()) {
        if (event.type != SDL_FINGERDOWN) break;
        finger = std::find(fingers_.begin(), fingers_.end(), -1);  // the number of one that has left
        if (finger == fingers_.end()) finger = fingers_.insert(finger, id);
        *finger = id;
      }
      const Vec2 size = Screen::Get().size;
      point(event.type == SDL_FINGERDOWN ? PointerPhase::Down
            : event.type == SDL_FINGERUP ? PointerPhase::Up
                                         : PointerPhase::Move,
            {event.tfinger.x * size.x, size.y - event.tfinger.y * size.y}, int(finger - fingers_.begin()));
      if (event.type == SDL_FINGERUP) *finger = -1;
      break;
    }

    case SDL_KEYDOWN:
      input.Post(KeyEvent{event.key.keysym.sym, (event.key.keysym.mod & KMOD_CTRL) != 0,
                          (event.key.keysym.mod & KMOD_SHIFT) != 0, event.key.repeat != 0});
      break;
    case SDL_MOUSEWHEEL: {
      int x = 0, y = 0;
      SDL_GetMouseState(&x, &y);
      input.Post(WheelEvent{ToPixels(float(x), float(y)), {event.wheel.preciseX, event.wheel.preciseY}});
      break;
    }
    case SDL_TEXTINPUT: input.PostText(event.text.text); break;
    case SDL_TEXTEDITING: input.PostComposition(event.edit.text); break;
  }
}

// The player types while a widget wants it; an input method shows its choices beside that widget.
void Window::FollowFocus() {
  const Touch* focus = Input::Get().Focus();
  if (focus) {
    const Box& box = focus->GetBox();
    const Vec2 low = box.ToScreen(box.Area().min), high = box.ToScreen(box.Area().max), size = Screen::Get().size;
    int width = 1, height = 1;
    SDL_GetWindowSize(window_, &width, &height);
    const float unit = float(width) / size.x;
    const SDL_Rect area{int(low.x * unit), int((size.y - high.y) * unit), int((high.x - low.x) * unit),
                        int((high.y - low.y) * unit)};
    SDL_SetTextInputRect(&area);
  }
  if (isTyping_ == (focus != nullptr)) return;
  isTyping_ = focus != nullptr;
  isTyping_ ? SDL_StartTextInput() : SDL_StopTextInput();
}

bool Window::NextFrame() {
  FollowFocus();
  SDL_Event event;
  do {
    if (isMinimised_ && !closes_ && SDL_WaitEventTimeout(&event, 500)) Handle(event);
    while (SDL_PollEvent(&event)) Handle(event);
    if (closes_ && !World::Current().hasQuit) World::Current().Quit();
    if (World::Current().hasQuit) return false;
  } while (isMinimised_);

  // The display sets the pace; where it doesn't, or is much faster, this does.
  const double second = double(SDL_GetPerformanceFrequency());
  const auto passed = [&] { return double(SDL_GetPerformanceCounter() - lastFrame_) / second; };
  while (lastFrame_ && passed() < shortestFrame_)
    SDL_Delay(uint32_t(std::max(1.0, (shortestFrame_ - passed()) * 1000)));
  seconds_ = lastFrame_ ? std::min(passed(), double(Time::longestFrame)) : Time::frameLength;
  lastFrame_ = SDL_GetPerformanceCounter();
  return true;
}

void Window::Draw(World& world) {
  // Later, single pictures may come a frame after they are needed; a screen does not begin half empty.
  bool isWhole = false;
  while (!isWhole) {
    painter_->Begin(betweenThings);
    DrawWorld(world, *painter_);
    isWhole = painter_->End() || !painter_->IsFresh();
    if (!isWhole) painter_->WaitForPictures();
  }
  SDL_RenderPresent(renderer_);
}

// ---- without a display ----

MemoryScreen::MemoryScreen(Vec2 size, bool software) {
  const int width = int(size.x), height = int(size.y);
  if (!software) {
    SpareFullDisk();
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    hasVideo_ = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    if (hasVideo_) window_ = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_ACCELERATED);
    if (!renderer_) LogWarning("drawing without the graphics library, which is slow: {}", SDL_GetError());
  }
  if (!renderer_) {
    surface_ = SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_RGBA32);
    renderer_ = SDL_CreateSoftwareRenderer(surface_);
  }
  painter_ = std::make_unique<ScreenPainter>(renderer_);
}

MemoryScreen::~MemoryScreen() {
  painter_ = nullptr;
  SDL_DestroyRenderer(renderer_);
  if (window_) SDL_DestroyWindow(window_);
  SDL_FreeSurface(surface_);
  if (hasVideo_) SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void MemoryScreen::Show(const std::function<void(Painter&)>& draw, Color background) {
  do {
    painter_->WaitForPictures();
    painter_->Begin(background);
    draw(*painter_);
  } while (!painter_->End());
  const SDL_Rect corner{0, 0, 1, 1};
  uint32_t pixel;  // must wait for all that lies behind it
  SDL_RenderReadPixels(renderer_, &corner, SDL_PIXELFORMAT_RGBA32, &pixel, 4);
}

Pixels MemoryScreen::Draw(const std::function<void(Painter&)>& draw, Color background) {
  Show(draw, background);
  const int width = int(painter_->ScreenSize().x), height = int(painter_->ScreenSize().y);
  Pixels pixels{width, height, std::vector<uint32_t>(size_t(width) * size_t(height))};
  if (SDL_RenderReadPixels(renderer_, nullptr, SDL_PIXELFORMAT_RGBA32, pixels.data.data(), width * 4) != 0)
    LogError("no picture: {}", SDL_GetError());
  return pixels;
}

std::string SavePicture(const Pixels& pixels, const std::string& path) {
  SDL_Surface* surface =
      SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(pixels.data.data()), pixels.width, pixels.height, 32,
                                         pixels.width * 4, SDL_PIXELFORMAT_RGBA32);
  const bool isSaved = surface && IMG_SavePNG(surface, path.c_str()) == 0;
  SDL_FreeSurface(surface);
  return isSaved ? "" : SDL_GetError();
}

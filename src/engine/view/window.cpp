#include "engine/view/window.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_image.h>
#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <thread>

#include "engine/base/log.h"
#include "engine/draw/painter_card.h"
#include "engine/files/folders.h"
#include "engine/view/screen_saver.h"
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

// Says what holds for each of the program's windows, and looks for a display.
bool StartVideo(const std::string& title) {
  SpareFullDisk();
  for (const char* className : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
    setenv(className, title.c_str(), 0);  // by which desktops name and group windows
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");            // a click that comes from another window counts
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // the desktop keeps its effects
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");             // until there is a game to be seen
  // One of the display libraries complains on the console when it isn't told this folder, whichever display there is.
  constexpr const char* name = "XDG_RUNTIME_DIR";
  const char* folder = getenv(name);
  const bool isMissing = !folder || *folder != '/';
  if (isMissing) setenv(name, "/", 1);
  const bool works = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (isMissing) unsetenv(name);  // others look elsewhere then
  return works;
}

// What the files of devices say: asking the graphics library takes longer than opening the window.
bool MayHaveGpu() {
  return std::ranges::any_of(std::array{"/dev/dri", "/dev/nvidiactl", "/dev/dxg"}, [](const char* device) {
    std::error_code error;
    return std::filesystem::exists(device, error);
  });
}

// Whether the processor does the work of the card: our own drawing is faster.
bool IsEmulated(SDL_Renderer* renderer) {
  SDL_RendererInfo info;
  if (SDL_GetRendererInfo(renderer, &info) != 0 || info.flags & SDL_RENDERER_SOFTWARE) return true;
  using Ask = const char* (*)(unsigned);
  constexpr unsigned whoDraws = 0x1f01;
  const Ask ask = std::string_view(info.name).starts_with("opengl")
                      ? reinterpret_cast<Ask>(SDL_GL_GetProcAddress("glGetString"))
                      : nullptr;
  const char* name = ask ? ask(whoDraws) : nullptr;
  return name && (std::strstr(name, "llvmpipe") || std::strstr(name, "softpipe") || std::strstr(name, "swrast"));
}

// Whether the display has memory in our colours behind its windows. Many of 16 bits don't, and Wayland has none at all.
bool HasWindowMemory() {
  SDL_DisplayMode mode{};
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  return (driver == "x11" || IsInMemory(driver)) && SDL_GetDesktopDisplayMode(0, &mode) == 0 &&
         (mode.format == SDL_PIXELFORMAT_RGB888 || mode.format == SDL_PIXELFORMAT_ARGB8888);
}

// The surface shows the picture's own memory.
SDL_Surface* AsSurface(const Pixels& pixels) {
  return SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(pixels.data.data()), pixels.width, pixels.height, 32,
                                            pixels.width * 4, SDL_PIXELFORMAT_RGBA32);
}

void SetIcon(SDL_Window* window, const std::string& name) {
  const std::optional<ArtSource> art = FindArt(name);
  if (!art) return;
  const Pixels pixels = MakePixels(name, *art, 1, false);
  SDL_Surface* surface = AsSurface(pixels);
  SDL_SetWindowIcon(window, surface);
  SDL_FreeSurface(surface);
}

// ---- the end from outside ----

volatile std::sig_atomic_t isSentAway = 0;

// When the terminal is closed, the player logs out or somebody stops the program, that closes the window, too, and
// nothing is lost.
void HeedEndOfSession() {
  for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
    struct sigaction before {};
    sigaction(signal, nullptr, &before);
    if (before.sa_handler != SIG_IGN) std::signal(signal, [](int) { isSentAway = 1; });  // else it was told to stay
  }
  std::signal(SIGPIPE, SIG_IGN);  // whoever read our messages may be gone first

  // When the X server is gone before the game is, as at some log-outs, Xlib calls this handler and then exit(): the
  // main loop never runs again. So the game is told here that it ends, and saves.
  using Handler = int (*)(void* display);
  if (void* set = dlsym(RTLD_DEFAULT, "XSetIOErrorHandler"))
    reinterpret_cast<Handler (*)(Handler)>(set)([](void*) {
      if (World::Exists() && !World::Current().hasQuit) World::Current().Quit();
      return 0;
    });
}
}  // namespace

Window::Window(const std::string& title, const std::string& icon) {
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
  if (!StartVideo(title)) {
    error_ = SDL_GetError();
    return;
  }
  const char* wanted = SDL_GetHint(SDL_HINT_VIDEODRIVER);  // or the variable of that name
  const char* driver = SDL_GetCurrentVideoDriver();
  const bool hasDisplay = !driver || !IsInMemory(driver);
  if (!hasDisplay && !(wanted && IsInMemory(wanted))) {
    error_ = "there is no display";
    return;
  }

  SDL_Rect desktop{0, 0, 1080, 1920};
  SDL_GetDisplayUsableBounds(0, &desktop);
  const int height = std::min({desktop.h * 9 / 10, desktop.w * 16 / 9, 1920});
  const SDL_Rect place{SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, height * 9 / 16, height};
  if (!(hasDisplay && MayHaveGpu() && OpenWithGpu(title, place, false)) && !OpenInMemory(title, place) &&
      !OpenWithGpu(title, place, true)) {
    error_ = SDL_GetError();
    return;
  }
  HeedEndOfSession();
  SetIcon(window_, icon);
  SDL_SetWindowMinimumSize(window_, 270, 360);
  SDL_StopTextInput();
  // Making the renderer may hide the window and show it again: that is no pause.
  SDL_PumpEvents();
  SDL_FlushEvent(SDL_WINDOWEVENT);
  KeepScreenOn(window_, true);
  painter_ = std::make_unique<ScreenPainter>(*target_);
  Resized();
}

Window::~Window() {
  painter_ = nullptr;
  Close();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::Close() {
  target_ = nullptr;
  if (renderer_) SDL_DestroyRenderer(std::exchange(renderer_, nullptr));
  if (window_) SDL_DestroyWindow(std::exchange(window_, nullptr));
}

bool Window::OpenWithGpu(const std::string& title, const SDL_Rect& place, bool mayBeEmulated) {
  window_ = SDL_CreateWindow(title.c_str(), place.x, place.y, place.w, place.h,
                             SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_PRESENTVSYNC);
  if (!renderer_ || (!mayBeEmulated && IsEmulated(renderer_))) return Close(), false;
  target_ = std::make_unique<GpuTarget>(renderer_);
  return true;
}

bool Window::OpenInMemory(const std::string& title, const SDL_Rect& place) {
  // Only the finished picture goes through an emulated card, and only where it must. The first window decides for all.
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, HasWindowMemory() ? "0" : "1");
  window_ = SDL_CreateWindow(title.c_str(), place.x, place.y, place.w, place.h, SDL_WINDOW_RESIZABLE);
  target_ = std::make_unique<MemoryTarget>();
  return (window_ && TakeSurface()) || (Close(), false);
}

// The memory behind the window is another one whenever its size has changed.
bool Window::TakeSurface() {
  const SDL_Surface* surface = SDL_GetWindowSurface(window_);
  if (!surface) return false;
  const SDL_PixelFormat& format = *surface->format;
  if (format.BytesPerPixel != 4 || format.Rmask != 0xff0000 || format.Bmask != 0xff)
    return SDL_SetError("the display has other colours"), false;
  static_cast<MemoryTarget&>(*target_).SetScreen(static_cast<uint32_t*>(surface->pixels), surface->w, surface->h,
                                                 surface->pitch / 4);
  return true;
}

void Window::Resized() {
  if (!renderer_) TakeSurface();
  target_->Renew();
  if (const Vec2 size = target_->Size(); size.x > 0 && size.y > 0) Screen::Get().size = size;

  // About 60 frames a second: on a faster display that is one in so many of its own.
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window_)), &mode);
  const double rate = mode.refresh_rate > 0 ? mode.refresh_rate : 60;
  frameLength_ = std::max(1.0, std::floor(rate / 60 + 0.1)) / rate;
}

// The screen stays on for whoever plays, and only for him.
void Window::SetMinimised(bool isMinimised) {
  if (std::exchange(isMinimised_, isMinimised) == isMinimised) return;
  World::Current().Pause(isMinimised);
  KeepScreenOn(window_, !isMinimised);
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
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_DISPLAY_CHANGED)
        Resized();
      if (event.window.event == SDL_WINDOWEVENT_EXPOSED) target_->Renew();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) input.CancelAll();
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED || event.window.event == SDL_WINDOWEVENT_HIDDEN)
        SetMinimised(true);
      if (event.window.event == SDL_WINDOWEVENT_RESTORED || event.window.event == SDL_WINDOWEVENT_SHOWN)
        SetMinimised(false);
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
  const TouchTarget* focus = Input::Get().Focus();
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
  const bool hasTaken = Input::Get().HasTakenComposition();
  if (isTyping_ && (!focus || hasTaken)) {
    SDL_StopTextInput();
    lostKeys_.Stop();
    isTyping_ = false;
  }
  if (focus && !std::exchange(isTyping_, true)) {
    SDL_StartTextInput();
    lostKeys_.Start();
  }
}

bool Window::NextFrame() {
  FollowFocus();
  SDL_Event event;
  do {
    if (isMinimised_ && !closes_ && SDL_WaitEventTimeout(&event, 500)) Handle(event);
    while (SDL_PollEvent(&event)) {
      lostKeys_.OnEvent(event);
      Handle(event);
    }
    for (const SDL_Event& lost : lostKeys_.Take()) Handle(lost);
    closes_ |= isSentAway != 0;
    if (closes_ && !World::Current().hasQuit) World::Current().Quit();
    if (World::Current().hasQuit) return false;
  } while (isMinimised_);

  // The display sets the pace; where it doesn't, or is much faster, or shows nothing new, this does.
  const double second = double(SDL_GetPerformanceFrequency());
  const auto passed = [&] { return double(SDL_GetPerformanceCounter() - lastFrame_) / second; };
  const double length = isPaced_ ? frameLength_ - 0.002 : frameLength_ - late_;
  if (lastFrame_ && passed() < length) std::this_thread::sleep_for(std::chrono::duration<double>(length - passed()));
  seconds_ = lastFrame_ ? std::min(passed(), double(Time::longestFrame)) : Time::frameLength;
  late_ = std::clamp(seconds_ - length, 0.0, 0.002);  // sleep lasts a little too long
  lastFrame_ = SDL_GetPerformanceCounter();
  return true;
}

void Window::Draw(World& world) {
  // Whenever much is missing, as on a page that has just opened, the old picture stays for a moment, and so does the
  // world. Single things may come a frame after they are needed.
  constexpr double usual = 0.3;
  constexpr float much = 0.005f;
  while (true) {
    painter_->Begin(betweenThings);
    DrawWorld(world, *painter_);
    const bool isWhole = painter_->End(), isFirst = pictureTimeout_ > usual;
    if (isWhole) pictureTimeout_ = usual;
    if (isWhole || pictureTimeout_ <= 0 || (!isFirst && painter_->Gaps() < much)) break;
    const uint64_t before = SDL_GetPerformanceCounter();
    painter_->WaitForPictures(pictureTimeout_);
    const uint64_t waited = SDL_GetPerformanceCounter() - before;
    pictureTimeout_ -= double(waited) / double(SDL_GetPerformanceFrequency());
    lastFrame_ += waited;
  }
  const bool isNew = painter_->Show();
  isPaced_ = isNew && renderer_;
  if (isPaced_) SDL_RenderPresent(renderer_);
  if (isNew && !renderer_) {
    const std::vector<SDL_Rect>& changed = static_cast<MemoryTarget&>(*target_).Changed();
    SDL_UpdateWindowSurfaceRects(window_, changed.data(), int(changed.size()));
  }
}

// ---- messages ----

void ShowMessage(const std::string& title, const std::string& icon, std::string_view text) {
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, nullptr);  // some displays show a picture only through a card
  if (!StartVideo(title) || IsInMemory(SDL_GetCurrentVideoDriver())) return;
  SDL_Rect desktop{0, 0, 1920, 1080};
  SDL_GetDisplayUsableBounds(0, &desktop);
  const float unit = std::max(1.f, float(std::min(desktop.w, desktop.h)) / 1080);  // in pixels
  constexpr float width = 560, edge = 36;
  constexpr Vec2 buttonSize{150, 60};
  constexpr Color paper{0xff, 0xf4, 0xdc, 255}, green{0x6c, 0xc5, 0x44, 255};
  const TextStyle style{.size = 28}, onButton{.size = 30, .color = {}, .outline = 3};
  const TextLayout lines = LayOutText(text, style, width - 2 * edge), close = LayOutText("OK", onButton);
  const Vec2 size{width, lines.size.y + buttonSize.y + 3 * edge};
  const Rect button{{(width - buttonSize.x) / 2, edge}, {(width + buttonSize.x) / 2, edge + buttonSize.y}};
  const auto at = [](float x, float y) { return Matrix::Compose({x, y}, 0, {1, 1}); };
  const Pixels picture =
      MemoryScreen(size * unit)
          .Draw(
              [&](Painter& painter) {
                painter.SetView(Matrix::Compose({}, 0, {unit, unit}));
                painter.DrawText(lines, style, at(edge, size.y - edge), width - 2 * edge);
                painter.FillRect(button, {}, green);
                painter.DrawText(close, onButton, at(button.min.x, button.Center().y + close.size.y / 2), buttonSize.x);
              },
              paper);

  SDL_Window* window =
      SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, picture.width, picture.height, 0);
  SDL_Surface* surface = AsSurface(picture);
  if (window) SetIcon(window, icon);
  for (bool isOpen = window != nullptr; isOpen && !isSentAway;) {
    SDL_Surface* screen = SDL_GetWindowSurface(window);
    if (!screen) break;  // nobody could see it, nor close it
    SDL_BlitSurface(surface, nullptr, screen, nullptr);
    SDL_UpdateWindowSurface(window);
    SDL_Event event;
    if (SDL_WaitEventTimeout(&event, 500))
      isOpen =
          event.type != SDL_QUIT && event.type != SDL_MOUSEBUTTONUP && (event.type != SDL_KEYDOWN || event.key.repeat);
  }
  SDL_FreeSurface(surface);
  if (window) SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

// ---- without a display ----

MemoryScreen::MemoryScreen(Vec2 size, DrawnBy by) {
  const int width = int(size.x), height = int(size.y);
  if (by == DrawnBy::Gpu) {
    SpareFullDisk();
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0)
      window_ = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_ACCELERATED);
    if (!renderer_) error_ = SDL_GetError();
  }
  if (renderer_) {
    target_ = std::make_unique<GpuTarget>(renderer_);
  } else {
    pixels_.resize(size_t(width) * size_t(height));
    auto target = std::make_unique<MemoryTarget>();
    target->SetScreen(pixels_.data(), width, height, width);
    target_ = std::move(target);
  }
  painter_ = std::make_unique<ScreenPainter>(*target_);
}

MemoryScreen::~MemoryScreen() {
  painter_ = nullptr;
  target_ = nullptr;
  if (renderer_) SDL_DestroyRenderer(renderer_);
  if (!window_) return;
  SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool MemoryScreen::Show(const std::function<void(Painter&)>& draw, Color background) {
  do {
    painter_->WaitForPictures();
    painter_->Begin(background);
    draw(*painter_);
  } while (!painter_->End());
  return painter_->Show();
}

Pixels MemoryScreen::Draw(const std::function<void(Painter&)>& draw, Color background) {
  Show(draw, background);
  const int width = int(painter_->ScreenSize().x), height = int(painter_->ScreenSize().y);
  Pixels made{width, height, pixels_};
  made.data.resize(size_t(width) * size_t(height));
  if (renderer_ && SDL_RenderReadPixels(renderer_, nullptr, SDL_PIXELFORMAT_ARGB8888, made.data.data(), width * 4) != 0)
    LogError("no picture: {}", SDL_GetError());
  for (uint32_t& pixel : made.data)  // red comes first in pictures
    pixel = (pixel & 0xff00ff00) | (pixel >> 16 & 255) | (pixel & 255) << 16;
  return made;
}

std::string SavePicture(const Pixels& pixels, const std::string& path) {
  SDL_Surface* surface = AsSurface(pixels);
  const bool isSaved = surface && IMG_SavePNG(surface, path.c_str()) == 0;
  SDL_FreeSurface(surface);
  return isSaved ? "" : SDL_GetError();
}

#include "engine/view/window.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_image.h>
#include <unistd.h>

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
#include "engine/base/sdl_version.h"
#include "engine/draw/painter_gpu.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/view/loaded_function.h"
#include "engine/view/screen_saver.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

namespace {
constexpr Color backgroundColor{0x3b, 0x2a, 0x20, 255};  // the colour of areas that nothing covers

bool IsOffscreenDriver(std::string_view driver) { return driver == "offscreen" || driver == "dummy"; }

// Some graphics drivers store shaders in a cache on the disk. These drivers crash if the disk is full.
void DisableShaderCacheIfDiskFull() {
  std::error_code error;
  const auto disk = std::filesystem::space(GetCachePath(), error);
  constexpr uintmax_t minFreeBytes = 8 << 20;
  if (!error && disk.available < minFreeBytes) setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
}

// Sets the options for all windows, and connects to the display. Returns false if there is no display.
bool InitializeVideo(const std::string& title) {
  DisableShaderCacheIfDiskFull();
  for (const char* classNameVariable : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
    setenv(classNameVariable, title.c_str(), 0);  // desktops name and group windows by this
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");            // the click that activates the window is also a tap
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // the desktop keeps its effects
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");  // the screen stays on only while the game's window is open
  // SDL3 would prefer Wayland. There, a minimised battle goes on, and the window has the wrong size if there are
  // screens with different scales. The environment variable SDL_VIDEODRIVER has priority over this order.
  SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland,kmsdrm,offscreen", SDL_HINT_DEFAULT);
  // SDL prints an error if the variable XDG_RUNTIME_DIR is missing. So the variable is set until SDL has started.
  constexpr const char* folderVariable = "XDG_RUNTIME_DIR";
  const char* runtimeFolder = getenv(folderVariable);
  const bool isFolderMissing = !runtimeFolder || *runtimeFolder != '/';
  if (isFolderMissing) setenv(folderVariable, "/", 1);
  const bool isInitialized = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (isFolderMissing) unsetenv(folderVariable);  // other code has its own default if the variable is missing
  return isInitialized;
}

// Returns the part of the first screen that the desktop's panels don't cover.
SDL_Rect GetUsableArea() {
  SDL_Rect screen{0, 0, 1920, 1080}, usable{};
  SDL_GetDisplayBounds(0, &screen);
  SDL_GetDisplayUsableBounds(0, &usable);
  // If there are several screens, GNOME may report an area that lies on another screen. SDL then returns an empty or
  // narrow rest.
  const bool isPlausible = usable.w >= screen.w / 2 && usable.h >= screen.h / 2;
  return isPlausible ? usable : screen;
}

// Whether the system seems to have a graphics card. Asking the graphics library would be much slower.
bool MayHaveGpu() {
  return std::ranges::any_of(std::array{"/dev/dri", "/dev/nvidiactl", "/dev/dxg"}, [](const char* device) {
    std::error_code error;
    return std::filesystem::exists(device, error);
  });
}

// Whether the processor emulates a missing graphics card. In this case, MemoryTarget is faster.
bool IsGpuEmulated(SDL_Renderer* renderer) {
  SDL_RendererInfo info;
  if (SDL_GetRendererInfo(renderer, &info) != 0 || info.flags & SDL_RENDERER_SOFTWARE) return true;
  using GetStringFunction = const char* (*)(unsigned);
  constexpr unsigned gpuNameParameter = 0x1f01;  // GL_RENDERER
  const GetStringFunction getString = std::string_view(info.name).starts_with("opengl")
                                          ? reinterpret_cast<GetStringFunction>(SDL_GL_GetProcAddress("glGetString"))
                                          : nullptr;
  const char* gpuName = getString ? getString(gpuNameParameter) : nullptr;
  return gpuName &&
         (std::strstr(gpuName, "llvmpipe") || std::strstr(gpuName, "softpipe") || std::strstr(gpuName, "swrast"));
}

// Whether the game can draw directly into the memory of a window.
bool CanWriteWindowPixelsDirectly() {
  SDL_DisplayMode mode{};
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  return (driver == "x11" || IsOffscreenDriver(driver)) && SDL_GetDesktopDisplayMode(0, &mode) == 0 &&
         (mode.format == SDL_PIXELFORMAT_RGB888 || mode.format == SDL_PIXELFORMAT_ARGB8888);
}

// Returns a surface that uses the memory of `pixels`. `pixels` must exist longer than the surface.
SDL_Surface* AsSurface(const Pixels& pixels) {
  return SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(pixels.data.data()), pixels.width, pixels.height, 32,
                                            pixels.width * 4, SDL_PIXELFORMAT_RGBA32);
}

void SetWindowIcon(SDL_Window* window, const std::string& pictureName) {
  const std::optional<ArtSource> art = FindArt(pictureName);
  if (!art) return;
  constexpr float pixelsPerUnit = 1;
  constexpr bool isWhiteSilhouette = false;
  const Pixels pixels = MakePixels(pictureName, *art, pixelsPerUnit, isWhiteSilhouette);
  SDL_Surface* surface = AsSurface(pixels);
  SDL_SetWindowIcon(window, surface);
  SDL_FreeSurface(surface);
}

// ---- termination by the system ----

volatile std::sig_atomic_t isTerminationRequested = 0;

// Closes the game properly if the terminal is closed, the user logs out or the program is terminated.
void InstallTerminationHandlers() {
  for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
    struct sigaction previousAction {};
    sigaction(signal, nullptr, &previousAction);
    // If a signal was already ignored when the program started, it stays ignored.
    const bool isIgnored = previousAction.sa_handler == SIG_IGN;
    if (!isIgnored) std::signal(signal, [](int) { isTerminationRequested = 1; });
  }
  std::signal(SIGPIPE, SIG_IGN);  // The reader of the program's output may end before the game does.

  // If the X server ends before the game, Xlib calls this handler. The handler saves the game and ends the program
  // without closing the sound device, because the system's sound server may no longer respond.
  using Handler = int (*)(void* display);
  if (const auto setErrorHandler = FindLoadedFunction<Handler(Handler)>("libX11.so.6", "XSetIOErrorHandler"))
    setErrorHandler([](void*) -> int {
      if (World::Exists() && !World::Current().hasQuit) World::Current().Quit();
      KeyValueStore::Get().FlushAndWait();
      _exit(1);
    });
}
}  // namespace

Window::Window(const std::string& title, const std::string& icon) {
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
  if (!InitializeVideo(title)) {
    error_ = SDL_GetError();
    return;
  }
  const char* requestedDriver = SDL_GetHint(SDL_HINT_VIDEODRIVER);  // the environment variable, or the usual order
  const char* driver = SDL_GetCurrentVideoDriver();
  const bool hasDisplay = !driver || !IsOffscreenDriver(driver);
  if (!hasDisplay && !(requestedDriver && IsOffscreenDriver(requestedDriver))) {
    error_ = "there is no display";
    return;
  }

  const SDL_Rect usable = GetUsableArea();
  const int height = std::min({usable.h * 9 / 10, usable.w * 16 / 9, 1920});
  const int width = height * 9 / 16;
  // The title bar needs some of the remaining height. With SDL2, `y` is the top of the title bar. With SDL3, `y` is the
  // top of the game's picture below the title bar.
  const int y = usable.y + (usable.h - height) * (IsSdl3InUse() ? 2 : 1) / 3;
  const SDL_Rect area{usable.x + (usable.w - width) / 2, y, width, height};
  if (!(hasDisplay && MayHaveGpu() && OpenWithGpu(title, area, false)) && !OpenWithoutGpu(title, area) &&
      !OpenWithGpu(title, area, true)) {
    error_ = SDL_GetError();
    return;
  }
  InstallTerminationHandlers();
  SetWindowIcon(window_, icon);
  SDL_SetWindowMinimumSize(window_, 270, 360);
  SDL_StopTextInput();
  // Creating the renderer causes window events, which would pause the game. So these events are removed.
  SDL_PumpEvents();
  SDL_FlushEvent(SDL_WINDOWEVENT);
  SetScreenAlwaysOn(window_, true);
  painter_ = std::make_unique<ScreenPainter>(*paintTarget_);
  OnResized();
}

Window::~Window() {
  painter_ = nullptr;
  Close();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::Close() {
  paintTarget_ = nullptr;
  if (renderer_) SDL_DestroyRenderer(std::exchange(renderer_, nullptr));
  if (window_) SDL_DestroyWindow(std::exchange(window_, nullptr));
}

bool Window::OpenWithGpu(const std::string& title, const SDL_Rect& area, bool mayBeEmulated) {
  window_ =
      SDL_CreateWindow(title.c_str(), area.x, area.y, area.w, area.h, SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_PRESENTVSYNC);
  const bool isUsable = renderer_ && (mayBeEmulated || !IsGpuEmulated(renderer_));
  if (!isUsable) {
    Close();
    return false;
  }
  paintTarget_ = std::make_unique<GpuTarget>(renderer_);
  return true;
}

bool Window::OpenWithoutGpu(const std::string& title, const SDL_Rect& area) {
  // If the game can't draw into the window's memory, SDL uses the graphics card to copy the frames.
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, CanWriteWindowPixelsDirectly() ? "0" : "1");
  window_ = SDL_CreateWindow(title.c_str(), area.x, area.y, area.w, area.h, SDL_WINDOW_RESIZABLE);
  paintTarget_ = std::make_unique<MemoryTarget>();
  if (window_ && AttachWindowSurface()) return true;
  Close();
  return false;
}

// Lets the MemoryTarget draw into the window's memory. Must be called when the size of the window has changed. Returns
// false if the game can't draw into this memory.
bool Window::AttachWindowSurface() {
  const SDL_Surface* surface = SDL_GetWindowSurface(window_);
  if (!surface) return false;
  const SDL_PixelFormat& format = *surface->format;
  const bool isSupportedFormat = format.BytesPerPixel == 4 && format.Rmask == 0xff0000 && format.Bmask == 0xff;
  if (!isSupportedFormat) return SDL_SetError("the display has other colours"), false;
  static_cast<MemoryTarget&>(*paintTarget_)
      .SetScreenMemory(static_cast<uint32_t*>(surface->pixels), surface->w, surface->h, surface->pitch / 4);
  return true;
}

void Window::OnResized() {
  const bool isDrawnByGpu = renderer_ != nullptr;
  if (!isDrawnByGpu) AttachWindowSurface();
  paintTarget_->RedrawAll();
  if (const Vec2 size = paintTarget_->Size(); size.x > 0 && size.y > 0) Screen::Get().size = size;

  // The game draws about 60 frames per second. A faster display shows each frame several times: at 120 Hz, two times.
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window_)), &mode);
  const double refreshRate = mode.refresh_rate > 0 ? mode.refresh_rate : 60;
  const double refreshesPerFrame = std::max(1.0, std::floor(refreshRate / 60 + 0.1));
  targetFrameSeconds_ = refreshesPerFrame / refreshRate;
}

// Pauses the game while the window is minimised. During this time, the screen may also turn off.
void Window::SetMinimised(bool isMinimised) {
  if (std::exchange(isMinimised_, isMinimised) == isMinimised) return;
  World::Current().NotifyPaused(isMinimised);
  SetScreenAlwaysOn(window_, !isMinimised);
}

Vec2 Window::WindowPointToPixels(float x, float y) const {
  int width = 1, height = 1;
  SDL_GetWindowSize(window_, &width, &height);
  const Vec2 screenSize = Screen::Get().size;
  return {x * screenSize.x / float(width), screenSize.y - y * screenSize.y / float(height)};
}

void Window::HandleEvent(const SDL_Event& event) {
  Input& input = Input::Get();
  const auto postPointer = [&](PointerPhase phase, Vec2 pixel, int finger) {
    input.Post(PointerEvent{phase, pixel, finger});
  };
  switch (event.type) {
    case SDL_QUIT: isClosing_ = true; break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_DISPLAY_CHANGED)
        OnResized();
      if (event.window.event == SDL_WINDOWEVENT_EXPOSED) paintTarget_->RedrawAll();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) input.CancelAllTouches();
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED || event.window.event == SDL_WINDOWEVENT_HIDDEN)
        SetMinimised(true);
      if (event.window.event == SDL_WINDOWEVENT_RESTORED || event.window.event == SDL_WINDOWEVENT_SHOWN)
        SetMinimised(false);
      break;

    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (event.button.button == SDL_BUTTON_LEFT)
        postPointer(event.type == SDL_MOUSEBUTTONDOWN ? PointerPhase::Down : PointerPhase::Up,
                    WindowPointToPixels(float(event.button.x), float(event.button.y)), 0);
      break;
    case SDL_MOUSEMOTION:
      if (event.motion.state & SDL_BUTTON_LMASK)
        postPointer(PointerPhase::Move, WindowPointToPixels(float(event.motion.x), float(event.motion.y)), 0);
      break;

    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      const int64_t id = event.tfinger.fingerId;
      auto finger = std::find(fingers_.begin(), fingers_.end(), id);
      if (finger == fingers_.end()) {
        if (event.type != SDL_FINGERDOWN) break;
        finger = std::find(fingers_.begin(), fingers_.end(), -1);  // the number of a finger that was lifted
        if (finger == fingers_.end()) finger = fingers_.insert(finger, id);
        *finger = id;
      }
      const Vec2 size = Screen::Get().size;
      postPointer(event.type == SDL_FINGERDOWN ? PointerPhase::Down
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
      input.Post(WheelEvent{WindowPointToPixels(float(x), float(y)), {event.wheel.preciseX, event.wheel.preciseY}});
      break;
    }
    case SDL_TEXTINPUT: input.PostText(event.text.text); break;
    case SDL_TEXTEDITING: input.PostTextBeingComposed(event.edit.text); break;
  }
}

// Enables text input while a widget has the focus. The suggestions of the input method appear beside this widget.
void Window::UpdateTextInput() {
  const TouchTarget* focus = Input::Get().Focus();
  if (focus) {
    const Box& box = focus->GetBox();
    const Vec2 lowerLeft = box.ToScreen(box.Area().min), upperRight = box.ToScreen(box.Area().max),
               size = Screen::Get().size;
    int width = 1, height = 1;
    SDL_GetWindowSize(window_, &width, &height);
    const float scale = float(width) / size.x;
    const SDL_Rect area{int(lowerLeft.x * scale), int((size.y - upperRight.y) * scale),
                        int((upperRight.x - lowerLeft.x) * scale), int((upperRight.y - lowerLeft.y) * scale)};
    SDL_SetTextInputRect(&area);
  }
  const bool needsReset = Input::Get().ConsumeInputMethodReset();
  if (isTyping_ && (!focus || needsReset)) {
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
  UpdateTextInput();
  SDL_Event event;
  do {
    if (isMinimised_ && !isClosing_ && SDL_WaitEventTimeout(&event, 500)) HandleEvent(event);
    while (SDL_PollEvent(&event)) {
      lostKeys_.OnEvent(event);
      HandleEvent(event);
    }
    for (const SDL_Event& lost : lostKeys_.TakeLostEvents()) HandleEvent(lost);
    isClosing_ |= isTerminationRequested != 0;
    if (isClosing_ && !World::Current().hasQuit) World::Current().Quit();
    if (World::Current().hasQuit) return false;
  } while (isMinimised_);

  // Sleeps if vertical sync doesn't limit the game to 60 frames per second.
  const double ticksPerSecond = double(SDL_GetPerformanceFrequency());
  const auto getElapsed = [&] { return double(SDL_GetPerformanceCounter() - lastFrameTicks_) / ticksPerSecond; };
  const double minFrameTime = isVsyncWaiting_ ? targetFrameSeconds_ - 0.002 : targetFrameSeconds_ - sleepExcess_;
  if (lastFrameTicks_ && getElapsed() < minFrameTime)
    std::this_thread::sleep_for(std::chrono::duration<double>(minFrameTime - getElapsed()));
  seconds_ = lastFrameTicks_ ? std::min(getElapsed(), double(Time::maxFrameSeconds)) : Time::frameLength;
  // If the last sleep was too long, the next sleep is shorter.
  sleepExcess_ = std::clamp(seconds_ - minFrameTime, 0.0, 0.002);
  lastFrameTicks_ = SDL_GetPerformanceCounter();
  return true;
}

void Window::Draw(World& world) {
  // If many pictures aren't ready yet, the old frame stays on the screen for up to `maxPictureWait` seconds. The first
  // frame of the program waits for all pictures.
  constexpr double maxPictureWait = 0.3;
  constexpr float maxMissingRatio = 0.005f;
  while (true) {
    painter_->BeginFrame(backgroundColor);
    DrawWorld(world, *painter_);
    const bool isComplete = painter_->IsFrameComplete(), isFirst = pictureTimeout_ > maxPictureWait;
    if (isComplete) pictureTimeout_ = maxPictureWait;
    if (isComplete || pictureTimeout_ <= 0 || (!isFirst && painter_->GetMissingRatio() < maxMissingRatio)) break;
    const uint64_t waitStart = SDL_GetPerformanceCounter();
    painter_->FetchRequestedPictures(pictureTimeout_);
    const uint64_t waited = SDL_GetPerformanceCounter() - waitStart;
    pictureTimeout_ -= double(waited) / double(SDL_GetPerformanceFrequency());
    lastFrameTicks_ += waited;
  }
  const bool hasChanged = painter_->Show();
  isVsyncWaiting_ = hasChanged && renderer_;
  if (isVsyncWaiting_) SDL_RenderPresent(renderer_);
  if (hasChanged && !renderer_) {
    const std::vector<SDL_Rect>& changed = static_cast<MemoryTarget&>(*paintTarget_).GetChangedAreas();
    SDL_UpdateWindowSurfaceRects(window_, changed.data(), int(changed.size()));
  }
}

// ---- messages ----

void ShowMessage(const std::string& title, const std::string& icon, std::string_view text) {
  // Lets SDL decide whether it needs the graphics card for this window.
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, nullptr);
  if (!InitializeVideo(title) || IsOffscreenDriver(SDL_GetCurrentVideoDriver())) return;
  const SDL_Rect usable = GetUsableArea();
  const float scale = std::max(1.f, float(std::min(usable.w, usable.h)) / 1080);  // pixels per unit
  constexpr float width = 560, margin = 36;
  constexpr Vec2 buttonSize{150, 60};
  constexpr Color paperColor{0xff, 0xf4, 0xdc, 255}, buttonColor{0x6c, 0xc5, 0x44, 255};
  const TextStyle style{.size = 28}, buttonStyle{.size = 30, .color = {}, .outline = 3};
  const TextLayout textLayout = LayOutText(text, style, width - 2 * margin),
                   buttonLayout = LayOutText("OK", buttonStyle);
  const Vec2 size{width, textLayout.size.y + buttonSize.y + 3 * margin};
  const Rect button{{(width - buttonSize.x) / 2, margin}, {(width + buttonSize.x) / 2, margin + buttonSize.y}};
  const auto moveTo = [](float x, float y) { return Matrix::Compose({x, y}, 0, {1, 1}); };
  const Pixels picture =
      MemoryScreen(size * scale)
          .ShowAndReadPixels(
              [&](Painter& painter) {
                painter.SetView(Matrix::Compose({}, 0, {scale, scale}));
                painter.DrawText(textLayout, style, moveTo(margin, size.y - margin), width - 2 * margin);
                painter.FillRect(button, {}, buttonColor);
                painter.DrawText(buttonLayout, buttonStyle,
                                 moveTo(button.min.x, button.Center().y + buttonLayout.size.y / 2), buttonSize.x);
              },
              paperColor);

  SDL_Window* window =
      SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, picture.width, picture.height, 0);
  SDL_Surface* surface = AsSurface(picture);
  if (window) SetWindowIcon(window, icon);
  for (bool isOpen = window != nullptr; isOpen && !isTerminationRequested;) {
    SDL_Surface* screen = SDL_GetWindowSurface(window);
    if (!screen) break;  // without a surface, the player couldn't see or close the window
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
    DisableShaderCacheIfDiskFull();
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0)
      window_ = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (window_) renderer_ = SDL_CreateRenderer(window_, -1, SDL_RENDERER_ACCELERATED);
    if (!renderer_) error_ = SDL_GetError();
  }
  if (renderer_) {
    paintTarget_ = std::make_unique<GpuTarget>(renderer_);
  } else {
    pixels_.resize(size_t(width) * size_t(height));
    auto target = std::make_unique<MemoryTarget>();
    target->SetScreenMemory(pixels_.data(), width, height, width);
    paintTarget_ = std::move(target);
  }
  painter_ = std::make_unique<ScreenPainter>(*paintTarget_);
}

MemoryScreen::~MemoryScreen() {
  painter_ = nullptr;
  paintTarget_ = nullptr;
  if (renderer_) SDL_DestroyRenderer(renderer_);
  if (!window_) return;
  SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool MemoryScreen::Show(const std::function<void(Painter&)>& draw, Color background) {
  do {
    painter_->FetchRequestedPictures();
    painter_->BeginFrame(background);
    draw(*painter_);
  } while (!painter_->IsFrameComplete());
  return painter_->Show();
}

Pixels MemoryScreen::ShowAndReadPixels(const std::function<void(Painter&)>& draw, Color background) {
  Show(draw, background);
  const int width = int(painter_->ScreenSize().x), height = int(painter_->ScreenSize().y);
  Pixels pixels{width, height, pixels_};
  pixels.data.resize(size_t(width) * size_t(height));
  if (renderer_ &&
      SDL_RenderReadPixels(renderer_, nullptr, SDL_PIXELFORMAT_ARGB8888, pixels.data.data(), width * 4) != 0)
    LogError("no picture: {}", SDL_GetError());
  for (uint32_t& pixel : pixels.data)  // exchanges red and blue, which have another order in Pixels
    pixel = (pixel & 0xff00ff00) | (pixel >> 16 & 255) | (pixel & 255) << 16;
  return pixels;
}

std::string SavePictureOrGetError(const Pixels& pixels, const std::string& path) {
  SDL_Surface* surface = AsSurface(pixels);
  const bool isSaved = surface && IMG_SavePNG(surface, path.c_str()) == 0;
  SDL_FreeSurface(surface);
  return isSaved ? "" : SDL_GetError();
}

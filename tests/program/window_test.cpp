// Starts the built program in a real window, on a virtual display.
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <functional>
#include <optional>
#include <thread>

#include "engine/files/folders.h"

// clang-format off: X11 must be included last, because its macros would change other headers
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/scrnsaver.h>
// clang-format on

using namespace std::chrono_literals;

namespace {
// Another program, which the destructor kills if it is still running.
class ChildProcess {
 public:
  explicit ChildProcess(const std::function<void()>& runProgram) : process_(fork()) {
    if (process_ != 0) return;
    runProgram();
    _exit(127);
  }
  ~ChildProcess() {
    if (process_ > 0) kill(process_, SIGKILL), waitpid(process_, nullptr, 0);
  }
  ChildProcess(const ChildProcess&) = delete;

  // Waits for the end of the program. Returns false if it fails, or is still running after `timeout`.
  bool EndsSuccessfully(std::chrono::seconds timeout) {
    int status = 0;
    for (const auto end = std::chrono::steady_clock::now() + timeout; waitpid(process_, &status, WNOHANG) == 0;) {
      if (std::chrono::steady_clock::now() > end) return false;
      std::this_thread::sleep_for(20ms);
    }
    process_ = -1;
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
  }

 private:
  pid_t process_;
};

// Calls a function of the X11 libraries. SDL doesn't always load them. libXss.so.1 also loads the others.
#define CALL(function) reinterpret_cast<decltype(&function)>(dlsym(x11Libraries, #function))
void* const x11Libraries = dlopen("libXss.so.1", RTLD_LAZY);

template <class Condition>
bool BecomesTrue(Condition condition, std::chrono::seconds timeout) {
  for (const auto end = std::chrono::steady_clock::now() + timeout; !condition(); std::this_thread::sleep_for(50ms))
    if (std::chrono::steady_clock::now() > end) return false;
  return true;
}

// Starts a virtual display of 800 x 800 pixels without a desktop, and a sample scene in a window.
class WindowTest : public testing::Test {
 protected:
  void SetUp() override {
    int pipeEnds[2];
    ASSERT_EQ(pipe(pipeEnds), 0);
    server_.emplace([&] {
      dup2(pipeEnds[1], 1);
      execlp("Xvfb", "Xvfb", "-displayfd", "1", "-screen", "0", "800x800x24", "-nolisten", "tcp", nullptr);
    });
    close(pipeEnds[1]);
    FILE* output = fdopen(pipeEnds[0], "r");
    const bool hasDisplay = std::fscanf(output, "%14s", displayName_ + 1) == 1;
    std::fclose(output);
    if (!hasDisplay) GTEST_SKIP() << "there is no Xvfb here";
    *displayName_ = ':';
    display = CALL(XOpenDisplay)(displayName_);
    ASSERT_TRUE(display);
    root = DefaultRootWindow(display);
    // The windows that SDL opens for its tests can disappear while this test looks at them.
    CALL(XSetErrorHandler)([](Display*, XErrorEvent*) { return 0; });
  }
  void TearDown() override {
    program.reset();
    if (display) CALL(XCloseDisplay)(display);
  }

  // SDL may have opened and closed another window to test the graphics card. Only the game's final window has a minimum
  // size.
  bool FindWindow() {
    Window parent, parentOfRoot, *windows = nullptr;
    unsigned count = 0;
    window = 0;
    CALL(XQueryTree)(display, root, &parent, &parentOfRoot, &windows, &count);
    for (unsigned i = 0; i < count && !window; ++i) {
      XSizeHints sizes{};
      long suppliedHints = 0;
      if (CALL(XGetWMNormalHints)(display, windows[i], &sizes, &suppliedHints) && sizes.flags & PMinSize)
        window = windows[i];
    }
    if (windows) CALL(XFree)(windows);
    return window != 0;
  }

  // Returns false if no window opens.
  bool StartProgram() {
    program.emplace([&] {
      for (const char* home : {"XDG_DATA_HOME", "XDG_CACHE_HOME"}) setenv(home, GetCachePath().c_str(), 1);
      setenv("DISPLAY", displayName_, 1);
      setenv("SDL_VIDEODRIVER", "x11", 1);
      setenv("SDL_AUDIODRIVER", "dummy", 1);
      setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);  // so that the test doesn't affect the developer's desktop
      execl("build/hearth", "build/hearth", "--sample", "Quit", nullptr);
    });
    if (!BecomesTrue([&] { return FindWindow(); }, 30s)) return false;
    return CALL(XGetWindowAttributes)(display, window, &attributes) != 0;
  }

  std::optional<ChildProcess> program;
  Display* display = nullptr;
  Window root = 0, window = 0;
  XWindowAttributes attributes{};

 private:
  const TemporaryFolders folders_;
  std::optional<ChildProcess> server_;
  char displayName_[16] = "";
};
}  // namespace

TEST_F(WindowTest, AcceptsTheFirstClickAndDoesntChangeTheDesktop) {
  ASSERT_TRUE(StartProgram());
  const Atom bypassCompositor = CALL(XInternAtom)(display, "_NET_WM_BYPASS_COMPOSITOR", False);
  int count = 0;
  Atom* properties = CALL(XListProperties)(display, window, &count);
  EXPECT_THAT(std::vector<Atom>(properties, properties + count), testing::Not(testing::Contains(bypassCompositor)));

  CALL(XSetScreenSaver)(display, 1, 0, DefaultBlanking, DefaultExposures);  // the screen saver starts after one second
  XScreenSaverInfo* saver = CALL(XScreenSaverAllocInfo)();
  const auto isScreenSaverOn = [&] {
    return CALL(XScreenSaverQueryInfo)(display, root, saver) && saver->state == ScreenSaverOn;
  };
  const auto isScreenSaverPrevented = [&] {
    CALL(XForceScreenSaver)(display, ScreenSaverReset);
    return !BecomesTrue(isScreenSaverOn, 2s);
  };
  EXPECT_TRUE(BecomesTrue(isScreenSaverPrevented, 30s)) << "while the game is visible";
  CALL(XUnmapWindow)(display, window);
  EXPECT_TRUE(BecomesTrue(isScreenSaverOn, 30s)) << "while the game is minimized";

  // If the player clicks on the window while another one has the focus, the window gets the focus and the click at the
  // same time.
  CALL(XMapWindow)(display, window);
  const int quitButtonX = attributes.width * 28 / 100, quitButtonY = attributes.height * 73 / 100;
  CALL(XWarpPointer)(display, 0, window, 0, 0, 0, 0, quitButtonX, quitButtonY);
  CALL(XSync)(display, False);
  std::this_thread::sleep_for(1s);
  CALL(XSetInputFocus)(display, window, RevertToParent, CurrentTime);
  XEvent click{};
  click.xbutton.window = window;
  click.xbutton.root = root;
  click.xbutton.button = Button1;
  click.xbutton.x = quitButtonX;
  click.xbutton.y = quitButtonY;
  for (const int type : {ButtonPress, ButtonRelease}) {
    click.type = type;
    CALL(XSendEvent)(display, window, False, NoEventMask, &click);
    CALL(XSync)(display, False);
    std::this_thread::sleep_for(100ms);
  }
  EXPECT_TRUE(program->EndsSuccessfully(30s)) << "the first click is on \"Quit\"";
}

TEST_F(WindowTest, FitsBesideThePanelsOfTheDesktop) {
  const struct {
    const char* description;
    long usableArea[4];  // x, y, width and height, as the desktop reports them
    int bottom;          // the lowest allowed end of the window
  } cases[] = {
      {"a panel at the bottom", {0, 0, 800, 700}, 700},
      {"GNOME only reports the area of another screen", {800, 0, 1920, 1080}, 800},
  };
  const Atom workArea = CALL(XInternAtom)(display, "_NET_WORKAREA", False);
  const auto changeProperty = CALL(XChangeProperty);
  for (const auto& [description, usableArea, bottom] : cases) {
    SCOPED_TRACE(description);
    changeProperty(display, root, workArea, XA_CARDINAL, 32, PropModeReplace,
                   reinterpret_cast<const unsigned char*>(usableArea), 4);
    CALL(XSync)(display, False);
    ASSERT_TRUE(StartProgram());
    EXPECT_GE(attributes.height, 600);
    EXPECT_LE(attributes.y + attributes.height, bottom);
    program.reset();
    ASSERT_TRUE(BecomesTrue([&] { return !FindWindow(); }, 30s));
  }
}
